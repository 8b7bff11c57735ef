/*
 * Checks loans, leases and deferrals first by the numbers of their schedules, then by what reaches
 * the ledgers, and at last together over ten years. Postings depend on today, so the tests move a
 * faked clock and read the balances again. Each test starts with a fresh company on 1 January
 * 2025, filled by small builders whose argument overrides the defaults. The clock must be set
 * before a builder or a ledger is used.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { setCleared } from '../../books/accounting/clearing'
import { reconciled, tickable } from '../../books/accounting/reconciliation'
import { ledgerBal } from '../../books/balances'
import { expectedMoney } from '../../books/forecast'
import { journal } from '../../books/journal'
import { bsFigures } from '../../books/statements'
import { type Company, newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { openStore, storeWith } from '../../core/store'
import { addDays, monthEnd, monthsBetween } from '../../core/values/dates'
import { assetSchedule } from '../assets/assets'
import { install as assets } from '../assets/booking'
import { newAsset, storeAsset } from '../assets/changes'
import { type Deferral, deferLeft, install as deferrals, deferSave, deferSchedule, newDeferral } from './deferrals'
import {
  type Lease,
  leaseEnd,
  leasePV,
  leaseSave,
  leaseSchedule,
  leaseState,
  install as leases,
  newLease,
} from './leases'
import { type Loan, leftOf, loanPay, loanSchedule, install as loans, newLoan, storeLoan } from './loans'

// Runs once for the whole file, because install appends to shared lists: a second run would post
// each loan twice, and without it no loan would reach the journal.
for (const install of [assets, loans, leases, deferrals]) install()

/**
 * Only Date is faked, so real timers go on working. Noon local time keeps the same calendar day in
 * UTC too for offsets below twelve hours.
 */
const on = (day: string) => vi.useFakeTimers({ now: new Date(`${day}T12:00`), toFake: ['Date'] })
afterAll(() => void vi.useRealTimers())

let company: Company
beforeEach(() => {
  // Comes first because an earlier test may have left the clock years ahead, and newLoan takes its
  // dates from today.
  on('2025-01-01')
  company = newCompany({})
  openStore(storeWith(company))
})

/**
 * Rounding drops the dust of floating point. The || 0 turns −0 into 0, which toEqual tells apart:
 * −0.001 would round to −0.
 */
const ledgers = (...ids: string[]) => ids.map(id => Math.round(ledgerBal(company, id) * 100) / 100 || 0)
/**
 * The fixed id gives the ledger L:loan_van. Taken on 1 January, the defaults are 12 months with
 * the first instalment on 1 February.
 */
const borrowed = (more: Partial<Loan> = {}): Loan => ({
  ...newLoan(company),
  ...{ id: 'van', name: 'Van', amount: 10000, rate: 12, ...more },
})
const leased = (more: Partial<Lease> = {}): Lease => ({
  ...newLease(company),
  ...{ id: 'shop', name: 'Shop', months: 12, payment: 1000, ...more },
})
const prepaid = (more: Partial<Deferral> = {}): Deferral => ({
  ...newDeferral('prepaid'),
  ...{ id: 'fire', name: 'Fire insurance', amount: 1000, months: 3, ledger: 'X:Rent', ...more },
})

test('the instalments of a loan pay it back with its interest, the last one to the coin', () => {
  const rows = (more: Partial<Loan>) => loanSchedule(company, borrowed(more))
  // 12% a year is 1% a month: 10000 bears 100 interest, so 788.49 of the 888.49 pays back
  // principal and 9211.51 remains.
  expect(rows({})[0]).toEqual({ i: 1, date: '2025-02-01', emi: 888.49, int: 100, pr: 788.49, bal: 9211.51 })
  // The last instalment takes the whole balance of 879.67 plus 8.80 interest, two cents less than
  // the usual one.
  expect(rows({})[11]).toMatchObject({ emi: 888.47, int: 8.8, pr: 879.67, bal: 0 })
  // Without interest the amount is simply divided; the third instalment is 1000 − 2 × 333.33 =
  // 333.34.
  expect(rows({ amount: 1000, rate: 0, months: 3 }).map(({ emi }) => emi)).toEqual([333.33, 333.33, 333.34])
  const dinars = newCompany({ settings: { currency: 'KWD', decimals: 3 } })
  const [first] = loanSchedule(dinars, borrowed({ amount: 1000, rate: 0, months: 3 }))
  expect(first?.emi).toBe(333.333)
  // A single instalment is also the last one, so it repays everything with one month of interest.
  expect(rows({ months: 1 })).toMatchObject([{ pr: 10000, int: 100 }])
  // Each date is counted from the first one, not from the one before, so March returns to the 31st
  // after the short February.
  expect(rows({ first: '2025-01-31', months: 4 }).map(({ date }) => date.slice(5))).toEqual([
    ...['01-31', '02-28', '03-31', '04-30'],
  ])
})

