import { beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import type { User } from '../core/access/users'
import { newCompany } from '../core/company'
import { html } from '../core/html'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, perform, render } from '../core/ui/page'
import { S } from '../core/ui/state'
import { texts } from '../core/ui/testing'
import { go, NAV, type NavEntry, REDIRECTS, VIEWS } from './menu.view'
import * as window from './window.view'

function fail(): never {
  throw new Error('no figures')
}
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
VIEWS.items = fail
REDIRECTS.rbuild = () => 'rep'
window.install()
listen()

function openAs(user: Partial<User> | undefined, pos: boolean) {
  const store = storeWith(newCompany({ settings: { features: { pos } } }))
  const users = [{ id: 'u1', name: 'Sara', role: 'Sales', pw: '', perms: {}, rights: {}, cos: [], ...user }]
  openStore({ ...store, meta: { ...store.meta, users, login: user !== undefined } })
  signInAs(user ? 'u1' : '')
  S.view = ''
  render()
}

beforeEach(() => {
  closeAllModals()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('the menu shows what is switched on and allowed, in its order, under heads that hold something', async () => {
  openAs(undefined, true)
  await vi.waitFor(() => expect(texts('.count')).toEqual(['3']))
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
  openAs({ perms: { sales: 'view', rep: 'view', pos: 'edit' } }, false)
  expect(texts('#nav > *')).toEqual(['Work', '*Sales 3', 'Insight', '*Reports'])
  expect(texts('[aria-current], h1')).toEqual(['*Sales 3', 'Sales'])
  expect(document.querySelector('#main')?.className).toBe('main ro')
})

test('a screen that is switched off or closed to the user stays closed', async () => {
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
  expect(texts('h1, .body')).toEqual(['Items', 'Something went wrong: Error: no figures'])
  await perform(() => go('dash'))
  expect(texts('h1, .body')).toEqual(['Dashboard', 'Dashboard drawn'])
})
