import { type Access, demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { choose, whole } from '../../core/records/records'
import { newCid } from '../../core/serverlink'
import { firstSettings } from '../../core/settings/settings'

export interface EmployeeApp {
  /** What the server knows the company by. */
  cid: string
  url: string
  /** Everybody may know this one: the company's secret stays on this computer. */
  key: string
  /** Where employees open the app. */
  appUrl: string
  notice: string
  /** Whether salaries are sent as soon as they are approved or paid. */
  auto: boolean
  last: string
  /** The codes that the server holds, and whose they were when he got his PIN there. */
  codes: Readonly<Record<string, string>>
}

declare module '../../core/settings/settings' {
  interface Settings {
    empApp: EmployeeApp
  }
}
firstSettings({
  empApp: { cid: '', url: '', key: '', appUrl: '', notice: '', auto: false, last: '', codes: {} },
})

/** Who may send everybody's pay somewhere has to know it. */
export const PUBLISHING: Access = { edit: 'hr', view: 'payroll' }

/** Changes how the app is reached. Another server knows nobody yet. */
export function eaSet(company: Company, changes: Partial<EmployeeApp>) {
  demand(PUBLISHING)
  const before = company.settings.empApp
  const app = { ...before, ...changes }
  if (app.url && !/^https:\/\/\S+$/.test(app.url))
    throw new Refusal('The address must start with https://', { field: 'url' })
  whole(company, () => {
    const known = app.url === before.url ? {} : { codes: {}, last: '' }
    choose(company, { empApp: { ...app, ...known, cid: app.cid || newCid() } })
    if (app.url !== before.url) audit(company, 'Employee app address', app.url)
  })
}

/** Where employees open the app; nothing while the company hasn't said where that is. */
export function eaLink({ settings }: Company): string {
  const { appUrl, cid, url, key } = settings.empApp
  return appUrl && `${appUrl}#c=${cid}&u=${encodeURIComponent(url)}&k=${encodeURIComponent(key)}`
}
