/*
 * Checks the window around the screens: which menu entries appear, which screen the program begins
 * with, and what happens when one is closed or fails. A handful of made-up screens is registered
 * once, when the module loads, and then shared by all tests. openAs puts a new store in place with
 * the given rights and draws the window, after which the tests read the texts on the page.
 * Dialogs, preferences and the search text would outlive a test, so they are cleared before each.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { can, signInAs } from '../core/access/access'
import type { User } from '../core/access/users'
import { newCompany } from '../core/company'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, perform, render } from '../core/ui/page'
import { UIPset } from '../core/ui/prefs'
import { S } from '../core/ui/state'
import { texts } from '../core/ui/testing'
import { html } from '../core/values/html'
import { go, NAV, type NavEntry, REDIRECTS, VIEW_PARENT, VIEWS } from './menu/menu.view'
import * as frame from './window.view'

/**
 * Serves both as a count and as a screen, to show that an error in either stays where it arose.
 */
function fail(): never {
  throw new Error('no figures')
}
/**
 * A screen needs both halves: the entry puts it into the menus, the function in VIEWS draws it.
 */
const screen = (k: string, n: string, more: Partial<NavEntry> = {}) => {
  NAV.push({ k, n, ic: '*', c: '#123456', sub: `About ${n}`, ...more })
  VIEWS[k] = () => ({ html: html`${n} drawn` })
}
screen('dash', 'Dashboard')
screen('items', 'Items', { count: fail })
screen('sales', 'Sales', { count: () => 3 })
screen('pos', 'POS counter', { f: 'pos' })
screen('rep', 'Reports', { f: () => true })
screen('bi', 'Insights', { hide: true })
screen('extra', 'Extra')
// Has to follow the registration of “items” above, which would otherwise put the working function
// back.
VIEWS.items = fail
REDIRECTS.rbuild = () => 'rep'
// Once for the whole module, as installing adds to shared lists and a repeat would double the
// steps after each drawing.
frame.install()
listen()

/**
 * Without a user, login is off and every right is given. With one, the fields passed in are laid
 * over a Sales user who has no rights, so a test names just what it grants.
 */
function openAs(user: Partial<User> | undefined, pos: boolean) {
  const store = storeWith(newCompany({ settings: { features: { pos } } }))
  const users = [{ id: 'u1', name: 'Sara', role: 'Sales', pw: '', perms: {}, rights: {}, cos: [], ...user }]
  openStore({ ...store, meta: { ...store.meta, users, login: user !== undefined } })
  signInAs(user ? 'u1' : '')
  // An empty view makes the next drawing choose the start screen.
  S.view = ''
  render()
}

