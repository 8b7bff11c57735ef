/*
 * Draws a list of 400 rows in a real browser and checks where rows stand on the screen while
 * somebody scrolls or walks through them with the keys. The page gets its drawing and listeners
 * once and is rendered anew before each test. Both tests share one list and the `isOpen` switch,
 * which swaps the list for an empty body.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../looks/base.css'
import { newCompany } from '../../company'
import { openStore, storeWith } from '../../store'
import { html } from '../../values/html'
import { listenToArrows } from '../arrows'
import { listenToRows } from '../far'
import { frame, listen, render } from '../page'
import { list } from './list'

/**
 * An id equals the position of its row, so `row(93)` finds "Party 93".
 */
const many = Array.from({ length: 400 }, (_, at) => ({ id: String(at), name: `Party ${at}` }))
const parties = list({
  key: 'parties',
  title: 'Parties',
  view: 'sales',
  empty: '',
  rows: () => many,
  columns: [
    // Some rows are higher than others.
    {
      key: 'name',
      label: 'Name',
      value: ({ name }) => name,
      draw: (name, { id }) => html`${name}${Number(id) % 7 === 3 && html`<small>new</small>`}`,
    },
  ],
})
let isOpen = true

beforeAll(() => {
  openStore(storeWith(newCompany({})))
  frame.draw = () => [
    html`<main class="main" id="main"><div class="body fill" id="${isOpen ? 'list' : 'other'}">${isOpen && parties.draw()}</div></main>`,
  ]
  listen()
  listenToArrows()
  listenToRows()
})
beforeEach(async () => {
  await page.viewport(900, 600)
  render()
})

const box = () => document.querySelector('#parties-rows') as HTMLElement
const row = (at: number) => document.getElementById(`parties-${at}`) as HTMLElement
const drawn = () => document.querySelectorAll('tbody td').length
/** Rows in the window that say nothing. */
const blank = () =>
  [...document.querySelectorAll('tbody .far')].filter(far => {
    const { top, bottom } = far.getBoundingClientRect()
    return bottom > 0 && top < innerHeight
  }).length
const frames = async () => {
  for (let left = 3; left; left--) await new Promise(requestAnimationFrame)
}

test('of a long list, only rows near the window are drawn, and none jumps that somebody looks at', async () => {
  expect(drawn()).toBeLessThan(40)
  for (let at = 20; at < 300; at += 9) {
    box().scrollTop = row(at).offsetTop - 100
    await frames()
    // Measured once the scrolling has settled: rendering again with nothing changed must leave the
    // row on the same rounded pixel.
    const top = row(at + 3).getBoundingClientRect().top
    render()
    await frames()
    expect([blank(), Math.round(row(at + 3).getBoundingClientRect().top - top)]).toEqual([0, 0])
  }
  for (let left = 60; left; left--) {
    box().scrollTop -= 90
    const at = [...document.querySelectorAll('tbody tr')].findIndex(each => each.getBoundingClientRect().top > 200)
    // Measured right after the scroll and before the frames that follow it, so a shift from rows
    // drawn above would show.
    const top = row(at).getBoundingClientRect().top
    await frames()
    expect([blank(), Math.round(row(at).getBoundingClientRect().top - top)]).toEqual([0, 0])
  }
  expect(drawn()).toBeLessThan(90)
})

test('the keys go from row to row, and come back to the one that was left', async () => {
  box().scrollTop = 0
  await userEvent.click(row(3))
  await userEvent.keyboard('{ArrowDown>90/}')
  await frames()
  expect([document.activeElement, row(93).textContent?.trim(), blank()]).toEqual([row(93), 'Party 93', 0])
  // Off the page, the list loses its elements. That row 93 was selected must therefore come from
  // what is kept outside them.
  isOpen = false
  render()
  isOpen = true
  render()
  expect(drawn()).toBeLessThan(60)
  expect(row(93).matches('[aria-selected="true"][tabindex="0"]')).toBe(true)
  row(93).focus()
  // No frames are awaited here: the rows around the focused one must be there at once.
  expect(blank()).toBe(0)
})
