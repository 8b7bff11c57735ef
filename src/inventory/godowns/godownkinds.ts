import type { Company } from '../../core/company'
import { byId, put } from '../../core/records/records'
import type { Warehouse, whKind } from '../../core/stock/warehouses'
import type { Doc } from '../../core/trade/documents'
import { today } from '../../core/values/dates'
import { addItems } from '../../documents/changes/adding'
import { defSale, makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'

/** Makes a godown one for sale, one on hold, or one at a customer's: the first customer where nobody is chosen. */
export function whKindSet(company: Company, id: string, kind: ReturnType<typeof whKind>, customerId = '') {
  const godown = byId(company.warehouses, id)
  if (!godown) return
  const { hold, consign, ...rest } = godown
  const customer = kind === 'consign' && (customerId || company.customers[0]?.id)
  const own: Warehouse = { ...rest, ...(kind === 'hold' && { hold: true }), ...(customer && { consign: customer }) }
  put(company, 'warehouses', own)
}

/** Sells what a customer has sold of the goods at his place. Where stock goes out with deliveries, that comes first. */
export function consInvoice(
  company: Company,
  { id, name, consign }: Warehouse,
  sold: ReadonlyMap<string, number>,
): Doc {
  const type = company.settings.stockOn === 'delivery' ? 'DN' : defSale(company)
  const customer = byId(company.customers, consign)
  const notes = `Consignment stock sold – ${name}`
  const doc = makeDocument(company, type, { ...(customer && partySnap(today(), customer)), wh: id, notes })
  addItems(company, doc, sold)
  return doc
}
