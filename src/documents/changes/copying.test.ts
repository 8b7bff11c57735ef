/*
 * Makes new documents out of old ones by duplicating, converting or filling in lines, and checks
 * what is carried over and what is worked out anew: numbers, dates, parties, prices, taxes, rates
 * and marks. The sources are plain objects that are passed in without being stored in the company.
 * Most tests share one company and its fixtures; the one about exchange rates builds its own,
 * because it adds a rate. Chains such as order, delivery, invoice feed each result into the next
 * call.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { fxAdd } from '../../core/money/rates'
import type { Item } from '../../core/stock/items'
import { openStore, storeWith } from '../../core/store'
import type { Doc, DocLine } from '../../core/trade/documents'
import { nextNumber } from '../../core/trade/numbering'
import { addDays, today } from '../../core/values/dates'
import { blankLine, itemToLine } from '../lines'
import { makeDocument } from '../making'
import { priceByQty } from '../prices'
import { dateChanged, partyChanged, payTermChanged } from './changing'
import { convert, duplicate, fillFrom } from './copying'

/**
 * The figures are told apart on purpose by the tests: 10 is the list price, 9 the price from 10
 * pieces on, 7.35 the cost. Amal's 60 days show up in due dates, and the customer abroad is taxed
 * as an export.
 */
const company = newCompany({
  items: [{ id: 'pen', name: 'Pen', price: 10, cost: 7.35, tiers: '10:9' }],
  customers: [
    { id: 'amal', name: 'Amal', terms: 60 },
    { id: 'oman', name: 'Abroad', vatTreat: 'export' },
  ],
  suppliers: [{ id: 'dana', name: 'Dana' }],
})

/**
 * The pen's price of 9 differs from its list price, so a price that was proposed anew would show.
 * The second line has no item, and so neither a list price nor a cost to fall back on.
 */
const lines = [
  { itemId: 'pen', desc: 'Pen', qty: 2, price: 9, disc: 5, tax: 5, taxCat: 'S' as const },
  { desc: 'Work', qty: 1, price: 40, disc: 5, tax: 5 },
]
const party = { partyName: 'Amal', partyAddr: 'Dubai', partyPhone: '050', partyTax: '100' }
const source = (type: string, more: Partial<Doc> = {}): Doc => ({
  id: 'old',
  type,
  number: `${type}-7`,
  date: '2020-01-01',
  due: '2020-01-09',
  lines,
  stamp: 'PAID',
  discount: 3,
  partyId: 'amal',
  ...party,
  wh: 'wh1',
  status: 'sent',
  ptx: '00000000',
  ...more,
})
const prices = ({ lines }: Doc) => lines.map(({ price, disc, tax }) => [price, disc, tax])

test('a copy says the same, but is a document of its own', () => {
  const own = { from: 'q', appr: 'pending', approval: {}, apprOk: 'Sara', uuid: 'u', einv: {}, hl: '#fde047' }
  const marks = { ...own, draftOnly: true, opening: true, subId: 's', subKey: 'k', icLink: {}, versions: [{}], ext: {} }
  // What modules add to documents is copied, unless they say otherwise.
  const said = { dropShip: true, photos: [{ src: 'data:', caption: 'Front' }], pw: { salt: 's' }, pdfs: [{}] }
  const copy = duplicate(company, source('TI', { ...marks, ...said } as object))
  expect(copy).toMatchObject({
    ...said,
    ...party,
    lines,
    stamp: 'PAID',
    status: 'draft',
    number: nextNumber(company, 'TI'),
  })
  for (const key of Object.keys(marks)) expect(copy).not.toHaveProperty(key)
  // The source was due eight days after its date. The copy ignores that and counts Amal's 60 days
  // from today.
  expect([copy.date, copy.due]).toEqual([today(), addDays(today(), 60)])
  expect(copy.lines).not.toBe(lines)
})

