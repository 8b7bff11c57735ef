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

/** Goes along a menu bar. While one of its menus is open, the next one opens. */
function walk(from: HTMLElement, key: string): boolean {
  const heads = [...(from.closest('.menubar')?.querySelectorAll<HTMLElement>(':scope > button') ?? [])]
  const open = from.closest('.menu')
  const at = heads.indexOf((open?.previousElementSibling as HTMLElement | undefined) ?? from)
  const next = at >= 0 && heads[(at + (isForward(key) ? 1 : -1) + heads.length) % heads.length]
  if (!next) return false
  next.focus()
  if (open) next.click()
  return true
}

/** Moves to the next row or entry of a menu, and from a search box into its list. */
function move(from: HTMLElement, key: string): boolean {
  const down = key === 'ArrowDown'
  if (down && from.matches('.menubar > button')) {
    from.click()
    return true
  }
  const way = down ? 'nextElementSibling' : 'previousElementSibling'
  let next =
    down && from.matches('[type="search"]')
      ? from.closest('.card, dialog')?.querySelector('tr[data-rid][tabindex], .grid table, td .n, .ware')
      : from.matches('tr[data-rid], .menu button')
        ? from[way]
        : null
  while (next?.matches('hr, :disabled, [hidden]')) next = next[way]
  if (!(next instanceof HTMLElement)) return false
  next.focus()
  if (next.matches('tr')) next.click()
  return true
}

/**
 * Among the tiles of a dialog or of the counter, arrows lead to those around. In dialogs and menus, a letter leads to what
 * begins with it.
 */
function stroll(from: HTMLElement, key: string): boolean {
  const isLetter = key.length === 1
  const menu = isLetter && from.closest('.menu')
  const goods = isLetter ? undefined : from.closest('.goods')
  const buttons = menu
    ? menu.querySelectorAll('button')
    : (goods ?? from.closest('dialog'))?.querySelectorAll('.types .btn, .ware')
  const tiles = [...((buttons ?? []) as Iterable<HTMLElement>)].filter(({ hidden }) => !hidden)
  const at = tiles.indexOf(from)
  if (at < 0 && !from.matches('dialog')) return false
  const across = tiles.filter(({ offsetTop }) => offsetTop === tiles[0]?.offsetTop).length
  const isSame = ({ textContent }: HTMLElement) => textContent.trim().toLowerCase().startsWith(key.toLowerCase())
  const steps = { ArrowDown: across, ArrowUp: -across }[key] ?? (isForward(key) ? 1 : -1)
  const next = isLetter
    ? [...tiles.slice(at + 1), ...tiles].find(isSame)
    : key.startsWith('Arrow') && tiles[at < 0 ? 0 : at + steps]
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
  document.addEventListener('focusin', ({ target }) => target instanceof Element && closeOthers(target))
  // Without the keys in its field, a list of matches would close under the pointer before anything is chosen.
  document.addEventListener('mousedown', event => {
    if (event.target instanceof Element && event.target.closest('[role="option"]')) event.preventDefault()
  })
  document.addEventListener(
    'keydown',
    event => {
      const { key, target, ctrlKey, altKey, metaKey, isComposing, repeat } = event
      if (ctrlKey || altKey || metaKey || isComposing || !(target instanceof HTMLElement)) return
      // Held down, it would go on adding lines.
      if (repeat && key === 'Enter') return
      if (press(target, key)) event.preventDefault()
    },
    true,
  )
}
