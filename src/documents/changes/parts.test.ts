/*
 * Bills one order in parts and checks what is proposed for the next bill: quantities, discount and
 * shipping. Only stored bills count as parts, so the order of storing, converting and cancelling
 * decides each expected figure. The company and its order are made anew for each test, as the
 * tests write to both the store and the drafts.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { type Doc, docTotals } from '../../core/trade/documents'
import { makeDocument } from '../making'
import { storeDocument } from '../storing'
import { convert, fillFrom } from './copying'

let company: Company
let order: Doc
beforeEach(() => {
  company = newCompany({ items: [{ id: 'pen', name: 'Pen', uoms: [{ u: 'box', f: 12 }] }] })
  openStore(storeWith(company))
  const lines = [
    { desc: '# Office', qty: 0 },
    { itemId: 'pen', desc: 'Pen', qty: 120, price: 10, tax: 5 },
    { desc: 'Work', qty: 1, price: 200, tax: 5 },
  ]
  const content = { partyName: 'Dana', lines, discount: 100, shipping: 50 }
  order = storeDocument(company, makeDocument(company, 'PO', content))
})
/**
 * The heading has quantity 0, so it shows as the leading 0 in the lists below.
 */
const said = ({ lines, discount, shipping }: Doc) => [...lines.map(({ qty }) => qty), discount, shipping]

test('the next bill of an order proposes what those before left of it', () => {
  const first = convert(company, order, 'PB')
  expect(said(first)).toEqual([0, 120, 1, 100, 50])
  Object.assign(first.lines[1] ?? {}, { qty: 72 })
  first.discount = 60
  const stored = storeDocument(company, first)
  const second = convert(company, order, 'PB')
  // Left are 120 - 72 = 48 pens and 100 - 60 = 40 of the discount. Work and shipping were billed
  // in full: the line is gone, the amount is 0.
  expect(said(second)).toEqual([0, 48, 40, 0])
  // The same bill, filled by hand.
  const filled = makeDocument(company, 'PB')
  fillFrom(company, filled, order)
  expect(filled.lines).toEqual(second.lines)
  const total = [first, second].reduce((sum, bill) => sum + docTotals(company, bill).total, 0)
  expect(total).toBeCloseTo(docTotals(company, order).total)
  storeDocument(company, second)
  // Nothing is left now, so the whole order is proposed again.
  expect(said(convert(company, order, 'PB'))).toEqual([0, 120, 1, 100, 50])
  put(company, 'docs', { ...stored, status: 'cancelled' })
  // Without the first bill only the second counts: 120 - 48 = 72 pens, 100 - 40 = 60 discount, and
  // Work and shipping in full.
  expect(said(convert(company, order, 'PB'))).toEqual([0, 72, 1, 60, 50])
})

test('what is left of a box is billed in pieces', () => {
  const boxes = { ...order, id: 'boxes', lines: [{ itemId: 'pen', unit: 'box', uf: 12, qty: 2, price: 120 }] }
  const part = { ...order, id: 'part', type: 'PB', from: 'boxes', lines: [{ itemId: 'pen', qty: 5 }] }
  put(company, 'docs', [boxes, part])
  // Two boxes are 24 pieces, less 5 is 19. As 19 / 12 is no whole number of boxes, the line
  // changes to pieces at 120 / 12 = 10.
  expect(convert(company, boxes, 'PB').lines).toMatchObject([{ qty: 19, unit: 'pcs', price: 10 }])
})
