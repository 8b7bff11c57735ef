/*
 * Follows a fixed asset from its purchase to its sale, in a new company with one supplier and
 * under a frozen clock. The schedule comes first, as plain arithmetic on assets that aren't
 * stored. After that, assets are stored through `buy`, impaired, moved and sold, and the results
 * are read back from ledgers, journal, statements and bank lines. The helpers read the shared
 * `company` at the moment they are called, so they work only after `beforeEach` has made it. Many
 * expected figures hang on `TODAY`, which lies in a month that hasn't ended.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { clearedOn, setCleared } from '../../books/accounting/clearing'
import { bankLines, ledgerBal } from '../../books/balances'
import { cashFlows } from '../../books/cashflow'
import { install as keepClosed } from '../../books/closing/closed'
import { journal } from '../../books/journal'
import { type Company, newCompany } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { choose, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { suppBalance } from '../../core/trade/parties'
import { makeDocument } from '../../documents/making'
import { refundable } from '../../documents/refundable'
import { storeDocument } from '../../documents/storing'
import { install as cashBook } from '../../reports/books/cash'
import { buildReport } from '../../reports/reports'
import { install as statements } from '../../reports/trade/statements'
import { dueOf } from '../payments/onaccount'
import { type AssetImpairment, assetSchedule, type FixedAsset } from './assets'
import { install } from './booking'
import { assetDispose, assetImpair, assetMove, assetUndispose, newAsset, storeAsset } from './changes'

for (const each of [install, keepClosed, statements, cashBook]) each()

const TODAY = '2026-01-20'
/**
 * Fakes nothing but `Date`, so real timers keep running. A time without a zone is read as local,
 * and noon keeps the local day equal to `day`; a bare date would mean midnight UTC, which is still
 * the day before west of Greenwich.
 */
const on = (day: string) => vi.useFakeTimers({ now: new Date(`${day}T12:00`), toFake: ['Date'] })
afterAll(() => void vi.useRealTimers())

let company: Company
// The clock is set before the company is made, and again for each test, because a test may move it
// to another day.
beforeEach(() => {
  on(TODAY)
  company = newCompany({ suppliers: [{ id: 'su', name: 'Badr' }] })
  openStore(storeWith(company))
})

/**
 * What comes later wins: the defaults of `newAsset`, then the van's own values, then `more`.
 * Method and life are left to the defaults, and the figures below count on a straight line over
 * five years: 12000 / 60 months = 200.
 */
const van = (more: Partial<FixedAsset> = {}): FixedAsset => ({
  ...newAsset(company),
  ...{ id: 'van', name: 'Van', date: '2025-01-10', cost: 12000, payFrom: 'OPEN_EQ', ...more },
})
const buy = (more: Partial<FixedAsset> = {}) => storeAsset(company, van(more), {})
const asset = () => company.assets[0] as FixedAsset
/**
 * Sums up a schedule: number of rows, date and depreciation of the first, depreciation of the
 * last, all that was depreciated, and the book value. Without rows the three in the middle are
 * undefined.
 */
const ends = (more: Partial<FixedAsset>, upto: string) => {
  const { rows, acc, nbv } = assetSchedule(company, van(more), upto)
  return [rows.length, rows[0]?.date, rows[0]?.dep, rows.at(-1)?.dep, acc, nbv]
}
const loss = (date: string, amount: number): AssetImpairment => ({ id: date, date, amount, why: '' })
/**
 * Debits come out positive and credits negative. Rounding to hundredths keeps the noise of added
 * fractions out of the comparisons.
 */
const ledgers = (...ids: string[]) => ids.map(id => Math.round(ledgerBal(company, id) * 100) / 100)

