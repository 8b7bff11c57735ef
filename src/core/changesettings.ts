import { demand, Refusal } from './access/access'
import type { Company } from './company'
import { choose, whole } from './records'
import type { Settings } from './settings'
import { chooseMeta, ST } from './store'

/** What a change of settings brings with it, or why it can't be, in module order: each adds to `changes`, or throws. */
export const settingSteps: ((company: Company, changes: Partial<Settings>) => void)[] = []

/** Stores what a user changes in the settings of a company. */
export function changeSettings(company: Company, given: Partial<Settings>) {
  demand({ edit: 'set' })
  const changes = { ...given }
  if (changes.name !== undefined) changes.name = changes.name.trim()
  if (changes.name === '') throw new Refusal('Type the company name')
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
