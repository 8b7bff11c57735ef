/*
 * Draws the page of the open project: its heading, a sheet of figures and four lists for tasks,
 * time, costs and invoices, set out as tabs. The rows are functions that start from openProject()
 * and CO(), so the tabs hold no copies and show what the company holds when they are drawn.
 * Buttons run named actions, which carry the rights they need and hand the work to the billing,
 * time, stock and project functions. Invoices are not stored here but opened as drafts. What
 * people earn is guarded in several places, since hours and costs side by side would tell it.
 */
import { type CentreLine, centreLines } from '../books/costcentres'
import { isOurs } from '../books/ledgers'
import { can, right } from '../core/access/access'
import { isOwed, plain, qfmt } from '../core/money/money'
import { derivedFor } from '../core/records/derived'
import { allBy, byId } from '../core/records/records'
import { isPayable, typeName } from '../core/trade/doctypes'
import { type Doc, live, rate } from '../core/trade/documents'
import { balanceOf } from '../core/trade/figures'
import type { Project, ProjectTask } from '../core/trade/projects'
import { salesValue } from '../core/trade/turnover'
import { action, CHECKED, onChange, onClick, ROW } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { inRow } from '../core/ui/facts'
import { drawFigures } from '../core/ui/figures'
import { list } from '../core/ui/list/list'
import { drawListTabs, type ListTab, toAddTo } from '../core/ui/list/tabs'
import { CO, counted, fdate, money, S } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { draftDefaults, openDraft } from '../documents/editor/draft.view'
import { preview } from '../documents/output/preview.view'
import { canPay } from '../payroll/employees'
import type { ScreenView } from '../shell/menu/menu.view'
import { billExpenses, billMilestone, billTime, toRecharge } from './billing'
import { openProject, pjIssue, pjTask, projEdit, timeDialog } from './dialogs.view'
import { isPay, knowsProfit, projFigures } from './figures'
import { PJ_ST, PJ_TYPE, taskDone } from './projects'
import { projReturn } from './stock'
import { hoursOf, type ProjectTimeEntry, projRate, timeImport, timeOf, unbilledTime } from './time'

// The page of one project.

const BILLING = { edit: 'sales' }
/**
 * Enough for revenue, materials and the list of costs. Labour, and the profit that follows from
 * it, ask seeLabour as well.
 */
const seeCost = () => right('cost')
/**
 * When one person alone logged time, labour divided by hours is what he costs: 800 for 20 hours
 * gives 40. Then canPay() must hold besides the cost right. With two or more people the sum
 * doesn't give any one of them away, and the cost right is enough.
 */
export const seeLabour = (project: Project) => knowsProfit(projFigures(CO(), project))
const COST = { right: 'cost' } as const

/** Opens an invoice for what is to be billed. What it bills is billed once it is saved. */
async function openInvoice(make: () => Doc) {
  // The invoice comes into being inside the callback, so its number is carried out through this
  // variable for the message below.
  let number = ''
  const isOpened = await openDraft(() => {
    const doc = make()
    // The defaults are filled in before the number is read, so the message names the number that
    // the draft has after them.
    for (const fill of draftDefaults) fill(doc)
    number = doc.number
    return doc
  })
  // The message waits until the draft is really open, and stays away when openDraft answers that
  // it isn't.
  if (isOpened) toast(`Invoice ${number} ready – check and save`, 'ok')
}

/**
 * The invoice is made within openInvoice and not before, so the project and its open hours are
 * read at the moment the draft is built.
 */
const pjBillTime = action('pjBillTime', BILLING, () => openInvoice(() => billTime(CO(), openProject())))
const pjBillExp = action('pjBillExp', BILLING, () => openInvoice(() => billExpenses(CO(), openProject())))
/**
 * The id is that of the task, passed on by the row whose button was clicked.
 */
const pjBillMs = action('pjBillMs', BILLING, (id: string) => openInvoice(() => billMilestone(CO(), openProject(), id)))

/**
 * Gives undefined for somebody who is no longer among the employees. Each caller decides what to
 * show then.
 */
const nameOf = (empId: string) => byId(CO().employees, empId)?.name

