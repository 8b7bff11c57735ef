/** A number as a user typed it or a file holds it: often text. `num` reads it. */
export type Figure = number | string

/** The number that a value begins with; 0 when there is none. */
export function num(value: unknown): number {
  const read = typeof value === 'number' ? value : Number.parseFloat(String(value))
  return Number.isFinite(read) ? read : 0
}

/** Marks that part thousands. "12..50" and "10.50.00" have none: they are slips, not 1,250 and 105,000. */
const POINTS = /(?<=\d)\.(?=(\d{2,3}\.)*\d{3}(?![\d.]))/g
const COMMAS = /(?<=\d),(?=(\d{2,3},)*\d{3}(?![\d,]))/g

/** No price and no quantity has 13 digits: a barcode was scanned into the wrong field. */
export const likely = (value: number) => (Math.abs(value) < 1e12 ? value : Number.NaN)

/** Digits of Arabic, Persian and Urdu keyboards as all others write them. */
export const plainDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹]/g, digit => String((digit.codePointAt(0) ?? 0) % 16))

/**
 * The number that a user typed, with or without separators: "1,234.50", "12,34,567", "1.234,50" or "١٢٫٥".
 * NaN when it is none, 0 when nothing was typed.
 */
export function readNumber(typed: unknown): number {
  const text = plainDigits(String(typed ?? ''))
    .replace(/[\s'’_٬]/g, '')
    .replace('٫', '.')
    .replace('−', '-')
  const [commas, points] = [text.split(',').length - 1, text.split('.').length - 1]
  // The mark that comes last and only once parts the decimals. One comma before three digits parts thousands.
  const comma =
    commas === 1 && (points ? text.indexOf(',') > text.lastIndexOf('.') : !/^-?[1-9]\d{0,2},\d{3}$/.test(text))
  const plain = text.replace(comma || points > 1 ? POINTS : COMMAS, '').replace(',', '.')
  return /^-?(\d+\.?\d*|\.\d+)?$/.test(plain) && plain !== '-' ? likely(Number(plain)) : Number.NaN
}

/** A share of a hundred. */
export const inPercent = (value: unknown) => Math.min(Math.max(num(value), 0), 100)

/** Rounds to cents, halves upwards. Amounts of documents and taxes take `moneyRound`. */
export const r2 = (x: number) => Math.round(x * 100) / 100

export const sum = (rows: readonly (readonly unknown[])[], column: number) =>
  rows.reduce((total, row) => total + num(row[column]), 0)

/** Values that have a key in common, in the order in which the keys first come. */
export function groupBy<Key, Value>(values: Iterable<Value>, keyOf: (value: Value) => Key): Map<Key, Value[]> {
  const groups = new Map<Key, Value[]>()
  for (const value of values) {
    const key = keyOf(value)
    const known = groups.get(key)
    if (known) known.push(value)
    else groups.set(key, [value])
  }
  return groups
}

/** A list with something, or without it where it was there. */
export const toggled = <Value>(list: readonly Value[], value: Value): Value[] =>
  list.includes(value) ? list.filter(other => other !== value) : [...list, value]

/** Adds up amounts by key, the largest sum first. */
export function sumsBy<Value>(
  values: readonly Value[],
  keyOf: (value: Value) => string,
  amountOf: (value: Value) => number,
): [key: string, sum: number][] {
  const sums = new Map<string, number>()
  for (const value of values) {
    const key = keyOf(value)
    sums.set(key, (sums.get(key) ?? 0) + amountOf(value))
  }
  return [...sums].sort(([, a], [, b]) => b - a)
}

/** The first few in an order, without putting all of them in order. */
export function firstBy<Value>(values: Iterable<Value>, count: number, order: (a: Value, b: Value) => number): Value[] {
  const found: Value[] = []
  for (const value of values) {
    if (found.length === count && order(value, found[count - 1] as Value) >= 0) continue
    found.splice(
      firstWhere(found, other => order(value, other) < 0),
      0,
      value,
    )
    if (found.length > count) found.pop()
  }
  return found
}

/** Sorts texts as they are, dates for one. What has none comes first. */
export function inOrder(a: string | null | undefined, b: string | null | undefined): -1 | 0 | 1 {
  const one = a ?? ''
  const other = b ?? ''
  return one < other ? -1 : one > other ? 1 : 0
}

/** How many values stand in front of the first one for which something holds, as it does for all behind it. */
export function firstWhere<Value>(values: readonly Value[], holds: (value: Value) => boolean): number {
  let [from, to] = [0, values.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (holds(values[middle] as Value)) to = middle
    else from = middle + 1
  }
  return from
}

/** The changing part of a record's id; a prefix tells the kind of record. */
export const gid = () => Math.random().toString(36).slice(2, 9) + Date.now().toString(36).slice(-5)

/** A name or a code as it is compared: capitals and the space around it tell nothing. */
export const plainName = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()

/** Text that may stand in a file name. */
export const safeName = (text: string) => text.replace(/[^A-Za-z0-9_-]+/g, '_')

/** A text within a pattern, where none of its signs means anything. */
export const literally = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')

/** Up to two letters that stand for a name. */
export const initials = (name?: string) =>
  (name || '?')
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map(word => [...word][0])
    .join('')
    .toUpperCase()

/** Whether a text is a colour as `#0f766e` or `#fff`: it may go into a style. */
export const isColor = (text?: string): text is string => /^#([0-9a-f]{3}){1,2}$/i.test(text ?? '')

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

/** Whoever changes a stored record in place gets an error instead of wrong figures. */
export function freeze<Value>(value: Value): Value {
  // It would stop every save from now on.
  if (typeof value === 'bigint' || typeof value === 'function') throw new TypeError(`${value} can’t be stored`)
  if (typeof value !== 'object' || !value || Object.isFrozen(value)) return value
  for (const part of Object.values(value)) freeze(part)
  return Object.freeze(value)
}
