import { S } from './state'

/** Goes to a field, so that what is typed there takes the place of what it holds. What it is folded into opens. */
export function enter(field?: Element | null) {
  // A list that was open there before would take the next keys.
  S.choosing = undefined
  if (!(field instanceof HTMLElement)) return
  field.closest('details')?.toggleAttribute('open', true)
  field.focus()
  if (field instanceof HTMLInputElement) field.select()
}

/** The way down to an element from the top of the page: each step's place among its neighbours. */
function wayTo(element: Element): { parent: Element; at: number }[] {
  const { parentElement: parent } = element
  return parent ? [...wayTo(parent), { parent, at: [...parent.children].indexOf(element) }] : []
}

const KEYS = ':is(a[href], button, input, select, textarea, [tabindex]):not(:disabled)'

/**
 * Changes the page. Where that takes away what had the keys, they go to what stands in its place now, or to the heading of
 * the screen where all of it is another: a report in place of the menu that it was chosen from.
 */
export function keepFocus(change: () => void) {
  const held = document.activeElement as HTMLElement | null
  const way = held ? wayTo(held) : []
  change()
  const isLost = () => document.activeElement === document.body
  if (!held || held === document.body || !isLost()) return
  if (held.isConnected) return held.focus({ preventScroll: true })
  const left = way.slice(way.findLastIndex(({ parent }) => parent.isConnected))
  let next = left[0]?.parent
  if (next?.matches('main, main > .body')) next.closest('main')?.querySelector('h1')?.focus({ preventScroll: true })
  for (const { at } of left) next = next?.children[Math.min(at, next.children.length - 1)] ?? next
  for (; next && isLost(); next = next.parentElement ?? undefined) {
    const near = next.matches(KEYS) ? next : next.querySelector(KEYS)
    if (near instanceof HTMLElement) near.focus({ preventScroll: true })
  }
}
