import { isForward, keyInCell } from './forms/cells'
import { closeOthers, keyInChoice } from './forms/choose'
import { S } from './state'

/** Opens the tab beside the one that has the keys. */
function turn(from: HTMLElement, key: string): boolean {
  const next = from.matches('[role="tab"]') && from[isForward(key) ? 'nextElementSibling' : 'previousElementSibling']
  if (!(next instanceof HTMLElement)) return false
  next.focus()
  next.click()
  return true
}

/** The buttons of a bar: a menu bar, the tools above a screen, the heads of a list; and the work on a board. */
const inBar = (from: HTMLElement) => [
  ...(from
    .closest('.menubar, .toolrow, .list thead, .timeline')
    ?.querySelectorAll<HTMLElement>(':is(.menubar, .toolrow, th) > button:not([hidden]), .timeline button') ?? []),
]

/** Goes along a bar. While a menu of a menu bar is open, the next one opens. */
function walk(from: HTMLElement, key: string): boolean {
  const heads = inBar(from)
  const open = from.closest('.menubar .menu')
  const at = heads.indexOf((open?.previousElementSibling as HTMLElement | undefined) ?? from)
  const next = at >= 0 && heads[(at + (isForward(key) ? 1 : -1) + heads.length) % heads.length]
  if (!next) return false
  next.focus()
  if (open) next.click()
  return true
}

/** Tiles and entries that stand together. */
const TILES = '.types .btn, .ware, :is(.toolsbox, .reports, .tree) button'

const tilesIn = (place: Element | null) =>
  [...(place?.querySelectorAll<HTMLElement>(TILES) ?? [])].filter(({ hidden }) => !hidden)

/** The tiles among which arrows lead on, without those of a dialog. */
const tilesAround = (from: HTMLElement) => tilesIn(from.closest('.goods, .toolsbox, .reports, .tree'))

/** A bar is one stop for the Tab key, and so are tiles: the browser goes on from their edge. */
function toEdge(from: HTMLElement, back: boolean) {
  const all = [...inBar(from), ...tilesAround(from)]
  if (all.includes(from)) all.at(back ? 0 : -1)?.focus({ preventScroll: true })
}

/** What stands in a list or a menu below something, or above it. The heads of a list stand above its first row. */
function nextTo(from: HTMLElement, down: boolean): Element | null | undefined {
  const list = from.closest('.list')
  if (down && from.matches('th > button')) return list?.querySelector('tr[tabindex="0"]')
  if (down && from.matches('[type="search"]'))
    return from
      .closest('.card, dialog, .toolsbox, .body')
      ?.querySelector('tr[data-rid][tabindex], .grid table, td .n, .ware, .tile, .reports button, .tree button')
  if (from.matches('.timeline button')) return inBar(from)[inBar(from).indexOf(from) + (down ? 1 : -1)]
  if (!from.matches('tr[data-rid], .menu button')) return null
  const way = down ? 'nextElementSibling' : 'previousElementSibling'
  let next = from[way]
  while (next && !next.matches(':is(button, tr):not(:disabled, [hidden])')) next = next[way]
  return next ?? (down ? null : list?.querySelector('th > button'))
}

/** Moves to the next row or entry of a menu, from a search box into its list, and from a button into its menu. */
function move(from: HTMLElement, key: string): boolean {
  const down = key === 'ArrowDown'
  if (down && from.matches('[popovertarget], [aria-haspopup]')) {
    from.click()
    return true
  }
  const next = nextTo(from, down)
  if (!(next instanceof HTMLElement)) return false
  next.focus()
  if (next.matches('tr')) next.click()
  return true
}

/** The tile above or below another one that is nearest to it. One further aside stands in another column. */
function nearest(tiles: readonly HTMLElement[], from: HTMLElement, down: boolean) {
  const placeOf = (tile: HTMLElement) => {
    const { left, top, bottom } = tile.getBoundingClientRect()
    return [left, (top + bottom) / 2] as const
  }
  const [side, high] = placeOf(from)
  const beyond = tiles.flatMap(tile => {
    const [left, middle] = placeOf(tile)
    const away = down ? middle - high : high - middle
    return away > 4 ? { tile, far: 3 * away + Math.abs(left - side) } : []
  })
  return beyond.sort((one, other) => one.far - other.far)[0]?.tile
}

/** Among tiles, arrows lead to those around. In dialogs and menus, a letter leads to what begins with it. */
function stroll(from: HTMLElement, key: string): boolean {
  const isLetter = key.length === 1
  if (!isLetter && !key.startsWith('Arrow')) return false
  const menu = isLetter && from.closest('.menu')
  const around = isLetter ? [] : tilesAround(from)
  const tiles = menu
    ? [...menu.querySelectorAll<HTMLElement>('button:not([hidden])')]
    : around.length
      ? around
      : tilesIn(from.closest('dialog'))
  const at = tiles.indexOf(from)
  if (at < 0 && !from.matches('dialog')) return false
  const isSame = ({ textContent }: HTMLElement) => textContent.trim().toLowerCase().startsWith(key.toLowerCase())
  function beside() {
    if (at >= 0 && /^Arrow(Up|Down)$/.test(key)) return nearest(tiles, from, key === 'ArrowDown')
    return tiles[at < 0 ? 0 : at + (isForward(key) ? 1 : -1)]
  }
  const next = isLetter ? [...tiles.slice(at + 1), ...tiles].find(isSame) : beside()
  if (!next) return false
  next.focus()
  return true
}

/** Answers whether the key did something. */
function press(target: HTMLElement, key: string): boolean {
  // On a line, the arrows go to other lines until the list of matches is open.
  const isChoice = target.matches('[role="combobox"]') && (!target.closest('.lines') || S.choosing?.id === target.id)
  if (isChoice && keyInChoice(target.id, key)) {
    // What was chosen leads on. In a dialog, Enter would press its button, unless the field says where it leads.
    return key !== 'Enter' || keyInCell(target, key) || target.matches('dialog :not([data-onenter])')
  }
  if (keyInCell(target, key) || stroll(target, key)) return true
  if (/^Arrow(Up|Down)$/.test(key)) return move(target, key)
  return /^Arrow(Left|Right)$/.test(key) && (turn(target, key) || walk(target, key))
}

/** Keys that belong to the part of the page where the user is. They come before those that work everywhere. */
export function listenToArrows() {
  // A menu that opens gets the keys at once: the next one may be meant for it.
  document.addEventListener(
    'beforetoggle',
    ({ target, newState }) => {
      if (newState === 'open' && target instanceof Element && target.matches('.menu'))
        target.querySelector(':is(button, input):not(:disabled, [hidden])')?.toggleAttribute('autofocus', true)
    },
    true,
  )
  document.addEventListener('focusin', ({ target }) => target instanceof Element && closeOthers(target))
  // Without the keys in its field, a list of matches would close under the pointer before anything is chosen.
  document.addEventListener('mousedown', event => {
    if (event.target instanceof Element && event.target.closest('[role="option"]')) event.preventDefault()
  })
  document.addEventListener(
    'keydown',
    event => {
      const { key, target, ctrlKey, altKey, metaKey, shiftKey, isComposing, repeat } = event
      if (ctrlKey || altKey || metaKey || isComposing || !(target instanceof HTMLElement)) return
      if (key === 'Tab') toEdge(target, shiftKey)
      // Held down, it would go on adding lines.
      if (repeat && key === 'Enter') return
      if (press(target, key)) event.preventDefault()
    },
    true,
  )
}
