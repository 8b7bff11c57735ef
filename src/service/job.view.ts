/*
 * Shows service jobs in two windows: a dialog that edits the fields of a job, and a window for the
 * work itself, with parts, checklist, completion and invoice. Buttons and ticks run actions that
 * hand the job's id to the functions which check and store, and the window looks the job up by
 * that id whenever it draws. What is typed there lives in the work form, apart from the record,
 * until a part is added or the job is completed. Opening a job fills shown and the form first,
 * since drawing reads both.
 */
import { Refusal, refusal } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { shortFor } from '../core/language/language'
import { plain, qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { stockQty } from '../core/stock/stock'
import { action, CHECKED, onChange, onClick } from '../core/ui/actions'
import {
  askConfirm,
  cancelButton,
  closeModal,
  dialogButtons,
  openDialogs,
  openModal,
  toast,
  typedIsOut,
} from '../core/ui/dialogs'
import { inRow } from '../core/ui/facts'
import { enter } from '../core/ui/focus'
import { type Field, form } from '../core/ui/forms/form'
import { recordDialog } from '../core/ui/forms/records'
import { CO, fdate, S } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { type Figure, num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { draftDefaults, openDraft } from '../documents/editor/draft.view'
import { preview } from '../documents/output/preview.view'
import { jobInvoice, partPrices } from './billing'
import { jobComplete } from './completing'
import { underWarranty } from './equipment'
import {
  isOpen,
  type JobStatus,
  jobCancel,
  jobOnsite,
  jobSave,
  jobStatus,
  jobTick,
  jobWarranty,
  newJob,
  partAdd,
  partDel,
  type ServiceJob,
  SJ_ST,
  SJ_TYPE,
  techName,
} from './jobs'

export const COLOR = '#0369a1'
/**
 * The actions that change a job demand this right, and drawJob tests the same one before it offers
 * inputs.
 */
export const EDIT = { edit: 'sales' }

export const sjPill = (status: JobStatus): Html =>
  html`<span class="pill" style="--c: ${SJ_ST[status].color}">${SJ_ST[status].label}</span>`

/**
 * Takes anything that has a customerId, and gives "?" when no such customer is stored.
 */
export const customerName = ({ customerId }: { customerId: string }) => byId(CO().customers, customerId)?.name ?? '?'

const jobOf = (id: string) => stored(CO(), 'svcJobs', id)

/** Who chooses a customer means his equipment, and the other way round. */
function fit(draft: ServiceJob, field: 'customerId' | 'assetId') {
  // With equipment of customer A in the draft, choosing customer B empties the equipment, while
  // choosing equipment of B moves the job to B. Without this, jobSave would refuse the pair.
  const asset = byId(CO().svcAssets, draft.assetId)
  if (!asset || asset.customerId === draft.customerId) return
  if (field === 'assetId') draft.customerId = asset.customerId
  else draft.assetId = ''
}

const fields: Field<ServiceJob>[] = [
  { key: 'customerId', label: 'Customer', of: ['customers'], width: 'wide', changed: job => fit(job, 'customerId') },
  {
    key: 'assetId',
    label: 'Equipment',
    of: ['svcAssets'],
    // Until a customer is chosen, all equipment is offered. The dialog is a constant declared
    // further down, so this may run only once the module has been loaded.
    only: ({ customerId }) => !dialog.draft().customerId || customerId === dialog.draft().customerId,
    width: 'wide',
    changed: job => fit(job, 'assetId'),
    // A customer may have several that are called the same.
    beside: ({ assetId }) => html`<span class="muted">${typed(byId(CO().svcAssets, assetId)?.serial)}</span>`,
  },
  { key: 'type', label: 'Type', options: () => Object.entries(SJ_TYPE) },
  {
    key: 'priority',
    label: 'Priority',
    options: () => [
      ['normal', 'Normal'],
      ['urgent', 'Urgent'],
    ],
  },
  { key: 'problem', label: 'Problem / request', kind: 'area', width: 'full' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'time', label: 'Time', kind: 'time' },
  { key: 'dur', label: 'Duration (min)', kind: 'number', hint: '60' },
  { key: 'tech', label: 'Technician', of: ['employees'], only: ({ status }) => status !== 'left' },
  {
    key: 'charge',
    label: 'Charge',
    // For a job that isn't done, only "auto" looks at the warranty: jobWarranty answers "free" and
    // "bill" without asking for the equipment.
    options: () => [
      ['auto', 'Automatic (free under warranty)'],
      ['bill', 'Always bill'],
      ['free', 'Free of charge'],
    ],
    width: 'wide',
  },
  { key: 'callout', label: 'Call-out charge', kind: 'money' },
  { key: 'addr', label: 'Site address', width: 'full' },
]

const dialog = recordDialog('svcJobs', {
  key: 'sj',
  color: COLOR,
  wide: true,
  // Opened from a piece of equipment, the draft starts with that and its customer. An id that
  // finds nothing leaves the customer empty, and jobSave then insists on one.
  blank: (company, assetId) => {
    const customerId = byId(company.svcAssets, assetId)?.customerId ?? ''
    return { ...newJob(company), assetId, customerId }
  },
  // The number stays empty until jobSave gives one, so it tells a new job from a stored one.
  title: ({ number }) => (number ? `Edit ${number}` : 'New service job'),
  fields,
  store(company, draft, changes) {
    // Of a stored job only the changes go on, with the id by which jobSave finds the record to lay
    // them over. The whole draft could put back parts or ticks as they were when the dialog was
    // opened. A new job has no record yet and goes in whole.
    jobSave(company, byId(company.svcJobs, draft.id) ? { ...changes, id: draft.id } : draft)
    return undefined
  },
  added: ({ id }) => sjOpen(id),
})
export const sjEdit = dialog.open

const sjCancel = action('sjCancel', EDIT, async (id: string) => {
  const { number } = jobOf(id)
  // The job may change while the question stands. jobCancel checks its status again and throws if
  // work has begun or the job is closed, and then the window stays open.
  if (!(await askConfirm(`Cancel ${number}? It can’t be opened again.`, 'Cancel job'))) return
  jobCancel(CO(), id)
  closeModal()
})

/** What is typed in the window of a job. */
interface Typed {
  itemId: string
  qty: Figure
  add: string
  fix: string
  hours: Figure
  signedBy: string
}

/** The job whose window is open. */
let shown = ''

/**
 * One form drawn in two places: "part" below the list of parts, "end" below the checklist. Reading
 * it gives the values of both, which is how sjDone notices a part that was chosen but not added.
 */
const work = form<Typed>('sjDone', [
  {
    key: 'itemId',
    label: () => shortFor('Part', 'Spare part'),
    of: ['items'],
    part: 'part',
    width: 'wide',
    next: 'qty',
  },
  { key: 'qty', label: 'Quantity', kind: 'number', part: 'part', next: 'add' },
  {
    key: 'add',
    label: '',
    part: 'part',
    // A button in the place of a field, so that it follows the quantity. It takes the job from
    // shown at the time of drawing.
    draw: () => html`<div><button class="btn" id="sjDone-add" ${onClick(sjPartAdd, shown)}>+ Part</button></div>`,
  },
  { key: 'fix', label: 'What was done', kind: 'area', width: 'full', part: 'end' },
  { key: 'hours', label: 'Hours worked', kind: 'number', part: 'end', next: 'signedBy' },
  { key: 'signedBy', label: 'Signed by (customer)', part: 'end', width: 'wide' },
])

const sjPartAdd = action('sjPartAdd', EDIT, (id: string) => {
  const draft = work.read()
  // Throws without an item or a quantity above zero, so the inputs are emptied only after the part
  // is stored. Adding 2 and then 3 of the same item leaves one line of 5.
  partAdd(CO(), id, draft.itemId, draft.qty)
  Object.assign(draft, { itemId: '', qty: 1 })
  enter(document.getElementById(work.idOf('itemId')))
})

/**
 * Removing by item is enough to name the line, because partAdd keeps each item to a single one.
 */
const sjPartDel = action('sjPartDel', EDIT, (id: string, itemId: string) => partDel(CO(), id, itemId))
/**
 * The entry is found by its place in the checklist, so drawJob has to number the boxes in stored
 * order.
 */
const sjCheck = action('sjCheck', EDIT, (id: string, at: number, on: boolean) => jobTick(CO(), id, at, on))
const sjOnsite = action('sjOnsite', EDIT, (id: string) => jobOnsite(CO(), id))

const sjDone = action('sjDone', EDIT, (id: string) => {
  const { fix, hours, signedBy, itemId } = work.read()
  // Nobody could add it afterwards, and so nobody would pay for it.
  if (itemId) throw new Refusal('Press “+ Part” first, or leave the part empty', { field: 'itemId' })
  // A refusal is thrown here, before typedIsOut is reached. A text that comes back is shown in
  // place of the message of success.
  const held = jobComplete(CO(), id, { fix, hours, signedBy })
  typedIsOut()
  toast(held ?? `${jobOf(id).number} completed`, 'ok')
})

const sjBill = action('sjBill', EDIT, async (id: string) => {
  // The invoice is made inside the callback, so it is openDraft that decides whether it is made at
  // all. Each of the draftDefaults then fills the same document, in the order of their list,
  // before the editor gets it.
  const isOpened = await openDraft(() => {
    const doc = jobInvoice(CO(), id)
    for (const fill of draftDefaults) fill(doc)
    return doc
  })
  if (isOpened) toast(`Invoice ${S.draft?.number} ready – check and save`, 'ok')
})

function drawEquipment({ assetId, date }: ServiceJob): Html | false {
  const asset = byId(CO().svcAssets, assetId)
  if (!asset) return false
  const { name, serial, warrantyTo } = asset
  // The warranty is judged on the day of the job, not on the day of looking. An empty date is
  // passed as undefined, so that underWarranty falls back on its own default instead of getting an
  // empty text.
  const warranty = underWarranty(asset, date || undefined)
    ? html`<b class="good">under warranty until ${fdate(warrantyTo)}</b>`
    : warrantyTo
      ? `warranty ended ${fdate(warrantyTo)}`
      : 'no warranty'
  return html`<p>Equipment: <b>${typed(name)}</b> ${typed(serial)} · ${warranty}</p>`
}

function drawParts(job: ServiceJob, mayChange: boolean): Html {
  const { id, parts } = job
  // No prices at all means that the job is free, and each line then says so. Otherwise the prices
  // are matched to the parts by position, so both must keep the same order.
  const prices = jobWarranty(CO(), job) ? undefined : partPrices(CO(), job)
  return html`
    <h3>Parts</h3>
    ${
      parts.length
        ? html`
          <div class="tbl">
            <table>
              <thead><tr><th>${shortFor('Part', 'Spare part')}</th><th class="n">Qty</th><th class="n">In stock</th><th class="n">Price</th>${mayChange && html`<th><span class="said">Actions</span></th>`}</tr></thead>
              <tbody>${parts.map(({ itemId, qty, name }, at) => {
                const item = byId(CO().items, itemId)
                return html`
                  <tr>
                    <td dir="auto">${typed(item?.name ?? name)}</td>
                    <td class="n">${qfmt(CO(), num(qty))}</td>
                    <td class="n">${item?.track ? qfmt(CO(), stockQty(CO(), itemId)) : '–'}</td>
                    <td class="n">${prices ? plain(CO(), prices[at]) : shortFor('free', 'Free of charge')}</td>
                    ${mayChange && html`<td><button class="btn low quiet" aria-label="Remove ${typed(name)}" ${onClick(sjPartDel, id, itemId)}>✕</button></td>`}
                  </tr>`
              })}</tbody>
            </table>
          </div>`
        : html`<p class="muted">No parts</p>`
    }
    ${mayChange && work.draw('part')}`
}

function drawEnd({ fix, hours, signedBy, done }: ServiceJob): Html {
  const told = [typed(fix), `${qfmt(CO(), num(hours))} h`, signedBy && html`signed by ${typed(signedBy)}`, fdate(done)]
  return html`<p>Done: ${inRow(told)}</p>`
}

function drawJob(job: ServiceJob): Html {
  const { id, type, date, time, tech, addr, problem, checklist, status } = job
  // Both are needed: a closed job can't be changed by anyone, and who may only view sees the ticks
  // disabled and no inputs.
  const mayChange = isOpen(job) && !refusal(EDIT)
  // The time is shown only together with a day.
  const about = [
    SJ_TYPE[type],
    date && `${fdate(date)} ${time}`,
    tech && typed(techName(CO(), tech)),
    addr && typed(addr),
  ]
  return html`
    <p>${sjPill(jobStatus(CO(), job))} · ${inRow(about)}</p>
    ${drawEquipment(job)}
    ${jobWarranty(CO(), job) && html`<p class="note">Free of charge (warranty or free service) – parts are booked as warranty cost, nothing is invoiced.</p>`}
    ${problem && html`<p dir="auto">${typed(problem)}</p>`}
    ${drawParts(job, mayChange)}
    <h3>Checklist</h3>
    <div class="ticks">${checklist.map(
      ({ t, done }, at) => html`
        <label class="tick">
          <input type="checkbox" id="job-check${at}" ${done && 'checked'} ${!mayChange && 'disabled'} ${onChange(sjCheck, id, at, CHECKED)}> <span dir="auto">${t}</span>
        </label>`,
    )}</div>
    ${mayChange && html`<h3>Finish the job</h3>${work.draw('end')}`}
    ${status === 'done' && drawEnd(job)}`
}

function drawButtons(job: ServiceJob): Html {
  const { id, free } = job
  // This one can be "invoiced", which the stored status never is. As soon as billedOn finds an
  // invoice, the button that creates one gives way to the button that opens it.
  const status = jobStatus(CO(), job)
  const open = isOpen(job)
  const invoice = billedOn(CO(), id)
  return html`
    ${cancelButton('Close')}
    ${open && html`<button class="btn" ${onClick(sjEdit, id)}>Edit</button>`}
    ${status === 'sched' && html`<button class="btn" ${onClick(sjOnsite, id)}>Technician on site</button>`}
    ${open && html`<button class="btn pri" ${onClick(sjDone, id)}>Complete</button>`}
    ${status === 'done' && !free && html`<button class="btn pri" ${onClick(sjBill, id)}>Create invoice</button>`}
    ${invoice && html`<button class="btn pri" ${onClick(preview, invoice.id)}>Open invoice</button>`}`
}

export const sjOpen = action('sjOpen', { view: 'sales' }, (id: string) => {
  const job = jobOf(id)
  // Equipment leads from one job to another, and not back.
  if (shown && openDialogs().at(-1)?.key === 'job') closeModal()
  // Must come after closeModal, because closing the earlier job's window empties shown.
  shown = id
  const { fix, hours, signedBy } = job
  // Hours of 0 become an empty input, so nobody has to delete the zero first.
  work.start({ itemId: '', qty: 1, add: '', fix, hours: num(hours) || '', signedBy })
  openModal(typed(`${job.number} · ${customerName(job)}`), () => drawJob(jobOf(id)), {
    key: 'job',
    wide: true,
    color: COLOR,
    nofocus: true,
    footer: () => drawButtons(jobOf(id)),
    closed() {
      shown = ''
    },
  })
})

export function install() {
  dialogButtons.push({
    dialog: 'sj',
    draw() {
      // The draft of a new job has an id that isn't stored yet, so nothing is found and no button
      // appears.
      const job = byId(CO().svcJobs, dialog.draft().id)
      // Once the technician is on site the button is gone, as jobCancel would refuse.
      const isBefore = job && (job.status === 'new' || job.status === 'sched')
      return isBefore === true && html`<button class="btn del" ${onClick(sjCancel, job.id)}>Cancel job</button>`
    },
  })
}
