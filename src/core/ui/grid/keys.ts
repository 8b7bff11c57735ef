import { keysOf } from '../../keys'
import { toast } from '../dialogs'
import { isForward } from '../forms/cells'
import { forSheets } from '../output/copytext'
import { perform } from '../page'
import { type Grid, grids } from './grid'

const gridOf = (target: EventTarget | null) =>
  target instanceof Element ? grids.get(target.closest<HTMLElement>('[data-grid]')?.dataset.grid ?? '') : undefined

const isOpenCell = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.id.endsWith('-open')

/** Where a key leads from a cell: so many rows down, and columns on. */
function stepOf({ key, shiftKey }: KeyboardEvent, isOpen: boolean): readonly [down: number, on: number] | undefined {
  const back = shiftKey ? -1 : 1
  if (key === 'Enter') return [back, 0]
  if (key === 'Tab') return [0, back]
  if (key === 'ArrowDown') return [1, 0]
  if (key === 'ArrowUp') return [-1, 0]
  // In an open cell they move the caret.
  if (/^Arrow(Left|Right)$/.test(key) && !isOpen) return [0, isForward(key) ? 1 : -1]
}

/** Keys in an open cell. */
function pressOpen(grid: Grid, { value }: HTMLInputElement, event: KeyboardEvent): boolean {
  const keys = keysOf(event)
  const isFill = keys === 'Ctrl+Enter' && grid.isBlock
  const step = event.ctrlKey || event.altKey ? undefined : stepOf(event, value !== '')
  if (keys !== 'Escape' && !isFill && !step) return false
  if (step) grid.close(value, ...step)
  else grid.close()
  grid.focus()
  if (isFill) perform(() => grid.fill(value))
  return true
}

const FAR = 1e6

/** What a key writes, or does with the clipboard, is left to the browser, and means nothing else. */
const isText = (event: KeyboardEvent) => /^([^/]|Ctrl\+[CVX])$/.test(keysOf(event))

/** Keys in a grid with no open cell. */
function press(grid: Grid, target: HTMLElement, event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, metaKey, altKey } = event
  const keys = (shiftKey && key.length === 1 && (ctrlKey || metaKey) ? 'Shift+' : '') + keysOf(event)
  const own = grid.keys[keys]
  if (own) {
    perform(own)
    return true
  }
  if (keys === 'Delete' || keys === 'Backspace') {
    perform(() => grid.fill(''))
    return true
  }
  if (keys === 'F2') {
    grid.open()
    return true
  }
  if (keys === 'Ctrl+A' && grid.isBlock) {
    grid.go({ row: 0, column: 0 })
    grid.go({ row: FAR, column: FAR }, true)
    return true
  }
  if (keys === 'Escape') {
    // Tab leads on from here, out of the grid.
    target.blur()
    return true
  }
  const far = ctrlKey || metaKey
  if (altKey) return false
  const step = far && !key.startsWith('Arrow') ? undefined : stepOf(event, false)
  const jump =
    {
      Home: [far ? -FAR : 0, -FAR] as const,
      End: [far ? FAR : 0, FAR] as const,
      PageUp: [-grid.page(), 0] as const,
      PageDown: [grid.page(), 0] as const,
    }[key] ?? (step && far ? ([step[0] * FAR, step[1] * FAR] as const) : step)
  if (jump) {
    // It may be on a link or a box in a cell.
    grid.focus()
    const hasMoved = grid.move(...jump, shiftKey && !/^(Enter|Tab)$/.test(key))
    // From the edge, Tab leads out of the grid.
    return hasMoved || key !== 'Tab'
  }
  if (!isText(event) || far) return false
  const pressed = key === ' ' && target.querySelector<HTMLElement>('td.at :is(a, button, input)')
  if (pressed) {
    pressed.click()
    return true
  }
  // The letter itself goes into the field that has just been opened.
  grid.open('')
  return false
}

let dragged: Grid | undefined

/** Keys and pointer in all grids. They come before those that work everywhere. */
export function listenToGrids() {
  document.addEventListener(
    'keydown',
    event => {
      const { target, isComposing } = event
      const grid = gridOf(target)
      if (!grid || isComposing || !(target instanceof HTMLElement)) return
      const isDone = isOpenCell(target) ? pressOpen(grid, target, event) : press(grid, target, event)
      if (isDone) event.preventDefault()
      if (isDone || isText(event)) event.stopPropagation()
    },
    true,
  )
  document.addEventListener('mousedown', event => {
    const { target, shiftKey, button } = event
    const grid = gridOf(target)
    const spot = grid?.cellAt(target as Element)
    if (!grid || !spot || button || isOpenCell(target)) return
    const isPressed = (target as Element).closest('a, button, input, label')
    if (isPressed) return spot.row < 0 ? undefined : grid.go(spot)
    event.preventDefault()
    if (!grid.line(spot) && spot.row >= 0) {
      grid.go(spot, shiftKey)
      dragged = grid
    }
    grid.focus()
  })
  document.addEventListener('mouseover', ({ target }) => {
    const spot = gridOf(target) === dragged && dragged?.cellAt(target as Element)
    if (spot) dragged?.go(spot, true)
  })
  document.addEventListener('mouseup', () => {
    dragged = undefined
  })
  document.addEventListener('dblclick', ({ target }) => {
    if (target instanceof Element && target.closest('td.at') && !isOpenCell(target)) gridOf(target)?.open()
  })
  // Whoever leaves an open cell for something else has typed all the same. It may be left because it is drawn away.
  document.addEventListener('focusout', ({ target }) => {
    const grid = isOpenCell(target) && gridOf(target)
    if (grid) queueMicrotask(() => grid.close(target.value))
  })
  document.addEventListener('scroll', ({ target }) => gridOf(target)?.scrolled(), true)
  for (const kind of ['copy', 'cut'] as const)
    document.addEventListener(kind, event => {
      const grid = gridOf(event.target)
      if (!grid || event.target instanceof HTMLInputElement) return
      event.preventDefault()
      event.clipboardData?.setData('text/plain', forSheets(grid.copied()))
      if (kind === 'copy') toast('Copied', 'ok')
      else perform(() => grid.fill(''))
    })
  document.addEventListener('paste', event => {
    const grid = gridOf(event.target)
    if (!grid || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    const text = event.clipboardData?.getData('text/plain') ?? ''
    perform(() => grid.paste(text))
  })
}
