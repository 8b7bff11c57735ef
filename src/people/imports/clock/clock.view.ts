/*
 * Draws the window in which the log of a time clock becomes timesheet days, and writes those days.
 * Its state is S.bio: opening starts it empty, choosing a file fills in the punches and a plan
 * worked out from them, and the lists, the summary and the footer draw from that plan. Linking a
 * machine ID or taking the days over plans again from the same punches. A day with a `why` is
 * shown but not written. install has to run for the button to appear.
 */
import { audit } from '../../../core/audit'
import { shortFor } from '../../../core/language/language'
import { action, FILES, onClick, onFiles } from '../../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../../core/ui/dialogs'
import { choose } from '../../../core/ui/forms/choose'
import { list } from '../../../core/ui/list/list'
import { CO, counted, F, S } from '../../../core/ui/state'
import { drawTabs } from '../../../core/ui/tabs'
import { type Html, html } from '../../../core/values/html'
import { num } from '../../../core/values/values'
import { isEmployedOn } from '../../../payroll/attendance/days'
import { cellText } from '../../../payroll/timesheet/cells'
import { changeDays } from '../../../payroll/timesheet/changes.view'
import { setTsMonth } from '../../../payroll/timesheet/period.view'
import { bandActs } from '../../../shell/window.view'
import { type ClockDay, type ClockId, type ClockPlan, linkClock, planClock } from './clock'
import { type PunchFile, readPunches } from './punches'

declare module '../../../core/ui/state' {
  interface ScreenState {
    /** The log of a time clock, and what it would change. */
    bio?: { isReading?: boolean; file?: PunchFile; plan?: ClockPlan; tab?: string }
  }
}

const EDIT = { edit: 'ts' }

/**
 * Nobody fitting and several fitting both count as open; a machine ID is settled by exactly one
 * fit.
 */
const isOpen = ({ fits }: ClockId) => fits.length !== 1

const bioTab = action('bioTab', {}, (key: string) => {
  if (S.bio) S.bio.tab = key
})

/**
 * `bio` is held from before the wait, so what was read lands on the window it was chosen in, even
 * if S.bio is another object by then. A read that throws leaves the earlier file and plan as they
 * were.
 */
const bioRead = action('bioRead', EDIT, async ([file]: File[]) => {
  const { bio } = S
  if (!file || !bio) return
  bio.isReading = true
  try {
    bio.file = await readPunches(file)
    bio.plan = planClock(CO(), bio.file.punches)
    // Whoever isn't known is asked for first.
    bio.tab = bio.plan.ids.some(isOpen) ? 'ids' : 'days'
  } finally {
    bio.isReading = false
  }
})

/**
 * The link is stored first, then the plan is made anew from the punches already read, so its days
 * and IDs take the new link in. The tab stays, so the next ID can be linked right away.
 */
const bioMap = action('bioMap', EDIT, (machineId: string, empId: string) => {
  linkClock(CO(), machineId, empId)
  if (S.bio?.file) S.bio.plan = planClock(CO(), S.bio.file.punches)
})

/**
 * The summary, the footer button and bioApply all count by this one rule, so what is announced is
 * what gets written.
 */
const readyDays = () => S.bio?.plan?.days.filter(({ why }) => !why) ?? []

const bioApply = action('bioApply', EDIT, () => {
  // Plans once more against the company as it is now, since the timesheet may have changed after
  // the file was read.
  if (S.bio?.file) S.bio.plan = planClock(CO(), S.bio.file.punches)
  const ready = readyDays()
  // Days with a `why`: 12 planned and 10 ready leave 2, which the toast calls skipped.
  const left = (S.bio?.plan?.days.length ?? 0) - ready.length
  changeDays(
    ready.map(({ employee, date, day }) => ({ empId: employee.id, date, day })),
    'attendance machine',
  )
  audit(CO(), 'Attendance import', `${ready.length} days`)
  // The timesheet shows what came in.
  if (ready[0]) setTsMonth(ready[0].date.slice(0, 7))
  // `ready` and `left` were worked out before the state goes, so the toast still has its numbers.
  S.bio = undefined
  closeModal(true)
  toast(`${counted(ready.length, 'day')} put into timesheets${left ? ` · ${left} skipped` : ''}`, 'ok')
})

type IdRow = ClockId & { key: string }

/** Those that still need somebody come first. */
const ids = list<IdRow & { id: string }>({
  key: 'bioIds',
  title: 'Machine IDs',
  view: [],
  files: false,
  // The machine ID moves to `key` because `id` is overwritten with the place in the plan, taken
  // before sorting. Open IDs give 1 and settled ones 0, so the open ones come first.
  rows: () =>
    (S.bio?.plan?.ids ?? [])
      .map((found, at) => ({ ...found, key: found.id, id: String(at) }))
      .sort((a, b) => Number(isOpen(b)) - Number(isOpen(a))),
  columns: [
    { key: 'key', label: 'Machine ID', kind: 'code', value: ({ key }) => key },
    { key: 'punches', label: 'Punches', kind: 'number', value: ({ punches }) => punches },
    {
      key: 'who',
      label: 'Which employee?',
      value: ({ fits }) => fits.map(({ name }) => name).join(', ') || '–',
      // With two or more fits nothing is chosen beforehand, so somebody has to decide. `key` is
      // handed along because bioMap takes the machine ID before the employee.
      draw: (_, { id, key, fits: [first, another] }) =>
        choose(
          {
            ...{ id: `bio-${id}`, of: ['employees'], only: ({ status }) => status !== 'left' },
            ...{ chosen: another ? '' : first?.id, hint: '— choose —', label: `Employee ${key}` },
          },
          bioMap,
          key,
        ),
      control: true,
      room: 2,
    },
    {
      key: 'note',
      label: 'Note',
      value: ({ fits }) =>
        fits[1] ? `Fits ${fits.map(({ name }) => name).join(', ')}` : fits[0] ? '' : 'Nobody has this ID',
      words: true,
      draw: text => html`<span class="warn">${text}</span>`,
    },
  ],
  empty: 'There are no punches in this file',
})

