import type { Company } from '../company'
import { num } from '../values/values'
import { COUNTRIES } from './countries'

export interface Currency {
  code: string
  /** Symbol. */
  sym: string
  /** Names of the countries that use it. */
  c: string[]
}

/** The currencies of the country table, by code. */
export const CURRENCIES: readonly Currency[] = [...new Set(COUNTRIES.map(({ code }) => code))].sort().map(code => {
  const countries = COUNTRIES.filter(country => country.code === code)
  return { code, sym: countries[0]?.sym ?? code, c: countries.map(({ n }) => n) }
})

const symbols = new Map(CURRENCIES.map(({ code, sym }) => [code, sym]))

export const curSym = (code: string) => symbols.get(code) ?? code

const THREE_DECIMALS = ['KWD', 'BHD', 'OMR', 'JOD', 'TND', 'LYD', 'IQD']
const NO_DECIMALS = ['JPY', 'KRW', 'VND', 'IDR', 'CLP', 'UGX', 'ISK']

/** Decimals of a currency's smallest coin. */
export const coinDec = (cur: string) => (THREE_DECIMALS.includes(cur) ? 3 : NO_DECIMALS.includes(cur) ? 0 : 2)

/** Whether a currency isn't the company's own. Where none is named, it is. */
export const isForeign = ({ settings }: Company, cur?: string): cur is string =>
  Boolean(cur) && cur !== settings.currency

/** Decimals that amounts in a currency have. For its own, the company decides. */
export function curDec(company: Company, cur?: string): number {
  if (isForeign(company, cur)) return coinDec(cur)
  const own = company.settings.decimals ?? ''
  return own === '' || num(own) < 0 ? 2 : num(own)
}

/** Rounds an amount half away from zero, after cutting off what binary fractions leave behind the ninth decimal. */
export function moneyRound(x: unknown, decimals = 2): number {
  const amount = Number(x) || 0
  const unit = 10 ** decimals
  const size = Math.abs(amount) * unit
  // Cutting takes long, and only near a half does it matter.
  const isClear = size < 1e13 && Math.abs(size - Math.floor(size) - 0.5) > 0.01
  const exact = isClear ? amount : Number(amount.toFixed(9))
  return (Math.sign(exact) * Math.round(Math.abs(exact) * unit)) / unit || 0
}

/** An amount in whole coins of a currency, the company's own when none is given. */
export const inCoins = (company: Company, amount: number, cur?: string) => moneyRound(amount, curDec(company, cur))

/** An amount without what binary fractions leave of whole coins. A real part of a coin stays. */
export function exactly(company: Company, amount: number, cur?: string): number {
  const coins = inCoins(company, amount, cur)
  return Math.abs(coins - amount) < 1e-6 ? coins : amount
}

/** Half of the smallest coin. Less would be shown as 0. */
export const halfCoin = (company: Company, cur?: string) => 0.5 / 10 ** curDec(company, cur)

/** Whether an amount is a debt: less than half of the smallest coin is what rounding leaves over. */
export const isOwed = (company: Company, amount: number, cur?: string) => amount > halfCoin(company, cur)

/** Building a formatter takes longer than a thousand uses of it. */
const formatters = new Map<string, Intl.NumberFormat>()

function formatter(locale: string, least: number, most: number): Intl.NumberFormat {
  const key = `${locale}|${least}|${most}`
  let found = formatters.get(key)
  if (!found) {
    const digits = { minimumFractionDigits: least, maximumFractionDigits: most }
    try {
      found = new Intl.NumberFormat(locale, digits)
    } catch {
      found = new Intl.NumberFormat('en-US', digits)
    }
    formatters.set(key, found)
  }
  return found
}

/** What a figure shows: halves upwards, and no minus before a zero. */
function shown(x: unknown, decimals: number): number {
  const unit = 10 ** decimals
  const size = num(x) * unit
  // What binary fractions take from a half must not lower it.
  const up = Math.abs(size - Math.floor(size) - 0.5) < 1e-6 ? Math.ceil(size) : Math.round(size)
  return up / unit || 0
}

/** The minus is the same sign wherever a figure stands. */
function format({ settings }: Company, value: number, least: number, most = least): string {
  const text = formatter(settings.numFmt || 'en-US', least, most).format(value)
  return value < 0 ? text.replace('-', '−') : text
}

/** A number as the company writes it, with the decimals of its currency when none are given. */
export const fmtNumber = (company: Company, x: unknown, decimals = curDec(company)) =>
  format(company, shown(x, decimals), decimals)

/** An amount in the company's currency without its symbol. */
export const plain = (company: Company, x: unknown) => fmtNumber(company, x)

/** A quantity: no decimals when it is whole, else up to three. */
export const qfmt = (company: Company, x: unknown) => format(company, shown(x, 3), 0, 3)

/** An exchange rate: none of its decimals is left out. */
export const rfmt = (company: Company, x: number) => format(company, Number(x.toPrecision(8)), 0, 8)

/** Arabic letters turn the order of what follows them: unless they stand by themselves, "." of ".د.ب" gets to the figure. */
const apart = (symbol: string) => (/\p{Script=Arabic}/u.test(symbol) ? `\u2068${symbol}\u2069` : symbol)

/** An amount with symbol and decimals of its currency, the company's own when none is given. */
export function money(company: Company, x: unknown, cur?: string): string {
  const { currency, currencySymbol, symPos } = company.settings
  const decimals = curDec(company, cur)
  const amount = shown(x, decimals)
  const figure = format(company, Math.abs(amount), decimals)
  const symbol = apart(isForeign(company, cur) ? curSym(cur) : currencySymbol || curSym(currency))
  const text = symPos === 'after' ? `${figure} ${symbol}` : `${symbol} ${figure}`
  return (amount < 0 ? '− ' : '') + text.trim()
}
