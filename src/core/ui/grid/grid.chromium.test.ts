/*
 * Drives a grid in a real browser with keys, pointer and clipboard, and checks what lands in the
 * rows, which cell has the keys and how much is drawn. One sheet of 300 rows and 62 columns serves
 * all tests: a single typed cell goes through its column's `set` into `lines`, while changes of
 * many cells only leave a note in `filled`. Both begin anew before each test, along with the
 * choice, the scroll position and the focus, so every test starts at `r0` in column 1.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../looks/base.css'
import { Refusal } from '../../access/access'
import { newCompany } from '../../company'
import { openStore, storeWith } from '../../store'
import { html } from '../../values/html'
import { frame, listen, render } from '../page'
import { S } from '../state'
import { said, texts } from '../testing'
import { grid } from './grid'
import { listenToGrids } from './keys'

interface Line {
  id: string
  cells: string[]
}
let lines: Line[]
let filled: string[]

const DAYS = Array.from({ length: 60 }, (_, day) => day)
/**
 * Places count from 0: the name is 0, `d0` to `d29` are 1 to 30, the sum is 31, and `d30` to `d59`
 * are 32 to 61. The tests name columns by these places.
 */
const sheet = grid<Line>({
  key: 'sheet',
  name: 'Hours',
  rows: () => lines,
  columns: () =>
    [
      { key: 'name', label: 'Name', letters: 12, fixed: true, text: ({ id }: Line) => id },
      ...DAYS.map(day => ({
        key: `d${day}`,
        label: String(day + 1),
        letters: 4,
        text: ({ cells }: Line) => cells[day] ?? '',
        check(typed: string) {
          if (Number(typed) > 24) throw new Refusal('A day has 24 hours')
          return typed.trim()
        },
        set(line: Line, text: string) {
          line.cells[day] = text
        },
        locked: ({ id }: Line) => id === 'r3' && 'Closed',
      })),
    ].toSpliced(31, 0, { key: 'sum', label: 'Sum', letters: 6, fixed: true, text: ({ id }: Line) => `Σ${id}` }),
  empty: 'Nobody',
  block: {
    write: (cells, how) => filled.push(`${how} ${cells.map(({ row, column, text }) => `${row.id}${column}${text}`)}`),
    keys: { 'Ctrl+D': () => filled.push('down') },
  },
})

beforeAll(() => {
  openStore(storeWith(newCompany({})))
  frame.draw = () => [
    html`<aside class="side"></aside><main class="main" id="main"><div class="body fill"><section class="card">${sheet.draw()}</section></div></main>`,
  ]
  // Called once for all tests: each call adds new listeners to the document, and a second one
  // would handle every key twice.
  listenToGrids()
  listen()
})
beforeEach(async () => {
  await page.viewport(900, 600)
  lines = Array.from({ length: 300 }, (_, i) => ({ id: `r${i}`, cells: [] }))
  filled = []
  S.grids = {}
  render()
  // Columns get other widths once their letters have come.
  await document.fonts.ready
  render()
  const box = document.querySelector('.grid') as HTMLElement
  box.scrollTo(0, 0)
  // Keys only reach the grid when their target lies inside it.
  document.querySelector('table')?.focus()
})

const at = () => document.querySelector('#sheet-at') as HTMLElement
/** While a sheet scrolls, its cell may not be there for a moment. */
const place = () => `${at()?.closest('tr')?.dataset.rid} ${S.grids?.sheet?.at.column}`

test('a sheet is typed with the keys alone, and what is refused stays out', async () => {
  await userEvent.keyboard('8{Enter}10{Enter}30{Enter}')
  // The keys go on even when a text is refused, because `close` chooses the next cell before it
  // writes: 30 stays out of `r2`, yet the choice is at `r3`.
  expect([lines.slice(0, 3).map(({ cells }) => cells[0]), said(), place()]).toEqual([
    ['8', '10', undefined],
    'A day has 24 hours',
    'r3 1',
  ])
  // A closed cell says why it is, and the next keys do nothing there.
  await userEvent.keyboard('7{Enter}')
  expect([lines[3]?.cells[0], said(), place()]).toEqual([undefined, 'Closed', 'r4 1'])
  // What was typed is corrected, or dropped; the space bar writes, too.
  await userEvent.keyboard(
    '{Control>}{Home}{/Control}{ArrowRight}{F2}5{Escape}{Tab}1{Tab}{Shift>}{Tab}{/Shift}{F2}{End}2{Tab}',
  )
  expect([lines[0]?.cells.slice(0, 2), place()]).toEqual([['8', '12'], 'r0 3'])
  // Whoever only hears the sheet knows whose cell is open.
  await userEvent.keyboard('{F2}')
  // The name is made of the fixed columns' texts and the label, here `r0 · Σr0 · 3`.
  expect(document.activeElement?.getAttribute('aria-label')).toMatch(/^r0 .* 3$/)
  // In the last cell Tab finds nowhere to go, so the browser takes the focus out of the grid.
  await userEvent.keyboard('{Escape}{Control>}{End}{/Control}{Tab}')
  expect(document.querySelector('.grid:focus-within')).toBe(null)
})

