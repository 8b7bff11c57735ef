/*
 * Shows employees' training records and lets the user edit them. Both the list and the line of
 * this year's totals read `CO().trainings` whenever they are drawn, and the dialog hands its
 * changes to `trSave`. `install` pushes a staff tab, a calendar source and a dashboard alert into
 * arrays that other modules own. Calendar entries and the alert both lead back to the tab by its
 * key, "train".
 */
import { calendarSources } from '../../calendar/events.view'
import { isOwed, plain, qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { onClick } from '../../core/ui/actions'
import { named, textsIn } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, F } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { goToStaff, STAFF_TABS } from '../../payroll/screens/staff.view'
import { dashAlerts } from '../../shell/dashboard.view'
import { certificates, newTraining, RESULTS, type TrainingRecord, trDue, trSave } from './training'

/**
 * A record holds only the id of its employee, so one whose employee isn't found shows "?" and the
 * list still draws.
 */
const nameOf = (empId: string) => byId(CO().employees, empId)?.name ?? '?'

/** What others were taught before. */
const known = (field: 'course' | 'provider') => () => textsIn(CO().trainings, field).map(name => [name, ''] as const)

const dialog = recordDialog('trainings', {
  key: 'train',
  blank: newTraining,
  // The course alone decides the title: a record without one is called new.
  title: ({ course }) => (course ? 'Edit training' : 'New training record'),
  fields: [
    { key: 'empId', label: 'Employee', of: ['employees'], only: ({ status }) => status !== 'left' },
    { key: 'course', label: 'Course', suggested: known('course') },
    { key: 'provider', label: 'Provider', suggested: known('provider') },
    { key: 'date', label: 'Date', kind: 'date' },
    { key: 'hours', label: 'Hours', kind: 'number' },
    { key: 'cost', label: 'Cost', kind: 'money' },
    { key: 'expires', label: 'Certificate expires', kind: 'date' },
    { key: 'result', label: 'Result', options: () => named(RESULTS) },
  ],
  store(company, draft, changes) {
    trSave(company, draft, changes)
    return undefined
  },
})

function drawYear() {
  // The first four characters of a date are its year: on 2026-03-05, records whose date starts
  // with "2026" count. One without a date never does.
  const year = CO().trainings.filter(({ date }) => date.startsWith(today().slice(0, 4)))
  // `num` comes before the adding, so that a figure kept as text would be added and not joined on.
  const sum = (field: 'cost' | 'hours') => year.reduce((total, record) => total + num(record[field]), 0)
  return html`
    <p class="listline muted">Spent this year: <b>${plain(CO(), sum('cost'))}</b> · ${qfmt(CO(), sum('hours'))} hours</p>`
}

const trainings = list<TrainingRecord>({
  key: 'trainings',
  title: 'Training',
  of: 'trainings',
  rows: () => CO().trainings,
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'employee', label: 'Employee', value: ({ empId }) => nameOf(empId) },
    { key: 'course', label: 'Course', value: ({ course }) => course },
    { key: 'provider', label: 'Provider', value: ({ provider }) => provider, extra: true },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'hours', label: 'Hours', kind: 'number', value: ({ hours }) => num(hours) || false, total: true },
    {
      key: 'cost',
      label: 'Cost',
      kind: 'money',
      // Where `isOwed` says no, the value is false and not a figure, as it is for zero hours
      // above.
      value: ({ cost }) => isOwed(CO(), num(cost)) && num(cost),
      total: true,
    },
    {
      key: 'expires',
      label: 'Certificate expires',
      kind: 'date',
      value: ({ expires }) => expires,
      // `includes` compares objects by identity, so the mark depends on `trDue` giving back the
      // very records of the list; copies would never match.
      draw: (day, record) =>
        trDue(CO()).includes(record) ? html`<span class="bad">${day} · renew</span>` : html`${day}`,
    },
    { key: 'result', label: 'Result', kind: 'code', value: ({ result }) => result, words: true },
  ],
  bars: [drawYear],
  add: () => ({ label: '+ Training', on: onClick(dialog.open) }),
  buttons: ['edit'],
  foot: 'Record the course cost as an expense or bill as usual; this list is the employee’s training history.',
  empty: 'No training records yet',
})

/**
 * Call it once. Nothing here looks for earlier entries, so a second call would add the tab, the
 * calendar source and the alert again.
 */
export function install() {
  STAFF_TABS.push({
    key: 'train',
    title: 'Training',
    area: 'hr',
    order: 60,
    draw: trainings.draw,
    fill: true,
    list: trainings,
  })
  calendarSources.push({
    kind: 'Training certificate',
    color: '#c026d3',
    of: 'hr',
    // Both ends belong to the range: from 2026-03-01 to 2026-03-31 takes in a certificate that
    // expires on the 31st. Dates compare as text, which works because the year comes first. An
    // empty date sorts before all others and falls out.
    events: (from, to) =>
      certificates(CO())
        .filter(({ expires }) => from <= expires && expires <= to)
        .map(({ empId, course, expires }) => ({
          date: expires,
          title: typed(`${course} · ${nameOf(empId)}`),
          on: onClick(goToStaff, 'train'),
        })),
  })
  dashAlerts.push({
    when: () => F('hr'),
    // Gives false when nothing is due. One certificate gets no plural "s", two or more do.
    text() {
      const { length } = trDue(CO())
      return length > 0 && html`<b>${length}</b> training certificate${length > 1 && 's'} to renew within 30 days`
    },
    place: 'hr',
    // Here `on` is a function that makes the handler, while a calendar event above carries the
    // handler itself.
    on: () => onClick(goToStaff, 'train'),
    priority: 11,
    color: '#c026d3',
  })
}
