/*
 * Walks through the installed screens on a drawn page, starting from a fresh sample company, and
 * checks that their buttons work and that rights hold. begin() sets up each start; goTo() replays
 * a list of button calls from there and tells whether the last one changed the books. The walk
 * keeps a growing list of such paths per screen and shares the set `pressed` between screens, and
 * the test after it reads that set, so these tests have to run in order within one run. The others
 * call actions directly as a clerk with hardly any rights, press buttons under several roles, and
 * compare the access rules of actions with fixed lists.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { refusal, STAND_INS, signedOut, signInAs } from './core/access/access'
import { PERM_MODULES, RIGHT_KEYS } from './core/access/roles'
import { newUser } from './core/access/users'
import type { Company } from './core/company'
import { kindOf, TABLES } from './core/kinds/collections'
import { recordName, recordsOf } from './core/kinds/references'
import { freshState } from './core/sample/sample'
import { chooseMeta, openStore } from './core/store'
import { A } from './core/ui/actions'
import { closeAllModals, openDialogs } from './core/ui/dialogs'
import { htmlFile } from './core/ui/output/htmlfile'
import { htmlToPDF } from './core/ui/output/pdf'
import { pagesOf, printHTML } from './core/ui/output/print'
import { listen, render, trigger } from './core/ui/page'
import { CO, forgetScreen, S } from './core/ui/state'
import { said } from './core/ui/testing'
import { install } from './modules'
import { NAV, VIEWS, viewMod } from './shell/menu/menu.view'

// These need a real page.
vi.mock('./core/ui/output/print', { spy: true })
// With `spy` the real functions stay in place until beforeAll gives them fixed results, so that
// nothing is really printed or written during the walk.
vi.mock('./core/ui/output/pdf', { spy: true })
vi.mock('./core/ui/output/htmlfile', { spy: true })

/** What modules add to the sample company, so that their screens have something to show: `fleet.walk.ts` beside `fleet.ts`. */
const added = Object.values(
  import.meta.glob<(company: Company) => unknown>('./**/*.walk.ts', { eager: true, import: 'default' }),
)

// Runs while the module loads, not in beforeAll: test.each below reads VIEWS when the tests are
// collected, before any hook, so whatever is added to it has to be there by then.
install()

beforeAll(() => {
  // One row stands for all others.
  Object.assign(window, { innerHeight: 300 })
  listen()
  vi.mocked(printHTML).mockResolvedValue('browser')
  vi.mocked(pagesOf).mockResolvedValue([])
  vi.mocked(htmlToPDF).mockResolvedValue(undefined)
  vi.mocked(htmlFile).mockResolvedValue(new Blob())
})

/** A company in which every screen has something to show, with its Admin signed in. */
function begin(view: string) {
  closeAllModals()
  // Each start gets a fresh state, so what one path changed can't reach the next.
  openStore(freshState())
  // The ids follow the order of the roles: u0 is Admin, u1 Sales, u2 Viewer. The walk relies on u2
  // being the one who may only look.
  chooseMeta({
    login: true,
    users: ['Admin', 'Sales', 'Viewer'].map((role, i) => ({ ...newUser(role), id: `u${i}`, name: role })),
  })
  signInAs('u0')
  for (const add of added) add(CO())
  forgetScreen([])
  S.view = view
  render()
}

const EVENTS = ['click', 'dblclick', 'change', 'input', 'enter', 'contextmenu', 'end']
/**
 * An element carries its call as JSON in an attribute such as data-onclick, with the key of the
 * action first and its arguments after it: '["saveRec","transfers"]' calls saveRec with
 * 'transfers'.
 */
const handlers = (event: string) => [...document.querySelectorAll(`[data-on${event}]`)]
const callOf = (element: Element, event: string) => element.getAttribute(`data-on${event}`) ?? ''
const actionOf = (call: string): string => JSON.parse(call)[0]

/**
 * Checks every element drawn for these events, also those that the walk doesn't press, so that a
 * call to an unregistered action shows up with the path that led to it.
 */
function expectWhole(path: string) {
  for (const event of EVENTS)
    for (const element of handlers(event)) {
      const key = actionOf(callOf(element, event))
      expect(A, `${path}: on ${event}`).toHaveProperty(key)
    }
}

/** Fills in what is empty, so that the dialog in front can be saved. */
function fillIn() {
  // The last dialog in the document is taken as the one in front. Without any dialog there is
  // nothing to fill in.
  const fields = [...document.querySelectorAll('dialog')].at(-1)?.querySelectorAll('[data-oninput]:not([role])') ?? []
  for (const field of fields as NodeListOf<HTMLInputElement>)
    if (/^[0.]*$/.test(field.value)) {
      // The pattern lets through '', '0' and '0.00', but not '10', so values that are already
      // there stay. Setting a value by script fires no event, hence the trigger, without which the
      // form would not hear of the 7.
      field.value = '7'
      trigger('input', field)
    }
}