test('a document leads to the next one', () => {
  const invoice = convert(company, source('QT'), 'TI')
  expect(invoice).toMatchObject({ ...party, from: 'old', ref: 'QT-7', stamp: '', discount: 3, status: 'draft' })
  expect(prices(invoice)).toEqual(lines.map(({ price, disc, tax }) => [price, disc, tax]))
  // A reference that the source already has wins over its number; QT-7 above stood in only because
  // there was none.
  expect(convert(company, source('QT', { ref: 'PO 12' }), 'TI').ref).toBe('PO 12')

  const delivery = convert(company, invoice, 'DN')
  expect(delivery.lines.map(({ tax }) => tax)).toEqual([0, 0])
  // The delivery shows no tax, yet invoicing it has to bring back the 5 of each line.
  expect(prices(convert(company, delivery, 'TI'))).toEqual(prices(invoice))
})

test.each(['amal', 'oman'])('what is delivered to %s is invoiced as it was ordered', partyId => {
  const [pens, work] = lines.map(line => ({ ...line, tax: 0 }))
  const order = source('SO', {
    partyId,
    lines: [
      { ...pens, qty: 50, price: 8 },
      { ...work, tax: 12 },
    ] as DocLine[],
  })
  const delivery = convert(company, order, 'DN')
  const [delivered] = delivery.lines as [DocLine]
  delivered.qty = 20
  // Twenty pens would reach the tier price of 9, but the 8 that was agreed in the order has to
  // survive the changed quantity.
  priceByQty(company, delivery, delivered)
  const another = { ...blankLine(company, delivery), qty: 10 }
  itemToLine(company, delivery, another, company.items[0] as Item)
  // This line was never ordered, so it gets what holds today: 9 for 10 pieces, no discount and the
  // usual tax.
  priceByQty(company, delivery, another)
  delivery.lines.push(another)
  // For Amal the ordered lines keep their own taxes, 0 and 12, and only the added one is taxed at
  // 5. For the export even the 12 gives way to 0.
  const taxes = partyId === 'amal' ? [0, 12, 5] : [0, 0, 0]
  expect(prices(convert(company, delivery, 'TI'))).toEqual([
    [8, 5, taxes[0]],
    [40, 5, taxes[1]],
    [9, 0, taxes[2]],
  ])
})

test('what a customer orders is bought at its cost, taxed here, from whoever sells it', () => {
  const agreement = { notes: 'Thank you for your business!', terms: 'No returns', payTerm: 'Net 7 days' }
  const order = source('SO', { partyId: 'oman', ptx: '00000001', cur: 'USD', rate: 3.675, ...agreement })
  const abroad = { ...order, lines: lines.map(line => ({ ...line, tax: 0, taxCat: 'Z' as const })) }
  const purchase = convert(company, abroad, 'PO')
  expect(purchase).toMatchObject({ partyId: '', partyName: '', partyPhone: '', discount: 0, ptx: '00000000' })
  // The standard notes are dropped when the side changes, along with the terms agreed with the
  // customer. Notes that somebody wrote himself are kept, as the next check shows.
  expect([purchase.notes, purchase.terms, purchase.payTerm]).toEqual(['', '', undefined])
  expect(convert(company, { ...order, notes: 'By crane' }, 'PO').notes).toBe('By crane')
  // The pen costs 7.35, which at a rate of 3.675 is 2 in the order's currency. The work has no
  // item and keeps its 40. Both lose the customer's discount and are taxed at 5, though the order
  // had no tax.
  const bought = [
    [2, 0, 5],
    [40, 0, 5],
  ]
  expect(prices(purchase)).toEqual(bought)
  // A bill follows what was agreed with the supplier.
  const agreed = source('PO', { partyId: 'dana' })
  // An order and its bill are on the same side, so price and discount stay. The reference is left
  // empty for the supplier's own number.
  const bill = convert(company, agreed, 'PB')
  expect([bill.ref, prices(bill)]).toEqual(['', prices(agreed)])
})

test('a credit note begins without what its invoice says of paying it', () => {
  const invoice = source('TI', { terms: 'Payment due within 15 days', payTerm: 'Net 15 days', notes: 'By crane' })
  for (const note of [convert(company, invoice, 'CN'), makeDocument(company, 'CN', { partyId: 'amal' })])
    expect([note.terms, note.payTerm]).toEqual(['', ''])
  expect(duplicate(company, source('CN', { terms: 'Goods stay here' })).terms).toBe('Goods stay here')
})

