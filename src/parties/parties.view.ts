/*
 * Shows customers and suppliers with their balances and offers what can be done with each: begin a
 * document, take or make a payment, see a statement, refund, print labels. One builder makes both
 * lists, and the side decides on words, actions and the sign of a balance. The lists are built
 * once, when the module loads, but read the current company through functions. Installing adds the
 * menu entries and views and registers how a balance is found.
 */
import type { Company } from '../core/company'
import { isOwed } from '../core/money/money'
import { ahead } from '../core/records/ahead'
import { derived } from '../core/records/derived'
import { postDated, postDatedText } from '../core/trade/cheques'
import { partyList, type Side } from '../core/trade/doctypes'
import { type Party, partyBalance } from '../core/trade/parties'
import { action, onClick, ROW } from '../core/ui/actions'
import { list, toAdd } from '../core/ui/list/list'
import { CO, counted, money, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { newDoc } from '../documents/editor/draft.view'
import { defSale } from '../documents/making'
import { refundable } from '../documents/refundable'
import { paySuppModal, receiveModal } from '../finance/payments/allocating.view'
import { refundParty } from '../finance/payments/refund.view'
import { exportList, importModal } from '../imports/importing.view'
import { binAct } from '../shell/bin.view'
import { fileActs } from '../shell/menu/listacts.view'
import { NAV, type ScreenView, VIEWS } from '../shell/menu/menu.view'
import { repAbout, reports } from '../shell/reportlinks.view'
import { ebDef } from '../shell/sorting.view'
import { labelColumn, labelsPDF } from './labels.view'
import { partyDialog } from './partydialog.view'

/**
 * Everything that depends on the side is settled here. Whatever depends on the company or its
 * settings has to stay inside a function, because the list outlives a change of either.
 */
function listFor(side: Side) {
  const of = partyList(side)
  const selling = side === 'c'
  const balance = (company: Company, id: string) => partyBalance(company, side, id)
  // Decides both on the bold balance and on the offer to receive or pay, so the two cannot
  // disagree.
  const owes = ({ id }: Party) => isOwed(CO(), balance(CO(), id))
  // Adds up all parties of the side, whatever is being searched for. Balances below 0 count as
  // well: 500 and −70 give 430.
  const total = derived((company: Company) => company[of].reduce((sum, { id }) => sum + balance(company, id), 0))
  return list<Party>({
    key: of,
    title: selling ? 'Customers' : 'Suppliers',
    of,
    rows: () => CO()[of],
    order: () => ebDef(selling ? 'cust' : 'supp', { by: '', down: false }),
    hint: () => `Search name, code, group, phone, ${SET().trnLabel}`,
    columns: [
      labelColumn(side),
      { key: 'name', label: 'Name', value: ({ name }) => name, room: 10 },
      { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code, behind: 'name' },
      { key: 'region', label: 'Region', value: ({ region }) => region, behind: 'name' },
      {
        key: 'group',
        label: 'Group',
        // Unlike the older lists, a missing group stays empty here and gets no word of its own.
        value: ({ group }) => group,
        draw: name => html`<span class="pill">${name}</span>`,
        room: 4,
        extra: true,
      },
      { key: 'contact', label: 'Contact', value: ({ contact }) => contact, room: 5 },
      { key: 'email', label: 'Email', value: ({ email }) => email, behind: 'contact' },
      { key: 'phone', label: 'Phone', kind: 'code', value: ({ phone }) => phone },
      { key: 'taxId', label: () => SET().trnLabel, kind: 'code', value: ({ taxId }) => taxId, extra: true },
      { key: 'address', label: 'Address', value: ({ address }) => address, room: 5, extra: true },
      {
        key: 'balance',
        label: selling ? 'They owe' : 'You owe',
        kind: 'money',
        // From the view of the side: above 0 a customer owes the company, or the company owes a
        // supplier. Below 0 it is the other way round.
        value: ({ id }) => balance(CO(), id),
        draw: (text, party) => (owes(party) ? html`<b>${text}</b>` : html`${text}`),
        total: true,
      },
      {
        key: 'cheques',
        label: 'Post-dated cheques',
        kind: 'money',
        // A sum of 0 becomes false, which keeps parties without such cheques apart from those with
        // an amount.
        value: ({ id }) => postDated(CO(), side, id) || false,
        // The column depends on the whole side: it is there as soon as there is a text about
        // post-dated cheques, even if most rows have none.
        when: () => postDatedText(CO(), side) !== '',
        extra: true,
        total: true,
      },
    ],
    // The count and the total take all records, not those found. The part about cheques is left
    // out when its text is empty.
    summary: (_, all) => html`
      <b>${counted(all.length, 'record')}</b> · total ${selling ? 'receivable' : 'payable'} <b>${money(total(CO()))}</b>
      ${postDatedText(CO(), side) && `· ${postDatedText(CO(), side)}`}`,
    actions: [
      { key: 'doc', label: selling ? 'Invoice' : 'Bill', icon: 'file-plus', on: onClick(partyDoc, side, ROW) },
      {
        key: 'pay',
        label: selling ? 'Receive' : 'Pay',
        icon: 'banknote',
        on: onClick(selling ? receiveModal : paySuppModal, ROW),
        when: owes,
      },
      {
        key: 'stmt',
        label: 'Statement',
        icon: 'notebook-text',
        on: selling ? onClick(repAbout, 'stmt', 'party', ROW) : onClick(repAbout, 'sstmt', 'supp', ROW),
        // Asked when needed and not while the list is built, since reports are registered by
        // install functions that run after this module has loaded.
        when: () => reports.has(selling ? 'stmt' : 'sstmt'),
      },
      {
        key: 'refund',
        label: 'Refund',
        icon: 'rotate-ccw',
        on: onClick(refundParty, side, ROW),
        // Whoever has open documents as well rather uses it for them.
        when: ({ id }) => isOwed(CO(), -balance(CO(), id)) && refundable(CO(), { partyId: id, ptype: side }) > 0,
      },
    ],
    add: () => ({ label: side === 's' ? '+ Add supplier' : '+ Add customer', on: onClick(partyDialog[side].open) }),
    empty: 'No records yet. Add your first one or import from Excel.',
    files: false,
  })
}

/** Begins a document of the everyday kind for a party. */
const partyDoc = action(
  'partyDoc',
  (side: Side) => ({ edit: side === 's' ? 'purch' : 'sales' }),
  (side: Side, id: string) => newDoc(side === 's' ? 'PB' : defSale(CO()), id),
)

/**
 * Must stay below partyDoc: building a list uses that constant at once, and above it this would
 * fail while the module loads.
 */
const lists = { c: listFor('c'), s: listFor('s') }

/**
 * Put together anew each time the view is shown. Importing counts as rare as soon as there is a
 * record; with an empty list it is not marked so, because that is when it is needed.
 */
const partyView = (side: Side): ScreenView => ({
  fill: true,
  acts: [
    toAdd(lists[side]),
    {
      label: 'Import Excel / CSV',
      rare: CO()[partyList(side)].length > 0 || undefined,
      on: onClick(importModal, partyList(side)),
    },
    { label: 'Print address labels', rare: true, on: onClick(labelsPDF, side) },
    ...fileActs(partyList(side), onClick(exportList, partyList(side))),
    binAct(partyList(side)),
  ],
  html: lists[side].draw(),
})

/**
 * The keys "cust" and "supp" have to be the same in the menu and in the views, as the menu entry
 * finds its screen by them. The views are functions, so nothing is drawn before a company is open.
 */
export function install() {
  ahead('customers', (company, { id }) => partyBalance(company, 'c', id))
  ahead('suppliers', (company, { id }) => partyBalance(company, 's', id))
  NAV.push(
    {
      k: 'cust',
      n: 'Customer List',
      ic: 'C',
      c: '#e11d48',
      sub: 'Customers, balances, credit limits, statements and labels',
    },
    { k: 'supp', n: 'Supplier List', ic: 'S', c: '#7c3aed', sub: 'Suppliers, what you owe and their statements' },
  )
  VIEWS.cust = () => partyView('c')
  VIEWS.supp = () => partyView('s')
}
