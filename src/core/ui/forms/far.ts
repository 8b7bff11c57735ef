import { drawnSteps, render, renderSoon } from '../page'

// Hundreds of lines have thousands of fields, and every key would wait until all of them are drawn. So those that are far
// from the window stand there as empty rows.

/** These are always drawn: most tables have no more. */
const FIRST = 20

/** How far from the window rows are drawn, in heights of the window, and how near they come before others are. */
const DRAWN = 0.5
const SOON = 0.25

let isPrinting = false

function isNear(row: Element, windows: number): boolean {
  const { top, bottom } = row.getBoundingClientRect()
  return isPrinting || (bottom > -windows * innerHeight && top < (1 + windows) * innerHeight)
}

/** The row of each table that had the keys last. They come back to it, from a dialog for one. */
const held = new Map<string | undefined, Element>()

/** Tells which lines of a table are far from the window. */
export function farLines(table: string, count: number): (at: number) => boolean {
  const rows = [...document.querySelectorAll(`[data-next="${table}"] > tbody > tr`)]
  const from = rows.indexOf(held.get(table) as Element)
  return at => {
    const row = rows[at]
    // The Tab key leads to those around the keys, and into the table from both sides.
    const isWithin = at < FIRST || at === count - 1 || (from >= 0 && Math.abs(at - from) <= 1)
    return !isWithin && !(row && isNear(row, DRAWN))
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
  if ([...document.getElementsByClassName('far')].some(row => isNear(row, SOON))) renderSoon()
}

export function listenToLines() {
  drawnSteps.push(follow)
  document.addEventListener('scroll', follow, true)
  document.addEventListener('focusin', ({ target }) => {
    const row = (target as Element).closest('.lines > tbody > tr')
    if (row) held.set(row.closest('table')?.dataset.next, row)
    follow()
  })
  for (const event of ['beforeprint', 'afterprint'])
    addEventListener(event, () => {
      isPrinting = event === 'beforeprint'
      render()
    })
}
