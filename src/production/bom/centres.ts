import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { byId } from '../../core/records/records'
import { type Figure, gid, num } from '../../core/values/values'

/** A machine, a line or a team. What its time costs is part of what it makes. */
export interface WorkCenter {
  id: string
  name: string
  /** In the company's currency. */
  costHr: Figure
  hrsDay: Figure
  days: Figure
}

declare module '../../core/company' {
  interface Collections {
    workCenters: WorkCenter
  }
}

collection('workCenters', {
  one: 'Work centre',
  many: 'Work centres',
  modules: 'stock',
  unbooked: true,
  refs: ['wc'],
  dates: [],
  labels: { costHr: 'Cost per hour', hrsDay: 'Hours per day', days: 'Days per week' },
  guarded: [{ fields: ['costHr'], access: { right: 'cost' } }],
})

export const wcName = ({ workCenters }: Company, id: string) => byId(workCenters, id)?.name ?? '?'

/** The days of a week on which a centre works. */
export const wcDays = ({ days }: WorkCenter) => num(days) || 5

export const newCentre = (): WorkCenter => ({ id: `wc${gid()}`, name: '', costHr: 0, hrsDay: 8, days: 5 })

export const storeCentre = (company: Company, draft: WorkCenter, changes: Partial<WorkCenter>) =>
  storeRecord(company, 'workCenters', draft, changes, centre => {
    centre.days = wcDays(centre)
  })
