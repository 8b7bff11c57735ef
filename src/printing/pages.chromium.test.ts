/*
 * Lays out papers in a real browser and measures them, since heights, widths and page breaks exist
 * only after layout. The tests draw documents with docPages or renderPaper, hand them to
 * openPapers together with the paper of the type, and read the .paper elements that come back. The
 * long invoice is drawn once at the top and shared by the first and the last test, while the two
 * between them derive shorter documents from it. Each test removes its frame at the end.
 */
import { expect, test } from 'vitest'
import '../core/ui/looks/base.css'
import '../core/ui/looks/fonts.css'
import { newCompany } from '../core/company'
import type { Doc } from '../core/trade/documents'
import { openPapers } from '../core/ui/output/paper'
import { preview, showPreviews } from '../core/ui/output/preview'
import { install } from './printing.view'
import { docPages, paperFor, renderPaper } from './render'
import { PAPER_LAYOUTS } from './settings/layouts'

// Adds the stylesheets of the papers before anything is measured.
install()

const words = (count: number) => Array.from({ length: count }, (_, at) => `word${at}.`)
/**
 * Sixty short rows, then one whose spec alone has 1200 words, then a short one. That makes breaks
 * fall between rows, inside of a row and inside of the terms.
 */
const invoice: Doc = {
  id: 'd1',
  type: 'TI',
  number: 'TI-1',
  date: '2026-03-05',
  partyName: 'Amal',
  watermark: 'COPY',
  terms: words(900).join(' '),
  lines: [
    ...Array.from({ length: 60 }, (_, at) => ({ desc: `Bolt ${at}`, qty: 1, price: 10 })),
    { desc: 'Machine', qty: 1, price: 10, spec: words(1200).join('\n') },
    { desc: 'Nut', qty: 1, price: 10 },
  ],
}

const company = newCompany({})
const papers = docPages(company, invoice, ['ORIGINAL'])
const request = paperFor(company, 'TI')

