/*
 * Checks the summary for assistants from its far end: `asked` writes what `aiSnapshot` makes to a
 * file, and the connector's `callTool` answers from that. The first test holds these answers
 * against the reports of a mixed company, in a currency with two decimals and in one with three.
 * The second builds a few documents with known figures and compares them one by one. Both open the
 * store before they ask, and the reports are installed before a test builds one.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import type { AiSnapshot, SummaryDoc } from '../connector/summary'
import { callTool } from '../connector/tools'
import { type Company, newCompany } from '../core/company'
import { put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { install as ledgers } from '../reports/books/balances'
import { buildReport } from '../reports/reports'
import { install as stock } from '../reports/stock/stock'
import { install as balances } from '../reports/trade/balances'
import { install as sales } from '../reports/trade/sales'
import { aiSnapshot } from './summary'

for (const install of [ledgers, stock, balances, sales]) install()

/** What the connector answers an assistant from the summary of a company. */
async function asked(company: Company) {
  // Each call gets a folder of its own, removed when the test finishes, so `asked` has to be
  // called within a test. `QL_SNAPSHOT` tells the connector where the file is and must be set
  // before a tool is called.
  const folder = mkdtempSync(join(tmpdir(), 'assistant-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  process.env.QL_SNAPSHOT = join(folder, 'ai-snapshot.json')
  writeFileSync(process.env.QL_SNAPSHOT, await aiSnapshot(company))
  return (tool: string, inputs = {}) => callTool(tool, { limit: 500, ...inputs }) as never
}

const sum = (amounts: readonly unknown[]) => amounts.reduce<number>((sum, amount) => sum + Number(amount ?? 0), 0)

test.each(['AED', 'KWD'] as const)('an assistant hears the same as who reads the reports, in %s', async cur => {
  // Only the date is faked, so timers still run. On the last day of December, both the month from
  // 2025-12-01 and the year from 2025-01-01 are complete.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 11, 31, 12) })
  onTestFinished(() => void vi.useRealTimers())
  const company = mixedCompany(cur)
  openStore(storeWith(company))
  const ask = await asked(company)
  const coins = cur === 'KWD' ? 3 : 2
  // The last cell is the balance of a party. One below zero counts as nothing instead of lowering
  // the rest: 120, −30 and 50 make 170.
  const owed = (report: string) =>
    sum(buildReport(company, report).rows.map(({ cells }) => Math.max(Number(cells.at(-1)), 0)))
  // Debit less credit, so a credit of 300 becomes −300, the sign that `account_balances` uses too.
  // Rows with neither are left out.
  const ledgers = buildReport(company, 'tb', { to: today() }).rows.flatMap(({ cells: [name, debit, credit] }) =>
    debit || credit ? [[String(name).trim(), Number(debit ?? 0) - Number(credit ?? 0)] as const] : [],
  )
  const { totals } = ask('company_summary') as AiSnapshot
  const sold = (from: string) => buildReport(company, 'sales', { from, to: today() })
  const expected = {
    sales_this_month: Number(sold('2025-12-01').foot?.at(2)),
    receivables: owed('recv'),
    payables: owed('payb'),
    stock_value: Number(buildReport(company, 'stock', { from: '2025-01-01', to: today() }).foot?.at(9)),
    cash_and_bank: sum(ledgers.flatMap(([name, balance]) => (/^(Cash|Bank)$/.test(name) ? balance : []))),
  }
  // `toBeCloseTo` allows half a unit of the last decimal: 0.005 for AED, 0.0005 for KWD.
  for (const [name, amount] of Object.entries(expected))
    expect(totals[name as keyof typeof expected], name).toBeCloseTo(amount, coins)

  const told = ask('account_balances') as AiSnapshot['accounts']
  const left = [...ledgers]
  for (const { name, balance } of told) {
    const at = left.findIndex(([other, amount]) => other === name && Math.abs(amount - balance) < 0.0051)
    // Takes the match out of `left`, so that no row answers for two accounts. Without a match `at`
    // is −1; removing 0 rows then fails the length check, where removing 1 would take the last row
    // and pass.
    expect(left.splice(at, at < 0 ? 0 : 1), name).toHaveLength(1)
  }
  // Only what tells of pay is missing.
  expect(left.map(([name]) => name).sort()).toEqual([
    'Employee fines & deductions (gas, uniform…)',
    'End of service gratuity',
    'End of service gratuity (accrued)',
    'Salaries & wages',
    'em0',
    'em1',
  ])

  const months = ask('sales_summary', { group_by: 'month' }) as { net_sales: number }[]
  const { rows } = sold('2025-01-01')
  // Rows are compared by position below, so both sides must have the same months in the same
  // order. The tolerance grows with the second cell of a row: with 12 there it is 0.0612.
  expect(months).toHaveLength(rows.length)
  // What each foreign invoice came to is told in whole coins.
  for (const [at, { cells }] of rows.entries())
    expect(Math.abs(Number(months[at]?.net_sales) - Number(cells[2]))).toBeLessThan(Number(cells[1]) * 0.0051)
})

test('money is told once, and nothing of a document with a password', async () => {
  const company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })
  openStore(storeWith(company))
  // The id is the type and the price together, which is how the payment below finds `TI1000`. What
  // `more` holds replaces the defaults.
  const make = (type: string, price: number, more: Partial<Doc> = {}) =>
    put(company, 'docs', {
      ...{ id: `${type}${price}`, type, number: `${type}-${price}`, date: today(), partyId: 'amal', partyName: 'Amal' },
      lines: [{ desc: 'Goods', qty: 1, price }],
      ...more,
    })
  make('TI', 1000)
  make('CN', 100)
  make('RC', 500)
  make('QT', 70)
  make('PB', 40, { partyId: '' })
  make('TI', 300, { opening: true })
  make('TI', 77, { pw: { salt: '', h: '' } })
  make('TI', 88, { draftOnly: true })
  put(company, 'payments', { id: 'p', docId: 'TI1000', date: today(), amount: 500 })
  const ask = await asked(company)
  const docs = ask('search_documents') as SummaryDoc[]
  // The tool answers with the last document first, so the list is turned round to the order in
  // which they were made.
  expect(
    docs
      .toReversed()
      .map(({ number, sale, total, net, balance, lines }) => [number, sale, total, net, balance, lines?.length]),
  ).toEqual([
    ['TI-1000', true, 1000, 1000, 500, 1],
    ['CN-100', true, 100, -100, 0, 1],
    ['RC-500', false, 500, 500, 0, undefined],
    ['QT-70', false, 70, 70, 0, undefined],
    ['PB-40', false, 40, 40, 40, undefined],
    // What was taken over from older books is owed, but sold before.
    ['TI-300', true, 300, 0, 300, undefined],
  ])
  // 1000 less the 100 of `CN-100`. The 300 taken over adds 0, `RC`, `QT` and `PB` are no sales,
  // and the documents of 77 and 88 aren't told of.
  expect((ask('company_summary') as AiSnapshot).totals.sales_this_month).toBe(900)
})
