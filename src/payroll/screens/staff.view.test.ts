/*
 * Runs the staff and payroll screens through their named actions and checks what the page, the
 * store and the last message say afterwards. Tests begin with begin(), which opens a new store
 * around one employee, Ali, whose month is approved and partly paid. They then sign in with a
 * role, or switch login off, and that decides what the actions allow. An action is followed by
 * render() wherever the test reads the page next. The amounts expected further down follow from
 * the figures stored in begin().
 */
import { beforeAll, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { TABLES } from '../../core/kinds/collections'
import { recordsOf } from '../../core/kinds/references'
import { readSheets } from '../../core/output/sheets'
import { byId, choose, put } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { saveFile } from '../../core/ui/output/save'
import { listen, render } from '../../core/ui/page'
import { CO, S, SET } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { fdate, monthText, stepMonth, today } from '../../core/values/dates'
import { install } from '../../modules'
import { buildReport, reportMenu } from '../../reports/reports'
import { tsPer, tsStatus } from '../attendance/months'
import { newEmployee, storeEmployee } from '../employees'
import type { PayHead } from '../pay/components'
import { storeEntry } from '../pay/entries'
import { approveRun, ensureRun, payRun } from '../pay/runs'
import { STAFF_TABS } from './staff.view'

// Tabs, menu entries and dialog buttons are pushed onto shared lists when modules install, so this
// has to come before any test and run only once; a second run would list them twice.
install()
beforeAll(listen)

/**
 * Shared by the whole file: exports land here instead of on disk, until seen() takes them out.
 */
const files: [name: string, content: Blob][] = []
// push() gives the new length, at least 1, so the caller is told that saving worked.
saveFile.wrap(() => async (name, data) => Boolean(files.push([name, new Blob([data])])))

const month = today().slice(0, 7)

/** A company that pays Ali 7,123.45, and has a user with each role. */
function begin() {
  // The two basics and the bonus differ by a cent, so an expected amount shows which one it came
  // from. The salary is 7,123.45 first and 7,123.46 from this month on. With 7,000 paid, 123.46 of
  // the salary stays open, and 7,246.93 together with the bonus of 7,123.47.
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
  const roles = ['HR', 'Payroll Manager', 'Viewer', 'Timekeeper']
  // Login comes on only after the company is filled, so no role limits the set-up. Each user's id
  // is the name of the role, which is why signInAs('HR') works.
  chooseMeta({ login: true, users: roles.map(role => ({ ...newUser(role), id: role, name: role })) })
  closeAllModals()
}

/** Where a user sees something of Ali's pay: on screens, in dialogs, reports and files. */
async function seen(user: string): Promise<string> {
  // Starting anew keeps what one user did out of what the next one sees.
  begin()
  signInAs(user)
  const found: string[] = []
  // Text typed into inputs isn't part of textContent, so their values are gathered separately.
  // Dialogs are closed only after reading; left open, one would be counted under the next place
  // too.
  const look = (place: string) => {
    render()
    const typed = [...document.querySelectorAll('input')].map(({ value }) => value)
    found.push(`${place}: ${document.body.textContent} ${typed.join(' ')}`)
    closeAllModals()
  }
  // STAFF_TABS is taken unfiltered, so tabs that the user's role doesn't show are tried as well.
  for (const { key } of STAFF_TABS) {
    await run('goToStaff', key)
    look(key)
  }
  // Setting the view directly passes by the menu, so a screen is drawn even if no menu entry leads
  // there for this user.
  for (const view of ['dash', 'payroll', 'hr', 'set']) {
    S.view = view
    look(view)
  }
  for (const dialog of ['empCard', 'empModal', 'uniformGive', 'statModal']) {
    await run(dialog, 'ali')
    look(dialog)
  }
  // Tries to view and edit every record of every table, since pay could also show in a record that
  // merely refers to Ali.
  for (const name of TABLES)
    for (const { id } of recordsOf(CO(), name))
      for (const action of ['rxView', 'rxEdit', 'editRec']) {
        await run(action, name, id)
        look(`${action} ${name}`)
      }
  for (const { reports } of reportMenu(CO()))
    for (const { key } of reports) found.push(`${key}: ${JSON.stringify(buildReport(CO(), key, { emp: 'ali' }))}`)
  // These actions hand their workbooks to the wrapped saveFile, so they must run before the files
  // are read below.
  for (const list of ['employees', 'leave', 'profiles']) await run('listExcel', list)
  await run('shTemplate')
  // splice(0) empties the shared list while reading it, so the next user starts without files of
  // this one.
  for (const [name, content] of files.splice(0)) found.push(`${name}: ${JSON.stringify(await readSheets(content))}`)
  // Keeps the places whose text holds a pay figure, with or without a thousands comma, or part of
  // the IBAN. Only the name before the first colon is returned: "sheet: … 7,123.46 …" becomes
  // "sheet". No match at all gives an empty string.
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
  // The whole record is compared, not only the pay: fields that HR isn't shown must not be emptied
  // by saving the form.
  const before = byId(CO().employees, 'ali')
  await run('empModal', 'ali')
  await run('empSet', 'phone', '050')
  await run('saveEmp')
  expect(byId(CO().employees, 'ali')).toEqual({ ...before, phone: '050' })
})

