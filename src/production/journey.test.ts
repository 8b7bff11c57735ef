/*
 * Follows one customer order for 20 pallets through planning, buying, subcontracting, three
 * production lots, two deliveries and the supplier's bill, once for each costing method. Every
 * step works on the same company and starts from the figures the step before left, so their order
 * can't change. Between steps `agree` compares the ledgers with the values that stock and work
 * orders give by themselves. Only the cost of the first delivery depends on the method.
 */
import { expect, test, vi } from 'vitest'
import { balances, ledgerBal } from '../books/balances'
import { newCompany } from '../core/company'
import { byId } from '../core/records/records'
import { avgCost, stockSummary } from '../core/stock/costing'
import { stockQty } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { suppBalance } from '../core/trade/parties'
import { today } from '../core/values/dates'
import { convert } from '../documents/changes/copying'
import { makeDocument } from '../documents/making'
import { storeDocument } from '../documents/storing'
import { grnSave } from '../purchasing/receipts'
import { bomSet } from './bom/bom'
import * as changes from './bom/changes'
import * as books from './entries'
import { wipRows } from './entries'
import { oeeRows } from './floor/oee'
import { floorEv } from './floor/operations'
import { woSub } from './floor/subcontracting'
import { woComplete } from './orders/completing'
import { woIssue } from './orders/materials'
import { type WorkOrder, woCost, woRelease } from './orders/orders'
import { mrp, mrpBuy, mrpMake } from './planning/mrp'

for (const module of [books, changes]) module.install()

