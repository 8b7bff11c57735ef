/*
 * Drives one table of lines in a browser page: typing, choosing, deleting, and moving between
 * fields with the keys. Page, store and listeners are set up once, while the lines are made anew
 * before each test. User events and the table's own functions change the module's `draft`, and the
 * tests compare it with the text in the fields and with where the focus stands. A test that
 * replaces or edits `draft` by hand has to call `render()` itself.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../looks/base.css'
import { Refusal } from '../../access/access'
import { newCompany } from '../../company'
import { openStore, storeWith } from '../../store'
import type { DocLine } from '../../trade/documents'
import { html } from '../../values/html'
import { num } from '../../values/values'
import { listenToArrows } from '../arrows'
import { listenToRows } from '../far'
import { enter } from '../focus'
import { frame, listen, render } from '../page'
import { lines } from './lines'

let draft: DocLine[] = []
const table = lines<DocLine>({
  key: 'l',
  // A function, because `draft` is assigned again for each test: the array itself would stay the
  // empty first one.
  lines: () => draft,
  blank: () => ({ qty: 1 }),
  fields: [
    { key: 'itemId', label: 'Item', of: ['items'] },
    { key: 'desc', label: 'Description' },
    { key: 'spec', label: 'Specification', below: 'desc' },
    { key: 'mode', label: 'Price by', options: () => [['qty', 'Qty']] },
    { key: 'qty', label: 'Qty', kind: 'number' },
    { key: 'l', label: 'Length', kind: 'number', when: ({ mode }) => mode === 'dim' },
    { key: 'unit', label: 'Unit' },
    { key: 'price', label: 'Price', kind: 'money' },
    {
      key: 'disc',
      label: 'Disc %',
      kind: 'number',
      changed: ({ disc }) => {
        if (num(disc) > 10) throw new Refusal('Too much')
      },
    },
    { key: 'tax', label: 'Tax %', kind: 'number' },
    { key: 'amount', label: 'Amount', kind: 'money', draw: ({ qty, price }) => html`<b>${num(qty) * num(price)}</b>` },
  ],
})

beforeAll(() => {
  openStore(storeWith(newCompany({ items: [{ id: 'cap', name: 'Cap' }] })))
  frame.draw = () => [
    html`<aside></aside><main class="main" id="main" tabindex="-1"><div class="body"><h1>Lines</h1><section class="card">${table.draw()}<button class="btn">Add</button></section></div></main>`,
  ]
  listen()
  listenToArrows()
  listenToRows()
})
beforeEach(async () => {
  await page.viewport(900, 600)
  // The number in `desc` tells which line moved up after a deletion. No line has the mode `dim`,
  // so the column `l` isn't drawn.
  draft = Array.from({ length: 40 }, (_, i) => ({ mode: 'qty', desc: `Pipe ${i}`, qty: i, price: 12.5, tax: 5 }))
  render()
})

const rows = () => [...document.querySelectorAll<HTMLElement>('tbody tr')]
/**
 * Ids read like `l-l7-qty`: table, line, field. A far row is drawn empty, so this gives undefined
 * there, whatever the cast says.
 */
const cell = (at: number, name: string) => rows()[at]?.querySelector(`[id$="-${name}"]`) as HTMLInputElement
/** Scrolls to a line. */
async function show(at: number) {
  rows()[at]?.scrollIntoView({ block: 'center' })
  await expect.poll(() => cell(at, 'qty')).toBeTruthy()
}
const place = () => {
  const { activeElement: field } = document
  // The row is -1 when the focus is outside the table; part 2 of the id is the field's key.
  return [rows().findIndex(row => row.contains(field)), field?.id.split('-')[2]]
}
const buttons = () => [...document.querySelectorAll<HTMLElement>('[title="Delete line"]')]

