import type { Company } from '../company'
import { num } from '../values/values'
import { coinDec, inCoins } from './money'

/** Unit and subunit of a currency, as they are written out. */
export const UNIT_NAMES: Record<string, readonly [unit: string, subunit: string]> = {
  AED: ['Dirham', 'Fils'],
  SAR: ['Riyal', 'Halala'],
  QAR: ['Riyal', 'Dirham'],
  OMR: ['Rial', 'Baisa'],
  KWD: ['Dinar', 'Fils'],
  BHD: ['Dinar', 'Fils'],
  PKR: ['Rupees', 'Paisa'],
  INR: ['Rupees', 'Paise'],
  USD: ['Dollars', 'Cents'],
  EUR: ['Euro', 'Cents'],
  GBP: ['Pounds', 'Pence'],
}

const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const SCALES = [
  [1e9, 'billion'],
  [1e6, 'million'],
  [1e3, 'thousand'],
] as const

function inWords(n: number): string {
  for (const [scale, name] of SCALES)
    if (n >= scale) return `${inWords(Math.floor(n / scale))} ${name}${rest(n % scale, ' ')}`
  if (n >= 100) return `${SMALL[Math.floor(n / 100)]} hundred${rest(n % 100, ' and ')}`
  if (n >= 20) return `${TENS[Math.floor(n / 10) - 2]}${rest(n % 10, '-')}`
  return SMALL[n] as string
}

const rest = (n: number, joint: string) => (n ? joint + inWords(n) : '')

/** An amount as it is shown, in whole units and coins. */
function unitsAndCoins(company: Company, amount: unknown, currency: string): [units: number, coins: number] {
  const unit = 10 ** coinDec(currency)
  const coins = Math.round(Math.abs(inCoins(company, num(amount), currency)) * unit)
  return [Math.floor(coins / unit), coins % unit]
}

/** An amount in English words; whether it is above or below zero isn't said. */
export function words(company: Company, amount: unknown, cur?: string): string {
  const currency = cur || company.settings.currency
  const [units, coins] = unitsAndCoins(company, amount, currency)
  const coin = UNIT_NAMES[currency]?.[1].toLowerCase() ?? 'cents'
  const text = inWords(units) + (coins ? ` and ${inWords(coins)} ${coin}` : '')
  return `${text.charAt(0).toUpperCase()}${text.slice(1)} only`
}

/** The same as tax invoices write it: "One Thousand Two Hundred Fifty Dirham and Fifty Fils Only". */
export function ebWords(company: Company, amount: unknown, cur?: string): string {
  const currency = cur || company.settings.currency
  const [units, coins] = unitsAndCoins(company, amount, currency)
  const [unit, coin] = UNIT_NAMES[currency] ?? [currency, 'Cents']
  return `${inCapitals(units)} ${unit}${coins ? ` and ${inCapitals(coins)} ${coin}` : ''} Only`
}

const inCapitals = (n: number) =>
  inWords(n)
    .replace(/ and |-/g, ' ')
    .replace(/\b[a-z]/g, letter => letter.toUpperCase())
