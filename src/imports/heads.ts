/** Letters alone tell a head: "Opening_stock" is "opening stock". */
export const letters = (text: unknown) =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^a-z]/g, '')

/** What a column can be told by. */
interface Named {
  name: string
  /** Other heads that mean the same, the likeliest first. */
  also?: readonly string[]
  required?: true
}

/** Shorter names stand in heads that mean something else: "no" in "notes". */
const LONG = 5

const SAME = 1000

/** How well a head fits a column; 0 where it doesn't. */
function fitOf(name: string, also: readonly string[], head: string, isNear: boolean): number {
  if (!head) return 0
  if (head === name) return SAME
  const at = also.indexOf(head)
  if (at >= 0) return 900 - at
  return isNear && also.some(other => other.length >= LONG && head.includes(other)) ? 1 : 0
}

/**
 * Where a sheet has some columns. A head is read as one of them only, and what fits best counts first. `isNear` also
 * takes heads in which a name only stands somewhere: "Customer name (billing)".
 */
export function placesOf<Column extends Named>(
  columns: readonly Column[],
  heads: readonly string[],
  isNear = false,
): { column: Column; place: number }[] {
  const plain = heads.map(letters)
  const fits = columns.flatMap(column => {
    const [name, also] = [letters(column.name), (column.also ?? []).map(letters)]
    return plain.map((head, place) => {
      const fit = fitOf(name, also, head, isNear)
      // A description is the name where there is no other.
      return { column, place, fit: fit && fit < SAME && column.required ? fit + 50 : fit }
    })
  })
  const found = new Map<Column, number>()
  const taken = new Set<number>()
  for (const { column, place } of fits.filter(({ fit }) => fit).sort((a, b) => b.fit - a.fit))
    if (!found.has(column) && !taken.has(place)) {
      found.set(column, place)
      taken.add(place)
    }
  return columns.flatMap(column => {
    const place = found.get(column)
    return place === undefined ? [] : { column, place }
  })
}