// The month of purchase is free, so what was bought on 15 March starts on 30 April. A salvage of
// 3000 leaves 9000 / 60 = 150 a month. A life of 0 counts as 0.1 years, or 1.2 months: 1000 first,
// then the remaining 200. The reducing balance starts with 10000 × 20 / 1200 = 166.67 and is cut
// off after 600 months. A sale in the middle of June loses that month's depreciation, one on 30
// June keeps it.
test.each<[string, Partial<FixedAsset>, unknown[]]>([
  ['a straight line', { date: '2024-03-15' }, [60, '2024-04-30', 200, 200, 12000, 0]],
  ['bought on the last day of January', { date: '2024-01-31' }, [60, '2024-02-29', 200, 200, 12000, 0]],
  ['down to what it is worth in the end', { salvage: 3000 }, [60, '2025-02-28', 150, 150, 9000, 3000]],
  ['without a life', { cost: 1200, life: 0 }, [2, '2025-02-28', 1000, 200, 1200, 0]],
  ['partly depreciated before', { openDep: 9000 }, [15, '2025-02-28', 200, 200, 12000, 0]],
  ['wholly depreciated before', { openDep: 12000 }, [0, undefined, undefined, undefined, 12000, 0]],
  ['land', { salvage: 12000 }, [0, undefined, undefined, undefined, 0, 12000]],
  [
    'a reducing balance, which never ends',
    { cost: 10000, method: 'wdv', rate: 20 },
    [600, '2025-02-28', 166.67, 0.01, 9999.57, 0.43],
  ],
  [
    'sold in the middle of a month',
    { disposed: { date: '2025-06-15', amount: 0, accountId: '' } },
    [4, '2025-02-28', 200, 200, 800, 11200],
  ],
  [
    'sold on its last day',
    { disposed: { date: '2025-06-30', amount: 0, accountId: '' } },
    [5, '2025-02-28', 200, 200, 1000, 11000],
  ],
])('depreciation: %s', (_, more, expected) => expect(ends(more, '2099-12-31')).toEqual(expected))

test('an impairment leaves the months before it alone, and the rest is spread over those that were left', () => {
  const rowsOf = (more: Partial<FixedAsset>) => assetSchedule(company, van(more), '2040-01-01').rows
  // March is still charged 200, since what is due is worked out before the loss is taken off. Then
  // 11600 / 200 = 58 months are left, and April gets 9200 / 58 = 158.62.
  const rows = rowsOf({ impair: [loss('2025-03-15', 2400)] })
  expect(rows.slice(0, 3).map(({ dep, nbv }) => [dep, nbv])).toEqual([
    [200, 11800],
    [200, 9200],
    [158.62, 9041.38],
  ])
  expect([rows.length, rows.at(-1)?.nbv]).toEqual([60, 0])
  // What was depreciated before shortens the rest, too.
  const old = { cost: 10000, openDep: 4000, salvage: 1000 }
  // Both are charged 150 a month at first. The loss falls in the 13th row, February 2026, and 21
  // months remain after it, so both schedules have 34 rows and end at the salvage of 1000.
  const [plain, impaired] = [rowsOf(old), rowsOf({ ...old, impair: [loss('2026-02-10', 700)] })]
  expect(impaired.slice(0, 13).map(({ dep }) => dep)).toEqual(plain.slice(0, 13).map(({ dep }) => dep))
  expect([impaired.length, impaired.at(-1)?.nbv]).toEqual([plain.length, 1000])
})

test('impairments together never take more than there was, in whatever order they come', () => {
  buy()
  const impair = (date: string, amount: number) => assetImpair(company, 'van', { date, amount, why: '' })
  impair('2025-09-15', 10600)
  expect(assetSchedule(company, asset(), TODAY)).toMatchObject({ acc: 1400, imp: 10600, nbv: 0 })
  // The earlier loss now counts first. The one of September is cut in the schedule to what is left
  // by then, about 6031 instead of 10600.
  impair('2025-03-15', 5000)
  const { acc, nbv } = assetSchedule(company, asset(), TODAY)
  // At a book value of 0, depreciation and impairment together make up the cost, so the impairment
  // ledger holds `acc - 12000`.
  expect([nbv, ...ledgers('FA_COST', 'FA_DEP', 'FA_IMP')]).toEqual([0, 12000, -acc, acc - 12000])
  expect(() => impair('2026-01-10', 0.01)).toThrow('cannot be more than the book value (AED 0.00)')
})

