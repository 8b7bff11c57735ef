/*
 * Checks the lead times that suppLeads gives for each supplier, from an order to its first live
 * bill. One test spells out a few documents with the figures they must give. The other draws many
 * documents and finds each first bill by walking through the days of the month. Both fill a
 * company through doc, which supplies whatever a case leaves unsaid.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { chance } from '../core/sample/chance'
import type { Doc } from '../core/trade/documents'
import { suppLeads } from './leadtimes'

const doc = (id: string, type: string, date: string, more: Partial<Doc> = {}): Doc => ({
  ...{ id, type, date, number: id, partyId: 'mills', partyName: 'Mills', lines: [] },
  ...more,
})

test('an order took as long as its first bill, also over the goods received; what isn’t billed says nothing yet', () => {
  const docs = [
    doc('po1', 'PO', '2026-03-01', { due: '2026-03-10' }),
    doc('b1', 'PB', '2026-03-11', { from: 'po1' }),
    doc('b2', 'PB', '2026-03-05', { from: 'po1', status: 'cancelled' }),
    doc('po2', 'PO', '2026-03-02', { due: '2026-03-03', extra: { deliver: '2026-03-20' } }),
    doc('b3', 'PB', '2026-03-20', { from: 'po2' }),
    doc('po3', 'PO', '2026-03-05'),
    doc('po4', 'PO', '2026-03-06', { partyId: 'works', partyName: 'Works' }),
    doc('b4', 'PB', '2026-03-06', { from: 'po4', partyId: 'works' }),
  ]
  const suppliers = [{ id: 'mills', name: 'Mills LLC' }]
  // The first order took 10 days and missed its due day. The second took 18, but came on its
  // delivery date, which counts before due: on average 14 days, and 50 percent on time. Works
  // agreed on no day, so it has no percentage, and its name comes from the order.
  expect(suppLeads(newCompany({ docs, suppliers }), '2026-03-01', '2026-03-31')).toEqual([
    { supplierId: 'mills', name: 'Mills LLC', n: 2, min: 10, max: 18, avg: 14, onTime: 50 },
    { supplierId: 'works', name: 'Works', n: 1, min: 0, max: 0, avg: 0, onTime: undefined },
  ])
})

test('lead times are the same when the days are counted one by one', () => {
  const draw = chance()
  // Orders fall on days 1 to 9 and bills on 10 to 28, so no bill precedes its order, and lengths
  // are plain differences of day numbers within one month.
  const day = (from: number, to: number) => `2026-03-${String(draw(from, to)).padStart(2, '0')}`
  const docs = Array.from({ length: 60 }, (_, at) => [
    doc(`po${at}`, 'PO', day(1, 9), { partyId: `s${draw(0, 3)}` }),
    ...Array.from({ length: draw(0, 3) }, (_, n) => doc(`b${at}-${n}`, 'PB', day(10, 28), { from: `po${at}` })),
  ]).flat()
  const counted: Record<string, number[]> = {}
  for (const order of docs.filter(({ type }) => type === 'PO')) {
    const came = (date: string) => docs.some(({ from, date: day }) => from === order.id && day === date)
    for (let day = 1; day <= 28; day++) {
      if (!came(`2026-03-${String(day).padStart(2, '0')}`)) continue
      counted[order.partyId ?? ''] = [...(counted[order.partyId ?? ''] ?? []), day - Number(order.date.slice(8))]
      break
    }
  }
  const found = suppLeads(newCompany({ docs }), '2026-03-01', '2026-03-31')
  // The loop below walks through found, so a supplier missing from it would go unnoticed without
  // this.
  expect(found).toHaveLength(Object.keys(counted).length)
  for (const { supplierId, n, avg, min, max } of found) {
    const days = counted[supplierId] ?? []
    const sum = days.reduce((sum, each) => sum + each, 0)
    expect([n, min, max, avg]).toEqual([days.length, Math.min(...days), Math.max(...days), sum / days.length])
  }
})
