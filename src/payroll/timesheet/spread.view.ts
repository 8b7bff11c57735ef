/*
 * Draws the timesheet with a row for each employee and a column for each day, and takes what is
 * typed, pasted or filled there. Text becomes a DayChange in dayAfter, by way of withOvertime in
 * overtime mode and of cellParse and retyped otherwise; fillFrom builds its changes from stored
 * days instead. Both end in changeDays, which gets a block in one call together with a name for
 * it. Remarks take a way of their own, xlNote, and belong to tsMonth rather than to a day.
 */
import { Refusal, refusal } from '../../core/access/access'
import { said, tongue } from '../../core/language/language'
import { byId } from '../../core/records/records'
import type { Employee, TimesheetDay } from '../../core/staff'
import { action } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { type GridColumn, grid, type Written } from '../../core/ui/grid/grid'
import { roomFor } from '../../core/ui/list/letters'
import { CO, counted, fdate, S } from '../../core/ui/state'
import { windowWidth } from '../../core/ui/width'
import { today, weekday } from '../../core/values/dates'
import { html, type Typed, typed } from '../../core/values/html'
import { num, r2 } from '../../core/values/values'
import { attCode } from '../attendance/codes'
import { coded, type DayChange, isEmployedOn, isWeekOff, noteMonth, tsDay, tsRec } from '../attendance/days'
import { whyLocked } from '../attendance/months'
import { xlTot } from '../attendance/summary'
import { cellParse, cellText, demandHours, monthTexts, retyped } from './cells'
import { changeDays, UNDO_KEYS } from './changes.view'
import { tsMonth, xlDates, xlRows } from './period.view'

// The timesheet of many people over many days: a cell is a day.

export const XL_TOT = {
  worked: 'Worked days',
  A: 'Absent',
  L: 'Paid leave',
  S: 'Sick',
  U: 'Unpaid',
  HO: 'Holidays',
  W: 'Weekly off',
  hours: 'Regular hours',
  ot: 'Overtime h',
  payH: 'Payable hours',
} as const
type Total = keyof typeof XL_TOT

/**
 * Tells days from the other columns by their keys, which are words such as note or ot for the
 * rest.
 */
const isDate = (key: string) => /^\d{4}-\d\d-\d\d$/.test(key)

/** Only overtime is typed; the rest of the day stays as it is. */
const isOvertime = () => S.tsMode === 'ot'

function withOvertime(before: TimesheetDay | undefined, text: string): TimesheetDay | undefined {
  // 1,5 is read as 1.5. The next line still refuses what isn't a plain number, so -2 or 2h gets no
  // further.
  const ot = r2(num(text.trim().replace(',', '.')))
  if (text.trim() && !/^\d+([.,]\d+)?$/.test(text.trim())) throw new Refusal('Type hours of overtime, e.g. 2 or 1.5')
  // The same hours give back the day as it was, so that emptying an unmarked day doesn't make it
  // present.
  if (ot === num(before?.ot)) return before
  // Overtime needs a code to stand on: 2 typed on an unmarked day makes it P with ot 2.
  const day = { ...(before?.s ? before : coded(CO(), 'P', before)), ot }
  demandHours(CO(), day)
  return day
}

/**
 * Works out the change without writing it, so that write can gather a whole block first. A Refusal
 * of the text passes through to the caller.
 */
function dayAfter(empId: string, date: string, text: string): DayChange {
  const before = tsDay(CO(), empId, date)
  return { empId, date, day: isOvertime() ? withOvertime(before, text) : retyped(before, cellParse(CO(), text)) }
}

export const xlSetText = action('xlSetText', { edit: 'ts' }, (empId: string, date: string, text: string) => {
  // The second argument names the step for undo, as in “Undone: edit Ali 02 Nov 2026”.
  changeDays([dayAfter(empId, date, text)], `edit ${byId(CO().employees, empId)?.name} ${fdate(date)}`)
})

/**
 * One remark stands for the whole of tsMonth, even when the sheet shows days of two months.
 */
export const xlNote = action('xlNote', { edit: 'ts' }, (empId: string, text: string) =>
  noteMonth(CO(), empId, tsMonth(), text),
)

const countOf = (count: number) => `${count} cell${count === 1 ? '' : 's'}`

/** Whoever chooses a row by its name means the days on which people work, and a whole column those who were there. */
const isMeant = (row: Employee, date: string, columns: readonly string[]) =>
  isEmployedOn(row, date) && !(columns.some(key => key in XL_TOT) && isWeekOff(CO(), date))

