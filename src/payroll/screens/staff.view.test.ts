import { beforeAll, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { TABLES } from '../../core/kinds/collections'
import { recordsOf } from '../../core/kinds/references'
import { readSheets } from '../../core/output/sheets'
import { byId, choose } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { saveFile } from '../../core/ui/output/save'
import { listen, render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { fdate, monthText, stepMonth, today } from '../../core/values/dates'
import { install } from '../../modules'
import { buildReport, reportMenu } from '../../reports/reports'
import { newEmployee, storeEmployee } from '../employees'
import { storeEntry } from '../pay/entries'
import { approveRun, ensureRun, payRun } from '../pay/runs'
import { STAFF_TABS } from './staff.view'

install()
beforeAll(listen)

const files: [name: string, content: Blob][] = []
saveFile.wrap(() => async (name, data) => Boolean(files.push([name, new Blob([data])])))

const month = today().slice(0, 7)

/** A company that pays Ali 7,123.45, and has a user with each role. */
function begin() {
  const company = newCompany({})
  openStore(storeWith(company))
  signInAs('')
  const pay = { basic: 7123.45, iban: 'AE070331234567890123456', cardNo: '7123', installment: 712.34, fine: 71.23 }
  storeEmployee(company, { ...newEmployee(company), ...pay, id: 'ali', name: 'Ali Aslam' })
  storeEmployee(company, company.employees[0] as never, { basic: 7123.46 }, { month, note: '' })
  storeEntry(company, 'ali', 'bonus', { date: today(), amount: 7123.47, accountId: '', note: '' })
  ensureRun(company, month)
  approveRun(company, month)
  payRun(company, month, new Map([['ali', 7000]]), { accountId: 'acBank' })
  const roles = ['HR', 'Payroll Manager']
  chooseMeta({ login: true, users: roles.map(role => ({ ...newUser(role), id: role, name: role })) })
  closeAllModals()
}

/** Where a user sees something of Ali's pay: on screens, in dialogs, reports and files. */
async function seen(user: string): Promise<string> {
  begin()
  signInAs(user)
  const found: string[] = []
  const look = (place: string) => {
    render()
    const typed = [...document.querySelectorAll('input')].map(({ value }) => value)
    found.push(`${place}: ${document.body.textContent} ${typed.join(' ')}`)
    closeAllModals()
  }
  for (const { key } of STAFF_TABS) {
    await run('goToStaff', key)
    look(key)
  }
  for (const view of ['dash', 'payroll', 'hr', 'set']) {
    S.view = view
    look(view)
  }
  for (const dialog of ['empCard', 'empModal', 'uniformGive', 'statModal']) {
    await run(dialog, 'ali')
    look(dialog)
  }
  for (const name of TABLES)
    for (const { id } of recordsOf(CO(), name))
      for (const action of ['rxView', 'rxEdit', 'editRec']) {
        await run(action, name, id)
        look(`${action} ${name}`)
      }
  for (const { reports } of reportMenu(CO()))
    for (const { key } of reports) found.push(`${key}: ${JSON.stringify(buildReport(CO(), key, { emp: 'ali' }))}`)
  for (const list of ['employees', 'leave', 'profiles']) await run('listExcel', list)
  await run('shTemplate')
  for (const [name, content] of files.splice(0)) found.push(`${name}: ${JSON.stringify(await readSheets(content))}`)
  return found
    .filter(text => /7,?123|0331234|712\.34|71\.23/.test(text))
    .map(text => text.slice(0, text.indexOf(':')))
    .join()
}

test('whoever may not see pay finds none anywhere', async () => {
  expect(await seen('HR')).toBe('')
  // The same way of looking finds it where it is.
  expect(await seen('Payroll Manager')).toMatch(/sheet,.*Employees_/)
})

test('what HR saves of an employee leaves his pay as it was', async () => {
  begin()
  signInAs('HR')
  const before = byId(CO().employees, 'ali')
  await run('empModal', 'ali')
  await run('empSet', 'phone', '050')
  await run('saveEmp')
  expect(byId(CO().employees, 'ali')).toEqual({ ...before, phone: '050' })
})

test('the window tells from when a salary counts, and a month that is chosen alone moves its last change', async () => {
  begin()
  chooseMeta({ login: false })
  const [next, later] = [stepMonth(month, 1), stepMonth(month, 2)]
  const save = async (key: string, value: string) => {
    await run('empModal', 'ali')
    await run('empSet', key, value)
    render()
    const told = texts('.modal .note')[0]
    await run('saveEmp')
    return [told, said()]
  }
  for (const [key, value, from] of [
    ['basic', '8000', next],
    ['_from', later, later],
  ] as const)
    expect(await save(key, value)).toEqual([
      expect.stringContaining(`Counts from ${monthText(from)}`),
      `Saved Ali Aslam – the salary counts from ${monthText(from)}`,
    ])
  const { salHist } = byId(CO().employees, 'ali') ?? {}
  expect(salHist?.map(({ from, basic }) => [from, basic]).slice(-2)).toEqual([
    [month, 7123.46],
    [later, 8000],
  ])
})

test('whoever is said to have left has today as his last day, until another is chosen', async () => {
  begin()
  chooseMeta({ login: false })
  await run('empModal', 'ali')
  const lastDay = async (status: string) => {
    await run('empSet', 'status', status)
    render()
    return document.querySelector<HTMLInputElement>('#emp-leaveDate')?.value
  }
  expect([await lastDay('left'), await lastDay('active')]).toEqual([fdate(CO(), today()), ''])
})

test('what the law makes different for somebody follows the company’s country', async () => {
  begin()
  signInAs('Payroll Manager')
  const stored = () => byId(CO().employees, 'ali')
  choose(CO(), { country: 'GB' })
  await run('statModal', 'ali')
  render()
  expect(texts('.modal .tick')).toEqual([
    ...['No statutory contributions for this employee', 'National Insurance'],
    'No salary tax (exempt / handled elsewhere)',
  ])
  await run('statSet', 'taxCode', 'k 475')
  await run('statSave', 'ali')
  expect(said()).toBe('Tax code not supported here: K475 (use 1257L, BR, D0, D1, 0T or NT)')
  await run('statSet', 'taxCode', ' br')
  await run('statSet', 'insured', false)
  await run('statSave', 'ali')
  expect(stored()).toMatchObject({ taxCode: 'BR', niOff: true })
  expect(stored()).not.toHaveProperty('pf')
})

test('who got a part of his salary is offered the rest', async () => {
  begin()
  signInAs('Payroll Manager')
  await run('prPayModal', month, 'ali')
  render()
  expect(document.querySelector<HTMLInputElement>('#pay-ali-now')?.value).toBe('123.46')
})
