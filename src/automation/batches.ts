import type { Company } from '../core/company'
import { byId, whole } from '../core/records/records'
import type { Doc, DocContent } from '../core/trade/documents'
import { retax } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { storeMade } from '../documents/storing'

/** Makes the same document for many customers, each with its own number, address and terms. */
export function makeBatch(company: Company, content: DocContent, customers: readonly string[], date: string): Doc[] {
  const { due, payTerm, ...shared } = content
  return whole(company, () =>
    customers.flatMap(id => {
      const customer = byId(company.customers, id)
      if (!customer) return []
      const doc = makeDocument(company, content.type, { ...shared, ...partySnap(date, customer), date })
      // Customers abroad pay no tax, whoever the first one was.
      retax(company, doc, content)
      return storeMade(company, doc)
    }),
  )
}
