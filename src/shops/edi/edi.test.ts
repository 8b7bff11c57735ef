/*
 * Tests the EDI round trip between a retail chain and the company: an ORDERS text goes in through
 * ediTake, the sales order becomes an invoice, and the message ediInvoic writes is read back. The
 * reading is done by readStrictly, a parser that shares no code with segments.ts, so an error in
 * writing can't hide behind the same error in reading. Besides the syntax it checks the counts and
 * sums of the message, and returns the figures for the tests to compare. Company and store are
 * built anew before each test, because taking orders and making documents changes them.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { type Doc, type DocContent, type DocLine, docTotals } from '../../core/trade/documents'
import { binDocument } from '../../documents/changes/binning'
import { convert } from '../../documents/changes/copying'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { ediInvoic } from './invoic'
import { ediOrders, ediTake } from './orders'
import { ediText, westernBytes } from './segments'

const US = '6291041500008'
const CHAIN = '6297000001017'
const PEN = '6291041500213'
const BOX = '16291041500210'

let company: Company
beforeEach(() => {
  // The two items cover both kinds of code: the pen has barcodes for the piece and for the box of
  // 12, the map has just the code M-1. Their taxes of 5 and 0 show whether tax stays with its
  // line.
  company = newCompany({
    customers: [{ id: 'chain', name: 'Big Stores', gln: CHAIN, disc: 10 }],
    items: [
      { id: 'pen', code: 'P-1', sku: PEN, name: 'Pen', price: 12, tax: 5, uoms: [{ u: 'box', f: 12, sku: BOX }] },
      { id: 'map', code: 'M-1', name: 'Map', price: 8, tax: 0 },
    ],
    settings: { country: 'AE', currency: 'AED', gln: US, taxId: '100123456700003' },
  })
  openStore(storeWith(company))
})

/** What the segments of the message hold: elements, with ":" between components. "-" is left out. */
const FORMATS: Record<string, string> = {
  UNB: 'a4:n1 n13:n2 n13:n2 n6:n4 an..14',
  UNH: 'an..14 an..6:an..3:an..3:an..2:an..6',
  BGM: 'n3 an..35 n1',
  DTM: 'n3:n8:n3',
  RFF: 'a2:an..35',
  NAD: 'a2 n13:-:n1',
  CUX: 'n1:a3:n1',
  LIN: 'n..6 - an..35:a2',
  IMD: 'a1 - -:-:-:an..35:an..35',
  QTY: 'n2:n..15',
  MOA: 'n..3:n..18',
  PRI: 'a3:n..15',
  TAX: 'n1 a3 - - -:-:-:n..17',
  UNS: 'a1',
  UNT: 'n..6 an..14',
  UNZ: 'n..6 an..14',
}
/**
 * IMD may be missing, because a description without a writable letter gives no segment. The three
 * MOA after UNS are the totals.
 */
const ORDER = /^UNB UNH BGM DTM (RFF )?NAD NAD (RFF )?CUX (LIN (IMD )?QTY MOA PRI TAX )+UNS MOA MOA MOA UNT UNZ$/

/**
 * Turns a format such as an..14 into a pattern of 1 to 14 letters, and n13 into one of exactly 13.
 * Sign and decimal point count toward the length of a number, so -12.50 takes six.
 */
function fits(part: string, format: string): boolean {
  if (format === '-') return part === ''
  const [, kind, upTo, size] = /^(an|n|a)(\.\.)?(\d+)$/.exec(format) ?? []
  const letters = { an: '[ -~\\u00a0-\\u00ff]', a: '[A-Z]', n: '[-.\\d]' }[kind as 'an']
  return new RegExp(`^${letters}{${upTo ? '1,' : ''}${size}}$`).test(part)
}

