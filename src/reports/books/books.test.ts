/*
 * Holds the accounting reports against each other instead of against fixed figures: what one says
 * of a ledger, a profit or the money must be what the others say. Companies of three kinds are
 * made, spread over several years and walked through year by year, with the profit and cash of one
 * year handed on to the next. Then a payment bounces and the whole walk is done again. A second
 * test checks budgets against worked figures. Reports are found by key, so their install functions
 * have to run first.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { chart } from '../../books/accounting/chart'
import { OPENING } from '../../books/entries'
import { journal } from '../../books/journal'
import { GRP, ledgerInfo, RETAINED } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { halfCoin } from '../../core/money/money'
import { choose, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { payCash, payOk } from '../../core/trade/payments'
import { addMonths } from '../../core/values/dates'
import { fyRange, type Period } from '../../core/values/periods'
import type { ReportFilter } from '../filter'
import type { Report } from '../report'
import { buildReport } from '../reports'
import { install as godowns } from '../stock/godowns'
import { install as balances } from './balances'
import { install as cashFlow } from './cashflow'
import { install as entries } from './entries'
import { install as plans } from './plans'
import { install as statements } from './statements'

beforeAll(() => {
  for (const install of [balances, statements, entries, cashFlow, plans, godowns]) install()
})

/** Spreads the year of a mixed company over three, with cost centres. */
function years(company: Company): Company {
  // Records 0, 1 and 2 move by 0, 12 and 24 months, and record 3 stays where it was again, so each
  // of the three years gets a share.
  const later = (date: string, i: number) => addMonths(date, 12 * (i % 3))
  // Every fourth document, beginning with the first, belongs to the cost centre Old; the others
  // have none.
  put(
    company,
    'docs',
    company.docs.map((doc, i) => ({ ...doc, date: later(doc.date, i), cc: i % 4 ? '' : 'Old' })),
  )
  put(
    company,
    'payments',
    company.payments.map((paid, i) => ({ ...paid, date: later(paid.date, i) })),
  )
  return company
}

function servicesOnly(company: Company): Company {
  // Without tracking and kits no item is kept in stock, which is why the stock ledger may be
  // missing later and is then read as 0.
  put(
    company,
    'items',
    company.items.map(item => ({ ...item, track: false, kit: undefined })),
  )
  return company
}

/** The amounts of a report by the ledgers that its rows lead to. */
function byLedger({ rows }: Report, amountIn: (cells: number[]) => number): Map<string, number> {
  // Headings and totals don't lead to a ledger and are passed over. Cells that aren't numbers
  // become 0 but keep their place, so amountIn can go by position. If two rows led to one ledger,
  // the later would win.
  const found = new Map<string, number>()
  for (const { cells, link } of rows)
    if (link && 'rep' in link && link.acc) found.set(link.acc, amountIn(cells.map(cell => Number(cell) || 0)))
  return found
}

/** The figures beside some words in a report. */
const beside = ({ rows }: Report, words: RegExp) =>
  rows.filter(({ cells: [name] }) => words.test(String(name))).map(({ cells }) => Number(cells.at(-1)))

const sum = (amounts: Iterable<number>) => [...amounts].reduce((total, amount) => total + amount, 0)

