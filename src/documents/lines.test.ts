/*
 * Checks how lines get their price, discount, tax, unit and expiry date when something around them
 * changes. Most tests use one small company and make documents of their own, then call the
 * functions directly and compare the changed line. Several expectations are sequences on the same
 * line, so their order matters: each step starts from what the one before left.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Item } from '../core/stock/items'
import { type Doc, type DocLine, lineCalc } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { partyChanged } from './changes/changing'
import { batchChanged, blankLine, itemToLine, retax, setTaxCat } from './lines'
import { makeDocument } from './making'
import { priceByQty, priceFor, setUnit } from './prices'

/**
 * The tiers are out of order on purpose, and two of them must be ignored: at 9 pieces the price is
 * still 10, neither the 1 of “0:1” nor the 0 of “5:0”.
 */
const pen = { id: 'pen', name: 'Pen', unit: 'pcs', price: 10, cost: 6, tiers: '10:9, 50:8, 0:1, 5:0' }
const cap = { id: 'cap', name: 'Cap', price: 3.335, tax: 0 }
/**
 * The percentage applies to items without a price of their own in the list. For Amal 50 pens cost
 * 8 less 10%, which is 7.2, while a cap costs exactly 2.
 */
const list = { id: 'list', name: 'Friends', pct: -10, items: { cap: 2 } }
const customers: Party[] = [
  { id: 'amal', name: 'Amal', priceList: 'list', disc: 4 },
  { id: 'badr', name: 'Badr' },
  { id: 'oman', name: 'Abroad', vatTreat: 'export' },
]
const company = newCompany({ items: [pen, cap], customers, settings: { priceLists: [list] } })

test.each([
  [pen, 9, 'badr', 10],
  [pen, 10, 'badr', 9],
  [pen, 49.5, 'badr', 9],
  [pen, 50, 'badr', 8],
  [pen, 50, 'amal', 7.2],
  [cap, 50, 'amal', 2],
  [cap, 1, 'badr', 3.335],
])('%j: %d for %s at %d', (item, qty, id, price) => {
  const customer = customers.find(party => party.id === id)
  expect(priceFor(company, item, qty, customer)).toBe(price)
})

test('a line is priced in the unit and the currency that it is in', () => {
  const priceOf = (type: string, content: Partial<Doc>, line: Partial<DocLine>) => {
    const doc = makeDocument(company, type, content)
    const priced = { ...blankLine(company, doc), itemId: 'pen', ...line }
    priceByQty(company, doc, priced)
    return priced.price
  }
  // One unit of 12 pieces reaches the tier from 10, so the price is 12 × 9 = 108 and not 120.
  expect(priceOf('TI', {}, { qty: 1, uf: 12 })).toBe(108)
  // 10 / 3.6725 is about 2.7229, rounded to two decimals.
  expect(priceOf('TI', { cur: 'USD', rate: 3.6725 }, { qty: 1 })).toBe(2.72)
  // This currency has three decimals: 10 / 11.94 is about 0.8375 and becomes 0.838.
  expect(priceOf('TI', { cur: 'KWD', rate: 11.94 }, { qty: 1 })).toBe(0.838)
  // A purchase starts from the cost. Neither the sales tiers nor the price already on the line
  // matter, and a quantity may be text.
  expect(priceOf('PO', {}, { qty: '60', price: 5 })).toBe(6)
})

test('goods come into stock at their cost, also where the prices of a purchase include the tax', () => {
  const doc = makeDocument(company, 'PB', { taxInc: true })
  const [line] = doc.lines as [DocLine]
  itemToLine(company, doc, line, pen)
  // Rounding to nine decimals hides the remainder that dividing by 1.05 can leave. With 5% inside
  // the price, a cost of 6 is shown as 6.3 and its net is 6 again.
  const found = () => [line.price, Number(lineCalc(line, doc.taxInc).net.toFixed(9))]
  expect(found()).toEqual([6.3, 6])
  // Without tax nothing has to be added to the cost, so the proposed price falls back to 6.
  setTaxCat(company, doc, line, 'Z')
  expect(found()).toEqual([6, 6])
  // What the supplier asks stays.
  line.price = 5.9
  setTaxCat(company, doc, line, 'S')
  expect(line).toMatchObject({ tax: 5, price: 5.9 })
})

test('another unit has another price, and takes an agreed one along', () => {
  const uoms = [
    { u: 'carton', f: 12 },
    { u: 'box', f: 7 },
  ]
  const units = newCompany({ items: [{ ...pen, uoms }] })
  const doc = makeDocument(units, 'TI')
  const line: DocLine = { ...blankLine(units, doc), qty: 1 }
  itemToLine(units, doc, line, { ...pen, uoms })
  // Sets the unit letter by letter, as the field does while somebody types. The unfinished words
  // are unknown units, and passing through them must not spoil the price.
  const type = (text: string) => {
    for (let at = 1; at <= text.length; at++) setUnit(units, doc, line, text.slice(0, at))
    return [line.uf, line.price]
  }
  // 12 of them have a volume price.
  expect([type('Carton'), type('pcs')]).toEqual([
    [12, 108],
    [undefined, 10],
  ])
  // No proposed price, so it is taken as agreed and converted per piece: 7 × 10.01 = 70.07 and 12
  // × 10.01 = 120.12. An unknown unit counts as single pieces.
  line.price = 10.01
  expect([type('box'), type('carton'), type('thing'), type('box')]).toEqual([
    [7, 70.07],
    [12, 120.12],
    [undefined, 10.01],
    [7, 70.07],
  ])
  // The line is in boxes of 7 here. A piece is 100 / 7 = 14.2857, and 7 of those would only make
  // 99.9999, yet going back has to give 100.
  line.price = 100
  expect([type('pcs'), type('box')]).toEqual([
    [undefined, 14.2857],
    [7, 100],
  ])
  // An agreed price of 0 is a price too, and must not be replaced by the proposed 108.
  line.price = 0
  expect(type('carton')).toEqual([12, 0])
})

