import type { Company } from '../core/company'
import { derivedFor } from '../core/records/derived'
import { allBy, byId, whole } from '../core/records/records'
import { addDays, addMonths, today } from '../core/values/dates'
import { num } from '../core/values/values'
import type { ServiceEquipment } from './equipment'
import { jobSave } from './jobs'

/** Equipment, and the day on which its next maintenance is due. */
export interface DueEquipment {
  asset: ServiceEquipment
  due: string
  /** There is a job for it. One that was cancelled counts, too: nobody wants it again. */
  isPlanned: boolean
}

/** The last maintenance of equipment. A repair is none. */
const lastService = ({ svcJobs }: Company, { id, lastService = '' }: ServiceEquipment) =>
  allBy(svcJobs, 'assetId', id).reduce(
    (last, { type, pmDue, done = '' }) => ((type === 'maint' || pmDue) && done > last ? done : last),
    lastService,
  )

const dueBy = derivedFor((company: Company, upto: string): readonly DueEquipment[] =>
  company.svcAssets.flatMap(asset => {
    const months = num(asset.every)
    if (!(months > 0)) return []
    const due = addMonths(lastService(company, asset) || asset.installed || asset.created, months)
    if (due > upto) return []
    return { asset, due, isPlanned: allBy(company.svcJobs, 'assetId', asset.id).some(({ pmDue }) => pmDue === due) }
  }),
)

export const pmDue = (company: Company, upto = addDays(today(), 14)) => dueBy(company, upto)

/** Makes a job for each maintenance that is due and not planned. Equipment without a customer is left out, and named. */
export function pmCreate(company: Company, upto?: string): { made: number; left: string[] } {
  const open = pmDue(company, upto).filter(({ isPlanned }) => !isPlanned)
  const isOwned = ({ asset }: DueEquipment) => byId(company.customers, asset.customerId) !== undefined
  const made = open.filter(isOwned)
  whole(company, () => {
    for (const { asset, due } of made) {
      const { id: assetId, customerId, every } = asset
      const problem = `Planned maintenance (every ${num(every)} months)`
      jobSave(company, { assetId, customerId, type: 'maint', problem, date: due, pmDue: due, callout: 0 })
    }
  })
  return { made: made.length, left: open.filter(due => !isOwned(due)).map(({ asset }) => asset.name) }
}