/** Everything that is said more than once of a financial year. */
function agree(company: Company, period: Period, before: { profit: number; cash: number }) {
  const year = period.to
  // The filter comes after the period, so a check can replace the start alone and keep the end.
  const see = (key: string, filter: Partial<ReportFilter> = {}) => buildReport(company, key, { ...period, ...filter })
  // A figure that is missing becomes NaN, which is close to nothing, not even to another NaN. Two
  // reports that both lack a ledger therefore fail instead of agreeing.
  const same = (one = Number.NaN, other = Number.NaN, what = '') => expect(one, `${what} ${year}`).toBeCloseTo(other, 5)

  const trial = byLedger(see('tb'), ([, dr = 0, cr = 0]) => dr - cr)
  // Guards against an almost empty trial balance, with which the loop below would pass without
  // proving much.
  expect(trial.size).toBeGreaterThan(9)
  const closing = byLedger(see('gl'), cells => cells[5] ?? 0)
  const sheet = byLedger(see('bs'), ([, amount = 0]) => amount)
  const earned = byLedger(see('pl_acc'), ([, amount = 0]) => amount)
  const charted = new Map(
    chart(company, period.to).flatMap(({ groups }) =>
      groups.flatMap(({ ledgers }) => ledgers.map(({ id, balance }) => [id, balance])),
    ),
  )
  // Over the turn of the year, too.
  const longer = { from: addMonths(period.from, -7) }
  // Only the start is moved, by seven months into the year before, so the closing balances have to
  // stay the same.
  const later = byLedger(see('gl', longer), cells => cells[5] ?? 0)
  for (const [acc, balance] of trial) {
    const nature = GRP.get(ledgerInfo(company, acc).group)?.nat ?? ''
    // Retained earnings are held against the profit of the years already walked through. Assets
    // and liabilities are looked up in the balance sheet, income and expenses in the profit and
    // loss account.
    const shown = acc === RETAINED ? before.profit : (('AL'.includes(nature) ? sheet : earned).get(acc) ?? Number.NaN)
    // The trial balance counts debit as positive, while the statements show each kind on its usual
    // side: sales of 500 are -500 here, an expense of 500 stays 500.
    same('AE'.includes(nature) ? shown : -shown, balance, acc)
    same(closing.get(acc), balance, acc)
    same(later.get(acc), balance, acc)
    for (const filter of [{ acc }, { acc, ...longer }])
      same(Number(see('ledger_acc', filter).foot?.at(-1)), balance, acc)
    // The chart may be off by half a coin; the tiny extra leaves room for errors of floating
    // point.
    expect(Math.abs((charted.get(acc) ?? Number.NaN) - balance), acc).toBeLessThanOrEqual(halfCoin(company) + 1e-6)
    // Before the year, nothing was earned or spent in it.
    if ('IE'.includes(nature)) same(Number(see('ledger_acc', { acc }).rows[0]?.cells.at(-1)), 0, acc)
  }

  const balanceSheet = see('bs')
  const [assets, equity] = beside(balanceSheet, /^TOTAL/)
  same(assets, equity, 'Balance sheet')
  expect(see('tb').foot?.[1]).toBeCloseTo(Number(see('tb').foot?.[2]), 5)
  expect(balanceSheet.note).toContain('✓')
  // The balance sheet tells the profit since the beginning, the profit and loss account that of
  // this year, so the earlier years are added.
  const profit = before.profit + (beside(see('pl_acc'), /^NET/)[0] ?? 0)
  same(beside(balanceSheet, /Profit & loss/)[0], profit, 'Profit so far')
  const soFar = balanceSheet.rows.find(({ cells: [name] }) => /Profit & loss/.test(String(name)))?.link
  // The row's own link must open a period that brings the very profit shown in the row.
  if (soFar && 'rep' in soFar) same(beside(see('pl_acc', { from: soFar.from }), /^NET/)[0], profit, 'Profit so far')
  same(Number(see('ccpl').foot?.[3]), profit - before.profit, 'Profit of cost centres')
  same(Number(see('bywh').foot?.at(-1)), trial.get('STOCK') ?? 0, 'Stock')
  same(Number(see('journal').foot?.[4]), Number(see('gl').foot?.[3]), 'Debits')

  // The two spaces pick the lines of these groups by their indent in the balance sheet.
  const cash = sum(beside(balanceSheet, /^ {2}(Cash-in-hand|Bank accounts)/))
  const flow = see('cf')
  same(beside(flow, /^Opening/)[0], before.cash, 'Money before')
  same(beside(flow, /^Closing/)[0], cash, 'Money')
  // The same change is reached in two ways: from the net of each activity, and below from the
  // single flows, which are indented by three spaces.
  same(sum(beside(flow, /^Net/)), cash - before.cash, 'Money moved')
  same(sum(beside(flow, /^ {3}/)), cash - before.cash, 'What moved it')
  return { profit, cash }
}

