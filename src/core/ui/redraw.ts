import { Idiomorph } from 'idiomorph'
import type { Html } from '../html'

/** Change fresh markup before it is shown, in module order: translation, for one. */
export const markupPasses: ((fresh: DocumentFragment) => void)[] = []

/** What an element shows: all of its markup, and that of each table row under the row's id. */
interface Shown {
  markup: string
  rows?: Map<string, string>
}
let shown = new WeakMap<HTMLElement, Shown>()

/** For another language: the next draw takes all markup through the passes again. */
export function forgetShown() {
  shown = new WeakMap()
}

/**
 * Shows `markup` in `root` and touches only what differs, so that focus, caret and scroll position stay.
 * What stands inside an element with `data-own` belongs to the code that filled it.
 */
export function redraw(root: HTMLElement, { text: markup }: Html) {
  const before = shown.get(root)
  // Most of the time one part of the page changes, and a long list behind it stays as it is.
  if (before?.markup !== markup) {
    const { short, rows } = shorten(markup, before?.rows)
    change(root, short)
    shown.set(root, { markup, rows })
  }
  restoreFields(root)
}

const ROW = /<tr id="([^"]*)".*?<\/tr>/gs

/** Reading markup takes the browser longer than all the rest. Of rows that are as before, only the id is left. */
function shorten(markup: string, before?: Map<string, string>) {
  const rows = new Map<string, string>()
  let isClear = true
  const short = markup.replace(ROW, (row, id) => {
    // An id that stands twice tells nothing, and a row that holds another table doesn't end here.
    if (rows.has(id) || row.includes('<tr', 1)) isClear = false
    rows.set(id, row)
    return before?.get(id) === row ? `<tr id="${id}" data-same></tr>` : row
  })
  return isClear ? { short, rows } : { short: markup }
}

function change(root: HTMLElement, markup: string) {
  const template = document.createElement('template')
  template.innerHTML = markup
  for (const pass of markupPasses) pass(template.content)
  Idiomorph.morph(root, [...template.content.childNodes], {
    morphStyle: 'innerHTML',
    callbacks: {
      beforeNodeMorphed: (old: Node, fresh: Node) => !(old instanceof HTMLElement) || mayChange(old, fresh as Element),
      // The browser opens and closes these itself.
      beforeAttributeUpdated: (name: string) => name !== 'open',
    },
  })
}

const mayChange = (old: HTMLElement, fresh: Element) =>
  !fresh.hasAttribute('data-same') &&
  !old.matches('[data-own], [type=file]') &&
  !isUnsent(old, fresh) &&
  !old.isEqualNode(fresh)

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
const FIELDS = 'input:not([type=file]), select, textarea'
const TEXTS = 'textarea, input:not([type=checkbox], [type=radio])'

function isUnsent(old: HTMLElement, fresh: Element) {
  if (old !== document.activeElement || !old.matches(TEXTS)) return false
  const [typed, drawn] = [old as HTMLInputElement, fresh as HTMLInputElement]
  return typed.defaultValue === drawn.defaultValue && typed.value !== drawn.value
}

/** A field says what the data says: what was refused goes back. */
function restoreFields(root: HTMLElement) {
  const owner = root.closest('[data-own]')
  // Text that the data may not have yet stays, as long as the user is in its field.
  const typedInto = document.activeElement?.matches(TEXTS) && document.activeElement
  for (const field of root.querySelectorAll<Field>(FIELDS))
    if (field !== typedInto && field.closest('[data-own]') === owner) restore(field)
}

function restore(field: Field) {
  if (field instanceof HTMLSelectElement) {
    const chosen = field.querySelector<HTMLOptionElement>('option[selected]') ?? field.options[0]
    if (chosen) chosen.selected = true
  } else if (field.value !== field.defaultValue && field.matches(TEXTS)) field.value = field.defaultValue
  else if (field instanceof HTMLInputElement) field.checked = field.defaultChecked
}
