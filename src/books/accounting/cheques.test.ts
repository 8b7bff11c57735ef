/*
 * Checks what bouncing a cheque, and taking that back, does to documents, parties, the bank and
 * reports. The first tests use one small company with an invoice of 100 paid by a cheque of 100,
 * and compare balances after each step. Later ones lock the day of the cheque, so that its money
 * must be reversed by a second entry on an open day. The last two run over a larger company in
 * three currencies and over 200 drawn vouchers, where they compare whole sets of ledgers.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { newCompany } from '../../core/company'
import { choose, put, remove } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { sampleCo } from '../../core/sample/sample'
import { openStore, storeWith } from '../../core/store'
import { chequeState } from '../../core/trade/cheques'
import type { Doc } from '../../core/trade/documents'
import { expBalance } from '../../core/trade/expenses'
import { custBalance, suppBalance } from '../../core/trade/parties'
import { freeOnAccount } from '../../core/trade/partymoves'
import { docBalance, type Payment } from '../../core/trade/payments'
import { addDays, today } from '../../core/values/dates'
import { changePayment, deletePayment } from '../../finance/payments/payments'
import { buildReport } from '../../reports/reports'
import { install as ageing } from '../../reports/trade/ageing'
import { install as payments } from '../../reports/trade/payments'
import { install as statements } from '../../reports/trade/statements'
import { balances, bankLines, ledgerBal } from '../balances'
import { allLedgers } from '../ledgers'
import { storeVoucher } from '../vouchers'
import { bounce, cheques, unbounce } from './cheques'
import { setCleared } from './clearing'
import { reconciled, toReconcile } from './reconciliation'

// buildReport is asked below for statements, ageing and payment lists, so the reports have to be
// installed before the first test.
beforeAll(() => {
  for (const install of [ageing, payments, statements]) install()
})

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

/**
 * Builds a company anew and opens a store for it, so that no test sees the payments another one
 * has added.
 */
function open() {
  const company = newCompany({ customers: [{ id: 'c', name: 'Amal' }], docs: [invoice], payments: [cheque] })
  openStore(storeWith(company))
  return company
}

test('a bounced cheque paid nothing; when it was good after all, money that came meanwhile is on account', () => {
  const company = open()
  // What the invoice still needs, what the customer owes and what the bank holds, read afresh at
  // each call.
  const left = () => [docBalance(company, invoice), custBalance(company, 'c'), ledgerBal(company, 'A:acBank')]
  bounce(company, 'p')
  expect(left()).toEqual([100, 100, 0])
  // The cash pays the invoice while the cheque counts as bounced. Once the cheque is good again,
  // 200 has come in for an invoice of 100: nothing is due, the customer stands at -100 and the
  // bank at 200.
  put(company, 'payments', { ...cheque, id: 'cash', method: 'Cash', chqNo: '' })
  unbounce(company, 'p')
  expect(left()).toEqual([0, -100, 200])
})

test('one cheque over several invoices bounces whole, with what it left on account, and is good again whole', () => {
  const company = open()
  const other = { ...invoice, id: 'd2', number: 'TI-2', partyName: 'Amal, as it was called' }
  put(company, 'docs', other)
  // The first three parts share number and customer, and make up one cheque of 100 + 100 + 30 =
  // 230. The one of 7 has the same number but another party, so it must stay in the bank when the
  // rest bounces.
  put(company, 'payments', [
    { ...cheque, id: 'p2', docId: 'd2' },
    { ...cheque, id: 'rest', docId: undefined, partyId: 'c', ptype: 'c', amount: 30 },
    { ...cheque, id: 'others', docId: undefined, partyId: 'x', ptype: 'c', amount: 7 },
  ])
  const left = () => [
    docBalance(company, invoice),
    docBalance(company, other),
    custBalance(company, 'c'),
    ledgerBal(company, 'A:acBank'),
  ]
  bounce(company, 'p2')
  expect(left()).toEqual([100, 100, 200, 7])
  // Any part stands for the whole cheque: it bounced through p2 and comes back through the part on
  // account. The bank then has 230 + 7 = 237, and the customer is 30 ahead.
  unbounce(company, 'rest')
  expect(left()).toEqual([0, 0, -30, 237])
  // With the day locked, the parts stay and entries of the opposite amount are added a day later.
  // The balances must come out the same as when the parts themselves were marked.
  choose(company, { lockDate: DAY })
  bounce(company, 'p', addDays(DAY, 1))
  expect(left()).toEqual([100, 100, 200, 7])
})

