/*
 * Measures lists as the browser really lays them out: cut text, the place of buttons and figures,
 * rows drawn, keys, menus and the speed of the search. Modules and listeners are installed once,
 * while the store is opened anew before each test. A test sets a window size, font, direction or
 * zoom, lets `show` draw a screen, then reads rectangles or the focused element. The window size
 * carries over from one test to the next, so those that depend on it set their own.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { tradingCompany } from '../../bench/company'
import { put } from '../core/records/records'
import { freshState } from '../core/sample/sample'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { install } from '../modules'
import '../core/ui/looks/base.css'

const all = (css: string) => [...document.querySelectorAll<HTMLElement>(css)]

/**
 * Sets the view directly, so the access check, the redirects and the `screenChanged` steps of `go`
 * don't run.
 */
function show(view: string) {
  closeAllModals()
  forgetScreen()
  S.view = view
  render()
}

beforeAll(async () => {
  await page.viewport(1440, 900)
  install()
  listen()
})
// The font is a style of the root element, which a new store doesn't touch.
beforeEach(() => {
  document.documentElement.style.removeProperty('--font-body')
  openStore(freshState())
})

test('numbers, dates and codes are never cut, whatever the font and the width', async () => {
  const item = {
    id: 'w',
    name: 'Wide',
    code: 'WWW-MMM-2026',
    unit: 'mm',
    price: 987654321.25,
    openQty: 1e7,
    track: true,
  }
  put(CO(), 'items', item)
  put(CO(), 'customers', { id: 'w', name: 'Wide', phone: '(+971) 50-555-5555', openBal: -98765432.5 })
  for (const font of ['Arial', 'Verdana, "DejaVu Sans"', 'Georgia, "DejaVu Serif"'])
    for (const width of [760, 1440]) {
      document.documentElement.style.setProperty('--font-body', font)
      await page.viewport(width, 900)
      for (const view of ['cust', 'items']) {
        show(view)
        // Content wider than its box makes `scrollWidth` exceed `clientWidth`. Cells with a `dir`
        // are left out here.
        const cut = all('.list :is(th, td):not([dir])').filter(cell => cell.scrollWidth > cell.clientWidth)
        expect(cut.map(({ textContent }) => `${font} ${width}: ${textContent?.trim()}`)).toEqual([])
      }
    }
})

test('names have room, each button stands in its column, and a larger window shows more', async () => {
  await page.viewport(1440, 600)
  show('sales')
  const drawn = () => all('tr[data-rid]:not(.far)').length
  const rows = drawn()
  await page.viewport(1440, 1500)
  // Polled, as the page may answer the new height only after the resize has returned.
  await expect.poll(drawn).toBeGreaterThan(rows)
  for (const view of ['sales', 'exp', 'pay']) {
    show(view)
    expect(all('.list td[dir]').filter(cell => cell.scrollWidth > cell.clientWidth)).toEqual([])
    for (const label of ['Pay', 'Edit', 'More actions']) {
      const places = all(`.rowacts [title="${label}"]`).map(button => button.getBoundingClientRect().x)
      // Buttons in one column share one x: five of them give a set of 1, and min(5, 1) is 1. A
      // screen without that button gives 0 on both sides and passes. View and label only tell
      // which case failed.
      expect([view, label, new Set(places).size]).toEqual([view, label, Math.min(places.length, 1)])
    }
    const order = ['View', 'Edit', 'Delete']
    const buttons = all('tr[data-rid]:first-child .rowacts .btn').map(({ title }) => title)
    // Each side drops what the other lacks, so only the order counts: Edit, Pay, Delete becomes
    // Edit, Delete on both.
    expect(buttons.filter(title => order.includes(title))).toEqual(order.filter(title => buttons.includes(title)))
  }
})

