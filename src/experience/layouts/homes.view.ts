import { currentUser } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { derivedFrom } from '../../core/records/derived'
import { typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { openAmount, sumOf } from '../../core/trade/figures'
import { payable, receivable } from '../../core/trade/parties'
import { turnover } from '../../core/trade/turnover'
import { action, mayClick, onClick, onInput, VALUE } from '../../core/ui/actions'
import { drawFigures, type Figures, linked } from '../../core/ui/figures'
import { showList } from '../../core/ui/list/tabs'
import { CO, counted, money, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { periodOf } from '../../core/values/periods'
import { firstBy } from '../../core/values/values'
import { moduleOf } from '../../documents/access.view'
import { editDoc, newDoc } from '../../documents/editor/draft.view'
import { cashFigure } from '../../finance/accounts.view'
import { spentIn } from '../../finance/dashboard.view'
import { toOrder } from '../../inventory/dashboard.view'
import { activeEmps } from '../../payroll/employees'
import { hrAlerts } from '../../payroll/papers'
import { RUN_ST, runOf, runState } from '../../payroll/pay/runs'
import { goToStaff } from '../../payroll/screens/staff.view'
import { toDecide } from '../../people/claims/claims'
import { go, type Head, lHeads, mayView, type NavEntry } from '../../shell/menu/menu.view'
import { TILES } from '../../shell/menu/order'
import { onReport } from '../../shell/reportlinks.view'
import { taxOwed } from '../../tax/gst'
import { WAITING, type WaitingKey } from './waiting'
import { openWaiting } from './waiting.view'
import { drawWays, openWays, toScreen, toSpend, toStaff, toWrite, type Way } from './ways.view'

// The home pages of the layouts. Their figures are those of the dashboard's tiles.

const RED = '#e11d48'
const AMBER = '#b45309'
const BLUE = '#2563eb'
const VIOLET = '#7c3aed'

const month = () => periodOf(CO(), 'month')
const waiting = (key: WaitingKey) => WAITING[key].docs(CO())

const toReorder = action('toReorder', { view: 'stock' }, () => {
  go('stock')
  showList('stock', 'reorder')
})

/** How far this month's salaries are; nothing where nobody gets one. */
function salaries() {
  const run = runOf(CO(), today().slice(0, 7))
  return run ? runState(CO(), run) : 'none'
}

/** A figure for whoever may see what it is made of. */
const seen = (of: string, make: () => Figures): Figures | false => mayView(of) && make()

const customersOwe = () =>
  seen('cust', () => ({ label: 'Customers owe', value: money(receivable(CO())), on: onClick(go, 'cust') }))
const weOwe = (label = 'You owe') =>
  seen('supp', () => ({ label, value: money(payable(CO())), color: VIOLET, on: onClick(go, 'supp') }))
const cash = () =>
  seen('acc', () => ({ label: 'Cash & bank', value: cashFigure().value, color: '#4d7c0f', on: onClick(go, 'acc') }))
function tax(): Figures | false {
  const on = onReport('vat')
  return on && { label: `${taxName(CO())} payable`, value: money(taxOwed(CO(), today())), color: '#64748b', on }
}

/** How many documents wait for something. */
const count = (key: WaitingKey, color?: string) =>
  seen(WAITING[key].of, () => {
    const { length } = waiting(key)
    return {
      label: WAITING[key].title,
      value: qfmt(CO(), length),
      color: length ? color : undefined,
      on: onClick(openWaiting, key),
    }
  })

const low = (label: string) =>
  seen('stock', () => {
    const { length } = toOrder()
    return { label, value: qfmt(CO(), length), color: length ? AMBER : undefined, on: onClick(toReorder) }
  })

const drawRow = ({ label, value, on }: Figures) =>
  html`<li><span>${label}</span><b class="n">${on ? linked(value, on) : value}</b></li>`

const LANES = (): { title: string; color: string; steps: (Way | false)[] }[] => [
  {
    title: 'Sales',
    color: BLUE,
    steps: [
      toWrite('QT', '📝', 'Quotation'),
      toWrite('DN', '🚚', 'Delivery note'),
      toWrite('TI', '🧾', 'Tax invoice'),
      toScreen('pay', '💵', 'Receive money'),
    ],
  },
  {
    title: 'Purchases',
    color: '#0f766e',
    steps: [
      toWrite('PO', '📋', 'Purchase order'),
      toScreen('stock', '📥', 'Receive stock'),
      toWrite('PB', '📄', 'Supplier bill'),
      toScreen('pay', '💳', 'Pay supplier'),
    ],
  },
  {
    title: 'Staff',
    color: '#c026d3',
    steps: [
      toStaff('hr', 'ts', '📅', 'Attendance'),
      toStaff('payroll', 'sheet', '📊', 'Salary sheet'),
      toStaff('payroll', 'sheet', '💰', 'Pay salaries'),
    ],
  },
  {
    title: 'Money',
    color: '#4d7c0f',
    steps: [
      toSpend(),
      toScreen('acc', '🏦', 'Bank & cash'),
      toScreen('books', '📒', 'Accounts'),
      toScreen('rep', '📊', 'Reports'),
    ],
  },
]

export const lHomeFlow = () => html`
  <div class="beside">
    <section class="card">
      <header><h2>Your work</h2></header>
      <div class="in">
        ${LANES()
          .filter(({ steps }) => openWays(steps).length)
          .map(
            ({ title, color, steps }) =>
              html`<section class="lane" style="--c: ${color}"><h3>${title}</h3>${drawWays(steps, 'steps')}</section>`,
          )}
      </div>
    </section>
    ${drawFigures([customersOwe(), weOwe(), cash(), tax()], '')}
  </div>`

function greeting(): string {
  const hour = new Date().getHours()
  const [name] = currentUser()?.name.trim().split(/\s+/) ?? []
  return [`Good ${hour < 12 ? 'morning' : hour < 17 ? 'afternoon' : 'evening'}`, name].filter(Boolean).join(', ')
}

function drawCues() {
  const groups: { title: string; cues: (Figures | false)[] }[] = [
    {
      title: 'Sales activities',
      cues: [count('quotes'), count('orders'), count('overdue', RED), customersOwe()],
    },
    {
      title: 'Purchase and stock',
      cues: [count('bills', AMBER), low('Items low in stock'), count('pos'), weOwe('You owe suppliers')],
    },
    {
      title: 'People',
      cues: [
        seen('payroll', () => {
          const state = salaries()
          return {
            label: 'Salary this month',
            value: state === 'none' ? 'Start' : RUN_ST[state],
            on: onClick(goToStaff, 'sheet'),
          }
        }),
        seen('hr', () => {
          const { length } = hrAlerts(CO(), today())
          return {
            label: 'Documents expiring',
            value: qfmt(CO(), length),
            color: length ? AMBER : undefined,
            on: onClick(goToStaff, 'docs'),
          }
        }),
        seen('hr', () => ({
          label: 'Expense claims waiting',
          value: qfmt(CO(), toDecide(CO()).length),
          on: onClick(goToStaff, 'claim'),
        })),
      ],
    },
  ]
  return groups.map(
    ({ title, cues }) =>
      cues.some(Boolean) && html`<section class="stack"><h3>${title}</h3>${drawFigures(cues, '')}</section>`,
  )
}

export function lHomeRoleCenter() {
  const told = [
    mayView('sales') && html`Sales this month <b>${money(turnover(CO(), month()).value)}</b>`,
    mayView('exp') && html`expenses <b>${money(spentIn(month()))}</b>`,
  ].filter(part => part !== false)
  return html`
    <section class="card">
      <div class="in stack cues">
        <div><h2>${greeting()}</h2><p class="muted">${told.map((part, at) => html`${at > 0 && ' · '}${part}`)}</p></div>
        ${drawCues()}
      </div>
    </section>`
}

/** What a tile tells of its screen while there is something to tell. */
const LIVE: Record<string, () => string | false> = {
  sales: () => waiting('overdue').length > 0 && `${qfmt(CO(), waiting('overdue').length)} overdue`,
  purch: () => waiting('bills').length > 0 && `${qfmt(CO(), waiting('bills').length)} due`,
  stock: () => toOrder().length > 0 && `${qfmt(CO(), toOrder().length)} low`,
  cust: () => money(receivable(CO())),
  supp: () => money(payable(CO())),
  acc: () => cashFigure().value,
  payroll: () => (salaries() === 'none' ? 'not started' : RUN_ST[salaries() as keyof typeof RUN_ST]),
  hr: () => hrAlerts(CO(), today()).length > 0 && `${qfmt(CO(), hrAlerts(CO(), today()).length)} expiring`,
}

const toEntry = ({ k, n, ic, c }: NavEntry): Way => ({ ...toScreen(k, TILES[k]?.ic ?? ic, n), color: c })

/** Everything that the user can open from here. */
const apps = () =>
  lHeads()
    .flatMap(({ entries }) => entries)
    .filter(({ k }) => k !== 'dash')
    .map(toEntry)

function drawSpace(head: Head) {
  return html`<section class="card"><header><h2>${head.title}</h2></header><div class="in">${drawWays(head.entries.map(entry => ({ ...toEntry(entry), note: LIVE[entry.k]?.() })))}</div></section>`
}

export function lHomeLaunchpad() {
  const space = lHeads().find(({ key }) => key === S.lpSpace && key !== 'home')
  if (space) return drawSpace(space)
  const counting = (key: WaitingKey, label: string): Way => ({
    label,
    on: onClick(openWaiting, key),
    of: WAITING[key].of,
    ic: '',
    figure: mayView(WAITING[key].of) ? qfmt(CO(), waiting(key).length) : '',
  })
  const work = openWays([
    toWrite('TI', '🧾', 'Create invoice'),
    toScreen('pay', '💵', 'Receive payment'),
    counting('overdue', 'Overdue invoices'),
    counting('bills', 'Bills to pay'),
    toSpend(),
    toScreen('pos', '🛒', 'POS counter'),
  ])
  const sales = seen('sales', () => ({
    label: 'Sales this month',
    value: money(turnover(CO(), month()).value),
    color: BLUE,
    on: onReport('pl') || onClick(go, 'sales'),
  }))
  const insights = [sales, cash(), customersOwe(), weOwe(), low('Low stock')]
  return html`
    <section class="card">
      <header><h2>Daily work</h2></header>
      <div class="in">${drawWays(work.length ? work : apps())}</div>
    </section>
    ${insights.some(Boolean) && html`<h2>Insights</h2>${drawFigures(insights, '')}`}`
}

const appFind = action('appFind', {}, (text: string) => {
  S.appSought = text
})

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is sought among the large icons. */
    appSought?: string
  }
}

