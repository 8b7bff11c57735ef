import { inText, kindOf } from '../core/kinds/collections'
import { moveToBin } from '../core/kinds/recordbin'
import { byId } from '../core/records'
import { partiesOf, partyList, type Side } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { action, onClick } from '../core/ui/actions'
import { forgetTyped, unchosen } from '../core/ui/choose'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/form'
import { choicesOf, orNone } from '../core/ui/options'
import { render } from '../core/ui/page'
import { CO, F, S, SET } from '../core/ui/state'
import { docForm } from '../documents/editor/fields.view'
import { partyOf, typedParty } from '../documents/parties'
import { writing } from '../shell/records.view'
import { newParty, storeParty } from './parties'

/** Whose dialog is open. */
let side: Side = 'c'
const isCustomer = () => side === 'c'

/** In the order of the dialog. */
export const partyFields: Field<Party>[] = [
  { key: 'code', label: 'Code' },
  { key: 'name', label: 'Name' },
  { key: 'group', label: 'Group / category' },
  { key: 'contact', label: 'Contact person' },
  { key: 'phone', label: 'Phone' },
  { key: 'email', label: 'Email' },
  { key: 'taxId', label: () => `${SET().trnLabel} / tax no.` },
  { key: 'region', label: 'Emirate / city / region' },
  { key: 'terms', label: 'Payment days', kind: 'number' },
  { key: 'disc', label: 'Default discount %', kind: 'number', when: isCustomer },
  {
    key: 'openBal',
    label: () => (isCustomer() ? 'Opening balance (they owe)' : 'Opening balance (you owe)'),
    kind: 'money',
  },
  { key: 'creditLimit', label: 'Credit limit', kind: 'money', when: () => isCustomer() && F('credit') },
  {
    key: 'priceList',
    label: 'Price list',
    options: () => [['', 'Standard prices'], ...choicesOf(SET().priceLists ?? [])],
    when: () => isCustomer() && F('pricelist'),
  },
  {
    key: 'vatTreat',
    label: 'VAT treatment',
    options: () => [
      ['registered', 'VAT registered (UAE)'],
      ['unregistered', 'Not VAT registered (UAE)'],
      ['gcc', 'GCC customer'],
      ['export', 'Outside GCC (export)'],
    ],
    when: isCustomer,
  },
  { key: 'endpoint', label: 'Peppol endpoint (10 digits)', when: () => isCustomer() && F('peppol') },
  { key: 'street', label: 'Street (e-invoice)', when: () => isCustomer() && F('peppol') },
  { key: 'city', label: 'City (e-invoice)', when: () => isCustomer() && F('peppol') },
  { key: 'licence', label: 'Trade licence no.', when: () => isCustomer() && F('peppol') },
  { key: 'payTerm', label: 'Payment term', options: () => orNone(SET().payTerms) },
  { key: 'address', label: 'Billing address', kind: 'area', width: 'wide' },
  { key: 'ship', label: 'Shipping address 1', kind: 'area', width: 'wide', when: isCustomer },
  { key: 'ship2', label: 'Shipping address 2', kind: 'area', width: 'wide', when: isCustomer },
  { key: 'ship3', label: 'Shipping address 3', kind: 'area', width: 'wide', when: isCustomer },
  { key: 'notes', label: 'Notes', kind: 'area', width: 'wide', when: () => !isCustomer() },
  { key: 'notes', label: 'Notes', kind: 'area', width: 'full', when: isCustomer },
]
export const partyForm = form('pm', partyFields)

/** Where a document chooses its party. */
const PARTY_FIELD = 'd-partyId'

const editing = (of: Side) => writing(partyList(of))

export const delParty = action(
  'delParty',
  (of: Side) => ({ right: 'del', ...editing(of) }),
  async (of: Side, id: string) => {
    const company = CO()
    const name = byId(company[partyList(of)], id)?.name
    if (!(await askConfirm(`Delete ${name}? Their documents stay but will no longer be linked.`))) return
    moveToBin(company, partyList(of), id)
    toast('Moved to recycle bin', 'ok')
  },
)

/** The document in the editor, if a new party is meant for it. */
const waiting = (of: Side) =>
  S.view === 'edit' && S.draft && partiesOf(S.draft.type) === partyList(of) ? S.draft : undefined

/** What was already typed there about the party that is missing in the list. */
function known(doc: Doc): Partial<Party> {
  const sought = unchosen(PARTY_FIELD)
  if (sought) return { name: sought }
  return partyOf(CO(), doc) ? {} : typedParty(doc)
}

function takeOver(id: string) {
  forgetTyped(PARTY_FIELD)
  docForm.set('partyId', id)
  render()
  document.getElementById('scanBox')?.focus()
}

const saveParty = action('saveParty', editing, (of: Side) => {
  const draft = partyForm.read()
  const isNew = !byId(CO()[partyList(of)], draft.id)
  const held = storeParty(CO(), of, draft, partyForm.changes())
  closeModal(true)
  if (isNew && !held && waiting(of)) takeOver(draft.id)
  toast(held ?? `Saved ${draft.name.trim()}`, 'ok')
})

export const partyModal = action('partyModal', editing, (of: Side, id = '') => {
  const stored = byId(CO()[partyList(of)], id)
  const doc = waiting(of)
  side = of
  const party = stored ?? { ...newParty(CO(), of), ...(doc && known(doc)) }
  partyForm.start(isCustomer() ? { ...party, vatTreat: party.vatTreat || 'registered' } : party)
  openModal(`${stored ? 'Edit' : 'New'} ${inText(kindOf(partyList(of)).one)}`, () => partyForm.draw(), {
    key: 'party',
    wide: true,
    // A new one has its code already.
    start: stored ? undefined : 'pm-name',
    footer: mainButton('Save', onClick(saveParty, of)),
  })
})