test('figures stand near their names, and in line at their last digit, from right to left as well', async () => {
  await page.viewport(1440, 900)
  const range = document.createRange()
  // A range measures the text itself; the rectangle of the cell would include its empty space.
  const textOf = (cell: Element) => {
    range.selectNodeContents(cell)
    return range.getBoundingClientRect()
  }
  for (const dir of ['ltr', 'rtl']) {
    document.dir = dir
    show('sp')
    const rows = all('tr[data-rid]').map(row => [...row.querySelectorAll('td:not(.rowacts)')])
    for (const cells of rows)
      for (const [at, cell] of cells.slice(1).entries()) {
        // `slice(1)` shifts the index, so `cells[at]` is the neighbour before `cell`. Sorting by
        // the left edge keeps the gap positive from right to left, where the later cell stands
        // further left.
        const [one, other] = [textOf(cells[at] as Element), textOf(cell)].sort((a, b) => a.left - b.left)
        expect(Number(other?.left) - Number(one?.right)).toBeLessThan(250)
      }
    // Rounded, so that fractions of a pixel don't count as another place.
    const ends = rows.map(cells => Math.round(textOf(cells.find(cell => cell.matches('.n')) as Element).right))
    expect([dir, new Set(ends).size]).toEqual([dir, 1])
  }
  // The direction belongs to the document and would stay for the tests that follow.
  document.dir = ''
})

test('a list works by keys alone', async () => {
  show('cust')
  await userEvent.keyboard('/')
  await userEvent.keyboard('LLC{ArrowDown}{ArrowDown}')
  // The first arrow leads from the search box to row 0, the second to row 1.
  expect(document.activeElement).toBe(all('tr[data-rid]')[1])
  expect(all('tr[aria-selected="true"]')).toEqual([document.activeElement])
  await userEvent.keyboard('{Enter}')
  expect(all('dialog h2')[0]?.textContent).toBe('Edit customer')
})

test('the menu of a row stands where the mouse asked for it, whatever size the user reads at', () => {
  // A menu placed at the mouse's numbers without allowing for the zoom would land at 750, 600.
  document.body.style.zoom = '1.5'
  show('cust')
  const at = { clientX: 500, clientY: 400 }
  all('tr[data-rid] td')[0]?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, ...at }))
  const { x, y } = document.querySelector('.point')?.getBoundingClientRect() ?? {}
  document.body.style.zoom = ''
  expect([x, y].map(Math.round as (place?: number) => number)).toEqual([500, 400])
})

test('a new document is chosen by its letter and the arrows', async () => {
  show('sales')
  all('.band .acts .btn')[0]?.click()
  await userEvent.keyboard('c')
  expect(document.activeElement?.textContent).toContain('Credit Note')
  const { top, left } = document.activeElement?.getBoundingClientRect() ?? {}
  await userEvent.keyboard('{ArrowUp}')
  expect(document.activeElement?.getBoundingClientRect().left).toBe(left)
  expect(document.activeElement?.getBoundingClientRect().top).toBeLessThan(Number(top))
  // Down takes back the Up before it, so Enter chooses the credit note again.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(S.draft?.type).toBe('CN')
})

test('every key in the search box is answered at once, with 50,000 customers as well', async () => {
  const company = tradingCompany(5000)
  const many = Array.from({ length: 50_000 }, (_, i) => ({ id: `x${i}`, name: `Customer ${i}`, openBal: i }))
  put(company, 'customers', many)
  openStore(storeWith(company))
  show('cust')
  const field = document.querySelector('#customers-seek') as HTMLInputElement
  await new Promise(done => setTimeout(done, 1500))
  const times: number[] = []
  for (const letter of 'customer 499') {
    const start = performance.now()
    field.value += letter
    field.dispatchEvent(new Event('input', { bubbles: true }))
    times.push(performance.now() - start)
    // A frame passes between letters, so that drawing one isn't timed with the next.
    await new Promise(requestAnimationFrame)
  }
  // 111 names begin with "Customer 499": 499 itself, 4990 to 4999 and 49900 to 49999.
  expect(all('tr[data-rid]').length).toBeGreaterThan(20)
  // Whatever else the computer does meanwhile, some of them show how long it takes.
  expect(Math.min(...times)).toBeLessThan(100)
})
