/*
 * Pastes text as spreadsheets copy it and checks the lines that come of it. copiedRows is tested
 * alone for its quoting rules; the other tests go through pasteRows, which writes to the document
 * passed in. The expected values cover finding items, reading numbers, guessing columns and
 * refusing a paste as a whole.
 */
import { afterEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { makeDocument } from '../making'
import { copiedRows, pasteRows } from './pasting'

// One test signs in a user without the right to set prices, and the tests after it paste prices.
afterEach(() => signInAs(''))

const company = newCompany({
  items: [
    { id: 'bolt', name: 'Bolt M12', code: 'HB-12', sku: '629100', unit: 'pcs', price: 10, tiers: '10:9,50:8' },
    { id: 'tape', name: 'Tape', code: 'T-1', sku: 'Tp9', unit: 'roll', price: 4 },
  ],
})
const said = (doc: ReturnType<typeof makeDocument>) =>
  doc.lines.map(({ itemId, desc, qty, unit, price }) => [itemId, desc, qty, unit, price])

test('cells are read as spreadsheets copy them', () => {
  // Quotes wrap a cell only if the closing one ends it, so `"Best" glue` keeps its own. A break
  // inside a quoted cell becomes a space, and an empty line gives a row with one empty cell.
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
  // The second row has neither name nor code and is skipped, which leaves four of five.
  expect(pasteRows(company, doc, rows.join('\n'))).toEqual({ count: 4, unread: [] })
  // The quantity is set before the item, so 10 bolts get the tier price 9 instead of 10. Land has
  // no quantity and keeps the 1 of a blank line.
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
  // In both texts the first row is fine and the second fails. Tape at 4 matches the item's own
  // price and needs no right; 3 does.
  for (const [text, fault] of [
    ['Glue\t2\nDoor\tmany', '“many” is no number: Qty of Door'],
    ['Tape\t1\troll\t4\nTape\t1\troll\t3', 'Your user cannot change prices'],
  ] as const)
    expect(() => pasteRows(company, doc, text)).toThrow(fault)
  expect(said(doc)).toEqual(lines)
})

test.each([
  [
    'heads tell the columns',
    ['No.\tItem Description\tUnit\tQTY\tUnit Price (AED)\tDisc %\tAmount', '1\tPipe\tm\t3\t12.50\t\t37.50'],
  ],
  ['a code in front', ['X-9\tPipe\t3\tm\t12.50'], 'X-9 Pipe'],
  ['a number in front', ['1\tPipe\t3\tm\t12.50']],
  ['the currency is named', ['Pipe\t3\tm\tAED 12.50']],
  ['a sum below', ['Pipe\t3\tm\t12.50', 'Total\t\t\t37.50', '\t\tTotal\t37.50']],
  ['no unit', ['Pipe\t3\t12.50\t37.50', 'Total'], 'Pipe', ''],
])('rows are understood as others lay them out: %s', (_, rows, desc = 'Pipe', unit = 'm') => {
  const doc = makeDocument(company, 'TI')
  expect(pasteRows(company, doc, rows.join('\n')).unread).toEqual(rows[0]?.includes('Disc') ? ['Disc %'] : [])
  // Where a row expects no unit, `unit && u` gives an empty string, so the unit a blank line
  // starts with isn't compared.
  expect(said(doc).map(([, name, qty, u, price]) => [name, qty, unit && u, price])).toEqual([[desc, 3, unit, 12.5]])
})

test('a price in another currency isn’t taken for one of the document', () => {
  const doc = makeDocument(company, 'TI')
  const paste = (price: string) => pasteRows(company, doc, `Pipe\t3\t${price}`)
  for (const price of ['USD 12.50', '12.50 $'])
    expect(() => paste(price)).toThrow(`“${price}” isn’t in AED: Price of Pipe`)
  paste('د.إ 12.50')
  // One price only: the two refused pastes left no line behind.
  expect(doc.lines.map(({ price }) => price)).toEqual([12.5])
})
