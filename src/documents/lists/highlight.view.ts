/*
 * Lets the user mark a document with a colour. hlModal offers the palette, and a press runs setHl,
 * which checks access again, stores the colour and closes the dialog.
 */
import { put } from '../../core/records/records'
import { HL } from '../../core/trade/doctypes'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, openModal } from '../../core/ui/dialogs'
import { icon } from '../../core/ui/icons'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { editing, getD, getFor } from '../access.view'

/**
 * Matched to HL by position, so both must keep the same order and length.
 */
const NAMES = ['No colour', 'Yellow', 'Green', 'Blue', 'Pink', 'Orange', 'Violet']

/** The colours with which a document can be marked in lists. */
export const drawColors = (chosen: string | undefined, on: (color: string) => Html): Html => html`
  <div class="row">
    ${HL.map(
      (color, at) => html`
        <button class="btn icon" title="${NAMES[at]}" aria-label="${NAMES[at]}" aria-pressed="${String(color === (chosen ?? ''))}"
          style="${color && `--hl: ${color}`}" ${on(color)}>${!color && icon('x')}</button>`,
    )}
  </div>`

const setHl = action('setHl', editing, async (id: string, hl: string) => {
  const doc = await getFor('edit', id)
  if (!doc) return
  // Stores a copy with the new mark instead of changing the document in place. An empty hl takes
  // the colour away.
  put(CO(), 'docs', { ...doc, hl })
  closeModal(true)
})

export const hlModal = action('hlModal', editing, async (id: string) => {
  if (await getFor('edit', id))
    openModal('Highlight colour', () => drawColors(getD(id).hl, color => onClick(setHl, id, color)), { nofocus: true })
})
