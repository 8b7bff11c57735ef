/*
 * Checks that an HR officer meets no pay on screens, in reports and files, or through actions.
 * Before the tests, one company gets odd salaries, and its pay amounts become the pattern in pay.
 * Pages, files and papers all go through read, which notes a match in found under the label in
 * where. The function enter opens the kept company and signs in whoever user names, so user has to
 * be set first; reset calls it again when data was changed or the user signed out.
 */
import { unzipSync } from 'fflate'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { balances } from '../books/balances'
import { SALARIES } from '../books/ledgers'
import { signedOut, signInAs } from '../core/access/access'
import { newUser, type User } from '../core/access/users'
import type { Company } from '../core/company'
import { put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { A } from '../core/ui/actions'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { render, trigger } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run } from '../core/ui/testing'
import { stepMonth, today } from '../core/values/dates'
import { storeEmployee } from '../payroll/employees'
import { storeEntry } from '../payroll/pay/entries'
import { approveAttendance, approveRun, ensureRun, payRun, runOf, typeFigure } from '../payroll/pay/runs'
import { applyImport } from '../people/imports/applying'
import { reportMenu } from '../reports/reports'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { begin, callOf, ways } from './walk.view'

const MONTH = stepMonth(today().slice(0, 7), -1)

/** Salaries with odd coins, so that no other amount looks like them, advances, an import, and a month that is half paid. */
function payAll(company: Company) {
  for (const [at, { id, ...employee }] of company.employees.entries()) {
    // The first three employees get 3000.37, 4117.50 and 5234.63.
    const salary = { payType: 'monthly', basic: 3000.37 + 1117.13 * at, housing: 0, transport: 0 } as const
    put(company, 'employees', { ...employee, id, ...salary, joinDate: '2020-01-01' })
    const advance = { date: `${MONTH}-17`, amount: 111.11 + at, accountId: 'acCash', note: '' }
    storeEntry(company, id, 'advance', advance)
  }
  const [first] = company.employees
  if (!first) return
  // The raise starts a month after MONTH, so the history holds a salary besides the current one.
  storeEmployee(company, first, { basic: 8765.43 }, { month: stepMonth(MONTH, 1), note: '' })
  ensureRun(company, MONTH)
  typeFigure(company, MONTH, first.id, 'bonus', 432.19)
  const figures = [{ empId: first.id, month: MONTH, key: 'ded', value: 21.83 }]
  const row = { id: '2', row: 2, given: {}, errs: [], warns: [], act: 'change' as const, changes: { figures } }
  applyImport(company, 'var', { name: 'items.xlsx', tpl: '' }, [row])
  approveAttendance(company, MONTH)
  approveRun(company, MONTH)
  // Half of each net amount is paid, so that the other half is still owed and stands in the
  // balances.
  payRun(company, MONTH, new Map(runOf(company, MONTH)?.rows.map(({ empId, net = 0 }) => [empId, net / 2])), {})
  // The next month has a run too, which is neither approved nor paid.
  ensureRun(company, stepMonth(MONTH, 1))
}

/** All amounts of anybody's pay, and their sums, but for those that could as well be prices. */
function payOf(company: Company): RegExp {
  const found = new Set<number>()
  // Goes down through lists and objects and ignores the sign, since the same amount may stand as
  // debit or credit.
  const gather = (value: unknown) => {
    if (typeof value === 'number') found.add(Math.abs(value))
    else if (value && typeof value === 'object') Object.values(value).forEach(gather)
  }
  const { employees, payruns, empTx } = company
  gather([employees.map(({ basic, salHist }) => [basic, salHist]), payruns, empTx.map(({ amount }) => amount)])
  for (const [id, balance] of balances(company)) if (id.startsWith('E:') || id === SALARIES) gather(balance)
  for (const { rows } of payruns)
    for (const key of ['net', 'gross', 'earned'] as const) gather(rows.reduce((sum, row) => sum + Number(row[key]), 0))
  // An amount needs two digits before the point and a last digit other than 0: 3000.37 is looked
  // for, 4117.50 and 5.25 are not.
  const texts = [...found].map(amount => amount.toFixed(2)).filter(text => /\d\d\.\d[1-9]$/.test(text))
  // The borders keep 3000.37 from being found inside 13000.37 or 3000.371.
  return new RegExp(`(?<![\\d.])(${texts.join('|').replaceAll('.', '\\.')})(?!\\d)`)
}

/** What a file says. Workbooks are archives. */
const textOf = (file: Uint8Array): string =>
  file[0] === 0x50 && file[1] === 0x4b
    ? Object.values(unzipSync(file)).map(textOf).join('\n')
    : new TextDecoder().decode(file)

const found = new Set<string>()
const files = new Set<string>()
let company: Company
let pay: RegExp
let [user, where] = ['', '']

function enter() {
  // A copy is opened, so that company still holds the original lists for reset to compare with.
  openStore(storeWith({ ...company }))
  // The role serves as the id, so signInAs can be given the name of a role.
  const [admin, clerk, officer] = ['Admin', 'Payroll', 'HR officer'].map(role => ({ ...newUser(role), id: role }))
  // The log of all that was done isn't for him to read pay in either.
  const perms = { ...officer?.perms, set: 'view' as const }
  chooseMeta({ login: true, users: [admin, clerk, { ...officer, perms }] as User[] })
  signInAs(user)
}

