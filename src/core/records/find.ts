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

/**
 * A sorted copy. What has no value comes last, whichever way the others run. Downwards, equals turn round as well: what
 * was written last on a day stands above the others.
 */
export function sortedBy<Row>(
  rows: readonly Row[],
  valueIn: (row: Row) => string | number | undefined,
  down: boolean,
): Row[] {
  const valued: { row: Row; value: string | number }[] = []
  const others: Row[] = []
  for (const row of down ? rows.toReversed() : rows) {
    const value = valueIn(row)
    if (value === undefined) others.push(row)
    else valued.push({ row, value })
  }
  valued.sort((a, b) => (down ? compare(b.value, a.value) : compare(a.value, b.value)))
  return [...valued.map(({ row }) => row), ...others]
}

/** Letters that people type for one another. */
const ALIKE: Record<string, string> = { ى: 'ي', ی: 'ي', ة: 'ه', ہ: 'ه', ک: 'ك' }

/** A text as it is searched: in small letters, without accents and the marks above Arabic letters. */
export const plainLetters = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f\u0640\u064b-\u0655\u0670]/g, '')
    .replace(/[ىیةہک]/g, letter => ALIKE[letter] ?? letter)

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
