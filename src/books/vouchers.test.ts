/*
 * Checks storing, numbering and deleting of vouchers and ledgers against a real company in an open
 * store. Each test opens a fresh company, sends drafts through the same functions that the program
 * uses, and then looks at the company's own lists. Refusals are compared by their text, so changed
 * wording breaks these tests.
 */
import { expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { binRecord } from '../core/kinds/recordbin'
import type { UserLedger, Voucher } from '../core/money/ledgers'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { nextNumber } from '../core/trade/numbering'
import { ledgerBal } from './balances'
import { storeLedger } from './userledgers'
import { storeVoucher } from './vouchers'

function open(parts: Parameters<typeof newCompany>[0] = {}) {
  const company = newCompany(parts)
  openStore(storeWith(company))
  return company
}

type Draft = Omit<Voucher, 'id'>
const draft = (amounts: [acc: string, dr: number, cr: number][], more: Partial<Draft> = {}): Draft => ({
  type: 'JV',
  number: 'JV-2026-0001',
  date: '2026-05-10',
  narr: '',
  cc: '',
  lines: amounts.map(([acc, dr, cr]) => ({ acc, dr, cr })),
  ...more,
})
/** Stores a new one, and answers it. */
function store(company: Company, voucher: Draft): Voucher {
  // What this returns is a message and not the voucher, so the new one is read from the end of the
  // list.
  storeVoucher(company, voucher)
  return company.vouchers.at(-1) as Voucher
}
/**
 * The last two lines have to be dropped on storing: one names no ledger, the other has no amounts.
 * If the 5 without a ledger were kept, 100 against 60 and 40 would no longer balance.
 */
const halves = (whole: number, a: number, b: number) =>
  draft([
    ['X:Rent', whole, 0],
    ['AP_EXP', 0, a],
    ['SUSP', 0, b],
    ['', 5, 0],
    ['SALES', 0, 0],
  ])

test('a voucher is stored when it balances, and moves its numbers on', () => {
  const company = open()
  // 60 and 39.99 make 99.99, which is 0.01 short of 100.
  expect(() => storeVoucher(company, halves(100, 60, 39.99))).toThrow(
    'Debit and credit must be equal (difference AED 0.01)',
  )
  expect(() => storeVoucher(company, draft([['X:Rent', 9, 0]]))).toThrow('Add at least two ledgers with amounts')
  expect(() => storeVoucher(company, { ...halves(100, 60, 40), date: '' })).toThrow('Enter the date')
  // A refused voucher leaves no trace, not even in the audit.
  expect([company.vouchers, company.audit]).toEqual([[], []])

  const stored = store(company, { ...halves(100, 60, 40), number: 'JV-2026-0040' })
  expect(stored.lines).toHaveLength(3)
  expect(nextNumber(company, 'JV', '2026-05-10')).toBe('JV-2026-0041')
  // The id is known now, so this replaces the voucher instead of adding a second one.
  storeVoucher(company, { ...stored, narr: 'Changed' })
  expect(company.vouchers).toEqual([{ ...stored, narr: 'Changed' }])
  binRecord(company, 'vouchers', stored.id)
  expect([company.vouchers.length, company.binRec[0]?.label]).toEqual([0, 'JV-2026-0040'])
  expect(company.audit.map(({ action }) => action)).toEqual(['Voucher saved', 'Voucher saved', 'Voucher deleted'])
})

test('amounts have the decimals of the company', () => {
  const company = open({ settings: { currency: 'KWD', currencySymbol: 'KWD', decimals: 3 } })
  // 0.5 and 0.499 are 0.001 short of 1. With two decimals 0.499 would become 0.50, and the voucher
  // would pass.
  expect(() => storeVoucher(company, halves(1, 0.5, 0.499))).toThrow('difference KWD 0.001')
})

test('a ledger stays while the books need it', () => {
  const company = open()
  const ledger: Omit<UserLedger, 'id'> = { name: ' Van ', group: 'fixed', opening: -500, note: '' }
  expect(() => storeLedger(company, { ...ledger, name: ' ' })).toThrow('Name the ledger')
  const { id } = storeLedger(company, ledger)
  expect(id).toMatch(/^L:./)
  // An opening balance has its other side in OPEN_EQ, so -500 here makes 500 there.
  expect([ledgerBal(company, id), ledgerBal(company, 'OPEN_EQ')]).toEqual([-500, 500])
  expect(() => binRecord(company, 'ledgers', id)).toThrow('This ledger has an opening balance')
  // With the opening at zero, the voucher stored next is the one reason left to keep the ledger.
  storeLedger(company, { ...ledger, id, opening: 0 })
  const voucher = store(
    company,
    draft([
      [id, 5, 0],
      ['AP_EXP', 0, 5],
    ]),
  )
  expect(() => binRecord(company, 'ledgers', id)).toThrow('This ledger is used in vouchers')
  // A memo isn't posted, so the ledger is free again although the voucher still names it.
  storeVoucher(company, { ...voucher, memo: true })
  binRecord(company, 'ledgers', id)
  expect(company.binRec).toMatchObject([{ tb: 'ledgers', label: 'Van' }])
})

test('whoever may only look changes nothing, whichever way he comes', () => {
  const company = open()
  // Stored before anyone signs in, so that there is something the viewer could change or delete.
  const stored = store(company, halves(100, 60, 40))
  chooseMeta({ login: true, users: [{ ...newUser('Viewer'), id: 'u', perms: { books: 'view' } }] })
  signInAs('u')
  expect(() => storeVoucher(company, stored)).toThrow('You can only view Accounting')
  expect(() => storeLedger(company, { name: 'Van', group: 'fixed', opening: 0, note: '' })).toThrow('only view')
  expect(() => binRecord(company, 'vouchers', stored.id)).toThrow('Not allowed for your user')
})
