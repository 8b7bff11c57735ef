/*
 * Plays the rights of several roles against a running server: what the program's own functions
 * change must be taken, forged changes must be refused, and what a role downloads must show the
 * same screens and sums as the whole company. beforeAll fills one company, sends it as Admin and
 * saves for each other role what rightsOf answers. All tests share that server, the tokens and the
 * map of versions, which put keeps up to date. They depend on their order: Sales approves the
 * expense that the Finance Manager asked for just before.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { approve } from '../../approvals/requests'
import { addRule, blankRule } from '../../approvals/rules'
import { setCleared } from '../../books/accounting/clearing'
import { balances } from '../../books/balances'
import { refusal, signInAs } from '../../core/access/access'
import { ROLES as BUILT_IN } from '../../core/access/roles'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { type Name, TABLES, writing } from '../../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../../core/kinds/references'
import { byId } from '../../core/records/records'
import type { Settings } from '../../core/settings/settings'
import { stockSummary } from '../../core/stock/costing'
import { chooseMeta, openStore, ST, type Store, storeWith } from '../../core/store'
import { T } from '../../core/trade/doctypes'
import type { Party } from '../../core/trade/parties'
import { render } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { stepMonth, today } from '../../core/values/dates'
import { r2 } from '../../core/values/values'
import { gcSell } from '../../counter/giftcards'
import { moduleOf } from '../../documents/access.view'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { storeDocument } from '../../documents/storing'
import { newExpense, storeExpense } from '../../finance/expenses/expenses'
import { writeDays } from '../../payroll/attendance/days'
import { storeEmployee } from '../../payroll/employees'
import { approveAttendance, approveRun, ensureRun, payRun, runOf } from '../../payroll/pay/runs'
import { mayOpen, VIEWS } from '../../shell/menu/menu.view'
import { begin } from '../../walk/walk.view'
import { startServer } from '../server/testing'
import { mayWrite, rightsOf } from './rights'

/**
 * Each name is role, id and name of a user at once, so one text finds the user, his token and his
 * rights. Admin isn't among them, because ql_setup creates him and the loops over this list are
 * about limited users.
 */
const ROLES = ['Cashier', 'Sales', 'Store', 'Timekeeper', 'HR officer', 'Payroll Manager', 'Finance Manager', 'Viewer']
const MONTH = stepMonth(today().slice(0, 7), -1)
const p_pw = 'a good password'

let server: Awaited<ReturnType<typeof startServer>>
/**
 * Kept once the users are in it. Later tests take its meta, since chooseMeta and openStore put
 * other users or another company in place meanwhile.
 */
let store: Store
let id: string
const tokens = new Map<string, string>()
/** The version of each record that the computer knows. */
const versions = new Map<string, number>()

/**
 * One change as ql_put takes it. `c` names company and list, such as "co:co1:docs"; `v` is the new
 * value, or `del` stands in its place. `base` is the version that the change follows. Rows with
 * the same `step` are taken together or not at all.
 */
interface Row {
  c: string
  id: string
  v?: unknown
  del?: true
  base?: number
  step?: string
}

/** All that a company holds by the names it has on the server, apart from the log. */
function rowsOf(company: Company): Map<string, Row> {
  // The key is only for comparing two states of the company. The value is the record itself and no
  // copy, which the comparison in work relies on.
  const named = (list: string, id: string, v: unknown): [string, Row] => [
    `${list} ${id}`,
    { c: `co:${ST.meta.current}:${list}`, id, v },
  ]
  // Without the log, work neither sends its lines nor names it among the changed lists. The one
  // test that needs a line of the log sends it itself.
  const lists = TABLES.filter(name => name !== 'audit')
  return new Map([
    ...lists.flatMap(name => recordsOf(company, name).map(record => named(name, record.id, record))),
    ...Object.entries(company.settings).map(([key, value]) => named('settings', key, value)),
  ])
}

/**
 * Adds to each row the version known so far, which is undefined for a record that was not sent
 * before. Only accepted rows move the versions on, so a refused change can be tried again on the
 * same base.
 */
async function put(role: string, rows: readonly Row[]) {
  const given = rows.map(row => ({ ...row, base: versions.get(`${row.c} ${row.id}`) }))
  const answer = await server.call('ql_put', { p_token: tokens.get(role), p_rows: given })
  for (const { c, id, ver } of answer.ok) versions.set(`${c} ${id}`, ver)
  return answer
}

const signIn = (role: string) => signInAs(role)

