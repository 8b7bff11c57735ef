import type { Doc } from '../../core/trade/documents'
import { attempt } from '../../core/ui/attempt'
import { type Html, html } from '../../core/values/html'
import { isNew } from './fields.view'

const HEADS = ['This document', 'Charges', 'Print copies', 'Templates & automation'] as const

/** An entry of "More options", under its head. */
export type EditorItem = { head: (typeof HEADS)[number]; when?: (doc: Doc) => boolean } & (
  | {
      label: string
      /** What it does: `onClick(…)`. */
      on: (doc: Doc) => Html
      /** Whether it works on the stored document, by its id. `getD` refuses while there is none. */
      stored?: true
    }
  | { draw: (doc: Doc) => Html }
)
export const editorItems: EditorItem[] = []

function drawItem(item: EditorItem, doc: Doc): Html {
  if ('draw' in item) return item.draw(doc)
  const isEarly = item.stored && isNew(doc)
  return html`
    <button ${isEarly && html`aria-disabled="true" title="Save the document first"`} ${item.on(doc)}>${item.label}</button>`
}

/** "More options". Its button stands in the band. */
export function drawOptions(doc: Doc): Html {
  const groups = HEADS.map(head => ({
    head,
    items: editorItems.filter(item => item.head === head && item.when?.(doc) !== false),
  }))
  return html`
    <div class="menu" id="more" popover>
      ${groups.map(
        ({ head, items }) =>
          items.length > 0 &&
          html`<h2 class="group">${head}</h2>${items.map(item => attempt(() => drawItem(item, doc)))}`,
      )}
    </div>`
}
