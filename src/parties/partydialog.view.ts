/*
 * Gives customers and suppliers one dialog each for adding, changing and deleting them, built from
 * a shared list of fields. A new party may be meant for the document in the editor, and `blank`
 * and `added` work as a pair for that. `blank` fills the new party with what the document already
 * says about it, and `added` puts the saved party into that document. Both ask `waiting` afresh,
 * so without a draft in the editor whose type takes this side's parties, no document is read or
 * changed.
 */
import { COUNTRIES } from '../core/money/countries'
import { isOwed } from '../core/money/money'
import { inEmirates, inGulf, taxName } from '../core/money/region'
import { regCheck } from '../core/money/taxnumbers'
import { partiesOf, partyList, type Side } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { type Party, partyBalance } from '../core/trade/parties'
import { forgetTyped, unchosen } from '../core/ui/forms/choose'
import type { Field } from '../core/ui/forms/form'
import { choicesOf, orNone } from '../core/ui/forms/options'
import { recordDialog } from '../core/ui/forms/records'
import { render } from '../core/ui/page'
import { CO, F, money, S, SET } from '../core/ui/state'
import { goToLines } from '../documents/editor/draft.view'
import { docForm } from '../documents/editor/fields.view'
import { partyOf, partySnap, typedParty } from '../documents/parties'
import { newParty } from './parties'

/**
 * The Emirates are left out because the country field offers them itself, as the choice with the
 * empty value.
 */
const abroad = COUNTRIES.filter(({ iso }) => iso !== 'AE').map(({ iso, n }) => [iso, n] as const)

/** How a customer is taxed. The countries of the Gulf tell customers there from others abroad. */
function treatments({ vatTreat }: Party): [NonNullable<Party['vatTreat']>, string][] {
  const [company, tax] = [CO(), taxName(CO())]
  const here = inEmirates(company) ? ' (UAE)' : ''
  // The Gulf choice also stays for a customer who has it already, though the company is elsewhere.
  // Without that his saved treatment would be missing from the choices. Such a company offers four
  // choices for him and three for others.
  const isGulf = inGulf(company)
  return [
    ['registered', `${tax} registered${here}`],
    ['unregistered', `Not ${tax} registered${here}`],
    ...(isGulf || vatTreat === 'gcc' ? [['gcc', 'GCC customer'] as ['gcc', string]] : []),
    ['export', isGulf ? 'Outside GCC (export)' : 'Abroad (export)'],
  ]
}

/** In the order of the dialog. */
const fieldsFor = (side: Side, isCustomer = () => side === 'c'): Field<Party>[] => [
  { key: 'code', label: 'Code' },
  { key: 'name', label: 'Name' },
  { key: 'group', label: 'Group / category' },
  { key: 'contact', label: 'Contact person' },
  { key: 'phone', label: 'Phone' },
  { key: 'email', label: 'Email' },
  {
    key: 'taxId',
    label: () => `${SET().trnLabel} / tax no.`,
    // A party without a number is checked as one with an empty number.
    doubt: ({ taxId }) => regCheck(SET().country, taxId ?? ''),
  },
  { key: 'region', label: () => `${inEmirates(CO()) ? 'Emirate' : 'State'} / city / region` },
  { key: 'terms', label: 'Payment days', kind: 'number' },
  { key: 'disc', label: 'Default discount %', kind: 'number', when: isCustomer },
  {
    key: 'openBal',
    // The same figure means opposite debts on the two sides, so the label has to say who owes.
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
    label: () => `${taxName(CO())} treatment`,
    options: treatments,
    when: isCustomer,
  },
  { key: 'endpoint', label: 'Peppol endpoint (10 digits)', when: () => isCustomer() && F('peppol') },
  { key: 'street', label: 'Street (e-invoice)', when: () => isCustomer() && F('peppol') },
  { key: 'city', label: 'City (e-invoice)', when: () => isCustomer() && F('peppol') },
  {
    key: 'country',
    label: 'Country (e-invoice)',
    options: () => [['', 'United Arab Emirates'], ...abroad],
    when: () => isCustomer() && F('peppol'),
  },
  { key: 'licence', label: 'Trade licence no.', when: () => isCustomer() && F('peppol') },
  { key: 'licenceAuthority', label: 'Licence issuing authority', when: () => isCustomer() && F('peppol') },
  { key: 'payTerm', label: 'Payment term', options: () => orNone(SET().payTerms) },
  { key: 'address', label: 'Billing address', kind: 'area', width: 'wide' },
  { key: 'ship', label: 'Shipping address 1', kind: 'area', width: 'wide', when: isCustomer },
  { key: 'ship2', label: 'Shipping address 2', kind: 'area', width: 'wide', when: isCustomer },
  { key: 'ship3', label: 'Shipping address 3', kind: 'area', width: 'wide', when: isCustomer },
  { key: 'notes', label: 'Notes', kind: 'area', width: 'wide', when: () => !isCustomer() },
  { key: 'notes', label: 'Notes', kind: 'area', width: 'full', when: isCustomer },
]
/**
 * Both lists are built once, when the module loads. Labels, choices and conditions that depend on
 * the company or its features are therefore functions; plain values would stay as they were at
 * that moment.
 */
