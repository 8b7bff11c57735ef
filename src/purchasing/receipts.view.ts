/*
 * Records what arrived for purchase orders, and lists, shows and removes these receipts. The form
 * starts with an order that still waits for goods and proposes all that is missing; choosing
 * another order builds the lines anew. What was typed goes to grnSave, which checks it against the
 * order and refuses or stores it. Nothing here changes an order: what is left of it is worked out
 * from the receipts, so saving or removing one is enough.
 */
import { Refusal } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { said } from '../core/language/language'
import { APART, END } from '../core/language/words'
import { qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { action, onClick, ROW } from '../core/ui/actions'
import { askForGood, cancelButton, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { drawFacts } from '../core/ui/facts'
import { form, tableOf } from '../core/ui/forms/form'
import { list } from '../core/ui/list/list'
import { CO, fdate } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html, typed } from '../core/values/html'
import { type Figure, num } from '../core/values/values'
import { withoutLocked } from '../documents/access.view'
import { isLocked } from '../documents/files/password'
import { toQty } from './arrived'
import { BUYING, told } from './buying'
import { supplierName } from './quotations.view'
import {
  type GoodsReceipt,
  grnDel,
  grnSave,
  poReceived,
  type ReceiptEntry,
  stillOnOrder,
  waitingOrders,
} from './receipts'

/**
 * One row of the table that is typed into. Of its fields grnSave reads only line and qty; the
 * others are there to be compared with them.
 */
interface Awaited {
  /** The place of the line on the order. */
  line: number
  desc: string
  unit: string
  ordered: number
  before: number
  qty: Figure
}

type ReceiptDraft = ReceiptEntry & { lines: Awaited[] }

/** What is offered of documents with the newest first: for older ones hardly anything comes any more. */
export const newest = (docs: readonly Doc[]) =>
  docs
    .slice(0, 200)
    .map(
      ({ id, number, partyName, date }) =>
        [id, typed(`${number} · ${partyName} · ${APART}${said(fdate(date))}${END}`)] as const,
    )

/** A quantity in a table that is typed into. */
export const amount = (qty: number, unit: string) =>
  html`<bdi>${qfmt(CO(), qty)} <span class="muted small">${typed(unit)}</span></bdi>`

const fields = form<ReceiptDraft>('grn', [
  {
    key: 'poId',
    label: 'Purchase order',
    width: 'full',
    // Whoever opened a locked one finds it here, too.
    options: () => newest(waitingOrders(CO()).filter(order => !isLocked(order))),
    // Quantities typed for the order chosen before are replaced too, since line counts the places
    // on one order only.
    changed(draft) {
      draft.lines = awaited(draft.poId)
    },
  },
  { key: 'date', label: 'Date received', kind: 'date' },
  { key: 'dn', label: 'Supplier delivery note no.' },
  {
    key: 'lines',
    label: 'Goods',
    table: tableOf<Awaited, ReceiptDraft>(() => ({
      fields: [
        { key: 'desc', label: 'Item', draw: ({ desc }) => html`<bdi>${typed(desc)}</bdi>` },
        {
          key: 'ordered',
          label: 'Ordered',
          kind: 'number',
          letters: 12,
          draw: ({ ordered, unit }) => amount(ordered, unit),
        },
        {
          key: 'before',
          label: 'Received before',
          kind: 'number',
          letters: 14,
          draw: ({ before, unit }) => amount(before, unit),
        },
        { key: 'qty', label: 'Received now', kind: 'number', letters: 12 },
      ],
    })),
  },
  { key: 'more', label: 'Accept more than ordered', kind: 'checkbox', width: 'full' },
])

/** The lines of an order, as if all that is missing had come. */
function awaited(poId: string): Awaited[] {
  const order = byId(CO().docs, poId)
  if (!order) return []
  const [received, left] = [poReceived(CO(), order), stillOnOrder(CO(), order)]
  // A line without a quantity is left out, but line still holds its place on the order, by which
  // grnSave finds it again. Of 10 ordered with 4 received, before is 4 and 6 is proposed. Where
  // nothing is left the field is empty, so that a line already complete isn't received twice by
  // just saving.
  return order.lines.flatMap(({ desc = '', unit = '', qty }, line) =>
    num(qty) > 0
      ? { line, desc, unit, ordered: toQty(num(qty)), before: received[line] ?? 0, qty: left[line] || '' }
      : [],
  )
}

/**
 * A refusal from grnSave leaves the dialog open with what was typed, because closing comes after
 * it.
 */
const save = action('grnSave', BUYING, () => {
  const { number } = grnSave(CO(), fields.read())
  closeModal(true)
  toast(`${number} saved`, 'ok')
})

export const grnModal = action('grnModal', BUYING, () => {
  // Takes the first of the orders that withoutLocked leaves, and waitingOrders has the newest
  // first. With none the dialog doesn't open, as there would be nothing to enter.
  const [order] = withoutLocked(waitingOrders(CO()))
  if (!order) throw new Refusal('No purchase order is waiting for goods')
  fields.start({ poId: order.id, date: today(), dn: '', more: false, lines: awaited(order.id) })
  openModal('Goods received note', fields.draw, { wide: true, footer: mainButton('Save', onClick(save)) })
})

const open = action('grnOpen', { view: 'purch' }, (id: string) => {
  // Order number, descriptions and units are the receipt's own copies and stay as they were on
  // that day. The supplier's name is looked up, so a later change of it shows here.
  const { number, date, poNo, supplierId, dn, by, lines } = stored(CO(), 'grns', id)
  const body = () => html`
    ${drawFacts([
      ['Date received', fdate(date)],
      ['Purchase order', poNo],
      ['Supplier', typed(supplierName(supplierId))],
      ['Supplier delivery note no.', dn && typed(dn)],
      ['Entered by', by && typed(by)],
    ])}
    <div class="tbl">
      <table>
        <thead><tr><th>Item</th><th class="n">Received</th></tr></thead>
        <tbody>${lines.map(
          ({ desc, qty, unit = '' }) =>
            html`<tr><td dir="auto">${typed(desc)}</td><td class="n">${amount(qty, unit)}</td></tr>`,
        )}</tbody>
      </table>
    </div>`
  openModal(number, body, { footer: () => cancelButton('Close') })
})

/**
 * Removing a receipt puts its quantities back on order, since poReceived adds up the receipts that
 * exist. With 10 ordered and receipts of 4 and 6, removing the second makes the order wait for 6
 * again.
 */
const del = action('grnDel', { right: 'del', ...BUYING }, async (id: string) => {
  // Kept from before the question, so that the answer applies to the company in which it was
  // asked.
  const company = CO()
  // A receipt that is already gone gives no number, so nothing is asked. grnDel looks it up once
  // more, as it may vanish while the question is open.
  const { number, poNo } = byId(company.grns, id) ?? {}
  if (number && (await askForGood(`Remove ${number}?`, poNo))) grnDel(company, id)
})

export const receipts = list<GoodsReceipt>({
  key: 'grns',
  title: 'Goods received',
  of: 'grns',
  rows: () => CO().grns,
  order: () => ({ by: 'number', down: true }),
  columns: [
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'order', label: 'Order', kind: 'code', value: ({ poNo }) => poNo },
    { key: 'supplier', label: 'Supplier', value: ({ supplierId }) => supplierName(supplierId) },
    { key: 'lines', label: 'Received', value: ({ lines }) => told(CO(), lines), room: 3 },
    { key: 'dn', label: 'Delivery note', kind: 'code', value: ({ dn }) => dn },
    { key: 'by', label: 'By', value: ({ by }) => by, extra: true },
  ],
  add: () => ({ label: '+ Goods received note', on: onClick(grnModal) }),
  actions: [
    { key: 'view', label: 'View', icon: 'eye', on: onClick(open, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(del, ROW) },
  ],
  foot: 'A goods received note does not change stock – stock comes in with the purchase bill. It is the proof used by three-way matching.',
  empty: 'None yet. Record what arrived against a purchase order – the bill is then checked against it.',
})
