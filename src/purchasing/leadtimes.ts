import type { Company } from '../core/company'
import { isDate } from '../core/kinds/fields'
import { byId } from '../core/records/records'
import { madeFor } from '../core/stock/orders'
import { type Doc, live } from '../core/trade/documents'
import { datedIn } from '../core/trade/turnover'
import { daysBetween } from '../core/values/dates'
import { groupBy } from '../core/values/values'

/** How long it took from an order to its first bill. */
interface LeadTime {
  po: Doc
  days: number
  /** Whether it came after the day that was agreed; nothing where none was. */
  late?: boolean
}

const expectedOn = ({ extra, due }: Doc) => (isDate(extra?.deliver) ? extra.deliver : due)

/** Those of the orders of a period that were billed. */
export const leadTimes = (company: Company, from: string, to: string): LeadTime[] =>
  datedIn(company.docs, from, to).flatMap(po => {
    if (po.type !== 'PO' || !live(po)) return []
    const bills = madeFor(company, po, doc => doc.type === 'PB' && live(doc))
    const [first] = bills.map(({ date }) => date).sort()
    if (!first) return []
    const expected = expectedOn(po)
    return { po, days: daysBetween(po.date, first), late: expected ? first > expected : undefined }
  })

export interface SupplierLead {
  supplierId: string
  name: string
  /** Orders. */
  n: number
  /** Days. */
  avg: number
  min: number
  max: number
  /** Percent of the orders for which a day was agreed. */
  onTime?: number
}

/** The same for each supplier. */
export const suppLeads = (company: Company, from: string, to: string): SupplierLead[] =>
  [...groupBy(leadTimes(company, from, to), ({ po }) => po.partyId || po.partyName || '')].map(([, orders]) => {
    const days = orders.map(({ days }) => days)
    const agreed = orders.filter(({ late }) => late !== undefined)
    const { partyId = '', partyName = '' } = orders[0]?.po ?? {}
    return {
      ...{ supplierId: partyId, name: byId(company.suppliers, partyId)?.name ?? partyName, n: orders.length },
      ...{ min: Math.min(...days), max: Math.max(...days), avg: days.reduce((sum, day) => sum + day, 0) / days.length },
      onTime: agreed.length ? (agreed.filter(({ late }) => !late).length / agreed.length) * 100 : undefined,
    }
  })
