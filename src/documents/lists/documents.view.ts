/*
 * Lists the sales or the purchase documents, with their filters, sums, row actions, the choice of
 * a new document's type and the Excel export. One list serves both menu entries: side reads the
 * current view, and rows, type choices and the add button follow from it. Amounts and statuses
 * aren't kept here but asked of the figures module for each document. At install, the two views
 * and menu entries are registered and some look-ups are prepared.
 */
import { refusal } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import { xlsxBlob } from '../../core/output/sheets'
import { ahead, aheadOfAll } from '../../core/records/ahead'
import { countBy } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { BUY_TYPES, HL, hasPrices, isPayable, isSale, SALES_TYPES, typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { baseTotalOf, overdueSales, owedOf, paidOf, statusOf, totalsOf, touchedDocs } from '../../core/trade/figures'
import { action, onClick, ROW } from '../../core/ui/actions'
import { openModal } from '../../core/ui/dialogs'
import type { Column } from '../../core/ui/list/columns'
import { inDates } from '../../core/ui/list/filters'
import { list, toAdd } from '../../core/ui/list/list'
import { saveFile } from '../../core/ui/output/save'
import { stateColumn, statusName } from '../../core/ui/pills'
import { CO, counted, money, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { binAct } from '../../shell/bin.view'
import { fileActs } from '../../shell/menu/listacts.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { withoutLocked } from '../access.view'
import { convertModal, dupDoc } from '../changes/copying.view'
import { editDoc, newDoc } from '../editor/draft.view'
import { drawTypes } from '../editor/types.view'
import { inFolder } from '../folders/folders.view'
import { defSale } from '../making'
import { docRows } from '../output/docsheet'
import { emailModal } from '../output/mail.view'
import { preview } from '../output/preview.view'
import { docPDF, docPrint } from '../output/print.view'
import { docShare } from '../output/share.view'
import { docPrint2 } from '../output/twocopies.view'
import { offeredTypes } from '../settings/typenames'
import { delDoc } from './bin.view'
import { amountIn, numberColumn, typeColumn } from './columns.view'
import { hlModal } from './highlight.view'
import { advSearch, drawSought, inSearch, searchLabel } from './search.view'

/**
 * Serves as the name of the view, of the module in access checks and of the exported file, so the
 * two words can't be changed here alone.
 */
type Side = 'sales' | 'purch'

/** The side whose documents are listed. What is sought on one stays for the other. */
const side = (): Side => (S.view === 'purch' ? 'purch' : 'sales')
const typesOf = (side: Side) => (side === 'sales' ? SALES_TYPES : BUY_TYPES)

/** Types that only a newer version knows count as sales, as everywhere: nobody would see them otherwise. */
const sides = { sales: recordsThat('docs', isSale), purch: recordsThat('docs', doc => !isSale(doc)) }
/**
 * One test is the negation of the other, so each document is on exactly one side.
 */
export const docsOf = (side: Side) => sides[side](CO())

/** What all documents of a list come to. */
const WORTH: Column<Doc> = {
  key: 'worth',
  label: 'Worth',
  kind: 'money',
  // In the company's currency, unlike the Total column, so that it can be added up across
  // currencies. An invoice of 47.25 dollars at a rate of 4 counts as 189. Papers without prices
  // give false and add nothing.
  value: doc => hasPrices(doc) && baseTotalOf(CO(), doc),
}

/** The types of which there are documents. */
function typeChoices() {
  // Counts all stored documents of a type, whatever else is filtered. The choices keep the order
  // of the type list, and types without a document are dropped, as choosing them would show
  // nothing.
  const counted = typesOf(side()).map(type => [type, typeName(CO(), type), countBy(CO().docs, 'type', type)] as const)
  return [['', 'All'] as const, ...counted.filter(([, , count]) => count)]
}

/**
 * The order is that of the choices in the status filter. A state that statusOf can return but that
 * is missing here would be shown in rows without being offered as a filter.
 */
export const STATUSES = [
  ...['unpaid', 'partial', 'paid', 'overdue'],
  ...['draft', 'pending', 'rejected', 'sent', 'accepted', 'converted', 'cancelled'],
]

/**
 * Made once when the module loads, before a company need be open. Whatever depends on the company,
 * the view or the user is therefore a function that is called at drawing.
 */
export const docs = list<Doc>({
  key: 'docs',
  title: 'Documents',
  of: 'docs',
  view: ['sales', 'purch'],
  // It can also be printed from where nobody sees it.
  rows: () => (refusal({ view: side() }) ? [] : docsOf(side())),
  touches: touchedDocs,
  // The latest date is on top until the user sorts otherwise.
  order: () => ({ by: 'date', down: true }),
  hint: 'Search number, name, reference or item  ( / )',
  columns: [
    numberColumn,
    { ...typeColumn, extra: true },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'party', label: 'Customer / Supplier', value: ({ partyName }) => partyName, badged: true },
    { key: 'ref', label: 'Reference', value: ({ ref }) => ref, hidden: true },
    { key: 'items', label: 'Items', value: ({ lines }) => lines.map(({ desc }) => desc).join('\n'), hidden: true },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      // The amount in the document's own currency: 47.25 dollars and 47.25 in the company's
      // currency rank alike when sorted by this column.
      value: doc => hasPrices(doc) && totalsOf(CO(), doc).total,
      // Papers without prices tell their quantity instead, so a delivery note for 10 pens shows 10
      // and not an amount of nothing.
      text: doc => {
        const { total, qty } = totalsOf(CO(), doc)
        return hasPrices(doc) ? amountIn(doc, total) : `${qfmt(CO(), qty)} qty`
      },
    },
    {
      key: 'paid',
      label: 'Paid',
      kind: 'money',
      // False for papers on which nothing can be paid, such as quotations, which keeps them apart
      // from invoices with 0 paid. The text shows a dash for them, and the balance works the same
      // way.
      value: doc => isPayable(doc) && paidOf(CO(), doc),
      text: doc => (isPayable(doc) ? amountIn(doc, paidOf(CO(), doc)) : '–'),
      extra: true,
    },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      value: doc => isPayable(doc) && owedOf(CO(), doc),
      text: doc => (isPayable(doc) ? amountIn(doc, owedOf(CO(), doc)) : '–'),
      extra: true,
    },
    stateColumn(doc => statusOf(CO(), doc)),
  ],
  badges: [],
  filters: [
    { key: 'type', label: 'Type', chips: true, options: typeChoices, keeps: chosen => doc => doc.type === chosen },
    { ...inFolder('All'), chips: true, named: true },
    inSearch('docs'),
    {
      key: 'status',
      label: 'Status',
      options: () => [['', 'Any status'], ...STATUSES.map(status => [status, statusName(status)] as const)],
      // Compares the worked-out status that the column shows, not the stored field.
      keeps: chosen => doc => statusOf(CO(), doc) === chosen,
    },
    ...inDates,
  ],
  bars: [drawSought('docs')],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(editDoc, ROW) },
    { key: 'view', label: 'View', full: 'Preview', icon: 'eye', on: onClick(preview, ROW) },
    { key: 'print', label: 'Print', icon: 'printer', on: onClick(docPrint, ROW) },
    { key: 'pdf', label: 'PDF', icon: 'file-down', on: onClick(docPDF, ROW) },
    { key: 'two', label: '2 on 1 page', icon: 'printer-2', on: onClick(docPrint2, ROW) },
    { key: 'email', label: 'E-mail', icon: 'mail', on: onClick(emailModal, ROW) },
    { key: 'share', label: 'Share', full: 'Share (WhatsApp / apps)', icon: 'share-2', on: onClick(docShare, ROW) },
    { key: 'copy', label: 'Copy', full: 'Duplicate', icon: 'copy', on: onClick(dupDoc, ROW) },
    {
      key: 'convert',
      label: 'Convert',
      full: 'Convert to another document',
      icon: 'arrow-right-left',
      on: onClick(convertModal, ROW),
    },
    { key: 'hl', label: 'Highlight colour', icon: 'highlighter', on: onClick(hlModal, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delDoc, ROW) },
  ],
  buttons: ['view', 'print', 'edit', 'pay'],
  open: 'edit',
  // Only colours of the palette are let through. A missing or unknown value leaves the row plain.
  color: ({ hl }) => HL.find(color => color === hl),
  // Covers the documents found, so it changes with the filters. WORTH is handed to sum without
  // being a column of the list.
  summary: (found, _, sum) => html`<b>${counted(found.length, 'document')}</b> · <b>${money(sum(WORTH))}</b>`,
  add: () => ({
    label: side() === 'sales' ? '+ New document' : '+ New purchase document',
    on: onClick(newDocPick, side()),
  }),
  empty: 'No documents yet',
  taken: withoutLocked,
  files: false,
})

