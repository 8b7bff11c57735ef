/*
 * Draws an editable table of attendance days, with `S.tsMode` deciding between everybody on one
 * date and one employee through a month. Typed, filled and pasted cells are gathered into whole
 * days by `write` and handed to `changeDays`, which stores them and keeps the step for undo. A
 * window edits one day as a draft and ends in the same `changeDays`. The chosen date and employee
 * are kept in the screen state, and the date has to lie in the timesheet's month to be shown.
 */
import { refusal } from '../../core/access/access'
import { shortFor } from '../../core/language/language'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import type { TimesheetDay } from '../../core/staff'
import { offeredCentres } from '../../core/trade/projects'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { choose } from '../../core/ui/forms/choose'
import { dayField } from '../../core/ui/forms/day'
import { form } from '../../core/ui/forms/form'
import { type Called, orNone } from '../../core/ui/forms/options'
import { type GridColumn, grid, type Written } from '../../core/ui/grid/grid'
import { CO, fdate, S, wordsOf } from '../../core/ui/state'
import { addDays, today, weekday } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { num, r2 } from '../../core/values/values'
import { attCode, attCodes } from '../attendance/codes'
import { coded, hoursPerDay, isEmployedOn, isWeekOff, tsDay } from '../attendance/days'
import { whyLocked } from '../attendance/months'
import { attSummary } from '../attendance/summary'
import { empsForMonth } from '../employees'
import { demandHours } from './cells'
import { changeDays, UNDO_KEYS } from './changes.view'
import { type DayField, timeOf, typeField } from './fields'
import { allPresent, daysOfMonth } from './filling'
import { drawMonth, drawPeople, setTsMonth, tsMonth, xlRows } from './period.view'

// All there is to know of a day, with times, cost centre and note: of everybody on one day, or of one employee in a month.

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The day of everybody, and the employee of a whole month. */
    tsDate?: string
    tsEmp?: string
  }
}

/**
 * `id` is the employee's in the table of one day and the date in the table of one month, so it
 * tells rows apart only within one mode. Code that needs the person or the day takes `empId` and
 * `date`.
 */
interface DayRow {
  id: string
  empId: string
  date: string
  head: string
  note: Called
}

/** It stays while it lies in the month. */
const shownDate = () => [S.tsDate, today()].find(date => date?.startsWith(tsMonth())) ?? `${tsMonth()}-01`

/** Whoever was chosen, also in a month in which he wasn't here. */
const shownEmployee = () => byId(CO().employees, S.tsEmp) ?? empsForMonth(CO(), tsMonth())[0]

function rows(): readonly DayRow[] {
  if (S.tsMode === 'day') {
    const date = shownDate()
    return xlRows([date]).map(({ id, name, designation, payType = 'monthly' }) => ({
      id,
      empId: id,
      date,
      head: name,
      note: designation ? typed(designation) : payType,
    }))
  }
  // `shownEmployee` falls back to the first employee of the month, so this is empty only when the
  // month has nobody either.
  const employee = shownEmployee()
  if (!employee) return []
  return daysOfMonth(tsMonth()).map(date => ({
    id: date,
    empId: employee.id,
    date,
    head: fdate(date),
    note: weekday(date),
  }))
}

/**
 * Reads the company's current data at each call instead of keeping the day in the row, so a row
 * drawn after a change shows what was written. Undefined means that there is no entry.
 */
const dayIn = ({ empId, date }: DayRow) => tsDay(CO(), empId, date)

/** Types into some fields of some days at once. Several of one day follow each other. */
function write(cells: readonly Written<DayRow>[], how?: 'fill' | 'clear' | 'paste') {
  // Keyed by the row object itself, so cells of one day meet only if they carry the same object.
  // Status and note pasted into one row thus become one change instead of two that overwrite each
  // other.
  const days = new Map<DayRow, TimesheetDay | undefined>()
  // Whoever fills somebody's whole month means the days on which he was to work.
  const whole = how === 'fill' && S.tsMode === 'emp' && cells.length >= rows().length && shownEmployee()
  // Filling counts as a whole month by the number of cells: 30 or more where the month has 30
  // rows. Days off and days outside of his employment are then left as they are. Smaller fills,
  // pasting and clearing reach those days too.
  const isFree = (date: string) => whole && (isWeekOff(CO(), date) || !isEmployedOn(whole, date))
  // The first column, `head`, isn't in FIELDS, so text that a block brings for it is ignored.
  for (const { row, column, text } of cells)
    if (column in FIELDS && !isFree(row.date)) {
      // `has` is asked because undefined is a valid result of an earlier cell. With `??` alone, a
      // day just emptied would come back from the stored data.
      const before = days.has(row) ? days.get(row) : dayIn(row)
      days.set(row, typeField(CO(), before, column as DayField, text))
    }
  // Nothing has been stored up to here. If `typeField` refuses one text, the error leaves `write`
  // and none of the block is kept.
  const changes = [...days].map(([{ empId, date }, day]) => ({ empId, date, day }))
  const [first] = changes
  const name = first && byId(CO().employees, first.empId)?.name
  // One call makes one undo step, however many days it holds. The label counts days and not cells,
  // so three fields of one day still read as an edit of that day.
  changeDays(changes, changes.length === 1 ? `edit ${name} ${fdate(first?.date)}` : 'fill')
}

