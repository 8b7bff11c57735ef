/*
 * Checks the general record form, the choice of a linked record, the refusals for users with few
 * rights, and the recycle bin. Before each test a new company with one item and three suppliers is
 * opened, dialogs are closed and the user is reset, so the tests don't lean on each other. Most
 * steps run actions by name, as the page would, and then compare the store, the message said and
 * the drawn text.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { byId, put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { recordEditors } from '../core/ui/forms/records'
import { listen, render } from '../core/ui/page'
import { CO, S } from '../core/ui/state'
import { run, said } from '../core/ui/testing'
import { install } from '../modules'

const text = (css: string) => document.querySelector(css)?.textContent?.replace(/\s+/g, ' ').trim()
const names = () => CO().items.map(({ name }) => name)

beforeAll(() => {
  install()
  // Items stand here for what has no dialog of its own.
  recordEditors.delete('items')
  listen()
})
beforeEach(() => {
  // `supplierId` points to none of the suppliers below, so the form starts with an empty supplier
  // field.
  const items = [
    {
      id: 'it',
      name: 'Pen',
      code: '007',
      price: 5,
      cost: 2,
      supplierId: 'gone',
      track: false,
      bom: [{ itemId: 'a', qty: 1 }],
      createdBy: 'u',
    },
  ]
  const suppliers = ['Al Badr', 'Badr', 'Bader'].map((name, i) => ({ id: `su${i}`, name, code: `S-${i}` }))
  openStore(storeWith(newCompany({ items, suppliers })))
  closeAllModals()
  signInAs('')
  S.view = 'items'
  render()
})

/**
 * Brings in two users, the limited `u` and the Admin `a`, and signs in the first. The last test
 * changes over to `a` by itself.
 */
function signIn(perms: Record<string, 'edit' | 'view'>, rights: Record<string, 0 | 1>) {
  const user = { ...newUser('Custom role'), id: 'u', name: 'Sami', perms, rights }
  chooseMeta({ login: true, users: [user, { ...newUser('Admin'), id: 'a' }] })
  signInAs('u')
}

test('the record form writes what the user changed, and leaves to others what they did', async () => {
  await run('rxEdit', 'items', 'it')
  // Cuts off `record-`, which is 7 characters: `record-price` becomes `price`. `bom` and
  // `createdBy` get no field.
  const fields = [...document.querySelectorAll('dialog .form :is(input, textarea)')].map(({ id }) => id.slice(7))
  expect(fields).toEqual(['name', 'code', 'price', 'cost', 'supplierId', 'track'])
  await run('recordSet', 'name', 'Blue pen')
  // The same number as the stored 5, written differently, so it must not count as a change.
  await run('recordSet', 'price', '5.0')
  const item = byId(CO().items, 'it')
  // Plays somebody else who saves the item while the form is open. Their price of 9 and empty
  // `bom` have to survive the save, which may write the name only.
  put(CO(), 'items', { ...item, id: 'it', name: 'Pen', price: 9, bom: [] })
  await run('rxSave', 'items', 'it')
  expect(CO().items).toEqual([{ ...item, name: 'Blue pen', price: 9, bom: [] }])
  expect([openDialogs().length, said(), CO().audit.length]).toEqual([0, 'Saved', 1])

  await run('rxEdit', 'items', 'it')
  await run('rxSave', 'items', 'it')
  // Saving without a change adds no second entry to the audit.
  expect(CO().audit).toHaveLength(1)
})

const field = () => document.querySelector('#record-supplierId') as HTMLInputElement
const key = (name: string) =>
  field().dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }))
function type(typed: string) {
  field().value = typed
  field().dispatchEvent(new Event('input', { bubbles: true }))
}
const offered = () => [...document.querySelectorAll('.matches li')].map(({ textContent }) => textContent?.trim())

test('a record is chosen by what tells it apart; what was only typed is not saved', async () => {
  await run('rxEdit', 'items', 'it')
  expect(field().value).toBe('')
  type('bad')
  // Names that begin with the text come before the one that has it in a later word.
  expect(offered()).toEqual(['Badr S-1', 'Bader S-2', 'Al Badr S-0'])
  await run('rxSave', 'items', 'it')
  expect([said(), field().value]).toEqual(['Nothing is chosen for “bad”: Supplier', 'bad'])
  key('Escape')
  expect([field().value, offered()]).toEqual(['', []])
  // Fits the codes of all three. The first is marked from the start, so one arrow down leads to
  // the second, `su1`.
  type('s-')
  key('ArrowDown')
  key('Enter')
  expect([field().value, offered()]).toEqual(['Badr', []])
  await run('rxSave', 'items', 'it')
  expect(CO().items[0]?.supplierId).toBe('su1')
})

