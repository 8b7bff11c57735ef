/*
 * Drives the reconciliation tab through the page as a user would: type a statement balance, tick
 * an entry, read the result. Each test starts with one cheque of 80 received today and a screen
 * that remembers no earlier choice.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { listen, render, trigger } from '../../core/ui/page'
import { CO, forgetScreen } from '../../core/ui/state'
import { run, texts } from '../../core/ui/testing'
import { today } from '../../core/values/dates'
import { install } from '../../modules'

beforeAll(() => {
  install()
  listen()
})
beforeEach(async () => {
  const payment = {
    id: 'p',
    partyId: 'c',
    date: today(),
    amount: 80,
    accountId: 'acBank',
    method: 'Cheque',
    chqNo: '7',
  }
  openStore(storeWith(newCompany({ customers: [{ id: 'c', name: 'Amal' }], payments: [payment] })))
  forgetScreen([])
  render()
  await run('go', 'books')
})

test('only the balance of the statement tells whether an account is reconciled', async () => {
  await run('booksTab', 'recon')
  // A global `match` answers null when neither text is there, which is the state before a balance
  // was typed.
  const said = () =>
    texts('#recon-balances')
      .join()
      .match(/Reconciled ✓|Difference vs statement AED [\d.]+/g)
  const type = async (balance: string) => run('setStatement', balance)
  expect(said()).toBeNull()
  await type('80')
  // Nothing is ticked yet, so the difference is 80 - 0.
  expect(said()).toEqual(['Difference vs statement AED 80.00'])
  const tick = document.querySelector('#main [type=checkbox][id^="recon-"]') as HTMLInputElement
  tick.checked = true
  trigger('change', tick)
  // The tick raises the cleared sum to 80, and 80 - 80 leaves nothing.
  expect(said()).toEqual(['Difference vs statement AED 0.00', 'Reconciled ✓'])
  // The tick stores the statement day, which is today because none was chosen.
  expect(CO().payments[0]?.cleared).toBe(today())
})
