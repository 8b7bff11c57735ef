/*
 * Drives payments from the dialogs to the stored records, calling actions by key with run and then
 * reading the page, the last message and the company. Each test starts from the same state: one
 * customer, Amal, with two unpaid invoices of 100 and 50, so 150 is open. The figures in the tests
 * all build on that sum. Dialog state carries over between the calls inside a test, so the order
 * of the run calls matters: a modal is opened first, then its fields are set, then it is saved.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { rolePreset } from '../../core/access/roles'
import { type Company, newCompany } from '../../core/company'
import { fxAdd } from '../../core/money/rates'
import { byId, put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { statusOf } from '../../core/trade/figures'
import { custBalance } from '../../core/trade/parties'
import { closeAllModals } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { convert } from '../../documents/changes/copying'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { install } from '../../modules'
import { go } from '../../shell/menu/menu.view'

const make = (company: Company, id: string, price: number, type = 'TI') => {
  const content = { partyId: 'amal', partyName: 'Amal', lines: [{ desc: 'Goods', qty: 1, price }] }
  // The id is spread in last so that it replaces the one makeDocument gave, which lets the tests
  // name documents as 'first', 'second' or 'note'.
  storeDocument(company, { ...makeDocument(company, type, content), id })
}

// Installing the modules pushes entries into shared lists and listening attaches handlers to the
// page, so both are done once and not before each test.
beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  const company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })
  openStore(storeWith(company))
  make(company, 'first', 100)
  make(company, 'second', 50)
  // A dialog that the previous test left open would otherwise still be found by the selectors
  // below.
  closeAllModals()
  render()
})

/**
 * Gives the text of the field, so the tests also see how it is written: '150.00' when it was
 * worked out, '80' when it was typed.
 */
const amount = () => document.querySelector<HTMLInputElement>('#py-amount')?.value
const number = (id: string) => byId(CO().docs, id)?.number
/**
 * Lists the documents in stored order, so the two invoices come first and whatever a test adds,
 * such as a receipt, follows.
 */
const states = () => CO().docs.map(doc => [doc.type, statusOf(CO(), doc)])

test('the amount follows what is ticked until somebody types it, and what is too much stays on account', async () => {
  await run('receiveModal')
  // Both invoices start ticked: 100 + 50 = 150.
  expect(amount()).toBe('150.00')
  await run('alTick', 'first', false)
  expect(amount()).toBe('50.00')
  // From here the amount counts as typed. Only the 50 of the second invoice is ticked, so 80 - 50
  // = 30 has no invoice to go to.
  await run('pySet', 'amount', '80')
  expect(texts('dialog .note')).toEqual(['Kept as advance on account: AED 30.00'])
  await run('alTick', 'first', true)
  // Ticking the first invoice again would make the sum 150, but a typed amount is no longer
  // overwritten.
  expect(amount()).toBe('80')
  await run('alTick', 'first', false)
  await run('doAlloc')
  expect(said()).toBe('Payment saved · AED 30.00 kept as advance on account')
  expect(states()).toEqual([
    ['TI', 'unpaid'],
    ['TI', 'paid'],
    ['RC', 'sent'],
  ])
  // 150 was invoiced and 80 came in. The advance of 30 lowers the balance although the first
  // invoice still counts as unpaid.
  expect(custBalance(CO(), 'amal')).toBe(70)
})

test('a foreign invoice is paid at the rate of its day, and what that gains is told', async () => {
  // The invoice of 10 January takes 3.6, the latest rate on or before its date. The payment of 3
  // February takes 3.65 in the same way.
  fxAdd(CO(), { cur: 'USD', date: '2026-01-01', rate: 3.6 })
  fxAdd(CO(), { cur: 'USD', date: '2026-02-01', rate: 3.65 })
  const content = {
    partyId: 'amal',
    partyName: 'Amal',
    cur: 'USD',
    date: '2026-01-10',
    lines: [{ qty: 1, price: 1000 }],
  }
  const { id } = storeDocument(CO(), makeDocument(CO(), 'TI', content))
  await run('payModal', id)
  await run('pySet', 'date', '2026-02-03')
  expect(document.querySelector<HTMLInputElement>('#py-rate')?.value).toBe('3.65')
  // The gain is the difference between the two rates on the amount paid: 1000 × (3.65 - 3.6) = 50.
  expect(texts('dialog p b')).toContain('Exchange gain on this payment: AED 50.00')
  // An emptied rate stays empty and stops the saving; the proposed 3.65 is not quietly put back.
  await run('pySet', 'rate', '')
  await run('savePay', id)
  expect(said()).toBe('Enter the exchange rate on the payment date')
  await run('pySet', 'rate', '3.5')
  // A typed rate below that of the invoice turns the gain into a loss: 1000 × (3.6 - 3.5) = 100.
  expect(texts('dialog p b')).toContain('Exchange loss on this payment: AED 100.00')
  await run('savePay', id)
  expect(CO().payments).toMatchObject([{ amount: 1000, rate: 3.5, rateSrc: 'manual' }])
})

