import type { Company } from '../core/company'
import { packFor } from '../core/money/packs'
import { firstSettings } from '../core/settings/settings'
import { type Figure, num } from '../core/values/values'

declare module '../core/settings/settings' {
  interface Settings {
    /** Years for which business records are kept, where the company wants others than its country. */
    retainYears: Figure
    /** Years after which nobody waits for a lead any more. */
    leadYears: Figure
    /** Days in which a request about personal data is answered. */
    dsrDays: Figure
    /** Where the company server keeps its data. */
    dataRegion: string
  }
}
firstSettings({ retainYears: '', leadYears: 2, dsrDays: 30, dataRegion: '' })

/** The longest period that the rules of the company's country name. */
export function packYears({ settings }: Company): number {
  const periods = packFor(settings.country || 'AE').retention.matchAll(/(\d+)\s*(year|month)/gi)
  const years = [...periods].map(([, count, unit]) => Math.ceil(num(count) / (/month/i.test(unit ?? '') ? 12 : 1)))
  return Math.max(0, ...years) || 7
}

/** Years for which the books and what they follow from are kept. */
export const retentionYears = (company: Company): number =>
  Math.max(0, num(company.settings.retainYears)) || packYears(company)

export const leadYears = ({ settings }: Company): number => num(settings.leadYears)

export const dsrDays = ({ settings }: Company): number => num(settings.dsrDays)
