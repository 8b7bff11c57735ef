/*
 * Checks `readDocument` from a supplier's file to the saved bill or expense, with a PDF built in
 * memory and a stubbed `fetch` in place of the reading service. The PDF test saves what it made
 * and then reads the same file again, so its later steps need the earlier ones. The other tests
 * feed chosen answers back for a photo, or give a file that is refused before any request.
 */
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib'
import { afterEach, expect, test, vi } from 'vitest'
import { newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { docTotals } from '../core/trade/documents'
import { expTotals } from '../core/trade/expenses'
import { newParty } from '../parties/parties'
import { billFrom, expenseFrom } from './bills'
import { readDocument } from './reading'

afterEach(() => vi.unstubAllGlobals())

/**
 * 3 × 33.33 + 1 × 0.02 = 100.01, and 5.00 of tax makes 105.01, so the lines come to the printed
 * sums. The date gives the expected 5 March only if the day is read first.
 */
const ROWS = [
  ['Gulf Hardware Trading LLC'],
  ['Tax Invoice No. GH-7', '', '', 'Date 05/03/2026'],
  ['Description', 'Qty', 'Price', 'Amount'],
  ['Steel brackets', '3', '33.33', '99.99'],
  ['Wall plugs', '1', '0.02', '0.02'],
  ['', '', 'Subtotal', '100.01'],
  ['', '', 'VAT 5%', '5.00'],
  ['', '', 'Total USD', '105.01'],
]

async function invoice() {
  const pdf = await PDFDocument.create()
  const page = pdf.addPage()
  page.setFont(await pdf.embedFont(StandardFonts.Helvetica))
  page.setFontSize(10)
  for (const [line, cells] of ROWS.entries())
    for (const [column, text] of cells.entries()) page.drawText(text, { x: 50 + column * 120, y: 700 - line * 16 })
  return new File([(await pdf.save()) as Uint8Array<ArrayBuffer>], 'gh-7.pdf')
}

test('makes a bill or an expense of a PDF that comes to its total, and knows it again', async () => {
  const company = newCompany({})
  const supplier = { ...newParty(company, 's'), name: 'Gulf Hardware Trading LLC' }
  put(company, 'suppliers', supplier)
  const file = await invoice()
  const reading = await readDocument(company, file, {})
  expect(reading).toMatchObject({ src: 'text', supplierId: supplier.id, number: 'GH-7', unsure: [], dups: [] })

  const bill = billFrom(company, reading, supplier)
  expect(bill).toMatchObject({ type: 'PB', partyId: supplier.id, ref: 'GH-7', date: '2026-03-05', cur: 'USD' })
  expect(docTotals(company, bill).total).toBe(105.01)

  // The bill was made in USD without a rate, but the expense needs one. At a rate of 4 its total
  // is 105.01 × 4 = 420.04.
  expect(() => expenseFrom(company, reading, supplier)).toThrow('Enter the exchange rate of USD first')
  choose(company, { fxRates: [{ id: 'r', cur: 'USD', date: '2026-01-01', rate: 4 }] as never })
  // The hash is what lets the second reading recognise the file itself, whatever its invoice
  // number.
  const expense = { ...expenseFrom(company, reading, supplier), category: 'Tools', srcHash: reading.hash }
  expect(expTotals(company, expense).total).toBe(420.04)

  put(company, 'expenses', expense)
  put(company, 'docs', { ...bill, appr: 'pending' })
  expect(await readDocument(company, file, {})).toMatchObject({
    dups: [
      `Same file already saved as expense ${expense.number}`,
      `Invoice no. GH-7 already saved as bill ${bill.number}`,
    ],
    cat: { cat: 'Tools', why: 'used 1× before for this supplier' },
  })
})

const photo = new File(['…'], 'a.jpg', { type: 'image/jpeg' })
/**
 * Returns the mock so that a test can look at the request. A new Response is made for each call,
 * because a body can be read only once.
 */
const answers = (said: string, status = 200) => {
  const fetch = vi.fn(async (_url: string, _request: RequestInit) => new Response(said, { status }))
  vi.stubGlobal('fetch', fetch)
  return fetch
}
const says = (text: string) => JSON.stringify({ content: [{ type: 'text', text }] })

test('has photos read by the service, and takes only lines that come to the sums', async () => {
  const company = newCompany({})
  const line = { desc: 'Paint', qty: 2, price: 50, tax: 5 }
  const said = { supplier: 'Shop', number: 7, date: '5 March', cur: 'aed', net: 100, tax: 5, total: 105, lines: [line] }
  // The JSON sits inside a sentence on purpose: the reader has to cut it out. The number 7 must
  // come back as text, and "5 March" is dropped because it isn't in the form YYYY-MM-DD.
  const fetch = answers(says(`Here it is: ${JSON.stringify(said)}.`))
  const reading = await readDocument(company, photo, { key: 'secret' })
  expect(reading).toMatchObject({
    src: 'ai',
    number: '7',
    date: '',
    cur: 'AED',
    total: 105,
    lines: [line],
    unsure: ['date'],
  })
  expect(fetch.mock.calls[0]?.[1].headers).toMatchObject({ 'x-api-key': 'secret' })

  // Three at 50 make 150 while net still says 100, so the lines go. Net and tax make 105, not 150,
  // so the total is doubtful too.
  answers(says(JSON.stringify({ ...said, total: 150, lines: [{ ...line, qty: 3 }] })))
  expect(await readDocument(company, photo, { key: 'secret' })).toMatchObject({
    lines: [],
    unsure: ['date', 'total', 'lines'],
  })
})

// The TIFF gets past the check for images and is refused just before sending; the .docx is refused
// earlier. An HTML error page leaves only the status to report, and "{a}" looks like an object but
// doesn't parse.
test.each([
  [photo, '', 200, 'add your Claude API key'],
  [new File([''], 'a.tiff', { type: 'image/tiff' }), '', 200, 'Use a JPG, PNG or PDF'],
  [new File([''], 'a.docx'), '', 200, 'Use an XML e-invoice, a PDF or a photo'],
  [photo, '{"error":{"message":"no credit"}}', 402, 'AI reading failed (402): no credit'],
  [photo, '<html>', 502, 'AI reading failed (502)'],
  [photo, says('Sorry'), 200, 'AI reading gave no result'],
  [photo, says('{a}'), 200, 'AI reading gave an unreadable result'],
])('says why a file can’t be read (%#)', async (file, said, status, why) => {
  answers(said, status)
  // Only the case whose message speaks of a key runs without one.
  await expect(readDocument(newCompany({}), file, { key: why.includes('key') ? '' : 'x' })).rejects.toThrow(why)
})
