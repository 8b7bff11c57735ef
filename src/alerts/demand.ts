import type { Company } from '../core/company'
import { qfmt } from '../core/money/money'
import { derivedFor } from '../core/records/derived'
import { byId } from '../core/records/records'
import { stockQty, TINY } from '../core/stock/stock'
import { monthEnd, monthStart, stepMonth } from '../core/values/dates'
import { num, r2, sumsBy } from '../core/values/values'
import { soldItems } from '../documents/bestsellers'
import { stockedParts } from '../production/bom/bom'
import { openSupply } from '../production/planning/demand'
import { type IntelAlert, mean } from './alert'

/** What of an item will be sold, judging by the last six whole months. All quantities are in its base unit. */
export interface DemandRow {
  id: string
  name: string
  unit: string
  /** What was sold in each of them, the oldest first. */
  hist: readonly number[]
  avg: number
  /** How much more was sold in the last three months than in those before: 0.2 is 20 %. */
  trend: number
  /** What will be sold in a month. */
  fc: number
  /** What is there. */
  st: number
  /** For how many days that will do; nothing where none will be sold. */
  cover?: number
  /** How much to order, so that there is enough for six weeks. What has been ordered already isn't ordered again. */
  need: number
}

const MONTHS = 6

/** The months that a forecast follows from. */
export const demandMonths = (day: string) =>
  Array.from({ length: MONTHS }, (_, at) => stepMonth(day.slice(0, 7), at - MONTHS))

/** What was sold in each month, by item. A kit has no stock of its own: its parts count. */
function soldBy(company: Company, months: readonly string[]) {
  const sold = new Map<string, number[]>()
  for (const [at, month] of months.entries())
    for (const { itemId, qty } of soldItems(company, { from: monthStart(month), to: monthEnd(month) }))
      for (const part of itemId ? stockedParts(company, { itemId, qty }) : []) {
        const hist = sold.get(part.itemId) ?? months.map(() => 0)
        hist[at] = (hist[at] ?? 0) + num(part.qty)
        sold.set(part.itemId, hist)
      }
  return sold
}

/** The items that were sold lately, those first that will be gone first. */
export const demandForecast = derivedFor((company: Company, day: string): readonly DemandRow[] => {
  const coming = new Map(
    sumsBy(
      openSupply(company),
      ({ itemId }) => itemId,
      ({ qty }) => qty,
    ),
  )
  return [...soldBy(company, demandMonths(day))]
    .flatMap(([id, hist]): DemandRow[] => {
      const item = byId(company.items, id)
      if (!item?.track) return []
      const [first, last] = [mean(hist.slice(0, 3)), mean(hist.slice(3))]
      const avg = mean(hist)
      const trend = first > 0 ? (last - first) / first : 0
      const fc = Math.max(0, avg * (1 + Math.max(-0.5, Math.min(trend, 0.5))))
      const st = stockQty(company, id, day)
      const cover = fc ? Math.max(0, Math.round(st / (fc / 30))) : undefined
      const need = Math.max(0, Math.ceil(1.5 * fc - st - (coming.get(id) ?? 0) - TINY))
      return [{ id, name: item.name, unit: item.unit ?? '', hist, avg, trend, fc, st, cover, need }]
    })
    .sort((one, other) => (one.cover ?? Number.POSITIVE_INFINITY) - (other.cover ?? Number.POSITIVE_INFINITY) || 0)
})

/** Whether an item will be gone within two weeks, and too little is on its way. */
export const isShort = ({ cover, need }: DemandRow) => cover !== undefined && cover < 14 && need > 0

export const demandAlerts = (company: Company, day: string): IntelAlert[] =>
  demandForecast(company, day)
    .filter(isShort)
    .map(({ id, name, unit, fc, cover = 0, need }) => ({
      kind: 'Stock may run out (forecast)',
      sev: cover < 5 ? 'high' : 'low',
      what: name,
      why: `About ${cover} days of stock left at the forecast ${qfmt(company, r2(fc))} ${unit}/month – order about ${qfmt(company, need)}`,
      link: { of: 'items', id },
      view: ['stock', 'items'],
      month: day.slice(0, 7),
    }))