beforeAll(() => {
  begin('hr')
  payAll(CO())
  // The pattern is built from the books, so it has to come after payAll.
  pay = payOf(CO())
  company = { ...CO() }
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const saveFile = async (name: string, file: Uint8Array) => take(name, textOf(file))
  // Whatever else Settings ask the host, it doesn't answer.
  const host = { get: (_: unknown, name: string) => (name === 'saveFile' ? saveFile : () => new Promise(() => {})) }
  vi.stubGlobal('desktop', new Proxy({}, host))
  for (const way of ways) way.mockImplementation(async (...given) => take('paper', JSON.stringify(given)))
})
beforeEach(() => {
  found.clear()
  files.clear()
  user = 'HR officer'
  enter()
})

function read(text: string) {
  // Screens may group thousands, so 3,000.37 is read as 3000.37. One figure is enough for a
  // finding.
  const [figure] = pay.exec(text.replaceAll(',', '')) ?? []
  if (figure) found.add(`${where} tells ${figure}`)
}

function take(name: string, text: string) {
  // The names are kept so that a test can tell whether files came out at all.
  files.add(name)
  read(text)
  return name
}

/** Reads the page once it has settled, with what only shows under the pointer. */
async function see() {
  await new Promise(later => setTimeout(later, 3))
  render()
  // What is typed into a field doesn't stand in the HTML, so values are read separately.
  const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
  read(`${document.body.innerHTML} ${fields.join(' ')}`)
}

/** Opens a screen as if nothing had happened before. */
function reset(view: string) {
  closeAllModals()
  forgetScreen([])
  // A list that is no longer the same object was changed. The log is left out, so entries in it
  // alone don't cause a new start.
  const isSame = Object.entries(company).every(([name, list]) => name === 'audit' || CO()[name as 'docs'] === list)
  if (signedOut() || !isSame) enter()
  S.view = view
  render()
}

const buttons = () => [...document.querySelectorAll('[data-onclick]')]

/** Tabs and files are each looked at, and of all else one of its kind. */
function marked(call: string) {
  const [key] = JSON.parse(call)
  // The call ["hrTab","claim"] is kept whole, while ["edit","7"] would become "edit" and stand for
  // all other records too.
  return /tab$|mode$|^showList$|print|export|pdf|xls|excel|template/i.test(key) ? call : key
}

/** Goes through a screen and whatever its buttons lead to. */
async function walk(view: string, pressed: Set<string>) {
  const paths: string[][] = [[]]
  // The list grows while it is gone through, so short paths come before the longer ones that they
  // lead to.
  for (const path of paths) {
    reset(view)
    where = [view, ...path].join(' > ')
    await see()
    for (const call of path) {
      // Buttons are looked up by their call at each step, because the page is rendered anew and
      // old elements may be gone.
      const button = buttons().find(element => callOf(element) === call)
      if (button) trigger('click', button)
      await see()
    }
    // A path that ends on another screen of the menu stops here, as that screen has a walk of its
    // own.
    if (S.view !== view && NAV.some(({ k }) => k === S.view)) continue
    for (const call of buttons().map(button => callOf(button))) {
      // The set is shared by all screens, so a kind of button that was pressed on one isn't tried
      // again on the next.
      if (pressed.has(marked(call))) continue
      pressed.add(marked(call))
      paths.push([...path, call])
    }
  }
}

test('whoever looks after people alone sees on no screen what they earn', async () => {
  const pressed = new Set<string>()
  for (const view of Object.keys(VIEWS)) await walk(view, pressed)
  expect([...found]).toEqual([])
  expect([...pressed].join()).toContain('["hrTab","claim"]')

  // It would be found.
  user = 'Payroll'
  enter()
  // The screen itself is read before any button, so this walk can find pay even though known kinds
  // are skipped.
  await walk('payroll', new Set(pressed))
  expect(found).not.toEqual(new Set())
})

test('nor in any report, on the screen, on paper or in a file', async () => {
  reset('rep')
  const keys = reportMenu(CO()).flatMap(({ reports }) => reports.map(({ key }) => key))
  for (const key of keys) {
    run('repTab', key)
    run('repRange', 'all')
    // The empty way reads the report on the screen, the others its file and its paper.
    for (const way of ['', 'repXLS', 'repPrint']) {
      where = `${key} ${way}`
      if (way) await run(way)
      await see()
    }
  }
  expect([...found]).toEqual([])
  // At least as many different files as reports must have come out, or the empty result above
  // would prove little.
  expect(files.size).toBeGreaterThan(keys.length - 1)
})

test('nor by any action, whatever it is called with', async () => {
  const [id, run] = [company.employees, company.payruns].map(([record]) => record?.id)
  reset('hr')
  for (const [key, action] of Object.entries(A))
    for (const call of [[MONTH], [id], [run], ['employees', id]]) {
      where = `${key} ${call}`
      // The state is kept as text, because an action may change S in place and a reference would
      // not show it.
      const screen = JSON.stringify(S)
      try {
        Promise.resolve(action(...(call as never[]))).catch(() => {})
      } catch {
        // Most calls end here, and there is nothing new to see.
      }
      if (!openDialogs().length && screen === JSON.stringify(S)) continue
      await see()
      reset('hr')
    }
  expect([...found]).toEqual([])
})
