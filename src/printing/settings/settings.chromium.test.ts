/*
 * Checks in a real browser what needs layout, focus and a shadow root: that the live sample
 * follows the settings, and that the checklist's heads and names stay in sight. The tests share
 * one page and one store, prepared once, and each picks its settings tab before it renders.
 */
import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { freshState } from '../../core/sample/sample'
import { openStore } from '../../core/store'
import { listen, render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { run } from '../../core/ui/testing'
import { install } from '../../modules'
import '../../core/ui/looks/base.css'

const find = (css: string) => document.querySelector<HTMLElement>(css) as HTMLElement

beforeAll(async () => {
  await page.viewport(900, 600)
  install()
  listen()
  openStore(freshState())
  S.view = 'set'
})

test('the live sample follows what is typed and chosen', async () => {
  S.setTab = 'look'
  render()
  // The sample lives in a shadow root, which a query on the document does not enter. It is looked
  // up anew at every poll, since a redraw may replace the element.
  const paper = () => find('#sample').shadowRoot?.querySelector<HTMLElement>('.paper')
  await userEvent.type(find('#paperTexts-footer'), 'See you soon')
  await expect.poll(() => paper()?.textContent).toContain('See you soon')
  // Typing must not lose the focus when the sample is redrawn.
  expect(document.activeElement?.id).toBe('paperTexts-footer')
  find('[aria-label="Colour 3"]').click()
  await expect.poll(() => paper()?.style.cssText).toContain('#2563eb')
})

test('heads and names of the checklist stay in sight', async () => {
  S.setTab = 'docopt'
  for (const zoom of ['', '1.5']) {
    document.body.style.zoom = zoom
    render()
    const last = find('#opt-dSign td:last-child input')
    // Scrolling to the last row would carry the head and names away if they did not stick.
    last.scrollIntoView({ block: 'center' })
    const { x, y } = last.getBoundingClientRect()
    const head = find('.checklist thead th:last-child').getBoundingClientRect()
    const name = find('#opt-dSign th').getBoundingClientRect()
    const seen = [
      head.top === find('#main').getBoundingClientRect().top,
      head.bottom < y,
      head.left <= x,
      name.left > 0,
      name.right <= x,
    ]
    // The zoom is part of the comparison so that a failure tells at which zoom it happened.
    expect([zoom, ...seen]).toEqual([zoom, true, true, true, true, true])
  }
  // The body outlives this loop, so the zoom is taken back before going on.
  document.body.style.zoom = ''
  await run('docOptSet', 'PR', 'dSign', false)
  expect(find('#opt-dSign td:last-child input')).toHaveProperty('checked', false)
})
