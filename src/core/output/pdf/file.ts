import { Inflate } from 'fflate'
import { type Dict, parser, type Value } from './syntax'

interface Stored {
  value: Value
  /** Where its stream begins in the file. */
  from?: number
}

const HEADER = /(?<!\d)(\d{1,9})[\0\t\n\f\r ]{1,9}\d{1,5}[\0\t\n\f\r ]{1,9}obj(?![A-Za-z0-9_])/g
const STREAM = /[\0\t\n\f\r ]{0,9}stream(?:\r\n|\n|\r)/y
const END = /[\0\t\n\f\r ]{0,9}endstream/y

/** What all that is read of a file may come to: a small one can unpack to any size. */
const MOST = 100_000_000
const MOST_PAGES = 1000

const isDict = (value: Value | undefined): value is Dict => value instanceof Map

/** Bytes as a text of one character each. */
export function asText(bytes: Uint8Array): string {
  const parts: string[] = []
  for (let at = 0; at < bytes.length; at += 8192) parts.push(String.fromCharCode(...bytes.subarray(at, at + 8192)))
  return parts.join('')
}

const asBytes = (text: string) => Uint8Array.from(text, mark => mark.charCodeAt(0))

function fromHex(text: string): Uint8Array {
  return asBytes((parser(`<${text.replace(/>.*/s, '')}>`).next() as { bytes: string }).bytes)
}

function fromAscii85(text: string): Uint8Array {
  const bytes: number[] = []
  for (const group of text.replace(/~.*|[^!-uz]/gs, '').match(/z|[^z]{1,5}/g) ?? []) {
    const digits = group === 'z' ? '!!!!!' : group.padEnd(5, 'u')
    const number = [...digits].reduce((sum, mark) => sum * 85 + mark.charCodeAt(0) - 33, 0)
    const four = [number / 2 ** 24, number >>> 16, number >>> 8, number].map(byte => byte & 255)
    bytes.push(...four.slice(0, group === 'z' ? 4 : group.length - 1))
  }
  return Uint8Array.from(bytes)
}

/**
 * The objects of a PDF. Its table of contents isn't needed: it is often wrong in files that were repaired, joined or
 * sent by mail. Of an object that was changed, the last version counts.
 */
