/*
 * Draws the dialog of one subscription and carries out what its buttons ask for. Its sections
 * share a single form, entry, which is filled before the dialog opens and again after each change
 * made through change. Such an action reads the form, lets changeSub alter and store a copy, and
 * then reports the outcome. Drawing fetches the subscription by its id each time, so it shows what
 * was stored last. Ending a subscription is asked in a second dialog with a form of its own.
 */
import { stored } from '../../core/kinds/references'
import { shortFor } from '../../core/language/language'
import { isOwed, plain, qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { typeName } from '../../core/trade/doctypes'
import { live } from '../../core/trade/documents'
import { balanceOf, totalsOf } from '../../core/trade/figures'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { linked } from '../../core/ui/figures'
import { form } from '../../core/ui/forms/form'
import { CO, fdate } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import type { Figure } from '../../core/values/values'
import { preview } from '../../documents/output/preview.view'
import { billNow } from './billing'
import { cpApply, subCancel, subChange, subPause, subReactivate, subResume } from './changes'
import { cpText, SUB_PER } from './plans'
import { changeSub, cpOn, planOf, SUB_ST, type Subscription, subPrice, subQty } from './subscriptions'
import { unitsIncluded, usageAdd, usageIn } from './usage'

const EDIT = { edit: 'sales' }

const subOf = (id: string) => stored(CO(), 'subs', id)

interface SubEntry {
  planId: string
  qty: Figure
  date: string
  code: string
  resumeOn: string
  usedOn: string
  used: Figure
  usedNote: string
}

const entry = form<SubEntry>('sub', [
  {
    key: 'planId',
    label: 'Plan',
    part: 'change',
    // Offers plans with the same billing period as the one chosen, since subChange refuses another
    // period. As each choice keeps the period, the list stays the same whichever plan is picked.
    options({ planId }) {
      const { period } = planOf(CO(), { planId })
      const alike = CO().subPlans.filter(plan => plan.period === period)
      return alike.map(({ id, name, price }) => [id, typed(`${name} · ${plain(CO(), price)}`)])
    },
  },
  { key: 'qty', label: 'Quantity', kind: 'number', part: 'change' },
  { key: 'date', label: 'From', kind: 'date', part: 'change' },
  { key: 'code', label: 'Coupon code', part: 'coupon' },
  { key: 'resumeOn', label: 'Start again on (optional)', kind: 'date', part: 'pause' },
  { key: 'usedOn', label: 'Date', kind: 'date', part: 'usage' },
  { key: 'used', label: 'Quantity', kind: 'number', part: 'usage' },
  { key: 'usedNote', label: 'Note', part: 'usage' },
])

/**
 * Fills all sections at once, because they are parts of one form. An empty or zero quantity
 * becomes 1, as subQty counts it. The usage fields have names of their own, since date and qty
 * belong to the plan change.
 */
const begin = ({ planId, qty }: Subscription) =>
  entry.start({
    ...{ planId, qty: qty || 1, date: today(), code: '', resumeOn: '' },
    ...{ usedOn: today(), used: '', usedNote: '' },
  })

/** Changes the subscription of the open dialog, and fills its fields anew. */
function change<Result>(id: string, run: (sub: Subscription, given: SubEntry) => Result): Result {
  // Read before anything is stored, because begin overwrites the fields afterwards. If run throws,
  // begin is not reached and the fields are not reset here.
  const given = entry.read()
  const result = changeSub(CO(), id, sub => run(sub, given))
  begin(subOf(id))
  return result
}

const doChange = action('subChange', EDIT, (id: string) => {
  // An empty date means today. The result is the document for the difference, if one was made: a
  // credit note when the customer gets money back, otherwise an invoice.
  const made = change(id, (sub, { planId, qty, date }) => subChange(CO(), sub, planId, qty, date || today()))
  toast(made ? `${made.type === 'CN' ? 'Credit note' : 'Invoice'} ${made.number} made` : 'Changed', 'ok')
})

const applyCoupon = action('subCoupon', EDIT, (id: string) => {
  change(id, (sub, { code }) => cpApply(CO(), sub, code))
  // The code is taken from the stored subscription and not from the field, which begin has emptied
  // by now. The spelling may differ too: "two " is accepted for the coupon TWO.
  toast(`Coupon ${subOf(id).coupon?.code} applied from the next invoice`, 'ok')
})

const pause = action('subPause', EDIT, (id: string) => {
  change(id, (sub, { resumeOn }) => subPause(CO(), sub, resumeOn))
  // The day is worked out by subPause, so it is read back from what was stored.
  toast(`Pauses from ${fdate(subOf(id).pauseAt)}`, 'ok')
})

const addUsage = action('usageAdd', EDIT, (id: string) => {
  change(id, (sub, { usedOn, used, usedNote }) => usageAdd(CO(), sub, { date: usedOn, qty: used, note: usedNote }))
  toast('Usage recorded', 'ok')
})

const resume = action('subResume', EDIT, (id: string) => {
  change(id, sub => subResume(CO(), sub))
  // billNow is called for its effect as well as for the text: a period that falls due by
  // restarting is invoiced at once. It has to come after the change is stored, or it would still
  // find the subscription paused.
  toast(billNow(CO()).made.length ? 'Restarted – invoice made' : 'Restarted', 'ok')
})

/**
 * void drops the result, as nothing is reported here.
 */
const keep = action('subKeep', EDIT, (id: string) => void change(id, sub => subReactivate(CO(), sub)))

interface Ending {
  when: 'end' | 'now'
  credit: boolean
}

/**
 * Kept apart from entry, so that asking this question leaves what was typed in the dialog behind
 * it alone.
 */
const ending = form<Ending>('subEnd', [
  {
    key: 'when',
    label: 'When',
    width: 'full',
    options: () => [
      ['end', 'At the end of the paid period (no refund)'],
      ['now', 'Now'],
    ],
  },
  {
    key: 'credit',
    label: 'with a credit note for the unused days',
    kind: 'checkbox',
    width: 'full',
    // The credit note is only asked about when it ends now, because ending with the paid period
    // leaves no unused days.
    when: ({ when }) => when === 'now',
  },
])

const cancel = action('subCancel', EDIT, (id: string) => {
  const { when, credit } = ending.read()
  // Calls changeSub directly, as both dialogs close and no fields need filling again. If it
  // throws, neither dialog is closed.
  const made = changeSub(CO(), id, sub => subCancel(CO(), sub, when, today(), credit))
  // The question, and the dialog behind it.
  closeModal(true)
  closeModal(true)
  toast(made ? `Cancelled – credit note ${made.number}` : 'Cancelled', 'ok')
})

const cancelAsk = action('subCancelAsk', EDIT, (id: string) => {
  // Starts from the choice without a refund each time, whatever was picked before.
  ending.start({ when: 'end', credit: false })
  openModal('Cancel subscription', ending.draw, {
    footer: () =>
      html`${cancelButton('Back')}<button class="btn del" ${onClick(cancel, id)}>Cancel subscription</button>`,
  })
})

/**
 * The price shown is the agreed one if there is any, otherwise the plan's. A status that SUB_ST
 * does not know is shown as it is stored.
 */
const drawState = (sub: Subscription): Html => {
  const { period } = planOf(CO(), sub)
  const { billedTo, cancelAt } = sub
  return html`
    <p>
      <span class="pill" style="--c: ${SUB_ST[sub.status]?.color}">${SUB_ST[sub.status]?.label ?? sub.status}</span>
      ${subQty(sub)} × ${plain(CO(), subPrice(CO(), sub))} ${SUB_PER[period]?.label.toLowerCase()}
      ${billedTo && html`· paid period to <b>${fdate(billedTo)}</b>`} ${cancelAt && html`· ends <b>${fdate(cancelAt)}</b>`}
    </p>`
}

/**
 * Gives false for a document that is no longer found; drawPast filters those out before it decides
 * whether there are invoices to show.
 */
function drawDoc(id: string): Html | false {
  const doc = byId(CO().docs, id)
  if (!doc) return false
  // Only a live invoice can be unpaid. A credit note or a cancelled invoice gets 0 here, but is
  // still listed with its total.
  const left = doc.type === 'TI' && live(doc) ? balanceOf(CO(), doc) : 0
  return html`
    <tr>
      <td>${linked(html`${typeName(CO(), doc.type)} ${typed(doc.number)}`, onClick(preview, id))}</td>
      <td>${fdate(doc.date)}</td>
      <td class="n">${isOwed(CO(), left) && html`<b class="bad">unpaid ${plain(CO(), left)}</b> · `}${plain(CO(), totalsOf(CO(), doc).total)}</td>
    </tr>`
}

const drawPart = (title: string, content: Html, on: Html, label: string, about?: string) => html`
  <section class="stack">
    <h3>${title}</h3>
    ${content}
    <div class="row"><button class="btn" ${on}>${label}</button>${about && html`<span class="muted small">${about}</span>`}</div>
  </section>`

/**
 * A coupon that is used up is not shown, since cpOn no longer returns it, but the field stays so
 * that another can be applied. Without a limit on periods there is no count of what is left.
 */
const drawCoupon = (sub: Subscription, coupon = cpOn(sub)) => html`
  ${coupon && html`<p><b>${coupon.code}</b> · ${cpText(CO(), coupon)}${Number(coupon.periods) > 0 && html` · ${shortFor(`${coupon.left} left`, `${coupon.left} periods left`)}`}</p>`}
  ${entry.draw('coupon')}`

/** Also where it has ended: the last units are often counted afterwards. */
function drawUsage(sub: Subscription): Html | false {
  const { usage } = planOf(CO(), sub)
  if (!usage) return false
  const { unit, price } = usage
  // The included units follow the quantity: with 10 per unit of quantity and 2 seats, 20 are
  // included.
  const included = `${qfmt(CO(), unitsIncluded(CO(), sub))} included per period, ${plain(CO(), price)} per extra`
  const used = `This period so far: ${qfmt(CO(), usageIn(sub, sub.billedFrom ?? ''))} ${unit}. Extra usage is billed on the next invoice.`
  return drawPart(`Usage (${unit}) · ${included}`, entry.draw('usage'), onClick(addUsage, sub.id), 'Record usage', used)
}

/** What can be changed of it. Nothing more, once it has ended. */
function drawChanges(sub: Subscription): Html | false {
  const { id, status } = sub
  if (status === 'cancelled') return false
  const difference =
    'The difference for the days left in the paid period is invoiced (upgrade) or credited (downgrade) at once.'
  const paused = 'Nothing is billed while paused and it does not count in MRR. The paid period is not refunded.'
  // A pause is offered only while the subscription runs normally. When it is already pausing,
  // paused or about to end, the plan and the coupon can still be changed.
  const mayPause = status === 'active' || status === 'trial'
  return html`
    ${drawPart('Change plan or quantity', entry.draw('change'), onClick(doChange, id), 'Change', difference)}
    ${drawPart('Coupon', drawCoupon(sub), onClick(applyCoupon, id), 'Apply')}
    ${mayPause && drawPart('Pause', entry.draw('pause'), onClick(pause, id), 'Pause at period end', paused)}`
}

function drawPast({ docs, hist }: Subscription): Html {
  // The last document comes first, while the history below keeps the order in which it was
  // written. map and filter give new arrays, so reverse leaves docs as it is.
  const invoices = docs.map(drawDoc).filter(Boolean).reverse()
  return html`
    <section>
      <h3>Invoices</h3>
      ${invoices.length ? html`<div class="tbl"><table><tbody>${invoices}</tbody></table></div>` : html`<p class="muted">None yet</p>`}
    </section>
    <section>
      <h3>History</h3>
      <ul class="rows">${hist.map(({ date, ev }) => html`<li><span>${ev}</span><span class="muted">${fdate(date)}</span></li>`)}</ul>
    </section>`
}

const drawSub = (sub: Subscription) => html`
  ${drawState(sub)}
  <div class="halves">
    <div class="stack">${drawUsage(sub)} ${drawChanges(sub)}</div>
    <div class="stack">${drawPast(sub)}</div>
  </div>`

/** What can be done with a subscription as a whole, besides changing it. */
function drawButtons({ id, status }: Subscription): Html | false {
  // Each status offers just the steps that fit it: paused or pausing can be cancelled or resumed,
  // cancelling can be withdrawn, and active or trial can be cancelled.
  if (status === 'cancelled') return false
  if (status === 'paused' || status === 'pausing')
    return html`
      <button class="btn out" ${onClick(cancelAsk, id)}>Cancel subscription</button>
      <button class="btn out" ${onClick(resume, id)}>${status === 'paused' ? 'Start again today' : 'Withdraw pause'}</button>`
  return status === 'cancelling'
    ? html`<button class="btn out" ${onClick(keep, id)}>Keep subscription</button>`
    : html`<button class="btn out" ${onClick(cancelAsk, id)}>Cancel subscription</button>`
}

/**
 * The view right is enough to look at it; the actions behind the buttons ask for the edit right
 * themselves.
 */
export const subOpen = action('subOpen', { view: 'sales' }, (id: string) => {
  const sub = subOf(id)
  // Must come before openModal, as the sections draw their fields from entry.
  begin(sub)
  const name = byId(CO().customers, sub.customerId)?.name ?? '?'
  // The body and the footer fetch the subscription anew. changeSub stores a changed copy, so the
  // sub held here would go on showing the old status and buttons.
  openModal(typed(`${name} · ${planOf(CO(), sub).name}`), () => drawSub(subOf(id)), {
    wide: true,
    nofocus: true,
    footer: () => html`${drawButtons(subOf(id))}${cancelButton('Close')}`,
  })
})