test('the window tells from when a salary counts, and a month that is chosen alone moves its last change', async () => {
  begin()
  chooseMeta({ login: false })
  // The current month is already approved, so a new salary can count from the next one at the
  // earliest. With 2026-03 as the month, next is 2026-04 and later is 2026-05.
  const [next, later] = [stepMonth(month, 1), stepMonth(month, 2)]
  // The note has to be read before saving, the message after it; both must name the same month.
  const save = async (key: string, value: string) => {
    await run('empModal', 'ali')
    await run('empSet', key, value)
    render()
    const told = texts('.modal .note')[0]
    await run('saveEmp')
    return [told, said()]
  }
  // The second round builds on the first: 8,000 is saved from next, then only the month is
  // changed.
  for (const [key, value, from] of [
    ['basic', '8000', next],
    ['_from', later, later],
  ] as const)
    expect(await save(key, value)).toEqual([
      expect.stringContaining(`Counts from ${monthText(from)}`),
      `Saved Ali Aslam – the salary counts from ${monthText(from)}`,
    ])
  // The change to 8,000 was moved, not repeated: no entry for next remains between the two.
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
  // Both calls work on the same open draft, one after the other, so going back to active must
  // clear the date that "left" filled in. Nothing is saved.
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
  // Typed once, it means no country.
  put(CO(), 'employees', { ...(stored() as Employee), nat: 'UAE' })
  await run('statModal', 'ali')
  render()
  // The list offers two-letter country codes only, so the stored "UAE" matches none and the empty
  // choice is shown.
  const nation = document.querySelector<HTMLSelectElement>('#stat-nat')
  expect([nation?.value, texts('#stat-nat option[value="AE"]')]).toEqual(['', ['United Arab Emirates (AE)']])
  // Of the ticks, only those for everybody and those that OF_COUNTRY lists for GB are drawn; EPF,
  // ESI and EOBI stay away.
  expect(texts('.modal .tick')).toEqual([
    ...['No statutory contributions for this employee', 'National Insurance'],
    'No salary tax (exempt / handled elsewhere)',
  ])
  // The code is tidied to K475 before it is refused. The dialog keeps its draft after the refusal,
  // so the next steps correct it without opening it again.
  await run('statSet', 'taxCode', 'k 475')
  await run('statSave', 'ali')
  expect(said()).toBe('Tax code not supported here: K475 (use 1257L, BR, D0, D1, 0T or NT)')
  await run('statSet', 'taxCode', ' br')
  await run('statSet', 'insured', false)
  await run('statSave', 'ali')
  // The form asks whether somebody is insured, the record keeps the opposite: insured false
  // becomes niOff true.
  expect(stored()).toMatchObject({ taxCode: 'BR', niOff: true })
  // The draft started with pf ticked, as a missing value counts as yes, but a choice of another
  // country must not reach the record.
  expect(stored()).not.toHaveProperty('pf')
})

test('who got a part of his salary is offered the rest', async () => {
  begin()
  signInAs('Payroll Manager')
  await run('prPayModal', month, 'ali')
  render()
  // 7,123.46 less the 7,000 already paid; the bonus isn't part of this offer.
  expect(document.querySelector<HTMLInputElement>('#pay-ali-now')?.value).toBe('123.46')
})