// Overview

/** A line of the budget: more revenue is better, and less of everything else. */
function drawBudgetLine(
  name: string,
  budget: number,
  actual: number,
  write = (n: number) => plain(CO(), n),
  isGood = false,
): Html {
  // Costs of 120 on a budget of 100 are off by 20 and bad; revenue of 80 on 100 is off by -20 and
  // bad too. A budget of 0 counts as none: nothing is marked, and neither difference nor
  // percentage is written.
  const off = actual - budget
  const isBad = budget > 0 && (isGood ? off < 0 : off > 0)
  return html`
    <tr>
      <td>${name}</td>
      <td class="n">${budget ? write(budget) : '–'}</td>
      <td class="n">${write(actual)}</td>
      <td class="n ${isBad && 'bad'}">${budget > 0 && write(off)}</td>
      <td class="n ${isBad && 'bad'}">${budget > 0 && `${Math.round((100 * actual) / budget)}%`}</td>
    </tr>`
}

function drawBudget(project: Project): Html {
  // Asked without dates, so the whole life of the project is set against its budget, not one
  // period.
  const { rev, labour, mat, exp, hours } = projFigures(CO(), project)
  const { budget } = project
  return html`
    <section>
      <h2>Budget vs actual</h2>
      <div class="tbl">
        <table>
          <thead><tr><th><span class="said">Category</span></th>${['Budget', 'Actual', 'Difference', 'Used'].map(head => html`<th class="n">${head}</th>`)}</tr></thead>
          <tbody>
            ${drawBudgetLine('Revenue', num(budget.rev), rev, undefined, true)}
            ${seeLabour(project) && drawBudgetLine('Labour (from time log)', num(budget.labour), labour)}
            ${drawBudgetLine('Materials & purchases', num(budget.mat), mat)}
            ${drawBudgetLine('Other expenses', num(budget.exp), exp)}
            ${drawBudgetLine('Hours', num(budget.hours), hours, n => qfmt(CO(), n))}
          </tbody>
        </table>
      </div>
    </section>`
}

/**
 * Stands among the lists in TABS though it has no rows. It is given the head of the tabs and has
 * to place it in its own card.
 */