test('the same holds for a cheque that paid an expense', () => {
  const company = open()
  const rent = { id: 'e', number: 'EXP-1', date: DAY, category: 'Rent', supplierId: 's', lines: [{ price: 100 }] }
  put(company, 'suppliers', { id: 's', name: 'Badr' })
  put(company, 'expenses', rent)
  const given = { ...cheque, id: 'out', docId: undefined, expId: 'e' }
  put(company, 'payments', given)
  // Here the money goes out. The cash of 100 settles the expense in the meantime, so the cheque,
  // once good again, leaves 100 free with the supplier, whose balance is then -100.
  bounce(company, 'out')
  put(company, 'payments', { ...given, id: 'cash', method: 'Cash', chqNo: '' })
  unbounce(company, 'out')
  expect([expBalance(company, rent), freeOnAccount(company, 's', 's'), suppBalance(company, 's')]).toEqual([
    0, 100, -100,
  ])
})

test('in a locked day a bounced cheque stays booked, and its money is taken back on an open one', () => {
  const company = open()
  put(company, 'payments', { ...cheque, id: 'before', chqNo: '6', amount: 5 })
  // Bounced while its day is still open, so the payment itself carries the mark. Taking that back
  // would change a locked day, which is why it is refused after the lock.
  bounce(company, 'before')
  choose(company, { lockDate: DAY })
  expect(() => unbounce(company, 'before')).toThrow('Books are locked')
  expect(() => bounce(company, 'p', DAY)).toThrow('Books are locked')
  // No day at all, a day before the cheque's own and a day still to come are each refused.
  for (const day of ['', addDays(DAY, -1), addDays(today(), 1)])
    expect(() => bounce(company, 'p', day), day).toThrow('Enter the day on which the cheque came back')
  const back = addDays(DAY, 9)
  bounce(company, 'p', back)
  // The payment stays on its day and brings the balance to 0; the reversal brings it back to 100
  // on the day the cheque returned.
  const { rows } = buildReport(company, 'stmt', { from: DAY, to: back })
  expect(rows.slice(2).map(({ cells }) => cells)).toEqual([
    [DAY, 'TI-1', 'Payment received · Cheque', undefined, 100, 0],
    [back, 'TI-1', 'Cheque bounced · 7', 100, undefined, 100],
  ])
  expect(bankLines(company, 'acBank', DAY, back).map(({ date, narr, amt }) => [date, narr, amt])).toEqual([
    [DAY, 'Amal · chq 7', 100],
    [back, 'Amal · chq 7 · bounced', -100],
  ])
  // Three payments are stored by now, but the reversal does not count as a cheque of its own.
  expect(cheques(company).map(payment => chequeState(company, payment))).toEqual(['bounced', 'bounced'])
  // Both halves say the same until the user says that it was paid after all.
  for (const { id } of company.payments.filter(({ id }) => id !== 'before'))
    for (const change of [deletePayment, changePayment]) expect(() => change(company, id, {})).toThrow('cheque bounced')
  // The reversal now lies in a locked day itself, so it can't be removed. With the lock moved back
  // it can, which leaves the two payments from before.
  choose(company, { lockDate: back })
  expect(() => unbounce(company, 'p')).toThrow('Books are locked')
  choose(company, { lockDate: DAY })
  unbounce(company, 'p')
  expect([docBalance(company, invoice), company.payments.length]).toEqual([0, 2])
})

