/*
 * Shows the equipment of customers as a list and a dialog, and ties both to service jobs. List and
 * dialog read the open company when they draw, and writing goes through `assetSave` and
 * `assetsFromSales`, which hold the rules. A job refers to its equipment by `assetId`, which gives
 * the history and the job count. Other screens are extended through the registries that `install`
 * fills, so it has to run before those are used.
 */
import { allBy, byId } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { closeModal, dialogButtons, toast } from '../core/ui/dialogs'
import { inRow } from '../core/ui/facts'
import { linked } from '../core/ui/figures'
import { matchNotes } from '../core/ui/forms/choose'
import { recordDialog } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { CO, counted, F, fdate } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { itemFields } from '../inventory/items/itemdialog.view'
import { assetSave, assetsFromSales, newEquipment, type ServiceEquipment, underWarranty } from './equipment'
import { COLOR, customerName, EDIT, sjEdit, sjOpen, sjPill } from './job.view'
import { jobStatus, SJ_TYPE } from './jobs'

const jobsOf = ({ id }: ServiceEquipment) => allBy(CO().svcJobs, 'assetId', id)

/**
 * A blank draft has an id from the start, so being stored, not having an id, decides whether there
 * is a history.
 */
function drawHistory(asset: ServiceEquipment): Html | false {
  const jobs = jobsOf(asset)
  if (!byId(CO().svcAssets, asset.id)) return false
  return html`
    <section>
      <h3>History</h3>
      ${jobs.map(job => {
        const { id, number, date, created, type, fix, problem } = job
        const told = inRow([SJ_TYPE[type], (fix || problem) && typed(fix || problem)])
        return html`<p>${fdate(date || created)} · ${linked(number, onClick(sjOpen, id))} · ${told} ${sjPill(jobStatus(CO(), job))}</p>`
      })}
      ${!jobs.length && html`<p class="muted">No jobs yet</p>`}
    </section>`
}

/**
 * The keys of the fields are property names of `ServiceEquipment`, and `assetSave` names
 * `customerId`, `name` and `serial` when it refuses. Renaming one means changing it in both
 * places.
 */
const dialog = recordDialog('svcAssets', {
  key: 'eq',
  color: COLOR,
  blank: newEquipment,
  title: ({ id }) => (byId(CO().svcAssets, id) ? 'Equipment' : 'New equipment'),
  fields: [
    { key: 'name', label: 'Name' },
    { key: 'customerId', label: 'Customer', of: ['customers'], width: 'wide' },
    { key: 'serial', label: 'Serial no.' },
    { key: 'installed', label: 'Installed / sold', kind: 'date' },
    { key: 'warrantyTo', label: 'Warranty until', kind: 'date' },
    { key: 'every', label: 'Maintenance every (months, 0 = none)', kind: 'number', width: 'wide' },
    { key: 'location', label: 'Location' },
  ],
  // The history takes the id from the draft but reads the jobs from the company, so edits not yet
  // saved don't change it.
  draw: form => html`${form.draw()} ${drawHistory(form.draft())}`,
  store(company, draft, changes) {
    assetSave(company, draft, changes)
    return undefined
  },
})

/**
 * Serves the list's row and the dialog alike. The dialog is closed first; the other way round,
 * `closeModal` could hit what `sjEdit` has just opened.
 */
const jobFor = action('eqJob', EDIT, (id: string) => {
  closeModal()
  sjEdit('', id)
})

/**
 * Can be run again at will: serials already registered are skipped and one sold twice counts once.
 * If a sale lists A1 and A2 and A1 is known, the count is 1.
 */
const eqFromSales = action('eqFromSales', EDIT, () => {
  const count = assetsFromSales(CO())
  toast(count ? `${counted(count, 'sold item')} added as equipment` : 'No new serial numbers on invoices', 'ok')
})

export const equipment = list<ServiceEquipment>({
  key: 'svcAssets',
  title: 'Equipment & warranty',
  of: 'svcAssets',
  rows: () => CO().svcAssets,
  hint: 'Search name, serial, customer',
  columns: [
    { key: 'name', label: 'Equipment', value: ({ name }) => name },
    { key: 'serial', label: 'Serial', kind: 'code', value: ({ serial }) => serial },
    { key: 'customer', label: 'Customer', value: customerName },
    { key: 'installed', label: 'Installed', kind: 'date', value: ({ installed }) => installed, extra: true },
    {
      key: 'warrantyTo',
      label: 'Warranty until',
      kind: 'date',
      value: ({ warrantyTo }) => warrantyTo,
      // Muted both where the warranty has run out and where there is none. The last day itself
      // still counts as covered.
      draw: (text, asset) => html`<span class="${!underWarranty(asset) && 'muted'}">${text}</span>`,
    },
    {
      key: 'every',
      label: 'Service every',
      kind: 'code',
      // Zero months means that no maintenance is planned, so the cell stays empty.
      value: ({ every }) => (num(every) > 0 ? counted(num(every), 'month') : ''),
      words: true,
    },
    { key: 'jobs', label: 'Jobs', kind: 'number', value: asset => jobsOf(asset).length },
  ],
  tools: [() => html`<button class="btn" ${onClick(eqFromSales)}>Add sold serial numbers</button>`],
  actions: [{ key: 'job', label: 'Job for this', icon: 'wrench', on: onClick(jobFor, ROW) }],
  buttons: ['edit', 'job'],
  add: () => ({ label: '+ Equipment', on: onClick(dialog.open) }),
  empty: 'No equipment registered. Sold serial numbers become equipment with the warranty of their item.',
})

export function install() {
  // Tells apart equipment of the same name by serial number and customer. Either may be missing,
  // and an id that is no longer stored gives an empty note.
  matchNotes.set('svcAssets', id => {
    const asset = byId(CO().svcAssets, id)
    return asset ? [asset.serial, customerName(asset)].filter(Boolean).join(' · ') : ''
  })
  dialogButtons.push({
    dialog: 'eq',
    // Offered for stored equipment only, since a job made from an unsaved draft would point to an
    // id that the company doesn't have.
    draw() {
      const { id } = dialog.draft()
      return (
        byId(CO().svcAssets, id) !== undefined &&
        html`<button class="btn" ${onClick(jobFor, id)}>+ Job for this</button>`
      )
    },
  })
  // `assetsFromSales` counts these months from the date of the sale and leaves the warranty empty
  // at 0. It skips known serials, so a later change here doesn't alter equipment it registered
  // before.
  itemFields.push({ key: 'warrantyM', label: 'Warranty (months)', kind: 'number', hint: '0', when: () => F('svc') })
}