const overview = {
  draw(head: Html): Html {
    const project = openProject()
    // Salaries (pay) are no part of the costs shown, because labour already counts the same work
    // by the hour. They are only mentioned in the note at the end, and there by their absolute
    // amount, as fines can push pay below 0.
    const { rev, mat, exp, labour, profit, margin, hours, unbilledVal, pay, pct } = projFigures(CO(), project)
    // Without planned hours this is 0, and the logged hours stand alone instead of as "12 / 40".
    const planned = num(project.budget.hours)
    return html`
      <section class="card">
        ${head}
        <div class="in tbl"><div class="stack">
          ${drawFigures(
            [
              { label: 'Done', value: `${Math.round(pct)}%` },
              { label: 'Hours', value: qfmt(CO(), hours) + (planned ? ` / ${qfmt(CO(), planned)}` : '') },
              seeCost() && { label: 'Revenue', value: money(rev) },
              seeLabour(project) && { label: 'Costs', value: money(mat + exp + labour) },
              seeLabour(project) && { label: 'Profit', value: money(profit), note: `${margin.toFixed(1)}%` },
              { label: 'Unbilled time', value: money(unbilledVal) },
            ],
            '',
          )}
          ${seeCost() && drawBudget(project)}
          ${
            seeCost() &&
            canPay() &&
            isOwed(CO(), Math.abs(pay)) &&
            html`<p class="muted">Payroll tagged to this project (${money(pay)}) is left out of project profit – labour is counted from the time log at each person's hourly cost.</p>`
          }
        </div></div>
      </section>`
  },
}

// Tasks

const pjTaskDone = action('pjTaskDone', { edit: 'proj' }, (id: string, done: boolean) =>
  taskDone(CO(), openProject().id, id, done),
)

/**
 * Whether the milestone is done isn't asked: an amount above 0 and no invoice so far are enough.
 * An ordinary task can't be invoiced, even with an amount.
 */
const isBillable = ({ id, milestone, amount }: ProjectTask) => milestone && num(amount) > 0 && !billedOn(CO(), id)

const tasks = list<ProjectTask>({
  key: 'pjTasks',
  title: 'Tasks & milestones',
  view: 'proj',
  // Read from the open project on each call, because saving a task can put a new project record in
  // place of the old one.
  rows: () => openProject().tasks,
  columns: [
    {
      key: 'done',
      label: 'Done',
      kind: 'code',
      // The cell draws a checkbox, so the value gives the column words to work with.
      value: ({ done }) => (done ? 'Yes' : 'No'),
      draw: (_, { name, done }) =>
        html`<input type="checkbox" aria-label="Done: ${typed(name)}" ${done && 'checked'} ${!can('proj', 'edit') && 'disabled'} ${onChange(pjTaskDone, ROW, CHECKED)}>`,
    },
    {
      key: 'name',
      label: 'Task / milestone',
      // The mark is part of the value and not only of the drawing, so milestones are told apart
      // wherever the text is used.
      value: ({ name, milestone }) => (milestone ? `◆ ${name}` : name),
      room: 2,
    },
    { key: 'who', label: 'Person', value: ({ who }) => nameOf(who) },
    {
      key: 'due',
      label: 'Due',
      kind: 'date',
      value: ({ due }) => due,
      // Days are written year first, so comparing them as text compares them in time. A task due
      // today isn't late yet, and a done one isn't marked however old it is.
      draw: (text, { due, done }) => html`<span class="${due < today() && !done && 'bad'}">${text}</span>`,
    },
    { key: 'est', label: 'Estimate h', kind: 'number', value: ({ est }) => num(est) || false },
    {
      key: 'logged',
      label: 'Logged h',
      kind: 'number',
      // Counts the time of anybody on this task, billable or not. No hours give false in place of
      // 0, as with the estimate.
      value: ({ id }) => hoursOf(allBy(CO().projTime, 'task', id)) || false,
    },
    { key: 'amount', label: 'Amount', kind: 'money', value: ({ milestone, amount }) => milestone && num(amount) },
    { key: 'billed', label: 'Invoice', kind: 'code', value: ({ id }) => billedOn(CO(), id)?.number },
  ],
  actions: [
    { key: 'bill', label: 'Invoice', icon: 'receipt', on: onClick(pjBillMs, ROW), when: isBillable },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(pjTask, ROW) },
  ],
  buttons: ['bill', 'edit'],
  open: 'edit',
  // Without ROW the action gets no task id, which is how one dialog serves both a new task and an
  // existing one.
  add: () => ({ label: '+ Task / milestone', on: onClick(pjTask) }),
  empty: 'No tasks yet',
})

// Time

const pjImport = action('pjImport', { edit: 'proj', right: 'import' }, () => {
  // The count is of days newly taken over. Days that came in before don't count again, so a second
  // click reports nothing new.
  const count = timeImport(CO(), openProject())
  toast(count ? `${counted(count, 'day')} brought in` : 'Nothing new in attendance for this project', 'ok')
})

/**
 * The invoice is asked for first: an entry that is on one shows its number, whatever its billable
 * mark says.
 */
function billingOf(entry: ProjectTimeEntry): string {
  const doc = billedOn(CO(), entry.id)
  if (doc) return `Invoiced ${doc.number}`
  return entry.billable ? 'Unbilled' : 'Not billable'
}

/**
 * Hours on an invoice can be neither edited nor deleted here, or the invoice would charge for time
 * that the log no longer shows.
 */
const isFree = ({ id }: ProjectTimeEntry) => !billedOn(CO(), id)

const time = list<ProjectTimeEntry>({
  key: 'pjTime',
  title: 'Time',
  of: 'projTime',
  rows: () => timeOf(CO(), openProject()),
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'who', label: 'Person', value: ({ empId }) => nameOf(empId) ?? '?' },
    { key: 'task', label: 'Task', value: ({ task }) => openProject().tasks.find(({ id }) => id === task)?.name },
    { key: 'note', label: 'Note', value: ({ note }) => note, behind: 'task' },
    { key: 'hours', label: 'Hours', kind: 'number', value: ({ hours }) => num(hours), total: true },
    {
      key: 'cost',
      label: 'Cost',
      kind: 'money',
      // Asks for more than the sums on the overview do. An entry belongs to one person, so cost
      // over hours tells his rate at once: 400 for 10 hours is 40. Hence both the cost right and a
      // view of payroll.
      value: ({ cost }) => cost,
      total: true,
      extra: true,
      access: { ...COST, view: 'payroll' },
    },
    {
      key: 'value',
      label: 'Bill value',
      kind: 'money',
      // At a rate of 120, an entry of 7.25 hours is worth 870. Entries already invoiced keep their
      // value, so the total is that of all billable time and not of what is still open.
      value: ({ billable, hours, empId }) => billable && num(hours) * projRate(CO(), openProject(), empId),
      total: true,
    },
    { key: 'billing', label: 'Billing', kind: 'code', value: billingOf, words: true },
  ],
  tools: [
    () => html`<button class="btn" ${onClick(pjImport)}>Bring in from attendance</button>`,
    () => {
      // The label shows the hours still open, and with none of them the button is left out.
      const open = hoursOf(unbilledTime(CO(), openProject()))
      return (
        open > 0 &&
        html`<button class="btn" ${onClick(pjBillTime)}>Invoice unbilled time (${qfmt(CO(), open)} h)</button>`
      )
    },
  ],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(timeDialog.open, ROW), when: isFree },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(timeDialog.del, ROW), when: isFree },
  ],
  add: () => ({ label: '+ Log time', on: onClick(timeDialog.open) }),
  empty: 'No time logged',
})

// Costs

/** What single people earn is only for those who may know. */
const linesOf = derivedFor((company, cc: string, withPay: boolean): readonly CentreLine[] =>
  centreLines(company, cc).filter(line => withPay || !isPay(line)),
)
/**
 * Without the cost right there are no rows at all; with it, lines on pay ledgers still need
 * canPay(). That answer is passed as an argument, so what linesOf derives for one user can't be
 * mistaken for the other case.
 */
const costRows = () => (seeCost() ? linesOf(CO(), openProject().cc, canPay()) : [])

/** The stock that a line took for the project. */
const usedIn = ({ src }: CentreLine) => (src?.k === 'adj' ? byId(CO().stockAdj, src.id) : undefined)

const pjReturn = action('pjReturn', { edit: 'stock', right: 'del' }, (row: string) => {
  // The row id names a line of the books, while projReturn wants the stock adjustment behind it.
  // Searching costRows() also keeps this to lines that the user may see.
  const line = costRows().find(({ id }) => id === row)
  projReturn(CO(), (line && usedIn(line)?.id) ?? '')
  toast('Back in stock', 'ok')
})

const costs = list<CentreLine>({
  key: 'pjCosts',
  title: 'Costs',
  view: 'proj',
  rows: costRows,
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'ref', label: 'Ref', kind: 'code', value: ({ ref }) => ref },
    { key: 'type', label: 'Type', value: ({ type }) => type, words: true },
    {
      key: 'ledger',
      label: 'Ledger',
      value: ({ ledger }) => ledger.name,
      words: ({ ledger }) => isOurs(CO(), ledger.name),
      room: 2,
    },
    { key: 'income', label: 'Income', kind: 'money', value: ({ isIncome, amount }) => isIncome && amount, total: true },
    { key: 'cost', label: 'Cost', kind: 'money', value: ({ isIncome, amount }) => !isIncome && amount, total: true },
  ],
  actions: [
    {
      key: 'back',
      label: 'Put back into stock',
      icon: 'undo-2',
      on: onClick(pjReturn, ROW),
      // Lines from bills, expenses or vouchers have no adjustment behind them, and an adjustment
      // without a projId wasn't made for a project. Neither gets the button.
      when: line => usedIn(line)?.projId !== undefined,
    },
  ],
  tools: [
    () =>
      toRecharge(CO(), openProject()).length > 0 &&
      html`<button class="btn" ${onClick(pjBillExp)}>Re-charge billable expenses</button>`,
  ],
  bars: [
    () => html`
      <p class="listline muted"><span>Everything in the books tagged “${typed(openProject().cc)}”. Tag invoices, bills, expenses and vouchers with this project to see them here.</span></p>`,
  ],
  add: () => ({ label: 'Use stock on this project', on: onClick(pjIssue) }),
  // An empty list has two causes, and the user should not take a missing right for a project
  // without costs.
  empty: () => (seeCost() ? 'Nothing tagged yet' : 'Your user cannot see costs'),
})

// Billing

const EVERY = { monthly: 'every month', quarterly: 'every quarter', yearly: 'every year' }

function drawRetainer(): Html | false {
  const { id, type, retainer } = openProject()
  const { amount, every, day, from, to } = retainer
  // Gaps are read as the mildest terms: an unknown interval as monthly, a day that is missing or 0
  // as day 1, and an empty end as a contract that runs on. The sentence is used only when the
  // amount is above 0.
  const terms = `${money(amount)} ${EVERY[every] ?? EVERY.monthly} on day ${num(day) || 1}, from ${fdate(from)}${to && ` to ${fdate(to)}`}.`
  return (
    type === 'retainer' &&
    html`
      <p class="listline">
        <span><b>Retainer / service contract</b> ${num(amount) > 0 ? `${terms} Invoices are made automatically when Quarlo is open; never twice for the same period.` : 'Not set up.'}</span>
        <button class="btn low" ${onClick(projEdit, id)}>Change</button>
      </p>`
  )
}

const invoices = list<Doc>({
  key: 'pjDocs',
  title: 'Billing',
  view: 'proj',
  // Found by cost centre and not by who made them, so an invoice written by hand and tagged with
  // the project is listed beside those billed from here. Documents without a sales value are left
  // out.
  rows: () => allBy(CO().docs, 'cc', openProject().cc).filter(doc => live(doc) && salesValue(CO(), doc)),
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'number', label: 'Invoice', value: ({ type, number }) => `${typeName(CO(), type)} ${number}`, words: true },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'amount', label: 'Amount', kind: 'money', value: doc => salesValue(CO(), doc), total: true },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      // Multiplied by the rate of the document, so that balances in different currencies can be
      // added up in the total. Documents that nobody has to pay give false.
      value: doc => isPayable(doc) && balanceOf(CO(), doc) * rate(CO(), doc),
      total: true,
    },
  ],
  actions: [{ key: 'view', label: 'View', icon: 'eye', on: onClick(preview, ROW) }],
  bars: [drawRetainer],
  empty: 'No invoices yet',
})

/**
 * Has to stand below the lists, as a const can't be read before it is set. The add button and the
 * tabs both take this one array, so they agree on the keys.
 */
const TABS: ListTab[] = [
  { key: 'over', title: 'Overview', list: overview },
  { key: 'tasks', title: 'Tasks & milestones', list: tasks },
  { key: 'time', title: 'Time', list: time },
  { key: 'costs', title: 'Costs', list: costs },
  { key: 'bill', title: 'Billing', list: invoices },
]

/**
 * Leaving the page is nothing more than clearing the project id in the shared screen state.
 */
const allProjects = action('allProjects', {}, () => {
  S.projId = undefined
})

export function drawProjectPage({ id, name, code, customerId, type, status, start, end }: Project): ScreenView {
  // Missing days drop out before joining, so a project with a start alone shows that day without a
  // dash.
  const days = [start, end]
    .map(day => day && fdate(day))
    .filter(Boolean)
    .join(' – ')
  // Undefined both when no client was chosen and when his record is gone; the heading says "No
  // client" in either case.
  const client = byId(CO().customers, customerId)
  return {
    title: typed(name),
    sub: html`${inRow([code, PJ_ST[status].label, client ? typed(client.name) : 'No client', PJ_TYPE[type], days])}`,
    acts: [
      toAddTo('project', TABS),
      { label: 'Edit project', on: onClick(projEdit, id) },
      { label: '← All projects', on: onClick(allProjects) },
    ],
    fill: true,
    html: drawListTabs('project', TABS),
  }
}
