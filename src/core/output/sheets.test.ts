/*
 * Checks what xlsxBlob writes and what readSheets makes of books, lists and web pages. Most tests
 * write a book and read it back; where looks matter, they open it with hucre or unzip it and
 * search the XML. Others feed the reader files that are damaged, oversized or in old encodings,
 * and expect either cells or a refusal with a clear message.
 */
import { unzipSync, zipSync } from 'fflate'
import { readXlsx, writeXlsx } from 'hucre'
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { amountCell, priceCell, readSheets, type Sheet, xlsxBlob } from './sheets'

const text = (content: string) => new TextEncoder().encode(content)

test('codes, figures and dates come back as what they are', async () => {
  const rows = [
    ['Code', 'Phone', 'Since', 'They owe'],
    ['007', '050 12', new Date('2026-01-31'), 1234.5],
    ['=1+1', '@x', null, -0.1],
  ]
  // None of these four can stand in a cell. They come back as null, and the row after them shows
  // that the blank one keeps its place.
  const unfit = ['', undefined, new Date('soon'), Number.NaN]
  const book = await xlsxBlob([['Customers', [...rows, unfit, rows[1] ?? []]]])
  expect(await readSheets(book)).toEqual([['Customers', [...rows, [null, null, null, null], rows[1]]]])
  // A code that somebody changes in the sheet is still text.
  const { sheets } = await readXlsx(new Uint8Array(await book.arrayBuffer()), { readStyles: true })
  // "@" is the format for text, which keeps the zeros of 007 when somebody types there. The figure
  // in the last cell has no such format.
  expect(['1,0', '1,1', '1,3'].map(cell => sheets[0]?.cells?.get(cell)?.style?.numFmt)).toEqual(['@', '@', undefined])
})

test('a sheet looks like a report: its heads and sums stand out, and amounts have all decimals', async () => {
  // The company counts in three decimals, so its own amounts show three, those in AED two, and
  // prices five.
  const company = newCompany({ settings: { currency: 'KWD', decimals: 3 } })
  const rows = [
    ['Amal’s report'],
    ['Item', 'Amount', 'Qty', 'Since'],
    ['Bolt', amountCell(company, 1234.5), 3, new Date('2026-01-31')],
    ['Nut', amountCell(company, 7, 'AED'), 1.5, null],
    ['Total', priceCell(company, 0.12345), 4.5],
  ]
  // Rows count from 0: the head is row 1, and rows 0 and 4 are bold besides.
  const book = new Uint8Array(await (await xlsxBlob([["Amal's", rows, { head: 1, bold: [0, 4] }]])).arrayBuffer())
  const { sheets } = await readXlsx(book, { readStyles: true })
  const looks = ['0,0', '1,1', '2,0', '2,1', '2,2', '2,3', '3,1', '4,1'].map(place => {
    const { font, numFmt } = sheets[0]?.cells?.get(place)?.style ?? {}
    return [Boolean(font?.bold), numFmt]
  })
  expect(looks).toEqual([
    [true, undefined],
    [true, '#,##0.000'],
    [false, undefined],
    [false, '#,##0.000'],
    [false, undefined],
    [false, 'yyyy-mm-dd'],
    [false, '#,##0.00'],
    [true, '#,##0.00000'],
  ])
  const text = (file: string) => new TextDecoder().decode(unzipSync(book)[file])
  // An apostrophe in the name is doubled inside the quotes. Row 1 counted from 0 is $2:$2 here,
  // and the two rows down to it stay in view.
  expect(text('xl/workbook.xml')).toContain("'Amal''s'!$2:$2")
  expect(text('xl/worksheets/sheet1.xml')).toMatch(/ySplit="2".* fitToWidth="1" fitToHeight="0"/)
  const [[, read] = ['', []]] = await readSheets(new Blob([book]))
  // The formats change only the looks: the cells are still numbers.
  expect(read.slice(2).map(row => row[1])).toEqual([1234.5, 7, 0.12345])
})

test('numbers are what Excel shows where their format changes what they say', async () => {
  // The first two formats change what a number says, so 42 comes back as the text "00042" and 0.07
  // as "7%". The third only adds a zero, so 1.5 stays a number.
  const formats = ['00000', '0.0%', '0.00']
  const cells = new Map(formats.map((numFmt, column) => [`0,${column}`, { style: { numFmt } }]))
  const book = await writeXlsx({ sheets: [{ name: 'A', rows: [[42, 0.07, 1.5]], cells }] })
  expect(await readSheets(new Blob([book as Uint8Array<ArrayBuffer>]))).toEqual([['A', [['00042', '7%', 1.5]]]])
})

