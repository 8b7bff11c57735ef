/*
 * Lists the maintenance plans and offers two dialogs: one edits a plan and shows its past
 * services, the other logs a new service. Opening the second copies the plan's checklist into a
 * variable of this module, which the form reads while it is drawn. Saving goes through mpLog, and
 * the next due date is then worked out from the plan as stored.
 */
import { refusal } from '../../core/access/access'
import { writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { plain } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { inRow } from '../../core/ui/facts'
import { form } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, fdate } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import {
  type MaintenanceLogEntry,
  type MaintenancePlan,
  MP_KIND,
  mpFor,
  mpLog,
  mpNext,
  mpSave,
  mpTarget,
  mpUnlog,
  newPlan,
  type ServiceDone,
} from './plans'

/**
 * Where the service is still booked as an expense, mpUnlog throws, and the message of success
 * isn't reached.
 */
const unlog = action('mlDel', { right: 'del', ...writing('mPlans') }, (id: string, entry: string) => {
  mpUnlog(CO(), id, entry)
  toast('Service taken back', 'ok')
})

/**
 * The services stand in reverse order of entry, so the one on top is the one from which the next
 * due date counts, whatever its date.
 */
function drawLog({ id }: MaintenancePlan): Html | false {
  // Reads the stored plan instead of the draft, so that a service taken back while the dialog is
  // open is gone at the next drawing. A plan not stored yet has no services, and the section is
  // left out.
  const { log = [] } = byId(CO().mPlans, id) ?? {}
  const tell = ({ date, by, cost, note }: MaintenanceLogEntry) =>
    inRow([fdate(date), by && typed(by), cost > 0 && plain(CO(), cost), note && typed(note)])
  return (
    log.length > 0 &&
    html`
      <section class="stack">
        <h3>Services</h3>
        <ul class="rows low">${log.toReversed().map(
          entry => html`
            <li><span>${tell(entry)}</span>
              <button class="link" aria-label="Take back ${fdate(entry.date)}" ${onClick(unlog, id, entry.id)}>Take back</button>
            </li>`,
        )}</ul>
      </section>`
  )
}

/**
 * No field asks for the kind. The target can come from any of the three lists, and mpSave finds
 * the kind by looking up in which list the id is.
 */
const dialog = recordDialog('mPlans', {
  key: 'mp',
  blank: newPlan,
  store: mpSave,
  fields: [
    { key: 'title', label: 'Name', width: 'full', hint: 'e.g. Generator service' },
    { key: 'targetId', label: 'For', of: Object.values(MP_KIND).map(({ of }) => of), width: 'full' },
    { key: 'every', label: 'Every (days)', kind: 'number' },
    { key: 'start', label: 'Counting from', kind: 'date' },
    { key: 'checks', label: 'Checklist (one per line)', kind: 'list', width: 'full' },
    {
      key: 'off',
      label: 'Switched off',
      kind: 'checkbox',
      width: 'full',
      // Offered only once the plan is stored, so a new plan starts switched on.
      when: ({ id }) => byId(CO().mPlans, id) !== undefined,
    },
  ],
  draw: form => html`<div class="stack">${form.draw()}${drawLog(form.draft())}</div>`,
})

/**
 * The service form is built once for all plans, but each plan has its own checklist. logService
 * has to set this before it starts the form, or the ticks of the plan opened before would be
 * offered.
 */
let checks: MaintenancePlan['checks'] = []

const serviceForm = form<ServiceDone>('mpLog', [
  {
    key: 'done',
    label: 'Checklist',
    kind: 'ticks',
    options: () => typedNames(checks),
    // Without a checklist there is nothing to tick or leave open. The box for items not done is
    // hidden as well, and mpLog finds no open check to refuse.
    when: () => checks.length > 0,
  },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'by', label: 'Done by' },
  { key: 'cost', label: 'Cost', kind: 'money' },
  { key: 'supplierId', label: 'Paid to (optional)', of: ['suppliers'] },
  { key: 'note', label: 'Note', width: 'full' },
  {
    key: 'expense',
    label: 'Record the cost as an expense',
    kind: 'checkbox',
    width: 'full',
    access: { edit: 'exp' },
  },
  {
    key: 'partial',
    label: 'Some checklist items not done',
    kind: 'checkbox',
    width: 'full',
    when: () => checks.length > 0,
  },
])

