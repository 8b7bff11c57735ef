import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { byId } from '../../core/records/records'
import { type Figure, gid, num } from '../../core/values/values'
import type { AU_WHEN } from './cases'

/** What a rule does with each of its cases. "…" stands for its number. */
export const AU_DO = {
  task: 'Add a to-do',
  wa: 'Prepare a WhatsApp message',
  email: 'Send an email (email service) or prepare it',
  po: 'Make a purchase order (low stock only)',
  note: 'Only note it in the log',
} as const

/** When something happens, something is done. */
export interface AutomationRule {
  id: string
  /** ISO time when it was made. */
  since: string
  name: string
  when: keyof typeof AU_WHEN
  /** Days or an amount. */
  n: Figure
  /** The only type of documents that it is about; empty for all. */
  type: string
  do: keyof typeof AU_DO
  msg: string
  subj: string
  /** After so many days a case is handled again; 0 means never. */
  every: Figure
  on: boolean
}

declare module '../../core/company' {
  interface Collections {
    autoRules: AutomationRule
  }
}

collection('autoRules', {
  one: 'Automation rule',
  many: 'Automation rules',
  saved: 'Automation rule saved',
  modules: 'auto',
  unbooked: true,
  loose: true,
  dates: [],
  fixed: ['since', 'when', 'do', 'on'],
  lacking: { since: '', n: 0, type: '', msg: '', subj: '', every: 0, on: true },
})

export const newRule = (): AutomationRule => ({
  ...{ id: `au${gid()}`, since: new Date().toISOString(), name: '', when: 'overdue', n: 7, type: '', do: 'wa' },
  ...{ msg: 'Dear {name}, a friendly reminder: {what}. Thank you – {my_company}', subj: '', every: 0, on: true },
})

/** Stores a rule as it was filled in. It works from then on. */
export function storeRule(company: Company, draft: AutomationRule, changes: Partial<AutomationRule>) {
  const name = draft.name.trim() || 'Rule'
  const given = { ...byId(company.autoRules, draft.id), ...draft }
  if (given.do === 'po' && given.when !== 'lowstock')
    throw new Refusal('“Make a purchase order” works with the low-stock trigger', { field: 'do' })
  const numbers = { n: num(draft.n), every: num(draft.every) }
  return storeRecord(
    company,
    'autoRules',
    { ...draft, name, ...numbers, on: true },
    { ...changes, name, ...numbers, on: true },
  )
}
