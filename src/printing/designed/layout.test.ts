/*
 * Prints one small invoice under many layouts and checks the words, columns, order and styles that
 * come out, then tries the cleaning of style texts by itself. Most tests go through `printed`,
 * which completes a partial layout, renders the paper and returns both its markup and what a
 * reader would see. The Arabic pass is installed once for the whole file, before anything is
 * printed, and writes beside labels only where a test turns `bilingualFull` on.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { Settings } from '../../core/settings/settings'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { install as addArabic } from '../bilingual'
import { renderPaper } from '../render'
import { PAPER_LAYOUTS } from '../settings/layouts'
import { type DocLayout, wholeLayout } from './layout'
import { isClosed, laySafeCSS } from './safecss'

addArabic()

/**
 * The party is called "Total" and a line "Qty" on purpose: both are also labels that tests rename,
 * so a layout that touched the document's own data would show.
 */
const invoice: Doc = {
  id: '',
  type: 'TI',
  number: 'TI-1',
  date: '2026-03-05',
  partyName: 'Total',
  notes: 'Thanks',
  lines: [
    { desc: '# Qty', qty: 0 },
    { desc: 'Steel', qty: 2, price: 100, tax: 5 },
  ],
}

/** What a reader sees, with a bar between cells and blocks, and the markup. */
function printed(layout: Partial<DocLayout>, doc: Partial<Doc> = {}, settings: Partial<Settings> = {}) {
  const company = newCompany({ settings: { name: 'Dhow', ...settings } })
  const { text } = renderPaper(company, { ...invoice, ...doc }, '', wholeLayout(layout))
  // The order matters: tags of cells and blocks become bars before the other tags vanish, and runs
  // of bars shrink to one at the end. An empty cell therefore leaves no trace in `seen`.
  const seen = text
    .replace(/<\/?(td|th|tr|p|div|h\d|table|header|section|footer|b)\b[^>]*>/g, '|')
    .replace(/<[^>]+>/g, '')
    .replace(/\s+/g, ' ')
    .replace(/( ?\| ?)+/g, '|')
  return { text, seen }
}

/**
 * The alignment is unknown and falls back to left, and the size of 60 comes down to the limit of
 * 40. The text holds tokens to fill in and a tag that must come out escaped.
 */
const block = { id: 'blk1', text: 'Bye {number} from {company}\n<b>', align: 'x', size: 60, bold: true, box: true }

test('a layout changes words, columns and order, and no figure', () => {
  const layout: Partial<DocLayout> = {
    title: 'Bill',
    labels: [
      ['qty', 'Pieces'],
      ['Amount in words:', 'Say'],
      ['TOTAL', 'To pay'],
    ],
    colsHide: ['#', 'unit price', 'Tax amt'],
    blocks: [block],
    order: ['blk1', 'notes', 'lines'],
    hide: { party: true },
  }
  const { text, seen } = printed(layout)
  // Sections that `order` names come first, and the others follow in their usual order.
  expect(seen).toMatch(
    /^ ?\|?Bye TI-1 from Dhow &lt;b&gt;\|Notes\|Thanks\|Item \/ Description\|Pieces\|Tax %\|Amount\|Qty\|Steel\|2\|5%\|200.00\|/,
  )
  // Case and a colon at the end don't count when labels are matched: "TOTAL" renames "Total", and
  // the printed colon still stands behind "Say".
  expect(seen).toContain('|Subtotal|AED 200.00|VAT|AED 10.00|To pay / الإجمالي|AED 210.00|Say: AED')
  expect(seen).toContain('|Bill فاتورة ضريبية|')
  // Three of the seven columns are hidden, so the heading row spans four.
  expect(text).toContain('colspan="4"')
  expect(text).toContain('text-align: left; font-size: 40px')
  expect(printed({ labels: [['Total', 'To pay']] }).seen).toContain('|Bill To|Total|')
  // If a layout hides every column, all of them are printed, since `columnsOf` never returns an
  // empty table.
  expect(
    printed({ colsHide: ['#', 'Item / Description', 'Qty', 'Unit Price', 'Tax %', 'Tax amt', 'Amount'] }).seen,
  ).toContain('|#|Item / D')
  // In another currency, the column is the same.
  expect(printed({ colsHide: ['Price (AED)'] }, { layout: 9, cur: 'USD' }).seen).toMatch(/\|Qty\|Total \(USD\)\|/)
  expect(printed({ labels: [['Qty', 'Total']] }, {}, { bilingualFull: true }).seen).toContain(
    '|Total الإجمالي|Unit Price سعر الوحدة|',
  )
})

