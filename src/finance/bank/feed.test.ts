/*
 * Runs bank statements through the feed and checks what the books hold afterwards. Most tests
 * store some entries, read a statement with readFeed, apply it and then compare the counts or the
 * reconciled balance; the last ones call stmtMatch directly. A recurring check is that bringing
 * the same statement again changes nothing. Every test starts from a new company with one bank
 * account, opened with 1,000, and one customer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { install } from '../../approvals/holding'
import { approve } from '../../approvals/requests'
import { reconciled } from '../../books/accounting/reconciliation'
import { accBalance, balances, bankLines } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Payment } from '../../core/trade/payments'
import { addDays, monthsBetween } from '../../core/values/dates'
import { install as assets } from '../assets/booking'
import { newAsset, storeAsset } from '../assets/changes'
import { leaseSave, install as leases, newLease } from '../loans/leases'
import { loanPay, loanSchedule, install as loans, newLoan, storeLoan } from '../loans/loans'
import { applyFeed, type FeedLine, readFeed } from './feed'
import { stmtMatch } from './matching'
import type { StatementLine } from './statement'

// The journal sources and approval handling register themselves on install, so this runs once for
// the whole file; a second run would register them again.
for (const each of [install, assets, leases, loans]) each()

let company: Company

const received = (id: string, date: string, amount: number, more: Partial<Payment> = {}): Payment => ({
  id,
  date,
  amount,
  partyId: 'amal',
  ptype: 'c',
  accountId: 'acBank',
  ...more,
})

beforeEach(() => {
  company = newCompany({
    accounts: [{ id: 'acBank', name: 'Bank', type: 'bank', number: '', opening: 1000 }],
    customers: [{ id: 'amal', name: 'Amal Trading' }],
  })
  openStore(storeWith(company))
})

afterEach(() => void vi.useRealTimers())

const line = (date: string, amount: number, desc = ''): StatementLine => ({ date, desc, amount })

/** What a statement does when the user agrees to all that is proposed, or to all that he changed. */
async function bring(lines: readonly StatementLine[], change: Partial<FeedLine> = {}) {
  // The remaining counts are filtered to those above zero, so an empty object means that nothing
  // was ticked, added, held, refused or locked.
  const { left, ...counts } = await applyFeed(
    company,
    'acBank',
    (await readFeed(company, 'acBank', lines)).map(line => ({ ...line, ...change })),
  )
  return Object.fromEntries(Object.entries(counts).filter(([, count]) => count))
}

/** What the statement says that is in the account, and what the books say. */
const isReconciled = (statement: number) => {
  // Both figures must equal the statement: equal books alone wouldn't show that the entries were
  // also ticked as cleared.
  const { books, cleared } = reconciled(company, 'acBank', '2026-12-31')
  expect([cleared, books]).toEqual([statement, statement])
}

/**
 * The three equal fees, two of them only two days apart, must become three expenses instead of
 * being taken for one another.
 */
const MARCH = [
  line('2026-03-02', 250, 'Amal Trading'),
  line('2026-03-03', -5.25, 'Fee'),
  line('2026-03-05', -5.25, 'Fee'),
  line('2026-03-20', 12.5),
  line('2026-03-31', -5.25, 'Fee'),
]
/**
 * Two identical lines on one day are two movements, so each needs an entry of its own.
 */
const APRIL = [line('2026-04-02', -5.25, 'Fee'), line('2026-04-02', -5.25, 'Fee'), line('2026-04-09', 250, 'Inv')]

