import { currentUser, Refusal } from '../access/access'
import { audit } from '../audit'
import type { Company } from '../company'
import { kept } from '../records/kept'
import { changeSettings } from '../settings/changesettings'
import { firstSettings } from '../settings/settings'
import { addDays, today } from '../values/dates'
import type { Period } from '../values/periods'
import { type Figure, firstWhere, gid, groupBy, inOrder, num } from '../values/values'
import { isForeign } from './money'

/** What a foreign currency is worth from a day on. A correction is another entry: none is ever changed. */
export interface ExchangeRate {
  id: string
  /** Three capital letters. */
  cur: string
  date: string
  /** What one unit is worth in the company's currency. */
  rate: number
  src: string
  /** Why it was corrected. */
  note: string
  /** Who entered it, and when: an ISO time. */
  by: string
  at: string
  /** The company's currency at that time. In another one, the rate means nothing. */
  base?: string
}

declare module '../settings/settings' {
  interface Settings {
    fxRates: readonly ExchangeRate[]
  }
}
firstSettings({ fxRates: [] })

/** Every rate that was entered, corrected ones too. */
export const fxRates = ({ settings }: Company): readonly ExchangeRate[] =>
  settings.fxRates.filter(({ base }) => !base || base === settings.currency)

const sorted = kept<Map<string, ExchangeRate[]>>()

/** The rates of each currency by day; of one day, the last one that was entered counts and comes last. */
const byCurrency = (company: Company) =>
  sorted([company.settings.fxRates, company.settings.currency], () => {
    const usable = fxRates(company).filter(({ rate }) => rate > 0)
    const order = (a: ExchangeRate, b: ExchangeRate) => inOrder(a.date, b.date) || inOrder(a.at, b.at)
    return groupBy(usable.sort(order), ({ cur }) => cur)
  })

export type RateOn = Pick<ExchangeRate, 'rate' | 'date' | 'src'> & { id?: string }

/**
 * What a currency was worth on a day, today when none is given; nothing where no rate was known by then. Records keep
 * the rate that they were made with, so a new one changes none of their figures.
 */
export function fxRateOn(company: Company, cur: string | undefined, on = ''): RateOn | undefined {
  const date = on || today()
  if (!isForeign(company, cur)) return { rate: 1, date, src: 'base' }
  const known = byCurrency(company).get(cur) ?? []
  const found = known[firstWhere(known, entry => entry.date > date) - 1]
  return found && { rate: found.rate, date: found.date, src: found.src || 'manual', id: found.id }
}

export type NewRate = { cur: string; date: string; rate: Figure; src?: string; note?: string }

/** The mean of its rates in a period, one for each day that has any; where none has, what it was worth at the end. */
export function fxRateAvg(company: Company, cur: string | undefined, { from, to }: Period): number | undefined {
  const known = isForeign(company, cur) ? (byCurrency(company).get(cur) ?? []) : []
  const days = new Map(known.flatMap(({ date, rate }) => (date >= from && date <= to ? [[date, rate]] : [])))
  if (!days.size) return fxRateOn(company, cur, to)?.rate
  return [...days.values()].reduce((sum, rate) => sum + rate, 0) / days.size
}

/** A new entry for the table. Refuses what can't be a rate. */
export function readRate(company: Company, { date, src, note, ...given }: NewRate): ExchangeRate {
  const cur = given.cur.trim().toUpperCase()
  const rate = num(given.rate)
  if (!/^[A-Z]{3}$/.test(cur) || !isForeign(company, cur))
    throw new Refusal('Choose a foreign currency (3 letters)', { field: 'cur' })
  if (!(rate > 0)) throw new Refusal('Rate must be above zero', { field: 'rate' })
  if (!/^\d{4}-\d\d-\d\d$/.test(date) || addDays(date, 0) !== date) throw new Refusal('Pick a date', { field: 'date' })
  const [by, at] = [currentUser()?.name ?? '', new Date().toISOString()]
  const words = { src: src?.trim() || 'manual', note: note?.trim() ?? '' }
  return { id: `fx${gid()}`, cur, date, rate, ...words, by, at, base: company.settings.currency }
}

export const storeRates = (company: Company, entries: readonly ExchangeRate[]) =>
  changeSettings(company, { fxRates: [...company.settings.fxRates, ...entries] })

/** Enters what a currency is worth from a day on, or corrects it. */
export function fxAdd(company: Company, given: NewRate): ExchangeRate {
  const entry = readRate(company, given)
  const known = fxRateOn(company, entry.cur, entry.date)
  const before = known?.date === entry.date && known
  storeRates(company, [entry])
  const was = before ? ` (was ${before.rate})` : ''
  audit(
    company,
    before ? 'Exchange rate corrected' : 'Exchange rate added',
    `${entry.cur} ${entry.date} = ${entry.rate}${was}`,
  )
  return entry
}
