/*
 * Adds the place-of-supply field to the party part of a document's fields, for Indian companies
 * and documents with prices, and builds the list of states that the tax settings offer too.
 */
import { addAfter } from '../core/records/lists'
import { hasPrices } from '../core/trade/doctypes'
import { CO } from '../core/ui/state'
import { getD } from '../documents/access.view'
import { docFields } from '../documents/editor/fields.view'
import { coState, docPos, IN_STATES, isIndian, stateName } from './gst'

const states = [...IN_STATES].map(([state, name]) => [state, `${state} · ${name}`] as const)

/** What a field for a state offers. Without a choice, the tax number tells it. */
export const stateChoices = (known: string, none: string) =>
  [['', known ? `From GSTIN: ${stateName(known)}` : none], ...states] as const

function posLabel(): string {
  const [home, pos] = [coState(CO()), docPos(CO(), getD())]
  if (!home || !pos) return 'Place of supply'
  return `Place of supply ${home === pos ? '(same state → CGST + SGST)' : '(other state → IGST)'}`
}

export function install() {
  addAfter(docFields, 'partyTax', {
    key: 'pos',
    label: posLabel,
    width: 'wide',
    part: 'party',
    // Leaves `pos` out of a copy, so that the blank choice names the state that follows from the
    // rest of the document, even while another one is chosen.
    options: doc => stateChoices(docPos(CO(), { ...doc, pos: undefined }), '— choose —'),
    when: doc => isIndian(CO()) && hasPrices(doc),
  })
}