test.each(['2025-03-15', '2025-09-30', '2025-12-31', TODAY])('sold on %s, nothing is left of it', date => {
  buy({ openDep: 1000 })
  assetImpair(company, 'van', { date: '2025-03-15', amount: 2400, why: 'Flood' })
  // Read before the sale, as the gain or loss is measured against the book value on that very day.
  const { nbv } = assetSchedule(company, asset(), date)
  assetDispose(company, 'van', { date, amount: 5000, accountId: 'acBank' })
  const sold = ['FA_COST', 'FA_DEP', 'FA_IMP', 'A:acBank', 'FA_GAIN'] as const
  // A loss is a debit. Sold on 15 March 2025, the van stands at 12000 - 1200 - 2400 = 8400, so
  // 5000 leaves a loss of 3400.
  expect(ledgers(...sold)).toEqual([0, 0, 0, 5000, Math.round((nbv - 5000) * 100) / 100])
  expect(() => assetDispose(company, 'van', { date, amount: 1, accountId: '' })).toThrow('already sold')
  assetUndispose(company, 'van')
  expect(ledgers('FA_COST', 'A:acBank', 'FA_GAIN')).toEqual([12000, 0, 0])
})

test('depreciation is booked as the months end, and only while the part is switched on', () => {
  buy()
  buy({ id: 'desk', name: 'Desk', cost: 600 })
  // Van and desk take 200 + 10 a month. February to December 2025 are 11 months; January counts
  // only from its last day on.
  expect(ledgers('DEP_EXP')).toEqual([11 * 210])
  on('2026-01-31')
  expect(ledgers('DEP_EXP', 'FA_DEP')).toEqual([12 * 210, -12 * 210])
  // Both assets share one entry a month, hence 12 and not 24.
  expect(journal(company).filter(({ type }) => type === 'Depreciation')).toHaveLength(12)
  choose(company, { features: { assets: false } })
  expect(journal(company).filter(({ type }) => type !== 'Opening')).toEqual([])
})

test('what was bought on credit is owed to the supplier, until it is bought otherwise', () => {
  buy({ payFrom: 'S:su' })
  // The supplier's balance is positive when the company owes, while the ledger shows the same debt
  // as a credit.
  expect([suppBalance(company, 'su'), ...ledgers('S:su')]).toEqual([12000, -12000])
  const [, told] = buildReport(company, 'sstmt', { supp: 'su', from: '2025-01-01' }).rows
  expect(told?.cells).toEqual(['2025-01-10', 'FA-01', 'Asset purchase · Van', 12000, undefined, 12000])
  expect(() => binRecord(company, 'suppliers', 'su')).toThrow('bought from this supplier on credit')
  // The third argument holds the changes to the stored asset. Moving the purchase to the bank
  // clears the debt, and with it the reason why the supplier couldn't be binned.
  storeAsset(company, asset(), { payFrom: 'A:acBank' })
  expect([suppBalance(company, 'su'), ...ledgers('S:su', 'A:acBank')]).toEqual([0, 0, -12000])
  binRecord(company, 'suppliers', 'su')
})

test('whoever reads where money came from finds an asset with what was paid for it', () => {
  buy({ payFrom: 'A:acBank' })
  assetDispose(company, 'van', { date: TODAY, amount: 5000, accountId: 'acBank' })
  // Purchase and sale are netted in one flow: 5000 - 12000 = -7000.
  expect(cashFlows(company, '2025-01-01', TODAY).flows).toMatchObject([{ activity: 'Investing', amount: -7000 }])
  const { rows } = buildReport(company, 'cash', { account: 'acBank', from: '2025-01-01', to: TODAY })
  expect(rows.slice(1).map(({ cells }) => cells[3])).toEqual(['Asset purchase', 'Asset sold / written off'])
})

