/*
 * Runs the project screens through the actions a user would trigger and reads the text they leave
 * on the page. Every test starts from a newly opened store with one client, one employee, one
 * project, three logged hours and an approved pay run. There is one user per role, and signInAs
 * decides whose view is read. The tests cover who may learn a person's pay, the question before
 * many retainer invoices, and hours that stay billed when their invoice is copied.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import type { Project } from '../core/trade/projects'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { today } from '../core/values/dates'
import { storeDocument } from '../documents/storing'
import { install } from '../modules'
import { newEmployee } from '../payroll/employees'
import { buildReport } from '../reports/reports'
import { projSave } from './projects'
import { timeAdd, unbilledTime } from './time'

beforeAll(() => {
  install()
  listen()
})

let id = ''
beforeEach(() => {
  closeAllModals()
  openStore(storeWith(newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })))
  const company = CO()
  // 4160 a month over 208 hours is 20 an hour, so the three hours logged below cost 60.00.
  put(company, 'employees', { ...newEmployee(company), id: 'ali', name: 'Ali', basic: 4160 })
  id = projSave(company, { name: 'Alpha', customerId: 'amal' }).id
  timeAdd(company, { projId: id, empId: 'ali', hours: 3 })
  // The row is tagged Alpha because projSave takes the cost centre from the project's first name.
  // Without a match the wages would not show on the project.
  const rows = [{ empId: 'ali', earned: 4160, cc: 'Alpha' } as never]
  put(company, 'payruns', { id: 'run', month: today().slice(0, 7), status: 'approved', rows })
  const roles = ['Accountant', 'Sales Manager', 'Sales', 'Admin']
  // Each user's id is the name of the role, which lets the tests sign in by role.
  chooseMeta({ login: true, users: roles.map(role => ({ ...newUser(role), id: role, name: role })) })
  forgetScreen([])
})

/** What somebody reads of the project, on its page and elsewhere. */
async function read(role: string): Promise<string> {
  signInAs(role)
  await run('projOpen', id)
  const pages: unknown[] = [texts('#main')]
  for (const tab of ['time', 'costs']) {
    await run('showList', 'project', tab)
    pages.push(texts('#main'))
  }
  await run('rxView', 'projTime', CO().projTime[0]?.id)
  pages.push(texts('dialog'))
  // Left open, this dialog would still be there when the next role is read.
  closeAllModals()
  const reports = role === 'Sales' ? [] : ['projpl', 'projtime'].map(key => buildReport(CO(), key))
  return JSON.stringify([pages, reports])
}

test('what somebody earns is told on no page of a project to those who may not know', async () => {
  // The three reads must run one after the other, as they share one signed-in user and one page.
  const [accountant, manager, sales] = [await read('Accountant'), await read('Sales Manager'), await read('Sales')]
  expect(accountant).toMatch(/Salaries & wages.*4,160\.00/)
  // An hour of his costs 20.
  expect(accountant).toContain('60.00')
  // The pattern also matches inside longer figures such as 160.00, so choose new sample amounts
  // with care.
  for (const text of [manager, sales]) expect(text).not.toMatch(/Salaries|4,?160|60\.00/)
  expect(manager).toContain('Budget vs actual')
  // 2080 ÷ 208 is 10 an hour, so three hours add 30 to the 60 already there. With two people in
  // the sum, the 90.00 no longer tells what either of them earns, and the manager may see it.
  put(CO(), 'employees', { ...newEmployee(CO()), id: 'ben', name: 'Ben', basic: 2080 })
  timeAdd(CO(), { projId: id, empId: 'ben', hours: 3 })
  expect(await read('Sales Manager')).toMatch(/Profit.*90\.00/)
  expect(sales).not.toMatch(/Budget vs actual|Profit/)
})

test('a mistyped year makes no hundred invoices unasked', async () => {
  signInAs('Admin')
  await run('projEdit', id)
  await run('pjSet', 'type', 'retainer')
  await run('pjRetainerSet', 'amount', '100')
  await run('pjRetainerSet', 'from', '2010-01-01')
  render()
  // Not awaited yet: saving stops at the question, and awaiting it here would hang. The timer
  // below gives the dialog time to appear.
  const saving = run('projSave')
  await new Promise(later => setTimeout(later))
  expect(texts('[role="alertdialog"] p').join()).toMatch(
    /^This makes \d{3} retainer invoices, the first of 01 Jan 2010/,
  )
  await run('closeModal')
  await saving
  // Closing the question counts as a no: no invoice, the project still of its old type, and the
  // edit dialog still open with what was typed.
  expect([CO().docs.length, CO().projects[0]?.type, openDialogs().length]).toEqual([0, 'tm', 1])
  await run('pjRetainerSet', 'from', today())
  // Start and invoice day are both today, so exactly one invoice is due. `slice(8)` takes the day
  // from a date written as yyyy-mm-dd.
  await run('pjRetainerSet', 'day', today().slice(8))
  await run('projSave')
  expect([CO().docs.length, said()]).toEqual([1, '1 retainer invoice made'])
})

test('an invoice for hours still bills them after somebody went on with a copy of it before it was saved', async () => {
  signInAs('Admin')
  // Gives the hours a price to be billed at. The name may be left out, as projSave keeps the
  // stored one.
  projSave(CO(), { id, rate: 100 })
  await run('projOpen', id)
  await run('pjBillTime')
  await run('dupDraft')
  // What is stored is the draft as it stands after copying, so the link to the hours has to
  // survive dupDraft.
  storeDocument(CO(), S.draft as Doc)
  expect(unbilledTime(CO(), CO().projects[0] as Project)).toEqual([])
})