/** Lets somebody work on his computer, and sends what that changed. Answers what the server refused, and which lists changed. */
async function work(role: string, change: (company: Company) => unknown) {
  signIn(role)
  // Taken after the sign-in, so that whatever signing in changes doesn't count as work of this
  // role.
  const before = rowsOf(CO())
  change(CO())
  const now = rowsOf(CO())
  const user = byId(ST.meta.users, role)
  // The keys of both states are needed: a deleted record is only in the first, a new one only in
  // the second.
  const rows = [...new Set([...before.keys(), ...now.keys()])].flatMap((key): Row[] => {
    const [old, row] = [before.get(key), now.get(key)]
    // Compares by identity. A changed record is noticed because a new object takes its place in
    // the list; one altered in place would look unchanged and would not be sent.
    if (old?.v === row?.v) return []
    const { c, id } = (row ?? old) as Row
    // Drafts of salaries follow on a computer of somebody who sees pay.
    if (c.endsWith(':payruns') && !mayWrite(user, c, id, row?.v)) return []
    // Settings go without a step, all else shares one. When a gift card is sold, its card, shift
    // and voucher stand or fall together, while the settings are judged alone.
    return [{ c, id, ...(row ? { v: row.v } : { del: true }), ...(!c.endsWith(':settings') && { step: 'one' }) }]
  })
  // A conflict counts as refused too, so a change on an outdated version can't pass for a success.
  const { denied, conflict } = await put(role, rows)
  const lists = [...new Set(rows.map(({ c }) => c.split(':')[2]))]
  return { refused: [...denied, ...conflict].map(({ c, why }) => `${c}: ${why}`), lists: lists.sort().join(' ') }
}

beforeAll(async () => {
  server = await startServer()
  begin('dash')
  ensureRun(CO(), MONTH)
  approveAttendance(CO(), MONTH)
  approveRun(CO(), MONTH)
  // The run has to be there and approved before it is paid. Everybody gets his net pay, or 0 where
  // the row has none.
  payRun(CO(), MONTH, new Map(runOf(CO(), MONTH)?.rows.map(({ empId, net = 0 }) => [empId, net])), {})
  // From 5000 on, an expense waits for one user with the role Sales. That role has no expenses to
  // write, which is what the test of the approval needs.
  addRule(CO(), {
    ...blankRule(),
    kind: 'exp',
    name: 'Big expenses',
    min: 5000,
    steps: [{ who: ['role:Sales'], mode: 'any' }],
  })
  const users = ['Admin', ...ROLES].map(role => ({ ...newUser(role), id: role, name: role }))
  chooseMeta({ login: true, users })
  id = ST.meta.current
  store = { ...ST, cos: { [id]: { ...CO() } } }
  const firm = { p_company: 'co1', p_secret: 'a long secret of the firm', p_name: 'Firm' }
  const { token } = await server.call('ql_setup', { ...firm, p_uid: 'Admin', p_admin: 'Admin', p_pw })
  tokens.set('Admin', token)
  const rows = [...rowsOf(CO()).values()]
  // Sends pages of 250 rows: 600 would go as 0 to 249, 250 to 499 and 500 to 599. Each page must
  // be taken whole, or a later test would fail for a record that isn't there.
  for (let at = 0; at < rows.length; at += 250)
    expect((await put('Admin', rows.slice(at, at + 250))).denied).toEqual([])
  // Skips the Admin, who stands first and has his token already. The server gets the answer of
  // rightsOf unchanged, so the tests judge the same grants and views that the program works with.
  for (const user of users.slice(1)) {
    const { id: uid, name, role } = user
    await server.call('ql_user_save', { p_token: token, p_user: { uid, name, role, can: rightsOf(user) }, p_pw })
    tokens.set(role, (await server.call('ql_signin', { p_company: 'co1', p_name: name, p_pw })).token)
  }
})
afterAll(() => server.stop())

const sale = (company: Company, type = 'TI') => {
  const party = company[type === 'PB' ? 'suppliers' : 'customers'][0] as Party
  const lines = [{ desc: 'Advice', qty: 1, price: 100 }]
  return storeDocument(company, makeDocument(company, type, { ...partySnap(today(), party), lines }))
}
/**
 * With one line and a quantity of 1, the price is the amount: 7000 lies above the 5000 of the rule
 * and goes into the queue instead of the expenses.
 */
const spend = (company: Company, price: number) =>
  storeExpense(company, { ...newExpense(company), category: 'Rent', lines: [{ desc: 'Rent', qty: 1, price }] }, true)
const first = ({ employees }: Company) => employees[0] as Company['employees'][number]

