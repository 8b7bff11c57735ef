/*
 * Adds up what each salesperson sold and works out the commission on it. One pass over the
 * company's documents makes a map by salesperson, which `soldBy` reads and `commissionOf` builds
 * on.
 */
import type { Company } from '../core/company'
import { derived } from '../core/records/derived'
import { feature } from '../core/settings/features'
import { T } from '../core/trade/doctypes'
import { inTurnover } from '../core/trade/documents'
import { baseTotalOf } from '../core/trade/figures'
import type { Salesperson } from '../core/trade/salespersons'
import { gid, num } from '../core/values/values'

feature('sp', { group: 'Selling', label: 'Salespersons & commission' })

export const newSalesperson = (): Salesperson => ({ id: `sp${gid()}`, name: '', phone: '', email: '', commission: 2 })

/** What somebody sold: credit notes take away from it. */
export interface Sold {
  docs: number
  /** In the company's currency. */
  sales: number
}

const sold = derived((company: Company): ReadonlyMap<string, Sold> => {
  const found = new Map<string, Sold>()
  for (const doc of company.docs) {
    // The sign makes a document add to the sales or take away from them. Types without one are
    // skipped.
    const sign = T[doc.type]?.sale
    if (!doc.spId || !sign || !inTurnover(doc)) continue
    const { docs, sales } = found.get(doc.spId) ?? { docs: 0, sales: 0 }
    // A credit note still counts as one more document: a sale of 500 and a credit of 100 give 2
    // documents and 400.
    found.set(doc.spId, { docs: docs + 1, sales: sales + sign * baseTotalOf(company, doc) })
  }
  return found
})

export const soldBy = (company: Company, id: string): Sold => sold(company).get(id) ?? { docs: 0, sales: 0 }

/**
 * The rate is a percentage: sales of 5,000 at 2 give 100. Where credits outweigh sales, the
 * commission is negative too.
 */
export const commissionOf = (company: Company, { id, commission }: Salesperson) =>
  (soldBy(company, id).sales * num(commission)) / 100
