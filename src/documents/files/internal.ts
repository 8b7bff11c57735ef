import { currentUser } from '../../core/access/access'
import type { Company } from '../../core/company'
import { choose } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { docFinishers } from '../storing'

declare module '../../core/settings/settings' {
  interface Settings {
    /** The company's own states of documents. */
    privStatuses: string[]
  }
}
firstSettings({ privStatuses: ['PENDING', 'ON HOLD', 'DONE'] })

declare module '../../core/trade/documents' {
  interface Doc {
    /** When it was last saved, as ISO time, and who did it. */
    modified?: string
    modifiedBy?: string
  }
}

/** States as they are kept: in capitals, the first thirty. */
export const asStatuses = (texts: readonly string[]) => texts.map(text => text.trim().toUpperCase()).slice(0, 30)

/** Adds a state unless it is there. Answers it as it is kept. */
export function addStatus(company: Company, text: string): string {
  const status = text.trim().toUpperCase().slice(0, 30)
  const statuses = company.settings.privStatuses
  if (status && !statuses.includes(status)) choose(company, { privStatuses: [...statuses, status] })
  return status
}

export function install() {
  docFinishers.push((_, doc) => {
    doc.modified = new Date().toISOString()
    doc.modifiedBy = currentUser()?.name ?? ''
  })
}