test('Enter on a customer leads on to the amount, and pays nothing yet', async () => {
  await run('receiveModal')
  await run('typeChoice', 'alP', 'Ama', 'alParty')
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  document.querySelector('#alP')?.dispatchEvent(enter)
  // Gives work that the key press left waiting as a microtask the chance to run before the focus
  // is read.
  await Promise.resolve()
  expect([document.activeElement?.id, CO().payments.length]).toEqual(['py-amount', 0])
})

test('a name that was only typed leaves the payment with nobody', async () => {
  await run('receiveModal', 'amal')
  await run('typeChoice', 'alP', 'Badr', 'alParty')
  await run('doAlloc')
  // Amal was chosen when the dialog opened, but typing another name drops that choice. Without
  // this, the money would be booked to Amal while the field reads Badr.
  expect(said()).toBe('Nothing is chosen for “Badr”: Customer')
  expect(CO().payments).toEqual([])
  closeAllModals()
  await run('receiveModal', 'amal')
  await run('doAlloc')
  // One payment is stored for each invoice that the money covers, so paying both at once makes
  // two.
  expect(CO().payments.length).toBe(2)
})

test('a document is paid in parts', async () => {
  await run('payModal', 'first')
  await run('pySet', 'amount', '0')
  await run('savePay', 'first')
  // The refusal leaves the dialog usable: the next amount is set without opening it again.
  expect(said()).toBe('Enter an amount above zero')
  await run('pySet', 'amount', '30')
  await run('savePay', 'first')
  expect(said()).toBe('Payment of AED 30.00 saved')
  expect(states()).toEqual([
    ['TI', 'partial'],
    ['TI', 'unpaid'],
  ])
  await run('payModal', 'first')
  expect(amount()).toBe('70.00')
})

test('money on account is offered first, and what is more than is open only kept when somebody agrees', async () => {
  const advance = { id: 'adv', partyId: 'amal', ptype: 'c' as const, date: '2026-01-01', amount: 120 }
  // The advance of 120 covers the first invoice of 100 and leaves 20 for the second.
  put(CO(), 'payments', advance)
  // The first invoice needs no reminder: the money is there.
  const reminding = run('reminder', 'first')
  // The reminder waits for an answer, so it is not awaited before the question has shown up.
  // Closing without a value declines, and only then does it finish.
  await expect.poll(() => texts('dialog p')).toContain(`Amal has enough on account for ${number('first')}. Use it?`)
  await run('closeModal')
  await reminding
  await run('payModal', 'first')
  // Money on account covers the whole 100, so no new money is asked for. Unticking it brings the
  // full 100 back.
  expect(amount()).toBe('0.00')
  expect(texts('dialog .tick')[0]).toBe('Use AED 100.00 on account first')
  await run('pySet', 'fromAccount', false)
  expect(amount()).toBe('100.00')
  await run('pySet', 'fromAccount', true)
  await run('savePay', 'first')
  expect(said()).toBe('Payment with money on account saved')
  await run('receiveModal')
  // The row shows all 50 that are open, while the amount is already less the 20 left on account:
  // 50 - 20 = 30.
  expect([amount(), ...texts('dialog tbody td:last-child')]).toEqual(['30.00', 'AED 50.00'])
  closeAllModals()

  await run('payModal', 'second')
  await run('pySet', 'amount', '45')
  // Saving stops at a question here too, so the promise is kept and awaited after the answer. 20
  // from the account and 45 new make 65, which is 15 more than the 50 open.
  const saving = run('savePay', 'second')
  expect(texts('dialog p')).toContain(
    `AED 15.00 more than is open of ${number('second')}. Keep that on account of Amal?`,
  )
  await run('closeModal', true)
  await saving
  // Altogether 120 + 45 = 165 came in against 150 invoiced, so the customer is ahead by 15.
  expect([custBalance(CO(), 'amal'), statusOf(CO(), CO().docs[1] as Doc)]).toEqual([-15, 'paid'])
})

