/*
 * Checks the demo company in two ways. The first tests freeze the date, build the company in
 * memory and recompute stock, bank and staff balances from the raw records, without asking the
 * functions under test for part of the sum. The later ones press the real buttons through run()
 * and look at the page, the store and the changes waiting for other computers. The modules are
 * installed once, and the store is opened afresh before each test.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { accBalance, balances } from '../books/balances'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { demoCoId, isDemoCo } from '../core/companies'
import { choose, put } from '../core/records/records'
import { freshState } from '../core/sample/sample'
import { QL_WEBDEMO } from '../core/saving/webdemo'
import { stockQty } from '../core/stock/stock'
import { chooseMeta, openStore, ST } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { CO, openCompany } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { addDays, today } from '../core/values/dates'
import { num } from '../core/values/values'
import { install } from '../modules'
import { collectionOf, meet, waitingChanges } from '../online/sync/state'
import { empBalance } from '../payroll/pay/calc'
import { renderPaper } from '../printing/render'
import { DEMO_NAME, demoCompany, resetDemo } from './demo'

beforeAll(install)
beforeEach(() => openStore(freshState()))
afterEach(() => {
  vi.useRealTimers()
})

const total = <Row>(rows: readonly Row[], amountOf: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + amountOf(row), 0)

// On the first of a month, nobody has worked in it yet.
test.each(['2026-07-15', '2027-01-01', '2028-02-29'])(
  'on %s, stock, bank and salaries are what the records add up to',
  day => {
    // The date must be frozen before demoCompany(), which reckons its months back from today. Only
    // Date is faked, so timers still run. Noon without a zone is local time, which keeps the local
    // date on the given day wherever the test runs.
    vi.useFakeTimers({ now: new Date(`${day}T12:00`), toFake: ['Date'] })
    const company = demoCompany()
    const { accounts, assets, docs, empTx, items, loans, payments, payruns, stockAdj, transfers, vouchers } = company
    const typeOf = new Map(docs.map(({ id, type }) => [id, type]))

    // The sign that a document gives to its quantities: 10 pieces on a TI count as -10, on a PB or
    // CN as 10, and on other types as 0.
    const moved = { TI: -1, PB: 1, CN: 1 } as Record<string, number>
    for (const { id, openQty } of items.filter(({ track }) => track)) {
      const sold = total(docs, ({ type, lines }) =>
        total(lines, ({ itemId, qty }) => (itemId === id ? num(qty) * (moved[type] ?? 0) : 0)),
      )
      const other = total(stockAdj, ({ itemId, qty }) => (itemId === id ? num(qty) : 0))
      expect(stockQty(company, id), id).toBeCloseTo(num(openQty) + sold + other)
      // The stock of one warehouse may not fall below zero on a day when something moved in the
      // last 60 days, even if the total over the warehouses is fine. ISO dates sort as text, so >
      // compares them rightly.
      for (const wh of company.warehouses)
        for (const { date } of [...docs, ...stockAdj])
          if (date > addDays(day, -60))
            expect(stockQty(company, id, date, wh.id), `${id} ${date}`).toBeGreaterThanOrEqual(0)
    }

    // Gives 0 for other accounts, so the sums below can run over whole collections without
    // filtering them first.
    const inBank = (amount: unknown, accountId: string | undefined) => (accountId === 'acBank' ? num(amount) : 0)
    // Payments for a TI come in; those for another type, or without a known document, go out. A
    // cheque dated after the day counts 0. The cost of assets and the loans are taken in full
    // without looking at an account, so this sum holds only while the demo runs them through
    // acBank.
    const bank =
      num(accounts.find(({ id }) => id === 'acBank')?.opening) +
      total(payments, ({ docId = '', amount, accountId, chqDate = '' }) =>
        chqDate > day ? 0 : inBank(amount, accountId) * (typeOf.get(docId) === 'TI' ? 1 : -1),
      ) +
      total(transfers, ({ from, to, amount }) => inBank(amount, to) - inBank(amount, from)) -
      total(empTx, ({ amount, accountId }) => inBank(amount, accountId)) +
      total(vouchers, ({ lines }) => total(lines, ({ acc, dr, cr }) => (acc === 'A:acBank' ? num(dr) - num(cr) : 0))) -
      total(assets, ({ cost }) => num(cost)) +
      total(loans, ({ amount, paid }) => num(amount) - total(paid, ({ pr, int }) => pr + int))
    expect(accBalance(company, 'acBank')).toBeCloseTo(bank)
    for (const { id } of accounts)
      for (const { date } of [...payments, ...transfers, ...empTx, ...assets])
        if (date <= day) expect(accBalance(company, id, date), `${id} ${date}`).toBeGreaterThanOrEqual(0)

    // Drafts are left out, as nothing is owed from them yet. The recovered advance is added back
    // to the net pay because the advance itself already counts as paid in empTx: 2,000 net after
    // 500 recovered means 2,500 earned.
    const final = payruns.filter(({ status }) => status !== 'draft').flatMap(({ rows }) => rows)
    for (const { id } of company.employees) {
      const earned = total(final, row => (row.empId === id ? num(row.net) + num(row.advRec) : 0))
      const paid = total(empTx, ({ empId, amount }) => (empId === id ? amount : 0))
      expect(empBalance(company, id), id).toBeCloseTo(earned - paid)
    }
    // 27 rows are two approved months: 13 people in the earlier one, as dem12 joined only last
    // month, and 14 in the later one. The ledger as a whole must balance to zero.
    expect([final.length, total([...balances(company).values()], amount => amount)]).toEqual([27, expect.closeTo(0)])
  },
)

test('a payslip is what somebody would work out by hand', () => {
  vi.useFakeTimers({ now: new Date('2026-07-15T12:00'), toFake: ['Date'] })
  // In July the month before is June. The 2,500 are 2,200 basic and 300 transport, 200 is the food
  // allowance of Stores, then a fine of 100, a deduction of 150 and 400 for accommodation come
  // off, which leaves 1,883.33.
  const rows = demoCompany().payruns.find(({ month }) => month === '2026-06')?.rows
  // Absent on the 8th and the 20th, and the 21st was a Sunday: two of 30 days.
  const store = 2500 - (2 * 2500) / 30 + 200 - 100 - 150 - 400
  expect(rows?.find(({ empId }) => empId === 'dem6')?.net).toBeCloseTo(store)
})

test('an Admin makes one demo, and a reset touches it alone', async () => {
  const [first] = Object.values(ST.cos)
  const before = { ...first }
  await run('go', 'dash')
  expect(texts('#demoHint h2')).toEqual(['Try every module with test data'])
  await run('demoCreate')
  const id = ST.meta.current
  expect([CO().settings.name, texts('#demoHint, #setup').length, texts('#demo b')]).toEqual([
    DEMO_NAME,
    0,
    ['TEST COMPANY'],
  ])
  put(CO(), 'customers', { id: 'mine', name: 'Mine' })
  choose(CO(), { lockDate: today() })
  const made = CO()
  const isAwaited = () =>
    waitingChanges().some(({ c, id: other }) => c === collectionOf(id, 'customers') && other === 'mine')
  // The server is met only after the customer was put, so that record isn't waiting at first, as
  // the first round expects.
  meet({ url: 'https://firm.test', cid: 'firm' } as Parameters<typeof meet>[0])
  for (const [answer, isReset] of [
    ['reset', false],
    ['RESET', true],
  ] as const) {
    // Not awaited yet: the action ends only after its question is answered, so waiting here would
    // hang. The timeout below gives the dialog time to open.
    const asked = run('demoReset')
    await new Promise(later => setTimeout(later))
    await run('typeAnswer', answer)
    await run('giveAnswer')
    await asked
    // A refused answer must leave the very same company object with the customer in it, while a
    // reset puts another object in its place.
    expect([CO() !== made, CO().customers.some(({ id }) => id === 'mine')]).toEqual([isReset, !isReset])
    // Other computers hear of it.
    expect(isAwaited()).toBe(isReset)
  }
  expect([ST.meta.current, CO().settings.lockDate, ST.meta.companies.length]).toEqual([id, '', 2])
  openCompany(ST.meta.companies[0]?.id ?? '')
  await run('demoCreate')
  expect([ST.meta.current, ST.meta.companies.length, said()]).toEqual([
    id,
    2,
    'The demo company is already there – opened it',
  ])
  expect(Object.values(ST.cos)[0]).toEqual(before)
})

test('real companies and users who are no Admin are refused', async () => {
  const company = CO()
  // A text 'true' in the mark isn't enough to make a company the demo, so resetDemo must throw for
  // it.
  choose(company, { demo: 'true' as never })
  expect([isDemoCo(company), demoCoId()]).toEqual([false, undefined])
  expect(() => resetDemo(ST.meta.current)).toThrow('your real companies are never touched')
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u0', name: 'Sam' }] })
  signInAs('u0')
  await run('demoCreate')
  expect([ST.meta.companies.length, said()]).toEqual([1, 'Only the Company Owner / Admin can add the demo company'])
  signInAs('')
})

test('papers of the demo say that they are none', () => {
  const company = demoCompany()
  const [doc] = company.docs as [Doc]
  expect(renderPaper(company, doc).text).toContain('TEST DATA')
  // A watermark of the document's own wins, and the demo's text isn't added to it.
  const own = renderPaper(company, { ...doc, watermark: 'DRAFT' }).text
  expect([own.includes('DRAFT'), own.includes('TEST DATA')]).toEqual([true, false])
})

test.each([
  ['/erp/app', '', true],
  ['/erp/app/index.html', '', true],
  ['/erp/application', '', false],
  ['/', '?a=1&webdemo', true],
  ['/', '?webdemos=1', false],
])('the page %s%s is an online demo: %s', (pathname, search, is) => {
  expect(QL_WEBDEMO({ pathname, search })).toBe(is)
})
