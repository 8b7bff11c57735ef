/*
 * Checks readPdf from bytes to lines, mostly with small files that pdf() puts together as text.
 * Objects that a test adds come after the built-in ones and replace those of the same number,
 * which is how fonts and contents are swapped. Later tests take files from pdf-lib, then damaged
 * and oversized ones.
 */
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib'
import { zlibSync } from 'fflate'
import { expect, test } from 'vitest'
import { asText } from './file'
import { readPdf } from './read'

/**
 * One character is one byte, so that packed data can stand in the text of a file.
 */
const bytesOf = (text: string) => Uint8Array.from(text, mark => mark.charCodeAt(0))
/**
 * Each line becomes one string, with " | " between its cells.
 */
const read = (file: Uint8Array | string) =>
  readPdf(typeof file === 'string' ? bytesOf(file) : file).map(cells => cells.map(({ text }) => text).join(' | '))

const stream = (content: string, dict = '') => `<<${dict}/Length ${content.length}>>stream\n${content}\nendstream`

/** A file whose pages are objects 10, 11 and so on, with their contents and fonts. */
function pdf(pages: string[], ...objects: string[]) {
  // Page number at uses objects 10 + at, 30 + at for its content and 50 + at for its font, so more
  // than 20 pages would clash. Object 70 exists only where a test adds it.
  const kids = pages.map((_, at) => `${10 + at} 0 R`).join(' ')
  const drawn = pages.map((content, at) => [
    `${10 + at} 0 obj <</Type/Page/Contents ${30 + at} 0 R/Resources<</Font<</F1 ${50 + at} 0 R>>/XObject<</X 70 0 R>>>>>> endobj`,
    `${50 + at} 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>> endobj`,
    `${30 + at} 0 obj ${stream(content)} endobj`,
  ])
  const all = ['1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj', `2 0 obj <</Type/Pages/Kids[${kids}]>> endobj`]
  return ['%PDF-1.4', ...all, ...drawn.flat(), ...objects, 'trailer <</Root 1 0 R>>'].join('\n')
}

// Text has a size of 10. In the first case -300 moves by 3 points, a gap of 0.3 sizes: more than
// the 0.17 between words, less than the 0.8 between cells. The second "Total" starts 0.3 points
// after the first, within a quarter of the size, and so is dropped. -2.7 Tw leaves 0.1 of a space
// 2.8 wide, too little to count as one.
test.each([
  ['pieces of a word, and words', '[(To)-10(tal)-300(due)] TJ', ['Total due']],
  [
    'letters one by one, each in its place',
    '1 0 0 1 0 9 Tm (1) Tj 1 0 0 1 5.56 9 Tm (,) Tj 1 0 0 1 8.34 9 Tm (2) Tj',
    ['1,2'],
  ],
  [
    'what was drawn last, but stands first',
    '200 0 Td (50.00) Tj -200 0 Td (Total) Tj 0 20 Td (Invoice) Tj',
    ['Invoice', 'Total | 50.00'],
  ],
  ['lines of a paragraph', '12 TL (a) Tj T* (b) Tj (c) \' 1 0 (d) "', ['a', 'b', 'c', 'd']],
  ['brackets, escapes and bytes', '(a \\(b (c)\\) \\101\\\nB) Tj 0 -20 Td <4142 4> Tj', ['a (b (c)) AB', 'AB@']],
  ['letters printed twice to look bold', '(Total) Tj 0.3 0 Td (Total) Tj', ['Total']],
  ['columns that spaced letters make, and no space', '100 Tc (7) Tj 0 Tc -2.7 Tw (pi ece) Tj', ['7 | piece']],
  ['upside down', '-1 0 0 -1 300 300 Tm (Total) Tj 1 0 0 1 0 0 Tm', ['Total']],
  ['turned by 90 degrees', '0 1 -1 0 320 0 Tm (Total) Tj 0 1 -1 0 300 0 Tm (Invoice) Tj', ['Invoice', 'Total']],
  ['a picture between the words', '(a) Tj ET BI /W 1 ID (((\x00 EI BT /F1 10 Tf 0 -20 Td (b) Tj', ['a', 'b']],
])('reads %s', (_, content, lines) => {
  expect(read(pdf([`BT /F1 10 Tf ${content} ET`]))).toEqual(lines)
})

const cmap = (text: string) => stream(`beginbfrange ${text} endbfrange`)