export function lHomeAppGrid() {
  const sought = (S.appSought ?? '').trim().toLowerCase()
  const found = apps().filter(({ label }) => label.toLowerCase().includes(sought))
  return html`
    <div class="apps">
      <input id="appSeek" class="search" type="search" placeholder="Search modules…" aria-label="Search modules" value="${S.appSought}" ${onInput(appFind, VALUE)}>
      ${drawWays(found)}
    </div>`
}

interface Task {
  color: string
  text: string | Html
  act: string
  on: Html
}

/** What somebody should do today. */
function tasks(): Task[] {
  const docs = (key: WaitingKey, color: string, act: string, tell: (docs: readonly Doc[]) => string): Task[] => {
    const found = mayView(WAITING[key].of) ? waiting(key) : []
    return found.length ? [{ color, act, text: tell(found), on: onClick(openWaiting, key) }] : []
  }
  const worth = (found: readonly Doc[]) => money(sumOf(CO(), found, openAmount))
  const some = (length: number, one: string, rest: string) => `${counted(length, one)} ${rest}`
  const staff = (of: string, length: number, one: string, rest: string, act: string, tab: string): Task[] =>
    mayView(of) && length ? [{ color: VIOLET, text: some(length, one, rest), act, on: onClick(goToStaff, tab) }] : []
  const state = salaries()
  const salary =
    state === 'none'
      ? 'This month’s salary sheet is not started'
      : state === 'draft'
        ? 'Salary sheet ready to approve'
        : 'Salaries approved – ready to pay'
  return [
    ...docs('overdue', RED, 'Open', found => some(found.length, 'invoice', `overdue – ${worth(found)}`)),
    ...docs('bills', AMBER, 'Pay', found => some(found.length, 'supplier bill', `due this week – ${worth(found)}`)),
    ...(mayView('stock') ? toOrder().slice(0, 3) : []).map(
      ({ it, qty, low }): Task => ({
        color: AMBER,
        text: html`<bdi>${it.name}</bdi> ${low ? 'below re-order level' : 'out of stock'} (${qfmt(CO(), qty)} left)`,
        act: 'Make PO',
        on: onClick(newDoc, 'PO', it.supplierId),
      }),
    ),
    ...docs('orders', BLUE, 'Deliver', ({ length }) => some(length, 'sales order', 'waiting for delivery')),
    ...docs('quotes', BLUE, 'Follow up', ({ length }) => some(length, 'open quotation', 'to follow up')),
    ...(mayView('payroll') && state !== 'paid' && activeEmps(CO()).length
      ? [{ color: VIOLET, text: salary, act: 'Open', on: onClick(goToStaff, 'sheet') }]
      : []),
    ...staff('hr', hrAlerts(CO(), today()).length, 'employee document', 'expiring soon', 'Check', 'docs'),
    ...staff('hr', toDecide(CO()).length, 'expense claim', 'waiting', 'Review', 'claim'),
  ]
}