test.each([
  ['in order', [MARCH, APRIL]],
  ['the later one first', [APRIL, MARCH]],
])('an account is reconciled from its statements, %s; the same one again adds nothing', async (_, statements) => {
  // One payment belongs to each month, booked a day before the bank shows it.
  put(company, 'payments', [received('a', '2026-03-01', 250), received('b', '2026-04-08', 250)])
  const counts = [await bring(statements[0] ?? []), await bring(statements[1] ?? [])]
  // The order of the two results depends on which statement came first, so each is looked for
  // anywhere in the list.
  expect(counts).toContainEqual({ matched: 1, exp: 3, inc: 1 })
  expect(counts).toContainEqual({ matched: 1, exp: 2 })
  // Five fees were taken in the two months: 1,000 + 500 - 26.25 + 12.50 = 1,486.25.
  isReconciled(1000 + 500 - 5 * 5.25 + 12.5)
  const before = company.payments
  expect([await bring(MARCH), await bring(APRIL), await bring([...MARCH, ...APRIL])]).toEqual([{}, {}, {}])
  // The same array, not merely an equal one: bringing the statements again didn't write to the
  // payments at all.
  expect(company.payments).toBe(before)
  // Income is a credit, which this balance shows as negative.
  expect(balances(company).get('L:otherinc')).toBe(-12.5)
})

test('the account that pays an asset, a lease and a loan is reconciled from its statements, one a month', async () => {
  // Only Date is faked. Real timers have to keep running, because the feed works asynchronously.
  vi.useFakeTimers({ now: new Date('2025-12-31T12:00'), toFake: ['Date'] })
  storeAsset(company, { ...newAsset(company), name: 'Van', date: '2025-01-05', cost: 12_000, payFrom: 'A:acBank' }, {})
  leaseSave(company, { ...newLease(company), name: 'Shop', start: '2025-01-01', months: 12, payment: 700, rate: 5 }, {})
  storeLoan(company, {
    ...newLoan(company),
    id: 'van',
    name: 'Van',
    date: '2025-01-04',
    amount: 9000,
    months: 11,
    accountId: 'acBank',
  })
  for (const { i } of loanSchedule(company, company.loans[0] as never)) loanPay(company, 'van', i)
  const booked = bankLines(company, 'acBank', '2025-01-01', '2025-12-31')
  // One purchase, twelve lease payments, the loan paid out and its eleven instalments: 25 lines.
  expect(booked.length).toBe(1 + 12 + 1 + 11)
  // The bank shows each movement nought, one or two days after the books do. One from the end of
  // December can therefore land in January 2026, which is why the months below run that far.
  const moved = booked.map(({ date, amt }, at) => line(addDays(date, at % 3), amt))
  for (const month of monthsBetween('2025-01-01', '2026-01-31')) {
    const statement = moved.filter(({ date }) => date.startsWith(month))
    expect(await bring(statement)).toEqual(statement.length ? { matched: statement.length } : {})
    expect(await bring(statement)).toEqual({})
  }
  // The loan's 9,000 came in and went out again, so only the van and the rent remain: 1,000 -
  // 12,000 - 8,400 = -19,400.
  isReconciled(1000 - 12_000 - 12 * 700)
})

test('entries that were ticked by hand on the day of the statement are found', async () => {
  // The tick bears the day of the statement, 29 days after the bank's own date. The entry must
  // still be found, and having its tick already it isn't counted as matched.
  put(company, 'payments', [received('a', '2026-03-01', 250, { cleared: '2026-03-31' })])
  expect(await bring(MARCH.slice(0, 1))).toEqual({})
  isReconciled(1250)
})

test('what waits for approval isn’t made again, and is reconciled once it is approved', async () => {
  // With a minimum of 0, every expense and voucher that the clerk enters needs an Admin.
  const rule = { id: 'r', name: 'All', min: 0, disc: 0, esc: 0, steps: [{ who: ['role:Admin'], mode: 'any' as const }] }
  choose(company, { apprRules: ['exp', 'jv'].map(kind => ({ ...rule, id: kind, kind })) })
  chooseMeta({
    login: true,
    users: [
      { ...newUser('Admin'), id: 'boss' },
      { ...newUser('Accountant'), id: 'clerk' },
    ],
  })
  signInAs('clerk')
  const lines = MARCH.slice(1, 4)
  expect(await bring(lines)).toEqual({ held: 3 })
  expect(accBalance(company, 'acBank')).toBe(1000)
  // The held entries are matched although they aren't in the books yet, so the lines are neither
  // added nor ticked.
  expect(await bring(lines)).toEqual({})
  signInAs('boss')
  for (const { id } of company.apprQueue) approve(company, `q:${id}`)
  // Approval alone brings them in as cleared, without another import: 1,000 - 10.50 + 12.50 =
  // 1,002.
  isReconciled(1000 - 10.5 + 12.5)
  expect(await bring(lines)).toEqual({})
})

