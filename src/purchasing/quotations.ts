import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { inCoins, moneyRound } from '../core/money/money'
import { byId, put, whole } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { addDays, fdate, today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'
import { opsDoc } from '../documents/once'
import { BUYING, cleanLines, pNo, toOrder, type WantedLine } from './buying'
import { demandApproved, markOrdered } from './requisitions'

/** A list of goods for which several suppliers tell their prices. */
export interface QuoteRequest {
  id: string
  number: string
  date: string
  title: string
  status: 'open' | 'awarded'
  lines: Omit<WantedLine, 'price'>[]
  /** One for each supplier. */
  quotes: SupplierQuote[]
  /** The requisition that it was made from. */
  reqId?: string
  /** The supplier who got the order. */
  awarded?: string
  /** Why he did, where he wasn't the lowest. */
  why?: string
  poId?: string
}

export interface SupplierQuote {
  supplierId: string
  date: string
  validTill: string
  /** Days until delivery. */
  leadDays: number
  /** Of one unit of each line; 0 where he told none. */
  prices: number[]
  note: string
}

declare module '../core/company' {
  interface Collections {
    rfqs: QuoteRequest
  }
}
declare module '../core/trade/documents' {
  interface Doc {
    /** The request for quotation that led to it. */
    rfqId?: string
  }
}

collection('rfqs', {
  one: 'Supplier quotation',
  many: 'Supplier quotations',
  modules: 'purch',
  unbooked: true,
  apart: true,
  binds: true,
  dates: [],
  lacking: { lines: [], quotes: [] },
})

function openRfq(company: Company, id: string): QuoteRequest {
  const rfq = stored(company, 'rfqs', id)
  if (rfq.status !== 'open') throw new Refusal(`This request is already ${rfq.status}`)
  return rfq
}

export interface RfqEntry extends Pick<QuoteRequest, 'title' | 'reqId'> {
  /** The request that is corrected. */
  id?: string
  lines: readonly WantedLine[]
}

/** Begins to ask for prices, or corrects what is asked for as long as nobody has answered. */
export function rfqSave(company: Company, { id, title, reqId, ...given }: RfqEntry, about = ''): QuoteRequest {
  demand(BUYING)
  const known = id ? openRfq(company, id) : undefined
  if (known?.quotes.length) throw new Refusal('A supplier has already quoted for this request')
  const lines = cleanLines(company, given.lines).map(({ price, ...line }) => line)
  const [first] = lines
  if (!first) throw new Refusal('Add at least one line with a quantity', { field: 'desc' })
  return whole(company, () => {
    const begun = () => ({ id: `rf${gid()}`, number: pNo(company, 'RFQ'), date: today(), quotes: [], reqId })
    const rfq = { ...(known ?? begun()), title: title.trim() || first.desc, status: 'open' as const, lines }
    put(company, 'rfqs', rfq)
    audit(company, 'Request for quotation', rfq.number + about)
    return rfq
  })
}

/** Asks for prices of what a requisition names. It stays approved until one of them is ordered. */
export function rfqFromReq(company: Company, id: string): QuoteRequest {
  const req = stored(company, 'purchReqs', id)
  demandApproved(req)
  return rfqSave(company, { title: `For ${req.number}`, reqId: id, lines: req.lines }, ` ← ${req.number}`)
}

export interface QuoteEntry extends Pick<SupplierQuote, 'supplierId' | 'validTill' | 'note'> {
  leadDays: Figure
  /** One for each line of the request. */
  prices: readonly Figure[]
}

/** Notes the prices of a supplier, in place of those that he told before. */
export function rfqQuote(company: Company, id: string, entry: QuoteEntry): SupplierQuote {
  demand(BUYING)
  const rfq = openRfq(company, id)
  const { supplierId, validTill, leadDays, note } = entry
  const supplier = byId(company.suppliers, supplierId)
  if (!supplier) throw new Refusal('Choose a supplier', { field: 'supplierId' })
  const prices = rfq.lines.map((_, at) => Math.max(moneyRound(num(entry.prices[at]), 4), 0))
  if (!prices.some(Boolean)) throw new Refusal('Enter at least one price', { field: 'price' })
  const quote = { supplierId, date: today(), validTill, leadDays: num(leadDays), prices, note: note.trim() }
  const isKnown = rfq.quotes.some(other => other.supplierId === supplierId)
  const quotes = rfq.quotes.map(other => (other.supplierId === supplierId ? quote : other))
  whole(company, () => {
    put(company, 'rfqs', { ...rfq, quotes: isKnown ? quotes : [...quotes, quote] })
    audit(company, 'Supplier quote entered', `${rfq.number} · ${supplier.name}`)
  })
  return quote
}

/** What a quote comes to, and how many lines it leaves out. */
export function rfqTotal(company: Company, { lines }: QuoteRequest, { prices }: SupplierQuote) {
  const total = lines.reduce((sum, { qty }, at) => sum + num(qty) * (prices[at] ?? 0), 0)
  return { total: inCoins(company, total), missing: lines.filter((_, at) => !prices[at]).length }
}

/** The supplier with the lowest quote that leaves nothing out; of several, the first one. */
export function rfqBest(company: Company, rfq: QuoteRequest): string | undefined {
  const complete = rfq.quotes.flatMap(quote => {
    const { total, missing } = rfqTotal(company, rfq, quote)
    return missing ? [] : { supplierId: quote.supplierId, total }
  })
  return complete.sort((a, b) => a.total - b.total)[0]?.supplierId
}

/** Orders what a supplier quoted. */
export function rfqAward(company: Company, id: string, supplierId: string, reason = '', date = today()): Doc {
  demand(BUYING)
  const rfq = openRfq(company, id)
  const { number, lines, quotes, reqId } = rfq
  const quote = quotes.find(quote => quote.supplierId === supplierId)
  if (!quote) throw new Refusal('This supplier has not quoted')
  const { validTill, leadDays, prices } = quote
  if (validTill && validTill < date) throw new Refusal(`This quotation expired on ${fdate(company, validTill)}`)
  const why = reason.trim()
  if (!why && (rfqBest(company, rfq) ?? supplierId) !== supplierId)
    throw new Refusal('This is not the lowest complete quote – write why it is chosen', { field: 'why' })

  const quoted = lines.flatMap((line, at) => (prices[at] ? { ...line, price: prices[at] } : []))
  return whole(company, () => {
    const order = opsDoc(company, 'PO', `rf${id}`, {
      partyId: supplierId,
      date,
      rfqId: id,
      lines: toOrder(company, quoted, date),
      notes: `From supplier quotation request ${number}`,
      ...(leadDays > 0 && { due: addDays(date, leadDays) }),
    })
    if (!order) throw new Refusal('A purchase order was already made')
    put(company, 'rfqs', { ...rfq, status: 'awarded', awarded: supplierId, why, poId: order.id })
    const req = byId(company.purchReqs, reqId)
    if (req?.status === 'approved') markOrdered(company, req, order)
    const about = `${number} → ${order.partyName} · ${order.number}`
    audit(company, 'Quotation awarded', [about, why].filter(Boolean).join(' · '))
    return order
  })
}
