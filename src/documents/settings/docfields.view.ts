/*
 * Draws the settings card for a company's own document fields and the dialog that chooses which
 * documents show them. Inputs and buttons call actions, which hand the change to the functions
 * that write the settings. The dialog works on a list of its own, filled when it opens and written
 * back only by Save.
 */
import { BUY_TYPES, SALES_TYPES, typeName } from '../../core/trade/doctypes'
import { action, CHECKED, onChange, onClick, VALUE } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { drawButton } from '../../core/ui/list/table'
import { render } from '../../core/ui/page'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { lockable, SET_CARDS } from '../../shell/settings.view'
import { addDocField, deleteDocField, renameDocField, showDocField } from './docfields'

const EDIT = { edit: 'set' }

const sDF = action('sDF', EDIT, (name: string, text: string) => renameDocField(CO(), name, text))
const sDFdel = action('sDFdel', EDIT, (name: string) => deleteDocField(CO(), name))
/**
 * The page has to be drawn again before the focus moves, because the input of the new field
 * doesn't exist until then. The new name is the last in the list, hence length − 1.
 */
const sDFadd = action('sDFadd', EDIT, () => {
  addDocField(CO())
  render()
  enter(document.getElementById(`docField-${SET().docFields.length - 1}`))
})

/** Ticked in the open dialog. */
let ticked: string[] = []

/**
 * The type is taken out first in either case, so ticking can't leave it in the list twice.
 */
const dfTypesTick = action('dfTypesTick', EDIT, (type: string, on: boolean) => {
  ticked = ticked.filter(other => other !== type)
  if (on) ticked.push(type)
})

/**
 * Filtering the full list of types stores them in its order, not in the order of the clicks. With
 * nothing ticked the list is empty, and the field shows everywhere.
 */
const dfTypesSave = action('dfTypesSave', EDIT, (name: string) => {
  showDocField(
    CO(),
    name,
    [...SALES_TYPES, ...BUY_TYPES].filter(type => ticked.includes(type)),
  )
  closeModal(true)
})

const drawTypes = () => html`
  <p>Tick the documents that show this field. Nothing ticked = all documents.</p>
  <div class="form">
    ${[...SALES_TYPES, ...BUY_TYPES].map(
      type => html`
        <label class="tick">
          <input type="checkbox" id="df-${type}" ${ticked.includes(type) && 'checked'} ${onChange(dfTypesTick, type, CHECKED)}> ${typeName(CO(), type)}
        </label>`,
    )}
  </div>`

/**
 * The list is copied, so ticking leaves the settings alone until Save. It must be filled before
 * the dialog opens, since the checkboxes are drawn from it.
 */
const dfTypes = action('dfTypes', EDIT, (name: string) => {
  ticked = [...(SET().docFieldTypes[name] ?? [])]
  openModal(`“${name}” – show on`, drawTypes, { footer: mainButton('Save', onClick(dfTypesSave, name)) })
})

/**
 * The actions get the name as it was drawn, which is how a rename knows the old one. The position
 * only serves as the id that a new field is focused by.
 */
const drawField = (name: string, at: number) => html`
  <div class="row fields">
    <input id="docField-${at}" aria-label="Field name" dir="auto" value="${name}" ${onChange(sDF, name, VALUE)}>
    <button class="btn" title="Which documents show this field" ${onClick(dfTypes, name)}>${SET().docFieldTypes[name]?.join(', ') || 'All documents'}</button>
    ${drawButton('Remove', 'x', onClick(sDFdel, name))}
  </div>`

const drawFields = () => html`
  <section class="stack">
    <div><h2>Extra fields on each document</h2><p class="muted">e.g. Vehicle No., LPO No., Container No.</p></div>
    ${lockable(html`
      ${SET().docFields.map(drawField)}
      <div><button class="btn" ${onClick(sDFadd)}>+ Add document field</button></div>`)}
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'labels', draw: drawFields })
}