test('a page that cannot keep up with the typist still chooses what he typed', async () => {
  await run('rxEdit', 'items', 'it')
  type('b')
  // Pretends that more typing is waiting, which puts off the new list: it still shows the three
  // that fit “b”, though only one fits “bader”. Enter has to go by the text in the field, not by
  // the old list.
  Object.assign(navigator, { scheduling: { isInputPending: () => true } })
  type('bader')
  expect(offered()).toHaveLength(3)
  Object.assign(navigator, { scheduling: undefined })
  key('Enter')
  expect(field().value).toBe('Bader')
})

test('what a user may not do is refused, and what he may not see is not shown', async () => {
  signIn({ items: 'view', supp: 'edit' }, { editSaved: 1, export: 1 })
  await run('rxView', 'items', 'it')
  expect(text('dialog')).toContain('Code007')
  expect(text('dialog')).not.toContain('Cost')
  // No record has the id `nobody`, so a refusal about rights shows that these are checked before
  // the record is sought. Only for suppliers, which this user may see, does it get as far as
  // “Record not found”.
  const refusals: [action: string, of: string, refusal: string][] = [
    ['rxDel', 'items', 'Not allowed for your user: delete entries & documents. Ask an Admin.'],
    ['rxEdit', 'items', 'You can only view Items. Ask an Admin for edit rights.'],
    ['rxSave', 'items', 'You can only view Items. Ask an Admin for edit rights.'],
    ['rxView', 'employees', 'You do not have access to HR management (staff, attendance, leave)'],
    ['rxView', 'suppliers', 'Record not found'],
    ['listExcel', 'customers', 'You do not have access to Customers'],
  ]
  for (const [action, of, refusal] of refusals) {
    await run(action, of, 'nobody')
    expect(said()).toBe(refusal)
  }
})

test('what has its own way to be changed or deleted has no other', async () => {
  put(CO(), 'payments', { id: 'p', date: '2026-05-01', amount: 5 })
  const before = { ...CO() }
  // Leaves a form open with an unsaved name, so that a save meant for another list would show if
  // it wrote that change.
  await run('rxEdit', 'items', 'it')
  await run('recordSet', 'name', 'Blue pen')
  for (const [action, of, id] of [
    ['rxSave', 'payments', 'p'],
    ['rxSave', 'suppliers', 'su0'],
    ['rxDel', 'payments', 'p'],
  ]) {
    await run(action ?? '', of, id)
    expect(said()).toBe('Record not found')
  }
  expect(CO()).toEqual(before)
})

test('a deleted record waits in the recycle bin, for those who may know of it', async () => {
  // Not awaited here, since the action goes on only when its question is answered. `closeModal`
  // with `true` says yes, and then the deletion can be waited for.
  const deleting = run('rxDel', 'items', 'it')
  expect(text('dialog .in')).toBe('Move item “Pen” to the recycle bin? You can restore it from there.')
  await run('closeModal', true)
  await deleting
  expect([names(), text('#band-more :last-child')]).toEqual([[], 'Recycle bin (1)'])
  await run('openBin')
  expect(text('.list tbody')).toMatch(/^Pen Items \d/)
  // May delete, but has no access to items, so the bin looks empty to this user.
  signIn({ supp: 'edit' }, { del: 1 })
  await run('go', 'supp')
  await run('openBin')
  expect(text('.empty')).toBe('The recycle bin is empty')
  // The id comes from the store because the page doesn't show the entry. Calling the actions with
  // it directly must be refused as well.
  const entry = CO().binRec[0]?.id
  for (const key of ['rxRestore', 'rxPurge']) {
    await run(key, entry)
    expect(said()).toBe('You can only view Items. Ask an Admin for edit rights.')
  }
  signInAs('a')
  await run('rxRestore', entry)
  expect([names(), CO().binRec]).toEqual([['Pen'], []])
})