test('Excel accepts every name and every text', async () => {
  // Names lose forbidden marks and may have 31 characters. The first two become equal and the last
  // two differ only in case, which Excel ignores, so the later of each gets a number: 29 letters
  // and " 2" make 31 again.
  const names = ['Sales/2026: a*b', 'Sales 2026  a b', '', "'quoted'", 'n'.repeat(40), 'N'.repeat(35)]
  const long = 'x'.repeat(40_000)
  const book = await xlsxBlob(names.map((name): Sheet => [name, [[long], ['a\uFFFEb']]]))
  const read = await readSheets(book)
  expect(read.map(([name]) => name)).toEqual([
    'Sales 2026  a b',
    'Sales 2026  a b 2',
    'Sheet',
    ' quoted ',
    'n'.repeat(31),
    `${'N'.repeat(29)} 2`,
  ])
  // Excel holds no more than 32,767 characters in a cell, so the rest is cut off.
  expect(read[0]?.[1][0]?.[0]).toHaveLength(32_767)
  // U+FFFE isn't allowed in XML and is left out.
  expect(read[0]?.[1][1]).toEqual(['ab'])
})

test('columns are as wide as their texts, within reason', async () => {
  const book = await xlsxBlob([
    [
      'A',
      [
        ['Code', 'Name'],
        ['1', 'Gulf Crest Contracting'],
        ['2', 'x'.repeat(99)],
      ],
    ],
  ])
  const sheet = unzipSync(new Uint8Array(await book.arrayBuffer()))['xl/worksheets/sheet1.xml']
  // The short codes still get a width of 7, while the 99 letters stop at 45.
  expect(new TextDecoder().decode(sheet).match(/ width="\d+/g)).toEqual([' width="7', ' width="45'])
})

/**
 * Over the limit only once unpacked, as zeros pack into very little.
 */
const bomb = zipSync({ 'xl/worksheets/sheet1.xml': new Uint8Array(101 * 1024 * 1024) })

test('stray cells at the edge of some sheets don’t fill up the memory', async () => {
  // Two cells in the last column, in the first row and the 700th, span 700 * 16,384 = 11,468,800
  // places in each of the two sheets. The reader must refuse before it fills them in.
  const cells = new Map([699, 0].map(row => [`${row},16383`, { value: 1 }]))
  const book = await writeXlsx({ sheets: ['A', 'B'].map(name => ({ name, rows: [], cells })) })
  await expect(readSheets(new Blob([book as Uint8Array<ArrayBuffer>]))).rejects.toThrow('too many cells')
})

// Codes in lists stay text, even the "5", while the web page yields a number for 1,234.50. Neither
// list from an old program is valid UTF-8, so the reader has to find the encoding by itself. Rows
// without any text are dropped.
test.each([
  [
    'a list with semicolons',
    text('\ufeffCode;Name\r\n007;"a;b"\r\n;\r\n'),
    [
      ['Code', 'Name'],
      ['007', 'a;b'],
    ],
  ],
  ['a list from an old Arabic program', Uint8Array.of(0xc7, 0xe1, 0x2c, 0x35), [['ال', '5']]],
  ['a list from an old western program', Uint8Array.of(0x4d, 0xfc, 0x6c, 0xdf, 0x2c, 0x35), [['Mülß', '5']]],
  ['a list that names its delimiter', text('sep=;\r\nName, first;5'), [['Name, first', '5']]],
  ['a list with an open quotation mark', text('a,b\n"c,d\ne,f\n'), /quotation mark in row 2/],
  ['a book that was cut off', text('PK\x03\x04 '), /Could not read that file/],
  ['a web page called xls', text('<table><tr><td>007<td>1,234.50</table>'), [['007', 1234.5]]],
  ['a small file that unpacks to more than 100 MB', bomb, /more than 100 MB/],
  ['another kind of file', text('%PDF-1.7\0'), /no spreadsheet/],
  ['too large a file', new Uint8Array(15 * 1024 * 1024 + 1), /larger than 15 MB/],
])('reads or refuses %s', async (_, bytes, expected) => {
  const reading = readSheets(new Blob([bytes as Uint8Array<ArrayBuffer>]))
  // A pattern stands for the message of a refusal; anything else is the rows of a single sheet,
  // named Sheet1 whatever the format.
  if (expected instanceof RegExp) await expect(reading).rejects.toThrow(expected)
  else expect(await reading).toEqual([['Sheet1', expected]])
})
