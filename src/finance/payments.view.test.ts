/*
 * Drives the payment dialogs through their registered actions and checks the amounts, the messages
 * and the stored state that follow. Each test begins with one customer who has two open invoices,
 * 100 and 50, so the full amount due is 150. The steps within a test build on each other, as the
 * form keeps its draft from one run to the next.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { openStore, storeWith } from '../core/store'
import { statusOf } from '../core/trade/figures'
import { custBalance } from '../core/trade/parties'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { install } from '../modules'

/**
 * The id is set over the made document so that tests can name it in later actions.
 */
const make = (company: Company, id: string, price: number) => {
  const content = { partyId: 'amal', partyName: 'Amal', lines: [{ desc: 'Goods', qty: 1, price }] }
  storeDocument(company, { ...makeDocument(company, 'TI', content), id })
}

beforeAll(() => {
  install()
  listen()
})
// A new store for every test, and dialogs left open by the one before are closed, so no draft or
// payment carries over.
beforeEach(() => {
  const company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })
  openStore(storeWith(company))
  make(company, 'first', 100)
  make(company, 'second', 50)
  closeAllModals()
  render()
})

/**
 * Undefined when the dialog is not on the page, which sets it apart from an empty field.
 */
const amount = () => document.querySelector<HTMLInputElement>('#py-amount')?.value
const states = () => CO().docs.map(doc => [doc.type, statusOf(CO(), doc)])

test('the amount follows what is ticked until somebody types it, and what is too much stays on account', async () => {
  await run('receiveModal')
  expect(amount()).toBe('150.00')
  await run('alTick', 'first', false)
  expect(amount()).toBe('50.00')
  // 80 typed against the one ticked invoice of 50 leaves 30 over.
  await run('pySet', 'amount', '80')
  expect(texts('dialog .note')).toEqual(['Kept as advance on account: AED 30.00'])
  // Both invoices are due again, 150 in all, yet the typed 80 has to stay.
  await run('alTick', 'first', true)
  expect(amount()).toBe('80')
  await run('alTick', 'first', false)
  await run('doAlloc')
  expect(said()).toBe('Payment saved · AED 30.00 kept as advance on account')
  // The 80 went to the second invoice alone; RC is the receipt made over it.
  expect(states()).toEqual([
    ['TI', 'unpaid'],
    ['TI', 'paid'],
    ['RC', 'sent'],
  ])
  // The advance counts for the customer too: 150 - 80 = 70, although the first invoice is still
  // open in full.
  expect(custBalance(CO(), 'amal')).toBe(70)
})

test('Enter on a customer leads on to the amount, and pays nothing yet', async () => {
  await run('receiveModal')
  await run('typeChoice', 'alP', 'Ama', 'alParty')
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  document.querySelector('#alP')?.dispatchEvent(enter)
  // Lets work queued as a microtask by the key press finish before the focus is looked at.
  await Promise.resolve()
  expect([document.activeElement?.id, CO().payments.length]).toEqual(['py-amount', 0])
})

test('a name that was only typed leaves the payment with nobody', async () => {
  await run('receiveModal', 'amal')
  // Amal was chosen on opening, so without the refusal this payment would be stored for Amal.
  await run('typeChoice', 'alP', 'Badr', 'alParty')
  await run('doAlloc')
  expect(said()).toBe('Nothing is chosen for “Badr”: Customer')
  expect(CO().payments).toEqual([])
  closeAllModals()
  await run('receiveModal', 'amal')
  await run('doAlloc')
  // One payment for each of the two open invoices, as nothing was unticked.
  expect(CO().payments.length).toBe(2)
})

test('a document is paid in parts', async () => {
  await run('payModal', 'first')
  await run('pySet', 'amount', '0')
  await run('savePay', 'first')
  expect(said()).toBe('Enter an amount above zero')
  // The refused save left the dialog open, so the amount is corrected in the same form.
  await run('pySet', 'amount', '30')
  await run('savePay', 'first')
  expect(said()).toBe('Payment of AED 30.00 saved')
  expect(states()).toEqual([
    ['TI', 'partial'],
    ['TI', 'unpaid'],
  ])
  await run('payModal', 'first')
  // A new dialog offers what is left: 100 - 30 = 70.
  expect(amount()).toBe('70.00')
})
