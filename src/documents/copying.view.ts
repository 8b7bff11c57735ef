/*
 * Opens a copy of a document, of the same or another type, as a draft that the user has to save.
 * The success message shows only if openDraft gives a truthy answer.
 */
import { html } from '../core/html'
import { T, typeName } from '../core/trade/doctypes'
import { action, onClick } from '../core/ui/actions'
import { openModal, toast } from '../core/ui/dialogs'
import { CO } from '../core/ui/state'
import { getD, moduleOf, viewing } from './access.view'
import { convert, duplicate } from './copying'
import { openDraft } from './editor/draft.view'

export const dupDoc = action(
  'dupDoc',
  (id: string) => ({ edit: moduleOf(getD(id).type) }),
  async (id: string) => {
    if (await openDraft(() => duplicate(CO(), getD(id)))) toast('Copy ready – check and save', 'ok')
  },
)

/**
 * The right asked for is that of the type to be made, not of the source.
 */
const doConvert = action(
  'doConvert',
  (_, type: string) => ({ edit: moduleOf(type) }),
  async (id: string, type: string) => {
    if (await openDraft(() => convert(CO(), getD(id), type)))
      toast(`Converted – check and save the new ${typeName(CO(), type)}`, 'ok')
  },
)

export const convertModal = action('convertModal', viewing, (id: string) => {
  const { type, number } = getD(id)
  // Its own type is left out; dupDoc makes a copy of that kind.
  const types = Object.keys(T).filter(other => other !== type)
  openModal(
    `Convert ${number}`,
    () =>
      html`<div class="row">${types.map(other => html`<button class="btn" ${onClick(doConvert, id, other)}>${typeName(CO(), other)}</button>`)}</div>`,
  )
})