// The last text lists what the change touched, in alphabetical order as work sorts it. A list more
// or less fails the test, even if the server takes everything.
test.each<[role: string, what: string, change: (company: Company) => unknown, lists: string]>([
  [
    'Timekeeper',
    'marks a day',
    company => writeDays(company, [{ empId: first(company).id, date: today(), day: { s: 'P', h: 8, ot: 1 } }]),
    'timesheets',
  ],
  [
    'Cashier',
    'sells a gift card',
    company => gcSell(company, { amount: 50, accountId: 'acCash', buyer: 'Ali', expires: '', code: '' }),
    'giftCards posShifts settings vouchers',
  ],
  ['Sales', 'writes an invoice', company => sale(company), 'docs settings'],
  ['Store', 'enters a bill', company => sale(company, 'PB'), 'docs settings'],
  [
    'HR officer',
    'changes a phone number',
    company => storeEmployee(company, first(company), { phone: '050 1' } as object),
    'employees',
  ],
  [
    'Payroll Manager',
    'raises a salary',
    company => storeEmployee(company, first(company), { basic: 9000 }, { month: today().slice(0, 7), note: '' }),
    'employees',
  ],
  [
    'Finance Manager',
    'ticks off a salary that the bank has paid',
    company => setCleared(company, 'acBank', [[{ src: { k: 'emp', id: company.empTx[0]?.id ?? '' } }, today()]]),
    'empTx',
  ],
  ['Finance Manager', 'asks for approval of an expense', company => spend(company, 7000), 'apprQueue settings'],
  [
    'Sales',
    'approves it, though he writes no expenses',
    company => approve(company, `q:${company.apprQueue.at(-1)?.id}`),
    'apprQueue expenses payments',
  ],
])('%s: %s, and the server takes it', async (role, _, change, lists) => {
  expect(await work(role, change)).toEqual({ refused: [], lists })
})

/** A change that no screen makes for him. */
const forge = async (
  role: string,
  list: Name | 'settings',
  change: (record: AnyRecord) => object | undefined,
  at = 0,
) => {
  // Settings have no records to pick from, so a bare id is used. For a list, the record at the
  // given place is the model for the forged one.
  const record = list === 'settings' ? { id: 'taxRate' } : (recordsOf(CO(), list)[at] as AnyRecord)
  const value = change(record)
  // An id in the changed value goes first: `id: 'new'` makes a new record, while a spread record
  // keeps its id and overwrites the old one. If change answers undefined, the row deletes.
  const row = { c: `co:${id}:${list}`, id: (value as AnyRecord | undefined)?.id ?? record.id }
  const { denied } = await put(role, [value ? { ...row, v: value } : { ...row, del: true }])
  return denied.map(({ why }: { why: string }) => why).join()
}

// These rows skip mayWrite and go straight to the server. Some are half allowed: the Store may
// write bills, but a grant with `where` must fit before and after, so a sales invoice can't become
// one.
test.each<[role: string, what: string, list: Name | 'settings', change: (record: AnyRecord) => object | undefined]>([
  ['Store', 'writes a sales invoice', 'docs', doc => ({ ...doc, id: 'new', type: 'TI' })],
  ['Store', 'turns a sales invoice into a bill', 'docs', doc => ({ ...doc, type: 'PB' })],
  ['Sales', 'deletes an invoice', 'docs', () => undefined],
  ['Cashier', 'writes into the journal', 'vouchers', () => ({ id: 'new', type: 'JV', lines: [] })],
  ['Cashier', 'changes what a saved invoice says', 'docs', doc => ({ ...doc, lines: [] })],
  ['Cashier', 'changes a price', 'items', item => ({ ...item, price: 1 })],
  ['HR officer', 'hires somebody with a salary', 'employees', employee => ({ ...employee, id: 'new', basic: 5000 })],
  ['Payroll Manager', 'renames somebody', 'employees', employee => ({ ...employee, name: 'Nobody' })],
  ['Finance Manager', 'pays himself an advance', 'empTx', entry => ({ ...entry, id: 'new' })],
  ['Finance Manager', 'changes what was paid', 'empTx', entry => ({ ...entry, amount: 1 })],
  ['Timekeeper', 'changes a month that is paid', 'payruns', run => ({ ...run, status: 'draft' })],
  ['Viewer', 'writes a customer', 'customers', party => ({ ...party, name: 'Mine' })],
  ['Sales', 'changes a setting', 'settings', () => ({ id: 'taxRate' })],
  ['Admin', 'changes the log', 'audit', line => ({ ...line, user: 'Nobody' })],
])('%s: %s, and the server refuses', async (role, _, list, change) => {
  const [line] = CO().audit
  // Everybody may add to the log, so the Viewer stores a line first. What the Admin then sends is
  // a change of a stored line and not a new one.
  if (list === 'audit') await put('Viewer', [{ c: `co:${id}:audit`, id: line?.id ?? '', v: line }])
  expect(await forge(role, list, change)).toMatch(/^(your role may not change this|the log of changes stays)/)
})

