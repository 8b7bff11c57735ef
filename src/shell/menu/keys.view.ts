import { Refusal } from '../../core/access/access'
import { keysOf } from '../../core/keys'
import { listenToArrows } from '../../core/ui/arrows'
import { listenToCards } from '../../core/ui/board'
import { openDialogs } from '../../core/ui/dialogs'
import { listenToRows } from '../../core/ui/far'
import { enter, keepFocus } from '../../core/ui/focus'
import { listenToGrids } from '../../core/ui/grid/keys'
import { front, gateCard, leaveFront, perform, trigger } from '../../core/ui/page'

/** A key that works wherever the user is. A field with `onEnter` has an Enter of its own. */
export interface Shortcut {
  /** As `keysOf` names them. */
  keys: string
  /** What it does, where Settings tells it. */
  says?: string
  /** Whether it does something here. Where none is given, it works while no dialog is open. */
  when?: (target: Element) => boolean
  run: (target: Element) => unknown
}

const noDialog = () => !openDialogs().length

/** What a dialog is for. Buttons that only leave or delete are pressed on purpose. */
const yesIn = (place?: Element | null) => [...(place?.querySelectorAll<HTMLElement>('.btn.pri') ?? [])].at(-1)
const yesButton = (target: Element) => yesIn(target.closest('dialog')?.querySelector('footer'))

/** On a button that chooses a file, Enter does that. */
const isField = (target: Element) => target.matches('dialog input:not([type="file"])') && !target.closest('.lines')

const searchBox = () => front()?.querySelector<HTMLElement>('[type="search"]')

/** The button that tells these keys. Whoever may not press it doesn't see it. */
const buttonBy = (keys: string) =>
  front()?.querySelector<HTMLElement>(`[data-keys="${CSS.escape(keys)}"]:not([hidden])`)

function print() {
  const button = buttonBy('Ctrl+P')
  if (!button) throw new Refusal('There is nothing to print here')
  button.click()
}

/** The first that fits is run. */
export const SHORTCUTS: Shortcut[] = [
  // An open menu closes by itself, and nothing else with it.
  {
    keys: 'Escape',
    says: 'close window',
    when: () => !noDialog() && !document.querySelector('.menu:popover-open'),
    run: leaveFront,
  },
  {
    keys: 'Enter',
    when: target => isField(target) && Boolean(yesButton(target)),
    run: field => yesButton(field)?.click(),
  },
  // From anywhere in it: Enter on a line leads to the next one.
  { keys: 'Ctrl+S', says: 'save', when: () => !noDialog(), run: target => yesButton(target)?.click() },
  {
    keys: 'Alt+ArrowDown',
    when: target => target.matches('.day'),
    run: day => (day.nextElementSibling as HTMLInputElement).showPicker(),
  },
  // The browser would print the window, or search in the part of a list that is drawn.
  { keys: 'Ctrl+P', says: 'print', when: () => true, run: print },
  { keys: 'Ctrl+F', when: () => Boolean(searchBox()), run: () => enter(searchBox()) },
  { keys: '/', says: 'search', when: () => noDialog() && Boolean(searchBox()), run: () => searchBox()?.focus() },
]

/** Answers whether the key did something. */
function press(keys: string, target: Element): boolean {
  if (keys === 'Enter' && trigger('enter', target)) return true
  const isCard = gateCard() && !openDialogs().at(-1)?.signedOut
  if (isCard && keys === 'Enter' && target.matches('input')) yesIn(target.closest('.card'))?.click()
  const typed = keys.length === 1 && target.closest('input, textarea, select, [contenteditable]')
  if (typed || isCard) return false
  const button: Shortcut = { keys, when: () => buttonBy(keys) !== null, run: () => buttonBy(keys)?.click() }
  const found = [...SHORTCUTS, button].find(({ keys: wanted, when = noDialog }) => wanted === keys && when(target))
  if (!found) return false
  // As a click on a button does: what follows when the field is left comes before it.
  if (target instanceof HTMLElement) keepFocus(() => target.blur())
  perform(() => found.run(target.isConnected ? target : (document.activeElement ?? target)))
  return true
}

export function install() {
  listenToGrids()
  listenToArrows()
  listenToCards()
  listenToRows()
  document.addEventListener('keydown', event => {
    const { target, defaultPrevented, isComposing, repeat } = event
    // A key that is held down would go on with what comes next: in the dialog that it opened, or on the next row.
    if (repeat && event.key === 'Enter' && target instanceof HTMLButtonElement) event.preventDefault()
    if (defaultPrevented || isComposing || repeat || !(target instanceof Element)) return
    if (press(keysOf(event), target)) event.preventDefault()
  })
}
