import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import { grouped } from '../../../core/records/records'
import type { Employee } from '../../../core/staff'
import { xDate } from '../../../core/values/dates'
import { faultOf, numberIn } from '../../../imports/cells'
import { coded, codeKey, sameCodes } from '../columns'
import { readStatus } from '../typing'
import { isSame, type PlanRow, plainText, type RowFault, type SheetCells, type Tell, textIn } from './plan'

// Who stands in the rows of a sheet, and what its cells say.

/** A sheet below its heads. */
interface Lines {
  title: string
  lines: readonly SheetCells[]
  /** The number that a spreadsheet program gives the first of them. */
  first: number
  /** The columns of codes and names. */
  code?: number
  name?: number
}

export interface Person {
  /** Among the lines. */
  at: number
  row: SheetCells
  code: string
  name: string
  /** Whoever is new has none. */
  employee?: Employee
  tell: Tell
}

const named = grouped(({ name }: Employee) => [plainText(name)])

/** "Total", "Grand Total": the sums below everybody. */
const isSum = (code: string, name: string) =>
  /^((grand|sub)[\s-]*)?totals?\b/i.test(name) || /^(grand|((grand|sub)[\s-]*)?totals?):?$/i.test(code)

/** Who stands in a row: nobody yet, or several people of whom it can't be told. */
function whoIs(
  { employees }: Company,
  { code, name }: Pick<Person, 'code' | 'name'>,
  /** Codes that more than one row has: those need the name, too. */
  twice: ReadonlySet<string>,
): readonly Employee[] {
  const key = codeKey(code)
  const sameName = named(employees, plainText(name))
  if (!key) return sameName
  const both = sameName.filter(employee => codeKey(employee.code) === key)
  return both.length || twice.has(key) ? both : coded(employees, key)
}

/**
 * Who stands in a sheet, and what speaks against taking a row. `added` are those that the file brings, where the sheet
 * itself can't bring any: a code alone is enough there.
 */
export function peopleIn(company: Company, sheet: Lines, faults: RowFault[], added?: readonly PlanRow[]): Person[] {
  const textAt = (row: SheetCells, place = -1) => textIn(row[place])
  const given = sheet.lines.flatMap((row, at) => {
    const [code, name] = [textAt(row, sheet.code), textAt(row, sheet.name)]
    return (code || name) && !isSum(code, name) ? { at, row, code, name } : []
  })
  const twice = added ? new Set<string>() : sameCodes(given)
  const seen = new Set<string>()
  const mayAdd = refusal({ edit: 'hr' })

  return given.flatMap(({ at, row, code, name }): Person[] => {
    const line = sheet.first + at
    const tell: Tell = why =>
      void faults.push({
        id: String(faults.length),
        sheet: sheet.title,
        row: line,
        name: [code, name].filter(Boolean).join(' '),
        why,
      })
    const skip = (why: string) => {
      tell(`Not loaded: ${why}`)
      return []
    }
    // Numbers below the people are nobody.
    if (!/\p{L}/u.test(name) && !(added && code)) return code ? skip('there is no name') : []
    const [employee, other] = whoIs(company, { code, name }, twice)
    // With and without his code, somebody is the same.
    const key = (!other && employee?.id) || `${codeKey(code)} ${plainText(name)}`
    if (seen.has(key)) {
      tell('Appears twice – only the first is used')
      return []
    }
    seen.add(key)
    const by = code ? 'code' : 'name'
    if (other) return skip(`several employees have this ${by}`)
    const fresh = added?.find(
      one => !one.empId && (code ? codeKey(one.code) === codeKey(code) : isSame(one.name, name)),
    )
    if (employee || fresh) return [{ at, row, code, name: fresh?.name ?? name, employee, tell }]
    if (added) return skip(`no employee has this ${by}`)
    if (mayAdd) return skip(mayAdd)
    const like = [...coded(company.employees, codeKey(code)), ...named(company.employees, plainText(name))][0]
    const also = given.find(other => other.at < at && code && codeKey(other.code) === codeKey(code))
    if (also) tell(`New, with the same code as ${also.name} in row ${sheet.first + also.at}`)
    else if (like) tell(`New, although there is ${[like.code, like.name].filter(Boolean).join(' ')} already`)
    return [{ at, row, code, name, tell }]
  })
}

/** Heads of columns that hold something of these people, but for those that are read. */
export const unreadIn = (titles: readonly string[], people: readonly Person[], read: readonly number[]): string[] =>
  titles.filter((title, place) => title && !read.includes(place) && people.some(({ row }) => textIn(row[place])))

/** Reads what cells of a row hold: nothing where they are empty, or hold something else than they should. */
export function cellReader({ row, tell }: Pick<Person, 'row' | 'tell'>, titles: readonly string[]) {
  const check = (place: number, kind?: 'number') => {
    const fault = faultOf({ name: titles[place] ?? '', kind }, row[place])
    if (fault) tell(fault)
    return !fault
  }
  const textAt = (place = -1) => {
    const text = textIn(row[place])
    return text && check(place) ? text : ''
  }
  const unread = (place: number, is: string) => tell(`${titles[place]} “${textIn(row[place]).slice(0, 40)}” is ${is}`)
  return {
    text: textAt,
    /** Amounts are never below zero, but for what one owes the other. */
    amount(place = -1, isSigned = false): number | undefined {
      const text = textIn(row[place])
      if (!text || text === '-' || !check(place, 'number')) return
      const amount = numberIn(row[place] ?? null)
      if (amount >= 0 || isSigned) return amount
      tell(`${titles[place]} can’t be below zero`)
    },
    date(place: number): string {
      const date = xDate(row[place])
      if (!date && textAt(place)) unread(place, 'no date')
      return date
    },
    /** "On leave (7-5-24)" */
    status(place = -1): Partial<Employee> {
      const text = textAt(place)
      if (!text) return {}
      if (!/active|leave|cancel|left/i.test(text)) {
        unread(place, 'none of Active, On leave, Cancelled and Left')
        return {}
      }
      const [, day] = /\((.+)\)/.exec(text) ?? []
      if (day && !xDate(day)) unread(place, 'no date')
      return readStatus(text)
    },
    /** "Lulu card", "C3", "cash"; all else is a bank. */
    channel(place = -1) {
      const text = textAt(place).toLowerCase()
      return (['c3', 'lulu', 'cash'] as const).find(key => text.includes(key)) ?? (text ? 'bank' : undefined)
    },
    /** One of several words, told by how it begins. */
    word<Word extends string>(place: number, words: readonly Word[]): Word | undefined {
      const text = textAt(place).toLowerCase()
      const found = text ? words.find(word => text.startsWith(word.charAt(0))) : undefined
      if (text && !found) unread(place, `none of ${words.join(', ')}`)
      return found
    },
  }
}
