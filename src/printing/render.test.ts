/*
 * Checks what papers say, without a browser: a document is rendered to markup, and most tests
 * reduce that to plain text with bars between cells. Small changes to one shared invoice and to
 * the settings of a new company make up the cases. The later tests look at the markup itself, for
 * styles, pictures, escaping and the number of pages.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Settings } from '../core/settings/settings'
import type { Doc } from '../core/trade/documents'
import { install as addTaxes } from '../tax/extrataxes'
import { install as addArabic } from './bilingual'
import { docPages, paperSizeFor, renderPaper } from './render'
import { PAPER_LAYOUTS } from './settings/layouts'

addTaxes()
addArabic()

const PICTURE = 'data:image/png;base64,AAAA'

/**
 * 2 × 100 with 5% tax: 200 before tax, 10 of tax, 210 in all. Most expected sums below start from
 * these.
 */
const invoice: Doc = {
  id: 'd1',
  type: 'TI',
  number: 'TI-1',
  date: '2026-03-05',
  due: '2026-04-04',
  partyName: 'Amal & Sons',
  lines: [{ desc: 'Steel', qty: 2, price: 100, tax: 5 }],
}

/** What a reader sees, with a bar between cells and blocks. */
function printed(doc: Partial<Doc> = {}, settings: Partial<Settings> = {}, records = {}) {
  const company = newCompany({ settings, ...records })
  // Tags of cells and blocks become bars, other tags vanish, and white space shrinks to one space.
  // Bars in a row then melt into one, so an empty cell leaves no trace and expected texts need not
  // mention it. As <b> counts as a block here, bold words stand between bars too.
  return renderPaper(company, { ...invoice, ...doc })
    .text.replace(/<\/?(td|th|tr|p|div|h\d|table|header|section|footer|b)\b[^>]*>/g, '|')
    .replace(/<[^>]+>/g, '')
    .replace(/\s+/g, ' ')
    .replace(/( ?\| ?)+/g, '|')
}

test.each<[what: string, doc: Partial<Doc>, settings: Partial<Settings>, shows: string[], hides: string[]]>([
  ['an invoice', {}, {}, ['|Due Date|04 Apr 2026|', '|Subtotal|AED 200.00|VAT|AED 10.00|'], ['Currency', 'In AED']],
  ['prices with tax', { taxInc: true }, {}, ['|Subtotal (excl. VAT)|AED 190.48|', '|9.52|200.00|'], []],
  [
    'dollars',
    { cur: 'USD', rate: 3.6725 },
    {},
    ['|Currency|USD @ 3.6725|', '|In AED @ 3.6725|AED 771.23|VAT in AED|AED 36.73|'],
    [],
  ],
  [
    'dinars and prices in fractions of a coin',
    { cur: 'KWD', rate: 12, lines: [{ desc: 'Bolt', qty: 1000, price: 0.0455 }] },
    {},
    ['|1,000|0.0455|45.500|'],
    [],
  ],
  ['an offer', { type: 'QT' }, {}, ['|Valid until|04 Apr 2026|'], ['Due Date']],
  ['an order', { type: 'SO' }, {}, [], ['04 Apr 2026']],
  [
    'a credit note',
    { type: 'CN', ref: 'TI-9', cnReason: 'Dented', notes: 'Sorry for {number}' },
    {},
    ['|Original invoice|TI-9|', '|Reason|Dented|Notes|Sorry for TI-1|'],
    [],
  ],
  ['goods to be signed for', { type: 'DN', showSign: true }, {}, ['|Authorised Signature|', '|Total Qty|2|'], ['AED']],
  ['no signature to print', { showSign: true }, {}, [], ['Authorised Signature']],
  [
    'everything in two languages, nothing twice',
    { number: 'Date' },
    { bilingualFull: true, bilingual: false },
    ['|TAX INVOICE فاتورة ضريبية|', '|No. الرقم|Date|Date التاريخ|05 Mar 2026|', '|Total الإجمالي|AED 210.00|'],
    [],
  ],
  ['its title and total alone', {}, { bilingualFull: true }, ['|TAX INVOICE فاتورة ضريبية|', '|Total / الإجمالي|'], []],
  ['nothing sold yet', { lines: [{ qty: 1 }] }, {}, ['|Total / الإجمالي|AED 0.00|'], ['Subtotal', 'words']],
])('%s', (_, doc, settings, shows, hides) => {
  const text = printed(doc, settings)
  for (const part of shows) expect(text).toContain(part)
  for (const part of hides) expect(text).not.toContain(part)
})