test('an instalment is booked on its day; today if that is still to come or locked', () => {
  storeLoan(company, borrowed())
  const [loan] = company.loans
  // Due on 1 February, which is still to come on 1 January, so it is booked on 1 January.
  loanPay(company, 'van', 1)
  expect(() => loanPay(company, 'van', 1)).toThrow('paid already')
  on('2025-04-20')
  choose(company, { lockDate: '2025-03-15' })
  loanPay(company, 'van', 2)
  // The second is due on 1 March, inside the lock, and moves to today. The third is due on 1
  // April, after the lock, and keeps its day.
  loanPay(company, 'van', 3)
  expect(company.loans[0]?.paid.map(({ date }) => date)).toEqual(['2025-01-01', '2025-04-20', '2025-04-01'])
  // The clock has moved, so this loan has later dates than the stored one, but interest depends
  // only on amount, rate and term.
  const [first, second, third] = loanSchedule(company, borrowed()).map(({ int }) => int) as [number, number, number]
  // A debt is a credit balance and so negative: what is owed after the third instalment.
  expect(ledgers('L:loan_van', 'X:Loan interest')).toEqual([
    -(loanSchedule(company, borrowed())[2]?.bal ?? 0),
    first + second + third,
  ])
  expect(() => storeLoan(company, { ...(loan as Loan), amount: 1 })).toThrow('stays as it is')
  // Going around storeLoan does not help: the loan is dated 1 January, before the lock date.
  expect(() => put(company, 'loans', { ...(company.loans[0] as Loan), amount: 1 })).toThrow('Books are locked')
})

test.each<[string, Partial<Lease>, number, object, object]>([
  [
    'at the end of each month',
    { direct: 500 },
    11618.93,
    { end: '2025-01-31', payDate: '2025-01-31', int: 58.09, bal: 10677.02, dep: 1009.91, nbv: 11109.02 },
    { int: 4.98, bal: 0, nbv: 0 },
  ],
  [
    'at its start',
    { advance: true },
    11677.03,
    { payDate: '2025-01-01', int: 53.39, bal: 10730.42 },
    { int: -0.01, bal: 0, nbv: 0 },
  ],
  ['without interest', { rate: 0 }, 12000, { int: 0, bal: 11000, dep: 1000 }, { int: 0, bal: 0, nbv: 0 }],
  [
    'from the last day of a month',
    { start: '2024-01-31', rate: 0 },
    12000,
    { end: '2024-02-28' },
    { end: '2025-01-30' },
  ],
])('a lease that is paid %s', (_, more, pv, first, last) => {
  const lease = leased(more)
  expect(leasePV(company, lease)).toBe(pv)
  const { rows } = leaseSchedule(company, lease)
  // toMatchObject compares only the fields a row names.
  expect([rows[0], rows[11]]).toMatchObject([first, last])
})

const OF_LEASE = ['ROU_ASSET', 'ROU_DEP', 'LEASE_LIAB']

// The first day, a month end, a day within a month and the day before the regular end.
test.each(['2025-01-01', '2025-01-31', '2025-05-17', '2025-12-30'])(
  'a lease that ends early on %s leaves no rest',
  end => {
    // The index makes the ids: l0 pays in advance, l1 at the month end.
    for (const [at, advance] of [true, false].entries())
      leaseSave(company, leased({ id: `l${at}`, advance, direct: 300 }), {})
    leaseEnd(company, 'l0', end)
    leaseEnd(company, 'l1', end)
    on(addDays(end, -1))
    // On the day before, both assets still stand at over 10000 each. An end on the first day has
    // no such day within the lease.
    if (end > '2025-01-01') expect(ledgers('ROU_ASSET')[0]).toBeGreaterThan(20000)
    // Only the clock moves between the two checks, so the closing entries must take effect by
    // their date.
    on(end)
    expect(ledgers(...OF_LEASE)).toEqual([0, 0, 0])
    expect(company.leases.map(lease => leaseState(company, lease, end).liab)).toEqual([0, 0])
    expect(() => leaseSave(company, leased({ id: 'l0' }), { payment: 5 })).toThrow('stays as it is')
    expect(() => leaseEnd(company, 'l1', end)).toThrow('has ended early already')
  },
)