/** Where no dialog is open, some types have keys of their own. */
function drawNewTypes(side: Side) {
  // Built at each drawing, because the type that Alt+N opens depends on the company.
  const keys: Record<string, string> = { [defSale(CO())]: 'Alt+N', PB: 'Alt+P' }
  // Both start from the same types, so a shorter offer means that some are hidden, and only then
  // is the hint shown.
  const [all, offered] = [typesOf(side), offeredTypes(CO(), typesOf(side))]
  return html`
    ${drawTypes(offered, type => html`title="${keys[type]}" ${onClick(newDoc, type)}`)}
    ${
      offered.length < all.length &&
      html`<p class="muted small">Hidden types can be shown again in Settings → Document checklist → Document names.</p>`
    }`
}

/**
 * The side is passed along by the button, and the right to edit is checked for that side rather
 * than for the current view.
 */
export const newDocPick = action(
  'newDocPick',
  (side: Side) => ({ edit: side }),
  (side: Side) => openModal('New document', () => drawNewTypes(side), { nofocus: true }),
)

const exportDocList = action(
  'exportDocList',
  (side: Side) => ({ right: 'export', view: side }),
  async (side: Side) => {
    await saveFile(
      `${side}-documents.xlsx`,
      await xlsxBlob([['Documents', docRows(CO(), withoutLocked(docsOf(side)))]]),
    )
  },
)

