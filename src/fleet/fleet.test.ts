/*
 * Follows a van and its driver Ali through fleet, expenses, payroll, approvals and ledgers, to see
 * that they agree on the same money. Each test starts with a new company holding one bank account,
 * one employee on 3000 a month and one vehicle that he drives. Entries go in through the vehicle
 * log, and the results are read from fleet costs, salary runs and ledger balances. The clock is
 * fixed, and users are signed in only where approvals or rights matter.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { install as holding } from '../approvals/holding'
import { apprItems, approve, reject } from '../approvals/requests'
import { balances, ledgerBal } from '../books/balances'
import { netProfit } from '../books/statements'
import { signInAs } from '../core/access/access'
import type { Levels } from '../core/access/roles'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { binRecord, restoreRecord } from '../core/kinds/recordbin'
import { byId, choose } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { type Expense, expTotals } from '../core/trade/expenses'
import { num } from '../core/values/values'
import { copyExpense, deleteExpense, storeExpense } from '../finance/expenses/expenses'
import { deleteEmployee, newEmployee, storeEmployee } from '../payroll/employees'
import { empBalance } from '../payroll/pay/calc'
import { install as charges } from '../payroll/pay/charges'
import { payslip } from '../payroll/pay/payslip'
import { approveRun, ensureRun, payRun, runOf, typeFigure } from '../payroll/pay/runs'
import { fleetCost, type VehicleEntry, vehLog } from './log'
import { newVehicle, type Vehicle, vehDue, vehSave } from './vehicles'

// Both installs run once for the whole file, as tests below rely on entries being held for
// approval and on fines reaching the payroll.
beforeAll(() => {
  holding()
  charges()
})

const YEAR = { from: '2026-01-01', to: '2026-12-31' }
let company: Company
beforeEach(() => {
  vi.setSystemTime(new Date('2026-01-01T12:00'))
  signInAs('')
  company = newCompany({
    accounts: [{ id: 'bank', name: 'Bank', type: 'bank', number: '', opening: 0 }],
    settings: { taxRate: 5, taxRateManual: true },
  })
  openStore(storeWith(company))
  storeEmployee(company, { ...newEmployee(company), id: 'ali', name: 'Ali', basic: 3000, joinDate: '2020-01-01' })
  // The plate has stray spaces and a small letter on purpose; the last test relies on how it is
  // compared. The odometer starts at 50,000 km.
  vehSave(company, {
    ...newVehicle(),
    id: 'van',
    plate: ' d 48213 ',
    name: 'Toyota Hiace',
    odo0: 50_000,
    driver: 'ali',
  })
  // Vitest runs a function returned here after each test, which brings the real clock back.
  return () => vi.useRealTimers()
})

const van = () => byId(company.vehicles, 'van') as Vehicle
/**
 * Amounts include 5% tax unless a test says otherwise. The text that comes back is set when the
 * entry has to wait for approval.
 */
const log = (kind: VehicleEntry['kind'], date: string, amount = 0, more: Partial<VehicleEntry> = {}) =>
  vehLog(company, {
    ...{ vehId: 'van', kind, date, amount, tax: 5, odo: '', litres: '', note: '', accountId: 'bank', recover: false },
    ...more,
  })
/**
 * Carries no tax and is to be recovered from the driver.
 */
const fine = (date: string, amount = 300) => log('fine', date, amount, { tax: 0, recover: true })
const netOf = (month: string) => num(runOf(company, month)?.rows[0]?.net)
/**
 * Each paid entry adds an expense at the end of the list, so this is the one booked by the latest
 * entry.
 */
const last = () => company.expenses.at(-1) as Expense

