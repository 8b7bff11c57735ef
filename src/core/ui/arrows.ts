import { keyInChoice } from './choose'

/** Opens the tab beside the one that has the keys. */
function turn(from: HTMLElement, key: string): boolean {
  const isRight = key === 'ArrowRight'
  const isNext = isRight === (document.dir !== 'rtl')
  const next = from.matches('[role="tab"]') && from[isNext ? 'nextElementSibling' : 'previousElementSibling']
  if (!(next instanceof HTMLElement)) return false
  next.focus()
  next.click()
  return true
}

/** Moves to the next row or entry of a menu, and from a search box into its list. */
function move(from: HTMLElement, key: string): boolean {
  const down = key === 'ArrowDown'
  const next =
    down && from.matches('[type="search"]')
      ? from.closest('.card')?.querySelector('tr[data-rid]')
      : from.matches('tr[data-rid], .menu button') && from[down ? 'nextElementSibling' : 'previousElementSibling']
  if (!(next instanceof HTMLElement)) return false
  next.focus()
  if (next.matches('tr')) next.click()
  return true
}

/** Keys that belong to the part of the page where the user is. They come before those that work everywhere. */
export function listenToArrows() {
  document.addEventListener(
    'keydown',
    event => {
      const { key, target, ctrlKey, altKey, metaKey } = event
      if (ctrlKey || altKey || metaKey || !(target instanceof HTMLElement)) return
      const done = target.matches('[role="combobox"]')
        ? keyInChoice(target.id, key)
        : /^Arrow(Up|Down)$/.test(key)
          ? move(target, key)
          : /^Arrow(Left|Right)$/.test(key) && turn(target, key)
      if (done) event.preventDefault()
    },
    true,
  )
}