test('an asset that is sold again was not paid for by the bank already', () => {
  buy({ payFrom: 'A:acBank' })
  const sell = () => assetDispose(company, 'van', { date: '2026-01-10', amount: 5000, accountId: 'acBank' })
  const lines = () => bankLines(company, 'acBank', '2025-01-01', TODAY)
  const cleared = () => lines().map(line => clearedOn(company, 'acBank', line))
  sell()
  // Marks the purchase and the sale as cleared, each on its own date.
  setCleared(
    company,
    'acBank',
    lines().map(line => [line, line.date]),
  )
  expect(cleared()).toEqual(['2025-01-10', '2026-01-10'])
  assetUndispose(company, 'van')
  sell()
  // The second sale has the same day and amount as the first, yet must not take over its mark. The
  // purchase keeps its own.
  expect(cleared()).toEqual(['2025-01-10', ''])
})

test('what was paid for an asset on credit pays no later bill, and isn’t paid back', () => {
  buy({ payFrom: 'S:su' })
  const paid = { date: TODAY, partyId: 'su', ptype: 's', accountId: 'acBank' } as const
  // Of the 12300 paid, 12000 belong to the van. Only 300 are free, so the bill of 500 still has
  // 200 due.
  put(company, 'payments', { ...paid, id: 'p', amount: 12300 })
  const lines = [{ desc: 'Tyres', qty: 1, price: 500 }]
  const bill = storeDocument(company, makeDocument(company, 'PB', { partyId: 'su', partyName: 'Badr', lines }))
  expect([refundable(company, paid), dueOf(company, bill), suppBalance(company, 'su')]).toEqual([300, 200, 200])
})

test.each(['lockDate', 'closedTo'])('bought before the %s, it is moved, impaired and sold on an open day', lock => {
  // The two kinds of lock refuse with different messages, and the pattern accepts either.
  const shut = /Books are locked|closed period/
  buy()
  choose(company, { [lock]: '2025-12-31' })
  expect(() => storeAsset(company, asset(), { cost: 13000 })).toThrow(shut)
  expect(() => assetImpair(company, 'van', { date: '2025-12-31', amount: 1, why: '' })).toThrow('in a closed period')
  expect(() => assetDispose(company, 'van', { date: '2025-12-31', amount: 1, accountId: '' })).toThrow(shut)
  assetMove(company, 'van', { date: TODAY, to: 'Sharjah', keeper: 'Omar' })
  // An empty keeper is noted as such in the history, but leaves Omar as the keeper of the asset.
  assetMove(company, 'van', { date: TODAY, to: 'Ajman', keeper: '' })
  expect(asset()).toMatchObject({
    loc: 'Ajman',
    keeper: 'Omar',
    moves: [{ from: '' }, { from: 'Sharjah', keeper: '' }],
  })
  assetImpair(company, 'van', { date: '2026-01-15', amount: 100, why: '' })
  expect(() => assetDispose(company, 'van', { date: '2026-01-14', amount: 1, accountId: '' })).toThrow(
    'Date is before its impairment on 15 Jan 2026',
  )
  assetDispose(company, 'van', { date: TODAY, amount: 0, accountId: '' })
  // Undoing is refused as well once the day of the sale is locked.
  choose(company, { lockDate: TODAY })
  expect(() => assetUndispose(company, 'van')).toThrow(shut)
})

// The last case stores an asset bought on 10 January with a loss dated the day before.
test.each<[string, Partial<FixedAsset>, string]>([
  ['no name', { name: ' ' }, 'Enter the name and cost'],
  ['no cost', { cost: 0 }, 'Enter the name and cost'],
  ['more depreciation than cost', { openDep: 12001 }, 'More was depreciated'],
  ['bought after it was impaired', { impair: [loss('2025-01-09', 1)] }, 'before this purchase date'],
])('refused: %s', (_, more, reason) => expect(() => buy(more)).toThrow(reason))
