import { expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { makeDocument } from '../making'
import { addCharge, addItems, copiedRows, pasteRows, scanItem } from './adding'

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
  for (const code of ['629100', ' hb-12', 'TP9', 'HB-12', '  ']) scanItem(company, doc, code)
  expect(said(doc)).toEqual([
    ['bolt', 'Bolt M12', 3, 'pcs', 10],
    ['tape', 'Tape', 1, 'roll', 4],
  ])
  expect(() => scanItem(company, doc, 'X-9')).toThrow('No item with code x-9')
})

test('a carton has a barcode of its own, and a line of its own', () => {
  const doc = makeDocument(company, 'TI')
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
  addItems(company, doc, new Map(Object.entries({ bolt: 50, tape: 0, gone: 3 })))
  expect(said(doc)).toEqual([
    ['bolt', 'Bolt M12', 50, 'pcs', 8],
    ['tape', 'Tape', 1, 'roll', 4],
  ])
})

test('cells are read as spreadsheets copy them', () => {
  expect(copiedRows('Pipe 1/2"\t2\r\n"Door,\n36"" wide"\t1\t\n\n"Best" glue\t3')).toEqual([
    ['Pipe 1/2"', '2'],
    ['Door, 36" wide', '1', ''],
    [''],
    ['"Best" glue', '3'],
  ])
})

test('pasted rows become lines, with amounts as people write them', () => {
  const doc = makeDocument(company, 'TI')
  const rows = [
    'Delivery\t20\tpcs\t1,250.50',
    '\t5\tpcs\t1',
    'bolt m12\t10',
    'T-1\t١٢\tbox\t1.250,50',
    'Land\t\t\t12,34,567',
  ]
  expect(pasteRows(company, doc, rows.join('\n'))).toBe(4)
  const lines = [
    ['', 'Delivery', 20, 'pcs', 1250.5],
    ['bolt', 'Bolt M12', 10, 'pcs', 9],
    ['tape', 'Tape', 12, 'box', 1250.5],
    ['', 'Land', 1, 'pcs', 1234567],
  ]
  expect(said(doc)).toEqual(lines)
  // Nothing of what can't be taken whole.
  openStore(storeWith(company))
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u', name: 'Omar', rights: { price: 0 } }] })
  signInAs('u')
  for (const [text, fault] of [
    ['Glue\t2\nDoor\tmany', '“many” is no number: Qty of Door'],
    ['Tape\t1\troll\t4\nTape\t1\troll\t3', 'Your user cannot change prices'],
  ] as const)
    expect(() => pasteRows(company, doc, text)).toThrow(fault)
  expect(said(doc)).toEqual(lines)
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
  expect(charged('c1')).toEqual(['Insurance 1 0 Z', 'Packaging 1 0 Z'])
})
