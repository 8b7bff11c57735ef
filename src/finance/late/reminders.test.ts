/*
 * Checks the wording of reminders and the stamp that goes with them. Due dates are counted from
 * today, so the cases don't age. The second test covers money on account in another currency than
 * the document's.
 */
import { beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { byId } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { addDays, fdate, today } from '../../core/values/dates'
import { reminderFor, stampAsReminder } from './reminders'

/**
 * Of 2.835 a payment of 1 is taken off below, which leaves the 1.835 that the texts name.
 */
const invoice: Doc = {
  id: 'd1',
  type: 'TI',
  number: 'TI-1',
  date: '2026-01-31',
  cur: 'KWD',
  partyName: 'Amal',
  lines: [{ desc: 'Pen', qty: 1, price: 2.835 }],
}
const company = newCompany({
  docs: [invoice],
  payments: [{ id: 'p', docId: 'd1', date: '2026-01-31', amount: 1 }],
})
beforeEach(() => openStore(storeWith(company)))

test('a reminder says what is open and since when, and the paper gets the stamp for it', () => {
  const [late, soon] = [addDays(today(), -10), addDays(today(), 1)]
  const cases = [
    [late, `, which was due on ${fdate(company, late)} (10 days ago).`, 'OVERDUE'],
    [addDays(today(), -1), '(1 day ago).', 'OVERDUE'],
    [soon, `1.835 due on ${fdate(company, soon)}.`, 'REMINDER'],
    ['', 'has a balance of KWD 1.835.', 'REMINDER'],
  ] as const
  // The cases are ten days late, one day late for the singular, due tomorrow, and without a due
  // date.
  for (const [due, text, stamp] of cases) {
    const doc = { ...invoice, due }
    // The dinar sign comes in Arabic script between two direction marks, so it is swapped for
    // plain letters before comparing.
    expect(reminderFor(company, doc).body.replace('\u2068د.ك\u2069', 'KWD')).toContain(text)
    const other = newCompany({ docs: [doc] })
    stampAsReminder(other, 'd1')
    expect([byId(other.docs, 'd1')?.stamp, other.audit.at(-1)?.detail]).toEqual([stamp, `TI-1 · ${stamp}`])
  }
})

test('a reminder asks for nothing that the customer has on account', () => {
  const advance = { id: 'a', partyId: 'amal', date: '2026-01-01', amount: 10 }
  const docs = [{ ...invoice, partyId: 'amal', cur: 'USD', rate: 4 }]
  const remind = (amount: number) =>
    reminderFor(newCompany({ docs, payments: [{ ...advance, amount }] }), docs[0] as Doc).body
  // At a rate of 4 the advance of 10 is worth $ 2.50, which leaves 0.34.
  expect(remind(10)).toContain('has a balance of $ 0.34. We took off $ 2.50 that you have on account.')
  // 12 is worth $ 3.00, more than the invoice, so the call must throw.
  expect(() => remind(12)).toThrow('Nothing is left to be paid of TI-1')
})
