/*
 * Drives the expense dialog as a user would, through the installed modules, the page and its key
 * presses, and then looks at what was stored. Each test begins with closed dialogs and a new
 * company that has one cash account and one supplier.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { expStatus } from '../../core/trade/expenses'
import { closeAllModals, openDialogs } from '../../core/ui/dialogs'
import { listen, render, trigger } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { addDays, today } from '../../core/values/dates'
import { install } from '../../modules'

beforeAll(() => {
  // Once for all tests, since installing adds to shared lists and a second run would add the same
  // entries again.
  install()
  listen()
})
beforeEach(() => {
  closeAllModals()
  const accounts = [{ id: 'till', name: 'Till', type: 'cash' as const, number: '', opening: 0 }]
  openStore(storeWith(newCompany({ accounts, suppliers: [{ id: 's1', name: 'Petrosanda', terms: 30 }] })))
  render()
})

const field = (id: string) => document.getElementById(id) as HTMLInputElement
function type(id: string, text: string) {
  // Setting a value by script fires no event, so the one the page listens for is sent by hand.
  field(id).value = text
  trigger(field(id).matches('select') ? 'change' : 'input', field(id))
}
/**
 * The id of the first line is the front of the ids of its fields.
 */
const typeOnLine = (key: string, text: string) => type(`${document.querySelector('.lines tbody tr')?.id}-${key}`, text)
const press = (key: string, code: string, held: KeyboardEventInit) =>
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, code, bubbles: true, ...held }))

test('an expense is entered by keyboard over another dialog, which stays as it is', async () => {
  await run('receiveModal')
  type('py-amount', '75')
  // The second press must not open another dialog, so two remain: the receipt and the expense.
  for (const _ of ['opens', 'is open already']) press('e', 'KeyE', { altKey: true })
  expect(openDialogs()).toHaveLength(2)
  await run('xSet', 'supplierId', 's1')
  typeOnLine('desc', 'Diesel')
  typeOnLine('price', '1,000')
  await run('xSet', 'paidNow', false)
  press('s', 'KeyS', { ctrlKey: true })
  const [stored] = CO().expenses
  expect(stored).toMatchObject({ payee: 'Petrosanda', due: addDays(today(), 30), lines: [{ price: 1000 }] })
  // The 75 typed below must outlast the expense dialog.
  expect([CO().payments.length, said(), field('py-amount').value]).toEqual([0, 'Expense saved', '75'])
})

test('a correction keeps what others changed meanwhile, and tells what is left to pay', async () => {
  const expense = { id: 'e', number: 'EXP-1', date: today(), category: 'Gone', lines: [{ desc: 'Tea', price: 40 }] }
  put(CO(), 'expenses', expense)
  put(CO(), 'payments', { id: 'p', expId: 'e', date: today(), amount: 40 })
  await run('expModal', 'e')
  // Changed while the dialog is open, so its draft lacks these notes.
  put(CO(), 'expenses', { ...expense, notes: 'By somebody else' })
  typeOnLine('price', '50')
  // 40 was paid, and at a price of 50 there are 10 left.
  expect(texts('.totals dd').slice(-2)).toEqual(['AED 40.00', 'AED 10.00'])
  await run('saveExp')
  const [stored] = CO().expenses
  expect(stored).toMatchObject({ category: 'Gone', notes: 'By somebody else', lines: [{ price: 50 }] })
  expect(stored && expStatus(CO(), stored)).toBe('partial')
})
