import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { whole } from '../core/records/records'
import { changeSettings } from '../core/settings/changesettings'
import { F } from '../core/settings/features'
import { fdate } from '../core/values/dates'

export type CostMethod = 'avg' | 'fifo'

/** Refuses another method while months are closed: it would change them. */
export function demandMethodOpen(company: Company) {
  const { lockDate, closedTo } = company.settings
  const locked = F(company, 'lock') && lockDate > closedTo
  const to = locked ? lockDate : closedTo
  if (!to) return
  const where = locked ? 'Settings → lock date' : 'Accounting → Period close'
  throw new Refusal(
    `The books are closed up to ${fdate(company, to)}. Changing the costing method would change closed months – open the period first (${where}).`,
  )
}

/** From now on, all costs of all months are worked out with another method. */
export function costMethodSet(company: Company, costMethod: CostMethod) {
  demandMethodOpen(company)
  whole(company, () => {
    changeSettings(company, { costMethod })
    audit(company, 'settings', `Stock costing method → ${costMethod}`)
  })
}