test('what was paid counts once the document is stored', () => {
  const payments = [{ id: 'pm', docId: 'd1', date: '2026-03-06', amount: 60 }]
  // Without the invoice among the company's docs the payment isn't counted, although it names the
  // same id. Once stored, 210 - 60 = 150 is due.
  expect(printed({}, {}, { payments })).not.toContain('Balance Due')
  expect(printed({}, {}, { payments, docs: [invoice] })).toContain('|Paid|AED 60.00|Balance Due|AED 150.00|')
})

test('all layouts agree on every figure', () => {
  const taxes = { tax2on: true, tax2r: 2, tax2n: 'City fee', tax3on: true, tax3r: 1, tax3n: 'Tourism fee' }
  const lines = [
    { desc: 'Pump', qty: 3, price: 1234.5675, tax: 5, disc: 10 },
    { desc: 'Work', qty: 1, price: 100, tax: 5, taxCat: 'AE' as const },
  ]
  const doc = { lines, cur: 'KWD', rate: 12, shipping: 2.5, discount: 5.125, ...taxes }
  // In order: goods 3,803.703; discounts 370.370 + 5.125; VAT on the pump; 2% and 1% on the net
  // amount with VAT (3,594.625); the VAT of the AE line, which is shown but not added; shipping;
  // the total; then total and VAT times 12. The total is 3,803.703 - 375.495 + 166.418 + 71.893 +
  // 35.946 + 2.500 = 3,704.964, give or take a rounding.
  const figures = '3,803.703 375.495 166.418 71.893 35.946 4.993 2.500 3,704.964 44,459.57 1,997.02'
  for (const { no, name } of PAPER_LAYOUTS) {
    // Keeps what stands between the subtotal and the amount in words. Only numbers with at least
    // two decimals are compared, so the rate of 12 and the percentages drop out.
    const [, sums] = /sub[- ]?total(.*)amount in words/i.exec(printed({ ...doc, layout: no })) ?? []
    expect(sums?.match(/[\d,]+\.\d{2,}/g)?.join(' '), name).toBe(figures)
  }
})

