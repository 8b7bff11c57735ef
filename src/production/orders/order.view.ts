/*
 * Shows one work order in a window and offers what can be done with it in its present status.
 * woOpen keeps the order's id in a variable of this module, starts one form for all that is typed,
 * and opens the window; the buttons run actions that pass the id and the typed values on to the
 * functions that change the order. Body and footer look the order up again whenever they are
 * drawn, so they show what an action has just written. The typed values live apart from that, in
 * the form's draft.
 */
import { refusal } from '../../core/access/access'
import { stored } from '../../core/kinds/references'
import { fmtNumber, qfmt } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'
import { whName } from '../../core/stock/warehouses'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, askForGood, cancelButton, closeModal, openModal, toast, typedIsOut } from '../../core/ui/dialogs'
import { form, tableOf } from '../../core/ui/forms/form'
import { CO, counted, F, fdate, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { isMade } from '../../inventory/items/parts'
import { wcName } from '../bom/centres'
import { woExplode } from '../planning/mrp'
import { woDoneModal } from './completing.view'
import { available, woIssue, woIssued, woNeeds } from './materials'
import {
  isOpen,
  itemName,
  type OperationTime,
  qcNeeded,
  WO_ST,
  type WorkOrder,
  woCost,
  woQc,
  woRelease,
  woTime,
  woTold,
} from './orders'
import { woCancel, woDelete } from './undoing'

const EDIT = { edit: 'stock' }

/**
 * A status that WO_ST doesn't know is shown as it is stored.
 */
export const drawWoState = ({ status }: WorkOrder): Html =>
  html`<span class="pill" style="--c: ${WO_ST[status]?.color}">${WO_ST[status]?.label ?? status}</span>`

/**
 * One row of the operations table. Only minutes and quantity are typed; woTime matches them to the
 * route by position, so the rows must stay in the route's order.
 */
interface Step extends OperationTime {
  name: string
  wc: string
  planned: number
}

/** The order whose window is open, for the buttons that others add to it. */
let shown = ''
export const shownOrder = () => byId(CO().workOrders, shown)

/** What is typed in the window of an order. */
interface Typed {
  date: string
  ops: Step[]
  note: string
}

/**
 * One draft serves three parts, each drawn at its own place in the window. The second entry for a
 * key has no input of its own: it puts the buttons beside the first.
 */
const fields = form<Typed>('wo', [
  { key: 'date', label: 'Issue date', kind: 'date', part: 'issue' },
  {
    key: 'date',
    label: '',
    part: 'issue',
    // The action is declared further down, and the id changes with each window, so both have to be
    // read when this is drawn and not when the form is defined.
    draw: () => html`<div><button class="btn" ${onClick(issue, shown)}>Issue materials</button></div>`,
  },
  {
    key: 'ops',
    label: 'Operations',
    part: 'ops',
    table: tableOf<Step, Typed>(() => ({
      fields: [
        { key: 'name', label: 'Operation', draw: ({ name }) => html`<bdi>${typed(name)}</bdi>` },
        { key: 'wc', label: 'Work centre', draw: ({ wc }) => html`<bdi>${typed(wc)}</bdi>` },
        {
          key: 'planned',
          label: 'Planned min',
          kind: 'number',
          letters: 11,
          draw: ({ planned }) => html`<bdi>${qfmt(CO(), planned)}</bdi>`,
        },
        { key: 'mins', label: 'Actual min', kind: 'number', letters: 10 },
        { key: 'qty', label: 'Qty done', kind: 'number', letters: 9 },
      ],
    })),
  },
  { key: 'note', label: 'Note (required when failed)', width: 'wide', part: 'qc' },
  {
    key: 'note',
    label: '',
    part: 'qc',
    draw: () => html`
      <div class="row">
        <button class="btn" ${onClick(check, shown, true)}>Pass</button>
        <button class="btn" ${onClick(check, shown, false)}>Fail</button>
      </div>`,
  },
])

function begin({ route, ops, qty }: WorkOrder) {
  // Setup counts once, the minutes once per unit: 30 to set up and 2 each for 50 units make 130. A
  // booked 0 becomes an empty field.
  const steps = route.map(({ name, wc, setup, mins, qc }, at) => ({
    name: qc ? `${name} · QC` : name,
    wc: wc && wcName(CO(), wc),
    planned: num(setup) + num(mins) * qty,
    mins: ops[at]?.mins || '',
    qty: ops[at]?.qty || '',
  }))
  fields.start({ date: today(), ops: steps, note: '' })
}

export const woOpen = action('woOpen', { view: 'stock' }, (id = '') => {
  const order = stored(CO(), 'workOrders', id)
  // One order leads to another, and not back.
  if (shown) closeModal()
  // This has to follow closeModal, because closing the former window empties the id, and to
  // precede openModal, because the buttons in the body are drawn with it.
  shown = id
  begin(order)
  // The title is worked out once, while body and footer are functions that fetch the order anew.
  openModal(typed(woTold(CO(), order)), () => drawOrder(stored(CO(), 'workOrders', id)), {
    key: 'wo',
    wide: true,
    nofocus: true,
    footer: () => drawButtons(stored(CO(), 'workOrders', id)),
    closed() {
      shown = ''
    },
  })
})

/**
 * For an order that isn't planned any more, woRelease returns without a change.
 */
const release = action('woRelease', EDIT, (id: string) => woRelease(CO(), id))

const issue = action('woIssue', EDIT, (id: string) => {
  // False means that no material had a quantity left to issue; a shortage is thrown as a refusal
  // instead. With an empty date, woIssue takes today.
  const isDone = woIssue(CO(), id, fields.read().date)
  toast(isDone ? 'Materials issued' : 'Nothing left to issue', isDone ? 'ok' : '')
})

const saveTime = action('woOpSave', EDIT, (id: string) => {
  // The typed figures replace the booked ones and aren't added to them, which is why the form
  // starts with what is booked. The first minutes on a released order also put it in progress.
  woTime(CO(), id, fields.read().ops)
  typedIsOut()
  toast('Time saved', 'ok')
})

const check = action('woQc', EDIT, (id: string, pass: boolean) => {
  woQc(CO(), id, pass, fields.read().note)
  // Cleared after woQc has returned: a failed check without a note is refused there, and what was
  // typed stays. Date and times in the same draft are left alone.
  fields.draft().note = ''
})

const explode = action('woExplode', EDIT, (id: string) => {
  const { length } = woExplode(CO(), id)
  toast(length ? `${counted(length, 'sub-assembly work order')} made` : 'All sub-assemblies are in stock', 'ok')
})

const cancel = action('woCancel', EDIT, async (id: string) => {
  const { number } = stored(CO(), 'workOrders', id)
  const question = `Cancel ${number}? Materials already issued go back to stock.`
  if (await askConfirm(question, 'Cancel order')) woCancel(CO(), id)
})

export const woDel = action('woDel', { right: 'del', ...EDIT }, async (id: string) => {
  // Kept from before the question, so that the order is deleted in the company in which it was
  // asked about.
  const company = CO()
  const order = stored(company, 'workOrders', id)
  if (!(await askForGood(`Delete ${order.number} with all that it moved in stock?`, woTold(company, order)))) return
  woDelete(company, id)
  // The list of orders runs this action too, with no order window open or with another one, which
  // must not be closed.
  if (shown === id) closeModal()
})

function drawMaterials(order: WorkOrder): Html {
  const issued = woIssued(CO(), order)
  const open = isOpen(order)
  return html`
    <h3>Materials</h3>
    <div class="tbl">
      <table>
        <thead><tr><th>Component</th><th class="n">Needed</th><th class="n">Issued</th><th class="n">In stock</th></tr></thead>
        <tbody>
          ${[...woNeeds(order)].map(([id, need]) => {
            const there = available(CO(), id, today(), order.wh)
            const item = byId(CO().items, id)
            const isShort = open && item?.track && there < need - (issued.get(id) ?? 0)
            return html`
              <tr>
                <td dir="auto">${typed(itemName(CO(), id))}${isMade(item) && html` <span class="muted small">made here</span>`}</td>
                <td class="n">${qfmt(CO(), need)} <span class="muted small">${typed(item?.unit)}</span></td>
                <td class="n">${qfmt(CO(), issued.get(id))}</td>
                <td class="n ${isShort && 'bad'}">${item?.track ? qfmt(CO(), there) : '–'}</td>
              </tr>`
          })}
        </tbody>
      </table>
    </div>
    ${open && order.status !== 'planned' && fields.draw('issue')}`
}

/**
 * Past checks stay readable on a closed order, but the note and its buttons go.
 */
const drawChecks = ({ qc, status }: WorkOrder): Html => html`
  <h3>Quality check</h3>
  ${qc.map(
    ({ date, pass, by, note }) => html`
      <p>
        ${fdate(date)} · <b class="${pass ? 'good' : 'bad'}">${pass ? 'Passed' : 'Failed'}</b> ${by && html`· <bdi>${typed(by)}</bdi>`} ${note && html`· <bdi>${typed(note)}</bdi>`}
      </p>`,
  )}
  ${isOpen({ status }) && fields.draw('qc')}`

function drawLots(order: WorkOrder): Html {
  // False for those who may not see costs, which drops the whole paragraph. Materials and labour
  // are totals over all lots, while the unit cost is an average weighted by good units: 6 at 10
  // and 4 at 12 give 10.80, or 8% above a standard of 10.
  const cost = !refusal({ right: 'cost' }) && woCost(order)
  // Without a standard, or with one of 0, the comparison is left out, so nothing is divided by 0.
  const std = order.std?.unit
  const beside = order.outputs.flatMap(({ by = [] }) => by).reduce((sum, { value }) => sum + value, 0)
  return html`
    <h3>Made</h3>
    ${
      cost &&
      html`
        <p>
          Materials <b>${money(cost.mat)}</b> + labour & machines <b>${money(cost.conv)}</b>
          ${beside > 0 && html`− by-products <b>${money(beside)}</b>`} → <b>${money(cost.unit)}</b> per unit
          ${std && `(standard ${money(std)}, ${fmtNumber(CO(), ((cost.unit - std) / std) * 100, 1)}%)`}
        </p>`
    }
    ${order.outputs.map(
      ({ date, good, scrap, batch, serials, by = [] }) => html`
        <p class="muted">
          ${fdate(date)} · ${qfmt(CO(), good)} good, ${qfmt(CO(), scrap)} scrap
          ${by.map(({ itemId, qty }) => html`· <bdi>${typed(`${itemName(CO(), itemId)} × ${qfmt(CO(), qty)}`)}</bdi>`)}
          ${batch && html`· batch ${typed(batch)}`} ${serials.length > 0 && html`· serials ${typed(serials.join(', '))}`}
        </p>`,
    )}`
}

const drawChildren = (children: readonly WorkOrder[]): Html => html`
  <h3>Sub-assembly orders</h3>
  ${children.map(
    child => html`
      <p><button class="link" ${onClick(woOpen, child.id)}>${child.number}</button> · <bdi>${typed(itemName(CO(), child.itemId))} × ${qfmt(CO(), child.qty)}</bdi> ${drawWoState(child)}</p>`,
  )}`

function drawOrder(order: WorkOrder): Html {
  const { id, due, wh, note, route, qc, outputs } = order
  // These are direct children only; their own sub-orders appear once they are opened.
  const children = allBy(CO().workOrders, 'parent', id)
  return html`
    <p>${drawWoState(order)} ${html`needed by ${fdate(due)}`} ${F('wh') && html`· <bdi>${typed(whName(CO(), wh))}</bdi>`} ${note && html`· <bdi>${typed(note)}</bdi>`}</p>
    ${drawMaterials(order)}
    ${
      route.length > 0 &&
      html`
        <div class="stack">
          <fieldset ${!isOpen(order) && 'disabled'}>${fields.draw('ops')}</fieldset>
          ${isOpen(order) && html`<div><button class="btn" ${onClick(saveTime, id)}>Save time</button></div>`}
        </div>`
    }
    ${(qcNeeded(order) || qc.length > 0) && drawChecks(order)}
    ${outputs.length > 0 && drawLots(order)}
    ${children.length > 0 && drawChildren(children)}`
}

/**
 * A planned order can be released but not completed; a released or begun one can be completed.
 * Once it is done or cancelled, just Close remains.
 */
function drawButtons(order: WorkOrder): Html {
  const { id, status, bom } = order
  const open = isOpen(order)
  return html`
    ${cancelButton('Close')}
    ${open && html`<button class="btn" ${onClick(cancel, id)}>Cancel order</button>`}
    ${
      open &&
      bom.some(({ itemId }) => isMade(byId(CO().items, itemId))) &&
      html`<button class="btn" ${onClick(explode, id)}>Plan sub-assemblies</button>`
    }
    ${status === 'planned' && html`<button class="btn pri" ${onClick(release, id)}>Release</button>`}
    ${open && status !== 'planned' && html`<button class="btn pri" ${onClick(woDoneModal, id)}>Complete</button>`}`
}
