/*
 * Shows sales and purchase documents in one list definition, of which one side is visible at a
 * time. The view functions pass their side to docsView, which stores it in a module variable
 * before drawing, and the list reads it whenever it asks for its rows. The button for a new
 * document carries its side as an argument instead, so its dialog doesn't depend on that variable.
 */
import { html } from '../core/html'
import { qfmt } from '../core/money/money'
import { grouped } from '../core/records'
import { BUY_TYPES, SALES_TYPES, T, typeName } from '../core/trade/doctypes'
import { baseTotal, type Doc, docTotals } from '../core/trade/documents'
import { nextNumber } from '../core/trade/numbering'
import { docBalance, docStatus, paidFor } from '../core/trade/payments'
import { action, onClick, ROW } from '../core/ui/actions'
import { openModal } from '../core/ui/dialogs'
import { list } from '../core/ui/list/list'
import { stPill, tPill } from '../core/ui/pills'
import { CO, money } from '../core/ui/state'
import { NAV, VIEWS } from '../shell/menu.view'
import { convertModal, dupDoc } from './copying.view'
import { editDoc, newDoc } from './editor/draft.view'
import { preview } from './output/preview.view'

type Side = 'sales' | 'purch'

/** The side whose documents are listed. What is sought on one stays for the other. */
let side: Side = 'sales'
/**
 * The parameter hides the module's variable of the same name, so the answer depends on the
 * argument alone.
 */
const typesOf = (side: Side) => (side === 'sales' ? SALES_TYPES : BUY_TYPES)

/**
 * Groups by the party that a type deals with, “c” or “s”. A type missing from T has neither, and
 * its documents appear on neither side.
 */
const ofSide = grouped((doc: Doc) => [T[doc.type]?.party])
/**
 * Only an explicit false takes the prices away; a type that says nothing about them has prices.
 */
const priced = ({ type }: Doc) => T[type]?.prices !== false

/**
 * Adds up baseTotal and not the totals of the rows, which are shown in each document's own
 * currency. Documents without prices add 0, though the summary still counts them.
 */
const worth = (found: readonly Doc[]) => found.reduce((sum, doc) => sum + (priced(doc) ? baseTotal(CO(), doc) : 0), 0)

/**
 * The other way round than prices: a type has to say true, or its documents show neither paid nor
 * balance.
 */
const payable = ({ type }: Doc) => T[type]?.pay === true

export const docs = list<Doc>({
  key: 'docs',
  title: 'Documents',
  of: 'docs',
  // Has to stay a function. It reads the side at each call, and a value taken here would hold the
  // list to sales forever.
  rows: () => ofSide(CO().docs, side === 'sales' ? 'c' : 's'),
  order: () => ({ by: 'date', down: true }),
  hint: 'Search number, name, reference or item  ( / )',
  columns: [
    {
      key: 'number',
      label: 'Number',
      kind: 'code',
      value: ({ number }) => number,
      draw: number => html`<b>${number}</b>`,
      badged: true,
    },
    {
      key: 'type',
      label: 'Type',
      kind: 'code',
      value: ({ type }) => typeName(CO(), type),
      draw: (_, { type }) => tPill(type),
    },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'party', label: 'Customer / Supplier', value: ({ partyName }) => partyName },
    { key: 'ref', label: 'Reference', value: ({ ref }) => ref, hidden: true },
    { key: 'items', label: 'Items', value: ({ lines }) => lines.map(({ desc }) => desc).join('\n'), hidden: true },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      // Without prices the value is false instead of 0, so a delivery paper isn't taken for a
      // document worth nothing.
      value: doc => priced(doc) && docTotals(CO(), doc).total,
      // A document without prices shows its quantity in this column, for instance “40 qty”.
      text: doc =>
        priced(doc) ? money(docTotals(CO(), doc).total, doc.cur) : `${qfmt(CO(), docTotals(CO(), doc).qty)} qty`,
    },
    { key: 'paid', label: 'Paid', kind: 'money', value: doc => payable(doc) && paidFor(CO(), doc), extra: true },
    { key: 'balance', label: 'Balance', kind: 'money', value: doc => payable(doc) && docBalance(CO(), doc) },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      value: doc => docStatus(CO(), doc),
      draw: status => stPill(status),
    },
  ],
  actions: [
    { key: 'view', label: 'View', icon: 'eye', on: onClick(preview, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(editDoc, ROW) },
    { key: 'convert', label: 'Convert', icon: 'arrow-right-left', on: onClick(convertModal, ROW) },
    { key: 'copy', label: 'Copy', icon: 'copy', on: onClick(dupDoc, ROW) },
  ],
  color: ({ hl }) => hl,
  summary: found => html`<b>${qfmt(CO(), found.length)}</b> documents · <b>${money(worth(found))}</b>`,
  empty: 'No documents match. Create one with the buttons above.',
})

/**
 * The body is a function as well, so types, names and next numbers are worked out when the dialog
 * draws. The side comes from the button that was clicked.
 */
const newDocPick = action('newDocPick', {}, (side: Side) =>
  openModal(
    'New document',
    () =>
      html`<div class="row">${typesOf(side).map(type => html`<button class="btn" ${onClick(newDoc, type)}>${typeName(CO(), type)} <span class="muted small">${nextNumber(CO(), type)}</span></button>`)}</div>`,
  ),
)

function docsView(of: Side) {
  // Must come before docs.draw() below, or the list would still show the side that was opened
  // last.
  side = of
  return {
    fill: true,
    acts: [
      {
        label: of === 'sales' ? '+ New document' : '+ New purchase document',
        look: 'pri' as const,
        on: onClick(newDocPick, of),
      },
    ],
    html: docs.draw(),
  }
}

export function install() {
  NAV.push(
    { k: 'sales', n: 'Sales', ic: '≡', c: '#2563eb', sub: 'Quotations, invoices, credit notes and delivery papers' },
    {
      k: 'purch',
      n: 'Purchases',
      ic: '⇣',
      c: '#0f766e',
      f: 'purch',
      sub: 'Purchase orders, supplier bills and returns – bills add stock',
    },
  )
  // Functions, so that the side is set when a view is shown and not while installing, where the
  // second call would win.
  VIEWS.sales = () => docsView('sales')
  VIEWS.purch = () => docsView('purch')
}
