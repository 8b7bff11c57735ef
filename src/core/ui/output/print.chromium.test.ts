import { expect, test } from 'vitest'
import '../looks/base.css'
import { html } from '../../html'
import { printHTML } from './print'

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
  expect(right).toBeLessThan((297 / 25.4) * 96)

  await printHTML(html`<p>Thank you</p>`, 'Receipt', { receipt: '80' })
  expect(paper()?.body.textContent).toMatch(/size: 80mm 3\dpx/)
})
