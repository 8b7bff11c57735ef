/*
 * Takes a company through buying, so that records of several stages exist at once. Requisitions
 * lead to quotations, one quotation to an order, and that order to a part delivery, a bill and its
 * landed cost. These steps hand on the ids of what they made, so their sequence matters.
 */
import type { Company } from '../core/company'
import { byId, put } from '../core/records/records'
import { today } from '../core/values/dates'
import { convert } from '../documents/changes/copying'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { storeMade } from '../documents/storing'
import { landSave } from './landing'
import { rfqAward, rfqFromReq, rfqQuote } from './quotations'
import { grnSave } from './receipts'
import { newReq, reqDecide, reqSave } from './requisitions'

export default function addPurchases(company: Company) {
  const [item] = company.items.filter(({ track }) => track)
  const [one, other] = company.suppliers
  if (!item || !one || !other) return
  const ask = () => {
    const lines = [{ itemId: item.id, desc: item.name, qty: 10, price: 5 }]
    const req = reqSave(company, { ...newReq(), lines })
    return req.id
  }
  ask()
  // The first requisition stays undecided. Of these two, one ends with a request that nobody has
  // answered and the other goes on to an order.
  const [approved, ordered] = [ask(), ask()]
  for (const id of [approved, ordered]) reqDecide(company, id, true)
  const rfq = rfqFromReq(company, ordered)
  // The first supplier asks 5 and the second 6, so for 10 units 50 stands against 60 and the award
  // needs no reason.
  for (const [at, { id: supplierId }] of [one, other].entries())
    rfqQuote(company, rfq.id, { supplierId, prices: [5 + at], leadDays: 3, validTill: '', note: '' })
  rfqFromReq(company, approved)
  const order = rfqAward(company, rfq.id, one.id)
  // 4 of 10 arrive, so 6 stay on order and the order still waits for goods.
  grnSave(company, { poId: order.id, date: today(), dn: 'DN-1', more: false, lines: [{ line: 0, qty: 4 }] })
  const bill = storeMade(company, convert(company, byId(company.docs, order.id) ?? order, 'PB'))
  landSave(company, { billId: bill.id, amount: 20, basis: 'value', ledger: 'PURCH', note: '' })
  const lines = [{ itemId: item.id, desc: item.name, qty: 100, price: 5 }]
  const blanket = makeDocument(company, 'PO', { ...partySnap(today(), one), lines })
  put(company, 'docs', { ...blanket, blanket: true, status: 'sent' })
}