test('a payment term that names its days tells when to pay, unless somebody typed that', () => {
  const doc = makeDocument(company, 'TI', { date: '2026-01-01' })
  // Changes the document first and then calls the handler with the value before, which it needs to
  // tell whether the due date was a computed one.
  const due = (change: Partial<Doc>) => {
    const before = { ...doc }
    Object.assign(doc, change)
    if (change.payTerm !== undefined) payTermChanged(company, doc, before.payTerm ?? '')
    if (change.date) dateChanged(company, doc, before.date)
    if (change.partyId) partyChanged(company, doc, before.partyId ?? '')
    return doc.due
  }
  // The calls run from left to right on the same document: 1 January plus 30 days, then 2 January
  // plus 30. Amal's 60 days don't count while the term names its own.
  expect([due({ payTerm: 'Net 30 days' }), due({ date: '2026-01-02' }), due({ partyId: 'amal' })]).toEqual([
    '2026-01-31',
    '2026-02-01',
    '2026-02-01',
  ])
  expect(duplicate(company, doc).due).toBe(addDays(today(), 30))
  // What names no days leaves it to the customer.
  expect(due({ payTerm: 'Cash on delivery' })).toBe('2026-03-03')
  // 20 January isn't what the term before would have given, so it counts as typed and isn't moved
  // to 9 January.
  expect(due({ due: '2026-01-20', payTerm: 'Net 7 days' })).toBe('2026-01-20')
})

test('lines of another document bring what their prices mean, and a party where there is none', () => {
  const quotation = source('QT', { cur: 'USD', rate: 3.6725, taxInc: true })
  const doc = makeDocument(company, 'TI', { partyName: 'Somebody', ref: 'Mine' })
  fillFrom(company, doc, quotation)
  expect(doc).toMatchObject({ lines, cur: 'USD', rate: 3.6725, taxInc: true, partyName: 'Somebody', ref: 'Mine' })
  const empty = makeDocument(company, 'DN')
  fillFrom(company, empty, quotation)
  expect(empty).toMatchObject({ ...party, partyId: 'amal', ref: 'QT-7', from: 'old' })
  expect(empty.lines.map(({ tax }) => tax)).toEqual([0, 0])
})

test('what follows a foreign document has the rate of its own day, as far as one is known', () => {
  const company = newCompany({})
  openStore(storeWith(company))
  const order = source('SO', { cur: 'USD', rate: 3.6, rateDate: '2020-01-01', rateSrc: 'manual' })
  const next = () => {
    const filled = makeDocument(company, 'TI')
    fillFrom(company, filled, order)
    return [duplicate(company, order), convert(company, order, 'TI'), filled].map(({ rate, rateDate }) => [
      rate,
      rateDate,
    ])
  }
  // Without a known rate, the one of the source stays together with its date in each of the three
  // ways.
  expect(next()).toEqual(Array(3).fill([3.6, '2020-01-01']))
  fxAdd(company, { cur: 'USD', date: '2020-01-02', rate: 3.7 })
  // The date that comes along is that of the rate found, not today.
  expect(next()).toEqual(Array(3).fill([3.7, '2020-01-02']))
})

test('a sale abroad is marked as an export, whatever way its customer came', () => {
  const abroad = makeDocument(company, 'TI', { partyId: 'oman' })
  const filled = makeDocument(company, 'TI', { ptx: '01000000' })
  fillFrom(company, filled, source('QT', { partyId: 'oman' }))
  const home = makeDocument(company, 'TI', { partyId: 'amal' })
  // The export mark is added to the marks that are there: 01000000 becomes 01000001.
  expect([abroad, filled, home].map(({ ptx }) => ptx)).toEqual(['00000001', '01000001', '00000000'])
  expect(makeDocument(company, 'PO', { partyId: 'oman' }).ptx).toBe('00000000')
})