test('what of a lease is due within a year', () => {
  const at = (day: string, more: Partial<Lease> = {}) => {
    const { liab, cur, non } = leaseState(company, leased({ months: 24, ...more }), day)
    return [liab, cur, non]
  }
  const { rows, pv } = leaseSchedule(company, leased({ months: 24 }))
  // What is still owed after twelve months is the part not due within a year at the start.
  const after = rows[11]?.bal ?? 0
  expect(at('2025-01-01')).toEqual([pv, Math.round((pv - after) * 100) / 100, after])
  // With twelve months left, all of it is due within the year.
  expect(at('2025-12-31')).toEqual([after, after, 0])
  // Nothing is owed on the day before the start, nor on the last day of the term.
  expect(at('2024-12-31')).toEqual([0, 0, 0])
  expect(at('2026-12-31')).toEqual([0, 0, 0])
})

test('what is expected to leave the bank is what will have left it', () => {
  storeLoan(company, borrowed({ date: '2024-12-01', first: '2024-12-01' }))
  leaseSave(company, leased({ start: '2025-04-01', direct: 70 }), {})
  leaseSave(company, leased({ id: 'van', advance: true }), {})
  leaseEnd(company, 'van', '2025-08-15')
  // Already holds the loan received and the advance payment of 1 January, so neither counts as
  // money still to leave.
  const before = ledgerBal(company, 'A:acBank')
  const expected = expectedMoney.flatMap(source => source(company, '2025-01-01', '2025-10-31'))
  on('2025-10-31')
  // Instalments have to be paid one by one, while lease payments post as the clock moves.
  for (const { i, date } of leftOf(company, company.loans[0] as Loan))
    if (date <= '2025-10-31') loanPay(company, 'van', i)
  const left = ledgerBal(company, 'A:acBank') - before
  expect(expected.reduce((sum, { amount }) => sum + amount, 0)).toBeCloseTo(left, 5)
  // Eleven instalments from December to October, the late one included; seven month-end payments
  // and the 70 of direct costs; seven advance payments from February to August.
  expect(expected).toHaveLength(11 + 8 + 7)
})

test('a prepaid expense comes back to its ledger in equal parts as the months end', () => {
  deferSave(company, prepaid(), {})
  expect(deferSchedule(company, prepaid()).map(({ date, amt }) => [date, amt])).toEqual([
    ['2025-01-31', 333.33],
    ['2025-02-28', 333.33],
    ['2025-03-31', 333.34],
  ])
  // Nothing before the start, all of it on the first day, then a third less from each month end
  // on.
  expect(
    ['2024-12-31', '2025-01-01', '2025-01-31', '2025-03-31'].map(day => deferLeft(company, prepaid(), day)),
  ).toEqual([...[0, 1000, 666.67, 0]])
  // The bill itself is not entered here, so Rent goes to −1000 when the cost is moved out and
  // returns to zero as the parts come back.
  const told = ['2025-01-30', '2025-01-31', '2025-03-31'].map(day => {
    on(day)
    return ledgers('PREPAID', 'X:Rent')
  })
  expect(told).toEqual([
    [1000, -1000],
    [666.67, -666.67],
    [0, 0],
  ])
})

// The stores are functions because company is not yet set when this table is built. The loan of
// 1e9 months must be refused before a schedule with as many rows is made.
test.each<[string, () => unknown, string]>([
  ['a loan without an amount', () => storeLoan(company, borrowed({ amount: 0 })), 'Enter name and amount'],
  ['one for ever', () => storeLoan(company, borrowed({ months: 1e9 })), 'Months: 1 to 600'],
  ['a lease for ever', () => leaseSave(company, leased({ months: 601 }), {}), 'Term: 1 to 600 months'],
  ['one that nobody pays', () => leaseSave(company, leased({ accountId: 'gone' }), {}), 'Choose the bank'],
  ['one from a locked day', () => leaseSave(company, leased({ start: '2024-12-31' }), {}), 'in a closed period'],
  ['a bank as an expense', () => deferSave(company, prepaid({ ledger: 'A:acBank' }), {}), 'Choose the expense ledger'],
  ['an expense as income', () => deferSave(company, prepaid({ kind: 'deferred' }), {}), 'Choose the income ledger'],
  ['241 months', () => deferSave(company, prepaid({ months: 241 }), {}), 'Months: 1 to 240'],
])('refused: %s', (_, store, reason) => {
  // Locks the day before the usual start, so only the lease from 31 December meets the lock.
  choose(company, { lockDate: '2024-12-31' })
  expect(store).toThrow(reason)
})

