import { demand, Refusal } from '../access/access'
import { audit } from '../audit'
import type { Company } from '../company'
import { currencySettings, packDefaults } from '../money/region'
import { choose, whole } from '../records/records'
import { chooseMeta, ST } from '../store'
import type { Settings } from './settings'

/** What a change of settings brings with it, or why it can't be, in module order: each adds to `changes`, or throws. */
export const settingSteps: ((company: Company, changes: Partial<Settings>) => void)[] = [followRegion]

/** A country brings its currency and tax, a currency its symbol and decimals. What was chosen besides counts more. */
function followRegion(_: Company, changes: Partial<Settings>) {
  const { country, currency, taxRate } = changes
  // Whoever types a rate wants it on every day.
  if (taxRate !== undefined) changes.taxRateManual ??= true
  const brought = country ? packDefaults(country) : currency ? currencySettings(currency) : {}
  Object.assign(changes, { ...brought, ...changes })
}

/** Stores what a user changes in the settings of a company. */
export function changeSettings(company: Company, given: Partial<Settings>) {
  demand({ edit: 'set' })
  const changes = { ...given }
  if (changes.name !== undefined) changes.name = changes.name.trim()
  if (changes.name === '') throw new Refusal('Type the company name', { field: 'name' })
  whole(company, () => {
    for (const step of settingSteps) step(company, changes)
    choose(company, changes)
  })
  if (changes.name) rename(company, changes.name)
}

/** The company box shows the name, too. */
const rename = (company: Company, name: string) =>
  chooseMeta({
    companies: ST.meta.companies.map(entry => (ST.cos[entry.id] === company ? { ...entry, name } : entry)),
  })

/** Shows or hides a part of the program in a company. */
export const switchFeature = (company: Company, key: string, on: boolean) =>
  whole(company, () => {
    // Also the log can be switched off, and tells so before it stops.
    if (!on) audit(company, 'Feature off', key)
    changeSettings(company, { features: { ...company.settings.features, [key]: on } })
    if (on) audit(company, 'Feature on', key)
  })
