/*
 * Lists what is still open on blanket orders and turns a call-off into a draft purchase order. A
 * row leads to `blanketCall`, which fills the form `calling` and opens it; `make` reads that form,
 * has `callOff` check the quantities and opens the result in the editor. Both actions share the
 * one form, so `make` relies on `blanketCall` having started it. `install` adds the fields of a
 * blanket order to the document editor and the list to the stock tabs.
 */
import { Refusal } from '../core/access/access'
import { derived } from '../core/records/derived'
import type { Doc } from '../core/trade/documents'
import { action, onClick, ROW } from '../core/ui/actions'
import { mainButton, openModal } from '../core/ui/dialogs'
import { form, tableOf } from '../core/ui/forms/form'
import { list } from '../core/ui/list/list'
import { CO } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html, typed } from '../core/values/html'
import type { Figure } from '../core/values/values'
import { getFor } from '../documents/access.view'
import { openDraft } from '../documents/editor/draft.view'
import { editorCards } from '../documents/editor/editor.view'
import { docFields, docForm } from '../documents/editor/fields.view'
import { stockTabs } from '../inventory/stock.view'
import { type BlanketLineStatus, blanketOpen, blanketOrders, callOff } from './blanket'
import { BUYING } from './buying'
import { amount } from './receipts.view'

/**
 * One line of the dialog. `at` is its place on the blanket order and has no column, but has to
 * stay in the row: `make` finds the line again by it.
 */
interface CallLine {
  at: number
  desc: string
  unit: string
  left: number
  qty: Figure
}

const calling = form<{ lines: CallLine[] }>('call', [
  {
    key: 'lines',
    label: 'Goods',
    table: tableOf<CallLine, { lines: CallLine[] }>(() => ({
      fields: [
        { key: 'desc', label: 'Item', draw: ({ desc }) => html`<bdi>${typed(desc)}</bdi>` },
        {
          key: 'left',
          label: 'Still open',
          kind: 'number',
          letters: 14,
          draw: ({ left, unit }) => amount(left, unit),
        },
        { key: 'qty', label: 'Call off now', kind: 'number', letters: 12 },
      ],
    })),
  },
])

const make = action('blanketMake', BUYING, async (id: string) => {
  const blanket = await getFor('copy', id)
  if (!blanket) return
  // Keyed by place, as `callOff` expects: 5 of the line at 0 and 3 of the line at 2 give `{ 0: 5,
  // 2: 3 }`. Lines left at zero are skipped there.
  const wanted = Object.fromEntries(calling.read().lines.map(({ at, qty }) => [at, qty]))
  // Works out anew what is open, so whatever was ordered while the dialog stood open counts, and
  // too much is refused.
  const order = callOff(CO(), blanket, wanted)
  await openDraft(() => order)
})

const blanketCall = action('blanketCall', BUYING, async (row: string) => {
  // A row's id is the order's id, a space and the place of the line, so "po7 2" gives "po7". The
  // place is dropped on purpose: the dialog offers all open lines of that order, not just the one
  // clicked.
  const id = row.split(' ')[0] ?? ''
  const blanket = await getFor('copy', id)
  if (!blanket) return
  // Starts with all that is left: of 100 agreed and 40 called off, 60 are proposed. Lines with
  // nothing left drop out, yet the others keep their place from the order, so `at` may have gaps.
  const lines = blanketOpen(CO(), blanket).flatMap(({ at, left, line: { desc = '', unit = '' } }) =>
    left > 0 ? { at, desc, unit, left, qty: left } : [],
  )
  if (!lines.length) throw new Refusal('Nothing to call off')
  calling.start({ lines })
  openModal(`Call-off from ${blanket.number}`, calling.draw, {
    wide: true,
    footer: mainButton('Make purchase order', onClick(make, id)),
  })
})

interface BlanketRow extends BlanketLineStatus {
  id: string
  blanket: Doc
}

/**
 * An order gives a row for each of its lines, so its id alone would repeat; the place makes it
 * unique. `blanketCall` takes this id apart again, so the space between has to stay.
 */
const lines = derived((company): readonly BlanketRow[] =>
  blanketOrders(company).flatMap(blanket =>
    blanketOpen(company, blanket).map(line => ({ ...line, id: `${blanket.id} ${line.at}`, blanket })),
  ),
)

const blankets = list<BlanketRow>({
  key: 'blankets',
  title: 'Blanket orders',
  view: ['stock', 'purch'],
  rows: () => lines(CO()),
  columns: [
    { key: 'number', label: 'Blanket order', kind: 'code', value: ({ blanket }) => blanket.number },
    { key: 'supplier', label: 'Supplier', value: ({ blanket }) => blanket.partyName },
    {
      key: 'to',
      label: 'Valid until',
      kind: 'date',
      value: ({ blanket }) => blanket.blanketTo,
      // Dates are compared as text, which works because year, month and day stand in that order.
      // An order that is valid until today isn't marked yet.
      draw: (text, { blanket }) => html`<span class="${(blanket.blanketTo ?? '') < today() && 'bad'}">${text}</span>`,
    },
    { key: 'item', label: 'Item', value: ({ line }) => line.desc, room: 2 },
    { key: 'unit', label: 'Unit', value: ({ line }) => line.unit, behind: 'item' },
    { key: 'agreed', label: 'Agreed', kind: 'number', value: ({ agreed }) => agreed },
    { key: 'called', label: 'Called off', kind: 'number', value: ({ called }) => called },
    { key: 'left', label: 'Still open', kind: 'number', value: ({ left }) => left, draw: text => html`<b>${text}</b>` },
  ],
  actions: [
    { key: 'call', label: 'Call-off', icon: 'file-plus', on: onClick(blanketCall, ROW), when: ({ left }) => left > 0 },
  ],
  buttons: ['call'],
  foot: 'A blanket order fixes price and total quantity with a supplier; each delivery is a normal purchase order “called off” from it. Blanket orders are not counted as stock on order in production planning – only the call-offs are.',
  empty: 'No blanket orders yet. Make a Purchase Order and tick “Blanket order” on it.',
})

/**
 * An order that came from another document can't become a blanket order. `callOff` sets `from` on
 * what it makes, so a call-off gets no such card.
 */
const mayAgree = ({ type, from }: Doc) => type === 'PO' && !from

export function install() {
  // Both fields carry the part `blanket`, by which the card below draws them. The date is asked
  // for once the box is ticked, by the same test for `true` with which `blanketOrders` picks its
  // documents.
  docFields.push(
    {
      key: 'blanket',
      label: 'Blanket order – agreed quantity and price; deliveries are called off later as separate purchase orders',
      kind: 'checkbox',
      width: 'full',
      part: 'blanket',
    },
    { key: 'blanketTo', label: 'Valid until', kind: 'date', part: 'blanket', when: ({ blanket }) => blanket === true },
  )
  editorCards.push(
    doc =>
      mayAgree(doc) &&
      html`<section class="card w6"><header><h2>Blanket order</h2></header><div class="in">${docForm.draw('blanket')}</div></section>`,
  )
  stockTabs.push({ key: 'blanket', title: 'Blanket orders', list: blankets })
}
