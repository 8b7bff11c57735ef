/*
 * Runs the installed application on a test page and checks what the layouts draw, which documents
 * count as waiting, and how the gateway answers keys. The store, the screen state `S`, the window
 * width and the signed-in user are shared by the tests, so `beforeEach` sets them anew. Most tests
 * prepare data, call `arrange` to draw a layout, and read the result with `texts` or `title`;
 * others start actions by name with `run`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { vatFigures } from '../../books/taxreturn'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { put } from '../../core/records/records'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore, ST } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { UIPset } from '../../core/ui/prefs'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { addDays, today } from '../../core/values/dates'
import { docs } from '../../documents/lists/documents.view'
import { makeDocument } from '../../documents/making'
import { install } from '../../modules'
import type { SecurityIncident } from '../../privacy/incidents'
import { LAY } from '../../shell/layout.view'
import { NAV } from '../../shell/menu/menu.view'
import { LAYOUTS, LH } from '../../shell/menu/order'
import { taxOwed } from '../../tax/gst'
import { WAITING, type WaitingKey } from './waiting'

install()
listen()

/**
 * Assigning `innerWidth` fires no event, so the resize is announced by hand to whatever listens
 * for it.
 */
function widen(width: number) {
  Object.assign(window, { innerWidth: width })
  dispatchEvent(new Event('resize'))
}

/**
 * Drawing comes last, since the texts that tests read must come from both the new layout and the
 * new view.
 */
function arrange(layout: string, view = 'dash') {
  UIPset(prefs => Object.assign(prefs, { layout }))
  S.view = view
  render()
}

/**
 * Replaces the whole list of users with one, always under the id 'u'. It draws nothing: a test
 * that changes the role has to call `render` or `arrange` afterwards.
 */
const open = (role: string) => {
  chooseMeta({ login: true, users: [{ ...newUser(role), id: 'u', name: 'Ali Raza' }] })
  signInAs('u')
}

const title = () => texts('h1')[0]

// The store is opened before the Admin is put into it, or he would be lost with the old one. A
// width of 1200 is above the 900 that the launchpad asks for.
beforeEach(() => {
  widen(1200)
  closeAllModals()
  openStore(freshState())
  open('Admin')
  forgetScreen([])
})

test('a layout needs its width, and one that nobody knows is the Tools Box', () => {
  UIPset(prefs => Object.assign(prefs, { layout: 'launchpad' }))
  // 899 and 900 are the two sides of the limit. The preference remains 'launchpad' throughout, so
  // widening the window brings the layout back without a new choice.
  widen(899)
  expect(LAY()).toBe('classic')
  widen(900)
  expect(LAY()).toBe('launchpad')
  UIPset(prefs => Object.assign(prefs, { layout: 'cockpit' }))
  expect(LAY()).toBe('eb')
})

test('every screen stands under a head, but for those that lists of documents lead to', () => {
  const known = LH.flatMap(({ keys }) => keys)
  const others = NAV.filter(({ k, hide }) => !hide && !known.includes(k))
  // Sorted, so that the order of the menu doesn't matter. A new visible screen fails here until it
  // is put under a head or added to these two.
  expect(others.map(({ k }) => k).sort()).toEqual(['bin', 'ebdocs'])
})

test.each(LAYOUTS)('$label: whoever works in it sees his company, the state of saving and the way out', ({ key }) => {
  // Not the dashboard, because several layouts draw a home page with a title of its own there.
  arrange(key, 'sales')
  expect(title()).toBe('Sales')
  // A length of exactly 1 finds a part that is missing as well as one that is drawn twice. The
  // selector is passed as the message, to tell which it was.
  for (const part of ['#wsSel', '#syncTxt', '#userBox']) expect(document.querySelectorAll(part), part).toHaveLength(1)
})

test.each(LAYOUTS)('$label: an Admin hears of what can’t wait, and has a way to his calendar', ({ key }) => {
  const found = addDays(today(), -5)
  put(CO(), 'incidents', { id: 'i', found, personal: true, risk: 'high' } as SecurityIncident)
  // The given list takes the place of the stored one, so the present users are spread into it:
  // without them the signed-in Admin would be gone.
  chooseMeta({ users: [...ST.meta.users, { ...newUser('Viewer'), id: 'new', pending: true, off: true }] })
  arrange(key)
  expect(texts('#privacyNews b')).toEqual(['1 data breach'])
  expect(texts('.alert')).toContain('1 new account waiting for your approval')
  expect(texts('button').join()).toContain('Calendar & to-do')
  // The incident is still stored, so the empty news can only come from the role. The waiting
  // account is not checked again, as `open` has just replaced the users.
  open('HR')
  render()
  expect(texts('#privacyNews')).toEqual([])
})

test('who may not open the dashboard keeps a menu', () => {
  // The id is again 'u', so whoever is signed in now has this role, with no second sign-in.
  chooseMeta({ users: [{ ...newUser('Custom role'), id: 'u', perms: { items: 'view' } }] })
  arrange('gateway')
  expect(texts('#nav .entry span')).toEqual(['Item List', 'Calendar & to-do'])
})

test('a home page makes room for the figures and comes back', async () => {
  arrange('flow', 'sales')
  // Choosing a layout with a home page leads from the sales to the dashboard. At the end 'classic'
  // is chosen from the same screen and leaves it open.
  await run('layoutSet', 'flow')
  expect([title(), S.view]).toEqual(['Home', 'dash'])
  await run('dashClassic', true)
  expect(texts('.band .btn')).toContain('◀ Home workflow')
  await run('dashClassic', false)
  expect(title()).toBe('Home')
  S.view = 'sales'
  await run('layoutSet', 'classic')
  expect(S.view).toBe('sales')
})