test.each(['AED', 'INR', 'KWD'] as const)(
  'in %s, cheques that come back after their month was closed leave it as it was, to the coin',
  currency => {
    const [CLOSED, BACK] = ['2025-09-30', '2025-11-12']
    const company = mixedCompany(currency)
    openStore(storeWith(company))
    const isOld = ({ date, status }: Payment) => date <= CLOSED && !status
    const old = company.payments.filter(isOld)
    // Leaves out each line whose place divides by three, so that some amounts stay unticked. The
    // others are cleared by turns on BACK and on CLOSED, within the closed period and after it.
    const ticked = bankLines(company, 'acBank', '2025-01-01', BACK).filter(({ src }, at) => src?.k === 'pay' && at % 3)
    setCleared(
      company,
      'acBank',
      ticked.map((line, at) => [line, at % 2 ? CLOSED : BACK]),
    )
    choose(company, { closedTo: CLOSED })

    const period = { from: '2025-01-01', to: CLOSED }
    const rows = (key: string, filter = {}) => buildReport(company, key, { ...period, ...filter }).rows
    // All that the books and reports say of the closed period. It is taken before and after the
    // bouncing and must not differ.
    const told = () => ({
      ledgers: balances(company, undefined, CLOSED),
      customers: company.customers.map(({ id }) => rows('stmt', { party: id })),
      suppliers: company.suppliers.map(({ id }) => rows('sstmt', { supp: id })),
      ageing: [rows('aging'), rows('paging')],
      money: [rows('payrep'), rows('paymade')],
      bank: bankLines(company, 'acBank', '2025-01-01', CLOSED),
      reconciled: [reconciled(company, 'acBank', CLOSED), toReconcile(company, 'acBank', '2025-08-01', CLOSED)],
    })
    const [before, ledgers] = [told(), balances(company)]
    // One call bounces a whole cheque, so a later id of the same cheque finds nothing left to do
    // and returns.
    for (const { id } of old) bounce(company, id, BACK)
    expect(told()).toEqual(before)

    // By now, all is as if nobody had paid.
    const unpaid = mixedCompany(currency)
    // The ids are those of the first company, so mixedCompany has to build the same records each
    // time for one currency.
    remove(
      unpaid,
      'payments',
      old.map(({ id }) => id),
    )
    const compare = (expected: Map<string, number>) => {
      const now = balances(company)
      // Goes through the ledgers of both sides, so that one missing from either counts as 0
      // instead of being passed over.
      for (const id of new Set([...now.keys(), ...expected.keys()]))
        expect(now.get(id) ?? 0, id).toBeCloseTo(expected.get(id) ?? 0, 6)
    }
    // Keeps the loops above from passing merely because there was hardly anything to bounce.
    expect(old.length).toBeGreaterThan(50)
    compare(balances(unpaid))
    for (const doc of company.docs) expect(docBalance(company, doc)).toBeCloseTo(docBalance(unpaid, doc), 6)
    for (const { id } of old) unbounce(company, id)
    compare(ledgers)
  },
)

test('a posted voucher moves the ledgers that it names and nothing else; whatever happens, all of them balance', () => {
  const company = sampleCo()
  openStore(storeWith(company))
  const draw = chance()
  const ledgers = allLedgers(company)
  for (let i = 0; i < 200; i++) {
    const before = new Map(balances(company))
    const amount = draw(1, 99_999) / 100
    const [one = '', other = '', third = ''] = Array.from({ length: 3 }, () => ledgers[draw(0, ledgers.length - 1)]?.id)
    // Rounded to hundredths, with the rest on the third line, so that the voucher balances: 10.01
    // at 33 percent gives 3.30 and 6.71.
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
    // The same ledger may be drawn for two lines, so each line adds to what the one before it
    // left. A voucher with a reversal date is expected to move nothing in the end.
    if (!isReversed) for (const { acc, dr, cr } of lines) expected.set(acc, (expected.get(acc) ?? 0) + dr - cr)
    const now = balances(company)
    for (const id of new Set([...expected.keys(), ...now.keys()]))
      expect(now.get(id) ?? 0, id).toBeCloseTo(expected.get(id) ?? 0, 5)
    // The upper bound is one past the last cheque, so at times none is found and the round goes on
    // without one.
    const payment = cheques(company)[draw(0, cheques(company).length)]
    if (payment) (payment.status === 'bounced' ? unbounce : bounce)(company, payment.id)
    expect([...balances(company).values()].reduce((sum, balance) => sum + balance, 0)).toBeCloseTo(0, 5)
  }
})
