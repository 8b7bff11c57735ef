/*
 * Draws each sample colour as a chip, a day in a strip and a tinted table cell, once per look, and
 * lets axe measure the contrast in a real browser.
 */
import axe from 'axe-core'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { html } from '../values/html'
import { redraw } from './redraw'
import './looks/base.css'
import './looks/themes.css'

/** What the company chose for one of its codes. */
const COLORS = ['#facc15', '#ffffff', '#000000', '#00ff00', '#ff00ff', '#0000ff', '#808080']

test.each(['', 'th-dark'])('a colour that users choose stays readable, as a text and as a ground: %s', async look => {
  await page.viewport(1440, 900)
  // Replaces the whole class, so nothing of the look before stays.
  document.body.className = look
  redraw(
    document.body,
    html`<main class="row">${COLORS.map(
      color => html`
        <div><button class="chip code" style="--c: ${color}"><b>${color}</b> Leave</button>
        <ol class="daystrip"><li style="--c: ${color}"><small>31</small> ${color}</li></ol>
        <div class="grid"><table><tr><td class="tint" style="--c: ${color}">${color}</td></tr></table></div></div>`,
    )}</main>`,
  )
  const { passes, violations } = await axe.run(document.body, { runOnly: ['color-contrast'] })
  expect(violations.flatMap(({ nodes }) => nodes.map(({ any }) => any[0]?.message))).toEqual([])
  // An empty list of violations also results when axe found nothing to measure, so some element
  // must have passed.
  expect(passes[0]?.nodes).not.toHaveLength(0)
})
