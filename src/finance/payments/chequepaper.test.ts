/*
 * Checks what a cheque says, without a browser: first which payments are added up for it, then how
 * its amount and date are written. The first part runs `chequeOf` on stored payments, the second
 * hands a finished cheque to `chequePaper` and searches its HTML.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { byId } from '../../core/records/records'
import type { Payment } from '../../core/trade/payments'
import { chequeOf, chequePaper } from './chequepaper'

const bill = (id: string, partyName: string, cur = 'AED') => ({
  ...{ id, type: 'PB', number: id, date: '2026-03-01', partyName, cur, rate: cur === 'USD' ? 3.67 : '' },
  lines: [{ desc: 'Goods', qty: 1, price: 1000, tax: 0 }],
})
/**
 * Payments share their cheque number and date unless `more` changes them, which is what makes them
 * one cheque.
 */
const paid = (id: string, docId: string, amount: number, more: Partial<Payment> = {}): Payment => ({
  ...{ id, docId, amount, accountId: 'bank', date: '2026-03-05', chqNo: '000123', chqDate: '2026-03-07', ...more },
})

test('a cheque is for what left the account, over all bills that it paid', () => {
  const company = newCompany({
    docs: [bill('b1', 'شركة الأمل'), bill('b2', 'شركة الأمل'), bill('b3', 'Other'), bill('usd', 'Abroad', 'USD')],
    payments: [
      ...[paid('p1', 'b1', 1000), paid('p2', 'b2', 250.5), paid('p3', 'b3', 77)],
      ...[paid('old', 'b1', 5, { chqDate: '2025-03-07' }), paid('p4', 'usd', 1000, { chqNo: '', rate: 3.6725 })],
    ],
  })
  // For `p2` that is 1000 + 250.5. `p3` has the same number but another payee, and `old` the date
  // of another year. Without a number `p4` stands alone, at its own rate: 1000 × 3.6725, where the
  // rate of the bill would give 3670.
  const of = (id: string) => chequeOf(company, byId(company.payments, id) as Payment)
  expect(of('p2')).toEqual({ payee: 'شركة الأمل', amount: 1250.5, date: '2026-03-07', chqNo: '000123' })
  expect(of('p4').amount).toBe(3672.5)
})

test.each([
  ['AED', 2, 1250.5, 'Dirhams One thousand two hundred and fifty and fifty fils only'],
  ['KWD', 3, 1250.055, 'One thousand two hundred and fifty and fifty-five fils only'],
  ['OMR', 3, 12.5, 'Twelve and five hundred baisa only'],
  ['SAR', 2, 12.5, 'Twelve and fifty halala only'],
  ['INR', 2, 12.5, 'Twelve and fifty paise only'],
  ['PKR', 2, 12, 'Twelve only'],
])('%s in words', (currency, decimals, amount, words) => {
  // The decimals decide what the fraction means: with three, .055 is fifty-five fils, and 12.5 is
  // five hundred baisa.
  const company = newCompany({ settings: { currency, decimals } })
  const cheque = { payee: 'A & B', amount, date: '2026-03-07', chqNo: '', crossed: false }
  const paper = chequePaper(company, cheque).text
  expect(paper).toContain(`>${words}<`)
  expect(paper).toContain('>A &amp; B<')
  // Each digit of the day in its own box.
  expect([...paper.matchAll(/left: (\d+)mm; --down: 12mm">(\d)</g)].map(([, left, digit]) => [left, digit])).toEqual(
    [...'07032026'].map((digit, box) => [String(132 + 5 * box), digit]),
  )
})
