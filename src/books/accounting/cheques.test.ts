import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { sampleCo } from '../../core/sample/sample'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { custBalance } from '../../core/trade/parties'
import { docBalance, type Payment } from '../../core/trade/payments'
import { addDays } from '../../core/values/dates'
import { balances, ledgerBal } from '../balances'
import { allLedgers } from '../ledgers'
import { storeVoucher } from '../vouchers'
import { bounce, cheques, unbounce } from './cheques'

const DAY = '2026-03-10'
const invoice: Doc = {
  id: 'd',
  type: 'TI',
  number: 'TI-1',
  date: DAY,
  partyId: 'c',
  partyName: 'Amal',
  lines: [{ desc: 'Work', qty: 1, price: 100, tax: 0 }],
}
const cheque: Payment = {
  id: 'p',
  docId: 'd',
  date: DAY,
  amount: 100,
  method: 'Cheque',
  chqNo: '7',
  accountId: 'acBank',
}

function open() {
  const company = newCompany({ customers: [{ id: 'c', name: 'Amal' }], docs: [invoice], payments: [cheque] })
  openStore(storeWith(company))
  return company
}

test('a bounced cheque paid nothing; when it was good after all, money that came meanwhile is on account', () => {
  const company = open()
  const left = () => [docBalance(company, invoice), custBalance(company, 'c'), ledgerBal(company, 'A:acBank')]
  bounce(company, 'p')
  expect(left()).toEqual([100, 100, 0])
  put(company, 'payments', { ...cheque, id: 'cash', method: 'Cash', chqNo: '' })
  unbounce(company, 'p')
  expect(left()).toEqual([0, -100, 200])
})

test('neither way leads past the lock', () => {
  const company = open()
  // It counts from its own day on.
  put(company, 'payments', { ...cheque, id: 'later', chqDate: addDays(DAY, 1) }, { ...cheque, id: 'back' })
  bounce(company, 'back')
  choose(company, { lockDate: DAY })
  expect(() => bounce(company, 'p')).toThrow('Books are locked')
  expect(() => unbounce(company, 'back')).toThrow('Books are locked')
  bounce(company, 'later')
})

test('a posted voucher moves the ledgers that it names and nothing else; whatever happens, all of them balance', () => {
  const company = sampleCo()
  openStore(storeWith(company))
  const draw = chance()
  const ledgers = allLedgers(company)
  for (let i = 0; i < 200; i++) {
    const before = new Map(balances(company))
    const amount = draw(1, 99_999) / 100
    const [one = '', other = '', third = ''] = Array.from({ length: 3 }, () => ledgers[draw(0, ledgers.length - 1)]?.id)
    const part = Math.round(amount * draw(1, 99)) / 100
    const lines = [
      { acc: one, dr: amount, cr: 0 },
      { acc: other, dr: 0, cr: part },
      { acc: third, dr: 0, cr: Math.round((amount - part) * 100) / 100 },
    ]
    const isReversed = draw(0, 2) === 0
    const date = addDays('2026-01-01', draw(0, 300))
    const revDate = isReversed ? addDays(date, 1) : undefined
    storeVoucher(company, { type: 'JV', number: '', date, narr: '', cc: '', lines, revDate })
    const expected = new Map(before)
    if (!isReversed) for (const { acc, dr, cr } of lines) expected.set(acc, (expected.get(acc) ?? 0) + dr - cr)
    const now = balances(company)
    for (const id of new Set([...expected.keys(), ...now.keys()]))
      expect(now.get(id) ?? 0, id).toBeCloseTo(expected.get(id) ?? 0, 5)
    const payment = cheques(company)[draw(0, cheques(company).length)]
    if (payment) (payment.status === 'bounced' ? unbounce : bounce)(company, payment.id)
    expect([...balances(company).values()].reduce((sum, balance) => sum + balance, 0)).toBeCloseTo(0, 5)
  }
})
