/*
 * Drives the customer and supplier screens as a user would: it runs actions by name, types into
 * fields and looks at the store, the messages and the page. The whole program is installed once,
 * and each test then starts from a new store with the same two customers and the customer list
 * open. Several tests go on into invoices, bills and expenses, because a party can be added from
 * there.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { waitingOf } from '../core/kinds/newrecords'
import { byId, choose, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import type { Party } from '../core/trade/parties'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render, trigger } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { addDays, today } from '../core/values/dates'
import { newDoc } from '../documents/editor/draft.view'
import { xForm } from '../finance/expenses/expense.view'
import { install } from '../modules'
import { go } from '../shell/menu/menu.view'

// Once for all tests: installing fills shared registries, and the page needs its listeners before
// trigger can reach an action.
beforeAll(() => {
  install()
  listen()
})

// Dialogs go first, so that none from the test before stays open over the new store.
beforeEach(() => {
  closeAllModals()
  const customers = [
    { id: 'c1', code: 'C-101', name: 'Falaj Interiors', phone: '+971 4 000 0101', disc: 10, creditLimit: 5000 },
    { id: 'c2', code: 'C-102', name: 'مؤسسة الفجر', phone: '+971 50 123 4567' },
  ]
  openStore(storeWith(newCompany({ customers, settings: { dueDays: 15 } })))
  forgetScreen([])
  go('cust')
  render()
})

const field = (id: string) => document.getElementById(id) as HTMLInputElement
/**
 * Setting a value from code fires no event, so the event has to be triggered for the program to
 * notice the text.
 */
function type(id: string, text: string, event: 'input' | 'change' = 'input') {
  const box = field(id)
  box.value = text
  trigger(event, box)
}

test('a customer keeps what others changed of him while his dialog was open', async () => {
  await run('custModal', 'c1')
  type('cust-phone', ' +971 4 000 0999 ')
  // Somebody else's change, made while the dialog is open: a new name and region. Saving must
  // write the typed phone, trimmed, over this newer record and leave the rest of it alone.
  put(CO(), 'customers', { ...byId(CO().customers, 'c1'), id: 'c1', name: 'Falaj Interiors LLC', region: 'Ajman' })
  await run('saveCust')
  expect(byId(CO().customers, 'c1')).toEqual({
    id: 'c1',
    code: 'C-101',
    name: 'Falaj Interiors LLC',
    region: 'Ajman',
    phone: '+971 4 000 0999',
    disc: 10,
    creditLimit: 5000,
  })
})

// Two spaces are no name: the save is refused with a message and the list keeps its two customers.
test('nobody is stored without a name', async () => {
  await run('custModal')
  type('cust-name', '  ')
  await run('saveCust')
  expect(said()).toBe('Name is required')
  expect(CO().customers).toHaveLength(2)
})

test('a customer who is missing in the list is added from the invoice, with what it says of him', async () => {
  await newDoc('TI', 'c1')
  type('d-partyId', 'Gulf Star')
  // The same text is sent once as typing and once as the finished entry, as a browser does when
  // the field is left.
  type('d-partyId', 'Gulf Star', 'change')
  type('d-partyPhone', '04 111')
  await run('custModal')
  expect([field('cust-name').value, field('cust-phone').value]).toEqual(['Gulf Star', '04 111'])
  type('cust-terms', '60')
  await run('saveCust')
  // The new customer comes third, and his code follows from the two that are there: 100 + 2, and
  // one more is C-103. The draft now points at his id.
  const added = CO().customers[2]
  expect(added).toMatchObject({ code: 'C-103', name: 'Gulf Star', phone: '04 111', terms: 60 })
  expect(S.draft).toMatchObject({ partyId: added?.id, partyName: 'Gulf Star', partyPhone: '04 111' })

  // Half a name that others have as well.
  type('d-partyId', 'Gulf')
  // The dialog takes over the half name; what is saved there must replace it both in the field and
  // in the draft.
  await run('custModal')
  type('cust-name', 'Gulf Moon')
  await run('saveCust')
  expect([field('d-partyId').value, S.draft?.partyName]).toEqual(['Gulf Moon', 'Gulf Moon'])

  // Saving a customer who was opened by his id, or a supplier, has nothing to do with the invoice
  // at hand, so its customer must stay Gulf Moon.
  await run('custModal', 'c1')
  await run('saveCust')
  await run('suppModal')
  type('supp-name', 'Nail Works')
  await run('saveSupp')
  expect(S.draft?.partyName).toBe('Gulf Moon')
})

