/*
 * Drives the search and command dialog through the rendered page, by key events and by named
 * actions, and reads the result rows back from the DOM. Before each test the store, the local
 * storage and the screen state are reset and an admin is signed in, so a test starts from the
 * sample company. The helpers build on each other: keys go to whatever has the focus, a search
 * opens the dialog and then types, and the marked row is what Enter acts on. The cases cover
 * ranking, duplicates, permissions, saved views and changed records.
 */
import { beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { TABLES } from '../core/kinds/collections'
import { recordName, recordsOf } from '../core/kinds/references'
import { choose, put } from '../core/records/records'
import { freshState } from '../core/sample/sample'

import { chooseMeta, openStore } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'

install()
listen()

/**
 * Without `perms` the admin signs in, otherwise the second user with just these rights. The store
 * and what was opened before stay, so a test can change users halfway.
 */
function openAs(perms?: Record<string, 'view' | 'edit'>) {
  chooseMeta({
    login: true,
    users: [
      { ...newUser('Admin'), id: 'a' },
      { ...newUser(''), id: 'u', perms },
    ],
  })
  signInAs(perms ? 'u' : 'a')
  render()
}

beforeEach(() => {
  closeAllModals()
  localStorage.clear()
  openStore(freshState())
  forgetScreen([])
  S.view = 'ebdocs'
  openAs()
})

/**
 * A short timer lets pending promises and handlers finish before the page is read.
 */
const settled = () => new Promise(done => setTimeout(done, 5))

/**
 * The event starts at the focused element and bubbles up to the page's listeners, so where the
 * focus stands decides who hears the key.
 */
async function press(key: string, more: KeyboardEventInit = {}) {
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }))
  await settled()
}

async function seek(text: string) {
  await run('search')
  await run('searchRun', text)
}

/**
 * With `head` only the rows of the group with that label count, without it those of all groups.
 */
const found = (head?: string) => texts(`.found ${head ? `[aria-label="${head}"]` : ''} [role="row"]`)
const marked = () => texts('.found [aria-selected="true"]')

test('Ctrl+K finds and opens without the mouse, whatever else a company chose for it', async () => {
  // The company gives K to another command, and Ctrl+K must still open the search.
  choose(CO(), { ebKeys: { '@rep': 'K' } })
  await press('k', { ctrlKey: true })
  expect(texts('dialog h2')).toEqual(['Search & commands'])
  await run('searchRun', 'sto')
  expect(marked()[0]).toMatch(/^Stock /)
  await press('ArrowDown')
  expect(marked()).toEqual([found()[1]])
  await press('ArrowUp')
  await press('Enter')
  // The dialog titles are spread into the same list, so this also fails if a dialog is still open.
  expect([S.view, ...texts('dialog h2')]).toEqual(['stock'])
})

// Each row holds the text sought, what the marked row starts with, and the dialog title after
// Enter. `undefined` means that no titled dialog is left.
test.each([
  ['cordless', /^Item Cordless drill/, 'Edit item'],
  ['ti-2026-0001', /^Tax Invoice TI-2026-0001/, 'Tax Invoice TI-2026-0001'],
  ['new quot', /^New Quotation/, undefined],
  ['dark', /^Switch light/, undefined],
])('what fits best is what Enter opens: %s', async (text, first, opened) => {
  await seek(text)
  expect(marked()[0]).toMatch(first)
  await press('Enter')
  expect(texts('dialog h2')[0]).toBe(opened)
})

test('everything stands there once, and a customer’s newest documents first', async () => {
  for (const text of ['', 'sales', 'invoice', 'stock']) {
    await seek(text)
    const calls = [...document.querySelectorAll('.found [role="row"]')].map(row => row.getAttribute('data-onclick'))
    // Too few rows would make the check for duplicates below pass without proving much.
    expect(calls.length).toBeGreaterThan(4)
    expect(new Set(calls).size).toBe(calls.length)
  }
  const [customer] = CO().customers
  await seek(customer?.name ?? '')
  const numbers = CO()
    .docs.filter(({ partyId }) => partyId === customer?.id)
    .map(({ number }) => number)
  // Rows without one of the customer's document numbers drop out, and the order on the screen is
  // kept.
  const shown = found('Records').flatMap(text => numbers.find(number => text?.includes(number)) ?? [])
  // Expects stored order reversed, cut at 12 rows. `reverse` changes only the list made by `map`,
  // after `shown` was read.
  expect(shown).toEqual(numbers.reverse().slice(0, 12))
})