/** All that the company holds, apart from the notes of who did what. */
const books = () => Object.values({ ...CO(), audit: undefined })

/** What the walk has met. Each action is pressed once for each kind of records, wherever it comes first. */
const pressed = new Set<string>()
/**
 * Gives the name under which a call counts as pressed. With 'transfers' among the TABLES,
 * '["saveRec","transfers"]' becomes 'saveRec transfers'; a call whose first argument is no table,
 * or whose key begins with 'list', is known by its key alone.
 */
const marked = (call: string) => {
  const [key, of] = JSON.parse(call)
  // Each tab has buttons of its own.
  if (key === 'setTab' || key === 'showList') return call
  // Lists are searched and sorted alike.
  return TABLES.includes(of) && !key.startsWith('list') ? `${key} ${of}` : key
}

/** Presses the buttons on the way to a dialog, the last one as somebody else. Answers whether that changed the books. */
async function goTo(view: string, path: string[], user = 'u0') {
  begin(view)
  // Needed for the empty path, which presses nothing: the books are then compared with themselves
  // and count as unchanged.
  let before = books()
  for (const [at, call] of path.entries()) {
    const isLast = at === path.length - 1
    if (isLast) fillIn()
    // Looked up while Admin is still signed in, so that the other user presses a button he might
    // not have been shown. If none carries this call, nothing is pressed.
    const button = handlers('click').find(element => callOf(element, 'click') === call)
    // Taken anew before each press and after fillIn(), so that only the last press counts.
    before = books()
    if (isLast) signInAs(user)
    if (button) trigger('click', button)
    // A timer runs after the promises that are ready by then, which lets short asynchronous
    // actions finish before the next step.
    await new Promise(later => setTimeout(later))
  }
  // Compares by identity, so a list counts as changed when another one has taken its place. The
  // audit notes are left out by books(), as merely logging is no change.
  return books().some((list, at) => list !== before[at])
}