// Compares what the program offers with what mayWrite takes, for all built-in roles. Documents are
// asked by type, as their grants depend on it. For the other lists no value is given, so fits
// passes over `where`, and a grant for drafts alone is enough. All gaps are collected, so that a
// failure names them together.
test('in every role, whoever has the buttons of a list may write it', () => {
  const missing: string[] = []
  for (const { name: role } of BUILT_IN) {
    const user = { ...newUser(role), id: 'x', name: role }
    chooseMeta({ users: [...store.meta.users, user] })
    signIn('x')
    for (const name of TABLES)
      if (name !== 'docs' && name !== 'bin' && !refusal(writing(name)) && !mayWrite(user, `co:${id}:${name}`, 'new'))
        missing.push(`${role}: ${name}`)
    for (const type of Object.keys(T))
      if (!refusal({ edit: moduleOf(type) }) && !mayWrite(user, `co:${id}:docs`, 'new', { type }))
        missing.push(`${role}: ${type}`)
  }
  expect(missing).toEqual([])
})

/** The company as it arrives on a new computer of somebody. */
async function download(role: string): Promise<Company> {
  // Each list starts empty, because the server sends nothing of those that a role may not read,
  // and the screens still need a list there.
  const lists: Record<string, unknown[]> = Object.fromEntries(TABLES.map(name => [name, []]))
  const settings: Record<string, unknown> = {}
  for (let after = 0, more = true; more; ) {
    const page = await server.call('ql_pull', { p_token: tokens.get(role), p_after: after })
    for (const { c, id, v } of page.rows) {
      // A name such as "meta:companies" has no third part, so no list is found for it and the row
      // is passed over.
      const list = c.split(':')[2]
      if (list === 'settings') settings[id] = v
      else lists[list]?.push(v)
    }
    after = page.after
    more = page.more
  }
  return newCompany({ ...lists, settings: settings as Partial<Settings> })
}

/** What somebody reads on all screens that he has. */
function screens(role: string, company: Company): Record<string, string> {
  // The company is exchanged but the users stay those of the shared store. Signing in comes after
  // it, since openStore replaces what was open.
  openStore({ ...storeWith(company), meta: store.meta, cos: { [id]: company } })
  signIn(role)
  const open = Object.keys(VIEWS).filter(view => mayOpen(view))
  return Object.fromEntries(
    open.map(view => {
      forgetScreen([])
      S.view = view
      render()
      return [view, document.querySelector('#main')?.textContent ?? '']
    }),
  )
}

test.each(['Cashier', 'Sales', 'Timekeeper', 'Finance Manager'])(
  '%s: what he may not know is missing on none of his screens',
  async role => {
    // Kept before the first call of screens, which opens the downloaded company in place of this
    // one. The second call opens the whole company again, and the tests below go on with it.
    const whole = { ...CO() }
    expect(screens(role, await download(role))).toEqual(screens(role, whole))
  },
)

/** All ledgers and what lies in stock, with employees as one. */
function sumsOf(company: Company) {
  const sums = new Map<string, number>()
  for (const [ledger, balance] of balances(company)) {
    // Some roles get only the sums of a salary run, without the employees. The ledgers that begin
    // with "E:" can then differ one by one, but not in total.
    const key = ledger.startsWith('E:') ? 'employees' : ledger
    sums.set(key, r2((sums.get(key) ?? 0) + balance))
  }
  const stock = stockSummary(company).map(({ it, qty, value }) => [it.id, qty, value])
  // A ledger that comes to 0 may be there on one side and missing on the other, so it is left out.
  // Sorting makes the order of the ledgers irrelevant.
  return { sums: [...sums].filter(([, sum]) => sum).sort(), stock }
}

test.each(ROLES)('%s: money and stock come to the same as for everybody', async role => {
  expect(sumsOf(await download(role))).toEqual(sumsOf(CO()))
})

test('salaries and PINs reach nobody who may not see them', async () => {
  const officer = await download('HR officer')
  expect(JSON.stringify([officer.employees, officer.binRec])).not.toMatch(/"(basic|iban|pin|salHist)"/)
  expect((await download('Timekeeper')).projTime.map(({ cost }) => cost)).toEqual([undefined, undefined])
  // The Cashier gets employees without names, one row of sums in place of the rows of the run,
  // entries without the employee they belong to, and no log.
  const { employees, payruns, empTx, audit } = await download('Cashier')
  expect(employees.flatMap(employee => Object.keys(employee))).not.toContain('name')
  expect([payruns.flatMap(({ rows }) => rows.map(({ empId }) => empId)), audit]).toEqual([[''], []])
  expect(empTx.every(entry => !('empId' in entry))).toBe(true)
})