test('a year of a van: its figures are those of the books, and its driver pays his fine', () => {
  for (let month = 1; month <= 12; month++)
    log('fuel', `2026-${String(month).padStart(2, '0')}-28`, 105, { litres: 50, odo: 50_000 + month * 1000 })
  log('service', '2026-07-01', 630, { odo: 56_500 })
  log('ins', '2026-02-01', 2100)
  log('toll', '2026-02-03', 20, { tax: 0 })
  fine('2026-03-10')
  ensureRun(company, '2026-03')
  approveRun(company, '2026-03')
  payRun(company, '2026-03', new Map([['ali', netOf('2026-03')]]), { date: '2026-04-02', accountId: 'bank' })

  // Fuel is 12 × 105 / 1.05 = 1200, service 630 / 1.05 = 600 and insurance 2100 / 1.05 = 2000
  // under other. The toll of 20 counts with the fine of 300. The odometer ends at 62,000, so
  // 12,000 km on 600 litres make 20 km a litre.
  const costs = { fuel: 1200, svc: 600, fines: 320, other: 2000, total: 4120 }
  expect(fleetCost(company, van(), YEAR)).toEqual({ ...costs, km: 12_000, litres: 600, perKm: 4120 / 12_000, kmL: 20 })
  // The salary of 3000 less the fine of 300.
  expect(netOf('2026-03')).toBe(2700)
  // Input tax is 12 × 5 for fuel, 30 for the service and 100 for the insurance, 190 in all. Ali's
  // own ledger ends at 0, as his net salary was paid in full.
  const ledgers = ['bank', 'VAT_IN', 'PAY_FINES', 'E:ali'].map(id => ledgerBal(company, id === 'bank' ? 'A:bank' : id))
  // 12 × 105 + 630 + 2100 + 20 + 300, and the salary.
  expect(ledgers).toEqual([-(4310 + 2700), 190, -300, 0])
  // What the fine cost came back.
  expect(netProfit(company, YEAR)).toBeCloseTo(-(4120 - 300 + 3000), 9)
  // Every booking has two sides, so all balances together cancel out.
  expect([...balances(company).values()].reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(0, 9)
})

test('a fine comes off the next salary that isn’t final, and what is deleted is given back', () => {
  for (const month of ['2026-01', '2026-02']) ensureRun(company, month)
  // With January approved, its figures are final. The fine dated in January therefore has to land
  // in February, the next open run.
  approveRun(company, '2026-01')
  fine('2026-01-20')
  expect([netOf('2026-01'), netOf('2026-02')]).toEqual([3000, 2700])
  payRun(company, '2026-01', new Map([['ali', 3000]]), { date: '2026-02-01', accountId: 'bank' })
  expect(netOf('2026-02')).toBe(2700)
  expect(
    payslip(company, runOf(company, '2026-02') as never, runOf(company, '2026-02')?.rows[0] as never),
  ).toMatchObject({
    deductions: [{ label: 'Fines & costs paid back', amount: 300 }],
  })
  // Whoever lets him off for a month takes it of the next one.
  typeFigure(company, '2026-02', 'ali', 'advRec', 100)
  approveRun(company, '2026-02')
  payRun(company, '2026-02', new Map([['ali', 2900]]), { date: '2026-03-01', accountId: 'bank' })
  ensureRun(company, '2026-03')
  expect([netOf('2026-02'), netOf('2026-03')]).toEqual([2900, 2800])
  expect(() => deleteEmployee(company, 'ali')).toThrow('Left')
  deleteExpense(company, last().id)
  // Without the fine, March is back at the full 3000. The 100 withheld in February is now owed to
  // Ali, which his balance shows.
  expect([netOf('2026-03'), empBalance(company, 'ali')]).toEqual([3000, 100])
})

test('what waits for an approval costs nobody anything yet, and a rejected fine never does', () => {
  // Costs from 200 up need an approval, so both the fine of 300 and the one of 400 are held.
  const rule = { id: 'exp', name: 'Costs', kind: 'exp', min: 200, disc: 0, esc: 0 }
  choose(company, { apprRules: [{ ...rule, steps: [{ who: ['role:Accountant'], mode: 'any' }] }] })
  chooseMeta({
    login: true,
    users: ['clerk', 'sara'].map(id => ({ ...newUser('Accountant'), id, name: id })),
  })
  signInAs('clerk')
  ensureRun(company, '2026-01')
  const figures = () => [netOf('2026-01'), fleetCost(company, van(), YEAR).total, ledgerBal(company, 'PAY_FINES')]
  // The clerk enters and Sara decides on the latest request; afterwards the clerk is signed in
  // again for the next entry.
  const decide = (how: typeof reject) => {
    signInAs('sara')
    how(company, apprItems(company).at(-1)?.id ?? '', 'Not ours')
    signInAs('clerk')
  }
  expect(fine('2026-01-01')).toContain('Sent for approval')
  expect(figures()).toEqual([3000, 0, 0])
  // An entry whose request is still open can't be binned; the request has to be withdrawn first.
  expect(() => binRecord(company, 'vehLogs', company.vehLogs[0]?.id ?? '')).toThrow('withdraw')
  decide(approve as never)
  // Approval makes it count everywhere at once: in the salary, the cost of the van and the ledger
  // of fines. The rejected one below changes none of them.
  expect(figures()).toEqual([2700, 300, -300])
  fine('2026-01-01', 400)
  decide(reject)
  expect(figures()).toEqual([2700, 300, -300])
})

// The last column is the refusal expected, or undefined where the user may go ahead. Recovering a
// fine touches a salary, so it needs the right to edit payroll besides expenses, and so does
// correcting its expense later. Fuel needs expenses alone.
test.each<[string, Levels, string | undefined]>([
  ['fine', { exp: 'edit' }, 'You can only view Payroll'],
  ['fine', { exp: 'edit', payroll: 'edit' }, undefined],
  ['corrected', { exp: 'edit' }, 'You can only view Payroll'],
  ['fuel', { exp: 'edit' }, undefined],
])('%s by a user with %o', (what, perms, reason) => {
  // Entered before the login is switched on, so that there is an expense of a fine to correct.
  fine('2026-01-01')
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'clerk', name: 'clerk', perms }] })
  signInAs('clerk')
  const before = company.vehLogs
  const enter = () => {
    if (what === 'fine') fine('2026-01-01')
    else if (what === 'fuel') log('fuel', '2026-01-01', 105, { litres: 50 })
    else storeExpense(company, { ...last(), lines: [{ price: 3000 }] })
  }
  if (!reason) return enter()
  expect(enter).toThrow(reason)
  // The refusal has to come before anything is stored: there is still just the one expense from
  // the start.
  expect([company.vehLogs, company.expenses.length]).toEqual([before, 1])
})