test('a long document is parted into pages without losing a word', async () => {
  const { frame, page } = await openPapers(papers, '', request)
  const pages = [...page.querySelectorAll<HTMLElement>('.paper')]
  const texts = pages.map(({ textContent }) => textContent ?? '')
  const goods = [...page.querySelectorAll('tbody b')].map(({ textContent }) => textContent)
  // The name of an item is in bold once, so the machine must not be named again where its spec
  // goes on.
  expect(goods).toEqual(invoice.lines.map(({ desc }) => desc))
  // Pages are joined with a space and each word ends in a dot, so a word cut in two by a page
  // break would be missing here. The spec comes first because the goods stand above the terms.
  expect(texts.join(' ').match(/word\d+\./g)).toEqual([...words(1200), ...words(900)])
  for (const [at, paper] of pages.entries()) {
    expect(paper.scrollHeight, `page ${at}`).toBeLessThanOrEqual(1123)
    expect(texts[at], `page ${at}`).toMatch(/COPY.*ORIGINAL/s)
  }
  // The total stands below a row of the table, and columns are as wide on every page.
  expect(texts.find(text => text.includes('Total /'))).toMatch(/Item.*Nut.*Total \//s)
  // Takes the second heading cell of each page. Pages without a table give undefined and are
  // filtered out; the widths that remain must be one and the same number.
  const widths = pages.map(paper => paper.querySelector('th + th')?.getBoundingClientRect().width)
  expect(new Set(widths.filter(Boolean)).size).toBe(1)
  frame.remove()
})

test('a usual invoice fits on one page in every layout, and no word or figure of it is cut', async () => {
  const logo = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="160" height="60"/>')}`
  const settings = {
    logo,
    signature: logo,
    address: 'Street 1\nDubai',
    taxId: '100',
    footer: 'Thank you',
    bankDetails: 'Dirhamia Bank\nIBAN AE720990001010000000100\nBIC DRHMAEA0',
  }
  // Rows 0, 4 and 8 have a spec of two lines, the other nine have none.
  const lines = Array.from({ length: 12 }, (_, at) => ({
    desc: 'Drill',
    spec: at % 4 ? '' : 'With case\nTwo years',
    qty: 9,
    unit: 'pcs',
    price: 12345.5,
    tax: 5,
  }))
  const doc = {
    ...invoice,
    lines,
    terms: 'Due in 30 days',
    partyAddr: 'Street 1\nBox 2\nSharjah',
    notes: 'Thanks',
    showSign: true,
  }
  const { frame, page } = await openPapers(
    PAPER_LAYOUTS.map(({ no }) => renderPaper(newCompany({ settings }), { ...doc, layout: no })),
    '',
    request,
  )
  const pages = [...page.querySelectorAll<HTMLElement>('.paper')]
  // One page for each layout: if a single one ran over to a second page, there would be eleven. A
  // new layout changes this number.
  expect(pages).toHaveLength(10)
  for (const paper of pages) {
    expect(paper.getBoundingClientRect().width).toBeCloseTo(794, 0)
    expect(paper.scrollHeight).toBeLessThanOrEqual(paper.clientHeight)
    // Content wider than its cell makes scrollWidth the larger of the two, which is how a cut
    // figure shows.
    for (const cell of paper.querySelectorAll('td')) expect(cell.scrollWidth).toBeLessThanOrEqual(cell.clientWidth)
  }
  frame.remove()
})

test('the last page has the totals, also below rows for what is written by hand; tax invoices repeat head and foot', async () => {
  const settings = { blankLines: 4, address: 'Street 1', footer: 'Thank you', ebQtyTotal: 'All pieces' }
  const company = newCompany({ settings })
  // Wherever the last row happens to stand.
  const lengths = [22, 25, 28, 31, 34]
  // Layouts 1 and 8 alternate for each length, so papers with an even index have layout 1 and
  // those with an odd index layout 8.
  const papers = lengths.flatMap(length =>
    [1, 8].map(layout =>
      renderPaper(company, { ...invoice, layout, terms: 'Net 30', lines: invoice.lines.slice(0, length) }),
    ),
  )
  const { frame, page } = await openPapers(papers, '', request)
  for (const [at, main] of [...page.querySelectorAll('main')].entries()) {
    const pages = [...main.querySelectorAll<HTMLElement>('.paper')]
    const last = pages.at(-1)?.textContent
    expect(last, `paper ${at}`).toMatch(/Total.*Net 30/s)
    for (const paper of pages) expect(paper.scrollHeight, `paper ${at}`).toBeLessThanOrEqual(paper.clientHeight)
    // Only layout 8 repeats its head and foot, and page numbers are looked for only where there
    // are at least two pages.
    if (at % 2 === 0 || pages.length < 2) continue
    for (const [no, { textContent }] of pages.entries())
      expect(textContent).toMatch(new RegExp(`Page ${no + 1} of ${pages.length}.*Invoice No.*Thank you`, 's'))
  }
  frame.remove()
})

test('the user sees the pages that will be printed, however large the window is drawn and while its dialog opens', async () => {
  // Zoom and the animated transform both change what an element measures on the screen. Pages
  // parted by such sizes would break elsewhere than the printed ones.
  document.body.style.zoom = '1.25'
  document.body.innerHTML = `
    <style>@keyframes swing { from { transform: perspective(900px) rotateX(12deg) scale(0.97); } }</style>
    <dialog open style="width: 500px; padding: 0; border: 0; animation: swing 0.3s">${preview('pv', papers, request).text}</dialog>`
  // The body was written by hand, so the step that fills previews is called by hand too.
  showPreviews()
  const box = document.querySelector('.pv') as HTMLElement
  // The pages come into the shadow root some time after the call, hence the polling.
  await expect.poll(() => box.shadowRoot?.querySelectorAll('.paper').length, { timeout: 10_000 }).toBeGreaterThan(3)
  const { frame, page } = await openPapers(papers, '', request)
  const texts = (root: ParentNode) => [...root.querySelectorAll('.paper')].map(({ textContent }) => textContent)
  expect(texts(box.shadowRoot as ShadowRoot)).toEqual(texts(page))
  expect(box.scrollWidth).toBe(box.clientWidth)
  frame.remove()
})
