import type { Company } from '../company'
import { derived } from '../records/derived'
import { choose, grouped } from '../records/records'
import { today } from '../values/dates'
import { num } from '../values/values'

/** Gives documents and other records their numbers. */
export interface NumberingSeries {
  /** May hold {YYYY}, {YY}, {MM}, {DD}, {YYYY-NEXT} and {YYYY-LAST}. */
  prefix: string
  next: number
  /** Least number of digits. */
  pad: number
  /** When counting begins again. */
  reset: 'none' | 'yearly' | 'monthly'
  /** The year or month of the last number, where counting begins again. */
  period?: string
  suffix?: string
}

export const newSeries = (type: string): NumberingSeries => ({
  prefix: `${type}-{YYYY}-`,
  next: 1,
  pad: 4,
  reset: 'none',
})

const seriesOf = ({ settings }: Company, type: string) => settings.numbering[type] ?? newSeries(type)

function prefixFor({ prefix }: NumberingSeries, date?: string): string {
  const [year = '', month = '', day = ''] = (date || today()).split('-')
  return (prefix ?? '')
    .replace('{YYYY-NEXT}', String(Number(year) + 1))
    .replace('{YYYY-LAST}', String(Number(year) - 1))
    .replace('{YYYY}', year)
    .replace('{YY}', year.slice(2))
    .replace('{MM}', month)
    .replace('{DD}', day)
}

export const fmtNum = (series: NumberingSeries, n: number, date?: string) =>
  prefixFor(series, date) + String(n).padStart(num(series.pad), '0') + (series.suffix ?? '')

/** The year or month that a date counts in; nothing where counting never begins again. */
function periodOf({ reset }: NumberingSeries, date?: string): string | undefined {
  const day = date || today()
  return reset === 'yearly' ? day.slice(0, 4) : reset === 'monthly' ? day.slice(0, 7) : undefined
}

export function seqFor(company: Company, type: string, date?: string): number {
  const series = seriesOf(company, type)
  const period = periodOf(series, date)
  return period && period !== series.period ? 1 : num(series.next)
}

/** A series as a user sees it: `next` is what comes next, also where counting begins again. */
export const shownSeries = (company: Company, type: string): NumberingSeries => ({
  ...seriesOf(company, type),
  next: seqFor(company, type),
})

const MOST_DIGITS = 15
const whole = (count: unknown, most = Number.MAX_SAFE_INTEGER) => Math.min(Math.max(Math.round(num(count)), 1), most)

/** A series with one change of the user. */
export function changedSeries(company: Company, type: string, change: Partial<NumberingSeries>): NumberingSeries {
  const series = { ...seriesOf(company, type), ...change }
  // What he types as the next number counts now. Another way to restart begins with its first period.
  if ('next' in change) series.period = periodOf(series)
  if ('reset' in change) series.period = undefined
  return { ...series, next: whole(series.next), pad: whole(series.pad, MOST_DIGITS) }
}

interface Numbered {
  id: string
  /** Its series. Expenses have only one. */
  type?: string
  number?: string
}

/** Records whose numbers aren't proposed again, wherever they are: deleted ones may come back. */
export const numberedLists: ((company: Company) => readonly Numbered[])[] = [
  ({ docs }) => docs,
  ({ vouchers }) => vouchers,
  ({ expenses }) => expenses,
  ({ bin }) => bin,
  derived(({ binRec }: Company) => binRec.flatMap(({ rec }) => rec ?? [])),
]

const withNumber = grouped(({ type = 'EXP', number }: Numbered) => [`${type} ${number}`])

export const isUsed = (company: Company, type: string, number: string) =>
  numberedLists.some(list => withNumber(list(company), `${type} ${number}`).length > 0)

/** Proposes the next number that no record has yet. */
export function nextNumber(company: Company, type: string, date?: string): string {
  const series = seriesOf(company, type)
  let n = seqFor(company, type, date)
  while (isUsed(company, type, fmtNum(series, n, date))) n++
  return fmtNum(series, n, date)
}

/** Moves a series on after a number was used: the proposed one, or what the user typed instead. */
export function bumpNumber(company: Company, type: string, date?: string, used?: string) {
  const series = seriesOf(company, type)
  const period = periodOf(series, date)
  // A document written for an earlier period leaves the count of the current one alone.
  if (period && series.period && period < series.period.slice(0, period.length)) return
  const n = Math.max(seqFor(company, type, date), used ? sequenceIn(series, used, date) : 0)
  const next = { ...series, next: n + 1, ...(period && { period }) }
  choose(company, { numbering: { ...company.settings.numbering, [type]: next } })
}

/** The count in a number: its last digits, apart from those of prefix and suffix. */
function sequenceIn(series: NumberingSeries, used: string, date?: string): number {
  const prefix = prefixFor(series, date)
  const suffix = series.suffix ?? ''
  // The number may have been proposed for another date.
  const anyDigits = (text: string) => text.replace(/\d/g, '0')
  const start = anyDigits(used).startsWith(anyDigits(prefix)) ? prefix.length : 0
  const end = used.endsWith(suffix) ? used.length - suffix.length : used.length
  const digits = used.slice(start, end).match(/\d+(?=\D*$)/)?.[0] ?? ''
  // A longer one is somebody's reference, not a count.
  return digits.length > MOST_DIGITS ? 0 : Number(digits)
}

/** The next number with a beginning, such as "TCK-1001". None comes twice, whatever was deleted. */
export function numberAfter(company: Company, kind: string, start: string, known: readonly string[], first = 1) {
  const { lastNumbers } = company.settings
  const countOf = (number = '') => (number.startsWith(start) ? num(number.slice(start.length)) : 0)
  const last = Math.max(first - 1, countOf(lastNumbers[kind]))
  const next = known.reduce((last, number) => Math.max(last, countOf(number)), last) + 1
  const number = start + String(next).padStart(4, '0')
  choose(company, { lastNumbers: { ...lastNumbers, [kind]: number } })
  return number
}

/** The next number of records that are counted anew each year: "SJ-2026-0008". */
export const yearlyNumber = (company: Company, kind: string, known: readonly { number: string }[]) =>
  numberAfter(
    company,
    kind,
    `${kind}-${today().slice(0, 4)}-`,
    known.map(({ number }) => number),
  )
