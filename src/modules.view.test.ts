import { beforeAll, expect, test, vi } from 'vitest'
import { refusal, signedOut, signInAs } from './core/access/access'
import { PERM_MODULES, RIGHT_KEYS } from './core/access/roles'
import { newUser } from './core/access/users'
import { TABLES } from './core/kinds/collections'
import { binRecord } from './core/kinds/recordbin'
import { recordName, recordsOf } from './core/kinds/references'
import { put } from './core/records'
import { freshState } from './core/sample/sample'
import { chooseMeta, openStore } from './core/store'
import { A } from './core/ui/actions'
import { closeAllModals, openDialogs } from './core/ui/dialogs'
import { listen, render, trigger } from './core/ui/page'
import { CO, forgetScreen, S } from './core/ui/state'
import { install } from './modules'
import { NAV, VIEWS } from './shell/menu.view'

beforeAll(() => {
  // One row stands for all others.
  Object.assign(window, { innerHeight: 300 })
  install()
  listen()
})

/** A company in which every screen has something to show, with its Admin signed in. */
function begin(view: string) {
  closeAllModals()
  openStore(freshState())
  chooseMeta({
    login: true,
    users: ['Admin', 'Sales', 'Viewer'].map((role, i) => ({ ...newUser(role), id: `u${i}`, name: role })),
  })
  signInAs('u0')
  put(CO(), 'customers', { id: 'nobody', name: 'Nobody' })
  binRecord(CO(), 'customers', 'nobody')
  forgetScreen([])
  S.view = view
  render()
}

const EVENTS = ['click', 'dblclick', 'change', 'input', 'enter', 'contextmenu', 'end']
const handlers = (event: string) => [...document.querySelectorAll(`[data-on${event}]`)]
const callOf = (element: Element, event: string) => element.getAttribute(`data-on${event}`) ?? ''
const actionOf = (call: string): string => JSON.parse(call)[0]

function expectWhole(path: string) {
  for (const event of EVENTS)
    for (const element of handlers(event)) {
      const key = actionOf(callOf(element, event))
      expect(A, `${path}: on ${event}`).toHaveProperty(key)
    }
}

/** Fills in what is empty, so that the dialog in front can be saved. */
function fillIn() {
  const fields = [...document.querySelectorAll('dialog')].at(-1)?.querySelectorAll('[data-oninput]:not([role])') ?? []
  for (const field of fields as NodeListOf<HTMLInputElement>)
    if (/^[0.]*$/.test(field.value)) {
      field.value = '7'
      trigger('input', field)
    }
}

/** All that the company holds, apart from the notes of who did what. */
const books = () => Object.values({ ...CO(), audit: undefined })

// The longest way of all, and longer with each screen.
test('every screen and dialog can be drawn, and its buttons do what they say', { timeout: 180_000 }, async () => {
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {})
  // These need a real page.
  const pressed = new Set(['loadAgain', 'listPrint', 'docPrint', 'docPDF', 'docHTML', 'addrLabel', 'stampReminder'])
  /** Presses the buttons on the way to a dialog, the last one as somebody else. Answers whether that changed the books. */
  async function goTo(view: string, path: string[], user = 'u0') {
    begin(view)
    let before = books()
    for (const [at, call] of path.entries()) {
      const isLast = at === path.length - 1
      if (isLast) fillIn()
      const button = handlers('click').find(element => callOf(element, 'click') === call)
      before = books()
      if (isLast) signInAs(user)
      if (button) trigger('click', button)
      await new Promise(later => setTimeout(later))
    }
    return books().some((list, at) => list !== before[at])
  }
  const paths = Object.keys(VIEWS).map((view): [string, ...string[]] => [view])
  // Grows on the way: the shortest way to each button comes first.
  for (const [view, ...path] of paths) {
    const isChanged = await goTo(view, path)
    const name = [view, ...path].join(' > ')
    expectWhole(name)
    expect(failed.mock.calls, name).toEqual([])
    const calls = handlers('click').map(element => callOf(element, 'click'))
    if (isChanged) expect(await goTo(view, path, 'u2'), `${name}, by somebody who may only look`).toBe(false)
    for (const call of calls) {
      if (pressed.has(actionOf(call))) continue
      pressed.add(actionOf(call))
      paths.push([view, ...path, call])
    }
  }
  expect([...pressed]).toEqual(expect.arrayContaining(['saveRec', 'rxRestore', 'openBin', 'saveUser', 'myPw']))
})