beforeEach(() => {
  closeAllModals()
  delete S.toolSought
  localStorage.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('the menu shows what is switched on and allowed, in its order, under heads that hold something', async () => {
  UIPset(prefs => {
    prefs.layout = 'classic'
  })
  openAs(undefined, true)
  // Counts arrive after the drawing, hence the polling. Items shows none because its count throws,
  // and the rest of the menu is unharmed.
  await expect.poll(() => texts('.count')).toEqual(['3'])
  expect(texts('#nav > *')).toEqual([
    'Work',
    '*Dashboard',
    '*POS counter',
    '*Sales 3',
    'People',
    '*Items',
    'Insight',
    '*Reports',
  ])
  // POS counter has the right but not the feature, so it is missing. Sales may only be viewed,
  // which gives the main area the class “ro”.
  openAs({ perms: { sales: 'view', rep: 'view', pos: 'edit' } }, false)
  expect(texts('#nav > *')).toEqual(['Work', '*Sales 3', 'Insight', '*Reports'])
  expect(texts('[aria-current], h1')).toEqual(['*Sales 3', 'Sales'])
  expect(document.querySelector('#main')?.className).toBe('main ro')
})

const press = (text: string, event = 'click') => {
  const button = [...document.querySelectorAll('#nav button')].find(({ textContent }) => textContent?.trim() === text)
  button?.dispatchEvent(new MouseEvent(event, { bubbles: true, cancelable: true, clientX: 1, clientY: 1 }))
}

test('the Tools Box shows what is allowed in groups that fold, finds it, and keeps favourites', () => {
  openAs(undefined, true)
  // A star marks an entry, as opposed to a head. It is stripped for the panel, where the texts are
  // read without it.
  const all = ['Sales', '*POS counter', 'Inventory / Stock', '*Items', 'Reports', '*Reports', 'General', '*Dashboard']
  const panel = () => texts('#nav :is(.group, .tile > span[dir])')
  const plain = all.map(text => text.replace('*', ''))
  const other = ['Other', '*Extra']
  expect(panel()).toEqual([...plain, ...other])
  // The context menu makes Items a favourite and the click folds the group Sales: its head stays
  // and POS counter goes. The search below finds POS counter all the same.
  press('Items', 'contextmenu')
  press('Sales')
  expect(panel()).toEqual(['★ Favourites', 'Items', 'Sales', ...plain.slice(2), ...other])
  const find = (text: string) => {
    const box = document.querySelector<HTMLInputElement>('#toolSeek')
    if (!box) return
    box.value = text
    box.dispatchEvent(new Event('input', { bubbles: true }))
  }
  find('counter')
  expect(panel()).toEqual(['Sales', 'POS counter'])
  find('')
  // The second time takes the favourite away again, while the group stays folded.
  press('Items', 'contextmenu')
  expect(panel()).toEqual(['Sales', ...plain.slice(2), ...other])
  openAs({ perms: { rep: 'view' } }, true)
  expect(panel()).toEqual(['Reports', 'Reports'])
  // Object.assign returns the window itself, so the event is sent from there. At 899 the long menu
  // replaces the Tools Box; the width is put back afterwards for the tests that follow.
  const resize = (innerWidth: number) => Object.assign(window, { innerWidth }).dispatchEvent(new Event('resize'))
  resize(899)
  render()
  expect(texts('#nav > *, #menuBar')).toEqual(['Insight', '*Reports'])
  resize(1024)
})

// Each row holds the preferred start, the rights and the expected screen. In the last, neither
// sales nor purch is open, so “ebdocs” is out of reach and the first open entry of the menu wins:
// Items stands before Reports.
test.each([
  ['sales', undefined, 'sales'],
  ['', undefined, 'dash'],
  ['sales', { rep: 'view' }, 'rep'],
  [undefined, undefined, 'ebdocs'],
  [undefined, { purch: 'view' }, 'ebdocs'],
  [undefined, { rep: 'view', items: 'view' }, 'items'],
] as const)('with the start page %s and the rights %o, the program begins with %s', (start, perms, view) => {
  UIPset(prefs => {
    prefs.start = start
  })
  VIEWS.ebdocs = () => ({ html: html`all documents` })
  VIEW_PARENT.ebdocs = () => (can('purch', 'view') && !can('sales', 'view') ? 'purch' : 'sales')
  openAs(perms && { perms }, true)
  expect(S.view).toBe(view)
  // Taken out again, or later tests would begin there instead of on the Dashboard.
  delete VIEWS.ebdocs
})

test('a screen that is switched off or closed to the user stays closed', async () => {
  // The first user may do everything, so only the missing feature can refuse him; the second lacks
  // the right. Both stay on the Dashboard.
  const refused = [
    [undefined, 'pos', 'POS counter is switched off – turn it on in Settings → Features on / off'],
    [{ perms: { dash: 'edit' } }, 'sales', 'You do not have access to Sales'],
  ] as const
  for (const [user, view, reason] of refused) {
    openAs(user, false)
    await perform(() => go(view))
    expect(texts('h1, .toast:last-child')).toEqual(['Dashboard', reason])
  }
})

test('a screen opens as a part of another, and one that fails leaves the menu in use', async () => {
  openAs(undefined, true)
  await perform(() => go('rbuild'))
  expect(texts('h1, .body')).toEqual(['Reports', 'Reports drawn'])
  await perform(() => go('items'))
  // The title still comes from the menu entry, and only the body is replaced by the reason.
  expect(texts('h1, .body')).toEqual(['Items', 'Something went wrong: Error: no figures'])
  await perform(() => go('dash'))
  expect(texts('h1, .body')).toEqual(['Dashboard', 'Dashboard drawn'])
})
