import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { OPENING } from '../../books/entries'
import { journal } from '../../books/journal'
import { GRP, ledgerInfo } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { choose, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { payCash, payOk } from '../../core/trade/payments'
import { addMonths } from '../../core/values/dates'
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
  const later = (date: string, i: number) => addMonths(date, 12 * (i % 3))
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
  put(
    company,
    'items',
    company.items.map(item => ({ ...item, track: false, kit: undefined })),
  )
  return company
}

/** The amounts of a report by the ledgers that its rows lead to. */
function byLedger({ rows }: Report, amountIn: (cells: number[]) => number): Map<string, number> {
  const found = new Map<string, number>()
  for (const { cells, link } of rows)
    if (link && 'rep' in link && link.acc) found.set(link.acc, amountIn(cells.map(cell => Number(cell) || 0)))
  return found
}

/** The figures beside some words in a report. */
const beside = ({ rows }: Report, words: RegExp) =>
  rows.filter(({ cells: [name] }) => words.test(String(name))).map(({ cells }) => Number(cells.at(-1)))

const sum = (amounts: Iterable<number>) => [...amounts].reduce((total, amount) => total + amount, 0)

/** Everything that the reports of a year say more than once. */
function agree(company: Company, year: number, before: { profit: number; cash: number }) {
  const period = { from: `${year}-01-01`, to: `${year}-12-31` }
  const see = (key: string, filter: Partial<ReportFilter> = {}) => buildReport(company, key, { ...period, ...filter })
  const same = (one = Number.NaN, other = Number.NaN, what = '') => expect(one, `${what} ${year}`).toBeCloseTo(other, 5)

  const trial = byLedger(see('tb'), ([, dr = 0, cr = 0]) => dr - cr)
  expect(trial.size).toBeGreaterThan(9)
  const closing = byLedger(see('gl'), cells => cells[5] ?? 0)
  const sheet = byLedger(see('bs'), ([, amount = 0]) => amount)
  const soFar = see('bs').rows.find(({ cells: [name] }) => /Profit & loss/.test(String(name)))?.link
  const earned = byLedger(
    see('pl_acc', soFar && 'rep' in soFar ? { from: soFar.from } : {}),
    ([, amount = 0]) => amount,
  )
  for (const [acc, balance] of trial) {
    const nature = GRP.get(ledgerInfo(company, acc).group)?.nat ?? ''
    const shown = ('AL'.includes(nature) ? sheet : earned).get(acc) ?? Number.NaN
    same('AE'.includes(nature) ? shown : -shown, balance, acc)
    same(closing.get(acc), balance, acc)
    same(Number(see('ledger_acc', { acc }).foot?.at(-1)), balance, acc)
  }

  const balanceSheet = see('bs')
  const [assets, equity] = beside(balanceSheet, /^TOTAL/)
  same(assets, equity, 'Balance sheet')
  expect(see('tb').foot?.[1]).toBeCloseTo(Number(see('tb').foot?.[2]), 5)
  expect(balanceSheet.note).toContain('✓')
  const profit = before.profit + (beside(see('pl_acc'), /^NET/)[0] ?? 0)
  same(beside(balanceSheet, /Profit & loss/)[0], profit, 'Profit so far')
  same(Number(see('ccpl').foot?.[3]), profit - before.profit, 'Profit of cost centres')
  same(Number(see('bywh').foot?.at(-1)), trial.get('STOCK') ?? 0, 'Stock')
  same(Number(see('journal').foot?.[4]), Number(see('gl').foot?.[3]), 'Debits')

  const cash = sum(beside(balanceSheet, /^ {2}(Cash-in-hand|Bank accounts)/))
  const flow = see('cf')
  same(beside(flow, /^Opening/)[0], before.cash, 'Money before')
  same(beside(flow, /^Closing/)[0], cash, 'Money')
  same(sum(beside(flow, /^Net/)), cash - before.cash, 'Money moved')
  same(sum(beside(flow, /^ {3}/)), cash - before.cash, 'What moved it')
  return { profit, cash }
}

test.each<[string, () => Company]>([
  ['that deals in goods', () => mixedCompany('AED')],
  ['with services in dinars', () => servicesOnly(mixedCompany('KWD'))],
  ['that trades abroad', () => mixedCompany('INR')],
])('the books of a company %s say the same in all reports', (_, make) => {
  const company = years(make())
  openStore(storeWith(company))
  const check = () => {
    const opening = beside(buildReport(company, 'cf', { from: '2025-01-01', to: '2025-01-01' }), /^Opening/)[0] ?? 0
    return [2025, 2026, 2027].reduce((before, year) => agree(company, year, before), { profit: 0, cash: opening }).cash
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
  put(company, 'payments', { ...cheque, status: 'bounced' })
  expect(Math.abs(cash - check())).toBeCloseTo(Math.abs(payCash(company, cheque)), 5)
})

test('a budget stands beside what the same months brought', () => {
  const company = mixedCompany('AED')
  openStore(storeWith(company))
  const months = (amount: number) => Array<number>(12).fill(amount)
  choose(company, { budgets: { 2025: { SALES: months(100), 'X:Rent': months(10), 'X:Fuel': months(0) } } })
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
  expect(buildReport(company, 'budget', quarter).rows.map(({ cells }) => cells[1])).toEqual([600])
})
