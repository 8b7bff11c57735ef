import { firstWhere } from '../values/values'
import { drawnSteps, render, renderSoon } from './page'

// Hundreds of rows have thousands of fields or buttons, and whoever comes to them would wait until the browser has laid out
// all of them. So those that are far from the window stand there as empty rows.

/** Lists of records, and tables that are typed into. */
const TABLES = ':is(.list, .lines)'

/** How far from the window rows are drawn, in heights of the window, and how near they come before others are. */
const DRAWN = 0.5
const SOON = 0.1

let isPrinting = false

const rowsOf = (table: Element) => [...table.querySelectorAll(':scope > tbody > tr')]

/** Which rows of a table are near the window. They stand below each other, so few have to be measured. */
function nearRows(rows: readonly Element[], windows: number): [first: number, end: number] {
  if (isPrinting) return [0, rows.length]
  return [
    firstWhere(rows, row => row.getBoundingClientRect().bottom > -windows * innerHeight),
    firstWhere(rows, row => row.getBoundingClientRect().top > (1 + windows) * innerHeight),
  ]
}

/** The row of each table that had the keys last. They come back to it, from a dialog for one. */
const held = new WeakMap<Element, Element>()

/**
 * Tells which rows of a table are far from the window. The `first` ones fill it and are always drawn: most tables have no
 * more. One that comes to the page only now may have the row `start` in the middle of the window.
 */
export function farRows(
  table: Element | null | undefined,
  count: number,
  first: number,
  start = 0,
): (at: number) => boolean {
  const rows = table ? rowsOf(table) : []
  const around = (0.5 + SOON) * first
  const [from, end] = table ? nearRows(rows, DRAWN) : [start - around, start + around]
  const keys = table ? rows.indexOf(held.get(table) as Element) : -1
  return at => {
    // The Tab key leads to those around the keys, and into the table from both sides.
    const isWithin = at < first || at === count - 1 || (keys >= 0 && Math.abs(at - keys) <= 1)
    return !isWithin && (at < from || at >= end)
  }
}

/** The row with an id. One that is far from the window comes there, and is drawn. */
export function rowWith(id: string): HTMLElement | null {
  const row = document.getElementById(id)
  if (!row?.matches('.far')) return row
  row.scrollIntoView({ block: 'center' })
  render()
  return document.getElementById(id)
}

/** The field with an id, wherever its row is. */
export function fieldWith(id: string): HTMLElement | null {
  rowWith(id.slice(0, id.lastIndexOf('-')))
  return document.getElementById(id)
}

/** Draws what comes near the window. */
function follow() {
  for (const table of document.querySelectorAll(`${TABLES}:has(.far)`)) {
    const rows = rowsOf(table)
    if (rows.slice(...nearRows(rows, SOON)).some(row => row.matches('.far'))) renderSoon()
  }
}

export function listenToRows() {
  drawnSteps.push(follow)
  document.addEventListener('scroll', follow, true)
  document.addEventListener('focusin', ({ target }) => {
    const row = (target as Element).closest(`${TABLES} > tbody > tr`)
    const table = row?.closest('table')
    if (row && table) held.set(table, row)
    follow()
  })
  for (const event of ['beforeprint', 'afterprint'])
    addEventListener(event, () => {
      isPrinting = event === 'beforeprint'
      render()
    })
}
