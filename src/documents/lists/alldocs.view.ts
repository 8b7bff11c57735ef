/*
 * Puts sales and purchase documents into one list, limited to the sides that the user may view.
 * The same rights decide the rows, the types offered in the filter and the total in the heading.
 * Actions, opening, colour and the taken setting come from the list of documents by side, so both
 * lists treat a document alike. A dialog offers those actions for one row, and install adds the
 * view, the letters and the menu entries.
 */
import { can } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import { BUY_TYPES, docName, hasPrices, SALES_TYPES, T, typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { overdueSales, statusOf, totalsOf } from '../../core/trade/figures'
import { action, doClick, mayClick, onClick, ROW } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { cancelButton, closeModal, openModal } from '../../core/ui/dialogs'
import { icon } from '../../core/ui/icons'
import { inPeriod } from '../../core/ui/list/filters'
import { list } from '../../core/ui/list/list'
import { statusName } from '../../core/ui/pills'
import { CO, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { LETTERS } from '../../shell/menu/letters.view'
import { mayView, NAV, VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { MENU_ITEMS } from '../../shell/menu/menubar.view'
import { ebDef } from '../../shell/sorting.view'
import { getD, viewing } from '../access.view'
import { newDoc } from '../editor/draft.view'
import { inFolder } from '../folders/folders.view'
import { amountIn, numberColumn } from './columns.view'
import { docs, docsOf, newDocPick, STATUSES } from './documents.view'
import { advSearch, drawSought, inSearch, searchLabel } from './search.view'
import { drawDocTools } from './tools.view'

/** Everything that the user may see, of both sides. */
function seen(): readonly Doc[] {
  // With both rights the company's own array is handed on; with one, the documents of that side;
  // with none, an empty list.
  const [sales, purch] = [mayView('sales'), mayView('purch')]
  if (sales && purch) return CO().docs
  return sales || purch ? docsOf(sales ? 'sales' : 'purch') : []
}

/**
 * Follows the same rights as seen, so the filter doesn't offer types of a side that is hidden.
 */
const typeChoices = () =>
  [...(mayView('sales') ? SALES_TYPES : []), ...(mayView('purch') ? BUY_TYPES : [])].map(
    type => [type, typeName(CO(), type)] as const,
  )

/** Stands before the company's own states. */
const OWN = 'i:'

/** States that somebody has to know of. The others are usual. */
const TOLD = ['draft', 'cancelled', 'overdue', 'rejected']

/**
 * Skips lines whose description is missing or only spaces. Without any other the answer is
 * undefined.
 */
const firstItem = ({ lines }: Doc) => lines.find(({ desc }) => desc?.trim())?.desc

/**
 * The dialog closes first, because the chosen action may open a dialog or a view of its own. The
 * result is returned so that a caller can wait for it; an unknown key does nothing more.
 */
const docDo = action('docDo', {}, (id: string, key: string) => {
  closeModal()
  const chosen = docs.actions.find(action => action.key === key)
  return chosen && doClick(chosen.on, id)
})

/** Everything that can be done with a document, without opening it. */
const docMore = action('docMore', viewing, (id: string) => {
  // The right is asked first, and a condition is tried only after that. An action without a
  // condition needs just the right. Being a function, this looks the document up again whenever
  // the dialog is drawn.
  const actions = () =>
    docs.actions.filter(({ on, when }) => mayClick(on, id) && (!when || attempt(() => when(getD(id)))))
  // An action may have a fuller name for this dialog, where there is more room; otherwise its
  // usual label is used.
  const body = () => html`
    <div class="types acts">
      ${actions().map(
        ({ key, label, full = label, icon: name }) =>
          html`<button class="btn ${key === 'del' && 'del'}" ${onClick(docDo, id, key)}>${icon(name)} ${full}</button>`,
      )}
    </div>`
  openModal(docName(CO(), getD(id)), body, { nofocus: true, footer: () => cancelButton('Close') })
})

export const allDocs = list<Doc>({
  key: 'ebdocs',
  title: 'Documents',
  of: 'docs',
  view: ['sales', 'purch'],
  rows: seen,
  order: () => ebDef('docs', { by: 'date', down: true }),
  hint: 'Search',
  columns: [
    {
      key: 'type',
      label: 'Type',
      kind: 'code',
      value: ({ type }) => typeName(CO(), type),
      words: true,
      draw: (name, { type }) => html`<span class="kind" style="--c: ${T[type]?.c}">${name}</span>`,
    },
    { ...numberColumn, draw: undefined, badged: true, seekBy: 'By Number' },
    { key: 'party', label: 'Customer', value: ({ partyName }) => partyName, seekBy: 'By Customer / Supplier' },
    { key: 'item', label: 'Item', value: firstItem, muted: true, unsought: true, extra: true },
    {
      key: 'items',
      label: 'Items',
      // Holds every description for the search, while the column before shows just the first. The
      // line breaks keep the end of one and the beginning of the next from reading as one phrase.
      value: ({ lines }) => lines.map(({ desc }) => desc).join('\n'),
      hidden: true,
      seekBy: 'By Item',
    },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      // False and not 0 where a type has no prices; the text below is then empty as well.
      value: doc => hasPrices(doc) && totalsOf(CO(), doc).total,
      text: doc => (hasPrices(doc) ? amountIn(doc, totalsOf(CO(), doc).total) : ''),
    },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The company's own state wins over the computed one. Without it only the states in TOLD are
      // written, in capitals: “overdue” becomes “OVERDUE”, and any state outside that list gives
      // an empty text.
      value: doc => {
        if (doc.intl?.status) return doc.intl.status
        const status = statusOf(CO(), doc)
        return TOLD.includes(status) ? status.toUpperCase() : ''
      },
      words: ({ intl }) => !intl?.status,
      // The class st-… belongs to computed states. A state of the company's own gets a plain pill,
      // since its name has no class here.
      draw: (text, doc) => html`<span class="pill ${!doc.intl?.status && `st-${statusOf(CO(), doc)}`}">${text}</span>`,
      extra: true,
    },
    { key: 'ref', label: 'Reference', value: ({ ref }) => ref, hidden: true, seekBy: 'By Reference' },
    { key: 'comment', label: 'Comment', value: ({ priv }) => priv, muted: true, extra: true, seekBy: 'By Comment' },
  ],
  filters: [
    {
      key: 'type',
      label: 'Type',
      options: () => [['', '-- All Documents --'], ...typeChoices()],
      keeps: chosen => doc => doc.type === chosen,
    },
    inPeriod,
    {
      key: 'status',
      label: 'Status',
      // Own states carry a prefix, so one that is named like a built-in state remains a choice of
      // its own.
      options: () => [
        ['', '-- All Status --'],
        ...STATUSES.map(status => [status, statusName(status)] as const),
        ...SET().privStatuses.map(status => [OWN + status, typed(status)] as const),
      ],
      // The 2 is the length of OWN and has to change with it: “i:Sent” is compared as “Sent”. A
      // built-in choice goes by the computed state, so an overdue document is found even where the
      // column shows an own state instead.
      keeps: chosen => doc =>
        chosen.startsWith(OWN) ? doc.intl?.status === chosen.slice(2) : statusOf(CO(), doc) === chosen,
    },
    inFolder('-- All Folders --'),
    inSearch('ebdocs'),
  ],
  bars: [drawSought('ebdocs')],
  actions: docs.actions,
  buttons: ['view', 'print', 'pdf'],
  more: html`${onClick(docMore, ROW)} aria-haspopup="dialog"`,
  open: docs.open,
  color: docs.color,
  foot: 'Click a row to select it, double-click (or Enter) to open. Right-click a row for more. Row colours = highlight colour of the document.',
  empty: 'No documents',
  taken: docs.taken,
  files: false,
})

/** What a letter with Ctrl may begin. */
const NEW_KEYS = [
  ['QT', 'Quotation'],
  ['PI', 'Proforma Invoice'],
  ['INV', 'Invoice'],
  ['TI', 'Tax Invoice'],
  ['RC', 'Receipt'],
  ['PO', 'Purchase Order'],
  ['DN', 'Delivery Note'],
  ['PS', 'Packing Slip'],
  ['SO', 'Ordering (sales order)'],
  ['PL', 'Packing List'],
  ['WL', 'Weight List'],
  ['CN', 'Credit Note'],
  ['DBN', 'Debit Note'],
] as const

export function install() {
  // Only somebody who may view purchases but not sales gets purchases as the parent. With both
  // rights, or with neither, it is sales.
  VIEW_PARENT.ebdocs = () => (can('sales', 'view') || !can('purch', 'view') ? 'sales' : 'purch')
  NAV.push({
    k: 'ebdocs',
    n: 'Documents',
    ic: '🗂',
    c: '#c2410c',
    sub: 'All sales and purchase documents in one list',
    counted: 'overdue invoices',
    // Overdue invoices are a matter of sales, so whoever may not view those gets 0 and learns
    // nothing of them from the menu.
    count: () => (can('sales', 'view') ? overdueSales(CO(), today()).length : 0),
  })
  // Built anew each time the view is shown. The first number comes from seen, the second from what
  // is left after search and filters, as in “Total:3 | Showing:1”.
  VIEWS.ebdocs = () => ({
    title: 'Documents',
    sub: `No. of documents : Total:${qfmt(CO(), seen().length)} | Showing:${qfmt(CO(), allDocs.found().length)}`,
    fill: true,
    acts: [{ label: searchLabel('ebdocs'), on: onClick(advSearch) }],
    tools: drawDocTools(),
    html: allDocs.draw(),
  })
  // Placed before the letters that are already there, in the order of NEW_KEYS. The code of each
  // entry is also the document type that newDoc receives.
  LETTERS.unshift(
    ...NEW_KEYS.map(([type, label]) => ({ code: type, label: `New ${label}`, on: onClick(newDoc, type) })),
  )
  MENU_ITEMS.push({ key: 'search', label: 'Advanced search', on: onClick(advSearch) })
  // Whoever may only write purchases gets those.
  for (const side of ['sales', 'purch'] as const)
    MENU_ITEMS.push({ key: 'newDoc', label: 'New document', on: onClick(newDocPick, side) })
}
