/*
 * Checks the text of a message and the links made from it, then how phone numbers get their
 * country's code.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { Doc } from '../../core/trade/documents'
import { chatLink, mailLink, messageFor, waNum } from './messages'

const invoice: Doc = {
  id: 'd1',
  type: 'TI',
  number: 'TI-1',
  date: '2026-01-31',
  cur: 'KWD',
  partyName: 'Amal',
  taxInc: true,
  lines: [{ desc: 'Pen', qty: '3', price: 1.05, disc: 10, tax: 5 }],
}
/**
 * The payment of 1 must not lessen the total in the message. `$&` is there because `replace` gives
 * it a meaning in replacement texts; it has to come out as written.
 */
const company = newCompany({
  docs: [invoice],
  payments: [{ id: 'p', docId: 'd1', date: '2026-01-31', amount: 1 }],
  settings: { name: 'Shop', mailBody: '{total} $& {customer}' } as never,
})

test('a message tells the total of the paper, and its links hold nothing but what was written', () => {
  const message = messageFor(company, invoice)
  // 3.15 with tax is 3 without; less 10 % that is 2.7, and with 0.135 tax 2.835.
  expect(message.body).toMatch(/2\.835.* \$& Amal$/)
  const link = mailLink({ to: 'a@b.example,c@d.example?bcc=spy@e.example', subj: 'A&B', body: '1+1 #2\n' })
  expect(link).toBe('mailto:a@b.example,c@d.example%3Fbcc%3Dspy@e.example?subject=A%26B&body=1%2B1%20%232%0A')
  expect(chatLink(company, '+971 (50) 12-34', 'a&b')).toBe('https://wa.me/971501234?text=a%26b')
  // Local numbers of mobiles get their country; others stay as they are.
  const dialled = (country: string, ...phones: string[]) =>
    phones.map(phone => waNum(newCompany({ settings: { country } }), phone))
  // 04 123 4567 is no mobile number, so it only loses its blanks.
  expect(dialled('AE', '050 123 4567', '501234567', '00971501234567', '04 123 4567')).toEqual([
    ...['971501234567', '971501234567', '971501234567', '041234567'],
  ])
  expect(dialled('SA', '050 123 4567')).toEqual(['966501234567'])
  // The second has the digits of an Indian mobile, but its plus sign says that a country is
  // already there, so no 91 is added.
  expect(dialled('IN', '98765 43210', '+98 765 43210')).toEqual(['919876543210', '9876543210'])
  expect(dialled('PK', '0300-1234567', '+92 300 1234567')).toEqual(['923001234567', '923001234567'])
})