const drawTask = ({ color, text, act, on }: Task) => html`
  <li><i class="dot" style="--c: ${color}"></i><span dir="auto">${text}</span><button class="btn low" ${on}>${act}</button></li>`

/** What was added last of what the user may see. */
export const newest = derivedFrom(
  ({ docs }) => [docs],
  ({ docs }, modules: string) =>
    firstBy(
      docs.toReversed().filter(({ type }) => modules.includes(moduleOf(type))),
      4,
      (a, b) => (b.created ?? 0) - (a.created ?? 0),
    ),
)

export const newestDocs = () => newest(CO(), ['sales', 'purch'].filter(mayView).join(' '))

function drawRecent() {
  const docs = newestDocs()
  if (!docs.length) return html`<p>—</p>`
  return html`
    <ul class="rows low">${docs.map(
      ({ id, type, number, partyName }) =>
        html`<li><span dir="auto" title="${typeName(CO(), type)}">${linked([number, partyName].filter(Boolean).join(' · '), onClick(editDoc, id))}</span></li>`,
    )}</ul>`
}

export function lHomeQL() {
  const found = tasks().filter(({ on }) => mayClick(on))
  const money = [cash(), customersOwe(), weOwe(), tax()].filter(row => row !== false)
  return html`
    <div class="beside">
      <section class="card">
        <header><h2>Today’s work</h2></header>
        <div class="in stack">
          ${found.length ? html`<ul class="rows">${found.map(drawTask)}</ul>` : html`<p class="empty">Nothing waiting – all done for today ✓</p>`}
          ${drawWays(
            [
              toWrite('QT', '📝', 'Quote'),
              toWrite('SO', '📋', 'Order'),
              toWrite('DN', '🚚', 'Deliver'),
              toWrite('TI', '🧾', 'Invoice'),
              toScreen('pay', '💵', 'Receive'),
              toScreen('acc', '🏦', 'Bank'),
            ],
            'steps',
          )}
        </div>
      </section>
      <div class="stack">
        ${money.length > 0 && html`<section class="card"><header><h2>Money now</h2></header><div class="in"><ul class="rows low">${money.map(drawRow)}</ul></div></section>`}
        <section class="card"><header><h2>Recent</h2></header><div class="in">${drawRecent()}</div></section>
      </div>
    </div>`
}