const saveService = action('mlSave', writing('mPlans'), (id: string) => {
  // A refusal is thrown here, before the dialog is closed, so what was typed isn't lost.
  const held = mpLog(CO(), id, serviceForm.read())
  closeModal(true)
  // The plan is fetched again because mpLog stored a new one with the longer log. Where the
  // expense has to wait, the user is told that instead of the due date.
  toast(held ?? `Saved – next due ${fdate(mpNext(stored(CO(), 'mPlans', id)))}`, 'ok')
})

const logService = action('mlModal', writing('mPlans'), (id: string) => {
  const plan = stored(CO(), 'mPlans', id)
  checks = plan.checks
  // Booking the cost is ticked beforehand only for those who may edit expenses. For others mpLog
  // would refuse a cost that is to be booked; unticked, it is logged with the plan alone.
  serviceForm.start({
    ...{ date: today(), by: '', cost: '', supplierId: '', note: '', done: [], partial: false },
    expense: !refusal({ edit: 'exp' }),
  })
  const body = () => html`
    <p class="muted">${MP_KIND[plan.kind].label}: ${typed(mpTarget(CO(), plan))} · due ${fdate(mpNext(plan))}</p>
    ${serviceForm.draw()}`
  openModal(html`Log service · ${typed(plan.title)}`, body, { footer: mainButton('Save', onClick(saveService, id)) })
})

/**
 * Dates are ISO text, so the year is a prefix: with "2025", 250 on 2025-03-10 counts and 100 on
 * 2024-12-30 doesn't. The costs are before tax.
 */
const costIn = ({ log }: MaintenancePlan, year: string) =>
  log.reduce((sum, { date, cost }) => (date.startsWith(year) ? sum + cost : sum), 0)

/**
 * A plan that is due today isn't late yet, and one that is switched off never is.
 */
const isLate = (plan: MaintenancePlan) => !plan.off && mpNext(plan) < today()

export const plans = list<MaintenancePlan>({
  key: 'mPlans',
  title: 'Maintenance plans',
  of: 'mPlans',
  rows: () => CO().mPlans,
  columns: [
    {
      key: 'title',
      label: 'Plan',
      value: ({ title }) => title,
      text: ({ title, off }) => title + (off ? ' (off)' : ''),
      words: ({ off }) => off,
    },
    {
      key: 'for',
      label: 'For',
      value: plan => mpFor(CO(), plan),
      words: true,
      room: 2,
      draw: (_, plan) => html`${MP_KIND[plan.kind].label}: <bdi>${typed(mpTarget(CO(), plan))}</bdi>`,
    },
    {
      key: 'every',
      label: 'Every',
      kind: 'number',
      value: ({ every }) => every,
      text: ({ every }) => `${every} days`,
      words: true,
      extra: true,
    },
    { key: 'last', label: 'Last done', kind: 'date', value: ({ log }) => log.at(-1)?.date },
    {
      key: 'next',
      label: 'Next due',
      kind: 'code',
      value: mpNext,
      // Only the text is written for readers and may say "overdue"; the value above stays the ISO
      // date.
      text: plan => fdate(mpNext(plan)) + (isLate(plan) ? ' · overdue' : ''),
      words: true,
      // On 27 March, a due date of 26 March is marked as bad, those from 27 March to 10 April
      // stand out plainly, and later ones are muted. Plans that are switched off are muted
      // whatever their date.
      draw: (text, plan) =>
        html`<span class="${isLate(plan) ? 'bad' : (plan.off || mpNext(plan) > addDays(today(), 14)) && 'muted'}">${text}</span>`,
    },
    {
      key: 'cost',
      label: 'Cost this year',
      kind: 'money',
      // The year is taken from today's date whenever the value is asked for, so the sum starts
      // again at the turn of the year.
      value: plan => costIn(plan, today().slice(0, 4)),
      total: true,
    },
  ],
  actions: [{ key: 'log', label: 'Log service', icon: 'wrench', on: onClick(logService, ROW) }],
  buttons: ['log', 'edit'],
  open: 'edit',
  add: () => ({ label: '+ Maintenance plan', on: onClick(dialog.open) }),
  empty: 'No plans yet – add one for a vehicle, a machine or rental equipment.',
})
