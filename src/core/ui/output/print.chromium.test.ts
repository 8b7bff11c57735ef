/*
 * Prints through printHTML and then measures the document left in the frame: its title, page size,
 * widths and rows. Base looks are loaded into the window too, while the paper is examined in a
 * document of its own.
 */
import { expect, test } from 'vitest'
import '../looks/base.css'
import { html } from '../../values/html'
import { printHTML } from './print'

/**
 * Looked up anew at each call, so after a second print it is the last frame that counts, not the
 * one before.
 */
const paper = () => [...document.querySelectorAll('iframe')].at(-1)?.contentDocument

test('a paper is printed apart from the page, as large as it has to be', async () => {
  const wide = html`<h1>Stock</h1><table><tr>${Array.from({ length: 40 }, (_, at) => html`<th>Column${at}</th>`)}</tr></table>`
  expect(await printHTML(wide, '<b>Stock & more', { landscape: true })).toBe('browser')
  expect(paper()?.title).toBe('<b>Stock & more')
  expect(paper()?.querySelector('main + style, style + main')?.parentElement?.textContent).toContain(
    'size: 297mm 210mm',
  )
  // Everything fits between the edges.
  const right = paper()?.querySelector('table')?.getBoundingClientRect().right
  // 297 mm at 96 pixels to the inch are about 1122 pixels, which forty columns must not exceed.
  expect(right).toBeLessThan((297 / 25.4) * 96)

  await printHTML(html`<p>Thank you</p>`, 'Receipt', { receipt: '80' })
  // A receipt is only as high as its text: one line gives thirty-odd pixels.
  expect(paper()?.body.textContent).toMatch(/size: 80mm 3\dpx/)
})

test('a table of thousands of rows is filled in parts, and its columns have the room that they need', async () => {
  // The amounts have 1 to 30 digits, so row 29 is the widest. It stands in the markup to give the
  // columns their measure.
  const row = (at: number) => html`<tr><td>${at}</td><td class="n">${'9'.repeat(1 + (at % 30))}</td></tr>`
  const rows = Array.from({ length: 1234 }, (_, at) => row(at))
  const list = html`<table><thead><tr><th>No.</th><th>Amount</th></tr></thead><tbody>${row(29)}</tbody><tfoot>${row(0)}</tfoot></table>`
  await printHTML(list, 'Long', {}, rows)
  // The screen doesn't show it.
  paper()?.querySelector('table')?.classList.remove('long')
  const cells = [...(paper()?.querySelectorAll('td:first-child') ?? [])]
  // The numbers run from 0 to 1233, then comes the 0 of the foot. The row that gave the measure
  // must not be left over as an extra one.
  expect(cells.map(({ textContent }) => Number(textContent))).toEqual([...rows.keys(), 0])
  const edges = new Set([...(paper()?.querySelectorAll('td.n') ?? [])].map(cell => cell.getBoundingClientRect().left))
  // One left edge for all amounts shows that the parts share the same columns.
  expect(edges.size).toBe(1)
  // What needs most room has it.
  const isCut = [...(paper()?.querySelectorAll('td') ?? [])].some(cell => cell.scrollWidth > cell.clientWidth)
  expect(isCut).toBe(false)
})
