/*
 * Draws the row of large document buttons and holds the actions behind them. The buttons don't
 * carry a document: each action asks `selectedDoc` when it is clicked, so the same row serves the
 * list and the editor. `drawDocTools` puts the menu for new documents first and then those entries
 * of `docTools` that the user may click and that suit the view.
 */
import { Refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import { BUY_TYPES, SALES_TYPES, T, typeName } from '../../core/trade/doctypes'
import { action, byKeys, mayClick, onClick } from '../../core/ui/actions'
import { type IconName, icon } from '../../core/ui/icons'
import { pickedIn } from '../../core/ui/list/state'
import { CO, S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { go } from '../../shell/menu/menu.view'
import { editDoc, newDoc } from '../editor/draft.view'
import { writableTypes } from '../editor/types.view'
import { docPrint } from '../output/print.view'
import { offeredTypes } from '../settings/typenames'
import { delDoc } from './bin.view'

/** A large button above the Documents list and the editor. */
export interface DocTool {
  key: string
  label: string
  title: string
  icon: IconName
  /** What it does: `onClick(…)`. What it needs must not follow from the selected document, or the others would move. */
  on: Html
  /** The keys that press it. */
  keys?: string
  /**
   * Asked at each drawing; a tool without it is shown in every view where it may be clicked.
   */
  when?: () => boolean
  /** Stands apart from those before it. */
  apart?: true
}

/** The document that tools work on: what is in the editor, or else the selected row. */
export function selectedDoc(): string {
  // In the editor the draft's id is taken without looking it up, since a new draft isn't among the
  // stored documents yet. In the list the picked id must still belong to a stored document; a row
  // that was picked and then deleted is refused like none at all.
  const id = S.view === 'edit' ? S.draft?.id : pickedIn('ebdocs')
  if (S.view !== 'edit' && !byId(CO().docs, id)) throw new Refusal('Select a document in the list first')
  return id ?? ''
}

const SIDES = ['sales', 'purch']

const ebEdit = action('ebEdit', { right: 'editSaved', edit: SIDES }, () => editDoc(selectedDoc()))

/**
 * Called without an argument by Print, and with true by Print Duplicate. `selectedDoc` comes
 * first, so that in the list a missing selection is refused before anything is printed.
 */
const ebPrint = action('ebPrint', { right: 'print', view: SIDES }, (duplicate = false) => {
  const id = selectedDoc()
  // What is in the editor is printed as it is there.
  return docPrint(S.view === 'edit' ? '' : id, duplicate ? ['DUPLICATE'] : undefined)
})

const ebDel = action('ebDel', { right: 'del', edit: SIDES }, async () => {
  const id = selectedDoc()
  await delDoc(id)
  // A document that is still stored was not deleted, so the editor stays open with its draft. From
  // the list there is nothing to leave.
  if (S.view !== 'edit' || byId(CO().docs, id)) return
  // The draft goes before the view changes, so that it doesn't outlast its document.
  S.draft = undefined
  go('ebdocs')
})

/**
 * The order here is the order of the buttons.
 */
export const docTools: DocTool[] = [
  {
    key: 'edit',
    label: 'Edit',
    title: 'Edit the selected document',
    icon: 'square-pen',
    on: onClick(ebEdit),
    when: () => S.view !== 'edit',
  },
  { key: 'print', label: 'Print', title: 'Print', icon: 'printer', on: onClick(ebPrint), keys: 'Ctrl+P', apart: true },
  {
    key: 'duplicate',
    label: 'Print Duplicate',
    title: 'Print with DUPLICATE mark',
    icon: 'printer-2',
    on: onClick(ebPrint, true),
  },
  {
    key: 'del',
    label: 'Delete',
    title: 'Move the selected document to the Recycle Bin',
    icon: 'x',
    on: onClick(ebDel),
  },
]

function drawNew(): Html | false {
  const writable = writableTypes()
  // A type needs both: to be offered by the company and to be writable for this user. If none is
  // left, the button is dropped along with its menu.
  const types = offeredTypes(CO(), [...SALES_TYPES, ...BUY_TYPES]).filter(type => writable.includes(type))
  return (
    types.length > 0 &&
    html`
      <button class="tool pri" popovertarget="newDoc" title="New Document" aria-haspopup="menu">${icon('file-plus-corner')}<span>New Document ▾</span></button>
      <div class="menu" id="newDoc" role="menu" popover>
        ${types.map(type => html`<button class="kind" role="menuitem" style="--c: ${T[type]?.c}" ${onClick(newDoc, type)}>${typeName(CO(), type)}</button>`)}
      </div>`
  )
}

export function drawDocTools(): Html {
  // Only an answer of false hides a tool, so a missing `when` counts as yes.
  const usable = docTools.filter(({ on, when }) => mayClick(on) && when?.() !== false)
  return html`
    <div class="toolrow" role="toolbar" aria-label="Document">
      ${drawNew()}
      ${usable.map(
        ({ label, title, icon: name, on, keys, apart }) => html`
          ${apart && html`<hr>`}<button class="tool" ${keys ? byKeys(keys, title) : html`title="${title}"`} ${on}>${icon(name)}<span>${label}</span></button>`,
      )}
    </div>`
}