test('parts can be left out of every layout', () => {
  const hide = {
    logo: true,
    coname: true,
    title: true,
    meta: true,
    words: true,
    taxsum: true,
    totbox: true,
    sign: true,
  }
  for (const { no, name } of PAPER_LAYOUTS) {
    const { seen } = printed({ hide }, { layout: no, showSign: true })
    expect(seen, name).not.toMatch(/Dhow|TAX INVOICE|05 Mar|words|Subtotal|Sub.Total|Authorised|Prepared/i)
    // Without this, a paper that came out blank would pass the check above.
    expect(seen, name).toContain('Steel')
  }
})

test('a type has its own layout, that of all types, or none; what can’t be read stops no print', () => {
  const company = newCompany({})
  const store = storeWith(company)
  const titled = (title: string) => wholeLayout({ title })
  const titles = (layouts: object) => {
    // The cast lets layouts of the wrong shape past the type checker, as the second case needs.
    openStore({ ...store, meta: { ...store.meta, layouts: layouts as never } })
    return ['TI', 'QT'].map(
      type => /<h1[^>]*>\s*<span[^>]*>([^<]*)/.exec(renderPaper(company, { ...invoice, type }).text)?.[1],
    )
  }
  expect(titles({ TI: titled('Bill'), '*': titled('Paper') })).toEqual(['Bill', 'Paper'])
  // Labels that aren't an array throw while the layout is worked out, before anything is assigned
  // to the paper, so the usual title stays.
  expect(titles({ TI: { labels: 5 }, QT: { title: 'Offer' } })).toEqual(['TAX INVOICE', 'Offer'])
  expect(titles({})).toEqual(['TAX INVOICE', 'QUOTATION'])
})

test('a look holds nothing but what can be chosen', () => {
  const evil = 'red; background: url(//spy.example)'
  const style = { font: evil, color: evil, pad: 200, line: evil, grid: evil, thBg: evil, thColor: evil } as const
  const { text } = printed({ style })
  expect(text).not.toContain('spy')
  expect(text).toContain('--pad: 120px')
  // An empty `pad` sets no padding at all, and a full hex colour passes in either case of letters.
  expect(printed({ style: { ...style, pad: '', color: '#AB12CD' } }).text).toMatch(/--main: #AB12CD;(?!.*--pad)/)
})

// Removing something can join what stood around it: "jajavascript:vascript:a" without its inner
// "javascript:" spells the word again, so a single pass wouldn't do.
test.each([
  ['td { color: red }', 'td { color: red }'],
  ['jajavascript:vascript:a', 'a'],
  ['@imp/* */ort "a"; b { content: "é" }', ' b { content: "é" }'],
  ['a { background: URL ( "https://x.example/a" ) }', 'a { background: none }'],
  ['a { background: u\\rl(x) image-set("//x.example/a" 1x) }', 'a { background: none none }'],
  ['</sty</style>le><script>', '/style>script>'],
  [
    'a { b: "https://x.example/a"; width: expression (1); behavior : c; d: e ! important }',
    'a { b: ""; width: none(1); x: c; d: e  }',
  ],
])('of the style text %s, what is safe stays', (given, safe) => expect(laySafeCSS(given)).toBe(safe))

// Counting braces isn't enough. The second text has as many of each, but closes one that it never
// opened, and a brace within quotes doesn't count.
test.each([
  ['td { color: red } b { c: "}" }', true],
  ['} body { display: none } {', false],
  ['a { content: "{" } } body { color: red }', false],
  ["a { content: '\n{' } } body { color: red }", false],
  ['a:is({)}', false],
  ['a { b: "', false],
  ['a { b: (', false],
])('whether the style text %s ends within itself: %s', (css, closed) => {
  expect(isClosed(css)).toBe(closed)
  // A style text that isn't closed is dropped whole, so the paper has no style element then.
  expect(printed({ css }).text.includes('<style')).toBe(closed)
})