/** Whatever of a copied block means something is taken, and the user hears of the rest. */
function write(cells: readonly Written<Employee>[], how: 'fill' | 'clear' | 'paste') {
  // Beside days, remarks are left alone.
  if (cells.every(({ column }) => column === 'note')) for (const { row, text } of cells) xlNote(row.id, text)
  // Stays empty unless something is pasted, as only then a Refusal is caught.
  const faults: string[] = []
  // The columns of the whole block are needed, because isMeant knows by a total among them that a
  // row was chosen by its name.
  const columns = [...new Set(cells.map(({ column }) => column))]
  const changes = cells.flatMap(({ row, column, text }) => {
    if (!isDate(column)) return []
    // A single cell is filled whatever its day. In a larger block, days on which the person isn't
    // employed are passed over, and weekly days off as well if a total is among the columns.
    if (how === 'fill' && cells.length > 1 && !isMeant(row, column, columns)) return []
    try {
      return [dayAfter(row.id, column, text)]
    } catch (error) {
      // When filling or clearing, the first Refusal ends it before changeDays has run, so no day
      // is written. A paste goes on with the next cell. Errors of other kinds get through in
      // either case.
      if (!(error instanceof Refusal) || how !== 'paste') throw error
      faults.push(`${row.name} ${fdate(column)}: ${error.message}`)
      return []
    }
  })
  const count = changeDays(changes, how)
  // Only the first fault is spelled out, the count covers the rest. With one bad cell in six, this
  // tells of 1 and the next line of 5.
  if (faults.length) toast(`${countOf(faults.length)} not pasted – ${faults[0]}`, 'bad')
  if (how === 'paste' && count) toast(`${countOf(count)} pasted`, 'ok')
}

/** Gives the chosen cells what stands in the first of them, in each column or in each row. */
function fillFrom(way: 'down' | 'right') {
  const { rows, columns } = sheet.picked()
  const keys = columns.map(({ key }) => key)
  const dates = keys.filter(isDate)
  // down and right count from 0 within the selection. right counts days only, so the first chosen
  // day is the source even if the name column was chosen with it.
  const cells = rows.flatMap((row, down) => dates.map((date, right) => ({ row, date, down, right })))
  const changes = cells.flatMap(({ row, date, ...place }): DayChange[] => {
    // Place 0 is the source itself and is left out, so one row alone can't be filled down, nor one
    // day alone to the right.
    if (!place[way] || (way === 'right' && !isMeant(row, date, keys))) return []
    const first = way === 'down' ? tsDay(CO(), rows[0]?.id ?? '', date) : tsDay(CO(), row.id, dates[0] ?? '')
    // Only code, hours and overtime are copied. Times, cost centre and note of the source stay
    // with it.
    const copy = first && { s: first.s, h: num(first.h), ot: num(first.ot) }
    return [{ empId: row.id, date, day: retyped(tsDay(CO(), row.id, date), copy) }]
  })
  changeDays(changes, `fill ${way}`)
}

/** How many letters the longest cell of each day has. */
function widest(rows: readonly Employee[], dates: readonly string[]): Map<string, number> {
  // Holds just the days that need more than three letters; dayColumn takes 3 for the others.
  const most = new Map<string, number>()
  for (const month of new Set(dates.map(date => date.slice(0, 7))))
    for (const { id } of rows) {
      const sheet = tsRec(CO(), id, month)
      for (const [key, { length }] of sheet ? monthTexts(CO(), sheet) : []) {
        // Stored days have keys of two digits: 02 in the sheet of 2026-11 is the column
        // 2026-11-02.
        const date = `${month}-${key}`
        if (length > (most.get(date) ?? 3)) most.set(date, length)
      }
    }
  return most
}

function dayColumn(date: string, letters: number | undefined, reason: string | undefined): GridColumn<Employee> {
  // A lacking right locks all days alike, but whyLocked is asked for the month of each day. So
  // from 2026-11-30 to 2026-12-01 the first day can be locked and the second open.
  const why = reason ?? whyLocked(CO(), date.slice(0, 7))
  const textOf = ({ id }: Employee) => {
    const day = tsDay(CO(), id, date)
    return isOvertime() ? (num(day?.ot) ? String(r2(num(day?.ot))) : '') : cellText(CO(), day)
  }
  // Asked once for the column; only employment differs from row to row.
  const isOff = isWeekOff(CO(), date)
  return {
    key: date,
    label: date === today() ? html`<b class="today">${Number(date.slice(8))}</b>` : String(Number(date.slice(8))),
    // Other languages have no single letter for each day.
    note: weekday(date).slice(0, tongue() ? 3 : 1),
    title: fdate(date),
    letters: letters ?? 3,
    stands: 'middle',
    dim: isOff || (employee => !isEmployedOn(employee, date)),
    text: textOf,
    // Most people are there on most days. Colour is for what differs.
    color({ id }) {
      // An unmarked day counts as P here and gets no colour.
      const { s = 'P' } = tsDay(CO(), id, date) ?? {}
      return s !== 'P' && attCode(CO(), s)?.color
    },
    tell: ({ id }) => tellDay(date, tsDay(CO(), id, date)),
    set: ({ id }, text) => xlSetText(id, date, text),
    locked: () => why,
  }
}

