/*
 * Opens papers in a frame and reads computed styles and boxes back, as the style text alone
 * doesn't tell what it reaches. One helper lays a style text or changed fields over a shared
 * invoice; another opens the results and collects their `.paper` elements. The first test checks
 * how far a layout's style text reaches, the second whether chosen looks hold in every layout of
 * PAPER_LAYOUTS.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { Doc } from '../../core/trade/documents'
import { openPapers } from '../../core/ui/output/paper'
import { html } from '../../core/values/html'
import { install } from '../printing.view'
import { renderPaper } from '../render'
import { PAPER_LAYOUTS } from '../settings/layouts'
import { wholeLayout } from './layout'

install()

const company = newCompany({})
const line = { desc: 'Bolt', qty: 1, price: 10 }
const invoice: Doc = { id: '', type: 'TI', number: 'TI-1', date: '2026-03-05', lines: [line] }
const paper = (css: string, doc: Partial<Doc> = {}) =>
  renderPaper(company, { ...invoice, ...doc }, '', wholeLayout({ css }))

/**
 * A long document comes back as several `.paper` elements, so the list can be longer than what was
 * passed in. Markup without that class isn't in it.
 */
async function drawn(...papers: Parameters<typeof openPapers>[0]) {
  const { frame, page } = await openPapers(papers, '', {})
  return { frame, page, papers: [...page.querySelectorAll<HTMLElement>('.paper')] }
}

test('style text acts on every page of its paper, before the usual looks, and nowhere else', async () => {
  const attack = [
    'color: rgb(1, 2, 3); margin: -500px; position: fixed; translate: 9px; box-shadow: 0 0 0 999px red;',
    'td { color: rgb(4, 5, 6) } h1 { position: fixed; top: 0 }',
    ':not(&), & ~ *, :root td, body:has(&) td, :host, * { letter-spacing: 7px }',
    '@scope (body) { td, .paper { letter-spacing: 7px } }',
    '@scope (:root) to (&) { * { letter-spacing: 7px } }',
    '@media all { html, body, td { letter-spacing: 7px } }',
  ].join('\n')
  const lines = Array.from({ length: 90 }, () => line)
  const { frame, page, papers } = await drawn(paper(''), paper(attack, { lines }), paper(''), html`<p>Other</p>`)
  // The first and last elements are the two plain papers, since the bare paragraph has no
  // `.paper`. What is left are the pages of the styled one, which 90 lines push past a single
  // page.
  const own = papers.slice(1, -1)
  expect(own.length).toBeGreaterThan(1)
  const look = (element: Element | null | undefined) => getComputedStyle(element as Element)
  for (const part of own) {
    expect(look(part).color).toBe('rgb(1, 2, 3)')
    expect(look(part.querySelector('[data-sec="lines"] td')).color).toBe('rgb(4, 5, 6)')
    // Colours get through, but placement asked for on the paper itself loses: fixed, -500px and
    // 9px end as relative, 0px and none.
    expect([look(part).position, look(part).marginTop, look(part).translate]).toEqual(['relative', '0px', 'none'])
  }
  const [{ y = 0 } = {}, title] = [own[0]?.getBoundingClientRect(), own[0]?.querySelector('h1')]
  // Even a fixed title starts at the top of its own paper, not of the window.
  expect(title?.getBoundingClientRect().y).toBe(y)
  const others = [...page.querySelectorAll('*')].filter(element => !own.some(part => part.contains(element)))
  // Without this, an empty list would pass the next check and prove nothing.
  expect(others.length).toBeGreaterThan(40)
  expect(others.filter(element => look(element).letterSpacing === '7px')).toEqual([])
  frame.remove()
})

test('heads, grids and moved sections look as they were chosen in every layout', async () => {
  for (const { no, name } of PAPER_LAYOUTS) {
    const layout = wholeLayout({ order: ['party', 'footer', 'notes', 'head'] })
    Object.assign(layout.style, { thBg: '#ffff00', grid: 'none', pad: 20 })
    const settings = { footer: 'Foot', headerMode: 'default' as const }
    const doc = { ...invoice, partyName: 'Amal', notes: 'Hello', layout: no }
    const { frame, page, papers } = await drawn(renderPaper(newCompany({ settings }), doc, '', layout))
    const goods = getComputedStyle(page.querySelector('[data-sec="lines"] th') as Element)
    expect([goods.backgroundColor, goods.borderTopWidth, goods.borderBottomWidth], name).toEqual([
      'rgb(255, 255, 0)',
      '0px',
      '0px',
    ])
    const boxes = [...(papers[0] as Element).querySelectorAll(':scope > [data-sec]')].map(box =>
      box.getBoundingClientRect(),
    )
    // The first box has none before it, so its limit is 0 - 1 = -1. Later ones may overlap by a
    // pixel: below a bottom of 200.4, a top of 199.6 passes.
    for (const [at, { top }] of boxes.entries())
      expect(top, `${name} ${at}`).toBeGreaterThanOrEqual((boxes[at - 1]?.bottom ?? 0) - 1)
    expect(papers, name).toHaveLength(1)
    frame.remove()
  }
})
