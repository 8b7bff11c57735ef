import { despiteLocks } from '../../core/access/lock'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { typeName } from '../../core/trade/doctypes'
import { type Doc, type DocLine, rate } from '../../core/trade/documents'
import { type Payment, payCash } from '../../core/trade/payments'
import { makeDocument } from '../../documents/making'
import { storeMade } from '../../documents/storing'

/** Makes a Receipt over payments of documents, as it is given to a customer. Without any, there is nothing to confirm. */
export function makeReceipt(company: Company, payments: readonly Payment[]): Doc | undefined {
  const paid = payments.flatMap(payment => {
    const doc = byId(company.docs, payment.docId)
    return doc ? [{ payment, doc }] : []
  })
  const [first] = paid
  if (!first) return
  const { partyId, partyName, partyAddr, partyEmail, partyPhone, partyTax, spId } = first.doc
  const own = company.settings.currency
  const currencies = new Set(paid.map(({ doc }) => doc.cur || own))
  // Amounts in several currencies have no sum.
  const cur = currencies.size > 1 ? own : (first.doc.cur ?? own)
  const amountOf = (payment: Payment) =>
    currencies.size > 1 ? inCoins(company, payCash(company, payment)) : payment.amount
  const line = ({ payment, doc }: { payment: Payment; doc: Doc }): DocLine => ({
    desc: `Payment received for ${typeName(company, doc.type)} ${doc.number}`,
    spec: [payment.method, payment.note].filter(Boolean).join(' · '),
    mode: 'qty',
    qty: 1,
    price: amountOf(payment),
    disc: 0,
    tax: 0,
  })
  const receipt = makeDocument(company, 'RC', {
    partyId,
    partyName,
    partyAddr,
    partyEmail,
    partyPhone,
    partyTax,
    spId,
    date: first.payment.date,
    due: '',
    ref: paid.map(({ doc }) => doc.number).join(', '),
    cur,
    rate: currencies.size > 1 ? 1 : rate(company, first.doc),
    lines: paid.map(line),
    notes: 'Thank you for your payment.',
    terms: '',
    stamp: 'RECEIVED',
    showSign: true,
    showQR: false,
    taxInc: false,
    round: false,
  })
  // It is no new money: a locked day may have it, too.
  return despiteLocks(() => storeMade(company, receipt))
}
