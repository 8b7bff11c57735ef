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
  /** In longer heads, its names mean something else: a credit limit is no credit. */
  exact?: true
}

/** Shorter names stand in heads that mean something else: "no" in "notes". */
const LONG = 5

const SAME = 1000

/** Where the last of some names ends that stand in a head; 0 where none does. */
const endIn = (head: string, names: readonly string[]) =>
  Math.max(
    0,
    ...names.map(name => (name.length >= LONG && head.includes(name) ? head.lastIndexOf(name) + name.length : 0)),
  )

/** How well a head fits a column; 0 where it doesn't. */
function fitOf(name: string, also: readonly string[], head: string): number {
  if (!head) return 0
  if (head === name) return SAME
  const at = also.indexOf(head)
  return at >= 0 ? 900 - at : 0
}

/**
 * Where a sheet has some columns. A head is read as one of them only, and what fits best counts first. `isNear` also
 * takes heads in which a name only stands somewhere: "Customer name (billing)". Of several names, the last one counts: an
 * "Opening balance debit" is a debit.
 */
export function placesOf<Column extends Named>(
  columns: readonly Column[],
  heads: readonly string[],
  isNear = false,
): { column: Column; place: number }[] {
  const plain = heads.map(letters)
  const names = columns.map(({ also = [] }) => also.map(letters))
  const ends = plain.map(head => (isNear ? endIn(head, names.flat()) : 0))
  const fits = columns.flatMap((column, nth) => {
    const [name, also] = [letters(column.name), names[nth] ?? []]
    return plain.map((head, place) => {
      const isLast = !column.exact && ends[place] && endIn(head, also) === ends[place]
      const fit = fitOf(name, also, head) || (isLast ? 1 : 0)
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