test.each([
  // The first of 18 pallets cost more than the others: two were lost with them.
  { costMethod: 'avg' as const, first: 10 * 27.8 },
  { costMethod: 'fifo' as const, first: 8 * 31.05 + 2 * 25.2 },
])('from the order of a customer to its delivery, all figures agree: $costMethod', ({ costMethod, first }) => {
  // Only `Date` is faked. The clock stands still until `saw` moves it, which makes the floor
  // minutes exact.
  vi.useFakeTimers({ now: new Date('2027-03-10T06:00'), toFake: ['Date'] })
  const track = true
  const company = newCompany({
    settings: { costMethod, taxRate: 5 },
    customers: [{ id: 'amal', name: 'Amal' }],
    suppliers: [{ id: 'sami', name: 'Sami' }],
    items: [
      { id: 'plank', name: 'Plank', track, cost: 4, openQty: 40, supplierId: 'sami' },
      { id: 'pallet', name: 'Pallet', track, price: 100 },
      { id: 'dust', name: 'Sawdust', track },
    ],
    workCenters: [{ id: 'saw', name: 'Saw', costHr: 30, hrsDay: 8, days: 5 }],
  })
  openStore(storeWith(company))
  /** What is in stock, in work and sold, as the books say, and as stock and orders say themselves. */
  function agree(step: string, ...figures: [stock: number, work: number, sold: number]) {
    const sum = (rows: readonly { value: number }[]) => rows.reduce((sum, { value }) => sum + value, 0)
    const booked = ['STOCK', 'WIP', 'COGS'].map(ledger => ledgerBal(company, ledger))
    // Cost of sales has no second source here, so the booked figure stands in both lists.
    const found = [sum(stockSummary(company)), sum(wipRows(company, today())), booked[2]]
    for (const [at, figure] of figures.entries())
      for (const each of [booked, found]) expect(each[at], `${step}: ${at}`).toBeCloseTo(figure, 6)
    // Debits and credits cancel out over all ledgers.
    expect(
      [...balances(company).values()].reduce((sum, amount) => sum + amount, 0),
      step,
    ).toBeCloseTo(0, 6)
  }
  // Delivers part of the order and invoices it: the order becomes a delivery note with its
  // quantity replaced, and the stored note becomes the invoice.
  const deliver = (order: Doc, qty: number) => {
    const note = convert(company, order, 'DN')
    note.lines = note.lines.map(line => ({ ...line, qty }))
    storeDocument(company, convert(company, storeDocument(company, note), 'TI'))
  }

  bomSet(company, 'pallet', {
    bom: [{ itemId: 'plank', qty: 4 }],
    route: [{ name: 'Cut', wc: 'saw', setup: 0, mins: 12, qc: false }],
    by: [{ itemId: 'dust', qty: 0.5, share: 10 }],
  })
  const wanted = makeDocument(company, 'SO', { partyId: 'amal', partyName: 'Amal' })
  const sale = storeDocument(company, {
    ...wanted,
    lines: [{ itemId: 'pallet', desc: 'Pallet', qty: 20, price: 100 }],
  })
  // 40 planks at 4. An order alone moves no value.
  agree('ordered', 160, 0, 0)

  // 20 pallets need 80 planks; 40 are in stock, so 40 are to be bought. Once both proposals are
  // taken up, nothing is left to plan.
  const planned = () => mrp(company).map(({ id, act, net }) => [id, act, net])
  expect(planned()).toEqual([
    ['pallet', 'make', 20],
    ['plank', 'buy', 40],
  ])
  mrpMake(company, ['pallet'])
  mrpBuy(company, ['plank'])
  expect(planned()).toEqual([])
  const id = company.workOrders[0]?.id ?? ''
  woRelease(company, id)
  // The bought planks are only ordered so far. The refusal must leave stock and work untouched, as
  // the next check shows.
  expect(() => woIssue(company, id, '')).toThrow('Not enough stock: Plank (need 80, have 40)')
  agree('planned', 160, 0, 0)

  const buy = company.docs.at(-1) as Doc
  grnSave(company, { poId: buy.id, date: today(), dn: '', more: false, lines: [{ line: 0, qty: 40 }] })
  const bill = convert(company, byId(company.docs, buy.id) as Doc, 'PB')
  // The bill's price of 6 counts: 40 × 4 + 40 × 6 = 400, or 5 a plank on average.
  storeDocument(company, { ...bill, lines: bill.lines.map(line => ({ ...line, price: 6 })) })
  agree('bought', 400, 0, 0)

  // All 80 planks go into work at once, so their value is 400 under either costing method.
  woIssue(company, id, '')
  const service = woSub(company, id, 'sami', 2)
  agree('issued', 0, 400, 0)
  // Notes the event first and then lets the time pass, so the minutes belong to the state that the
  // event begins.
  const saw = (minutes: number, ...event: [ev: 'start' | 'pause' | 'resume' | 'finish', more?: object]) => {
    floorEv(company, id, 0, ...event)
    vi.setSystemTime(Date.now() + minutes * 60_000)
  }
  // Each pallet takes four planks at 5, 12 minutes at 30 an hour, and 2 for Sami's work if it is good. The sawdust takes
  // a tenth of that over.
  const lots = [
    { good: 8, scrap: 2, stock: 276, work: 200 },
    { good: 5, scrap: 0, stock: 416, work: 100 },
    { good: 5, scrap: 0, stock: 556, work: 0 },
  ]
  // The first lot takes 200 of planks, 60 of time and 16 of service: 276. A tenth, 27.6, goes to
  // the sawdust, and 248.4 / 8 gives 31.05 a pallet. Scrap uses planks and time but earns no
  // service.
  for (const { stock, work, ...counts } of lots) {
    const made = counts.good + counts.scrap
    saw(6 * made, 'start')
    saw(10, 'pause', { reason: 'Machine breakdown' })
    saw(6 * made, 'resume')
    saw(0, 'finish', { qty: made })
    // The lot that leaves nothing in work is the final one and closes the order.
    woComplete(company, id, { ...counts, date: '', batch: '', exp: '', serials: '', final: !work })
    agree(`${stock} made`, stock, work, 0)
  }
  const order = byId(company.workOrders, id) as WorkOrder
  expect(order.outputs.map(({ unit, by }) => [unit, by?.[0]?.value])).toEqual([
    [31.05, 27.6],
    [25.2, 14],
    [25.2, 14],
  ])
  // (8 × 31.05 + 10 × 25.2) / 18 = 27.8. Sawdust is counted on good pallets only: 18 × 0.5 = 9.
  expect([woCost(order)?.unit, avgCost(company, 'pallet'), stockQty(company, 'dust')]).toEqual([
    expect.closeTo(27.8),
    expect.closeTo(27.8),
    9,
  ])

  // 20 pallets at 12 minutes ran 240, with three stops of 10. Availability is 240 / 270, and
  // quality 18 / 20.
  expect(oeeRows(company, today(), today())).toMatchObject([{ wc: 'saw', run: 240, down: 30, A: 8 / 9, P: 1, Q: 0.9 }])

  deliver(sale, 10)
  agree('first delivery', 556 - first, 0, first)
  deliver(sale, 8)
  // All 18 pallets are sold at 500.4 under both methods; the 55.6 left is sawdust.
  agree('second delivery', 55.6, 0, 500.4)
  // Two pallets were lost: they are made again.
  expect(planned()).toEqual([
    ['pallet', 'make', 2],
    ['plank', 'buy', 8],
  ])
  // Credits are negative. 156 is what the lots took over for work: 120 of time and 36 of service.
  expect([stockQty(company, 'pallet'), ledgerBal(company, 'SALES'), ledgerBal(company, 'MFG_ABS')]).toEqual([
    0, -1800, -156,
  ])
  // His bill takes the place of what the goods took over for his work.
  const [owed, spent] = [suppBalance(company, 'sami'), ledgerBal(company, 'PURCH')]
  const served = convert(company, byId(company.docs, service.id) as Doc, 'PB')
  // The purchase order was for 20, but he is paid for the 18 good ones: 36, or 37.8 with 5% tax.
  storeDocument(company, { ...served, lines: served.lines.map(line => ({ ...line, qty: 18 })) })
  expect([suppBalance(company, 'sami') - owed, ledgerBal(company, 'PURCH') - spent]).toEqual([
    expect.closeTo(37.8),
    expect.closeTo(36),
  ])
  // The service is already in the cost of the goods, so the bill must not change stock or cost of
  // sales.
  agree('billed', 55.6, 0, 500.4)
})
