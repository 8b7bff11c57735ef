/*
 * Follows expense claims from entry to payment and checks them against the books, tax figures,
 * reports and pay. The tests share one company variable, which is set anew before each of them,
 * and build claims through the cost and claim helpers. The date is frozen, because submitting,
 * deciding and booking all use today. Further tests cover numbering, refused input and who may
 * decide.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { balances } from '../../books/balances'
import { journal } from '../../books/journal'
import { vatFigures } from '../../books/taxreturn'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import type { Company } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { packDefaults } from '../../core/money/region'
import { choose, put } from '../../core/records/records'
import type { PayRun } from '../../core/staff'
import { chooseMeta } from '../../core/store'
import type { ClaimLine } from '../../core/trade/claims'
import { turnover } from '../../core/trade/turnover'
import { deleteEmployee } from '../../payroll/employees'
import { empBalance } from '../../payroll/pay/calc'
import { storeEntry } from '../../payroll/pay/entries'
import { approveRun, ensureRun, leftToPay, runOf } from '../../payroll/pay/runs'
import { firm } from '../../payroll/sheet/testing'
import { buildReport } from '../../reports/reports'
import { install as expenseReports } from '../../reports/trade/expenses'
import { install as gst } from '../../tax/gst'
import { taxSummary } from '../../tax/taxsummary'
import { claimDecide, claimSave, claimSubmit, newClaim, newClaimLine } from './claims'

gst()
expenseReports()
// Only Date is faked, so real timers keep running. The day matters below: the journal entry must
// bear it, and the closed period must reach it.
vi.useFakeTimers({ now: new Date('2026-06-20T12:00'), toFake: ['Date'] })
const JUNE = { from: '2026-06-01', to: '2026-06-30' }

/**
 * The amount includes the tax: 52.5 with 2.5 of tax is a net cost of 50.
 */
const cost = (company: Company, cat: string, amount: number, vat = 0): ClaimLine => ({
  ...newClaimLine(company),
  ...{ cat, amount, vat, desc: 'Trip to a customer' },
})
const MEALS = 'Meals & entertainment'
const FUEL = 'Fuel & transport'

let company: Company
/**
 * The claim is sent in at once, since the last argument is true. By default it totals 157.5, of
 * which 7.5 is tax.
 */
const claim = (lines = [cost(company, MEALS, 52.5, 2.5), cost(company, FUEL, 105, 5)]) =>
  claimSave(company, { ...newClaim(company), empId: 'ali', purpose: 'Al Ain', lines }, true)
const posted = () => journal(company).filter(({ type }) => type === 'Expense claim')

// Signing in as nobody undoes the user whom an earlier test may have left signed in.
beforeEach(() => {
  signInAs('')
  company = firm({ ali: { basic: 3000, email: 'ali@firm.test' } })
  choose(company, { expCats: [MEALS, FUEL] })
})

// The same 7.5 of tax is one amount in the first country and two halves of 3.75 in the second;
// everything else must agree.
test.each([
  ['AE', { VAT_IN: 7.5 }],
  ['IN', { IN_CGST: 3.75, IN_SGST: 3.75 }],
])('a claim says the same in the books, the tax return and reports of %s, and is no salary', (country, tax) => {
  choose(company, { country, ...packDefaults(country) })
  ensureRun(company, '2026-05')
  approveRun(company, '2026-05')
  // A loan that is paid back month by month doesn't settle it.
  storeEntry(company, 'ali', 'loan', {
    date: '2026-06-01',
    amount: 5000,
    accountId: 'acBank',
    note: '',
    installment: 100,
  })
  const may = runOf(company, '2026-05') as PayRun
  // What is left of each May salary, and his whole balance. Both are taken before the claim and
  // again after it has been paid.
  const owed = () => [...may.rows.map(row => leftToPay(company, may, row)), empBalance(company, 'ali')]
  const before = owed()
  const { id } = claim()
  // Sending a claim in books nothing; only the approval does.
  expect(posted()).toEqual([])
  claimDecide(company, id, true)

  const [entry] = posted()
  expect(entry?.date).toBe('2026-06-20')
  // Debits less credits by account. They cancel out: 50 + 100 + 7.5 - 157.5 = 0.
  expect(Object.fromEntries(entry?.lines.map(({ a, dr, cr }) => [a, dr - cr]) ?? [])).toEqual({
    [`X:${MEALS}`]: 50,
    [`X:${FUEL}`]: 100,
    ...tax,
    'E:ali': -157.5,
  })
  expect(vatFigures(company, JUNE)).toMatchObject({ expNet: 150, expTax: 7.5, inTax: 7.5 })
  const summary = taxSummary(company, JUNE)
  expect(summary).toMatchObject([{ name: expect.stringContaining('Expenses ·'), net: 150, tax: 7.5 }])
  expect(buildReport(company, 'expcat', JUNE).foot?.at(-1)).toBe(turnover(company, JUNE).spent)
  expect(buildReport(company, 'explist', JUNE).foot?.slice(5, 8)).toEqual([150, 7.5, 157.5])

  // Paid as a salary entry, the 157.5 has to settle the claim alone: neither the May salary nor
  // the balance with the loan may end up different from before.
  storeEntry(company, 'ali', 'salary', { date: '2026-06-21', amount: 157.5, accountId: 'acBank', note: '' })
  expect(owed()).toEqual(before)
})

