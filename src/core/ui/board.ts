import { isForward } from './forms/cells'
import { trigger } from './page'

// Cards of a board go to another column where that names its `data-place`: somebody drags them there, or presses Shift
// and an arrow. They name the action for it: `onMove(…, ROW, PLACE)`. Arrows alone lead to the cards around. In a table,
// whose body is the board, rows take the place of columns.

const cardOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.board .btn') : null

const placeOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.board > [data-place]') : null

const move = (card: HTMLElement, { dataset }: HTMLElement) => trigger('move', card, { place: dataset.place })

/** The column beside another one, or the next of those in which there are cards. */
function beside(column: Element | null, key: string, isFilled = false): HTMLElement | undefined {
  const way = isForward(key) ? 'nextElementSibling' : 'previousElementSibling'
  let next = column?.[way]
  while (isFilled && next && !next.querySelector('.btn')) next = next[way]
  return next instanceof HTMLElement ? next : undefined
}

function moveTo(card: HTMLElement, next: Element | null | undefined) {
  if (!(next instanceof HTMLElement) || next.dataset.place === undefined) return
  move(card, next)
  // Drawn in its new place, it keeps the keys.
  document.getElementById(card.id)?.focus()
}

function pressInRows(card: HTMLElement, row: Element, key: string, shiftKey: boolean): boolean {
  if (!/^Arrow(Up|Down)$/.test(key)) return false
  const isDown = key === 'ArrowDown'
  const cards = [...(row.parentElement?.querySelectorAll<HTMLElement>('.btn') ?? [])]
  if (shiftKey) moveTo(card, isDown ? row.nextElementSibling : row.previousElementSibling)
  else cards[cards.indexOf(card) + (isDown ? 1 : -1)]?.focus()
  return true
}

function press(card: HTMLElement, key: string, shiftKey: boolean): boolean {
  const row = card.closest('.board > tr')
  if (row) return pressInRows(card, row, key, shiftKey)
  const column = card.closest('section')
  const cards = [...(column?.querySelectorAll<HTMLElement>('.btn') ?? [])]
  if (/^Arrow(Up|Down)$/.test(key)) {
    cards[cards.indexOf(card) + (key === 'ArrowDown' ? 1 : -1)]?.focus()
    return true
  }
  if (!/^Arrow(Left|Right)$/.test(key)) return false
  const next = beside(column, key, !shiftKey)
  if (shiftKey) moveTo(card, next)
  else {
    const others = [...(next?.querySelectorAll<HTMLElement>('.btn') ?? [])]
    others[Math.min(cards.indexOf(card), others.length - 1)]?.focus()
  }
  return true
}

export function listenToCards() {
  let dragged: HTMLElement | null = null
  document.addEventListener('dragstart', ({ target }) => {
    dragged = cardOf(target)
  })
  document.addEventListener('dragend', () => {
    dragged = null
  })
  document.addEventListener('dragover', event => {
    if (dragged && placeOf(event.target)) event.preventDefault()
  })
  document.addEventListener('drop', event => {
    const place = placeOf(event.target)
    if (!dragged || !place) return
    event.preventDefault()
    move(dragged, place)
  })
  document.addEventListener('keydown', event => {
    const { key, target, shiftKey, ctrlKey, altKey, metaKey } = event
    const card = cardOf(target)
    if (card && !ctrlKey && !altKey && !metaKey && press(card, key, shiftKey)) event.preventDefault()
  })
}
