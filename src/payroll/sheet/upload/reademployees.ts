/*
 * Reads a list of employees and, where the file has one, a time sheet for a given month, and joins
 * both into one plan. Titles in the first row decide which column is which; each row is matched to
 * a person, and what differs from the stored data goes into the plan. The list has to be read
 * first, because its rows tell the time sheet who is new. Both readers add to the same array of
 * faults.
 */
import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import type { ReadSheet } from '../../../core/output/sheets'
import type { Employee } from '../../../core/staff'
import { monthText, p2 } from '../../../core/values/dates'
import { num } from '../../../core/values/values'
import { toChange } from '../../access'
import { monthDays } from '../../attendance/days'
import { usualPayType } from '../../employees'
import { payHeads } from '../../pay/components'
import { runOf } from '../../pay/runs'
import { statusTxt } from '../../status'
import { AMOUNTS, EMP_COLS, type EmpKey } from './empcolumns'
import { cellReader, type Person, peopleIn, unreadIn } from './people'
import { figureIn, isSame, type PlanRow, type RowFault, textIn, type UploadPlan } from './plan'
import { dayReader } from './readdays'

// A list of employees, and a time sheet with a column for each day: two sheets of one file.

const DATES: readonly string[] = ['statusDate', 'eidExpiry', 'passportExpiry', 'visaExpiry', 'joinDate']

/** What a cell says of an employee that isn't so already. */
function fieldIn({ employee, row, tell }: Person, titles: readonly string[], key: EmpKey, place: number) {
  const cell = cellReader({ row, tell }, titles)
  // Compared as the text that the status is shown as, so a cell that merely repeats it isn't read
  // any further.
  if (key === 'status') return employee && isSame(statusTxt(employee), textIn(row[place])) ? {} : cell.status(place)
  if (AMOUNTS.includes(key)) {
    const read = cell.amount(place, key === 'openBal')
    // An amount that couldn't be read changes nothing, but 0 is a real answer: it replaces a
    // stored 3000, and is no change where nothing is stored.
    return read === undefined || read === num(employee?.[key]) ? {} : { [key]: read }
  }
  const value = DATES.includes(key)
    ? cell.date(place)
    : key === 'payType'
      ? cell.word(place, ['hourly', 'daily', 'monthly'])
      : key === 'payChannel'
        ? cell.channel(place)
        : cell.text(place)
  // An employee with no pay type or channel stored counts as monthly and paid by bank, so a sheet
  // that says so changes nothing. For somebody new the same word is taken as a field.
  const usual = key === 'payType' ? 'monthly' : key === 'payChannel' ? 'bank' : ''
  // An empty cell never clears what is stored.
  return value === (employee?.[key] || (employee && usual)) || !value ? {} : { [key]: value }
}

interface Read {
  rows: PlanRow[]
  warnings: string[]
  /** Heads of columns that hold something and aren't read. */
  unread: readonly string[]
}

export const unreadNote = (title: string, unread: readonly string[]) =>
  unread.length ? [`Columns of “${title}” that aren’t read: ${unread.join(', ')}`] : []

const headless = (title: string, heads: string): Read => ({
  rows: [],
  warnings: [`“${title}” has no column ${heads} in its first row: nobody is read there`],
  unread: [],
})

/** Reads a list of employees. */
export function readEmployees(company: Company, [title, [head = [], ...lines]]: ReadSheet, faults: RowFault[]): Read {
  const titles = head.map(textIn)
  const mayPay = !refusal({ edit: 'payroll' })
  // Matches the beginning of a title in any case, so “Code (staff no.)” is found as “Code”.
  const placeOf = (start: string) => titles.findIndex(title => title.toLowerCase().startsWith(start.toLowerCase()))
  const places = EMP_COLS.flatMap(([key, name]) => {
    const place = placeOf(name.split(' (')[0] ?? '')
    // Columns that the user may not change are left out as well, so they are not handed to
    // `unreadIn` as read.
    return place < 0 || refusal(toChange(key)) ? [] : { key, place }
  })
  const [code, name] = [placeOf('Code'), placeOf('Employee name')]
  if (name < 0) return headless(title, '“Employee name”')
  // Row 1 holds the heads, so the first person stands in row 2; faults are numbered from there.
  const people = peopleIn(company, { title, lines, first: 2, code, name }, faults)
  const rows = people.map((person): PlanRow => {
    const fields: Partial<Employee> = Object.assign(
      {},
      ...places.map(({ key, place }) => fieldIn(person, titles, key, place)),
    )
    const { employee, code, name } = person
    // Settled after the columns are merged, since it is worked out from the fields that the sheet
    // gave.
    if (!employee && mayPay) fields.payType = usualPayType(fields)
    return { empId: employee?.id, code, name, fields, days: {}, amounts: {} }
  })
  return { rows, warnings: [], unread: unreadIn(titles, people, [code, name, ...places.map(({ place }) => place)]) }
}