test('whoever may see nothing reaches nothing, whatever he calls', async () => {
  const taken: string[] = []
  vi.stubGlobal('desktop', { saveFile: async (name: string) => taken.push(name) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The clerk holds each special right but may only view Settings, so a right by itself must not
  // open the other modules.
  const rights = Object.fromEntries(RIGHT_KEYS.map(key => [key, 1 as const]))
  const enter = () => {
    begin('set')
    const clerk = { ...newUser('Custom role'), id: 'u0', perms: { set: 'view' as const }, rights }
    chooseMeta({ users: [clerk, { ...newUser('Admin'), id: 'u1' }] })
  }
  enter()
  // What belongs to Settings is all that he may look at.
  const others = TABLES.filter(name => kindOf(name).modules !== 'set')
  const records = () => others.flatMap(name => recordsOf(CO(), name))
  // Short names are left out, as they could turn up in ordinary text by chance.
  const names = records()
    .map(recordName)
    .filter(({ length }) => length > 5)
  // The first record of each table gives two calls, one with its id alone and one with the table's
  // name before it, as actions differ in what they take.
  const firsts = TABLES.flatMap(name =>
    recordsOf(CO(), name)
      .slice(0, 1)
      .flatMap(({ id }) => [[id], [name, id]]),
  )
  // The first three texts go to every action. The whole list goes only to those whose access is a
  // function, since there the arguments decide what is allowed.
  const calls = [...['', 'c', 's', 'TI', 'PB', 'sales', 'purch', 'open', 'stock'].map(text => [text]), ...firsts]
  const found: string[] = []
  for (const [key, run] of Object.entries(A))
    for (const call of typeof run.access === 'function' ? calls : calls.slice(0, 3)) {
      const [before, lists] = [records(), books()]
      let done: unknown
      try {
        // An action that fails later has its rejection swallowed here; one that throws at once
        // lands in the catch below.
        done = Promise.resolve(run(...(call as never[]))).catch(() => {})
      } catch {
        // Most calls end here, and there is nothing new to see.
        if (!openDialogs().length && books().every((list, at) => list === lists[at])) continue
      }
      // An action may be waiting for an answer to its own dialog, so waiting for it without a
      // limit could hang. After 5 ms the test goes on, agrees to the dialogs and waits once more.
      const settled = () => Promise.race([done, new Promise(later => setTimeout(later, 5))])
      await settled()
      render()
      // What stands in fields is no part of textContent and has to be gathered separately.
      const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
      const text = `${document.body.textContent} ${fields}`
      const seen = names.find(name => text.includes(name))
      if (seen) found.push(`${key} ${call} shows ${seen}`)
      // Whatever is asked, he agrees.
      for (const _ of openDialogs()) A.closeModal?.(...([true] as never[]))
      await settled()
      const isSame = before.length === records().length && records().every((record, at) => record === before[at])
      if (!isSame) found.push(`${key} ${call} changes something`)
      // Whatever changed records, signed the clerk out or left Settings would distort the
      // following calls, so these begin from a new start.
      if (!isSame || signedOut() || S.view !== 'set') enter()
    }
  // Files may be saved if they are samples or if their names begin with Requests or Incidents. Any
  // other name fails the test.
  expect([...found, ...taken.filter(name => !/-sample\.xlsx$|^(Requests|Incidents)/.test(name))]).toEqual([])
  vi.unstubAllGlobals()
})

test.each(Object.keys(VIEWS))('%s and its dialogs can be drawn, and their buttons do what they say', async view => {
  // Forgets the errors that earlier tests recorded on the same spy.
  const failed = vi.spyOn(console, 'error').mockReset()
  const paths: string[][] = [[]]
  // Grows on the way: the shortest way to each button comes first.
  for (const path of paths) {
    // The first path is empty and stands for the screen itself. Its buttons add paths of one call,
    // theirs add paths of two, and so on.
    const isChanged = await goTo(view, path)
    const name = [view, ...path].join(' > ')
    expectWhole(name)
    expect(failed.mock.calls, name).toEqual([])
    // Another screen of the menu is walked through on its own.
    const isElsewhere = S.view !== view && NAV.some(({ k }) => k === S.view)
    // Gathered as text before the second goTo() below, which starts over and draws another page.
    const calls = isElsewhere ? [] : handlers('click').map(element => callOf(element, 'click'))
    // What changed the books for Admin is replayed with u2 pressing the last button, and the books
    // must then stay as they are.
    if (isChanged) expect(await goTo(view, path, 'u2'), `${name}, by somebody who may only look`).toBe(false)
    for (const call of calls) {
      if (pressed.has(marked(call))) continue
      // Marked when it is queued, not when it is pressed, so that two paths don't both queue it.
      // As the set outlives the test, later screens skip it too.
      pressed.add(marked(call))
      paths.push([...path, call])
    }
  }
})

test('the way led everywhere', () => {
  // Samples of calls that lie deep enough to show that the walk didn't stop early. It fails when
  // run without the walk.
  expect([...pressed]).toEqual(
    expect.arrayContaining(['saveRec transfers', 'rxRestore', 'openBin', 'saveUser', 'myPw']),
  )
})

test.each(['Viewer', 'Store', 'HR officer', 'Timekeeper', 'Cashier', 'Sales'])(
  '%s: no button only refuses',
  async role => {
    const refused: string[] = []
    const done = new Set<string>()
    for (const old of document.querySelectorAll('.toast')) trigger('click', old)
    for (const view of Object.keys(VIEWS)) {
      begin(view)
      // u0 is already signed in, so exchanging the user behind that id changes the role without a
      // new sign-in. The page has to be drawn again for it.
      chooseMeta({ users: [{ ...newUser(role), id: 'u0', name: role }] })
      render()
      // This list is fixed when it is made: buttons that a press brings up are not visited here.
      for (const button of document.querySelectorAll('#main button[data-onclick]:not([hidden])')) {
        const key = actionOf(callOf(button, 'click'))
        if (done.has(key)) continue
        done.add(key)
        trigger('click', button)
        await new Promise(later => setTimeout(later))
        render()
        if (/^(Not allowed|You can only|You do not)/.test(said() ?? '')) refused.push(`${view}: ${key}, ${said()}`)
      }
    }
    expect(refused).toEqual([])
  },
)

test('whoever may not see or change something is told the names of real modules', () => {
  const known = [...PERM_MODULES.map(({ key }) => key), ...Object.keys(STAND_INS), ...['payroll', 'ts', 'crm']]
  const asked = Object.values(A).flatMap(({ access }) =>
    typeof access === 'function' ? [] : [access.edit ?? [], access.view ?? []].flat(),
  )
  expect([...asked, ...NAV.map(({ k, perm }) => perm ?? viewMod(k))].filter(key => !known.includes(key))).toEqual([])
})

// Each row holds a role, calls it may make and calls it may not. A call is the key of an action
// with its arguments after spaces: 'editRec transfers' asks for editRec with 'transfers'.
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
  // filter() keeps the order, so the refused calls must equal the second list exactly. An allowed
  // call that is refused, or a forbidden one that passes, makes the texts differ.
  expect(refused.join(', ')).toBe(others)
})