test('another item leaves nothing of the one before but what the customer asked for', () => {
  const doc = makeDocument(company, 'TI', { partyId: 'amal' })
  const line: DocLine = { ...blankLine(company, doc), qty: '50', batch: 'B-7', uf: 12, spec: 'Red', lref: 'DO-1' }
  // The old factor of 12 has to go before the price is proposed. Only then are 50 single pens
  // priced, at 8 less 10%.
  itemToLine(company, doc, line, pen)
  expect(line).toMatchObject({
    desc: 'Pen',
    spec: '',
    qty: '50',
    price: 7.2,
    disc: 4,
    tax: 5,
    taxCat: 'S',
    lref: 'DO-1',
  })
  expect(line).not.toHaveProperty('batch')
  expect(line).not.toHaveProperty('uf')
})

test('the discount of an item comes and goes with it, unless the customer has one of his own', () => {
  const [bolt, nut] = [
    { id: 'bolt', name: 'Bolt', price: 5, disc: 10 },
    { id: 'nut', name: 'Nut', price: 5 },
  ]
  const shop = newCompany({ items: [bolt, nut], customers })
  const doc = makeDocument(shop, 'TI', { partyId: 'badr' })
  const [line] = doc.lines as [DocLine]
  const choose = (item: Item) => {
    itemToLine(shop, doc, line, item)
    return line.disc
  }
  const sellTo = (partyId: string) => {
    // The former party has to be handed over, because its usual discount tells whether the one on
    // the line was typed.
    const before = doc.partyId ?? ''
    doc.partyId = partyId
    partyChanged(shop, doc, before)
    return line.disc
  }
  expect([choose(bolt), choose(nut), choose(bolt), sellTo('amal'), sellTo('badr')]).toEqual([10, 0, 10, 4, 10])
  // 7 is nobody's usual discount, so it counts as typed and survives other items and another
  // customer.
  line.disc = 7
  expect([choose(nut), choose(bolt), sellTo('amal')]).toEqual([7, 7, 7])
  const bill = makeDocument(shop, 'PB')
  itemToLine(shop, bill, bill.lines[0] as DocLine, bolt)
  expect(bill.lines[0]?.disc).toBe(0)
})

test('a new batch doesn’t keep the expiry date of one that its name begins with', () => {
  const item = { id: 'milk', name: 'Milk', track: true, openQty: 5, openBatch: 'L1', openExp: '2026-09-01' }
  const dairy = newCompany({ items: [item] })
  const line: DocLine = { itemId: 'milk', qty: 1, exp: '2026-12-24' }
  // Typing L12 passes through L1. “L” is unknown and leaves the typed date; “L1” brings its own;
  // “L12” is unknown again, and the date borrowed from L1 is emptied.
  const expiries = ['L', 'L1', 'L12'].map(batch => {
    const before = line.batch ?? ''
    line.batch = batch
    batchChanged(dairy, line, before)
    return line.exp
  })
  expect(expiries).toEqual(['2026-12-24', '2026-09-01', ''])
})

test('lines are taxed as their document and its party ask for', () => {
  const doc = makeDocument(company, 'TI', { partyId: 'badr' })
  const items = [pen, cap].map(item => {
    const line = blankLine(company, doc)
    itemToLine(company, doc, line, item)
    return line
  })
  doc.lines = [...items, { qty: 1, desc: 'By hand', tax: 12 }, { qty: 1, desc: 'Exempt', tax: 0, taxCat: 'E' }]
  // Writes category and rate of each line together, such as S5; a line without a category shows
  // the rate alone.
  const taxes = () => doc.lines.map(({ tax, taxCat }) => `${taxCat ?? ''}${tax}`).join(' ')
  const change = (content: Partial<Doc>) => {
    const before = { ...doc }
    // The copy is shallow and shares its lines with the document. That is enough, as retax reads
    // only the type, party and marks of the former state.
    Object.assign(doc, content)
    retax(company, doc, before)
    return taxes()
  }
  expect(taxes()).toBe('S5 Z0 12 E0')
  expect(change({ partyId: 'amal' })).toBe('S5 Z0 12 E0')
  expect(change({ type: 'DN' })).toBe('S0 Z0 0 E0')
  // What is invoiced from a delivery paper is taxed as it was agreed.
  expect(change({ type: 'PL' })).toBe('S0 Z0 0 E0')
  // The rates come back from agreedTax, where they were put when the prices went. Without it the
  // 12 typed by hand would have become 5.
  expect(change({ type: 'TI' })).toBe('S5 Z0 12 E0')
  expect(change({ partyId: 'oman', ptx: '01000001' })).toBe('Z0 Z0 Z0 Z0')
  expect(blankLine(company, doc)).toMatchObject({ tax: 0, taxCat: 'Z' })
  // An export overwrites the lines for good: the typed 12 and the exemption don't return, and
  // lines without an item get the default rate and no category.
  expect(change({ partyId: 'badr' })).toBe('S5 Z0 5 5')
  // Only the mark of the export is taken away; the other one that was set stays.
  expect(doc.ptx).toBe('01000000')
  // Anybody's goods may be exported.
  doc.ptx = '00000001'
  expect(blankLine(company, doc)).toMatchObject({ tax: 0, taxCat: 'Z' })
})