test('locked days refuse costs, and an entry goes once its expense is gone', () => {
  choose(company, { closedTo: '2025-12-31' })
  expect(() => log('toll', '2025-12-30', 20)).toThrow('closed period')
  // A refusal leaves no half of an entry behind in logs, expenses or payments.
  expect([company.vehLogs, company.expenses, company.payments].map(({ length }) => length)).toEqual([0, 0, 0])
  log('fuel', '2026-01-01', 105, { litres: 50 })
  const [entry = { id: '' }] = company.vehLogs
  expect(() => binRecord(company, 'vehLogs', entry.id)).toThrow('Delete or withdraw that first')
  expect(() => binRecord(company, 'vehicles', 'van')).toThrow('still used by')
  // A copied expense isn't tied to the van, so its cost isn't counted there twice.
  expect(copyExpense(company, last())).not.toHaveProperty('vehId', 'van')
  deleteExpense(company, last().id)
  binRecord(company, 'vehLogs', entry.id)
  restoreRecord(company, company.binRec[0]?.id ?? '')
  // The restored entry brings back its 50 litres but not the money, as its expense stays deleted.
  expect(fleetCost(company, van(), YEAR)).toMatchObject({ total: 0, litres: 50 })
})

test('an odometer only goes up', () => {
  const read = (date: string, odo: number) => log('odo', date, 0, { odo })
  read('2026-05-01', 52_000)
  read('2026-05-20', 52_800)
  // A reading entered late has to fit between its neighbours by date, here 52,000 on 1 May and
  // 52,800 on 20 May.
  expect(() => read('2026-05-10', 51_900)).toThrow('Odometer 51900 is lower than an earlier reading (52000)')
  expect(() => read('2026-05-10', 52_900)).toThrow('Odometer 52900 is higher than a later reading (52800)')
  read('2026-05-10', 52_400)
  // Readings of the same day aren't held against each other, so 52,790 passes beside 52,800.
  read('2026-05-20', 52_790)
  expect(() => log('fuel', '2026-05-20', 50)).toThrow('Enter the litres')
})

// 100.10 with 12% splits into 89.375 and 10.725. Rounding both up would give 89.38 + 10.73 =
// 100.11, a coin more than was paid.
test('what is paid with tax comes to exactly that, also where both parts end in half a coin', () => {
  for (const [amount, tax] of [
    [105, 5],
    [99.99, 5],
    [100.1, 12],
  ] as const) {
    log('repair', '2026-01-01', amount, { tax })
    expect(expTotals(company, last()).total).toBeCloseTo(amount, 9)
    expect(company.payments.at(-1)?.amount).toBe(amount)
  }
})

test('papers and services fall due by date and by use', () => {
  // Marks late items with an exclamation mark, so that one text shows both the message and its
  // urgency.
  const due = (asof = '2026-06-01') => vehDue(company, van(), asof).map(({ text, late }) => (late ? `! ${text}` : text))
  vehSave(company, van(), { regExp: '2026-07-01', insExp: '2026-05-31' })
  expect(due()).toEqual(['Registration expires 01 Jul 2026', '! Insurance expired 31 May 2026'])
  // On its last day a paper isn't late yet. The registration is 31 days off here and not listed,
  // while 30 days before, as above, it is.
  expect(due('2026-05-31')).toEqual(['Insurance expires 31 May 2026'])
  vehSave(company, van(), { regExp: '', insExp: '' })
  log('service', '2026-05-01', 100, { odo: 55_000 })
  // The next service is due 10,000 km after the one at 55,000, and notice starts 500 km ahead:
  // 64,499 is still silent, 64,500 isn't.
  log('odo', '2026-05-02', 0, { odo: 64_499 })
  expect(due()).toEqual([])
  log('repair', '2026-05-03', 100, { odo: 64_500 })
  expect(due()).toEqual(['Service due at 65000 km (now 64500)'])
  log('odo', '2026-05-04', 0, { odo: 65_000 })
  // Reaching 65,000 exactly is late already. The date falls due a year after the service of 1 May
  // 2026.
  expect(due('2027-05-02')).toEqual(['! Service due at 65000 km (now 65000)', '! Service due 01 May 2027'])
  // One that was forgotten doesn't take the place of a later one.
  log('service', '2026-01-05', 100, { odo: 50_500 })
  expect(due()).toEqual(['! Service due at 65000 km (now 65000)'])
  // Plates are compared without outer spaces and regardless of case, so this one equals the van's.
  expect(() => vehSave(company, { ...newVehicle(), plate: 'd 48213' })).toThrow('Plate D 48213 is already in the list')
})