export function openFile(file: Uint8Array) {
  let left = MOST
  /** Each part of the work says how much it is, so that a crafted file comes to an end. */
  const spend = (size: number) => {
    left -= size
    if (left < 0) throw new Error('This PDF is too large to be read')
  }

  function inflate(packed: Uint8Array): Uint8Array {
    const parts: Uint8Array[] = []
    const stream = new Inflate(part => {
      spend(part.length)
      parts.push(part)
    })
    // A header of two bytes, unless somebody left it out.
    const isWrapped = ((packed[0] ?? 0) & 15) === 8 && (((packed[0] ?? 0) << 8) | (packed[1] ?? 0)) % 31 === 0
    const STEP = 1 << 14
    for (let at = isWrapped ? 2 : 0; at < packed.length; at += STEP)
      stream.push(packed.subarray(at, at + STEP), at + STEP >= packed.length)
    const all = new Uint8Array(parts.reduce((size, part) => size + part.length, 0))
    let at = 0
    for (const part of parts) {
      all.set(part, at)
      at += part.length
    }
    return all
  }

  const FILTERS: Readonly<Record<string, (bytes: Uint8Array) => Uint8Array>> = {
    '/FlateDecode': inflate,
    '/Fl': inflate,
    '/ASCII85Decode': bytes => fromAscii85(asText(bytes)),
    '/A85': bytes => fromAscii85(asText(bytes)),
    '/ASCIIHexDecode': bytes => fromHex(asText(bytes)),
    '/AHx': bytes => fromHex(asText(bytes)),
  }

  const text = asText(file)
  const objects = new Map<number, Stored>()

  const storedAt = (value: Value | undefined) =>
    value && typeof value === 'object' && 'ref' in value ? objects.get(value.ref) : undefined

  /** A value, or what it refers to. */
  function get(value: Value | undefined): Value | undefined {
    let found = value
    for (let step = 0; found && typeof found === 'object' && 'ref' in found; step++)
      found = step < 9 ? objects.get(found.ref)?.value : undefined
    return found
  }
  const dictOf = (value: Value | undefined): Dict => {
    const found = get(value)
    return isDict(found) ? found : new Map()
  }
  const listOf = (value: Value | undefined): Value[] => {
    const found = get(value)
    return Array.isArray(found) ? found : []
  }
  const numberOf = (value: Value | undefined, other = 0) => {
    const found = get(value)
    return typeof found === 'number' ? found : other
  }

  /** Where a stream ends. Its own bytes may contain the word, and its length may be wrong. */
  function endOf(dict: Dict, from: number): number {
    const end = from + numberOf(dict.get('/Length'), Number.NaN)
    END.lastIndex = end
    if (end >= from && END.test(text)) return end
    const found = text.indexOf('endstream', from)
    return found < 0 ? text.length : found
  }

  /** What a stream holds; nothing where it is damaged, or packed as only pictures are. */
  function unpack({ value, from }: Stored): string {
    if (from === undefined || !isDict(value)) return ''
    const filter = get(value.get('/Filter'))
    let bytes = file.subarray(from, endOf(value, from))
    try {
      for (const name of Array.isArray(filter) ? filter : filter ? [filter] : []) {
        const decode = FILTERS[String(get(name))]
        if (!decode) return ''
        bytes = decode(bytes)
      }
    } catch {
      // Damaged – unless it was too much.
      spend(0)
      return ''
    }
    spend(bytes.length)
    return asText(bytes)
  }
  const streamOf = (value: Value | undefined) => {
    const stored = storedAt(value)
    return stored ? unpack(stored) : ''
  }

  /** Objects that are packed together: their numbers and places come first. */
  function* packedIn(stored: Stored): Generator<[number, Value]> {
    const dict = dictOf(stored.value)
    const all = unpack(stored)
    const first = numberOf(dict.get('/First'))
    const places = all.slice(0, first).match(/\d+/g) ?? []
    for (let pair = 0; pair + 1 < places.length; pair += 2) {
      const [from, to] = [Number(places[pair + 1]), Number(places[pair + 3] ?? all.length)]
      spend(Math.max(to - from, 1))
      const value = parser(all.slice(first + from, first + to)).next()
      if (value !== undefined) yield [Number(places[pair]), value]
    }
  }

  const found: [number, Stored][] = []
  const reader = parser(text)
  for (let header = HEADER.exec(text); header; header = HEADER.exec(text)) {
    reader.at = HEADER.lastIndex
    const value = reader.next() ?? null
    const stored: Stored = { value }
    STREAM.lastIndex = reader.at
    if (isDict(value) && STREAM.test(text)) {
      stored.from = STREAM.lastIndex
      reader.at = endOf(value, stored.from)
    }
    HEADER.lastIndex = reader.at
    found.push([Number(header[1]), stored])
    objects.set(Number(header[1]), stored)
  }
  const typeOf = (stored: Stored) => (isDict(stored.value) ? stored.value.get('/Type') : undefined)
  for (const [id, stored] of found) {
    objects.set(id, stored)
    if (typeOf(stored) === '/ObjStm') for (const [inner, value] of packedIn(stored)) objects.set(inner, { value })
  }

  const tables = found.filter(([, stored]) => typeOf(stored) === '/XRef').map(([, { value }]) => value as Dict)
  const trailer = text.lastIndexOf('trailer')
  if (trailer >= 0) tables.push(dictOf(parser(text, trailer + 7).next()))
  const isEncrypted = tables.some(table => get(table.get('/Encrypt')))

  /** The pages in their order, each with what it has from those above it. */
  function pagesOf(): Dict[] {
    const pages: Dict[] = []
    const seen = new Set<Dict>()
    const visit = (page: Dict, above: Dict, depth: number) => {
      if (seen.has(page) || depth > 50 || pages.length >= MOST_PAGES) return
      seen.add(page)
      const whole = new Map([...above, ...page])
      if (!page.has('/Kids')) return void pages.push(whole)
      const inherited = new Map([...whole].filter(([key]) => key === '/Resources'))
      for (const kid of listOf(page.get('/Kids'))) visit(dictOf(kid), inherited, depth + 1)
    }
    const root = tables.findLast(table => table.has('/Root'))?.get('/Root')
    visit(dictOf(dictOf(root).get('/Pages')), new Map(), 0)
    const all = [...objects.values()].filter(stored => typeOf(stored) === '/Page')
    return pages.some(page => page.has('/Contents')) ? pages : all.map(({ value }) => value as Dict)
  }

  return { get, dictOf, listOf, numberOf, streamOf, spend, pages: isEncrypted ? [] : pagesOf() }
}

export type PdfFile = ReturnType<typeof openFile>