/** Reads an INVOIC message letter by letter, and refuses whatever its rules don't know. */
function readStrictly(bytes: Uint8Array) {
  const text = new TextDecoder('latin1').decode(bytes)
  expect(text.slice(0, 9)).toBe("UNA:+.? '")
  // Three levels deep: segments, their elements, and the components of those. A segment starts as
  // [['']], so that the next letter has a component to go to.
  const segments: string[][][] = []
  let segment = [['']]
  const letters = text.slice(9)
  for (let at = 0; at < letters.length; at++) {
    const letter = letters[at] as string
    // A line break is accepted between segments, not inside one.
    if (letter === '\n') expect(segment).toEqual([['']])
    else if (letter === "'") {
      segments.push(segment)
      segment = [['']]
    } else if (letter === '+') segment.push([''])
    else if (letter === ':') segment.at(-1)?.push('')
    else {
      const parts = segment.at(-1) as string[]
      // The letter after ? is taken as it is, and ++at steps over it so that the loop can't read
      // it as a mark: ?+ adds a plus and starts no new element.
      parts.push(`${parts.pop()}${letter === '?' ? letters[++at] : letter}`)
    }
  }
  // Anything left here would be a segment without its closing apostrophe.
  expect(segment).toEqual([['']])
  const tags = segments.map(([[tag = ''] = []]) => tag)
  // Has to come before the formats are looked up: a tag that passes ORDER has an entry in FORMATS.
  expect(tags.join(' ')).toMatch(ORDER)
  for (const [[tag = ''] = [], ...elements] of segments) {
    const formats = (FORMATS[tag] as string).split(' ').map(element => element.split(':'))
    // A part beyond the format is held to "-" and must be empty. Parts left out at the end aren't
    // noticed, which lets LIN stand without a code.
    const wrong = elements.filter((parts, at) => parts.some((part, i) => !fits(part, formats[at]?.[i] ?? '-')))
    expect([tag, wrong]).toEqual([tag, []])
  }
  const all = (tag: string): string[][][] =>
    segments.filter(([head]) => head?.[0] === tag).map(([, ...elements]) => elements)
  const [head, tail, end] = [all('UNB')[0], all('UNT')[0], all('UNZ')[0]]
  // UNT counts the segments from UNH to itself, so UNB and UNZ are taken off.
  expect(tail?.[0]).toEqual([String(segments.length - 2)])
  expect(end).toEqual([['1'], head?.[4]])
  const money = all('MOA').map(([[kind, amount = ''] = [] as string[]]) => [kind, Number(amount), amount] as const)
  // Three decimals remove the binary remainder of the adding, and still keep the smallest coin of
  // a currency like KWD.
  const sumOf = (kind: string) =>
    Number(money.reduce((sum, [other, amount]) => sum + (other === kind ? amount : 0), 0).toFixed(3))
  const [total, net, tax] = ['86', '125', '176'].map(sumOf) as [number, number, number]
  expect(sumOf('203')).toBe(net)
  expect(Number((net + tax).toFixed(3))).toBe(total)
  const lines = all('LIN').map((line, at) => {
    // The amounts of the lines come before the three totals, so the MOA at the same position
    // belongs to the line.
    const [qty, price, amount] = [all('QTY'), all('PRI'), all('MOA')].map(rows => Number(rows[at]?.[0]?.[1]))
    // IMD is matched by position, too. A line without a description must be the last of its test,
    // or the names after it would move up by one.
    const name = all('IMD')[at]?.[2] ?? []
    // The price is a rounded quotient: 22.70 for 7 pieces is written as 3.2429, which gives
    // 22.7003 again.
    expect(Math.abs((qty ?? 0) * (price ?? 0) - (amount ?? 0))).toBeLessThan(0.0051)
    return { code: line[2]?.[0], name: name.slice(3).join(''), qty, price, amount }
  })
  return { total, net, tax, lines, refs: all('RFF').map(([ref]) => ref), amounts: money.map(([, , text]) => text) }
}
const written = (doc: Doc) => readStrictly(westernBytes(ediInvoic(company, doc)))

/**
 * The third line names its item in PIA instead of LIN and writes 1,5 with a comma; the fourth has
 * a barcode that no item has. The second message comes from a buyer who isn't linked.
 */
const ORDERS = `UNA:+.? '
UNB+UNOC:3+${CHAIN}:14+${US}:14+250301:0900+77'
UNH+1+ORDERS:D:96A:UN:EAN008'
BGM+220+PO?+77+9'
DTM+137:20250301:102'
DTM+2:20250314:102'
NAD+BY+${CHAIN}::9'
NAD+DP+6297000001024::9'
CUX+2:AED:9'
LIN+1++${PEN}:EN'
IMD+F++:::Caf? pen'
QTY+21:24'
PRI+AAA:9.50'
LIN+2++${BOX}:EN'
QTY+21:2'
LIN+3'
PIA+1+M-1:SA'
QTY+21:1,5'
PRI+AAB:10'
LIN+4++4006381333931:EN'
IMD+F++:::Buyer?'s café'
QTY+21:1'
PRI+AAA:3'
UNS+S'
UNT+21+1'
UNH+2+ORDERS:D:96A:UN:EAN008'
BGM+220+8+9'
NAD+BY+1234567890123::9'
UNT+4+2'
UNZ+2+77'`