test('a number stays as it is typed, until something else changes it', async () => {
  const price = cell(2, 'price')
  expect(price.value).toBe('12.50')
  await userEvent.fill(price, '1.50')
  await userEvent.type(price, '5')
  // The text keeps its third decimal, though money is drawn with two, as 12.5 was above.
  expect([price.value, draft[2]?.price]).toEqual(['1.505', 1.505])
  Object.assign(draft[2] ?? {}, { price: 3 })
  render()
  await userEvent.tab()
  expect(price.value).toBe('3.00')
})

test('what means nothing isn’t saved, and what was refused goes back when its field is left', async () => {
  await show(30)
  await userEvent.fill(cell(30, 'qty'), 'many')
  await show(1)
  await userEvent.fill(cell(1, 'disc'), '50')
  // 50 is over the limit of 10, so the draft stays without it while the field still shows it.
  expect([draft[1]?.disc, cell(1, 'disc').value]).toEqual([undefined, '50'])
  expect(() => table.read()).toThrow('“many” is no number: Qty')
  expect(document.activeElement).toBe(cell(30, 'qty'))
  await new Promise(requestAnimationFrame)
  expect(cell(1, 'disc').value).toBe('')
})

test('a match is chosen with the mouse, and the keys stay in its field', async () => {
  await userEvent.click(cell(2, 'itemId'))
  await userEvent.click(page.getByRole('option', { name: 'Cap' }))
  expect([draft[2]?.itemId, cell(2, 'itemId').value, place()]).toEqual(['cap', 'Cap', [2, 'itemId']])
})

test('the keys stay in place when their line goes', async () => {
  buttons()[3]?.focus()
  await userEvent.keyboard('{Enter}')
  expect([draft.length, draft[3]?.desc, place()[0]]).toEqual([39, 'Pipe 4', 3])
  buttons().at(-1)?.focus()
  await userEvent.keyboard('{Enter}')
  // The last of 39 lines has none after it, so the focus goes to the new last one, index 37.
  expect([draft.length, place()[0]]).toEqual([38, 37])
})

test('a double click deletes one line', async () => {
  await userEvent.dblClick(buttons()[3] as HTMLElement)
  // The second click must not delete the line that moved up under the mouse, which would leave 38.
  expect(draft).toHaveLength(39)
})

test('a key takes less than a frame, however many lines there are', async () => {
  const qty = cell(5, 'qty')
  qty.focus()
  const times: number[] = []
  for (let i = 0; i < 60; i++) {
    const start = performance.now()
    qty.value = String(i)
    // Handlers run before `dispatchEvent` returns, so the time covers their work but not what
    // waits for the next frame.
    qty.dispatchEvent(new Event('input', { bubbles: true }))
    times.push(performance.now() - start)
    await new Promise(requestAnimationFrame)
  }
  // Whatever else the computer does meanwhile, some of them show how long it takes.
  expect(Math.min(...times)).toBeLessThan(10)
})

test('lines far from the window aren’t drawn, and the keys find them all the same', async () => {
  draft = Array.from({ length: 300 }, (_, i) => ({ mode: i % 90 ? 'qty' : 'dim', qty: i }))
  render()
  const main = document.querySelector('#main') as HTMLElement
  const high = main.scrollHeight
  await show(150)
  expect([document.querySelectorAll('tbody input').length < 600, main.scrollHeight]).toEqual([true, high])

  // Who scrolls away from a field still types there.
  enter(cell(150, 'qty'))
  await show(290)
  await userEvent.keyboard('7{Tab}')
  expect([draft[150]?.qty, place()]).toEqual([7, [150, 'unit']])
  await show(5)
  await userEvent.keyboard('{Enter}')
  // `unit` names no field to follow, so Enter begins the next line at its combobox.
  expect(place()).toEqual([151, 'itemId'])
  await show(5)
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(place()[0]).toBe(150)

  // Few lines have a length.
  await show(180)
  cell(180, 'l').focus()
  await userEvent.keyboard('{ArrowDown}')
  expect(place()).toEqual([270, 'l'])
  await userEvent.keyboard('{ArrowDown}')
  // No line after 270 has a length, so the second press must leave the focus there and not scroll
  // to the end.
  expect([place(), main.scrollTop < high - 900]).toEqual([[270, 'l'], true])
})