test('reads fonts as their own page has them, and marks what nobody can know', () => {
  const wide = (id: number, map: number) =>
    `${id} 0 obj <</Subtype/Type0/ToUnicode ${map} 0 R/DescendantFonts[<</W[1 9 500]>>]>> endobj`
  // Both pages call their font F1 and share codes, yet each needs its own map. Code 9 has a width
  // in the second font but no text, hence the last mark.
  const file = pdf(
    ['BT /F1 10 Tf <000100020003> Tj ET', 'BT /F1 10 Tf <000100020009> Tj ET'],
    wide(50, 60),
    wide(51, 61),
    `60 0 obj ${cmap('<0001> <0003> <0031>')} endobj`,
    `61 0 obj ${cmap('<0001> <0002> [<00660069> <D83DDE00>]')} endobj`,
  )
  expect(read(file)).toEqual(['123', 'fi😀\uFFFD'])
})

test('reads Arabic in its order, with the numbers in theirs', () => {
  // رقم 12 as it stands on paper, from left to right.
  const file = pdf(
    ['BT /F1 10 Tf (12 abc) Tj ET'],
    '50 0 obj <</Subtype/TrueType/ToUnicode 60 0 R>> endobj',
    `60 0 obj ${cmap('<61> <63> [<0645> <0642> <FEAD>]')} endobj`,
  )
  expect(read(file)).toEqual(['رقم 12'])
})

test('reads the last version of an object, packed streams and forms', () => {
  const packed = asText(zlibSync(bytesOf('BT /F1 10 Tf (new) Tj ET /X Do')))
  // Object 30 now exists twice, and only the later one, which is packed, may be read. It also
  // draws object 70, 50 points further down.
  const file = pdf(
    ['BT /F1 10 Tf (old) Tj ET'],
    `30 0 obj ${stream(packed, '/Filter[/FlateDecode]')} endobj`,
    `70 0 obj ${stream('BT /F1 10 Tf 0 -50 Td (form) Tj ET', '/Subtype/Form')} endobj`,
  )
  expect(read(file)).toEqual(['new', 'form'])
})

test('reads what another program wrote and joined, with its objects packed together', async () => {
  const joined = await PDFDocument.create()
  // The total is drawn first though it stands to the right, so the order must come from the
  // places.
  for (const total of ['1,260.00', '50.00']) {
    const made = await PDFDocument.create()
    const page = made.addPage()
    page.setFont(await made.embedFont(StandardFonts.TimesRoman))
    page.drawText(total, { x: 300, y: 500 })
    page.drawText('Total für alles', { x: 50, y: 500 })
    for (const copy of await joined.copyPages(made, [0])) joined.addPage(copy)
  }
  expect(read(await joined.save({ useObjectStreams: true }))).toEqual([
    'Total für alles | 1,260.00',
    'Total für alles | 50.00',
  ])
  // A file with encryption gives no lines, and no error.
  joined.encrypt({ userPassword: '', ownerPassword: 'x' })
  expect(read(await joined.save())).toEqual([])
})

test('comes to an end with files that are damaged or made to hurt', () => {
  const whole = pdf(['BT /F1 10 Tf (Total) Tj ET'])
  // A file cut off at any of these places may lose text but must not throw.
  for (let end = 0; end < whole.length; end += 7) expect(() => read(whole.slice(0, end))).not.toThrow()
  // Neither the ends of objects nor the lengths can be relied on here, as object 5 doesn't exist.
  expect(read(whole.replaceAll('endobj', '').replaceAll(/Length \d+/g, 'Length 5 0 R'))).toEqual(['Total'])
  // The page tree lists itself as its own child; the page must still come once.
  expect(read(whole.replace('[10 0 R]', '[2 0 R 10 0 R]'))).toEqual(['Total'])

  // The form draws itself 50 times on each level, so the work grows without end unless it is
  // counted.
  const nested = pdf(['/X Do '.repeat(50)], `70 0 obj ${stream('/X Do '.repeat(50), '/Subtype/Form')} endobj`)
  // 120 MB of zeros pack into a small stream, so the limit has to apply to what comes out.
  const bomb = asText(zlibSync(new Uint8Array(120_000_000)))
  for (const file of [nested, pdf(['a'], `30 0 obj ${stream(bomb, '/Filter/FlateDecode')} endobj`)])
    expect(() => read(file)).toThrow('This PDF is too large to be read')
  // Openings that are never closed, 100,000 deep: the test passes if reading returns without using
  // up the stack.
  for (const part of ['1 0 obj [', '1 0 obj <<>> stream\n', '1 0 obj (', '1 0 obj <<', '[', '1 0 obj <', '9 '])
    read(part.repeat(100_000))
})