/**
 * The side given here only reaches the export. The list and its add button take theirs from the
 * current view, so the two have to agree.
 */
const docsView = (side: Side) => ({
  fill: true,
  acts: [
    toAdd(docs),
    { label: searchLabel('docs'), on: onClick(advSearch) },
    ...fileActs('docs', onClick(exportDocList, side)),
    binAct(),
  ],
  html: docs.draw(),
})

export function install() {
  // The Total column asks for these figures twice per row, once for the value and once for the
  // text.
  ahead('docs', totalsOf)
  // Whoever saves a document is told if its number is taken, or if there is one like it: the first look-up takes long.
  aheadOfAll(
    ({ docs }) => countBy(docs, 'number', ''),
    ({ docs }) => countBy(docs, 'partyName', ''),
  )
  NAV.push(
    {
      k: 'sales',
      n: 'Sales',
      ic: '≡',
      c: '#2563eb',
      sub: 'Quotations, invoices, credit notes and delivery papers',
      counted: 'overdue invoices',
      // Only the sales entry has a number beside it; what the company itself owes isn't counted.
      count: () => overdueSales(CO(), today()).length,
    },
    {
      k: 'purch',
      n: 'Purchases',
      ic: '⇣',
      c: '#0f766e',
      f: 'purch',
      sub: 'Purchase orders, supplier bills and returns – bills add stock',
    },
  )
  // Named like the values of S.view that side looks at; under another name the purchase view would
  // list sales.
  VIEWS.sales = () => docsView('sales')
  VIEWS.purch = () => docsView('purch')
}
