/** A number as a user typed it or a file holds it: often text. `num` reads it. */
export type Figure = number | string

/** The number that a value begins with; 0 when there is none. */
export function num(value: unknown): number {
  const read = typeof value === 'number' ? value : Number.parseFloat(String(value))
  return Number.isFinite(read) ? read : 0
}

/** Rounds to cents, halves upwards. Amounts of documents and taxes take `moneyRound`. */
export const r2 = (x: number) => Math.round(x * 100) / 100

export const sum = (rows: readonly (readonly unknown[])[], column: number) =>
  rows.reduce((total, row) => total + num(row[column]), 0)

/** Sorts texts as they are, dates for one. What has none comes first. */
export function inOrder(a: string | null | undefined, b: string | null | undefined): -1 | 0 | 1 {
  const [one, other] = [a ?? '', b ?? '']
  return one < other ? -1 : one > other ? 1 : 0
}

/** The changing part of a record's id; a prefix tells the kind of record. */
export const gid = () => Math.random().toString(36).slice(2, 9) + Date.now().toString(36).slice(-5)

/** Text that may stand in a file name. */
export const safeName = (text: string) => text.replace(/[^A-Za-z0-9_-]+/g, '_')

/** Up to two letters that stand for a name. */
export const initials = (name?: string) =>
  (name || '?')
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map(word => [...word][0])
    .join('')
    .toUpperCase()

export const PALETTE = [
  '#0f766e',
  '#ea580c',
  '#2563eb',
  '#dc2626',
  '#7c3aed',
  '#db2777',
  '#16a34a',
  '#0891b2',
  '#ca8a04',
  '#1e293b',
] as const

/** Always the same colour for the same text. */
export const colorFor = (text: string) =>
  PALETTE[[...text].reduce((total, letter) => total + letter.charCodeAt(0), 0) % PALETTE.length] as string
