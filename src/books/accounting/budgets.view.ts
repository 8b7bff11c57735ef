/*
 * Draws the budget tab of the accountant's screen: a row for each ledger, a field for each month
 * and the sum of the year. The chosen year lives in the screen state, and drawing, typing and
 * filling all read it from there, so they work on the same year. Changes go through setBudget and
 * fillBudget into the company's settings.
 */
import { Refusal, refusal } from '../../core/access/access'
import { action, onChange, onClick, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { inputDrawer } from '../../core/ui/forms/input'
import { CO, S } from '../../core/ui/state'
import { MONTHS, today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { type Figure, readNumber } from '../../core/values/values'
import { short } from '../../printing/charts'
import { budgetLedgers, budgetOf, budgetSum, fillBudget, setBudget } from '../budgets'
import { calledLedger } from '../ledgers'
import { BOOK_TABS, drawToReport, inCard } from './books.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The year whose budgets are shown. */
    budYear?: string
  }
}

/**
 * Counts from the current year: in 2026, -1 gives "2025".
 */
const yearOf = (later: number) => String(Number(today().slice(0, 4)) + later)
const shownYear = () => S.budYear ?? yearOf(0)

const budYear = action('budYear', {}, (year: string) => {
  S.budYear = year
})

/**
 * The ledger comes from the args of the field, the month from its key, as text from "0" to "11".
 * An emptied field is stored as '' and not as a number; text that can't be read as one is refused
 * before anything is stored.
 */
const budSet = action('budSet', { edit: 'books' }, (ledger: string, month: string, given: string | boolean) => {
  const amount = given === '' ? '' : readNumber(given)
  if (Number.isNaN(amount)) throw new Refusal(`“${given}” is no number`)
  setBudget(CO(), shownYear(), ledger, Number(month), amount)
})

/**
 * Overwrites all twelve months of each ledger that fillBudget finds in the year before; other
 * ledgers keep what was typed.
 */
const budFill = action('budFill', { edit: 'books' }, () => {
  fillBudget(CO(), shownYear())
  toast(`Filled from ${Number(shownYear()) - 1} actuals`, 'ok')
})

type Months = Record<string, Figure>

/**
 * The index of a month serves as the key of its field and of its value: March is "2" in both, and
 * setBudget gets 2.
 */
function drawRow({ id, name }: { id: string; name: string }): Html {
  const amounts = budgetOf(CO(), shownYear(), id)
  const months: Months = Object.fromEntries(amounts.entries())
  const row = `budget-${id}`
  const called = calledLedger(CO(), name)
  const drawMonth = (month: string, at: number) => {
    const field = { key: String(at), label: `${name} · ${month}`, kind: 'number' } as const
    return html`<td>${inputDrawer<Months, [string]>(field, { set: budSet, args: [id], late: true, alone: true })(months, `${row}-${at}`)}</td>`
  }
  return html`
    <tr id="${row}" data-rid="${id}">
      <td dir="auto" title="${called}">${called}</td>
      ${MONTHS.map(drawMonth)}
      <td class="n"><b>${short(budgetSum(amounts))}</b></td>
    </tr>`
}

/**
 * The choice of year and the report button stand outside the fieldset, so whoever may not edit the
 * books can still use them while the amounts are disabled.
 */
function drawBudgets(tabs: Html): Html {
  const chosen = shownYear()
  return inCard(
    tabs,
    html`
      <div class="row">
        <select id="budget-year" aria-label="Year" ${onChange(budYear, VALUE)}>
          ${[0, 1, -1].map(yearOf).map(year => html`<option value="${year}" ${year === chosen && 'selected'}>${year}</option>`)}
        </select>
        <button class="btn" ${onClick(budFill)}>Fill from last year's actuals</button>
        ${drawToReport('Budget vs actual report', 'budget', { from: `${chosen}-01-01`, to: `${chosen}-12-31` })}
      </div>
      <fieldset class="tbl" ${refusal({ edit: 'books' }) && 'disabled'}>
        <table class="typed months">
          <thead>
            <tr><th>Ledger</th>${MONTHS.map(month => html`<th class="n">${month}</th>`)}<th class="n">Year</th></tr>
          </thead>
          <tbody>${budgetLedgers(CO()).map(drawRow)}</tbody>
        </table>
      </fieldset>`,
  )
}

export function install() {
  BOOK_TABS.push({ key: 'budget', title: 'Budgets', feature: 'budget', draw: drawBudgets })
}
