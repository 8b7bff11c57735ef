/*
 * Shows requisitions on screen: the list, the dialog to write one, the read-only view, and the
 * steps to approve, reject, order or ask for quotes. A click in the list hands the row's id to an
 * action, which looks the record up afresh and leaves the rules to the functions in the
 * requisitions module. The conditions on the buttons only decide what is offered; the state is
 * checked again when the action runs. The supplier form is shared between the dialog that opens it
 * and the button that reads it, so it must be started before it is drawn.
 */
import { isAdmin } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { plain, qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { type Doc, heldAs } from '../core/trade/documents'
import { action, onClick, ROW } from '../core/ui/actions'
import { askText, cancelButton, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { drawFacts } from '../core/ui/facts'
import { form } from '../core/ui/forms/form'
import { recordDialog } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { CO, fdate } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { preview } from '../documents/output/preview.view'
import { BUYING, told } from './buying'
import { rfqFromReq } from './quotations'
import { showRfq } from './quotations.view'
import { newReq, type PurchaseRequisition, REQ_ST, reqDecide, reqSave, reqToPO } from './requisitions'
import { wantedTable } from './wanted.view'

type Req = PurchaseRequisition

/**
 * The new order may itself need approval, whatever was decided about the requisition, and then the
 * message says so.
 */
export const tellOrder = (order: Doc) =>
  toast(`${order.number} made${heldAs(order) === 'pending' ? ' – it waits for approval' : ''}`, 'ok')

export const reqDialog = recordDialog('purchReqs', {
  key: 'req',
  wide: true,
  blank: newReq,
  title: ({ number }) => (number ? `Edit requisition ${number}` : 'New purchase requisition'),
  fields: [
    { key: 'dept', label: 'Department / project' },
    { key: 'needBy', label: 'Needed by', kind: 'date' },
    { key: 'reason', label: 'Why it is needed', width: 'full' },
    { key: 'lines', label: 'What is needed', table: wantedTable(true) },
  ],
  save: 'Send for approval',
  // `reqSave` returns the stored record with its number and cleaned lines. Copying it into the
  // draft is what lets `told` below read the number; without it, a new requisition would be
  // announced with an empty one.
  store(company, draft) {
    // The message names the number that it got.
    Object.assign(draft, reqSave(company, draft))
    return undefined
  },
  told: ({ number }) => `${number} sent for approval`,
})

/**
 * The same demand that `reqDecide` makes, here so that the action itself is bound to it too.
 */
const DECIDING = { admin: 'Only an Admin can approve or reject a requisition' }

/**
 * Approving happens at once. Rejecting first asks for a reason, and nothing is stored until `act`
 * runs with it; an empty reason is refused by `reqDecide`.
 */
const decide = action('reqDecide', DECIDING, (id: string, yes: boolean) => {
  if (yes) {
    reqDecide(CO(), id, true)
    return toast('Approved', 'ok')
  }
  askText(`Reject ${stored(CO(), 'purchReqs', id).number}`, 'Reason', 'Reject', {
    act(reason) {
      reqDecide(CO(), id, false, reason)
      toast('Rejected', 'ok')
    },
  })
})

const ordering = form<{ supplierId: string }>('reqPO', [
  { key: 'supplierId', label: 'Supplier', of: ['suppliers'], width: 'full' },
])

/**
 * The order is made before the dialog closes. If `reqToPO` refuses, for instance because no
 * supplier was chosen, the lines after it don't run, so the dialog isn't closed and no success is
 * announced.
 */
const reqPO = action('reqPO', BUYING, (id: string) => {
  const order = reqToPO(CO(), id, ordering.read().supplierId)
  closeModal(true)
  tellOrder(order)
})

const reqPOModal = action('reqPOModal', BUYING, (id: string) => {
  // The first line whose item has a usual supplier decides what is filled in. With lines for a
  // free description, an item of supplier A and an item of supplier B, the form starts with A.
  // Where none has one, it starts empty and the user must choose.
  const { number, lines } = stored(CO(), 'purchReqs', id)
  // Where one of the items is bought as a rule.
  const supplierId = lines.map(({ itemId }) => byId(CO().items, itemId)?.supplierId).find(Boolean) ?? ''
  // Sets the form's values before `body` draws it, so a supplier chosen for an earlier requisition
  // doesn't linger.
  ordering.start({ supplierId })
  const body = () => html`
    ${ordering.draw()}
    <p class="muted">The order is made with the requisition’s quantities and estimated prices – open it under Purchases to change prices before sending.</p>`
  openModal(`Purchase order from ${number}`, body, { footer: mainButton('Make purchase order', onClick(reqPO, id)) })
})

/**
 * The request for quotes is made first, then shown by the id that it got.
 */
const askQuotes = action('rfqFromReq', BUYING, (id: string) => showRfq(rfqFromReq(CO(), id).id))

/**
 * A status that isn't in the table is shown as if it were pending, so the label and colour always
 * exist. This is for display only: `isPending` and `isApproved` look at the raw status, so such a
 * record gets none of their buttons.
 */
const statusOf = ({ status }: Req) => REQ_ST[status] ?? REQ_ST.pending
const drawStatus = (req: Req) =>
  html`<span class="pill" style="--c: ${statusOf(req).color}">${statusOf(req).label}</span>`
/**
 * Gives nothing when no order was made, and also when the order can no longer be found.
 */
const orderOf = ({ poId }: Req) => byId(CO().docs, poId)

/**
 * Facts without a value are passed on as empty ones, such as the decision while the requisition
 * still waits. What people wrote goes through `typed`. Line amounts are worked out here from
 * quantity and price, while the total is the stored one from the last save.
 */
function drawReq(req: Req): Html {
  const { date, by, dept, needBy, reason, lines, total, decidedBy, decidedOn, why } = req
  const facts: Parameters<typeof drawFacts>[0] = [
    ['Date', fdate(date)],
    ['Asked by', typed([by, dept].filter(Boolean).join(' · '))],
    ['Needed by', fdate(needBy)],
    ['Why it is needed', reason && typed(reason)],
    ['Decided by', decidedBy && html`${typed(decidedBy)} · ${fdate(decidedOn)}`],
    ['Reason', why && typed(why)],
    ['Order', orderOf(req)?.number],
  ]
  return html`
    <p>${drawStatus(req)}</p>
    ${drawFacts(facts)}
    <div class="tbl">
      <table>
        <thead><tr><th>Item</th><th class="n">Qty</th><th class="n">Est. price</th><th class="n">Estimate</th></tr></thead>
        <tbody>${lines.map(
          ({ desc, qty, price }) => html`
            <tr><td dir="auto">${typed(desc)}</td><td class="n">${qfmt(CO(), qty)}</td><td class="n">${plain(CO(), price)}</td><td class="n">${plain(CO(), num(qty) * num(price))}</td></tr>`,
        )}</tbody>
        <tfoot><tr><td>Total</td><td></td><td></td><td class="n">${plain(CO(), total)}</td></tr></tfoot>
      </table>
    </div>`
}

/**
 * The body is a function that fetches the record on each drawing, so a redraw shows its present
 * state and not the one it had when the window was opened. The title is read just once.
 */
const reqOpen = action('reqOpen', { view: 'purch' }, (id: string) =>
  openModal(stored(CO(), 'purchReqs', id).number, () => drawReq(stored(CO(), 'purchReqs', id)), {
    footer: () => cancelButton('Close'),
  }),
)

const showOrder = action('reqOrder', { view: 'purch' }, (id: string) => preview(stored(CO(), 'purchReqs', id).poId))

const isPending = ({ status }: Req) => status === 'pending'
const isApproved = ({ status }: Req) => status === 'approved'

/**
 * The four `buttons` name actions from the list above them by key, so renaming a key there means
 * renaming it here. Their conditions follow the states: pending ones can be decided or edited,
 * approved ones can be ordered or sent out for quotes.
 */
export const requisitions = list<Req>({
  key: 'reqs',
  title: 'Requisitions',
  of: 'purchReqs',
  rows: () => CO().purchReqs,
  // Highest number first, which puts the latest requests on top.
  order: () => ({ by: 'number', down: true }),
  columns: [
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date, extra: true },
    { key: 'by', label: 'Asked by', value: ({ by }) => by },
    { key: 'dept', label: 'Department', value: ({ dept }) => dept, behind: 'by' },
    { key: 'for', label: 'For', value: ({ lines }) => told(CO(), lines), room: 3 },
    { key: 'total', label: 'Estimate', kind: 'money', value: ({ total }) => total, total: true },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The value is the readable label and not the key, so that the column's text agrees with the
      // pill drawn for it.
      value: req => statusOf(req).label,
      words: true,
      draw: (_, req) => drawStatus(req),
    },
    { key: 'why', label: 'Reason', value: ({ why }) => why, behind: 'status' },
    { key: 'order', label: 'Order', kind: 'code', value: req => orderOf(req)?.number, extra: true },
  ],
  add: () => ({ label: '+ Requisition', on: onClick(reqDialog.open) }),
  actions: [
    { key: 'view', label: 'View', icon: 'eye', on: onClick(reqOpen, ROW) },
    {
      key: 'ok',
      label: 'Approve',
      icon: 'check',
      on: onClick(decide, ROW, true),
      // `true` in the click above becomes `yes` in `decide`; the Reject button passes `false` to
      // the same action.
      when: req => isAdmin() && isPending(req),
    },
    { key: 'no', label: 'Reject', icon: 'x', on: onClick(decide, ROW, false), when: isPending },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(reqDialog.open, ROW), when: isPending },
    { key: 'order', label: 'Make order', icon: 'shopping-cart', on: onClick(reqPOModal, ROW), when: isApproved },
    { key: 'quotes', label: 'Ask for quotes', icon: 'clipboard-list', on: onClick(askQuotes, ROW), when: isApproved },
    {
      key: 'made',
      label: 'Show the order',
      icon: 'move-up-right',
      on: onClick(showOrder, ROW),
      // Asks for the order itself and not for the status 'ordered', so the button is gone when the
      // order can't be found.
      when: req => Boolean(orderOf(req)),
    },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(reqDialog.del, ROW) },
  ],
  buttons: ['ok', 'no', 'order', 'quotes'],
  open: 'view',
  empty:
    'No requisitions yet. Staff ask here for what they need; the Admin approves; then it becomes a purchase order.',
})
