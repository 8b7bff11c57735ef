/*
 * Checks the counting figures on a small page that is drawn here in place of the application's.
 * `arrive` opens the dashboard with given figures, and the class `qlmo` on the body turns motion
 * on or off.
 */
import { beforeAll, expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { openStore, storeWith } from '../core/store'
import { frame, render } from '../core/ui/page'
import { S } from '../core/ui/state'
import { html } from '../core/values/html'
import { install } from './motion.view'

let figures: string[] = []
const shown = () => [...document.querySelectorAll('.v')].map(({ textContent }) => textContent)

beforeAll(() => {
  openStore(storeWith(newCompany({})))
  frame.draw = () => [
    html`<main class="main"><header class="band"></header>${figures.map(figure => html`<div class="kpi"><b class="v">${figure}</b></div>`)}</main>`,
  ]
  install()
})

/** Opens the dashboard as if from another screen. */
function arrive(...drawn: string[]) {
  // Counting begins only when the place changes, so another screen is drawn first, even if the
  // last test ended on the dashboard.
  S.view = 'stock'
  render()
  figures = drawn
  S.view = 'dash'
  render()
}

test('figures count up to what was drawn, and only their first number', async () => {
  document.body.className = 'qlmo'
  // The last three stay as they are: 1 and 1.50 are below 2, and 'none' has no number.
  const drawn = ['− AED 1,234.50', '12 % of 90', '1', '−1.50', 'none']
  arrive(...drawn)
  const [amount, share, ...others] = shown()
  expect([amount, share]).not.toEqual(drawn.slice(0, 2))
  expect(share).toMatch(/^\d+ % of 90$/)
  expect(others).toEqual(drawn.slice(2))
  await expect.poll(shown).toEqual(drawn)
})

test('a redraw in the middle of it shows a new amount at once, and counts on where nothing changed', async () => {
  document.body.className = 'qlmo'
  arrive('AED 8,000.00', 'AED 9,000.00')
  figures = ['AED 50.00', 'AED 9,000.00']
  render()
  // The redrawn text differs from the one being counted, so that count is dropped. The second is
  // the same and goes on.
  expect(shown()[0]).toBe('AED 50.00')
  expect(shown()[1]).not.toBe('AED 9,000.00')
  await expect.poll(shown).toEqual(figures)
})

test('without motion, everything is there at once', () => {
  document.body.className = ''
  arrive('AED 8,000.00')
  expect(shown()).toEqual(['AED 8,000.00'])
  expect(document.getAnimations()).toEqual([])
})
