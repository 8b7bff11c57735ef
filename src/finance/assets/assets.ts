import type { Cleared } from '../../books/accounting/clearing'
import type { Company } from '../../core/company'
import { collection, marks } from '../../core/kinds/collections'
import { inCoins } from '../../core/money/money'
import { derivedFrom } from '../../core/records/derived'
import { feature } from '../../core/settings/features'
import { monthEnd, stepMonth } from '../../core/values/dates'
import { type Figure, inOrder, num } from '../../core/values/values'

feature('assets', { group: 'More tools', label: 'Fixed assets & depreciation' })

/** Something that the company uses for years: furniture, vehicles, machines, land. */
export interface FixedAsset extends Cleared {
  id: string
  code: string
  name: string
  /** Category. */
  cat: string
  /** When it was bought. */
  date: string
  /** Without tax. */
  cost: Figure
  /** The ledger that paid: an account's, a supplier's, or `OPEN_EQ` where the company had it already. */
  payFrom: string
  /** Straight line, reducing balance, or no depreciation. */
  method: 'slm' | 'wdv' | 'none'
  /** Years of use, for a straight line. */
  life: Figure
  /** Percent a year, for a reducing balance. */
  rate: Figure
  /** What it is worth at the end of its life. */
  salvage: Figure
  /** What was depreciated before it was entered here. */
  openDep: Figure
  /** Where it is, or who uses it. */
  loc: string
  /** Who keeps it. */
  keeper?: string
  serial: string
  /** The last day of its warranty. */
  warranty: string
  notes: string
  /** Sold, or written off for nothing. */
  disposed?: { date: string; amount: number; accountId: string }
  impair?: readonly AssetImpairment[]
  moves?: readonly AssetMove[]
}

/** A loss in value besides depreciation. */
export interface AssetImpairment {
  id: string
  date: string
  amount: number
  why: string
}

export interface AssetMove {
  date: string
  from: string
  to: string
  keeper: string
}

declare module '../../core/company' {
  interface Collections {
    assets: FixedAsset
  }
}

collection('assets', {
  one: 'Fixed asset',
  many: 'Fixed assets',
  modules: 'books acc',
  apart: true,
  binds: true,
  tell: ['code', 'serial'],
  dates: ['date'],
})
// What happens to it later has days of its own.
marks('assets', 'disposed', 'impair', 'moves', 'loc', 'keeper', 'cleared', 'clearedIn')

/** The depreciation of a month, and how things stood at its end. */
interface DepreciationRow {
  /** Its last day. */
  date: string
  dep: number
  acc: number
  nbv: number
}

export interface DepreciationSchedule {
  rows: readonly DepreciationRow[]
  /** All that was depreciated, also before the asset was entered. */
  acc: number
  /** The impairments that counted: together they never take more than there was. */
  impaired: readonly AssetImpairment[]
  imp: number
  /** Book value. */
  nbv: number
}

/** Longer than this nothing is depreciated, in months. */
const LONGEST = 600

/** What becomes of the value of an asset, month by month, until its sale. */
const wholeSchedule = derivedFrom(
  () => [],
  (company, asset: FixedAsset): Pick<DepreciationSchedule, 'rows' | 'impaired'> => {
    const { date, method, disposed, impair = [] } = asset
    const [cost, salvage] = [num(asset.cost), num(asset.salvage)]
    const end = disposed?.date ?? '9999-12-31'
    const waiting = [...impair].sort((a, b) => inOrder(a.date, b.date))
    const impaired: AssetImpairment[] = []
    const rows: DepreciationRow[] = []
    let [acc, imp] = [num(asset.openDep), 0]
    const worth = () => inCoins(company, cost - acc - imp)

    /** Answers what was lost until the end of a day. */
    function impairTill(day: string): number {
      const before = imp
      while (waiting[0] && waiting[0].date <= day) {
        const loss = waiting.shift() as AssetImpairment
        const amount = Math.min(num(loss.amount), Math.max(0, worth()))
        imp += amount
        impaired.push({ ...loss, amount })
      }
      return imp - before
    }

    const monthly = (cost - salvage) / (Math.max(0.1, num(asset.life)) * 12)
    /** Once something was lost, the rest is spread over the months that were left then. */
    let left: number | undefined
    let month = cost > salvage ? date.slice(0, 7) : ''
    for (let at = 0; month && at <= LONGEST; at++) {
      const last = monthEnd(month)
      if (last > end) break
      const usual = left === undefined ? monthly : (worth() - salvage) / Math.max(1, left--)
      const due = method === 'wdv' ? (worth() * num(asset.rate)) / 1200 : usual
      const lost = impairTill(last)
      // The month in which it was bought is free.
      const dep = at ? inCoins(company, Math.min(Math.max(0, due), Math.max(0, worth() - salvage))) : 0
      if (at && !dep && !waiting.length) break
      acc = inCoins(company, acc + dep)
      if (dep) rows.push({ date: last, dep, acc, nbv: worth() })
      // A small part of a month is what rounding left.
      if (lost) left ??= Math.max(1, Math.ceil((cost - salvage - acc) / monthly - 0.05))
      month = stepMonth(month, 1)
    }
    impairTill(end)
    return { rows, impaired }
  },
)

/** What became of it by the end of a day. */
export function assetSchedule(company: Company, asset: FixedAsset, upto: string): DepreciationSchedule {
  const whole = wholeSchedule(company, asset)
  const rows = whole.rows.filter(({ date }) => date <= upto)
  const impaired = whole.impaired.filter(({ date }) => date <= upto)
  const acc = rows.at(-1)?.acc ?? num(asset.openDep)
  const imp = impaired.reduce((sum, { amount }) => sum + amount, 0)
  return { rows, acc, impaired, imp, nbv: inCoins(company, num(asset.cost) - acc - imp) }
}