test('only what is in sight is on the page, wherever the keys lead', async () => {
  const drawn = () => document.querySelectorAll('.grid td').length
  // All cells together would be 300 × 62 = 18,600.
  expect(drawn()).toBeLessThan(2000)
  await userEvent.keyboard('{Control>}{End}{/Control}')
  await expect.poll(() => [place(), drawn() < 2000]).toEqual(['r299 61', true])
  const isInSight = () => {
    const [cell, box] = [at(), document.querySelector('.grid') as HTMLElement].map(part => part.getBoundingClientRect())
    return cell && box && cell.right <= box.right && cell.bottom <= box.bottom
  }
  await expect.poll(isInSight).toBe(true)
  // Names stay in sight beside it.
  expect(texts('tbody tr:has(#sheet-at) .pin')).toEqual(['r299', 'Σr299'])
  await userEvent.keyboard('{PageUp}{Home}')
  await expect.poll(place).toMatch(/^r2[78]\d 0$/)
  const start = performance.now()
  for (let i = 0; i < 40; i++) document.querySelector('.grid')?.scrollBy(0, -180)
  await expect.poll(() => texts('tbody .pin').includes('r50')).toBe(true)
  expect(performance.now() - start).toBeLessThan(2000)
})

test('a sum in the middle stays in sight at the edge that it would leave by, and hides no cell', async () => {
  const boxOf = (element: Element | null | undefined) => (element as Element).getBoundingClientRect()
  // The second pinned cell of a row is the sum; the first is the name.
  const sum = () => boxOf(document.querySelectorAll('tbody tr[data-rid] .pin')[1])
  const box = boxOf(document.querySelector('.grid'))
  expect(box.right - sum().right).toBeLessThan(20)
  const walk = async (key: string, steps: number) => {
    for (let i = 0; i < steps; i++) {
      await userEvent.keyboard(key)
      const { left, right, top } = boxOf(at())
      // Asks what really lies on top near both edges of the cell, since a pinned column could
      // cover it there.
      const seen = [left + 2, right - 2].map(x => document.elementFromPoint(x, top + 9))
      expect(seen).toEqual([at(), at()])
    }
  }
  await walk('{ArrowRight}', 61)
  expect(sum().left - box.left).toBeLessThan(200)
  await walk('{ArrowLeft}', 50)
  const cell = document.querySelectorAll('tbody tr[data-rid]')[2]?.querySelector('.pin ~ td:not(.gap)') as Element
  await userEvent.click(cell)
  expect(at()).toBe(cell)
})

test('many cells are chosen with Shift or the pointer, and changed at once', async () => {
  await userEvent.keyboard(
    '{Shift>}{ArrowDown}{ArrowDown}{ArrowRight}{/Shift}7{Control>}{Enter}{/Control}{Delete}{Control>}d{/Control}',
  )
  // Ctrl+Enter gives the 7 to all six chosen cells; `r0d07` reads as row `r0`, column `d0`, text
  // `7`. Delete fills with an empty text, which is noted as `clear`.
  expect(filled).toEqual(['fill r0d07,r0d17,r1d07,r1d17,r2d07,r2d17', 'clear r0d0,r0d1,r1d0,r1d1,r2d0,r2d1', 'down'])
  // A gap follows the name even when it has no width, so place 1 is the third child and -1 leads
  // to the name. This holds only while the sheet is scrolled to its start.
  const cell = (row: number, column: number) =>
    document.querySelector(`[data-rid="r${row}"] td:nth-child(${column + 2})`) as HTMLElement
  await userEvent.dragAndDrop(cell(1, 1), cell(4, 3))
  const size = () => [sheet.picked().rows.length, sheet.picked().columns.length]
  expect(size()).toEqual([4, 3])
  await userEvent.click(document.querySelectorAll('thead th:not(.gap)')[2] as Element)
  expect(size()).toEqual([300, 1])
  await userEvent.click(cell(3, -1))
  // A click on the name chooses from the last column back to the first that can be typed into:
  // places 1 to 61, without the name.
  expect([size(), place()]).toEqual([[1, 61], 'r3 1'])
  // What was copied in a spreadsheet lies over the cells from the chosen one on.
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', '1\t2\r\n3\r\n')
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  // The last line break adds no row, and the shorter second line leaves `d1` of `r4` alone.
  expect(filled.at(-1)).toBe('paste r3d01,r3d12,r4d03')
})