test('what is entered for a supplier who has to be approved first is his', async () => {
  const rule = { id: 'r', name: 'New ones', kind: 'supp', min: 0, disc: 0, esc: 0 }
  // With this rule a new supplier waits for approval instead of joining the list, so the bill and
  // the expense have to find him among those waiting.
  choose(CO(), { apprRules: [{ ...rule, steps: [{ who: ['admin'], mode: 'any' }] }] })
  await newDoc('PB')
  await run('suppModal')
  type('supp-name', 'Nail Works')
  type('supp-terms', '60')
  await run('saveSupp')
  S.draft?.lines.push({ desc: 'Nails', qty: 1, price: 5 })
  await run('saveDoc')
  await run('expModal')
  await run('expNewSupp')
  type('xs-name', 'Rope Works')
  await run('expNewSuppSave')
  expect(field('x-payee').value).toBe('Rope Works')
  const [nails, ropes] = waitingOf(CO(), 'suppliers')
  // The bill is due after the 60 days of the waiting supplier, not after the 15 of the company.
  expect(CO().docs[0]).toMatchObject({ partyId: nails?.id, partyName: 'Nail Works', due: addDays(today(), 60) })
  expect(xForm.draft().supplierId).toBe(ropes?.id)
})

// Numbers are found when typed with a leading 0 instead of +971, or without plus and spaces; the
// Arabic name is found although hamza and the last letter are written differently.
test.each([
  ['0501234567', ['مؤسسة الفجر']],
  ['97140000101', ['Falaj Interiors']],
  ['موسسه', ['مؤسسة الفجر']],
])('%s finds a customer', (sought, found) => {
  type('customers-seek', sought)
  render()
  // The cell of the name also holds the code, which is cut off before comparing.
  expect(texts('#customers-rows tr[data-rid] td:nth-child(2)').map(text => text?.replace(/ C-.*/, ''))).toEqual(found)
})

test('two dialogs of one kind are open together, and each keeps its own', async () => {
  await run('custModal', 'c1')
  type('cust-phone', '1')
  await run('custModal')
  // The second dialog has fields of its own, beginning with "cust1", so both can be in the page at
  // once. The first save concerns the upper dialog, the next one the dialog below it.
  type('cust1-name', 'Gulf Star')
  await run('saveCust')
  expect([said(), field('cust-phone').value]).toEqual(['Saved Gulf Star', '1'])
  await run('saveCust')
  expect(CO().customers.map(({ name, phone }) => [name, phone])).toEqual([
    ['Falaj Interiors', '1'],
    ['مؤسسة الفجر', '+971 50 123 4567'],
    ['Gulf Star', undefined],
  ])
})

test('whoever deletes a customer hears first what is open', async () => {
  put(CO(), 'customers', { ...(byId(CO().customers, 'c2') as Party), openBal: 40 })
  await run('delCust', 'c2')
  expect(said()).toBe('This customer has an opening balance. Set it to 0 first.')
  // Money received without an invoice to set it against: the company owes the customer 70, and the
  // question has to say so.
  put(CO(), 'payments', { id: 'p', partyId: 'c1', ptype: 'c', date: today(), amount: 70 })
  // Not awaited yet, because the action waits for the answer to its question; awaiting it here
  // would keep the test from ever giving one.
  const deleting = run('rxDel', 'customers', 'c1')
  expect(texts('dialog .in p')).toEqual([
    'Delete Falaj Interiors? Their documents stay but will no longer be linked. You still owe Falaj Interiors AED 70.00.',
    'You can restore it from the recycle bin.',
  ])
  await run('closeModal', true)
  await deleting
  expect(CO().customers.map(({ id }) => id)).toEqual(['c2'])
})

test('what is only shown reads like the dialog, not like the data', async () => {
  // This replaces the whole record, so phone and code are gone and just filled fields are shown.
  // "gcc" must appear in the words of the dialog and 5000 as money.
  const party = { id: 'c1', name: 'Falaj', contact: 'Sana', vatTreat: 'gcc' as const, creditLimit: 5000, terms: 30 }
  put(CO(), 'customers', party)
  await run('rxView', 'customers', 'c1')
  expect(texts('dialog :is(dt, dd)')).toEqual([
    ...['Name', 'Falaj', 'Contact person', 'Sana', 'Payment days', '30'],
    ...['Credit limit', 'AED 5,000.00', 'VAT treatment', 'GCC customer'],
  ])
})