test('what is open with the same amount is named, and nothing is made of it', async () => {
  const lines = [{ desc: 'Pen', qty: 1, price: 80 }]
  const doc = { type: 'TI', number: 'TI-1', date: '2026-03-01', partyId: 'amal', partyName: 'Amal Trading', lines }
  const expense = { number: 'EXP-1', date: '2026-03-01', category: 'Rent', lines: [{ price: 80 }] }
  put(company, 'docs', [
    { ...doc, id: 'i', status: 'sent' },
    { ...doc, id: 'w', number: 'TI-2', lines: [{ ...lines[0], desc: 'Ink', price: 90 }], appr: 'pending' },
  ] as never[])
  put(company, 'expenses', { id: 'e', ...expense })
  // Sign and amount decide: 80 fits the sent invoice, -80 the expense, 90 the invoice that waits
  // for approval. Nothing is open for 70, so it is proposed as income.
  const statement = [80, -80, 90, 70].map(amount => line('2026-03-09', amount))
  const feed = await readFeed(company, 'acBank', statement)
  expect(feed.map(({ act, open }) => [act, open])).toEqual([
    ['skip', 'TI-1 · Amal Trading'],
    ['skip', 'EXP-1 · Rent'],
    ['skip', 'TI-2 · Amal Trading'],
    ['inc', undefined],
  ])
})

test('an instalment that the bank took is paid as one, and no expense', async () => {
  vi.useFakeTimers({ now: new Date('2026-03-09T12:00'), toFake: ['Date'] })
  // The first instalment is due on 11 March, two days after the bank took it and within the five
  // days that the feed looks ahead.
  const loan = { ...newLoan(company), name: 'Van', amount: 1200, date: '2026-02-11', first: '2026-03-11' }
  storeLoan(company, loan)
  const took = [line('2026-03-09', -100, 'LOAN RECOVERY')]
  expect(await readFeed(company, 'acBank', took)).toMatchObject([{ act: 'skip', open: 'Pay EMI 1 · Van' }])
  // Once the instalment is booked, the very line that was skipped finds it and is ticked.
  loanPay(company, loan.id, 1)
  expect(await bring(took)).toEqual({ matched: 1 })
})

test('rules remember what was chosen, the last choice for a word, and only for money that goes the same way', async () => {
  const [first, second = ''] = company.settings.expCats
  const power = line('2026-03-03', -300, 'POWER Co 77')
  await bring([power], { cat: first, word: 'power' })
  // Spaces and capitals don't make another word, so this replaces the first rule instead of adding
  // one.
  await bring([{ ...power, date: '2026-04-03' }], { cat: second, word: ' Power ' })
  expect(company.settings.bankRules).toEqual([{ word: 'Power', act: 'exp', cat: second }])
  const feed = await readFeed(company, 'acBank', [line('2026-05-03', -310, 'Power co'), line('2026-05-04', 9, 'Power')])
  // The rule is for expenses, so the 9 that came in under the same word gets just the first
  // category as its default.
  expect(feed.map(({ act, cat }) => [act, cat])).toEqual([
    ['exp', second],
    ['inc', first],
  ])
})

