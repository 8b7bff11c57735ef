/*
 * Turns the day cells of a sheet's rows into the days of a plan, keeping those that differ from
 * the stored timesheet. The reader holds tallies that `read` fills by way of `isFit`, and `notes`
 * and `warnings` turn them into text, so both must be asked after the last person is read. Some
 * oddities keep a day out, while others are merely reported and the day is loaded all the same.
 */
import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import { inText } from '../../../core/kinds/collections'
import { monthText, nameOfMonth } from '../../../core/values/dates'
import { numberIn } from '../../../imports/cells'
import { isEmployedOn, monthDays, tsDay } from '../../attendance/days'
import { TS_ST, tsEditable, tsPer } from '../../attendance/months'
import { dayValue } from '../columns'
import { typedDay } from '../typing'
import type { Person } from './people'
import { isSame, textIn } from './plan'

const MOST_TOLD = 8

/** Reads the days of people out of a sheet, and remembers what can't be loaded or looks wrong. */
export function dayReader(company: Company) {
  const mayWrite = !refusal({ edit: 'ts' })
  const refused = new Map<string, number>()
  const long: string[] = []
  const unpaid = new Map<string, number>()
  const odd = { people: new Set<string>(), dates: new Set<string>(), hours: 0 }

  /** Whether a day's text can be loaded. */
  function isFit({ employee, tell, ...row }: Person, date: string, text: string): boolean {
    const person = [row.code, row.name].filter(Boolean).join(' ')
    const [month, day] = [date.slice(0, 7), date.slice(8)]
    if (!mayWrite || !tsEditable(company, month)) {
      refused.set(month, (refused.get(month) ?? 0) + 1)
      return false
    }
    // Such a day is loaded and just counted for the warning. Somebody new has no employee yet, so
    // this check passes him by.
    if (employee && !isEmployedOn(employee, date)) unpaid.set(person, (unpaid.get(person) ?? 0) + 1)
    const hours = numberIn(text)
    // 27 hours are noted for the user and skip `typedDay`; a code such as “A” isn't above 24 and
    // goes on to it.
    if (hours > 24) long.push(`${person}: ${text} hours on ${day}`)
    else
      try {
        // Called for its exception alone: the result is dropped, and a throw means that the text
        // can't stand for a day.
        typedDay(company, text, employee && tsDay(company, employee.id, date))
      } catch {
        tell(`“${text.slice(0, 20)}” on ${day} is neither hours nor a code`)
        return false
      }
    if (Number(day) > monthDays(month)) {
      odd.people.add(person)
      odd.dates.add(`${day} ${nameOfMonth(`${month}-01`)}`)
      // A code has no hours to add, so it counts as 0 here.
      odd.hours += hours || 0
    }
    return true
  }

  const few = (lines: readonly string[], more: string) => [
    ...lines.slice(0, MOST_TOLD),
    ...(lines.length > MOST_TOLD ? [`… ${lines.length - MOST_TOLD} more ${more}`] : []),
  ]

  return {
    /** Those that aren't so already. A day that is empty in the sheet stays as it is. */
    read: (person: Person, places: readonly { place: number; date: string }[]) =>
      Object.fromEntries(
        places.flatMap(({ place, date }) => {
          const text = textIn(person.row[place])
          if (!text || text === '-') return []
          const known = person.employee && dayValue(tsDay(company, person.employee.id, date))
          // The comparison comes before `isFit`, so a closed month is reported just for days that
          // would change: a stored 8 that is 8 again in the sheet isn't counted as refused.
          return !isSame(String(known ?? ''), text) && isFit(person, date, text) ? [[date, text] as const] : []
        }),
      ),
    notes: () =>
      odd.people.size
        ? [
            `${odd.people.size} rows have ${odd.hours} hours on ${[...odd.dates].join(', ')} (a date that month does not have) – loaded and counted, as in the sheet.`,
          ]
        : [],
    warnings: () => [
      ...[...refused].map(([month, count]) => {
        const why = mayWrite
          ? `the timesheet is ${inText(TS_ST[tsPer(company, month).status].text)}`
          : 'you can only view timesheets'
        return `${count} days of ${monthText(month)} are not loaded: ${why}`
      }),
      ...few(
        [...unpaid].map(([person, count]) => `${person}: ${count} days before joining or after leaving aren’t paid`),
        'people with days that aren’t paid',
      ),
      ...few(
        long.map(entry => `More than 24 hours in one day – please check: ${entry}`),
        'days over 24 hours',
      ),
    ],
  }
}
