/*
 * Tests what may be attached to a document, how attached PDFs are joined, and how a document
 * travels as a file. The PDFs are really built, and the width of their pages tells afterwards
 * which file each page came from. For the journey there are two companies: `home` writes the file
 * and `other`, whose store is opened before each test, reads it.
 */
import { PDFDocument } from '@cantoo/pdf-lib'
import { beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { docTotals } from '../../core/trade/documents'
import { addDays, today } from '../../core/values/dates'
import { makeDocument } from '../making'
import { type AttachedFile, attachedFrom } from './attached'
import { readDocFile, writeDocFile } from './docfile'
import { pdfJoin } from './joining'

/**
 * The file gets no media type and a name in capitals, so attachedFrom has to recognise it by its
 * ending in either case.
 */
async function pdf(width: number, pages: number, password = ''): Promise<File> {
  const made = await PDFDocument.create()
  for (let page = 0; page < pages; page++) made.addPage([width, 100]).drawText(`${page}`)
  if (password) made.encrypt({ userPassword: password, ownerPassword: 'owner', permissions: {} })
  return new File([(await made.save()).slice()], `${width}.PDF`)
}

test('the pages of attached PDFs follow in their order, and a damaged or locked one stops none', async () => {
  const files: AttachedFile[] = []
  // All three are begun together but awaited in turn, which keeps their order in the list.
  for (const file of [pdf(200, 2), pdf(300, 1, 'rose'), pdf(400, 1)]) files.push(await attachedFrom(await file, 'pdfs'))
  // It begins with "%PDF", which is all that attachedFrom looks at, so the damage shows only when
  // the files are joined.
  const damaged = await attachedFrom(new File(['%PDF-1.7 and nothing else'], 'damaged.pdf'), 'pdfs')
  const { blob, bad } = await pdfJoin(await pdf(100, 1), [damaged, ...files])
  const pages = (await PDFDocument.load(await blob.arrayBuffer())).getPages()
  // The document's own page of 100 comes first, then both pages of 200 and the one of 400. The
  // locked file of 300 is left out and named after the damaged one, as they stood in the list.
  expect([pages.map(page => page.getWidth()), bad]).toEqual([
    [100, 200, 200, 400],
    ['damaged.pdf', '300.PDF'],
  ])
})

// The first two are one byte over their limits. The message gives the limit and not the file's
// size: 1,048,576 bytes are not more than a megabyte to fmtSize, hence "1024 KB". The third has
// the right content under a wrong name, the fourth the reverse.
test.each([
  [new File(['x'.repeat(2_097_153)], 'plan.pdf'), 'pdfs', 'plan.pdf is larger than 2.0 MB'],
  [new File(['x'.repeat(1_048_577)], 'quote.txt'), 'files', 'quote.txt is larger than 1024 KB'],
  [new File(['%PDF'], 'plan.txt'), 'pdfs', 'plan.txt is not a PDF'],
  [new File(['text'], 'plan.pdf'), 'pdfs', 'plan.pdf is not a valid PDF'],
] as const)('a file that can’t be attached says why: %#', async (file, kind, reason) => {
  await expect(attachedFrom(file, kind)).rejects.toThrow(reason)
})

const lines = [
  { itemId: 'pen', desc: 'Pen', qty: 3, price: 100, tax: 5 },
  { itemId: 'ink', desc: 'Ink', qty: 1, price: 20, disc: 10, tax: 5 },
]
const home = newCompany({ settings: { name: 'Home' }, items: [{ id: 'pen', name: 'Pen' }] })
/**
 * The customer differs from the document's party in capitals and spaces, and the same pen has
 * another id here, so both must be found by name.
 */
const other = newCompany({
  settings: { name: 'Branch', dueDays: 7 },
  customers: [{ id: 'c9', name: ' amal TRADING ' }],
  items: [{ id: 'x', name: 'Pen' }],
})
beforeEach(() => openStore(storeWith(other)))

test('a document goes out as a file and comes back in another company as a draft', () => {
  const own = { status: 'accepted', hl: '#fde047', appr: 'pending', approval: {}, modifiedBy: 'Huda', folder: 'A' }
  const doc = {
    ...makeDocument(home, 'TI', { partyId: 'c1', partyName: 'Amal Trading', spId: 's1', lines, ref: 'LPO 7' }),
    ...own,
    intl: { status: 'DONE' },
    priv: 'cheap',
    pw: { salt: 's', h: 'h' },
  }
  const { name, text } = writeDocFile(home, doc as never)
  expect(name).toBe(`Tax_Invoice-${doc.number}.qldoc`)
  // Searched in the whole text, so a secret would be found however deep it lay.
  for (const secret of ['Huda', 'cheap', 'DONE', '"pw"', 'accepted']) expect(text).not.toContain(secret)

  const { doc: draft, number } = readDocFile(other, text)
  expect(number).toBe(doc.number)
  expect(draft).toMatchObject({ type: 'TI', status: 'draft', partyId: 'c9', partyName: 'Amal Trading', ref: 'LPO 7' })
  // The due date follows the 7 days of the receiving company, counted from today.
  expect([draft.id === doc.id, draft.date, draft.due]).toEqual([false, today(), addDays(today(), 7)])
  // Neither item id exists here, so both are dropped and the names decide. "Pen" leads to x, while
  // "Ink" has no match and stays without an item.
  expect(draft.lines.map(({ itemId }) => itemId)).toEqual(['x', ''])
  expect(docTotals(other, draft).total).toBe(docTotals(home, doc as never).total)
  expect(Object.keys(draft)).not.toEqual(expect.arrayContaining(['appr']))
})

const file = (doc: object, more: object = {}) => JSON.stringify({ ql: 'quarlo-document', doc, ...more })

test('nothing in a file from elsewhere is taken on trust', () => {
  // The first is no JSON, and the next three lack the mark. The rest have it but lack lines or a
  // known type; "constructor" would pass if inherited names of T counted.
  for (const text of [
    'x',
    'null',
    '[]',
    JSON.stringify({ doc: { type: 'TI', lines: [] } }),
    ...[{ type: 'TI' }, { type: 'XX', lines: [] }, { type: 'constructor', lines: [] }].map(doc => file(doc)),
  ])
    expect(() => readDocFile(other, text), text).toThrow('This is not a Quarlo document file')

  const photo = { src: 'data:image/png;base64,AA==', caption: 1 }
  const attached = { name: 'a.pdf', data: 'data:application/pdf;base64,JVBERi0x' }
  const { doc } = readDocFile(
    other,
    file({
      type: 'TI',
      partyName: 7,
      notes: {},
      wh: 'elsewhere',
      appr: 'rejected',
      draftOnly: true,
      cur: 'USD',
      rate: 1,
      lines: [null, 'x', { desc: 5, qty: '3', price: '', proposed: 9 }],
      photos: [{ src: 'https://elsewhere/track.png' }, ...Array(9).fill(photo)],
      pdfs: [{ name: 'a.pdf', data: 'data:text/html;base64,AA==' }, ...Array(6).fill(attached)],
    }),
  )
  // Texts are taken from numbers, but an object as notes is not, so the company's own notes stand.
  // The unknown warehouse gives way to the usual one. Of the three lines only the object is left.
  expect(doc).toMatchObject({ partyName: '7', notes: other.settings.notes, wh: 'wh1', lines: [{ desc: '5', qty: 3 }] })
  expect(doc.lines[0]).toMatchObject({ price: '' })
  // The photo with a web address is dropped and nine good ones are cut to eight. The attachment
  // that is no PDF goes too, and six are cut to five.
  expect([doc.appr, doc.draftOnly, doc.photos?.length, doc.pdfs?.length]).toEqual([undefined, undefined, 8, 5])
  // What a dollar is worth in these books, a file without their currency can't know.
  expect(doc.rate).toBe('')
})
