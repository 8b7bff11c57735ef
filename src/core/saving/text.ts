import type { Company } from '../company'
import { TABLES } from '../kinds/collections'
import type { Store } from '../store'
import { inSteps } from './steps'

/** The longest piece of a list, in characters: the account takes it as one document. */
export const CHUNK_MAX = 180_000
/** From this length on a piece ends with the next record whose id says so. */
const CHUNK_USUAL = 60_000

type Row = object

/**
 * One id in sixteen. Where the records themselves tell the ends of the pieces, those behind a change stay as they are:
 * elsewhere, also after the next start.
 */
function endsPiece({ id }: { id?: string }): boolean {
  let sum = 0
  for (let i = 0; i < (id?.length ?? 0); i++) sum += id?.charCodeAt(i) ?? 0
  return sum % 16 === 0
}

interface Piece {
  rows: readonly Row[]
  /** The record that had no place in it. */
  next: Row | undefined
  text: string
}

/** The pieces made before, by their first record. */
const pieces = new WeakMap<Row, Piece>()

/** The records of a list as text, cut into pieces. Only those are made anew whose records changed. */
export function* cut(list: readonly Row[]): Generator<string> {
  for (const { text } of piecesOf(list)) yield text
}

function* piecesOf(list: readonly Row[]): Generator<Piece> {
  for (let at = 0; at < list.length; ) {
    const first = list[at] as Row
    const known = pieces.get(first)
    const piece = known && stands(known, list, at) ? known : pieceAt(list, at)
    pieces.set(first, piece)
    yield piece
    at += piece.rows.length
  }
}

const stands = ({ rows, next }: Piece, list: readonly Row[], at: number) =>
  list[at + rows.length] === next && rows.every((row, i) => row === list[at + i])

function pieceAt(list: readonly Row[], at: number): Piece {
  const texts: string[] = []
  let length = 0
  for (let i = at; i < list.length; i++) {
    const text = JSON.stringify(list[i])
    length += text.length + 1
    if (length > CHUNK_MAX && texts.length) break
    texts.push(text)
    if (length > CHUNK_USUAL && endsPiece(list[i] as Row)) break
  }
  const end = at + texts.length
  return { rows: list.slice(at, end), next: list[end], text: texts.join(',') }
}

/** Keeps what the store holds now, however it changes later. */
export const snapshot = (store: Store): Store => ({
  ...store,
  cos: Object.fromEntries(Object.entries(store.cos).map(([id, company]) => [id, { ...company }])),
})

/** The text of the data file, piece by piece. */
export function* storeText({ cos, sync, ...rest }: Store): Generator<string> {
  yield `${JSON.stringify(rest).slice(0, -1)},"cos":{`
  for (const [i, [id, company]] of Object.entries(cos).entries()) {
    yield `${i ? ',' : ''}${JSON.stringify(id)}:`
    yield* companyText(company)
  }
  if (sync) {
    const { lists, ...others } = sync
    yield `},"sync":${JSON.stringify({ ...others, lists: {} }).slice(0, -2)}`
    for (const [i, [name, list]] of Object.entries(lists).entries()) {
      yield `${i ? ',' : ''}${JSON.stringify(name)}:`
      yield* listText(list)
    }
    yield '}'
  }
  yield '}}'
}

/** The same, while the user goes on working. The store mustn't change meanwhile. */
export async function storeParts(store: Store): Promise<string[]> {
  const parts: string[] = []
  for await (const part of inSteps(storeText(store))) parts.push(part)
  return parts
}

function* companyText(company: Company): Generator<string> {
  let before = '{'
  for (const [name, value] of Object.entries(company)) {
    if (value === undefined) continue
    yield `${before}${JSON.stringify(name)}:`
    if (TABLES.includes(name as never)) yield* listText(value as readonly Row[])
    else yield JSON.stringify(value)
    before = ','
  }
  yield '}'
}

function* listText(list: readonly Row[]): Generator<string> {
  yield '['
  let first = true
  for (const piece of cut(list)) {
    if (!first) yield ','
    yield piece
    first = false
  }
  yield ']'
}

/** How the text of a data file begins that this program wrote, a piece a line. */
const OWN = /^.*"cos":\{\n/

/**
 * What the text of a data file holds. Pieces that stand in the open store as well give its records: nothing has to be
 * worked out anew for them.
 */
export function parseText(text: string, { cos }: Store): unknown {
  if (!OWN.test(text)) return JSON.parse(text)
  const known = new Map<string, readonly unknown[]>()
  for (const company of Object.values(cos))
    for (const name of TABLES)
      for (const { text, rows } of piecesOf(company[name] as readonly Row[])) known.set(text, rows)
  const parts: (readonly unknown[])[] = []
  const frame = text.split('\n').map(line => {
    const part = known.get(line) ?? valuesIn(line)
    return part.length ? parts.push(part) - 1 : line
  })
  const store = JSON.parse(frame.join(''))
  const whole = (value: number | number[]) =>
    typeof value === 'number' ? parts[value]?.[0] : value.flatMap(at => parts[at] ?? [])
  const filled = (shelf: Record<string, number | number[]>) =>
    Object.fromEntries(Object.entries(shelf).map(([name, value]) => [name, whole(value)]))
  for (const id in store.cos) store.cos[id] = filled(store.cos[id])
  if (store.sync) store.sync.lists = filled(store.sync.lists)
  return store
}

/** The values in a line, none where it is a part of what holds them together. */
function valuesIn(line: string): readonly unknown[] {
  try {
    return JSON.parse(`[${line}]`)
  } catch {
    return []
  }
}