test('what was refused and corrected leaves nothing behind, and an approved claim stays', () => {
  const first = claim()
  claimDecide(company, first.id, false, 'No receipt')
  expect([posted(), turnover(company, JUNE).spent]).toEqual([[], 0])
  // Saved without being sent in, a rejected claim takes the new lines and total but keeps its
  // status.
  claimSave(company, { ...first, lines: [cost(company, FUEL, 80)] })
  expect(company.claims[0]).toMatchObject({ status: 'rejected', total: 80 })
  claimSubmit(company, first.id)
  claimDecide(company, first.id, true)
  // A balance below zero in the books means that the company owes him.
  expect(balances(company).get('E:ali')).toBe(-80)
  expect(posted()).toHaveLength(1)
  // The old copy still says submitted, but claimSave goes by the status of the stored claim, which
  // is approved by now.
  expect(() => claimSave(company, first)).toThrow('A submitted claim cannot be changed')
  expect(() => binRecord(company, 'claims', first.id)).toThrow('EC-0001 is approved')
  expect(() => deleteEmployee(company, 'ali')).toThrow('has 1 expense claim')

  const second = claim()
  binRecord(company, 'claims', second.id)
  // The number of a deleted claim isn't given out again while the count is intact.
  expect([second.no, claim().no]).toEqual(['EC-0002', 'EC-0003'])
  // Older versions kept no count.
  choose(company, { claimNext: 1 })
  // Counting from 1 again, EC-0001 is taken, EC-0002 is free because its claim was deleted, and
  // EC-0003 is taken, so the second claim gets EC-0004.
  expect([claim().no, claim().no]).toEqual(['EC-0002', 'EC-0004'])
})

// Each case spoils one field of a line that would otherwise pass, with an amount of 10. A tax of
// 10.01 is thus just too much.
test.each([
  ['Add at least one cost with an amount', { amount: 0 }],
  ['An amount cannot be below zero', { amount: -5 }],
  ['Choose the expense category for every line', { cat: 'Gone' }],
  ['Describe every cost', { desc: ' ' }],
  ['VAT cannot be more than the amount', { vat: 10.01 }],
  ['VAT cannot be below zero', { vat: -1 }],
])('%s', (reason, wrong) => {
  expect(() => claim([{ ...cost(company, FUEL, 10), ...wrong }])).toThrow(reason)
  // The lines are checked before a number is drawn, so a refusal uses none up.
  expect([company.claims, company.settings.claimNext]).toEqual([[], 1])
})

test('an HR manager decides, but not on his own claim, and nobody on a closed day', () => {
  const { id } = claim()
  const users = ['HR Manager', 'Viewer', 'Admin'].map(role => ({ ...newUser(role), id: role, name: role }))
  chooseMeta({ login: true, users })
  signInAs('Viewer')
  expect(() => claimDecide(company, id, true)).toThrow('Only an Admin or an HR manager')
  signInAs('HR Manager')
  const [ali] = company.employees
  // Capitals and the space at the end must not hide that the address is his. The Admin stays in
  // the list because the rule holds only while somebody else could decide.
  const own = users.map(user => ({ ...user, email: user.id === 'HR Manager' ? 'Ali@firm.test ' : '' }))
  chooseMeta({ users: own })
  expect(() => claimDecide(company, id, true)).toThrow('You cannot approve your own claim')
  // Without an address the claim no longer counts as the manager's own, so that the next refusal
  // can only come from the closed day.
  put(company, 'employees', { ...ali, email: '' } as never)
  choose(company, { closedTo: '2026-06-20' })
  expect(() => claimDecide(company, id, true)).toThrow('This date is in a closed period')
  // A rejection books nothing and therefore goes through on a closed day too.
  claimDecide(company, id, false, 'Next month')
  expect(company.claims[0]?.decided?.by).toBe('HR Manager')
})