/** All there is to know of a day, for the pointer. */
function tellDay(date: string, day: TimesheetDay | undefined): Typed {
  // Without a time of leaving this reads “08:00–”.
  const times = day?.in && `${day.in}–${day.out ?? ''}`
  const name = day?.s ? attCode(CO(), day.s)?.name : 'not marked'
  // Hours of zero give 0 instead of a text and fall to the filter below, so a day of absence shows
  // no “0 h”.
  const hours = [num(day?.h) && `${r2(num(day?.h))} h`, num(day?.ot) && `+${r2(num(day?.ot))} OT`]
  // Date, name and hours go through said; times, cost centre and note are shown as they are
  // stored.
  const ours = [fdate(date), name, ...hours].map(text => text && said(text))
  return typed([...ours, times, day?.proj, day?.note].filter(Boolean).join(' · '))
}

/**
 * Has no set, so such a column is for reading. The remarks spread it and add set and locked.
 */
const told = (key: string, label: string, letters: number, text: (employee: Employee) => string, fixed?: true) =>
  ({ key, label, letters, text, fixed }) satisfies GridColumn<Employee>

/** Totals with two decimals, and nothing for none. */
const figure = (value: number) => (value ? value.toFixed(2) : '')

function columns(): GridColumn<Employee>[] {
  const dates = xlDates()
  const rows = xlRows(dates)
  const reason = refusal({ edit: 'ts' })
  // Meant for the remarks, which belong to tsMonth. The days get the bare reason and ask for their
  // own month.
  const locked = reason ?? whyLocked(CO(), tsMonth())
  // Worked out once for all rows, since the cells of the totals and their sums both read it.
  const totals = new Map(rows.map(({ id }) => [id, xlTot(CO(), { id }, dates)]))
  const letters = widest(rows, dates)
  const codes = rows.map(({ code }) => code)
  const about = [
    told('dept', 'Department', 10, ({ dept }) => dept),
    told('designation', 'Designation', 12, ({ designation }) => designation),
  ]
  // A month is seen whole before anything else.
  const isWide = windowWidth() > 1700
  // The tests count on these places: name 0, ID 1 and, unless the window is wide, the first day 2.
  // With 30 days the remarks then stand at 34.
  return [
    {
      ...told('name', 'Employee', 16, ({ name }) => name, true),
      total: `Total (${counted(rows.length, 'employee')})`,
      // bdi keeps a name written from right to left from disturbing the text around it.
      draw: name => html`<bdi>${name}</bdi>`,
    },
    told('code', 'ID', roomFor(codes, 5), ({ code }) => code, true),
    ...(isWide ? about : []),
    ...dates.map(date => dayColumn(date, letters.get(date), reason)),
    ...(isWide ? [] : about),
    {
      ...told('note', 'Remarks', 18, ({ id }) => tsRec(CO(), id, tsMonth())?.note ?? ''),
      set: ({ id }, text) => xlNote(id, text),
      locked: () => locked,
    },
    ...(Object.keys(XL_TOT) as Total[]).map(key => ({
      ...told(key, XL_TOT[key], 10, ({ id }) => figure(totals.get(id)?.[key] ?? 0)),
      stands: 'end' as const,
      total: figure([...totals.values()].reduce((sum, total) => sum + total[key], 0)),
    })),
  ]
}

/**
 * rows and columns are functions, so the sheet can ask S anew instead of keeping a list. fillFrom
 * uses sheet although it stands above it, which works because it runs only on a key press.
 */
export const sheet = grid<Employee>({
  key: 'xl',
  name: 'Timesheet',
  rows: xlRows,
  columns,
  empty: 'No employees for this period / filter',
  block: {
    write,
    keys: { ...UNDO_KEYS, 'Ctrl+D': () => fillFrom('down'), 'Ctrl+R': () => fillFrom('right') },
  },
})