test('figures that are no numbers are refused with the name of their field', async () => {
  begin()
  chooseMeta({ login: false })
  // A pay head entered per employee adds the field h_food to the employee's dialog, which the
  // first case below needs.
  const food = { k: 'food', n: 'Food', type: 'earn', method: 'emp' } as const
  choose(CO(), { payroll: { ...CO().settings.payroll, heads: [food as PayHead], fineMode: 'ladder' } })
  // Setting a value by script fires no event, so one is sent by hand; it bubbles to reach
  // listeners further up the page.
  const type = (id: string, value: string) => {
    const field = document.getElementById(id) as HTMLInputElement
    field.value = value
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  // The wrong figure is written with two letters O, so it looks like 300 but can't be read as a
  // number.
  for (const [open, args, field, save, fault] of [
    ['empModal', ['ali'], 'emp-h_food', 'saveEmp', '“3OO” is no number: Food (+ every month)'],
    ['shCols', [], 'shRules-ladder', 'shColsSave', '“3OO” is no fine: Absent-days fine table (1, 2, 3 … days)'],
    ['goToStaff', ['hset'], 'hours', 'attSave', '“3OO” is no number: Hours (blank = normal)'],
  ] as const) {
    await run(open, ...args)
    render()
    // Some ids carry a prefix that isn't known here, so a field not found by its full id is sought
    // by its ending, such as "-hours".
    const id = document.getElementById(field)?.id ?? document.querySelector(`[id$="-${field}"]`)?.id
    type(id ?? '', '3OO')
    await run(save)
    expect(said()).toBe(fault)
    closeAllModals()
  }
  // A refused figure must leave no trace: neither the employee nor the settings have changed.
  expect([byId(CO().employees, 'ali')?.h_food, SET().payroll.fineLadder, SET().attCodes]).toEqual([
    undefined,
    undefined,
    [],
  ])
})

test('whoever works on salaries changes what is paid, and to whom, but nobody’s papers', async () => {
  begin()
  signInAs('Payroll Manager')
  await run('empModal', 'ali')
  render()
  const isShut = (field: string) => document.querySelector<HTMLInputElement>(`#emp-${field}`)?.disabled
  // The first four fields are personal details and locked, the last four decide what is paid and
  // where to, and are open.
  expect(['name', 'joinDate', 'status', 'notes', 'basic', 'iban', 'molId', 'payChannel'].map(isShut)).toEqual([
    ...[true, true, true, true],
    ...[false, false, false, false],
  ])
  await run('empSet', 'iban', 'AE1')
  await run('saveEmp')
  expect(byId(CO().employees, 'ali')?.iban).toBe('AE1')
  // The rule also holds without the form: storing a new name directly throws.
  expect(() => storeEmployee(CO(), byId(CO().employees, 'ali') as never, { name: 'Bo' })).toThrow(/only view HR/)
  await run('wpsSet', 'wpsBankCode', '123456789')
  expect(SET().wpsBankCode).toBe('123456789')
  tsStatus(CO(), '2026-01', 'submitted')
  S.tsMonth = '2026-01'
  await run('tsSt', 'approved')
  expect(tsPer(CO(), '2026-01').status).toBe('approved')
  // Whoever only writes attendance doesn't open it again.
  signInAs('Timekeeper')
  expect(() => tsStatus(CO(), '2026-01', 'draft', 'Mistake')).toThrow(/Only an Admin/)
})

test('viewers see what salaries are added up from, and can’t change it', async () => {
  begin()
  signInAs('Viewer')
  await run('msFormula')
  render()
  const choices = [...document.querySelectorAll<HTMLSelectElement>('.modal select')]
  // every() is true for an empty list, so the count makes sure that there were choices to check.
  expect([choices.length > 3, choices.every(({ disabled }) => disabled)]).toEqual([true, true])
  expect(texts('.modal footer button:not([hidden])')).toEqual(['Close'])
})

test('each thing that a bank would refuse leads to its field, and is gone once it is mended', async () => {
  begin()
  signInAs('Payroll Manager')
  await run('shBank', 'sif')
  render()
  // A function, because the list is drawn anew and has to be read again after the repair.
  const issues = () => texts('.modal li')
  expect(issues()).toHaveLength(4)
  const button = [...document.querySelectorAll<HTMLElement>('.modal li button')].find(({ textContent }) =>
    textContent?.includes('MOHRE person'),
  )
  // The click alone must open the employee's dialog at the faulty field; no action is called for
  // that here.
  button?.click()
  await run('empSet', 'molId', '12345678901234')
  expect(document.activeElement?.id).toBe('emp-molId')
  await run('saveEmp')
  render()
  expect(issues()).toHaveLength(3)
})

test('the ledger begins with what everybody is owed', async () => {
  begin()
  signInAs('Payroll Manager')
  await run('goToStaff', 'led')
  render()
  // 7,123.46 salary plus 7,123.47 bonus less 7,000 paid.
  expect(texts('#dues tbody tr')).toEqual([expect.stringMatching(/Ali Aslam.*7,246\.93/)])
  await run('empSel', 'ali')
  render()
  expect(texts('#empledger .listline b')).toContain('AED 7,246.93')
})
