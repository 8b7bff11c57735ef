/*
 * Shows what is still to be delivered of sales orders, line by line, and starts deliveries and
 * pick lists from there. The rows come from the open orders of the company, and each row id
 * carries the id of its order. Both row actions find the order through it, so they work on the
 * whole order and not just on the line that was clicked. A delivery opens as a draft, while a pick
 * list goes straight to print.
 */
import { qfmt } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import type { OrderLine } from '../../core/stock/orders'
import type { Doc } from '../../core/trade/documents'
import { action, onClick, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { printHTML } from '../../core/ui/output/print'
import { CO, fdate, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { type DocUse, getFor, withoutLocked } from '../../documents/access.view'
import { openDraft } from '../../documents/editor/draft.view'
import { backorders, deliverable, deliverNow, isStocked, pickRows } from './backorders'

interface OpenLine extends OrderLine {
  /** Of its order, a point, and its place there. */
  id: string
  /**
   * Kept whole, because what can be delivered depends on its other lines and on whether the
   * supplier ships it.
   */
  so: Doc
  /**
   * Missing if the line's id finds no item; the list then shows the line's description.
   */
  item?: Item
}

/**
 * An order "A" with open lines at places 0 and 2 gives the rows "A.0" and "A.2". The place keeps
 * two lines of the same item apart, and the part before the point leads back to the order.
 */
const rows = derived((company): readonly OpenLine[] =>
  backorders(company).flatMap(({ so, lines }) =>
    lines.map(line => ({ ...line, so, id: `${so.id}.${line.at}`, item: byId(company.items, line.line.itemId) })),
  ),
)

/** The order of a row, or the one that is named itself. */
const orderFor = (use: DocUse, row: string) => getFor(use, row.split('.')[0])

const soDeliver = action('soDeliver', { edit: 'sales' }, async (row: string) => {
  // The row may have been drawn a while ago, so the order is fetched anew, and the action ends
  // quietly if none is given.
  const order = await orderFor('copy', row)
  if (!order) return
  // Throws a Refusal if nothing can be delivered, so no empty draft is opened.
  const note = deliverNow(CO(), order)
  // Nothing is stored here: the note is only handed to the editor, and the message appears only if
  // that answers yes.
  if (await openDraft(() => note))
    toast(`Delivery note for what is in stock – the rest stays open on ${order.number}`, 'ok')
})

/** Prints what to take from the shelves: for one order, or for all open ones at once. */
const pickList = action('pickList', { right: 'print', view: 'stock' }, async (row = '') => {
  // The button above the list passes no row, which stands for all open orders.
  const order = row ? await orderFor('print', row) : undefined
  // With a row, this gives a list of one order, or an empty one if the order wasn't given, which
  // ends the action below. Without a row, locked orders are left out.
  const docs = row ? [order ?? []].flat() : withoutLocked(backorders(CO()).map(({ so }) => so))
  if (!docs.length) return
  const amount = (qty: number) => html`<td class="n">${qfmt(CO(), qty)}</td>`
  const drawn = pickRows(CO(), docs).map(
    ({ bin, code, name, unit, q, have, doc }) => html`
      <tr>
        <td class="whole">${bin}</td><td class="whole">${code}</td><td dir="auto">${name}</td><td>${unit}</td>${amount(q)}
        ${have === undefined ? html`<td></td>` : amount(have)}<td class="whole">${doc}</td><td></td>
      </tr>`,
  )
  const paper = html`
    <h1>Pick list</h1>
    <p>${SET().name} · ${fdate(today())} · ${docs.map(({ number }) => number).join(', ')}</p>
    <table>
      <thead>
        <tr>
          <th>Shelf / bin</th><th>Code</th><th>Item</th><th>Unit</th><th class="n">Pick</th><th class="n">In stock</th><th>For</th><th>✓</th>
        </tr>
      </thead>
      <tbody>${drawn}</tbody>
    </table>
    <div class="signs"><div>Picked by</div><div>Checked by</div></div>`
  await printHTML(paper, 'Pick list', { paper: 'A4' })
})

/** What can be delivered of a line now; nothing of what has no stock. */
const sellable = ({ so, line }: OpenLine) =>
  isStocked(CO(), so, line.itemId) ? deliverable(CO(), so, line.itemId ?? '') : null

export const backorderList = list<OpenLine>({
  key: 'back',
  title: 'Sales orders still to deliver',
  view: 'stock',
  // The company is asked for at each call, so the list doesn't hold on to an old one.
  rows: () => rows(CO()),
  columns: [
    { key: 'so', label: 'Order', kind: 'code', value: ({ so }) => so.number },
    { key: 'date', label: 'Date', kind: 'date', value: ({ so }) => so.date },
    { key: 'customer', label: 'Customer', value: ({ so }) => so.partyName, room: 2 },
    { key: 'item', label: 'Item', value: ({ item, line }) => item?.name ?? line.desc, room: 3 },
    { key: 'bin', label: 'Shelf', kind: 'code', value: ({ item }) => item?.bin, extra: true },
    { key: 'ordered', label: 'Ordered', kind: 'number', value: ({ ordered }) => ordered, extra: true },
    { key: 'done', label: 'Delivered', kind: 'number', value: ({ done }) => done, extra: true },
    {
      key: 'open',
      label: 'Still open',
      kind: 'number',
      // In base units: an order for two cartons of 12 shows 24, with the item's own unit behind
      // it.
      value: ({ open }) => open,
      draw: text => html`<b>${text}</b>`,
    },
    { key: 'unit', label: 'Unit', value: ({ item }) => item?.unit, behind: 'open' },
    {
      key: 'stock',
      label: 'In stock',
      kind: 'number',
      value: sellable,
      // The stock figure is for the item within its order, not for the line. Two lines of the same
      // item show the same number, and each is compared with its own open quantity.
      draw: (text, row) => html`<span class="${Number(sellable(row)) < row.open && 'bad'}">${text}</span>`,
      unsought: true,
    },
  ],
  actions: [
    { key: 'deliver', label: 'Deliver what is in stock', icon: 'truck', on: onClick(soDeliver, ROW) },
    { key: 'pick', label: 'Pick list', icon: 'clipboard-list', on: onClick(pickList, ROW) },
  ],
  tools: [
    () =>
      backorders(CO()).length > 0 &&
      html`<button class="btn" ${onClick(pickList)}>One pick list for all open orders (by shelf)</button>`,
  ],
  empty: 'Every sales order is fully delivered ✓',
})
