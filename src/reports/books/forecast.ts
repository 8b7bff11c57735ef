/*
 * Forecasts the cash position day by day from money that is expected and money already booked for
 * later days. The registered sources in expectedMoney and the entries dated ahead are merged,
 * overdue items are moved to today, and the result is sorted by date. The report starts from the
 * balance of the accounts today and carries it through that list.
 */
import { accBalance } from '../../books/balances'
import { type ExpectedMoney, expectedMoney } from '../../books/forecast'
import { bookMonths, monthOf } from '../../books/journal'
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { addDays, today } from '../../core/values/dates'
import { inOrder } from '../../core/values/values'
import { amounts, dates, type Report, type ReportRow, toSource, words } from '../report'
import { OF_LEDGERS, report } from '../reports'

const DAYS = 90

/** What is booked for later days in the accounts, such as post-dated cheques. From one to another, nothing moves. */
function bookedAhead(company: Company, day: string, upto: string): ExpectedMoney[] {
  // Account ledgers carry the prefix 'A:' before the account's id, and entry lines are matched
  // against these names.
  const accounts = new Set(company.accounts.map(({ id }) => `A:${id}`))
  // Whole months are picked first, which spares a look at the rest of the books, and the exact
  // days after that. The day itself is left out because its entries are already in today's
  // balance. A transfer of 500 between two accounts sums to +500 - 500 = 0 and is dropped by the
  // last filter.
  return [...bookMonths(company)]
    .filter(([month]) => month >= monthOf(day) && month <= monthOf(upto))
    .flatMap(([, { entries }]) => entries)
    .filter(({ date }) => date > day && date <= upto)
    .map(({ date, type, narr, lines, src }) => ({
      date,
      text: [type, narr].filter(Boolean).join(' · '),
      amount: lines.reduce((sum, { a, dr, cr }) => (accounts.has(a) ? sum + dr - cr : sum), 0),
      link: toSource(src),
    }))
    .filter(({ amount }) => isOwed(company, Math.abs(amount)))
}

/** All that will come in and go out until a day, the first first. What is late is expected today. */
export const moneyAhead = (company: Company, day: string, upto: string): ExpectedMoney[] =>
  [...expectedMoney.flatMap(source => source(company, day, upto)), ...bookedAhead(company, day, upto)]
    .map(money => (money.date < day ? { ...money, date: day } : money))
    .filter(({ date }) => date <= upto)
    .sort((a, b) => inOrder(a.date, b.date))

function cashForecast(company: Company): Report {
  const day = today()
  // The balance is changed while the rows are built below, so the opening row must take its value
  // first and the money must come in date order. From 1000, amounts of 500 and -200 show 1500 and
  // then 1300.
  let balance = company.accounts.reduce((sum, { id }) => sum + accBalance(company, id, day), 0)
  const opening: ReportRow = { cells: [day, 'Cash & bank today', undefined, balance], bold: true }
  return {
    title: `Cash Flow Forecast · next ${DAYS} days`,
    cols: [...dates('Date'), ...words('What'), ...amounts('In / (out)', 'Expected balance')],
    rows: [
      opening,
      ...moneyAhead(company, day, addDays(day, DAYS)).map(({ date, text, amount, link }) => {
        balance += amount
        return { cells: [date, text, amount, balance], link }
      }),
    ],
    note: 'Built from unpaid invoices & bills (on their due dates), unpaid expenses, automatic schedules and estimated salaries. Overdue items are shown as today. Of a schedule, the next 6 times are counted.',
  }
}

export function install() {
  report({
    view: ['acc', ...OF_LEDGERS.view],
    key: 'cashfc',
    group: 'Accounts',
    title: `Cash flow forecast (${DAYS} days)`,
    description: 'Money expected in & out',
    now: true,
    build: cashForecast,
  })
}