/** Adds a document of the sample company's first customer or supplier. */
function add(type: string, id: string, fields: Partial<Doc> = {}) {
  const [item] = CO().items
  const line = { itemId: item?.id, desc: item?.name, qty: 2, price: 100 }
  // `fields` is spread last and so wins over the defaults: a delivery can be given no lines, a
  // bill its own due date.
  put(CO(), 'docs', { ...makeDocument(CO(), type), id, number: id, lines: [line], status: 'sent', ...fields } as Doc)
}

test('a count opens the documents that it counts', async () => {
  // Of each pair, the second has a follower made from it and no longer waits: q2 was invoiced, o2
  // delivered, p2 billed.
  add('QT', 'q1')
  add('QT', 'q2')
  add('TI', 't2', { from: 'q2' })
  add('SO', 'o1')
  add('SO', 'o2')
  // Only a part of it was delivered.
  add('DN', 'd2', { from: 'o2', lines: [] })
  add('PO', 'p1')
  add('PO', 'p2')
  // Does two jobs: it takes p2 off the open purchase orders, and at eight days ahead it lies one
  // day beyond the bills of this week.
  add('PB', 'b2', { from: 'p2', due: addDays(today(), 8) })
  // The seventh day still counts. b4 below is thirty days late and counts too, since the limit has
  // no lower end.
  add('PB', 'b3', { due: addDays(today(), 7) })
  add('PB', 'b4', { due: addDays(today(), -30) })
  add('TI', 't4', { due: addDays(today(), -1) })
  const found: Record<string, string[]> = {}
  for (const key of Object.keys(WAITING) as WaitingKey[]) {
    await run('openWaiting', key)
    const ids = docs.found().map(({ id }) => id)
    expect(ids, key).toHaveLength(WAITING[key].docs(CO()).length)
    // The sample company may have waiting documents of its own. The pattern keeps only ids of two
    // characters such as 'q1', which `add` was given here.
    found[key] = ids.filter(id => /^\w\d$/.test(id)).sort()
  }
  expect(found).toEqual({ overdue: ['t4'], quotes: ['q1'], orders: ['o1'], bills: ['b3', 'b4'], pos: ['p1'] })
  // What was limited there a moment ago follows the next change.
  await run('openWaiting', 'orders')
  // The list is still limited to the orders to deliver. With a delivery made from o1, a redraw
  // alone has to drop it.
  add('DN', 'd1', { from: 'o1' })
  render()
  expect(docs.found().map(({ id }) => id)).not.toContain('o1')
})

test.each(['flow', 'rolecenter', 'launchpad', 'qlcc', 'gateway'])(
  '%s tells nobody figures of screens that are closed to him',
  layout => {
    open('HR')
    arrange(layout)
    const [document] = CO().docs
    expect(texts('#main').join()).not.toMatch(/Customers owe|You owe|Cash|Sales this month|Salary this/)
    // A list of recent documents would give away a number even where no amount is shown.
    expect(texts('#main').join()).not.toContain(document?.number)
  },
)

test('what is owed of the tax is what its returns come to so far', () => {
  const { net } = vatFigures(CO(), { from: '2000-01-01', to: today() })
  // Without this, two zeros would agree below and prove nothing.
  expect(net).toBeGreaterThan(0)
  expect(taxOwed(CO(), today())).toBeCloseTo(net, 2)
})

test('a new company has nothing to do today', () => {
  const state = freshState()
  openStore(state)
  // These lists feed the tasks of the page. Without employees, the reminder of the salary sheet is
  // left out as well.
  for (const list of ['docs', 'items', 'employees', 'claims'] as const) Object.assign(CO(), { [list]: [] })
  arrange('qlcc')
  expect(texts('.empty')).toEqual(['Nothing waiting – all done for today ✓'])
})

/**
 * The event bubbles, so that a listener further up hears it, and can be cancelled, as a real key
 * press can. The empty `waitFor` succeeds at once; awaiting it lets pending promises go on before
 * the test reads the state.
 */
async function press(key: string, more: KeyboardEventInit = {}, target: Element = document.body) {
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }))
  await vi.waitFor(() => {})
}

test('the gateway is used by keys, on any keyboard', async () => {
  arrange('gateway')
  expect(texts('.entry')).toContain('Quit (log out)')
  await press('c')
  expect(S.view).toBe('cust')
  // Letters lead somewhere from the gateway only: on the customers' screen 'p' changes nothing.
  // Escape goes back, but not while the search field has it.
  await press('p')
  expect(S.view).toBe('cust')
  await press('Escape', {}, document.querySelector('[type="search"]') as Element)
  expect(S.view).toBe('cust')
  await press('Escape')
  expect(title()).toBe('Gateway of Quarlo')
  // The character is Arabic, but `code` names the key in the place of P, and that opens the
  // purchases.
  await press('ح', { code: 'KeyP' })
  expect(S.view).toBe('purch')
  await press('Escape')
  // With Ctrl held, the letter belongs to the browser's own shortcuts and must not open the
  // customers. 'x' leads nowhere.
  await press('c', { ctrlKey: true })
  await press('x')
  expect(S.view).toBe('dash')
  await press('F4')
  expect(S.view).toBe('acc')
  await press('Escape')
  // Nobody is signed in.
  signInAs('')
  render()
  await press('c')
  expect(S.view).toBe('dash')
  // Nobody has to.
  chooseMeta({ login: false })
  render()
  expect(texts('.entry')).not.toContain('Quit (log out)')
})
