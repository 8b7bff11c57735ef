import type { Sheet } from './sheets'

/** Some rows of a sheet. The page stands still while it hands over or takes a message, so thousands travel in pieces. */
export interface SheetPiece {
  /** Place of the sheet. */
  at: number
  rows: Sheet[1]
}

const PIECE = 500

export function* inPieces(sheets: readonly Sheet[]): Generator<SheetPiece> {
  for (const [at, [, rows]] of sheets.entries())
    for (let from = 0; from < rows.length; from += PIECE) yield { at, rows: rows.slice(from, from + PIECE) }
}

/** What comes after its pieces: the sheets without their rows. */
export const withoutRows = (sheets: readonly Sheet[]): Sheet[] =>
  sheets.map(([name, , ...looks]) => [name, [], ...looks])

export const joined = (sheets: readonly Sheet[], pieces: readonly SheetPiece[]): Sheet[] =>
  sheets.map(([name, , ...looks], place) => [
    name,
    pieces.flatMap(({ at, rows }) => (at === place ? rows : [])),
    ...looks,
  ])