test.each<[string, () => Company]>([
  ['that deals in goods', () => mixedCompany('AED')],
  ['with services in dinars', () => servicesOnly(mixedCompany('KWD'))],
  ['that trades abroad, with years that begin in April', () => mixedCompany('INR')],
])('the books of a company %s say the same in all reports', (_, make) => {
  const company = years(make())
  openStore(storeWith(company))
  // Has to come before the years are worked out, as fyRange goes by the company's settings.
  if (company.settings.currency === 'INR') choose(company, { fyStart: 4 })
  // An expense of a category that is gone.
  choose(company, { expCats: company.settings.expCats.filter(category => category !== 'Rent') })
  const check = () => {
    const opening = beside(buildReport(company, 'cf', { from: '2025-01-01', to: '2025-01-01' }), /^Opening/)[0] ?? 0
    const first = fyRange(company, '2025-01-01')
    // Four years are tried because those that begin in April may need them all. With calendar
    // years the fourth begins on 2028-01-01, which sorts after '2028' and is left out.
    const years = [0, 1, 2, 3].map(later => fyRange(company, first.from, later)).filter(({ from }) => from < '2028')
    // The years must go in order, since each one starts from what agree returned for the one
    // before.
    return years.reduce((before, year) => agree(company, year, before), { profit: 0, cash: opening }).cash
  }
  const cash = check()
  // Also on a day on which goods moved.
  const { date: to } = company.docs.find(({ type, status }) => type === 'PB' && status === 'sent') ?? {}
  const stock = byLedger(buildReport(company, 'tb', { to }), ([, dr = 0, cr = 0]) => dr - cr).get('STOCK') ?? 0
  expect(buildReport(company, 'bywh', { to }).foot?.at(-1)).toBeCloseTo(stock, 5)
  // Nobody takes longer to pay because the period began long before the company.
  const first = journal(company).find(({ date }) => date > OPENING)?.date
  const ratios = (from = '') => buildReport(company, 'ratios', { from, to: '2027-12-31' }).rows
  expect(ratios('2000-01-01')).toEqual(ratios(first))

  const cheque = company.payments.find(payment => payment.docId?.startsWith('d') && payOk(payment))
  if (!cheque) throw new Error('No cheque')
  // Once bounced, the payment has to drop out of all the compared reports alike, or the second
  // walk fails. The cash at the end may differ only by what the payment had moved, in or out.
  put(company, 'payments', { ...cheque, status: 'bounced' })
  expect(Math.abs(cash - check())).toBeCloseTo(Math.abs(payCash(company, cheque)), 5)
})

test('a budget stands beside what the same months brought', () => {
  const company = mixedCompany('AED')
  openStore(storeWith(company))
  const months = (amount: number) => Array<number>(12).fill(amount)
  choose(company, { budgets: { 2025: { SALES: months(100), 'X:Rent': months(10), 'X:Fuel': months(0) } } })
  // Starts within a month on purpose: April counts in full, so 3 months of 100 make 300, and the
  // actual figures are taken from 1 April to match. Fuel, budgeted at 0, gets no row.
  const quarter = { from: '2025-04-10', to: '2025-06-30' }
  const profit = byLedger(
    buildReport(company, 'pl_acc', { ...quarter, from: '2025-04-01' }),
    ([, amount = 0]) => amount,
  )
  const { rows } = buildReport(company, 'budget', quarter)
  expect(rows.map(({ cells }) => cells.slice(0, 3))).toEqual([
    ['Sales', 300, profit.get('SALES')],
    ['Rent', 30, profit.get('X:Rent')],
  ])
  // A budget is changed cell by cell: nothing else is worked out again, but the report tells it at once.
  choose(company, { budgets: { 2025: { SALES: months(200) } } })
  // Three months of 200 make 600. Rent has no budget any more and so loses its row.
  expect(buildReport(company, 'budget', quarter).rows.map(({ cells }) => cells[1])).toEqual([600])
  // Budgets stand by calendar year, whichever month the books begin with.
  choose(company, { budgets: { 2025: { SALES: months(200) }, 2026: { SALES: months(7), 'X:Rent': months(1) } } })
  // Nine months of 200 from 2025 and three of 7 from 2026 make 1821; rent has just its three
  // months of 1.
  const { title, rows: both } = buildReport(company, 'budget', { from: '2025-04-01', to: '2026-03-31' })
  expect([title, ...both.map(({ cells }) => cells[1])]).toEqual(['Budget vs Actual 2025–2026', 1821, 3])
})
