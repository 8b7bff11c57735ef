/*
 * Shows the salaries of a month and leads it from start through draft and approval to payment,
 * payslips and bank file. S.shM holds the month and S.shSel the ticks. shRows joins the stored
 * rows of the run with fresh calculations, the list filters them, and the pay and bank actions
 * work on what the list shows, narrowed by the ticks. Steps that need final figures refuse a
 * draft.
 */
import { Refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import type { Employee, PayRunRow } from '../../core/staff'
import { action, CHECKED, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { saveFile } from '../../core/ui/output/save'
import { CO, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { empsForMonth } from '../employees'
import { calcPay } from '../pay/calc'
import { CHANNELS, chOf } from '../pay/channels'
import { approveAttendance, approveRun, ensureRun, paymentsOf, recalculate, reopenRun, runOf } from '../pay/runs'
import { wpsBuild } from '../pay/sif'
import { uniformDue } from '../pay/uniforms'
import { drawStatus, empCard, monthText, stepMonth } from './card.view'
import { payslips } from './payslips.view'
import { prPayModal } from './paywindow.view'
import { STAFF_TABS } from './staff.view'
import { uniformGive } from './uniform.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The month of the salary sheet, and who is ticked there. */
    shM?: string
    /**
     * Keyed by employee id. A missing key and false both mean not ticked.
     */
    shSel?: Record<string, boolean>
  }
}

const EDIT = { edit: 'payroll' }
/**
 * Approving, reopening and paying need the 'approve' right on top of the edit permission.
 */
const APPROVE = { right: 'approve', ...EDIT } as const

/**
 * The || also catches '', which a cleared month field delivers, so the sheet falls back to the
 * current month: '2025-03-09' gives '2025-03'.
 */
export const sheetMonth = () => S.shM || today().slice(0, 7)

/**
 * The ticks go with the month, so a selection made for one month can't carry over into the payment
 * of another.
 */
export const setSheetMonth = action('shMonth', {}, (month: string) => {
  S.shM = month
  S.shSel = {}
})

/** An employee of the month: his stored row, or what he would get. */
export interface SheetRow {
  id: string
  e: Employee
  r: PayRunRow
  /**
   * False means that r is only a calculation and isn't in the run. Payment and the bank file skip
   * such rows.
   */
  saved: boolean
}

export function shRows(): readonly SheetRow[] {
  const month = sheetMonth()
  // Without a run the map is empty, and every row below is calculated.
  const rows = new Map(runOf(CO(), month)?.rows.map(row => [row.empId, row]))
  // Employees with a stored row stay in the sheet even if empsForMonth no longer names them. An id
  // without an employee record is dropped.
  const others = [...rows.keys()].flatMap(id => byId(CO().employees, id) ?? [])
  // The Set removes duplicates by identity, so both sources must yield the same employee objects.
  // If the month names B and C and the run holds A and B, the result is B stored, C calculated and
  // A stored.
  return [...new Set([...empsForMonth(CO(), month), ...others])].map(e => {
    const stored = rows.get(e.id)
    // A stored row wins over a calculation, so changed settings or timesheets don't alter a saved
    // month merely by showing it.
    return { id: e.id, e, r: stored ?? calcPay(CO(), e, month), saved: stored !== undefined }
  })
}

const shTick = action('shTick', {}, (id: string, on: boolean) => {
  // '*' means the rows that the list shows now; employees hidden by search or filter keep their
  // ticks as they were.
  const ids = id === '*' ? sheet.found().map(row => row.id) : [id]
  S.shSel = { ...S.shSel, ...Object.fromEntries(ids.map(id => [id, on])) }
})

/** The ticked rows, or all that are listed. */
function selRows(): readonly SheetRow[] {
  // Ticks on rows that search or filter hides don't count. If no listed row is ticked, the whole
  // list is the selection, so one filter is enough to choose a group.
  const listed = sheet.found()
  const ticked = listed.filter(({ id }) => S.shSel?.[id])
  return ticked.length ? ticked : listed
}

const start = action('prCreate', EDIT, () => void ensureRun(CO(), sheetMonth()))

const prRecalc = action('prRecalc', EDIT, () => {
  recalculate(CO(), sheetMonth())
  toast('Recalculated from timesheet – your manual changes were kept', 'ok')
})

const prApprove = action('prApprove', APPROVE, () => {
  const month = sheetMonth()
  // It stays approved when the salaries are refused.
  if (approveAttendance(CO(), month)) toast(`Timesheet ${month} approved together with payroll`, 'ok')
  // Comes after the timesheet, so the salaries are approved on attendance that has been through
  // its own approval step.
  approveRun(CO(), month)
  toast('Payroll approved and posted to employee ledgers', 'ok')
})

const prReopen = action('prReopen', APPROVE, async () => {
  const month = sheetMonth()
  const run = runOf(CO(), month)
  if (!run) return
  const { length } = paymentsOf(CO(), run)
  // The number of recorded payments decides the question, since going back to draft removes them
  // and the user should know how many.
  const question = length
    ? `Back to draft? The ${length} salary payments recorded for ${month} will be removed so you can change and pay again.`
    : 'Back to draft so you can change it?'
  // The month was read before the question, so the answer applies to the month that was asked
  // about, even if another is chosen meanwhile.
  if (await askConfirm(question, 'Back to draft')) reopenRun(CO(), month)
})

const shPay = action('shPay', APPROVE, () => {
  const month = sheetMonth()
  const run = runOf(CO(), month)
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first')
  const paid = new Set(paymentsOf(CO(), run).map(({ empId }) => empId))
  // Only stored rows can be paid, and only with a net above zero; calculated rows have no place in
  // the run yet.
  const open = selRows().filter(({ id, r, saved }) => saved && num(r.net) > 0 && !paid.has(id))
  // An empty selection must stop here: called without ids, prPayModal would tick everyone.
  if (!open.length) throw new Refusal('Nothing left to pay in this selection')
  prPayModal(month, ...open.map(({ id }) => id))
})

/** The salary file that banks in the UAE take. */
const shBank = action('shBank', { right: 'export', view: 'payroll' }, async () => {
  const run = runOf(CO(), sheetMonth())
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first – bank files use final salaries')
  // flatMap filters and maps in one go: a row that can't be paid adds an empty list, any other
  // adds its id.
  const chosen = new Set(selRows().flatMap(({ id, r, saved }) => (saved && num(r.net) > 0 ? id : [])))
  if (!chosen.size) throw new Refusal('No employees in this selection. Set “Salary paid through” in each employee.')
  // wpsBuild gets a copy of the run with just the chosen rows; the stored run keeps all of its
  // own.
  const { text, fname, issues } = wpsBuild(CO(), { ...run, rows: run.rows.filter(({ empId }) => chosen.has(empId)) })
  // Issues don't hold the file back. The toast gives their number and the first one, and saving
  // goes on.
  if (issues.length) toast(`${issues.length} WPS issue(s): ${issues[0]}`, 'bad')
  await saveFile(fname, new Blob([text], { type: 'text/plain' }))
})

const STATUS = { draft: 'Draft', approved: 'Approved', paid: 'Paid' }

const drawMonth = (): Html => {
  const month = sheetMonth()
  const status = runOf(CO(), month)?.status
  return html`
    <button class="btn icon" aria-label="Month before" ${onClick(setSheetMonth, stepMonth(month, -1))}>◀</button>
    <input type="month" id="shMonth" aria-label="Month" value="${month}" ${onChange(setSheetMonth, VALUE)}>
    <button class="btn icon" aria-label="Next month" ${onClick(setSheetMonth, stepMonth(month, 1))}>▶</button>
    <span class="pill">${status ? STATUS[status] : 'Not started'}</span>`
}

function drawSteps(): Html {
  const month = sheetMonth()
  const run = runOf(CO(), month)
  const isFinal = run !== undefined && run.status !== 'draft'
  // Counts as selRows does, listed rows only. At 0 the payment covers the whole list.
  const ticked = sheet.found().filter(({ id }) => S.shSel?.[id]).length
  // Taken from all employees of the month, whatever the list is filtered to. Ten get a link; with
  // 13 due, '+3 more' follows.
  const due = empsForMonth(CO(), month).filter(employee => uniformDue(CO(), employee, month).due)
  // Before approval the pay button is only marked with aria-disabled, which by itself doesn't
  // block a click; shPay checks the status again and answers with the reason.
  return html`
    <div class="listline">
      ${!run && html`<button class="btn pri" ${onClick(start)}>Start ${monthText(month).slice(0, 3)} salary</button>`}
      ${
        run?.status === 'draft' &&
        html`
          <button class="btn" ${onClick(prRecalc)}>Recalculate</button>
          <button class="btn pri" ${onClick(prApprove)}>Approve (final)</button>`
      }
      ${isFinal && html`<button class="btn" ${onClick(prReopen)}>Back to draft</button>`}
      <button class="btn" ${!isFinal && html`aria-disabled="true" title="Approve first"`} ${onClick(shPay)}>Pay ticked (${ticked})</button>
      <button class="btn" ${onClick(shBank)}>WPS SIF</button>
      ${isFinal && html`<button class="btn" ${onClick(payslips, month)}>Payslips PDF</button>`}
    </div>
    ${
      due.length > 0 &&
      html`
        <p class="note">Uniform due: ${due.slice(0, 10).map(({ id, code, name }) => html`<button class="link" ${onClick(uniformGive, id, month)}>${code} ${name}</button> `)}
          ${due.length > 10 && `+${due.length - 10} more`}</p>`
    }`
}

const figure = (key: keyof PayRunRow & string, label: string, more = {}) => ({
  ...{ key, label, kind: 'money' as const, total: true as const },
  // A zero becomes false here. The spread of more comes last, so a column can override any
  // default; the net column replaces this function to keep its 0.
  value: ({ r }: SheetRow) => num(r[key]) || false,
  ...more,
})

/**
 * The functions above name this constant before it is set. That works because they run only on
 * drawing or on an action, after the module has loaded.
 */
const sheet = list<SheetRow>({
  key: 'sheet',
  title: () => `Salaries ${monthText(sheetMonth())}`,
  view: 'payroll',
  rows: shRows,
  order: () => ({ by: 'code', down: false }),
  hint: 'Search name, code, site, trade',
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ e }) => e.code },
    { key: 'name', label: 'Employee', value: ({ e }) => e.name, room: 2 },
    { key: 'trade', label: 'Trade', value: ({ e }) => e.trade || e.designation, behind: 'name' },
    { key: 'site', label: 'Site', value: ({ e }) => e.site, extra: true },
    { key: 'hours', label: 'Hours', kind: 'number', value: ({ r }) => num(r.att?.hours) + num(r.att?.ot) || false },
    figure('gross', 'Salary'),
    figure('absentDed', 'Absence', { extra: true }),
    figure('otPay', 'Overtime', { extra: true }),
    {
      ...{ key: 'ded', label: 'Deductions', kind: 'money', total: true },
      // + binds tighter than ||, so the whole sum is tested: only a total of 0 turns into false.
      value: ({ r }) => num(r.fine) + num(r.ded) + num(r.hDed) || false,
    },
    {
      ...{ key: 'adv', label: 'Advances', kind: 'money', total: true },
      // Recovered advances count up and newly paid ones down: 200 + 100 − 500 gives −200, meaning
      // that more was advanced than recovered this month.
      value: ({ r }) => num(r.advThis) + num(r.advRec) - num(r.advPay) || false,
    },
    { ...figure('net', 'Net salary'), value: ({ r }) => num(r.net), draw: net => html`<b>${net}</b>` },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      value: ({ e }) => e.status,
      draw: (_, { e }) => drawStatus(e),
      extra: true,
    },
    {
      key: 'tick',
      label: 'Pay',
      kind: 'code',
      value: ({ id }) => (S.shSel?.[id] ? '✓' : ' '),
      draw: (_, { id, e }) => html`
        <input type="checkbox" id="sheet-${id}-on" aria-label="Select ${e.name}" ${S.shSel?.[id] && 'checked'} ${onChange(shTick, id, CHECKED)}>`,
    },
  ],
  filters: [
    {
      key: 'via',
      label: 'Paid via',
      options: () => [['', 'All'], ...Object.entries(CHANNELS).map(([key, { name }]) => [key, name] as const)],
      // Takes the chosen channel first and returns the test for a row, which compares it with the
      // channel that chOf finds for the employee.
      keeps:
        chosen =>
        ({ e }) =>
          chOf(e) === chosen,
    },
  ],
  tools: [drawMonth],
  bars: [drawSteps],
  actions: [{ key: 'card', label: 'Open', icon: 'eye', on: onClick(empCard, ROW) }],
  empty: 'No employees match',
})

export function install() {
  STAFF_TABS.push({ key: 'sheet', title: 'Salary sheet', area: 'payroll', order: 20, draw: sheet.draw, fill: true })
}
