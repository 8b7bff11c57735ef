/*
 * Checks when a money account may be binned, and what its going and coming back do to the
 * balances. One company is carried through the whole chain, and later steps count on the records
 * that earlier ones left, so their order matters.
 */
import { expect, test } from 'vitest'
import { accBalance } from '../books/balances'
import { newCompany } from '../core/company'
import { binRecord, restoreRecord } from '../core/kinds/recordbin'
import { storeRecord } from '../core/kinds/storing'
import { put, remove } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { today } from '../core/values/dates'
import { binDocument } from '../documents/changes/binning'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { newAccount, newTransfer, storeTransfer } from './accounts'
import { newEntry, payDocument } from './payments/payments'

test('the first account can go while nothing counts in it, and comes back without taking what another one holds', () => {
  const company = newCompany({ customers: [{ id: 'cu', name: 'Amal' }] })
  openStore(storeWith(company))
  binRecord(company, 'accounts', 'acCash')
  // The setting that named the binned account is emptied, while the one for cards keeps its own.
  expect(company.settings.pos).toMatchObject({ cashAcc: '', cardAcc: 'acBank' })
  // It names no account, so it counts in the first one.
  put(company, 'payments', { id: 'p', partyId: 'cu', ptype: 'c', date: today(), amount: 70 })
  // The restored account comes back behind acBank. Were it first again, the payment that names no
  // account would move into it.
  restoreRecord(company, company.binRec[0]?.id ?? '')
  const balances = () => company.accounts.map(({ id }) => [id, accBalance(company, id)])
  expect(balances()).toEqual([
    ['acBank', 70],
    ['acCash', 0],
  ])

  // A new transfer goes from the first account to the second: 70 − 30 leaves 40 in acBank, and
  // acCash gets 30.
  storeTransfer(company, { ...newTransfer(company), amount: '30' })
  expect(balances()).toEqual([
    ['acBank', 40],
    ['acCash', 30],
  ])
  storeRecord(company, 'accounts', { ...newAccount(), id: 'third', name: 'Till' }, {})
  expect(() => binRecord(company, 'accounts', 'acCash')).toThrow('still used by 1 transfer')
  expect(() => binRecord(company, 'accounts', 'acBank')).toThrow('This account has payments. Move them first.')
  const paid = makeDocument(company, 'TI', { partyName: 'Amal', lines: [{ desc: 'Goods', qty: 1, price: 9 }] })
  payDocument(company, storeDocument(company, paid), { ...newEntry(company, 9), accountId: 'third' })
  // The invoice was the only thing paid into the third account, and binned it still holds on to
  // it. Only its removal from the bin lets the account go.
  binDocument(company, paid.id)
  expect(() => binRecord(company, 'accounts', 'third')).toThrow(
    'Documents in the recycle bin have payments in this account.',
  )
  remove(company, 'bin', paid.id)
  binRecord(company, 'accounts', 'third')
  expect(company.accounts).toHaveLength(2)
})
