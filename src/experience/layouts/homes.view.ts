/*
 * Draws the home pages of four layouts: a flow of work in lanes, a page of cues by role, a
 * launchpad and a grid of large icons. They are put together from two kinds of parts. Ways lead
 * somewhere and are reduced to what the user can open; figures tell an amount or a count and are
 * false where he may not see it. Two choices are kept in the screen's state: the launchpad's
 * space, set from its bar, and the text sought in the grid.
 */
import { currentUser } from '../../core/access/access'
import { spoken } from '../../core/language/language'
import { qfmt } from '../../core/money/money'
import { payable, receivable } from '../../core/trade/parties'
import { turnover } from '../../core/trade/turnover'
import { action, onClick, onInput, VALUE } from '../../core/ui/actions'
import { drawFigures, type Figures } from '../../core/ui/figures'
import { CO, money, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { cashFigure } from '../../finance/accounts.view'
import { spentIn } from '../../finance/dashboard.view'
import { toOrder } from '../../inventory/dashboard.view'
import { hrAlerts } from '../../payroll/papers'
import { RUN_ST } from '../../payroll/pay/runs'
import { goToStaff } from '../../payroll/screens/staff.view'
import { toDecide } from '../../people/claims/claims'
import { go, type Head, lHeads, mayView, type NavEntry } from '../../shell/menu/menu.view'
import { TILES } from '../../shell/menu/order'
import { onReport } from '../../shell/reportlinks.view'
import {
  AMBER,
  BLUE,
  cash,
  count,
  customersOwe,
  low,
  month,
  RED,
  salaries,
  seen,
  tax,
  waiting,
  weOwe,
} from './figures.view'
import { WAITING, type WaitingKey } from './waiting'
import { openWaiting } from './waiting.view'
import { drawWays, openWays, toScreen, toSpend, toStaff, toWrite, type Way } from './ways.view'

// The home pages of the layouts.

const lanes = (): { title: string; color: string; steps: (Way | false)[] }[] => [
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

/**
 * A lane of which no step can be opened is left out with its title. The others pass on all their
 * steps, including those that are false.
 */
export const lHomeFlow = () => html`
  <div class="beside">
    <section class="card">
      <header><h2>Your work</h2></header>
      <div class="in">
        ${lanes()
          .filter(({ steps }) => openWays(steps).length)
          .map(
            ({ title, color, steps }) =>
              html`<section class="lane" style="--c: ${color}"><h3>${title}</h3>${drawWays(steps, 'steps')}</section>`,
          )}
      </div>
    </section>
    ${drawFigures([customersOwe(), weOwe(), cash(), tax()], '')}
  </div>`

function greeting(): Html {
  const hour = new Date().getHours()
  // Only the first word of the name is used, so "Sample User" is greeted as Sample. With nobody
  // signed in, the empty list leaves `name` undefined, and the comma goes with it.
  const [name] = currentUser()?.name.trim().split(/\s+/) ?? []
  // By the clock of this computer: until 11:59 it is morning, from 12:00 to 16:59 afternoon, and
  // from 17:00 evening.
  const hello = hour < 12 ? 'Good morning' : hour < 17 ? 'Good afternoon' : 'Good evening'
  return html`${hello}${name && html`, ${typed(name)}`}`
}

/**
 * Each cue checks its own right and may be false, so the groups can be written down in full and
 * sorted out at the end.
 */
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
          // There is no state until somebody has begun with this month's salaries. The cue then
          // invites to start, and leads to the same sheet.
          const state = salaries()
          return {
            label: 'Salary this month',
            value: state ? RUN_ST[state] : 'Start',
            on: onClick(goToStaff, 'sheet'),
          }
        }),
        seen('hr', () => {
          const { length } = hrAlerts(CO(), today())
          // Amber from the first document on; with none, the figure stays but has no colour.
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
  // A group is drawn if at least one cue is left, so nobody sees a heading with nothing under it.
  return groups.map(
    ({ title, cues }) =>
      cues.some(Boolean) && html`<section class="stack"><h3>${title}</h3>${drawFigures(cues, '')}</section>`,
  )
}

export function lHomeRoleCenter() {
  // What the user may not see is taken out before the parts are joined. The dot stands only before
  // the second part, so someone who sees just the expenses gets no stray one in front.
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
  // Counts are told only from one on: with 3 overdue invoices the tile says "3 overdue", with none
  // it says nothing. Money owed and cash are told even at zero. These are functions, so only the
  // tiles that are drawn cost any counting.
  sales: () => waiting('overdue').length > 0 && `${qfmt(CO(), waiting('overdue').length)} overdue`,
  purch: () => waiting('bills').length > 0 && `${qfmt(CO(), waiting('bills').length)} due`,
  stock: () => toOrder().length > 0 && `${qfmt(CO(), toOrder().length)} low`,
  cust: () => money(receivable(CO())),
  supp: () => money(payable(CO())),
  acc: () => cashFigure().value,
  payroll() {
    const state = salaries()
    return state ? RUN_ST[state] : 'not started'
  },
  hr: () => hrAlerts(CO(), today()).length > 0 && `${qfmt(CO(), hrAlerts(CO(), today()).length)} expiring`,
}

/**
 * The icon from TILES goes before the entry's own, while name and colour come from the entry.
 */
const toEntry = ({ k, n, ic, c }: NavEntry): Way => ({ ...toScreen(k, TILES[k]?.ic ?? ic, n), color: c })

/** Everything that the user can open from here. */
const apps = () =>
  lHeads()
    .flatMap(({ entries }) => entries)
    .filter(({ k }) => k !== 'dash')
    .map(toEntry)

/**
 * A screen that isn't in LIVE gets an undefined note and shows just its name and icon.
 */
function drawSpace(head: Head) {
  return html`<section class="card"><header><h2>${head.title}</h2></header><div class="in">${drawWays(head.entries.map(entry => ({ ...toEntry(entry), note: LIVE[entry.k]?.() })))}</div></section>`
}

export function lHomeLaunchpad() {
  // No space is found when none was chosen, when it is "home", or when the user has no such head.
  // The launchpad's own page follows in these cases.
  const space = lHeads().find(({ key }) => key === S.lpSpace && key !== 'home')
  if (space) return drawSpace(space)
  // The figure is worked out here, before openWays() sorts the ways, so it has to ask for the
  // right itself and stays blank without it.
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
  // Leads to the profit and loss where that report can be offered, and otherwise to the list of
  // sales, so the figure can be clicked either way.
  const sales = seen('sales', () => ({
    label: 'Sales this month',
    value: money(turnover(CO(), month()).value),
    color: BLUE,
    on: onReport('pl') || onClick(go, 'sales'),
  }))
  const insights = [sales, cash(), customersOwe(), weOwe(), low('Low stock')]
  // Someone who can do none of the daily work gets all his screens instead of an empty card. The
  // insights go with their heading when every one of them is false.
  return html`
    <section class="card">
      <header><h2>Daily work</h2></header>
      <div class="in">${drawWays(work.length ? work : apps())}</div>
    </section>
    ${insights.some(Boolean) && html`<h2>Insights</h2>${drawFigures(insights, '')}`}`
}

/**
 * The text is kept in the screen's state, so it is still in the field when the page is drawn
 * again.
 */
const appFind = action('appFind', {}, (text: string) => {
  S.appSought = text
})

/**
 * Adds the field to the type of S from here, next to the only code in this file that uses it.
 */
declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is sought among the large icons. */
    appSought?: string
  }
}

export function lHomeAppGrid() {
  // Before anything is typed this is an empty text, which every label contains, so all the icons
  // are shown.
  const sought = (S.appSought ?? '').trim().toLowerCase()
  // spoken() gives a label in more than one form. They are joined and compared in lower case, so a
  // part of any of them is enough to find the screen.
  const found = apps().filter(({ label }) => spoken(label).join(' ').toLowerCase().includes(sought))
  return html`
    <div class="apps">
      <input id="appSeek" class="search" type="search" placeholder="Search modules…" aria-label="Search modules" value="${S.appSought}" ${onInput(appFind, VALUE)}>
      ${drawWays(found)}
    </div>`
}