test('another method proposes its account, until somebody chooses one', async () => {
  const account = () => document.querySelector<HTMLSelectElement>('#py-accountId')?.value
  await run('payModal', 'first')
  expect([account(), document.querySelector<HTMLSelectElement>('#py-method')?.value]).toEqual([
    'acBank',
    'Bank Transfer',
  ])
  await run('pySet', 'method', 'Cash')
  expect(account()).toBe('acCash')
  await run('pySet', 'accountId', 'acBank')
  // Setting the method again would propose acCash, but the account chosen by hand stays.
  await run('pySet', 'method', 'Cash')
  expect(account()).toBe('acBank')
})

test('a credit note is taken back from the wrong invoice', async () => {
  make(CO(), 'note', 60, 'CN')
  await run('applyCN', 'note')
  await run('doApplyCN', 'note', 'first')
  await run('applyCN', 'note')
  // Applying a note is itself stored as a payment, which the dialog lists with a button to take it
  // back. Once it is taken back, no payment remains.
  expect(texts('dialog li')).toHaveLength(1)
  document.querySelector<HTMLElement>('dialog li button')?.click()
  await Promise.resolve()
  expect([said(), CO().payments.length]).toEqual([`${number('note')} can be used again`, 0])
})

test('a credit note that was made from an unpaid invoice is offered to be taken off it, once', async () => {
  const title = () => document.querySelector('dialog h2')?.textContent ?? ''
  await run('doConvert', 'first', 'CN')
  await run('saveDoc')
  const note = CO().docs.at(-1)
  expect(title()).toBe(`Apply credit note ${note?.number}`)
  await run('doApplyCN', note?.id, 'first')
  expect(states()[0]).toEqual(['TI', 'paid'])
  // Saving the note a second time opens no dialog, because its full 100 already went to the
  // invoice.
  await run('editDoc', note?.id)
  await run('saveDoc')
  expect(title()).toBe('')
  // Nothing is left to take off.
  await run('doConvert', 'first', 'CN')
  await run('saveDoc')
  expect(title()).toBe('')
})

test('whoever only sees payments neither uses money on account nor pays it back', async () => {
  put(CO(), 'payments', { id: 'adv', partyId: 'amal', ptype: 'c', date: '2026-01-01', amount: 120 })
  make(CO(), 'note', 60, 'CN')
  const before = { ...CO() }
  const perms = { sales: 'edit', cust: 'edit', pay: 'view' } as const
  const user = { id: 'u', name: 'Huda', role: 'Sales', pw: '', ...rolePreset('Sales'), perms, cos: [] }
  chooseMeta({ login: true, users: [user] })
  signInAs('u')
  // The advance and the unused note are on file, so the refusals come from the right to payments,
  // which is 'view' here, although sales and customers may be edited.
  const calls = [
    ['useAccount', 'first'],
    ['doApplyCN', 'note', 'first'],
    ['takeBackCN', 'note', 'adv'],
    ['saveRefund', 'note', 'c', ''],
    ['saveRefund', '', 'c', 'amal'],
  ] as const
  for (const [key, ...args] of calls) {
    await run(key, ...args)
    expect(said(), key).toBe('You can only view Payments. Ask an Admin for edit rights.')
  }
  signInAs('')
  expect(CO()).toEqual(before)
})

test('money goes back the way it came, and nobody hears that everything is paid while a customer is owed some', async () => {
  for (const id of ['first', 'second']) {
    await run('payModal', id)
    await run('pySet', 'method', 'Card')
    await run('savePay', id)
  }
  // Both invoices are paid by now, so a credit note over the first leaves 100 that no open invoice
  // can take up.
  const note = storeDocument(CO(), convert(CO(), byId(CO().docs, 'first') as Doc, 'CN'))
  go('pay')
  render()
  expect(texts('#screen-pay .empty')).toEqual([expect.stringContaining('customers are owed AED 100.00')])
  await run('refundDoc', note.id)
  // The refund proposes the method of the payment on the credited invoice, not the usual bank
  // transfer.
  expect(document.querySelector<HTMLSelectElement>('#py-method')?.value).toBe('Card')
  await run('saveRefund', note.id, 'c', '')
  render()
  expect(texts('#screen-pay .empty')).toEqual(['Everything is paid. Well done!'])
})

test('a cheque keeps a size that something can be written on', async () => {
  await run('chequeModal')
  await run('chqPlaceSet', 'w', '')
  await run('chqPlaceSet', 'payX', '0')
  expect(texts('.toast')).toContain('Enter the size of the cheque')
  // The emptied width is refused and stays at 178, while 0 is a valid place to print and is kept.
  expect(CO().settings.extras.chq).toMatchObject({ w: 178, payX: 0 })
})