/** Reads a time sheet with a row for each employee. `added` are those that the file brings. */
function readTimes(
  company: Company,
  month: string,
  [title, [head = [], ...lines]]: ReadSheet,
  added: readonly PlanRow[],
  faults: RowFault[],
): Read {
  const titles = head.map(textIn)
  const placeOf = (name: string) => titles.findIndex(title => isSame(title, name))
  const dayPlaces = titles.flatMap((title, place) => {
    // Takes “01 M” or “7”, but not “1st”. Any other title gives no number and fails the range
    // below, as does 31 in a month of 30 days.
    const day = Number(/^(\d{1,2})(\s|$)/.exec(title)?.[1])
    return day >= 1 && day <= monthDays(month) ? [{ place, date: `${month}-${p2(day)}` }] : []
  })
  const run = runOf(company, month)
  // Once the month's run has left draft, its amounts aren't read from the sheet at all; the days
  // still are.
  const isOpen = !refusal({ edit: 'payroll' }) && (!run || run.status === 'draft')
  const amountPlaces = isOpen
    ? [
        ...[
          ['fine', 'Fines'],
          ['ded', 'Deduction'],
          ['bonus', 'Bonus'],
          ['advRec', 'Advance recovery'],
        ],
        ...payHeads(company).map(({ k, n }) => [`h:${k}`, n]),
      ].flatMap(([key = '', name = '']) => (placeOf(name) < 0 ? [] : [{ key, place: placeOf(name) }]))
    : []
  const [code, name] = [placeOf('Code'), placeOf('Employee name')]
  if (code < 0 && name < 0) return headless(title, '“Code” or “Employee name”')
  const days = dayReader(company)
  const people = peopleIn(company, { title, lines, first: 2, code, name }, faults, added)
  const rows = people.map((person): PlanRow => {
    const { employee, code, name } = person
    const stored = run?.rows.find(({ empId }) => empId === employee?.id)
    const cell = cellReader(person, titles)
    const amounts = amountPlaces.flatMap(({ key, place }) => {
      const amount = cell.amount(place)
      // Without a stored row the figure is 0, so a typed 0 is no change while a fine of 50 is.
      return amount === undefined || amount === figureIn(stored, key) ? [] : [[key, amount] as const]
    })
    return {
      empId: employee?.id,
      code,
      name,
      fields: {},
      amounts: Object.fromEntries(amounts),
      days: days.read(person, dayPlaces),
    }
  })
  const read = [...dayPlaces, ...amountPlaces].map(({ place }) => place)
  return { rows, warnings: days.warnings(), unread: unreadIn(titles, people, [code, name, ...read]) }
}

/** What a list of employees would change, with its time sheet. One sheet may be both. */
export function readTwoSheets(company: Company, sheets: readonly ReadSheet[], month: string): UploadPlan {
  const faults: RowFault[] = []
  // With no sheet named after employees the first one is taken as the list, which may then be the
  // time sheet, too.
  const list = sheets.find(([name]) => /employee/i.test(name)) ?? sheets[0] ?? ['', []]
  const times = sheets.find(([name]) => /time/i.test(name))
  const employees = readEmployees(company, list, faults)
  // `employees.rows` lets people whom the list adds be found here, although the company doesn't
  // have them yet.
  const worked = times && readTimes(company, month, times, employees.rows, faults)
  const isOne = times === list
  // In a sheet that is both, a column counts as unread only if neither reader took it: “Fines”
  // means nothing to the list, but the time sheet reads it.
  const unread = isOne ? employees.unread.filter(title => worked?.unread.includes(title)) : employees.unread
  const told = new Set<string>()
  return {
    month,
    found: `Employees and timesheet of ${monthText(month)}`,
    notes: [],
    rows: [...employees.rows, ...(worked?.rows ?? [])],
    warnings: [
      ...employees.warnings,
      ...(worked?.warnings ?? []),
      ...unreadNote(list[0], unread),
      ...(times && !isOne ? unreadNote(times[0], worked?.unread ?? []) : []),
    ],
    // A sheet that is both is read twice.
    faults: faults.filter(({ sheet, row, why }) => {
      const key = [sheet, row, why].join('\n')
      // `add` returns the set, which is truthy, so the first of equal faults is kept and
      // remembered in one step.
      return !told.has(key) && told.add(key)
    }),
  }
}