/**
 * These are functions so that the words are looked up when a heading is drawn, not once when the
 * module loads.
 */
const cameIn = () => shortFor('In', 'Time in')
const wentOut = () => shortFor('Out', 'Time out')

/**
 * Zero is shown as an empty cell, so days without hours stay quiet in the table.
 */
const hours = (value: unknown) => (num(value) ? String(r2(num(value))) : '')

/**
 * The one list of what can be edited: `columns` builds its columns from it in this order, and
 * `write` accepts only its keys. A new field needs an entry here and has to be one that
 * `typeField` can read.
 */
const FIELDS: Record<
  DayField,
  Pick<GridColumn<DayRow>, 'letters' | 'stands'> & { label: string | (() => string); of: (day: TimesheetDay) => string }
> = {
  s: { label: 'Status', letters: 14, of: ({ s }) => s },
  in: { label: cameIn, letters: 6, stands: 'end', of: day => day.in ?? '' },
  out: { label: wentOut, letters: 6, stands: 'end', of: day => day.out ?? '' },
  h: { label: 'Hours', letters: 6, stands: 'end', of: ({ h }) => hours(h) },
  ot: { label: 'Overtime', letters: 8, stands: 'end', of: ({ ot }) => hours(ot) },
  proj: { label: 'Project / job', letters: 18, of: ({ proj = '' }) => proj },
  note: { label: 'Note', letters: 32, of: ({ note = '' }) => note },
}

function columns(): GridColumn<DayRow>[] {
  // One answer does for the whole table, because the rows shown lie in a single month. A missing
  // right is named before a closed month.
  const why = refusal({ edit: 'ts' }) ?? whyLocked(CO(), tsMonth())
  const head = S.tsMode === 'day' ? 'Employee' : 'Date'
  return [
    {
      key: 'head',
      label: head,
      letters: 24,
      fixed: true,
      text: ({ head }) => head,
      // A day, or a name.
      words: S.tsMode !== 'day' || undefined,
      draw: (text, { note }) => html`<bdi>${text}</bdi> <span class="muted small">${note}</span>`,
    },
    ...Object.entries(FIELDS).map(
      ([key, { label, letters, stands, of }]): GridColumn<DayRow> => ({
        key,
        label: wordsOf(label),
        letters,
        stands,
        text: row => of(dayIn(row) ?? { s: '', h: 0, ot: 0 }),
        // Only the status column adds words: the name of the code, or “day off” where nothing is
        // entered on a weekly day off.
        draw: (text, row) =>
          html`${text}${key === 's' && text.plain && html` <span class="small">${attCode(CO(), text.plain)?.name}</span>`}${key === 's' && !text.plain && isWeekOff(CO(), row.date) && html`<span class="muted small">day off</span>`}`,
        // Days without an entry count as P here, so only a status other than present gets a
        // colour.
        color(row) {
          const code = dayIn(row)?.s ?? 'P'
          return key === 's' && code !== 'P' && attCode(CO(), code)?.color
        },
        // No `how` is given, so typing into a single cell also works on a day off, even in a month
        // with few rows.
        set: (row, text) => write([{ row, column: key, text }]),
        locked: () => why,
      }),
    ),
  ]
}

const table = grid<DayRow>({
  key: 'tsd',
  name: 'Days',
  rows,
  columns,
  empty: 'No employees',
  block: { write, keys: UNDO_KEYS },
})

const setDate = action('tsDate', {}, (date: string) => {
  S.tsDate = date
  // The month has to follow the date, since `shownDate` passes over a date outside of it. The day
  // before 1 May, for example, moves the table to April. An emptied date leaves the month alone,
  // and today or the first of the month is shown.
  if (date) setTsMonth(date.slice(0, 7))
})
const setEmployee = action('tsEmp', {}, (id: string) => {
  S.tsEmp = id
})

