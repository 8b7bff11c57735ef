/*
 * Tests the voucher dialog from the outside: entry by keyboard, the choice of ledgers for a contra
 * voucher, and what changing the date or saving an older voucher does. Every test gets a new
 * company and no open dialogs, but handlers are installed only once.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { byId, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { listen, render, trigger } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { ledgerBal } from '../balances'

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  closeAllModals()
  openStore(storeWith(newCompany({ customers: [{ id: 'c', name: 'Cash & Carry' }] })))
  render()
})

const focused = () => document.activeElement as HTMLInputElement
/**
 * Each key is a whole field: its text replaces the value of the focused field, then Enter moves
 * on. The word "Enter" stands for pressing it without typing. The focus is asked for anew each
 * time because Enter may have moved it.
 */
function type(...keys: string[]) {
  for (const key of keys) {
    if (key !== 'Enter') {
      focused().value = key
      trigger('input', focused())
    }
    focused().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  }
}

test('a voucher is posted by keyboard alone', async () => {
  await run('vchModal', '', 'JV')
  enter(document.querySelector('#vch-narr'))
  // After the debit of 1,200 the credit field is skipped and the next ledger follows. There, Enter
  // on the empty debit leads to the credit, and Enter on the last empty ledger leads to the save
  // button.
  type('Rent of March', 'rent', '1,200', 'main bank', 'Enter', '1200', 'Enter')
  expect(focused().textContent).toBe('Save voucher')
  focused().click()
  expect([said(), CO().vouchers[0]?.narr]).toEqual(['Voucher saved', 'Rent of March'])
  // Debits are positive and credits negative in `ledgerBal`.
  expect(['X:Rent', 'A:acBank'].map(id => ledgerBal(CO(), id))).toEqual([1200, -1200])
})

test('money changes its place between cash and banks only', async () => {
  await run('vchModal', '', 'CON')
  enter(document.querySelector('#vch-lines input'))
  // The customer "Cash & Carry" matches this text as well, but isn't in a cash or bank group and
  // so must not be offered.
  focused().value = 'cash'
  trigger('input', focused())
  expect(texts('[role="option"]')).toEqual(['Cash in hand Cash-in-hand'])
})

test('a number follows its year, and a change keeps what others noted meanwhile', async () => {
  await run('vchModal', '', 'JV')
  await run('vchSet', 'date', '2031-12-31')
  expect(document.querySelector<HTMLInputElement>('#vch-number')?.value).toBe('JV-2031-0001')
  closeAllModals()

  const lines = [
    { acc: 'A:acBank', dr: 5, cr: 0 },
    { acc: 'SUSP', dr: 0, cr: 5 },
  ]
  // The lines balance at 5 on each side, and the voucher starts with a day of reversal that the
  // test takes away again.
  const voucher = { id: 'v', type: 'JV' as const, number: 'JV-1', date: '2026-03-01', narr: '', cc: '', lines }
  put(CO(), 'vouchers', { ...voucher, revDate: '2026-04-01' })
  await run('vchModal', 'v')
  // The stored voucher changes while the dialog is open, as when somebody ticks it in the bank
  // reconciliation.
  put(CO(), 'vouchers', { ...voucher, revDate: '2026-04-01', clearedIn: { acBank: '2026-03-02' } })
  await run('reverseVch', false)
  await run('saveVch')
  // The tick survives because just the changes of the dialog are laid over the stored record.
  // `toEqual` treats an undefined `revDate` like a missing one.
  expect(byId(CO().vouchers, 'v')).toEqual({ ...voucher, clearedIn: { acBank: '2026-03-02' } })
})