export const partyFields = { c: fieldsFor('c'), s: fieldsFor('s') }

/** Where a document chooses its party. */
const PARTY_FIELD = 'd-partyId'

/** The document in the editor, if a new party is meant for it. */
const waiting = (side: Side) =>
  S.view === 'edit' && S.draft && partiesOf(S.draft.type) === partyList(side) ? S.draft : undefined

/** What was already typed there about the party that is missing in the list. */
function known(doc: Doc): Partial<Party> {
  // A name typed into the party field goes before what the document holds, and then nothing but
  // the name is taken over.
  const sought = unchosen(PARTY_FIELD)
  if (sought) return { name: sought }
  // A document that already has a party gives nothing, or the new party would begin with somebody
  // else's details.
  return partyOf(CO(), doc) ? {} : typedParty(doc)
}

/**
 * Puts a party that was just saved into the document, by its id where that can be looked up and
 * otherwise as a copy of its details, then goes on to the lines.
 */
function takeOver(doc: Doc, party: Party) {
  forgetTyped(PARTY_FIELD)
  // The id is tried on a copy, so the draft keeps its own party id if nobody is found by the new
  // one.
  if (partyOf(CO(), { ...doc, partyId: party.id })) docForm.set('partyId', party.id)
  // Whoever has to be approved first can't be chosen yet, but the document is his.
  else Object.assign(doc, partySnap(doc.date, party))
  render()
  goToLines()
}

/** What somebody should know before he deletes a party. */
function question(side: Side, { id, name }: Party): string {
  // Above zero a customer owes you, but you owe a supplier; below zero it is the other way round.
  // With a supplier at -50 both `open > 0` and `side === 'c'` are false, so they are equal and the
  // text says that he still owes 50.
  const open = partyBalance(CO(), side, id)
  const amount = money(Math.abs(open))
  const owes = open > 0 === (side === 'c') ? `${name} still owes ${amount}.` : `You still owe ${name} ${amount}.`
  // The sentence is built in any case but shown only where `isOwed` counts the amount as a debt.
  const left = isOwed(CO(), Math.abs(open)) ? ` ${owes}` : ''
  return `Delete ${name}? Their documents stay but will no longer be linked.${left}`
}

const dialogFor = (side: Side) =>
  recordDialog(partyList(side), {
    key: side === 'c' ? 'cust' : 'supp',
    wide: true,
    fields: partyFields[side],
    blank(company) {
      const doc = waiting(side)
      // What the document knows comes last in the spread, so it wins over the defaults of a new
      // party.
      return { ...newParty(company, side), ...(doc && known(doc)) }
    },
    // A customer saved without a treatment opens as registered. Suppliers don't have this field
    // and are passed on unchanged.
    begin: party => (side === 'c' ? { ...party, vatTreat: party.vatTreat || 'registered' } : party),
    added(party) {
      const doc = waiting(side)
      if (doc) takeOver(doc, party)
    },
    told: ({ name }) => `Saved ${name.trim()}`,
    question: party => question(side, party),
  })

/** Where customers and suppliers are added, changed and deleted. */
export const partyDialog = { c: dialogFor('c'), s: dialogFor('s') }
