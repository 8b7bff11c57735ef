/** Letters alone tell a head: "Opening_stock" is "opening stock". */
export const letters = (text: unknown) =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^a-z]/g, '')

/** Where a sheet has some columns. A head is read as one of them only, and what a column is called counts first. */
export function placesOf<Column extends { name: string; also?: readonly string[] }>(
  columns: readonly Column[],
  heads: readonly string[],
): { column: Column; place: number }[] {
  const free = heads.map(letters)
  const places = new Map<Column, number>()
  const seek = (column: Column, names: readonly string[]) => {
    const place = names.map(name => free.indexOf(letters(name))).find(place => place >= 0)
    if (place === undefined) return
    places.set(column, place)
    free[place] = ''
  }
  for (const column of columns) seek(column, [column.name])
  for (const column of columns) if (!places.has(column)) seek(column, column.also ?? [])
  return [...places].map(([column, place]) => ({ column, place }))
}
