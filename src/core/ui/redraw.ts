import { Idiomorph } from 'idiomorph'
import type { Html } from '../html'

/** Change fresh markup before it is shown, in module order: translation, for one. */
export const markupPasses: ((fresh: DocumentFragment) => void)[] = []

/**
 * Shows `markup` in `root` and touches only what differs, so that focus, caret and scroll position stay.
 * What stands inside an element with `data-own` belongs to the code that filled it.
 */
export function redraw(root: HTMLElement, markup: Html) {
  const template = document.createElement('template')
  template.innerHTML = markup.text
  for (const pass of markupPasses) pass(template.content)
  Idiomorph.morph(root, [...template.content.childNodes], {
    morphStyle: 'innerHTML',
    callbacks: {
      beforeNodeMorphed: (old: Node, fresh: Node) =>
        !(old instanceof HTMLElement) ||
        (!old.matches('[data-own], [type=file]') &&
          !isUnsent(old, fresh as HTMLElement) &&
          (holdsFields(old) || !old.isEqualNode(fresh))),
      // The browser opens and closes these itself.
      beforeAttributeUpdated: (name: string) => name !== 'open',
    },
  })
  // A refused choice goes back to what the data says.
  for (const select of root.querySelectorAll('select')) {
    const chosen = select.querySelector<HTMLOptionElement>('option[selected]') ?? select.options[0]
    if (chosen) chosen.selected = true
  }
}

const FIELDS = 'input, textarea'
const holdsFields = (element: Element) => element.matches(FIELDS) || element.querySelector(FIELDS) !== null

/** Whether the user is typing something that the data doesn't have yet. */
function isUnsent(old: HTMLElement, fresh: HTMLElement) {
  if (old !== document.activeElement || !old.matches(FIELDS)) return false
  const [typed, drawn] = [old as HTMLInputElement, fresh as HTMLInputElement]
  return typed.defaultValue === drawn.defaultValue && typed.value !== drawn.value
}