test('ten years of assets, leases, deferrals and loans balance each month and leave nothing; the bank says the same', () => {
  const draw = chance()
  const coins = (most: number) => draw(100, most * 100) / 100
  // Starts fall before 2027, so even 90 months or 7 years run out before the end of 2034, and
  // everything can be expected to reach zero.
  const day = () => addDays('2025-01-01', draw(0, 700))
  for (let i = 0; i < 20; i++)
    storeAsset(
      company,
      {
        ...newAsset(company),
        ...{ id: `a${i}`, name: `a${i}`, date: day(), cost: 5000 + coins(90000), salvage: coins(3000) },
        ...{ method: i % 4 ? 'slm' : 'wdv', life: draw(1, 7), rate: 60 },
      },
      {},
    )
  for (let i = 0; i < 10; i++) {
    // Every third lease, from the first on, has no direct costs.
    const terms = { payment: coins(9000), rate: draw(0, 12), months: draw(12, 90), direct: i % 3 && coins(400) }
    leaseSave(company, leased({ id: `l${i}`, start: day(), advance: i % 2 > 0, ...terms }), {})
    const kind = i % 2 ? 'prepaid' : 'deferred'
    // Kind and ledger must match, an expense for prepaid and income for deferred, or deferSave
    // refuses.
    const of = { id: `d${i}`, kind, ledger: i % 2 ? 'X:Rent' : 'SALES', months: draw(1, 90) } as const
    deferSave(company, prepaid({ ...of, start: day(), amount: coins(50000) }), {})
  }
  for (let i = 0; i < 5; i++)
    storeLoan(company, borrowed({ id: `b${i}`, amount: coins(200000), rate: draw(0, 15), months: draw(6, 90) }))

  for (const month of monthsBetween('2025-01-01', '2034-12-31')) {
    const end = monthEnd(month)
    // The clock moves before the instalments are paid, so those due this month are booked on their
    // own days and not earlier.
    on(end)
    for (const loan of company.loans)
      for (const { i, date } of leftOf(company, loan)) if (date <= end) loanPay(company, loan.id, i)
    expect(Math.abs(bsFigures(company, end).diff), month).toBeLessThan(1e-6)
    const states = company.leases.map(lease => leaseState(company, lease, end))
    const total = (key: 'liab' | 'nbv') => states.reduce((sum, state) => sum + state[key], 0)
    // The liability is a credit balance, hence the minus. The depreciation ledger is one too, so
    // adding it to the asset gives the book value.
    expect(-ledgerBal(company, 'LEASE_LIAB'), month).toBeCloseTo(total('liab'), 5)
    expect(ledgerBal(company, 'ROU_ASSET') + ledgerBal(company, 'ROU_DEP'), month).toBeCloseTo(total('nbv'), 5)
  }

  // Checked entry by entry, since two faulty entries could cancel out in the balance sheet.
  for (const { lines, narr } of journal(company))
    expect(Math.abs(lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0)), narr).toBeLessThan(1e-6)
  const [used = 0, worn = 0, cost = 0, depreciated = 0] = ledgers('ROU_ASSET', 'ROU_DEP', 'FA_COST', 'FA_DEP')
  expect(used + worn).toBe(0)
  const gone = ['LEASE_LIAB', 'PREPAID', 'DEF_INC', ...company.loans.map(({ id }) => `L:loan_${id}`)]
  expect(ledgers(...gone)).toEqual(gone.map(() => 0))
  for (const asset of company.assets) expect(assetSchedule(company, asset, '2034-12-31').nbv).toBe(asset.salvage)
  const worth = company.assets.reduce((sum, { salvage }) => sum + Number(salvage), 0)
  expect(cost + depreciated).toBeCloseTo(worth, 5)

  // Each line of the statement is ticked by itself.
  const lines = tickable(company, 'acBank', '2025-01-01', '2034-12-31')
  // Enough lines that the three parts below, of 1, 299 and the rest, all hold some.
  expect(lines.length).toBeGreaterThan(500)
  let sum = 0
  for (const part of [lines.slice(0, 1), lines.slice(1, 300), lines.slice(300)]) {
    setCleared(
      company,
      'acBank',
      part.map(line => [line, line.date]),
    )
    sum += part.reduce((sum, { amt }) => sum + amt, 0)
    // Clearing a further part must add just that part and keep the earlier ones cleared.
    expect(reconciled(company, 'acBank', '2034-12-31').cleared).toBeCloseTo(sum, 5)
  }
  // With every line ticked the books equal the cleared sum, so no bank posting is left out of the
  // tickable lines.
  expect(reconciled(company, 'acBank', '2034-12-31').books).toBeCloseTo(sum, 5)
})
