/*
 * Checks the interest on overdue invoices: how many days count, on which amount, and what earlier
 * notes have charged already. The clock stands at 30 June 2026 and is moved on where a later
 * charge is needed. Invoices and interest notes are stored like other documents, and
 * `interestRows` is then read again, so a note shows its effect through the stored documents.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { xset } from '../../core/settings/extras'
import { openStore, storeWith } from '../../core/store'
import { type Doc, docTotals } from '../../core/trade/documents'
import { heldBack } from '../../core/trade/held'
import { install as billing } from '../../documents/billing'
import { binDocument, restoreDocument } from '../../documents/changes/binning'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { interestByCustomer, interestNote, interestRows } from './interest'

beforeAll(billing)

let company: Company
beforeEach(() => {
  // Fakes the date alone, so timers run as usual. The function returned below is run by Vitest
  // after each test and brings the real clock back.
  vi.useFakeTimers({ now: new Date('2026-06-30T09:00'), toFake: ['Date'] })
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal', disc: 5 }], settings: { taxRate: 0 } })
  openStore(storeWith(company))
  return () => vi.useRealTimers()
})

/**
 * The due date is set after `makeDocument`, so it holds whatever that proposes.
 */
function invoice(price: number, due: string, content: Partial<Doc> = {}) {
  const party = { partyId: 'amal', partyName: 'Amal' }
  const lines = [{ desc: 'Goods', qty: 1, price, tax: 0 }]
  return storeDocument(company, {
    ...makeDocument(company, 'TI', { date: '2026-05-01', ...party, lines, ...content }),
    due,
  })
}
const interest = (asof?: string) => interestRows(company, asof).map(({ days, already, int }) => [days, already, int])
const charge = () => storeDocument(company, interestNote(company, 'amal'))

test('interest begins after the due date and the days of grace', () => {
  invoice(10_000, '2026-05-31')
  invoice(2500, '2026-05-16')
  invoice(100_000, '2026-06-30')
  // 10,000 × 12 % × 30 / 365 = 98.63 and 2,500 × 12 % × 45 / 365 = 36.99. The third invoice is due
  // today and bears nothing yet.
  expect(interest()).toEqual([
    [30, 0, 98.63],
    [45, 0, 36.99],
  ])
  xset(company, { intGrace: 30, intRate: 24 })
  // Thirty days of grace use up the first invoice and leave 15 of the 45 days of the second: 2,500
  // × 24 % × 15 / 365 = 24.66.
  expect(interest()).toEqual([[15, 0, 24.66]])
})

test('what money on account covers bears none, and a foreign invoice is converted', () => {
  const payment = { id: 'p', partyId: 'amal', ptype: 'c', date: '2026-05-02', amount: 4000 } as const
  put(company, 'payments', payment)
  invoice(10_000, '2026-05-31')
  // The 4,000 on account leaves 6,000 to bear interest for 30 days.
  expect(interest()).toEqual([[30, 0, 59.18]])
  put(company, 'payments', { ...payment, amount: 10_000 })
  expect(interest()).toEqual([])
  invoice(1000, '2026-05-31', { cur: 'USD', rate: 3.6725 })
  // 1,000 × 3.6725 × 12 % × 30 / 365
  expect(interest()).toEqual([[30, 0, 36.22]])
  expect(docTotals(company, interestNote(company, 'amal')).total).toBe(36.22)
})

test('what was held back bears interest from its release on', () => {
  const { id } = invoice(10_000, '2026-05-31')
  const released = { docId: id, date: '2026-06-20', amount: -4000 }
  const kept = { docId: id, date: '2026-05-01', amount: 4000 }
  // This list is shared by the whole program, so the entry is taken off again when the test ends,
  // also when it fails.
  heldBack.push({ of: 'customers', docs: () => [id], held: () => [kept, released] })
  onTestFinished(() => void heldBack.pop())
  // 6,000 for 30 days and 4,000 for 10.
  expect(interest()).toEqual([[30, 0, 72.33]])
})

test('each invoice pays for each day once, also on a note for several', () => {
  invoice(10_000, '2026-05-31')
  invoice(2500, '2026-05-16')
  const note = charge()
  expect([docTotals(company, note).total, note.lines.map(({ spec }) => spec)]).toEqual([
    135.62,
    ['AED 10,000.00 overdue 30 days @ 12% p.a.', 'AED 2,500.00 overdue 45 days @ 12% p.a.'],
  ])
  // What the note charged moves from the last figure to the middle one, and the days stay.
  expect(interest()).toEqual([
    [30, 98.63, 0],
    [45, 36.99, 0],
  ])
  expect(charge).toThrow('No interest is left to charge')
  vi.setSystemTime(new Date('2026-07-10T09:00'))
  charge()
  const sum = [...interestByCustomer(company).values()].flat().reduce((sum, { already }) => sum + already, 0)
  // 40 days of the one and 55 of the other.
  expect(sum).toBeCloseTo((10_000 * 0.12 * 40 + 2500 * 0.12 * 55) / 365, 1)
})

test('a note that waits for approval has charged it; a deleted one frees it, and comes back only while nobody else did', () => {
  invoice(10_000, '2026-05-31')
  const note = charge()
  put(company, 'docs', { ...note, appr: 'pending' })
  // The days count as charged before the note is approved, so a second note can't take them
  // meanwhile.
  expect(interest()).toEqual([[30, 98.63, 0]])
  binDocument(company, note.id)
  expect(interest()).toEqual([[30, 0, 98.63]])
  const second = charge()
  expect(() => restoreDocument(company, note.id)).toThrow(`Already billed on ${second.number}`)
})

test('a note that left comes back only while no later one charged its days, and the next month is charged as ever', () => {
  invoice(10_000, '2026-05-31')
  const june = charge()
  vi.setSystemTime(new Date('2026-07-30T09:00'))
  charge()
  binDocument(company, june.id)
  // Charges the 30 days that the deleted note freed, although a later note already covers the 30
  // after them. Bringing the first one back would charge June twice.
  const again = charge()
  expect(() => restoreDocument(company, june.id)).toThrow(`Already billed on ${again.number}`)
  expect(interest()).toEqual([[60, 197.26, 0]])
  vi.setSystemTime(new Date('2026-08-29T09:00'))
  charge()
  // A third period of 30 days adds 98.63 to 197.26, and nothing is left over or charged twice.
  expect(interest()[0]).toEqual([90, 295.89, 0])
})
