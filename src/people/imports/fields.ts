import { Refusal } from '../../core/access/access'
import type { Cell } from '../../core/output/sheets'
import { p2, toHM, xDate } from '../../core/values/dates'
import { plainDigits } from '../../core/values/values'
import { type DecimalMark, faultOf, inOneLine, migDate, migNorm, numberIn, textOf, unmarked } from '../../imports/cells'

/** What a column of an import says, and how its cells are read. */
export interface ImportField {
  key: string
  /** The head of its column. What stands in brackets there only explains it. */
  name: string
  /**
   * One of several words is `choice`, or `listed` where the company makes the list itself. `day` is hours or a code as in
   * the timesheet. `info` only helps whoever fills the file in.
   */
  kind?: 'number' | 'date' | 'month' | 'choice' | 'listed' | 'day' | 'iban' | 'time' | 'info'
  required?: true
  /** By what is stored. */
  options?: Readonly<Record<string, string>>
  /** Other heads that mean the same. */
  also?: readonly string[]
}

export type Value = string | number

const READERS: Partial<
  Record<NonNullable<ImportField['kind']>, (cell: Cell, mark?: DecimalMark) => Value | undefined>
> = {
  number: (cell, mark) => {
    const read = numberIn(unmarked(cell, mark))
    return Number.isNaN(read) ? undefined : read
  },
  date: cell => dateIn(cell),
  month: monthIn,
  time: timeIn,
  iban: ibanIn,
}

const MEANT: Partial<Record<NonNullable<ImportField['kind']>, string>> = {
  number: 'not a number',
  date: 'not a date (use YYYY-MM-DD)',
  month: 'not a month (use YYYY-MM)',
  time: 'not a time (use HH:MM, e.g. 08:15)',
}

/** What a head explains in brackets, or marks with a star, isn't its name. */
export const bare = (head: string) => head.replace(/\([^)]*\)|\*/g, '').trim()

/** What a cell says; nothing where it is empty or has a dash. `isSecret` keeps what can't be read out of the message. */
export function valueIn(
  { name: head, kind, options = {} }: ImportField,
  cell: Cell,
  isSecret = false,
  mark?: DecimalMark,
): Value | undefined {
  const name = bare(head)
  const text = inOneLine(textOf(cell))
  if (/^[-–]?$/.test(text) || kind === 'info') return
  const fault = faultOf({ name }, cell)
  if (fault) throw new Refusal(fault)
  const said = isSecret ? 'this' : `“${text.slice(0, 40)}”`
  if (kind === 'choice' || kind === 'listed') {
    const found = Object.entries(options).find(([key, label]) =>
      [key, key.replace(/^h:/, ''), label].some(word => migNorm(word) === migNorm(text)),
    )
    if (found) return found[0]
    const known = Object.values(options).join(', ')
    throw new Refusal(
      kind === 'choice' ? `${name}: ${said} is not one of ${known}` : `${name} ${said} not known. Use one of: ${known}`,
    )
  }
  const value = kind && READERS[kind] ? READERS[kind](cell, mark) : text
  if (value === undefined) throw new Refusal(`${name}: ${said} is ${MEANT[kind ?? 'info']}`)
  if (kind === 'number' && Number(value) < 0) throw new Refusal(`${name} cannot be negative`)
  return value
}

const dateIn = (cell: Cell) => migDate(cell).v || undefined

/** "2026-03", "3/2026", "March 2026", or any day of it. */
function monthIn(cell: Cell): string | undefined {
  const text = String(cell)
  const day = dateIn(cell) ?? xDate(/^\d{4}\D/.test(text) ? `${text}-1` : `1 ${text}`)
  return day.slice(0, 7) || undefined
}

/** "8:05", "08.05", "8:05:30 pm", or the share of a day as which sheets keep it. */
export function timeIn(cell: Cell): string | undefined {
  if (cell instanceof Date) return cell.toISOString().slice(11, 16)
  if (typeof cell === 'number') {
    const minutes = Math.round(cell * 1440)
    return cell >= 0 && minutes < 1440 ? toHM(minutes) : undefined
  }
  const [isTime, hour = '', minute = '', half = ''] =
    /^(\d{1,2})[:.](\d{2})(?:[:.]\d{2})?\s*([ap]m)?$/i.exec(plainDigits(String(cell)).trim()) ?? []
  const shown = half ? (Number(hour) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hour)
  return isTime && Number(hour) < 24 && Number(minute) < 60 ? `${p2(shown)}:${minute}` : undefined
}

function ibanIn(cell: Cell): string {
  const text = String(cell).replace(/\s/g, '').toUpperCase()
  if (/^AE/.test(text) && text.length !== 23) throw new Refusal('A UAE IBAN has 23 characters (AE + 21)')
  if (/^[A-Z]{2}\d{2}[A-Z\d]{8,30}$/.test(text)) return text
  throw new Refusal(`IBAN “${text.slice(0, 40)}” is not valid`)
}