test('an order of a chain becomes a sales order once, and its invoice goes back as a strict reader takes it', () => {
  const text = ediText(westernBytes(ORDERS))
  expect(ediTake(company, text)).toEqual({ made: 1, unlinked: ['1234567890123'], refused: [] })
  expect(ediTake(company, text)).toMatchObject({ made: 0, refused: [] })
  const [order] = company.docs as [Doc]
  expect(order).toMatchObject({ type: 'SO', ref: 'PO+77', date: '2025-03-01', partyId: 'chain', taxInc: false })
  expect(order.notes).toBe('EDI order PO+77 · deliver by 14 Mar 2025 · delivery point 6297000001024')
  // What the chain calls a net price has its discount in it.
  expect(order.lines.map(({ itemId, desc, qty, uf, price, disc }) => [itemId, desc, qty, uf, price, disc])).toEqual([
    ['pen', 'Pen', 24, undefined, 9.5, 0],
    ['pen', 'Pen', 2, 12, 144, 10],
    ['map', 'Map', 1.5, undefined, 10, 10],
    ['', "Buyer's café", 1, undefined, 3, 0],
  ])

  const invoice = storeDocument(company, convert(company, order, 'TI'))
  const { lines, refs, total } = written(invoice)
  expect(refs).toEqual([
    ['ON', 'PO+77'],
    ['VA', '100123456700003'],
  ])
  // The box costs 12 × 12 = 144, so two less 10% come to 259.20. The map's 1.5 × 10 less 10% gives
  // 13.50.
  expect(lines.map(({ code, qty, amount }) => [code, qty, amount])).toEqual([
    [PEN, 24, 228],
    [BOX, 2, 259.2],
    ['M-1', 1.5, 13.5],
    [undefined, 1, 3],
  ])
  // The map bears no tax: 5% of 490.20 is 24.51, and with the 503.70 of the lines the total is
  // 528.21.
  expect(total).toBe(Number((228 + 259.2 + 13.5 + 3 + (228 + 259.2 + 3) * 0.05).toFixed(2)))

  binDocument(company, invoice.id)
  binDocument(company, order.id)
  // An order in the bin still counts as taken.
  expect(ediTake(company, text).made).toBe(0)
  expect(ediTake(company, `UNH+1'BGM+220+9'NAD+BY+${CHAIN}'`).refused).toEqual(['9: Nothing was ordered'])
})

const line = (more: Partial<DocLine>): DocLine => ({ desc: 'Pen', qty: 3, price: 3.33, tax: 5, ...more })
/**
 * The 17 repeats fill 68 letters, so the cut at 70 falls right after "x:" and the last letter kept
 * is one that needs a ? before it.
 */
const LONG = `${'Pen '.repeat(17)}x: and what nobody reads any more`

// In the second case the lines come to 42.59; less the discount of 1.11 that is 41.48, or 9.05 +
// 22.70 + 9.73. Freight of 12.50, tax of 1.59 and rounding of 0.43 bring the total to 56.00. In
// the third, 3 × 10 with 5% inside leaves 28.57.
test.each<[string, Partial<DocContent>, string[]]>([
  ['three equal lines', { lines: [line({}), line({}), line({})] }, ['9.99', '9.99', '9.99']],
  [
    'discounts, freight and a rounded total',
    { lines: [line({ disc: 7 }), line({ qty: 7 }), line({ tax: 0 })], discount: 1.11, shipping: 12.5, round: true },
    ['9.05', '22.70', '9.73', '12.50', '0.43'],
  ],
  [
    'prices with the tax in them',
    { taxInc: true, lines: [line({ price: 10 }), line({ price: 0.35 })] },
    ['28.57', '1.00'],
  ],
  ['a currency of three decimals', { cur: 'KWD', rate: 12, lines: [line({ price: 1.2345 })] }, ['3.704']],
  ['one without cents', { cur: 'JPY', rate: 0.02, lines: [line({ price: 150 })] }, ['450']],
  ['words between lines', { lines: [line({ desc: '# Desk', qty: 0, price: 0 }), line({})] }, ['9.99']],
])('the amounts of an invoice make up its total: %s', (_, content, amounts) => {
  const doc = makeDocument(company, 'TI', { partyId: 'chain', partyName: 'Big Stores', date: '2026-05-10', ...content })
  const found = written(doc)
  expect(found.amounts.slice(0, -3)).toEqual(amounts)
  expect(found.total).toBeCloseTo(docTotals(company, doc).total, 2)
})

test('no letter becomes a mark, whatever somebody called his goods', () => {
  // The wide plus of the second name turns into a plain one, which then needs its ? as well. That
  // works because describe calls western before released.
  const names = ["+1: it's 5+5?", 'Tel – ħ ＋ “Ĩ”', 'قلم\nBlue', LONG, 'قلم']
  const doc = makeDocument(company, 'TI', { partyId: 'chain', lines: names.map(desc => line({ desc })) })
  const { lines } = written({ ...doc, number: "TI'1?" })
  expect(lines.map(({ name }) => name)).toEqual(["+1: it's 5+5?", 'Tel - + "I"', 'Blue', LONG.slice(0, 70), ''])
  // Here the bytes are UTF-8 under UNOW, and the Arabic letters have to survive that the western
  // letters of an invoice can't hold.
  expect(ediOrders(ediText(new TextEncoder().encode("UNB+UNOW:4'UNH+1'LIN+1'IMD+F++:::قلم ?'1?''")))).toMatchObject([
    { lines: [{ name: "قلم '1'" }] },
  ])
})
