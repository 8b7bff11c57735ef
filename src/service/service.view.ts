/*
 * Puts service jobs into the program: a menu entry, the screen behind it and a source of calendar
 * events. install() registers all three under the same key, and entry and screen share one list of
 * tabs. The current company is asked for when something is drawn or changed, not when the module
 * loads.
 */
import { calendarSources } from '../calendar/events.view'
import { refusal } from '../core/access/access'
import { onClick } from '../core/ui/actions'
import { storedForm } from '../core/ui/forms/form'
import { drawListTabs, type ListTab, toAddTo } from '../core/ui/list/tabs'
import { CO, SET } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { board } from './board.view'
import { equipment } from './equipment.view'
import { COLOR, customerName, EDIT, sjOpen } from './job.view'
import { jobStatus, svcSettings, techName } from './jobs'
import { jobs } from './jobs.view'
import './older'

const drawFields = storedForm(
  'svcSet',
  [
    { key: 'svcRate', label: 'Service labour rate per hour', kind: 'money' },
    { key: 'svcCallout', label: 'Default call-out charge', kind: 'money' },
  ],
  SET,
  changes => svcSettings(CO(), changes),
)

const settings = {
  // A disabled fieldset blocks all fields inside it, so users without the right to edit see the
  // settings but can’t change them.
  draw: (head: Html) => html`
    <section class="card">
      ${head}
      <div class="in stack">
        <fieldset ${refusal(EDIT) && 'disabled'}>${drawFields()}</fieldset>
        <p class="muted">
          Warranty: give items a warranty in months (Items → edit → warranty) and sold serial numbers become equipment with
          the right warranty end. Parts and hours on warranty jobs are not billed; parts are booked as “Warranty & free
          service cost”.
        </p>
      </div>
    </section>`,
}

const TABS: ListTab[] = [
  { key: 'jobs', title: 'Jobs', list: jobs },
  { key: 'board', title: 'Dispatch board', list: board },
  { key: 'eq', title: 'Equipment & warranty', list: equipment },
  { key: 'set', title: 'Settings', list: settings },
]

export function install() {
  NAV.push({
    k: 'svc',
    n: 'Service jobs',
    ic: '⚙',
    c: COLOR,
    f: 'svc',
    perm: 'sales',
    sub: 'Repairs, installations and maintenance at customers – technicians, parts, warranty and billing',
    // Entry, screen and add button take the same tabs, in this order.
    lists: () => TABS,
  })
  VIEWS.svc = () => ({ fill: true, acts: [toAddTo('svc', TABS)], html: drawListTabs('svc', TABS) })
  calendarSources.push({
    kind: 'Service job',
    color: COLOR,
    of: 'svc',
    // Days are compared as text, which works for year-month-day, and both ends count. Jobs without
    // a date have no place in a calendar.
    events: (from, to) =>
      CO()
        .svcJobs.filter(({ date, status }) => date && date >= from && date <= to && status !== 'cancelled')
        .map(job => {
          const { id, date, time, number, tech } = job
          // Without a time the trim leaves the bare number, and empty parts drop out: “09:00
          // SJ-2026-0001 · Amal · ali”.
          const title = [`${time} ${number}`.trim(), customerName(job), tech && techName(CO(), tech)]
          return {
            date,
            title: typed(title.filter(Boolean).join(' · ')),
            on: onClick(sjOpen, id),
            done: ['done', 'invoiced'].includes(jobStatus(CO(), job)),
          }
        }),
  })
}
