import { Idiomorph } from 'idiomorph'
import type { Html } from '../html'

/** Change fresh markup before it is shown, in module order: translation, for one. */
export const markupPasses: ((fresh: DocumentFragment) => void)[] = []

const shown = new WeakMap<HTMLElement, string>()

/**
 * Shows `markup` in `root` and touches only what differs, so that focus, caret and scroll position stay.
 * What stands inside an element with `data-own` belongs to the code that filled it.
 */
export function redraw(root: HTMLElement, markup: Html) {
  // Most of the time one part of the page changes, and a long list behind it stays as it is.
  if (shown.get(root) !== markup.text) change(root, markup.text)
  shown.set(root, markup.text)
  const owner = root.closest('[data-own]')
  for (const field of root.querySelectorAll<Field>(FIELDS))
    if (field.closest('[data-own]') === owner && !isTyping(field)) restore(field)
}

function change(root: HTMLElement, markup: string) {
  const template = document.createElement('template')
  template.innerHTML = markup
  for (const pass of markupPasses) pass(template.content)
  Idiomorph.morph(root, [...template.content.childNodes], {
    morphStyle: 'innerHTML',
    callbacks: {
      beforeNodeMorphed: (old: Node, fresh: Node) =>
        !(old instanceof HTMLElement) ||
        (!old.matches('[data-own], [type=file]') && !isUnsent(old, fresh) && !old.isEqualNode(fresh)),
      // The browser opens and closes these itself.
      beforeAttributeUpdated: (name: string) => name !== 'open',
    },
  })
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
const FIELDS = 'input:not([type=file]), select, textarea'

/** Text that the data may not have yet stays, as long as the user is in its field. */
const isTyping = (field: Field) => field === document.activeElement && field.matches(TEXTS)
const TEXTS = 'textarea, input:not([type=checkbox], [type=radio])'

function isUnsent(old: HTMLElement, fresh: Node) {
  if (old !== document.activeElement || !old.matches(TEXTS)) return false
  const [typed, drawn] = [old as HTMLInputElement, fresh as HTMLInputElement]
  return typed.defaultValue === drawn.defaultValue && typed.value !== drawn.value
}

/** A field says what the data says: what was refused goes back. */
function restore(field: Field) {
  if (field instanceof HTMLSelectElement) {
    const chosen = field.querySelector<HTMLOptionElement>('option[selected]') ?? field.options[0]
    if (chosen) chosen.selected = true
  } else if (field.value !== field.defaultValue && field.matches(TEXTS)) field.value = field.defaultValue
  else if (field instanceof HTMLInputElement) field.checked = field.defaultChecked
}
