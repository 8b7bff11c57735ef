/*
 * Checks maintenance plans from the due date to the booked expense, on a company with one
 * supplier, one vehicle and a plan for an oil change. Each test logs services through mpLog and
 * then reads the plan, the expenses and the balances again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { binRecord, restoreRecord } from '../../core/kinds/recordbin'
import { byId, choose } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { expBalance, expTotals } from '../../core/trade/expenses'
import { deleteExpense } from '../../finance/expenses/expenses'
import { fleetCost } from '../../fleet/log'
import { newVehicle, type Vehicle } from '../../fleet/vehicles'
import { type MaintenancePlan, mpDue, mpLog, mpNext, mpSave, mpUnlog, newPlan, type ServiceDone } from './plans'

let company: Company
beforeEach(() => {
  // Sets the day that today() gives, from which the due dates below are counted. The function
  // returned at the end of this setup puts the real clock back after each test.
  vi.setSystemTime(new Date('2025-03-27T12:00'))
  signInAs('')
  company = newCompany({
    suppliers: [{ id: 'badr', name: 'Badr' }],
    vehicles: [{ ...newVehicle(), id: 'van', plate: 'D 1', name: 'Hiace', cc: 'Fleet' }],
    settings: { taxRate: 5, taxRateManual: true },
  })
  openStore(storeWith(company))
  // The kind isn't given: newPlan says "asset", and mpSave corrects it to "veh" because the id is
  // found among the vehicles.
  mpSave(company, {
    ...newPlan(),
    id: 'oil',
    title: 'Oil',
    targetId: 'van',
    start: '2025-01-01',
    checks: ['Oil', 'Filter'],
  })
  return () => vi.useRealTimers()
})

/**
 * Looked up anew each time, because mpLog and mpUnlog store a new plan object with a new log.
 */
const plan = () => byId(company.mPlans, 'oil') as MaintenancePlan
const serve = (date: string, more: Partial<ServiceDone> = {}) =>
  mpLog(company, 'oil', {
    ...{ date, by: '', cost: '', supplierId: '', note: '', done: ['Oil', 'Filter'], partial: false, expense: true },
    ...more,
  })

test('a plan is due so many days after the last service, also after one that was entered twice', () => {
  // No service is logged yet, so the 90 days count from the start: 1 January and 90 days give 1
  // April.
  expect([plan().kind, mpNext(plan())]).toEqual(['veh', '2025-04-01'])
  // From 27 March, 4 days reach 31 March and 5 days reach 1 April, the day itself included.
  expect([4, 5].map(days => mpDue(company, days).length)).toEqual([0, 1])
  serve('2025-03-10')
  expect(mpNext(plan())).toBe('2025-06-08')
  serve('2025-02-10')
  // The entry made last counts, even with an earlier date: 10 February and 90 days give 11 May.
  expect(mpNext(plan())).toBe('2025-05-11')
  // Index 1 is the service of February. Without it the one of 10 March is last again.
  mpUnlog(company, 'oil', plan().log[1]?.id ?? '')
  expect(mpNext(plan())).toBe('2025-06-08')
  mpSave(company, plan(), { off: true })
  expect(mpDue(company, 999)).toEqual([])
  binRecord(company, 'mPlans', 'oil')
  restoreRecord(company, company.binRec[0]?.id ?? '')
  expect([plan().log.length, mpNext(plan())]).toEqual([1, '2025-06-08'])
})

test('what a service cost is owed to the workshop, and counts for the vehicle', () => {
  const year = { from: '2025-01-01', to: '2025-12-31' }
  const cost = () => fleetCost(company, company.vehicles[0] as Vehicle, year).svc
  serve('2025-03-10', { cost: 250, supplierId: 'badr' })
  const [expense] = company.expenses
  if (!expense) throw new Error('nothing booked')
  expect(expense).toMatchObject({
    category: 'Repairs & maintenance',
    payee: 'Badr',
    cc: 'Fleet',
    desc: 'Maintenance · Oil · D 1 · Hiace',
  })
  // 250 and 5 % tax make 262.5, and nothing is paid yet.
  expect([expTotals(company, expense).total, expBalance(company, expense)]).toEqual([262.5, 262.5])
  // The supplier is owed the sum with tax, while the vehicle bears the cost before tax.
  expect([ledgerBal(company, 'S:badr'), cost()]).toEqual([-262.5, 250])
  // As long as the expense exists the service can't be taken back, so the expense has to be
  // deleted first.
  expect(() => mpUnlog(company, 'oil', plan().log[0]?.id ?? '')).toThrow('Delete or withdraw that first')
  deleteExpense(company, expense.id)
  mpUnlog(company, 'oil', plan().log[0]?.id ?? '')
  expect([plan().log.length, cost()]).toEqual([0, 0])
  // Neither service books an expense: the first has a cost but isn't to be booked, the second
  // costs nothing.
  serve('2025-03-10', { cost: 250, expense: false })
  serve('2025-03-10', { cost: 0 })
  expect(company.expenses).toEqual([])
})

test.each<[string, Partial<ServiceDone>]>([
  ['Tick every checklist item', { done: ['Oil'] }],
  ['closed period', { date: '2024-12-31' }],
  ['You can only view Expenses', { cost: 250 }],
])('refuses: %s', (reason, more) => {
  choose(company, { closedTo: '2024-12-31' })
  // Editing purchases is enough to log a service. With expenses only to view, one whose cost is to
  // be booked is refused.
  const perms = { purch: 'edit', exp: 'view' } as const
  const rights = { backdate: 1 } as const
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'clerk', name: 'clerk', perms, rights }] })
  signInAs('clerk')
  expect(() => serve('2025-03-10', more)).toThrow(reason)
  // mpLog makes these checks before it stores anything, so a refusal leaves neither a log entry
  // nor an expense.
  expect([plan().log, company.expenses]).toEqual([[], []])
  serve('2025-03-10', { done: [], partial: true })
  expect(plan().log).toMatchObject([{ checks: [{ done: false }, { done: false }] }])
})
