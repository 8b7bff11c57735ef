// How everything on the screen is searched and sorted.

const collator = new Intl.Collator(undefined, { numeric: true })

/** Numbers by size, texts as people read them: "P-9" comes before "P-10". */
function compare(a: string | number, b: string | number): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  // Thousands of dates are the same as the one before, and a collator takes its time.
  return a === b ? 0 : collator.compare(String(a), String(b))
}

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

/** Whether a text, prepared in small letters, holds every word that the user typed. */
export function seeker(typed: string): (text: string) => boolean {
  const words = typed.toLowerCase().split(/\s+/).filter(Boolean)
  return text => words.every(word => text.includes(word))
}