test('locked days and missing rights hold, and the user is told of each line that stays out', async () => {
  choose(company, { closedTo: '2026-03-03' })
  chooseMeta({ login: true, users: [{ ...newUser('Store'), id: 'clerk', perms: { books: 'edit' }, backDays: 9999 }] })
  signInAs('clerk')
  put(company, 'payments', received('a', '2026-03-20', 12.5))
  const feed = await readFeed(company, 'acBank', MARCH)
  // Without the right to expenses each fee starts as 'skip'. The fourth line keeps 'inc' although
  // it has a match, which is what counts when the feed is applied.
  expect(feed.map(({ act }) => act)).toEqual(['inc', 'skip', 'skip', 'inc', 'skip'])
  // Asks for the expenses regardless, to show that applying checks the right again and doesn't
  // rely on what was proposed.
  const forced = feed.map(line => (line.amount < 0 ? { ...line, act: 'exp' as const } : line))
  const { left, ...counts } = await applyFeed(company, 'acBank', forced)
  // The match is ticked; 2 and 3 March are locked, and the fees of 5 and 31 March are refused. The
  // fee of 3 March fails on both grounds but counts as locked, since the lock is tested first.
  expect(counts).toEqual({ matched: 1, exp: 0, inc: 0, held: 0, refused: 2, locked: 2 })
  expect(left.map(({ why = '' }) => why.slice(0, 18))).toEqual([
    ...['02 Mar 2026 is in ', '03 Mar 2026 is in '],
    ...['You can only view ', 'You can only view '],
  ])
  expect(company.expenses).toEqual([])
})

// Each case is searched for the same line: 250 on 10 March, with a cheque number and the
// customer's name in its text. The name carries a payment over eight days and so does the cheque
// number, while without either six days are too many. A difference of 0.009 is less than a coin
// and passes; 0.01 doesn't.
test.each<[string, payments: Payment[], found: string | undefined]>([
  ['the nearest day', [received('a', '2026-03-06', 250), received('b', '2026-03-11', 250)], 'b'],
  [
    'a name before a near day',
    [received('a', '2026-03-10', 250, { partyId: '' }), received('b', '2026-03-02', 250)],
    'b',
  ],
  ['no name, six days', [received('a', '2026-03-04', 250, { partyId: 'x' })], undefined],
  ['a cheque', [received('a', '2026-03-02', 250, { partyId: 'x', chqNo: '000123' })], 'a'],
  ['parts of a coin', [received('a', '2026-03-10', 250.009)], 'a'],
  ['another coin', [received('a', '2026-03-10', 250.01)], undefined],
])('finds %s', async (_, payments, found) => {
  put(company, 'payments', payments)
  const statement = line('2026-03-10', 250, 'CHQ 000123 AMAL TRADING LLC')
  const match = await stmtMatch(company, 'acBank', [statement])
  expect(match.get(statement)?.src?.id).toBe(found)
})

test('2,000 lines are found among 50,000 payments within a second, and the page goes on meanwhile', async () => {
  const draw = chance()
  // At 137 payments a day, the 50,000 fill the 365 days of 2025.
  const paid = Array.from({ length: 50_000 }, (_, at) =>
    line(addDays('2025-01-01', Math.floor(at / 137)), draw(1, 500), `TRANSFER ${at}`),
  )
  put(
    company,
    'payments',
    paid.map(({ date, amount }, at) => received(`p${at}`, date, amount)),
  )
  const lines = paid.slice(20_000, 22_000)
  // A first run that isn't measured, so the time below is that of code already warmed up.
  await stmtMatch(company, 'acBank', lines)
  let turns = 0
  // The timer can only fire when the matching hands control back, so its count shows whether the
  // page could respond meanwhile.
  const other = setInterval(() => turns++, 1)
  // What others do on this machine doesn't count.
  const start = process.cpuUsage()
  expect((await stmtMatch(company, 'acBank', lines)).size).toBe(2000)
  const { user, system } = process.cpuUsage(start)
  clearInterval(other)
  // The usage is in microseconds, so dividing by 1,000 gives milliseconds.
  expect((user + system) / 1000).toBeLessThan(1000)
  expect(turns).toBeGreaterThan(3)
})