const UNPAID = 'Isn’t paid: before joining or after leaving'
const hours = (value: number) => value || false

const days = list<ClockDay>({
  key: 'bioDays',
  title: 'Days',
  view: [],
  rows: () => S.bio?.plan?.days ?? [],
  columns: [
    { key: 'employee', label: 'Employee', value: ({ employee }) => employee.name },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'in', label: () => shortFor('In', 'Time in'), kind: 'code', value: day => day.in },
    {
      key: 'out',
      // Given as a function, so shortFor runs when the label is asked for and not when the module
      // loads.
      label: () => shortFor('Out', 'Time out'),
      kind: 'code',
      value: ({ out }) => out ?? 'no out',
      words: true,
    },
    { key: 'h', label: 'Hours', kind: 'number', value: ({ day }) => hours(num(day.h)) },
    { key: 'ot', label: 'Overtime', kind: 'number', value: ({ day }) => hours(num(day.ot)) },
    { key: 'before', label: 'Replaces', kind: 'code', value: ({ before }) => cellText(CO(), before) },
    {
      key: 'note',
      label: 'Note',
      // A reason for leaving the day out stands alone. Otherwise the remarks are joined, and
      // UNPAID is just one of them: such a day is still ready and gets written.
      value: ({ why, isNight, employee, date }) =>
        why ?? [isNight && 'Night shift', !isEmployedOn(employee, date) && UNPAID].filter(Boolean).join(' · '),
      words: true,
      draw: (text, { why }) => html`<span class="${why ? 'bad' : 'warn'}">${text}</span>`,
      room: 2,
    },
  ],
  empty: 'Nothing in it is new',
})

const MOST_TOLD = 5

/**
 * The keys have to agree with what bioRead sets and drawPlan compares; a tab other than 'ids'
 * shows the days.
 */
const TABS = [
  { key: 'days', title: 'Days' },
  { key: 'ids', title: 'Machine IDs' },
]

/** What was found, and what has to be known before it is taken over. */
function drawPlan({ punches, unread }: PunchFile, plan: ClockPlan): Html {
  const ready = readyDays()
  const open = plan.ids.filter(isOpen).length
  // Counts ready days that already have a code in the timesheet; days left out replace nothing.
  const replaced = ready.filter(({ before }) => before?.s).length
  const left = plan.days.length - ready.length
  // Seven unread lines give five examples and an ellipsis, while the count beside them still says
  // seven.
  const told = unread.slice(0, MOST_TOLD).map(({ row, text }) => `row ${row} “${text}”`)
  return html`
    <p><b>${punches.length}</b> punches · <b>${ready.length}</b> employee-days ready${open > 0 && ` · ${open} machine ID(s) not linked`}${plan.known > 0 && ` · ${plan.known} there already`}</p>
    ${replaced > 0 && html`<p class="warn">${counted(replaced, 'day')} of the timesheet will be replaced.</p>`}
    ${left > 0 && html`<p class="bad">${counted(left, 'day')} will be left out: the list tells why.</p>`}
    ${unread.length > 0 && html`<p class="bad">${counted(unread.length, 'line')} can’t be read: ${told.join(', ')}${unread.length > MOST_TOLD && ' …'}</p>`}
    ${(S.bio?.tab === 'ids' ? ids : days).draw(drawTabs(TABS, S.bio?.tab, bioTab))}`
}

/**
 * While a second file is being read, the plan of the first stays below the progress bar.
 */
const drawBio = (): Html => {
  const { isReading, file, plan } = S.bio ?? {}
  return html`
    <div class="stack">
      <p>Choose the file from the machine: ZKTeco attlog.dat (USB download) or a CSV / text export with the user ID, date and time. Each day’s first punch is time in and the last punch is time out; hours over the normal day are overtime.</p>
      <div class="row">
        <label class="btn ${!file && 'pri'}">Attendance file
          <input class="said" type="file" accept=".dat,.txt,.csv,.tsv" ${onFiles(bioRead, FILES)}>
        </label>
      </div>
      ${isReading && html`<div class="progress"><i class="going"></i></div>`}
      ${file && plan && drawPlan(file, plan)}
    </div>`
}

/**
 * Starts from an empty state, so a file from an import that was cancelled doesn't come back.
 */
const bioModal = action('bioModal', EDIT, () => {
  S.bio = {}
  openModal('Import from attendance machine', drawBio, {
    wide: true,
    nofocus: true,
    // A function, so the button can come and go with the plan as files are read and IDs linked.
    footer: () => html`
      ${cancelButton()}
      ${readyDays().length > 0 && html`<button class="btn pri" ${onClick(bioApply)}>Put into timesheets</button>`}`,
  })
})

/**
 * Meant to run once: another call would push a second button.
 */
export function install() {
  bandActs.push({
    view: 'hr',
    act: () => S.hrTab === 'ts' && F('ts') && { label: 'Attendance machine', on: onClick(bioModal) },
  })
}
