import type { Company } from '../core/company'
import { CURRENCIES } from '../core/money/money'
import type { Cell } from '../core/output/sheets'
import { xDate } from '../core/values/dates'
import { likely, plainDigits, readNumber } from '../core/values/values'

/** What a cell takes: Excel cuts off the rest. */
const LONGEST = 32_767

export const textOf = (cell: Cell) =>
  cell instanceof Date ? (cell.toJSON() ?? '').slice(0, 10) : String(cell ?? '').trim()

export const inOneLine = (text: unknown) =>
  String(text ?? '')
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .join(' ')

/** A word or a name as it is compared with others, in any script: capitals, blanks and marks tell nothing. */
export const migNorm = (text: unknown) =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]/gu, '')

/** Also amounts as sheets show them: "AED 12.50", "-₹ 1,200", "5%", and "-" for nothing. */
export function numberIn(cell: Cell): number {
  if (typeof cell === 'number') return likely(cell)
  const text = textOf(cell).replace(/(?<=^-?)([A-Z]{3}|Rs\.?)(?=[\s\d])|\p{Sc}|%$|^-$/gu, '')
  return text.length < 40 ? readNumber(text) : Number.NaN
}

/** Why a cell can't be taken over. */
export function faultOf({ name, kind }: { name: string; kind?: string }, cell: Cell): string | false {
  const text = textOf(cell)
  if (text.length >= LONGEST) return `${name} is too long`
  if (/^#(N\/A|[A-Z/0]+[!?])$/.test(text)) return `${name} holds the error ${text}`
  if (kind === 'number') return Number.isNaN(numberIn(cell)) && `${name} “${text.slice(0, 40)}” is no number`
  // Sheets keep 15 digits of a number.
  const isCut = typeof cell === 'number' && Math.abs(cell) >= 1e15
  return (
    (isCut || /^\d([.,]\d+)?E\+\d+$/.test(text)) &&
    `${name} “${text}” lost its digits – make its column a text in Excel`
  )
}

/** What stands before the decimals. */
export type DecimalMark = '.' | ','

/** The mark that an amount tells: "1.250,00" and "12,5" do, "1.250" alone doesn't. */
export function markIn(cell: Cell): DecimalMark | undefined {
  const text = typeof cell === 'string' ? plainDigits(cell) : ''
  const [, whole = '', last, decimals = ''] = /^\D*([\d.,\s]*?)([.,])(\d+)\D*$/.exec(text) ?? []
  if (!last) return
  const other = last === '.' ? ',' : '.'
  if (whole.includes(other)) return last as DecimalMark
  if (whole.includes(last)) return other
  return decimals.length === 3 && /^[1-9]\d{0,2}$/.test(whole) ? undefined : (last as DecimalMark)
}

/** A number whose decimals stand behind a point, where it is known what parts them. */
export const unmarked = (cell: Cell, mark: DecimalMark | undefined): Cell =>
  typeof cell === 'string' && mark ? cell.replaceAll(mark === '.' ? ',' : '.', '').replace(',', '.') : cell

/** An amount as other programs write it. */
export interface ReadAmount {
  /** With "Cr" behind it, it is below zero. */
  v: number
  empty?: true
  bad?: true
  /** "USD", "$" or "RS", where it says so. */
  cur?: string
  /** Whether it says its side. */
  sided?: true
}

const SIDE = /^\(?(dr|cr)\b\.?\)?\s*|\s*\(?\b(dr|cr|debit|credit)\b\.?\)?$/i
const CURRENCY = /^(-?)\s*([A-Za-z]{2,3}(?![A-Za-z])\.?|\p{Sc})\s*|\s*(?<![A-Za-z])([A-Za-z]{2,3}\.?|\p{Sc})$/u

/** `mark` is what stands before the decimals in the whole column, where that is known. */
export function migNum(cell: Cell, mark?: DecimalMark): ReadAmount {
  if (typeof cell === 'number') return Number.isNaN(likely(cell)) ? { v: 0, bad: true } : { v: cell }
  // "Rs. 1,200/-", "GST@18%"
  const text = textOf(cell).replace(/\/-$|^[A-Z]+ ?@? ?(?=[\d.]+ ?%$)/gi, '')
  if (/^[-–—]?$/.test(text)) return { v: 0, empty: true }
  // "1200Cr"
  const apart = text.replace(/(?<=\d)(?=[dc]r\b)/i, ' ')
  const side = SIDE.exec(apart)?.[0].toLowerCase()
  // "AED (500)"
  const bare = apart.replace(SIDE, '').replace(/^([^\d(]+)\((.+)\)$/, '($1$2)')
  const inner = /^\((.*)\)$/.exec(bare)?.[1] ?? /^([^-].*)-$/.exec(bare)?.[1]
  const [, , before, behind] = CURRENCY.exec(inner ?? bare) ?? []
  const plain = (inner ?? bare).replace(CURRENCY, '$1')
  const size = numberIn(unmarked(plain, mark))
  if (Number.isNaN(size) || !/\p{N}/u.test(plain)) return { v: 0, bad: true }
  const cur = (before ?? behind)?.replace('.', '').toUpperCase()
  return {
    v: size * (inner === undefined ? 1 : -1) * (side?.includes('c') ? -1 : 1) || 0,
    ...(cur && { cur }),
    ...(side && { sided: true }),
  }
}

/** What people write before amounts. */
const SPOKEN: Readonly<Record<string, readonly string[]>> = {
  ...{ RS: ['INR', 'PKR', 'LKR', 'NPR'], DH: ['AED'], DHS: ['AED'] },
  ...{ SR: ['SAR'], QR: ['QAR'], KD: ['KWD'], BD: ['BHD'], RO: ['OMR'] },
  ...{ درهم: ['AED'], 'ر.س': ['SAR'], '₨': ['PKR'] },
}

/** The currencies that somebody may mean by a code, a sign or a word. */
export const currenciesCalled = (name: string): readonly string[] =>
  SPOKEN[name] ?? CURRENCIES.filter(({ code, sym }) => code === name || sym === name).map(({ code }) => code)

/** The code of a currency that a file names; nothing for the company's own. One that nobody can know stays as it is. */
export function foreignIn({ settings }: Company, named = ''): string | undefined {
  const { currency, currencySymbol } = settings
  const name = named.trim().toUpperCase()
  const codes = currenciesCalled(name)
  if (!name || [currency, currencySymbol.toUpperCase()].includes(name) || codes.includes(currency)) return
  return codes.length === 1 ? codes[0] : name
}

export type DateOrder = 'dmy' | 'mdy'

export interface ReadDay {
  /** Nothing where there is none. */
  v: string
  empty?: true
  bad?: true
}

/** Days as sheets count them, from 1954 to 2119: other numbers are no dates. */
const isDay = (cell: Cell) => typeof cell !== 'number' || (cell > 20_000 && cell < 80_000)

export function migDate(cell: Cell, order?: DateOrder): ReadDay {
  if (!textOf(cell)) return { v: '', empty: true }
  const v = isDay(cell) ? xDate(cell, order) : ''
  return v ? { v } : { v, bad: true }
}

/** The order in which most dates of a column exist: "04/25/2026" is no 4th day. */
export function orderIn(cells: readonly Cell[]): DateOrder {
  const countIn = (order: DateOrder) => cells.filter(cell => xDate(cell, order)).length
  return countIn('mdy') > countIn('dmy') ? 'mdy' : 'dmy'
}