export const tsAllPresent = action('tsAllPresent', { edit: 'ts' }, () => {
  const date = shownDate()
  // The count is what `changeDays` answers: the days handed over that may still change, not only
  // those that came out different.
  const count = changeDays(allPresent(CO(), xlRows([date]), date), 'everyone present')
  toast(count ? `${count} marked present` : 'Nobody was left to mark', 'ok')
})

/** What is chosen above the table: a day, or somebody and his month. */
export function drawChosen(): Html {
  if (S.tsMode === 'day') {
    const date = shownDate()
    return html`
      <span class="row near">
        <button class="btn icon" aria-label="Day before" ${onClick(setDate, addDays(date, -1))}>◀</button>
        ${dayField(setDate, [], html`aria-label="Day"`)('tsDate', date)}
        <button class="btn icon" aria-label="Next day" ${onClick(setDate, addDays(date, 1))}>▶</button>
      </span>
      <b>${weekday(date)}</b>
      ${drawPeople()}
      <button class="btn" ${onClick(tsAllPresent)}>Mark everyone present</button>`
  }
  const employee = shownEmployee()
  if (!employee) return drawMonth()
  // The summary's S is renamed because `S` is the screen state here. Sick days are added to leave
  // below, so 2 of L and 1 of S read as Leave 3.
  const { P, A, L, S: sick, hours, ot } = attSummary(CO(), employee, tsMonth())
  return html`
    ${drawMonth()}
    ${choose({ id: 'tsEmp', of: ['employees'], chosen: employee.id, label: 'Employee' }, setEmployee)}
    <span class="muted">Present ${P} · Absent ${A} · Leave ${L + sick} · Hours ${qfmt(CO(), hours)} · OT ${qfmt(CO(), ot)}</span>`
}

export const drawDays = (): Html => html`
  ${table.draw()}
  <p class="listline listfoot"><span class="keys">Hours fill in by themselves from In / Out (minus a 1-hour break when over 6 hours). Anything above ${hoursPerDay(CO())} hours goes to overtime. Everything stays editable.</span></p>`

/** The same of one day in a window. */
const window = form<TimesheetDay>('tse', [
  {
    key: 's',
    label: 'Status',
    // A code that was switched off later stays on offer for a day that already has it. Otherwise
    // the list couldn't show that day's own status.
    options: ({ s }) =>
      attCodes(CO())
        .filter(({ off, code }) => !off || code === s)
        .map(({ code, name }) => [code, name]),
    // Nobody is paid hours for a day on which he was away.
    changed: draft => Object.assign(draft, coded(CO(), draft.s, draft)),
  },
  { key: 'in', label: cameIn, hint: '08:00' },
  { key: 'out', label: wentOut, hint: '17:00' },
  { key: 'h', label: 'Hours', kind: 'number' },
  { key: 'ot', label: 'Overtime hours', kind: 'number' },
  { key: 'proj', label: 'Project / job', options: () => orNone(offeredCentres(CO())) },
  { key: 'note', label: 'Note', width: 'full' },
])

const tsSave = action('tsSave', { edit: 'ts' }, (empId: string, date: string) => {
  // `in` is a reserved word and can't be a variable, so both times stay together in `times`.
  const { s, h, ot, note, proj, ...times } = window.read()
  // An empty time is kept as it is and never reaches `timeOf`.
  const day = {
    s,
    h: num(h),
    ot: num(ot),
    note,
    proj,
    in: times.in && timeOf(times.in),
    out: times.out && timeOf(times.out),
  }
  // `changeDays` doesn't check hours, so it has to happen here. A refusal, say for 20 hours and 5
  // overtime, stops before anything is written and before the window closes, so the input isn't
  // lost.
  demandHours(CO(), day)
  changeDays([{ empId, date, day }], `edit ${byId(CO().employees, empId)?.name} ${fdate(date)}`)
  closeModal(true)
})

export const tsEdit = action('tsEdit', { edit: 'ts' }, (empId: string, date: string) => {
  // Tells the user of a closed month before he fills in a window that couldn't be saved.
  const why = whyLocked(CO(), date.slice(0, 7))
  if (why) return toast(why, 'bad')
  // Order matters: the empty values come first, the stored day covers them, and the status comes
  // last so that a missing or empty one becomes P.
  window.start({
    in: '',
    out: '',
    proj: '',
    note: '',
    h: 0,
    ot: 0,
    ...tsDay(CO(), empId, date),
    s: tsDay(CO(), empId, date)?.s || 'P',
  })
  openModal(`${byId(CO().employees, empId)?.name} · ${fdate(date)}`, () => window.draw(), {
    footer: mainButton('Save', onClick(tsSave, empId, date)),
  })
})
