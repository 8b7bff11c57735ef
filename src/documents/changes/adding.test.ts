/*
 * Checks how scanned codes, chosen items, pasted rows and charges become lines of a document. The
 * documents are made but not stored, so the tests can share one company, and `said` reduces their
 * lines to the fields that matter.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { makeDocument } from '../making'
import { addCharge, addItems, scanItem } from './adding'
import { pasteRows } from './pasting'

/**
 * The carton's code begins with the whole barcode of the bolt, so a match on the beginning alone
 * would find the wrong item.
 */
const company = newCompany({
  items: [
    { id: 'bolt', name: 'Bolt M12', code: 'HB-12', sku: '629100', unit: 'pcs', price: 10, tiers: '10:9,50:8' },
    { id: 'tape', name: 'Tape', code: 'T-1', sku: 'Tp9', unit: 'roll', price: 4 },
    { id: 'box', name: 'Boxed', code: '629200', price: 2, uoms: [{ u: 'carton', f: 12, sku: '629100-C' }] },
  ],
})
const said = (doc: ReturnType<typeof makeDocument>) =>
  doc.lines.map(({ itemId, desc, qty, unit, price }) => [itemId, desc, qty, unit, price])

test('a scanned code is found in any case, and counts on the line of its item', () => {
  const doc = makeDocument(company, 'TI')
  // Three of these codes mean the bolt, hence 3 on its line; the blank one adds nothing.
  for (const code of ['629100', ' hb-12', 'TP9', 'HB-12', '  ']) scanItem(company, doc, code)
  expect(said(doc)).toEqual([
    ['bolt', 'Bolt M12', 3, 'pcs', 10],
    ['tape', 'Tape', 1, 'roll', 4],
  ])
  expect(() => scanItem(company, doc, 'X-9')).toThrow('No item with code x-9')
})

test('a carton has a barcode of its own, and a line of its own', () => {
  const doc = makeDocument(company, 'TI')
  // Lines are matched by item and unit factor, so cartons of 12 don't count on the line of single
  // pieces. Their price is 12 × 2 = 24.
  for (const code of ['629200', '629100-c', '629100-C']) scanItem(company, doc, code)
  pasteRows(company, doc, 'Boxed\t3\tCarton')
  expect(said(doc)).toEqual([
    ['box', 'Boxed', 1, '', 2],
    ['box', 'Boxed', 2, 'carton', 24],
    ['box', 'Boxed', 3, 'Carton', 24],
  ])
  expect(doc.lines.map(({ uf }) => uf)).toEqual([undefined, 12, 12])
})

test('many items take the place of blank lines, at the price of their quantity', () => {
  const doc = makeDocument(company, 'TI')
  // 50 bolts reach the tier `50:8`, a quantity of 0 becomes 1, and an id without an item is
  // skipped.
  addItems(company, doc, new Map(Object.entries({ bolt: 50, tape: 0, gone: 3 })))
  expect(said(doc)).toEqual([
    ['bolt', 'Bolt M12', 50, 'pcs', 8],
    ['tape', 'Tape', 1, 'roll', 4],
  ])
})

test('charges are taxed as the company chose, and not at all for customers abroad', () => {
  const customers = [{ id: 'c1', name: 'Ken', vatTreat: 'export' as const }]
  const firm = newCompany({ customers, settings: { chargeTax: { ins: true, pack: false } } })
  const charged = (partyId?: string) => {
    const doc = makeDocument(firm, 'TI', partyId ? { partyId } : {})
    for (const kind of ['ins', 'pack'] as const) addCharge(firm, doc, kind)
    return doc.lines.map(({ desc, qty, tax, taxCat }) => [desc, qty, tax, taxCat].join(' '))
  }
  expect(charged()).toEqual(['Insurance 1 5 S', 'Packaging 1 0 E'])
  // The category that the customer brings goes before the company's choice, so both charges get Z.
  expect(charged('c1')).toEqual(['Insurance 1 0 Z', 'Packaging 1 0 Z'])
})