test('a tax invoice tells the tax of each line, and the number that was typed for its buyer', () => {
  const customers = [{ id: 'c1', name: 'Amal', taxId: 'now' }]
  // Prices include tax: 105 / 1.05 = 100 each. The pump gives 200 + 10 = 210, while the AE line
  // prints RC, no tax and 100.
  const lines = [
    { desc: 'Pump', qty: 2, price: 105, tax: 5 },
    { desc: 'Work', qty: 1, price: 105, tax: 5, taxCat: 'AE' as const },
  ]
  const doc = { layout: 9, partyId: 'c1', taxInc: true, lines }
  const text = printed(doc, { docFields: [] }, { customers })
  expect(text).toContain('|1|Pump|105.00|2|200.00|5|10.00|210.00|2|Work|105.00|1|100.00|RC|0.00|100.00|')
  expect(text).toContain('|TRN:|now|')
  // A tax number typed on the document wins over the one in the customer's record.
  expect(printed({ ...doc, partyTax: 'typed' }, {}, { customers })).toContain('|TRN:|typed|')
  expect(printed({ ...doc, type: 'PO' })).not.toContain('Ship To')
  // Columns that are named come first in this order, and the row number follows them. The
  // quantities add up to 2 + 1 = 3 under the chosen label.
  const columns = { ebColOrder: ['qty', 'desc'], ebQtyTotal: 'Pieces' }
  expect(printed({ ...doc, layout: 8 }, columns)).toMatch(/\|Qty\|Description\|#\|.*\|2\|Pump\|1\|.*\|3\|Pieces\|/)
})

test('tax invoices have room for notes, and days as their column and their company write them', () => {
  const lines = [{ desc: 'Pump', qty: 1, price: 5, ldate: '2026-03-04' }]
  // Layout 8 prints the marks in terms as bold and shortens the day, while layout 9 leaves the
  // asterisks and writes the day in full.
  const [full, simple] = [8, 9].map(layout => printed({ layout, lines, terms: '**Net** 30 days' }))
  expect(full).toMatch(/\|4-3-26\|.*\|Net\|30 days\|/)
  expect(simple).toMatch(/\|04 Mar 2026\|.*\|\*\*Net\*\* 30 days\|/)
  // The invoice has no notes, yet the heading is printed so that there is room for them.
  for (const layout of [8, 9, 10]) expect(printed({ layout })).toContain('|Notes|')
  expect(printed({ layout: 8 }, { docOpt: { TI: { notes: false } } })).not.toContain('|Notes|')
})

test('copies and watermarks look as the company wants it', () => {
  // Values out of range are brought back: a shift of -5 gives a top of 0px, and below a size of
  // 200 gives 1.5 and an opacity of 1 gives 0.03. The colour "red;x" is no colour and must not
  // reach the style.
  const copyCfg = { labels: { ORIGINAL: 'Yours' }, colors: { ORIGINAL: 'red;x' }, side: 'left' as const, shift: -5 }
  const wmStyle = { color: 'red' as const, dir: 'flat' as const, size: 200, opacity: 1 }
  const company = newCompany({ settings: { copyCfg, wmStyle } })
  const { text } = renderPaper(company, { ...invoice, watermark: 'DRAFT' }, 'ORIGINAL')
  expect(text).toMatch(/class="copy original left" style="top: 0px"[^>]*>Yours</)
  expect(text).toMatch(/color: #dc2626; rotate: 0deg; opacity: 0.03; --size: 1.5;/)
})

test('headings and subtotals part the goods; whatever has a price is sold', () => {
  const goods = (desc: string, qty: number, more = {}) => ({ desc, qty, price: 10, ...more })
  // A subtotal adds up the goods since the last mark: 10 less 10% is 9. The heading starts again
  // from zero, then 2 × 2 × 3 × 10 = 120 and 2 × 10 = 20 make 140. "#10 screws" has an amount, so
  // it is an item, and only items are numbered.
  const lines = [
    goods('Door', 1, { disc: 10 }),
    { desc: '= Ground floor', qty: 0 },
    { desc: '#Kitchen', qty: 0 },
    goods('Tile', 3, { mode: 'dim', l: 2, w: 2 }),
    goods('#10 screws', 2),
    { desc: '=', qty: 0 },
  ]
  const table =
    '|1|Door|1|10.00|10%|9.00|Ground floor: AED 9.00|Kitchen|2|Tile|2 × 2|3|10.00|120.00|3|#10 screws|2|10.00|20.00|Subtotal: AED 140.00|'
  expect(printed({ lines })).toContain(table)
  // With the feature off, a mark is an ordinary line with its quantity and amount.
  expect(printed({ lines }, { features: { sections: false } })).toContain('|#Kitchen|0|0.00|')
})

test('nothing that somebody typed becomes markup, and no picture is fetched from elsewhere', () => {
  // Closes an attribute and a tag before it opens its own, so it would show up as a further <img>
  // wherever a text were written unescaped.
  const evil = '"><img src=x onerror=alert(1)>'
  const settings = {
    name: evil,
    address: evil,
    logo: 'https://spy.example/a.png',
    signature: PICTURE,
    color: `red;${evil}`,
    customFields: [{ label: evil, value: evil }],
    docFields: [evil],
    footer: evil,
    headerText: evil,
  }
  const company = newCompany({ settings })
  const texts = { partyName: evil, notes: evil, terms: evil, stamp: evil, watermark: evil, extra: { [evil]: evil } }
  const photos = [
    { src: 'javascript:alert(1)', caption: evil },
    { src: PICTURE, caption: evil },
  ]
  const lines = [{ desc: evil, spec: evil, unit: evil, qty: 1 }]
  const doc = { ...invoice, ...texts, photos, lines, showSign: true, number: evil }
  const pages = docPages(company, doc, [evil]).map(({ text }) => text)
  // One page for the single copy and one for the photos.
  expect(pages).toHaveLength(2)
  const sources = pages.join('').match(/<img[^>]*>/g)
  // One is the signature, the other the second photo. The logo and the first photo bring no data
  // of their own and are left out.
  expect(sources).toEqual([`<img src="${PICTURE}" alt="">`, `<img src="${PICTURE}" alt="">`])
  // The company's colour isn't valid, so the paper falls back to a colour of the program.
  expect(pages[0]).toContain('--main: #0f766e;')
})

test('each copy has its pages, photos follow once; paper and colour can be a type’s own', () => {
  const settings = { paper: 'Letter', docLook: { TI: { paper: 'A5', orient: 'landscape', color: '#123' } } }
  const company = newCompany({ settings })
  // Four photos fit on a page unless the document says otherwise, so nine take three pages, and
  // they aren't repeated for each copy.
  const photos = Array.from({ length: 9 }, () => ({ src: PICTURE, caption: '' }))
  const pages = docPages(company, { ...invoice, photos }, ['ORIGINAL', 'DUPLICATE', 'TRIPLICATE'])
  expect(pages.map(({ text }) => text.match(/ORIGINAL|DUPLICATE|TRIPLICATE|Photos/)?.[0])).toEqual([
    ...['ORIGINAL', 'DUPLICATE', 'TRIPLICATE'],
    ...['Photos', 'Photos', 'Photos'],
  ])
  expect(pages[0]?.text).toContain('width: 794px; min-height: 559px; --main: #123')
  // A5 lying on its side is 210 × 148 mm, at 96 pixels an inch 794 × 559. Quotations have no look
  // of their own and take the company's Letter.
  expect(['TI', 'QT'].map(type => paperSizeFor(company, type))).toEqual([
    [794, 559],
    [816, 1056],
  ])
})