test('nobody finds what he may not view, also among what was opened here by others', async () => {
  const bill = CO().docs.find(({ type }) => type === 'PB')
  const invoice = CO().docs.find(({ type }) => type === 'TI')
  // The admin leaves traces of both documents, of screens and of favourites, which the next user
  // must see only as far as his rights go.
  for (const id of [bill?.id, invoice?.id]) {
    await run('preview', id)
    closeAllModals()
  }
  for (const view of ['cust', 'supp', 'ebdocs']) await run('go', view)
  for (const view of ['cust', 'supp']) await run('favToggle', view)
  openAs({ purch: 'view', supp: 'view' })
  await seek('')
  // Of the two documents opened, only the purchase bill is left for him.
  expect(found('Recently opened')).toHaveLength(1)
  expect(found('Recently opened')[0]).toContain(bill?.number)
  expect([...found('Favourites'), ...found('Recent screens')].join()).not.toContain('Customer List')
  expect(found('Actions').join()).not.toMatch(/New/)
  for (const text of [invoice?.number, CO().customers[0]?.name, CO().employees[0]?.name, 'profit']) {
    await seek(text ?? '')
    expect(found()).toEqual([])
  }
  // Something he may view is still found, so the empty results above come from his rights.
  await seek(CO().suppliers[0]?.name ?? '')
  expect(marked()[0]).toMatch(/^Supplier/)
})

test('a saved view brings back filters and dates, and nothing that is kept here names anybody', async () => {
  await run('preview', CO().docs[0]?.id)
  closeAllModals()
  await run('listFilter', 'ebdocs', 'type', 'QT')
  // Puts a customer's name into the list's search, so that the check of the local storage below
  // has a name that could have been kept.
  await run('listSeek', 'ebdocs', CO().customers[0]?.name)
  const save = async (name: string) => {
    // Not awaited, as the name is only answered in the steps after it.
    run('viewSave')
    await settled()
    await run('typeAnswer', name)
    await run('giveAnswer')
    await settled()
  }
  await save('Offers')
  expect(said()).toBe('View saved – find it with Ctrl + K')
  await run('repTab', 'tb')
  await run('go', 'rep')
  await run('repTab', 'tb')
  await run('repSet', 'from', '2026-02-01')
  await save('February')

  const kept = JSON.stringify(localStorage)
  // Names of five letters or fewer are left out, since they could turn up by chance inside other
  // text.
  const names = TABLES.flatMap(name => recordsOf(CO(), name).map(recordName)).filter(name => name.length > 5)
  expect(names.filter(name => kept.includes(name))).toEqual([])

  // Clears the screen state and moves elsewhere, so the filters seen afterwards must come from the
  // saved view.
  forgetScreen([])
  S.view = 'stock'
  render()
  await seek('offers')
  await press('Enter')
  expect([S.view, S.lists?.ebdocs?.chosen.type, S.lists?.ebdocs?.sought]).toEqual(['ebdocs', 'QT', ''])
  await run('viewOpen', 'February')
  expect([S.view, S.repOpen, S.repTab, S.rep?.from]).toEqual(['rep', true, 'tb', '2026-02-01'])
  await run('viewDel', 'February')
  await seek('')
  // Two views were saved and one deleted, which leaves one.
  expect(found('Saved views')).toHaveLength(1)
})

test('a changed record is found as it is now', async () => {
  const [customer] = CO().customers
  if (!customer) return
  // Searching before the change shows that the second search doesn't answer from what the first
  // one had gathered.
  await seek('zebra')
  expect(found()).toEqual([])
  put(CO(), 'customers', { ...customer, name: 'Zebra Stores' })
  await seek('zebra')
  expect(marked()[0]).toMatch(/^Customer Zebra Stores/)
})
