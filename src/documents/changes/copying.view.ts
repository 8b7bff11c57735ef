/*
 * Offers duplicating and converting as actions, and adds both to the editor's menu. An action
 * checks the user's access, has getFor answer for the document and then opens the result as a
 * draft, which the user still has to save. A draft that was never stored is instead turned into
 * its own copy in place. For a conversion, a dialog first lets the user choose the type.
 */
import type { Access } from '../../core/access/access'
import { byId } from '../../core/records/records'
import { isPayable, isSale, typeName } from '../../core/trade/doctypes'
import { action, onClick } from '../../core/ui/actions'
import { openModal, toast } from '../../core/ui/dialogs'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { editing, getD, getFor, moduleOf, viewing } from '../access.view'
import { openDraft } from '../editor/draft.view'
import { isNew } from '../editor/fields.view'
import { editorItems } from '../editor/options.view'
import { drawTypes, writableTypes } from '../editor/types.view'
import { convert, duplicate } from './copying'

export const dupDoc = action('dupDoc', editing, async (id: string) => {
  if (!(await getFor('copy', id))) return
  if (await openDraft(() => duplicate(CO(), getD(id)))) toast('Copy ready – check and save', 'ok')
})

/** Goes on with a copy of what is in the editor; of a stored document, with a copy of what was saved. */
const dupDraft = action(
  'dupDraft',
  () => editing(),
  () => {
    const draft = getD()
    // Only a new draft may be written over below. Doing that to a stored document would turn the
    // editor's record of it into another one.
    if (!isNew(draft)) return dupDoc(draft.id)
    // Nothing typed gets lost, so there is nothing to ask. No other document has its serial numbers, or bills its hours.
    const copy = duplicate(CO(), draft)
    // The draft's line comes first, so serial numbers and billed hours that duplicate left out
    // come back, while the copy's values win elsewhere. Lines are matched by position.
    const lines = copy.lines.map((line, at) => ({ ...draft.lines[at], ...line }))
    // The copy lacks these two fields altogether, so assigning it alone would leave the draft's
    // old values standing.
    Object.assign(draft, { from: undefined, hl: undefined }, copy, { lines })
    toast(`Copied into a new ${typeName(CO(), draft.type)}`, 'ok')
  },
)

const doConvert = action(
  'doConvert',
  (id: string, type: string): Access => {
    // What was paid would become the selling price.
    const isResold = moduleOf(byId(CO().docs, id)?.type) === 'purch' && moduleOf(type) === 'sales'
    // The user needs to see the source and to edit in the module of the new type.
    return { ...(isResold && { right: 'price' }), ...viewing(id), edit: moduleOf(type) }
  },
  async (id: string, type: string) => {
    if (!(await getFor('copy', id))) return
    if (await openDraft(() => convert(CO(), getD(id), type)))
      toast(`Converted – check and save the new ${typeName(CO(), type)}`, 'ok')
  },
)

/**
 * The type isn't chosen yet, so both modules are named here; doConvert then asks for the one that
 * it needs.
 */
const converting = (id: string): Access => ({ ...viewing(id), edit: ['sales', 'purch'] })

export const convertModal = action('convertModal', converting, (id: string) => {
  const source = getD(id)
  // Types on the same side as the source sort first: an invoice comes before a purchase order when
  // a quotation is converted.
  const isNear = (type: string) => isSale({ type }) === isSale(source)
  // What most follow with comes first.
  const types = writableTypes()
    .filter(type => type !== source.type)
    .sort((a, b) => Number(isNear(b)) - Number(isNear(a)))
  const mark = isPayable(source) ? '' : ' and is marked as converted'
  openModal(
    `Convert ${source.number}`,
    () => html`
      <p>Create a new document with the same ${isSale(source) ? 'customer' : 'supplier'} and items. The original stays${mark}.</p>
      ${drawTypes(types, type => onClick(doConvert, id, type))}`,
    { nofocus: true },
  )
})

export function install() {
  editorItems.push(
    { head: 'This document', label: 'Duplicate', on: () => onClick(dupDraft) },
    {
      head: 'This document',
      label: 'Convert to another document…',
      // Converting goes by the id of a stored document, hence the flag below. Duplicating has
      // none, as it can handle a new draft too.
      on: ({ id }) => onClick(convertModal, id),
      stored: true,
    },
  )
}
