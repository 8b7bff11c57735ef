import { plainDigits } from '../values/values'

// How everything on the screen is searched and sorted.

const collator = new Intl.Collator(undefined, { numeric: true })

/** Numbers by size, texts as people read them: "P-9" comes before "P-10". */
function compare(a: string | number, b: string | number): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  if (a === b) return 0
  // A collator takes its time, and thousands of rows have dates.
  if (isDay(a) && isDay(b)) return a < b ? -1 : 1
  return collator.compare(String(a), String(b))
}

const isDay = (value: string | number) =>
  typeof value === 'string' && value.length === 10 && value[4] === '-' && value[7] === '-'

type Value = string | number | undefined

/** How two values stand in a sorted list. What has none comes last, whichever way the others run. */
export function standing(a: Value, b: Value, down: boolean): number {
  if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined)
  return down ? compare(b, a) : compare(a, b)
}

/** A sorted copy. Downwards, equals turn round as well: what was written last on a day stands above the others. */
export const sortedBy = <Row>(rows: readonly Row[], valueIn: (row: Row) => Value, down: boolean): Row[] =>
  (down ? rows.toReversed() : rows)
    .map(row => ({ row, value: valueIn(row) }))
    .sort((a, b) => standing(a.value, b.value, down))
    .map(({ row }) => row)

/** Letters that people type for one another. */
const ALIKE: Record<string, string> = { ى: 'ي', ی: 'ي', ة: 'ه', ہ: 'ه', ک: 'ك' }

/**
 * A text as it is searched: in small letters and plain digits, without accents, the marks above Arabic letters and the
 * Arabic article.
 */
export const plainLetters = (text: string) =>
  plainDigits(text)
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f\u0640\u064b-\u0655\u0670]/g, '')
    .replace(/[ىیةہک]/g, letter => ALIKE[letter] ?? letter)
    .replace(/(?<!\p{L})ال/gu, '')

/** A phone number in all the ways in which people type it: without its blanks, and as it's dialled in its country. */
export function dialled(text: string): string {
  if (!/^[+(\d][\d ()-]{6,}$/.test(text)) return text
  const number = text.replace(/[ ()-]/g, '')
  // Codes of countries have one to three digits.
  const local = number.startsWith('+') ? [2, 3, 4].map(at => `0${number.slice(at)}`) : []
  return [text, number, ...local].join('\n')
}

/** Whether a text, prepared by `plainLetters`, holds every word that the user typed. */
export function seeker(typed: string): (text: string) => boolean {
  const words = plainLetters(typed).split(/\s+/).filter(Boolean)
  return text => words.every(word => text.includes(word))
}
