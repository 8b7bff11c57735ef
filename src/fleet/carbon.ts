import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import { spendingIn } from '../core/trade/turnover'
import type { Period } from '../core/values/periods'
import { type Figure, num } from '../core/values/values'

declare module '../core/settings/settings' {
  interface Settings {
    /** Kilograms of CO₂ for each unit of currency spent, by category of expenses. */
    esgF: Record<string, Figure>
  }
}
firstSettings({ esgF: {} })

/** Usual factors in the Emirates. They are for each dirham: of another currency, one buys more or less. */
const ESG_DEF: Record<string, number> = {
  'Fuel & transport': 0.6,
  'Fuel & mileage': 0.6,
  'Electricity & water': 0.45,
  'Freight & courier': 0.35,
  'Meals & entertainment': 0.12,
  'Office supplies': 0.1,
  'Repairs & maintenance': 0.15,
  'Telephone & internet': 0.05,
  Rent: 0.03,
}

/** Kilograms of CO₂ for each litre. */
const DIESEL = 2.68
const PETROL = 2.31

export const SCOPES = { 1: 'fuel', 2: 'electricity', 3: 'purchases' } as const

/** Where greenhouse gases come from. */
export interface EsgRow {
  scope: keyof typeof SCOPES
  /** A category of expenses, or the fuel that was logged. */
  k: string
  kg: number
  /** How that was worked out. */
  basis: string
}

/** The factors that count. */
export const esgF = ({ settings: { currency, esgF } }: Company): Record<string, Figure> => ({
  ...(currency === 'AED' && ESG_DEF),
  ...esgF,
})

const isFuel = (category: string) => /fuel/i.test(category)
const scopeOf = (category: string) => (isFuel(category) ? 1 : /electric/i.test(category) ? 2 : 3)

/** An estimate from what was spent and what vehicles were filled with, the largest source first. */
export function esgRows(company: Company, { from, to }: Period): EsgRow[] {
  const isIn = ({ date }: { date: string }) => from <= date && date <= to
  const { currency } = company.settings
  const factors = esgF(company)
  const rows = new Map<string, EsgRow>()
  function add(row: EsgRow) {
    const key = `${row.k} ${row.basis}`
    rows.set(key, { ...row, kg: row.kg + (rows.get(key)?.kg ?? 0) })
  }

  const logs = company.vehLogs.filter(log => isIn(log) && num(log.litres) > 0)
  const filled = new Set(logs.map(({ vehId, date }) => `${vehId} ${date}`))
  for (const { of, id, category, date, net } of spendingIn(company, from, to)) {
    const vehId = of === 'expenses' && byId(company.expenses, id)?.vehId
    // Those litres count below.
    if (vehId && isFuel(category) && filled.has(`${vehId} ${date}`)) continue
    const factor = num(factors[category])
    if (factor)
      add({
        scope: scopeOf(category),
        k: category,
        kg: net * factor,
        basis: `${currency} × ${factor} kg / ${currency}`,
      })
  }
  for (const { vehId, note, litres } of logs) {
    const isDiesel = /diesel/i.test(`${note} ${byId(company.vehicles, vehId)?.name}`)
    const [factor, fuel] = isDiesel ? [DIESEL, 'diesel'] : [PETROL, 'petrol']
    add({ scope: 1, k: 'Vehicle fuel (litres)', kg: num(litres) * factor, basis: `${factor} kg / litre ${fuel}` })
  }
  return [...rows.values()].sort((one, other) => other.kg - one.kg)
}
