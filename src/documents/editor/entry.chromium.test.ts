/*
 * Tests in a real browser what depends on focus, key presses and layout: writing lines by
 * keyboard, scanning, picking items, and the width of the line table. Each test starts with a new
 * invoice in a company of three items. Keys go to whatever has the focus, so a test first focuses
 * or clicks a field and then relies on the editor to move on. Results are read from S.draft, from
 * the stored documents or from the focused element.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { listen } from '../../core/ui/page'
import { CO, forgetScreen, S } from '../../core/ui/state'
import { install } from '../../modules'
import { newDoc } from './draft.view'
import '../../core/ui/looks/base.css'

// The size is fixed because the layout of the lines depends on it. The last test makes the window
// smaller and sets it back.
beforeAll(async () => {
  await page.viewport(1440, 900)
  install()
  listen()
})
beforeEach(async () => {
  // The codes K-1 and K-10 begin alike, so an exact code has to win over a longer one. The drill
  // costs 545 instead of 560 from 5 pieces on.
  const items = [
    { id: 'kit', name: 'Starter kit', code: 'K-10', spec: 'Drill and bits', price: 90 },
    { id: 'drill', name: 'Cordless drill', code: 'D-10', price: 560, tiers: '5:545' },
    { id: 'bit', name: 'Bit', code: 'K-1', price: 4 },
  ]
  openStore(storeWith(newCompany({ items })))
  forgetScreen([])
  await newDoc('TI')
})

const type = (keys: string) => userEvent.keyboard(keys)
const written = () => S.draft?.lines.map(({ itemId, desc, qty, price }) => [itemId, desc, qty, price])
/**
 * Tells where the focus is, as the index of the row and the field's key. A field's id is its row's
 * id plus a hyphen and the key, and the key is the third part when split at the hyphens. Outside
 * the lines the index is -1.
 */
const place = () => {
  const { id = '' } = document.activeElement ?? {}
  return [[...document.querySelectorAll('.lines tbody tr')].findIndex(row => id.startsWith(row.id)), id.split('-')[2]]
}

test('lines are written without the mouse', async () => {
  document.querySelector<HTMLElement>('.lines input')?.focus()
  // Enter takes the item and moves on to the quantity. Five pieces reach the volume price, so the
  // line costs 545.
  await type('drill{Enter}5{Enter}')
  // Tab leads from quantity to price, where 3.5 replaces the item's own 4.
  await type('k-1{Enter}12{Tab}3.5{Enter}')
  // No item has this name, so the text becomes the description of a line without an item.
  await type('Delivery to site{Enter}2{Tab}50{Enter}')
  // The first Enter meets an empty line and leaves none behind: four lines are expected at the
  // end. Capitals make no difference to the search.
  await type('{Enter}starter KIT{Enter}2')
  const lines = [
    ['drill', 'Cordless drill', 5, 545],
    ['bit', 'Bit', 12, 3.5],
    ['', 'Delivery to site', 2, 50],
    ['kit', 'Starter kit', 2, 90],
  ]
  expect(written()).toEqual(lines)

  // From the quantity in the fourth line, two steps up lead to the second, in the same column.
  await type('{ArrowUp}{ArrowUp}')
  expect(place()).toEqual([1, 'qty'])
  // What the Tab key passes by is reached by the arrows, and they change nothing on their way.
  await type('{ArrowRight}{ArrowRight}')
  expect(place()).toEqual([1, 'unit'])
  await type('{ArrowLeft}{ArrowLeft}{ArrowLeft}')
  expect(place()).toEqual([1, 'mode'])
  await type('{ArrowLeft}{ArrowLeft}')
  expect(place()).toEqual([1, 'desc'])
  expect(written()).toEqual(lines)
  expect(S.draft?.lines[1]?.mode).toBe('qty')
})

test('a heading is typed as soon as it is there, behind its sign', async () => {
  await userEvent.click(page.getByRole('button', { name: '+ Heading' }))
  await type('Ground floor{Tab}')
  // The proposed words are replaced by the typing, but the # stays, or the line would no longer be
  // a heading. The empty first line has made way for it.
  expect(S.draft?.lines.map(({ desc }) => desc)).toEqual(['# Ground floor'])
})