test('whoever may see nothing reaches nothing, whatever he calls', { timeout: 60_000 }, async () => {
  const taken: string[] = []
  vi.stubGlobal('desktop', { saveFile: async (name: string) => taken.push(name) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const rights = Object.fromEntries(RIGHT_KEYS.map(key => [key, 1 as const]))
  const enter = () => {
    begin('set')
    const clerk = { ...newUser('Custom role'), id: 'u0', perms: { set: 'view' as const }, rights }
    chooseMeta({ users: [clerk, { ...newUser('Admin'), id: 'u1' }] })
  }
  enter()
  const records = () => TABLES.filter(name => name !== 'audit').flatMap(name => recordsOf(CO(), name))
  const names = records()
    .map(recordName)
    .filter(({ length }) => length > 5)
  const firsts = TABLES.flatMap(name =>
    recordsOf(CO(), name)
      .slice(0, 1)
      .flatMap(({ id }) => [[id], [name, id]]),
  )
  const calls = [...['', 'c', 's', 'TI', 'PB', 'sales', 'purch', 'open', 'stock'].map(text => [text]), ...firsts]
  const found: string[] = []
  for (const [key, run] of Object.entries(A))
    for (const call of typeof run.access === 'function' ? calls : calls.slice(0, 3)) {
      const before = records()
      const done = (async () => run(...(call as never[])))().catch(() => {})
      const settled = () => Promise.race([done, new Promise(later => setTimeout(later, 5))])
      await settled()
      render()
      const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
      const text = `${document.body.textContent} ${fields}`
      const seen = names.find(name => text.includes(name))
      if (seen) found.push(`${key} ${call} shows ${seen}`)
      // Whatever is asked, he agrees.
      for (const _ of openDialogs()) A.closeModal?.(...([true] as never[]))
      await settled()
      const isSame = before.length === records().length && records().every((record, at) => record === before[at])
      if (!isSame) found.push(`${key} ${call} changes something`)
      if (!isSame || signedOut() || S.view !== 'set') enter()
    }
  expect([...found, ...taken.filter(name => !name.endsWith('-sample.xlsx'))]).toEqual([])
  vi.unstubAllGlobals()
})

test('whoever may not see or change something is told the names of real modules', () => {
  const known = [...PERM_MODULES.map(({ key }) => key), ...['payroll', 'ts', 'crm']]
  const asked = Object.values(A).flatMap(({ access }) =>
    typeof access === 'function' ? [] : [access.edit ?? [], access.view ?? []].flat(),
  )
  expect([...asked, ...NAV.map(({ k, perm }) => perm ?? k)].filter(key => !known.includes(key))).toEqual([])
})

test.each([
  ['Sales', 'saveCust, saveItem, exportList customers', 'saveSupp, delCust, savePay, saveExp, importModal items'],
  ['Store', 'saveSupp, saveItem, saveAdj, saveWhTrf', 'saveCust, delAdj, saveSp, editRec transfers'],
  ['Finance Manager', 'doAlloc, savePay, delPay, saveExp, saveTrf, editRec payments', 'saveSupp, saveAdj, delItem'],
  ['Sales Manager', 'saveSp, importModal customers', 'delSp, importModal suppliers, doApplyCN'],
  ['Cashier', 'exportList items', 'saveCust, exportList suppliers, doAlloc, viewReceipt'],
])('%s: %s, but not %s', (role, allowed, others) => {
  begin('cust')
  chooseMeta({ users: [{ ...newUser(role), id: 'u0', name: role }] })
  const refused = `${allowed}, ${others}`.split(', ').filter(call => {
    const [key = '', ...args] = call.split(' ')
    const access = A[key]?.access ?? {}
    return refusal(typeof access === 'function' ? access(...(args as never[])) : access)
  })
  expect(refused.join(', ')).toBe(others)
})
