/*
 * Fills the dashboard with what documents have to show. `install` pushes a button, a sales tile,
 * three cards and the quick-create entries into lists of the shell, nearly all of them as
 * functions, so company, period and rights are read when the shell calls them and not at start-up.
 * The sales tile and the customers card both start from `sold()`, while the items card asks
 * `soldItems` for the same range. Recent activity ignores the period and is limited by the modules
 * that the user may view.
 */
import { plain, qfmt } from '../core/money/money'
import { derivedFrom } from '../core/records/derived'
import { hasPrices, T, typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { type Expense, expTotals } from '../core/trade/expenses'
import { totalsOf } from '../core/trade/figures'
import { type Turnover, turnover } from '../core/trade/turnover'
import { onClick } from '../core/ui/actions'
import { drawBars, linked } from '../core/ui/figures'
import { dashRange } from '../core/ui/forms/period'
import { tPill } from '../core/ui/pills'
import { CO, money } from '../core/ui/state'
import { called } from '../core/values/given'
import { type Html, html, typed } from '../core/values/html'
import { colorFor, firstBy, initials, inOrder } from '../core/values/values'
import { expModal } from '../finance/expenses/expense.view'
import { short } from '../printing/charts'
import { dashCards, dashTiles, quickCreate } from '../shell/dashboard.view'
import { go, mayView } from '../shell/menu/menu.view'
import { bandActs } from '../shell/window.view'
import { moduleOf } from './access.view'
import { soldItems, soldTo } from './bestsellers'
import { newDoc } from './editor/draft.view'
import { amountIn } from './lists/columns.view'
import { defSale } from './making'
import { preview } from './output/preview.view'

// What the dashboard shows of documents.

const ROWS = 5

/** To whom was sold most in the period of the screen. */
const best = derivedFrom(
  () => [],
  (company, { sales }: Turnover) => soldTo(company, sales).slice(0, ROWS),
)
/**
 * A function and not a value, because both the company and the chosen period can change between
 * two calls.
 */
const sold = () => turnover(CO(), dashRange())

function drawCustomers(): Html {
  const customers = best(CO(), sold())
  if (!customers.length) return html`<p class="empty">No sales in this period</p>`
  // The first customer sets the full length and the others are shares of it: 2000, 500 and 20 give
  // 1, 0.25 and 0.04, since 0.01 is raised to the minimum. `|| 1` keeps a first value of 0 from
  // dividing by zero.
  const most = customers[0]?.[1] || 1
  return drawBars(
    customers.map(([name, value]) => ({
      name: typed(name),
      value: short(value),
      share: Math.max(0.04, value / most),
      mark: html`<span class="mark" style="--c: ${colorFor(name)}" aria-hidden="true">${initials(name)}</span>`,
    })),
  )
}

function drawItems(): Html {
  const items = soldItems(CO(), dashRange()).slice(0, ROWS)
  if (!items.length) return html`<p class="empty">No items sold</p>`
  return html`
    <ul class="rows">${items.map(
      ({ name, qty, unit, value }, at) => html`
        <li>
          <span class="mark" aria-hidden="true">${at + 1}</span>
          <span dir="auto" title="${typed(name)}">${typed(name)}<br><bdi class="muted small">${qfmt(CO(), qty)} ${typed(unit)}</bdi></span>
          <b class="n">${short(value)}</b>
        </li>`,
    )}</ul>`
}

/**
 * `activities` sets either `doc` or `expense`. The date is copied up from the record so that one
 * comparison can order both kinds.
 */
interface Activity {
  date: string
  doc?: Doc
  expense?: Expense
}

/**
 * Serves twice: as the limit for each kind and for the merged list. Six of each are enough,
 * because the six newest overall can't hold more than six of one kind.
 */
const NEWEST = 6

/** The newest documents and expenses of some modules. */
const activities = derivedFrom(
  ({ docs, expenses }) => [docs, expenses],
  ({ docs, expenses }, modules: string): Activity[] => {
    const newer = (a: Activity, b: Activity) => inOrder(b.date, a.date)
    // `filter` has made a new array, so reversing it in place leaves the company's `docs` alone.
    // `expenses` isn't filtered, which is why it is copied with `toReversed`.
    const written = docs.filter(({ type }) => modules.includes(moduleOf(type))).reverse()
    // The last sort compares dates alone and is stable, so on the same day documents stay ahead of
    // expenses and keep their order by `created`. Six documents of today therefore push out an
    // expense of today.
    return [
      ...firstBy(written, NEWEST, (a, b) => newer(a, b) || (b.created ?? 0) - (a.created ?? 0)).map(doc => ({
        date: doc.date,
        doc,
      })),
      ...(modules.includes('exp') ? firstBy(expenses.toReversed(), NEWEST, newer) : []).map(expense => ({
        date: expense.date,
        expense,
      })),
    ]
      .sort(newer)
      .slice(0, NEWEST)
  },
)

function drawActivity({ doc, expense }: Activity) {
  if (doc)
    return html`
      <li>
        ${tPill(doc.type)}<span dir="auto" title="${typed(doc.partyName)}">${linked(doc.number, onClick(preview, doc.id))}${doc.partyName && html` · ${typed(doc.partyName)}`}</span>
        ${hasPrices(doc) && html`<b class="n">${amountIn(doc, totalsOf(CO(), doc).total)}</b>`}
      </li>`
  if (!expense) return html``
  const { id, category, payee } = expense
  return html`
    <li>
      <span class="pill type" style="--c: #db2777">Expense</span>
      <span dir="auto" title="${typed(payee)}">${linked(html`${category ? called(category) : 'Other'}`, onClick(expModal, id))}${payee && html` · ${typed(payee)}`}</span>
      <b class="n">${plain(CO(), expTotals(CO(), expense).total)}</b>
    </li>`
}

/**
 * Gives `false` when the user may view none of the three modules, which differs from the text for
 * a user who may look but has no records yet.
 */
function drawActivities(): Html | false {
  const seen = ['sales', 'purch', 'exp'].filter(mayView)
  if (!seen.length) return false
  const found = activities(CO(), seen.join(' '))
  if (!found.length) return html`<p class="empty">Nothing yet</p>`
  return html`<ul class="rows">${found.map(drawActivity)}</ul>`
}

/** Written every day, in this order. */
const EVERYDAY = ['TI', 'QT', 'INV', 'DN', 'CN', 'PO', 'PB']

export function install() {
  bandActs.push({
    view: 'dash',
    act: () => ({ label: '+ Invoice', look: 'pri', on: onClick(newDoc, defSale(CO())), title: 'Alt+N' }),
  })
  dashTiles.push({
    key: 'sales',
    of: 'sales',
    draw: () => ({
      label: 'Sales',
      value: money(sold().value),
      note: `${qfmt(CO(), sold().sales.length)} invoices & notes`,
      color: '#2563eb',
      on: onClick(go, 'sales'),
    }),
  })
  // The first two titles are functions because the label of the period is part of them.
  dashCards.push(
    { key: 'customers', of: 'sales', title: () => `Top customers · ${dashRange().lbl}`, draw: drawCustomers },
    { key: 'items', of: 'sales', title: () => `Best-selling items · ${dashRange().lbl}`, draw: drawItems },
    { key: 'recent', of: 'dash', title: 'Recent activity', draw: drawActivities },
  )
  // Rights are checked on each call, and the filter keeps the order of `EVERYDAY`.
  quickCreate.push(() =>
    EVERYDAY.filter(type => mayView(moduleOf(type))).map(type => ({
      label: `+ ${typeName(CO(), type)}`,
      on: onClick(newDoc, type),
      color: T[type]?.c ?? '',
    })),
  )
}