test('a scanner types one code after another', async () => {
  document.querySelector<HTMLElement>('#scanBox')?.focus()
  // Ten rounds of three codes: a known code raises the quantity of its line to 10 instead of
  // adding more lines, and the unknown one adds nothing. The box has to be empty and focused after
  // each Enter, or the next code would be lost or run into the last.
  await type('k-1{Enter}D-10{Enter}nothing{Enter}'.repeat(10))
  expect(written()).toEqual([
    ['bit', 'Bit', 10, 4],
    ['drill', 'Cordless drill', 10, 560],
  ])
  expect(document.activeElement).toMatchObject({ id: 'scanBox', value: '' })
})

test('what was chosen stays so while more is sought', async () => {
  // The button is found by the name of its handler, so renaming pickItems breaks this test.
  document.querySelector<HTMLElement>('[data-onclick*="pickItems"]')?.click()
  // Searching for "cord" no longer matches the bit, yet its quantity of 7 has to survive. The last
  // Enter adds both items, and 5 drills get the volume price.
  await type('bit{Enter}7{Enter}cord{ArrowDown}5{Enter}{Enter}')
  expect(written()).toEqual([
    ['bit', 'Bit', 7, 4],
    ['drill', 'Cordless drill', 5, 545],
  ])
})

test('a press beside the fields of a line leaves its buttons', async () => {
  document.querySelector<HTMLElement>('[title="Duplicate line"]')?.click()
  const button = document.querySelector('[title="Move up"]') as HTMLElement
  button.focus()
  const cell = document.querySelector('.lines td:has([id$="-qty"])') as HTMLElement
  // The browser once ended the page here.
  await userEvent.click(cell, { position: { x: 5, y: cell.clientHeight - 5 } })
  expect(document.activeElement).not.toBe(button)
})

test('Ctrl+S saves what was typed last', async () => {
  Object.assign(S.draft ?? {}, { partyName: 'Amal' })
  document.querySelector<HTMLElement>('.lines [id$="-desc"]')?.focus()
  // Neither Enter nor a change of field comes before the shortcut, so saving itself has to settle
  // the typed name into the item and its price.
  await type('cordless DRILL{Control>}s{/Control}')
  expect(CO().docs.map(({ lines }) => lines.map(({ itemId, price }) => [itemId, price]))).toEqual([[['drill', 560]]])
})

test('a description finds the same items as the field beside it', async () => {
  document.querySelector<HTMLElement>('.lines [id$="-desc"]')?.focus()
  // Two steps down the list lead to the kit, the second match for this code.
  await type('k-1{ArrowDown}{ArrowDown}{Enter}')
  expect([written(), place()]).toEqual([[['kit', 'Starter kit', 1, 90]], [0, 'qty']])
  // In the description, Enter without an arrow key chooses nothing: the text stays as typed, with
  // no item and a price of 0.
  await type('{Enter}{Tab}k-1{Enter}')
  expect([written()?.[1], place()]).toEqual([
    ['', 'k-1', 1, 0],
    [1, 'qty'],
  ])
})

test('in a small window, quantity, price and discount of each line stay in sight', async () => {
  await page.viewport(900, 600)
  const warehouses = [
    { id: 'a', name: 'Main warehouse', address: '' },
    { id: 'b', name: 'Showroom', address: '' },
  ]
  // Stock and two warehouses give a line more fields than a narrow window can hold in one row.
  openStore(storeWith(newCompany({ warehouses, settings: { features: { stock: true, wh: true } } })))
  await newDoc('TI')
  const table = document.querySelector('.tbl:has(> .lines)') as HTMLElement
  // Waits until the table has been laid out; before that both widths could be 0 and the comparison
  // would prove nothing.
  await expect.poll(() => table.clientWidth).toBeGreaterThan(0)
  expect(table.scrollWidth).toBe(table.clientWidth)
  // Fields inside .under are left out, so the list shows what remains in the main row.
  const fields = [...table.querySelectorAll('td :is(input, select):not(.under *)')].map(({ id }) => id.split('-')[2])
  expect(fields).toEqual(['itemId', 'desc', 'qty', 'price', 'disc', 'tax'])
  await page.viewport(1440, 900)
})
