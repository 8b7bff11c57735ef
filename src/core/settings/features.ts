import type { Company } from '../company'
import { ST } from '../store'

export const APP_NAME = 'Quarlo ERP'

/** A part of the program that a company can switch off. Its data stays. */
export interface Feature {
  /** Under which title it stands in Settings. */
  group: FeatureGroup
  label: string
  /** Whether it is off until the company chooses it. */
  off?: (company: Company) => boolean
}

export type FeatureGroup =
  'Selling' | 'Buying & spending' | 'Stock' | 'People' | 'Accounts' | 'System' | 'More tools' | 'ERP'

export const FEATURES = new Map<string, Feature>()

/** Lets companies switch a part of the program off. It stands beside the rules of that part. */
export function feature(key: string, feature: Feature) {
  if (FEATURES.has(key)) throw new Error(`There are two switches "${key}"`)
  FEATURES.set(key, feature)
}

feature('purch', { group: 'Buying & spending', label: 'Purchases (orders, bills, returns)' })
feature('stock', { group: 'Stock', label: 'Stock / inventory' })
feature('wh', { group: 'Stock', label: 'Godowns / warehouses' })
feature('batch', { group: 'Stock', label: 'Batches & expiry dates' })
feature('cc', { group: 'Accounts', label: 'Cost centres / projects' })
feature('lock', { group: 'Accounts', label: 'Transaction lock date' })
feature('login', { group: 'System', label: 'User login & permissions' })
feature('audit', { group: 'System', label: 'Audit log (who changed what)' })

/** Whether a switch is on. Signing in protects all companies at once, so `login` belongs to the whole store. */
export function F(company: Company, key: string): boolean {
  if (key === 'login') return Boolean(ST?.meta.login)
  const chosen = company.settings.features[key]
  if (chosen !== undefined) return Boolean(chosen)
  const feature = FEATURES.get(key)
  return feature !== undefined && !feature.off?.(company)
}
