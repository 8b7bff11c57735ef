/*
 * Draws a board of the orders on the floor, with buttons by which workers start, pause, resume and
 * finish operations. A tap notes an event through floorEv; the board keeps no state of its own for
 * operations but asks opState for state and minutes whenever it is drawn. Pausing and finishing
 * first open a dialog, for the reason and the quantity, and a second action notes the event.
 * POSSIBLE decides which buttons an operation gets. Long boards are drawn in portions, and a
 * recurring job draws the page again so that running times move on.
 */
import { JOBS } from '../../core/jobs'
import { stored } from '../../core/kinds/references'
import { action, onClick, onEnd } from '../../core/ui/actions'
import { cancelButton, closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { inRow } from '../../core/ui/facts'
import { form } from '../../core/ui/forms/form'
import { type IconName, icon } from '../../core/ui/icons'
import { showList } from '../../core/ui/list/tabs'
import { renderSoon } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'
import { wcName } from '../bom/centres'
import { woOpen } from '../orders/order.view'
import { type WorkOrder, woTold } from '../orders/orders'
import { woCard } from './jobcard.view'
import {
  type FloorEvent,
  floorEv,
  fmtMin,
  MF_DOWN,
  type OperationState,
  onFloor,
  opState,
  POSSIBLE,
} from './operations'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** How many orders the board shows. */
    floorDrawn?: number
  }
}

const EDIT = { edit: 'stock' }
/**
 * Orders drawn at first, and how many more are added at a time.
 */
const FIRST = 30

const start = action('flStart', EDIT, (id: string, at: number) => {
  floorEv(CO(), id, at, 'start')
})
const resume = action('flResume', EDIT, (id: string, at: number) => {
  floorEv(CO(), id, at, 'resume')
})

/**
 * The second step of a pause, run by the button of a reason. Should floorEv refuse the event, the
 * dialog stays open, as closing comes after it.
 */
const pauseFor = action('flPauseGo', EDIT, (id: string, at: number, reason: string) => {
  floorEv(CO(), id, at, 'pause', { reason })
  closeModal(true)
})

/**
 * Notes nothing yet: the operation runs on until a reason is tapped, and cancelling leaves it
 * running.
 */
const pause = action('flPause', EDIT, (id: string, at: number) => {
  const reasons = () => html`
    <div class="taps">${MF_DOWN.map(reason => html`<button class="btn" ${onClick(pauseFor, id, at, reason)}>${reason}</button>`)}</div>`
  openModal('Pause – why?', reasons, { footer: cancelButton })
})

const doneForm = form<{ qty: Figure }>('flDone', [{ key: 'qty', label: 'Quantity done', kind: 'number' }])

const finishNow = action('flFinishGo', EDIT, (id: string, at: number) => {
  // A negative or empty quantity counts as 0, so finishing can't take away pieces that were
  // counted before.
  floorEv(CO(), id, at, 'finish', { qty: Math.max(0, num(doneForm.read().qty)) })
  closeModal(true)
})

const finish = action('flFinish', EDIT, (id: string, at: number) => {
  // Proposes what is left of the order: with 50 ordered and 30 counted it is 20. If more than the
  // order was counted, it proposes 0.
  const { qty, ops } = stored(CO(), 'workOrders', id)
  // What is run again was counted already.
  doneForm.start({ qty: Math.max(0, qty - num(ops[at]?.qty)) })
  openModal(`Finish operation ${at + 1}`, doneForm.draw, { footer: mainButton('Finish', onClick(finishNow, id, at)) })
})

/**
 * Keyed by the kinds of event, so a new kind won't compile until it has a button here.
 */
const BUTTONS: Record<FloorEvent['ev'], { label: string; picture: IconName; run: typeof start }> = {
  start: { label: 'Start', picture: 'play', run: start },
  pause: { label: 'Pause', picture: 'pause', run: pause },
  resume: { label: 'Resume', picture: 'play', run: resume },
  finish: { label: 'Finish', picture: 'check', run: finish },
}

const STATES: Record<OperationState['state'], { label: string; color: string }> = {
  idle: { label: 'Not started', color: '#64748b' },
  running: { label: 'Running', color: '#15803d' },
  paused: { label: 'Paused', color: '#b45309' },
  done: { label: 'Done', color: '#2563eb' },
}

/**
 * Draws one step of the route; the place in the route also finds its events and its booked time,
 * so it must be the index and not the number shown, which is one higher.
 */
function drawOperation(order: WorkOrder, at: number): Html {
  const { name, wc, setup, mins } = order.route[at] as WorkOrder['route'][number]
  const { state, run, down, last } = opState(order, at)
  const { label, color } = STATES[state]
  const told = [
    wc && typed(wcName(CO(), wc)),
    `planned ${fmtMin(num(setup) + num(mins) * order.qty)}`,
    `run ${fmtMin(run)}`,
    down > 0 && `stopped ${fmtMin(down)}`,
  ]
  // Each event has a button of its own: the second half of a double tap doesn't press the one that takes its place.
  const id = `op-${order.id}-${at}`
  // The reason is shown only while paused; a pause noted without one is told as "Other".
  return html`
    <li id="${id}">
      <div>
        <b dir="auto">${at + 1}. ${name ? typed(name) : 'Operation'}</b>
        <span class="pill" style="--c: ${color}">${label}${state === 'paused' && ` – ${last?.reason ?? 'Other'}`}</span>
        <p class="muted">${inRow(told)}</p>
      </div>
      ${POSSIBLE[state].map(ev => {
        const { label, picture, run } = BUTTONS[ev]
        return html`<button id="${id}-${ev}" class="btn" ${onClick(run, order.id, at)}>${icon(picture)} ${label}</button>`
      })}
    </li>`
}

const drawOrder = (order: WorkOrder): Html => html`
  <section id="floor-${order.id}">
    <h2 dir="auto">${typed(woTold(CO(), order))}</h2>
    <ul>${order.route.map((_, at) => drawOperation(order, at))}</ul>
    ${!order.route.length && html`<p class="muted">No routing – add operations in BOM & routing.</p>`}
    <div class="row">
      <button class="btn quiet" ${onClick(woOpen, order.id)}>Open work order</button>
      <button class="btn quiet" ${onClick(woCard, order.id)}>Job card</button>
    </div>
  </section>`

/**
 * The number lies in the screen state and not in the page, so drawing again keeps the portions
 * already opened.
 */
const drawn = () => S.floorDrawn ?? FIRST
const more = action('floorMore', {}, () => {
  S.floorDrawn = drawn() + FIRST
})

function drawBoard(): Html {
  const orders = onFloor(CO())
  if (!orders.length)
    return html`
      <div class="empty">
        <p>No released work orders. Release a work order to start it here.</p>
        <button class="btn" ${onClick(showList, 'mfg', 'wo')}>Work orders</button>
      </div>`
  // The end of the list calls for more only while orders are left over. With 70 orders the board
  // shows 30, then 60, then all 70, and then the handler is gone.
  return html`<div class="floor" id="floor" ${drawn() < orders.length && onEnd(more)}>${orders.slice(0, drawn()).map(drawOrder)}</div>`
}

/** What the workshop works on, for fingers. */
export const floor = { draw: (head: Html) => html`<section class="card">${head}${drawBoard()}</section>` }

/**
 * Draws again only while the board is on the page, so other screens aren't redrawn for the sake of
 * its clock.
 */
export function install() {
  // Its times go on.
  JOBS.push({ key: 'floorClock', every: 30, run: () => document.getElementById('floor') && renderSoon() })
}
