import { despiteLocks } from '../../core/access/lock'
import type { Company } from '../../core/company'
import type { NewRecords } from '../../core/kinds/newrecords'
import { inCoins, isForeign } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { typeName } from '../../core/trade/doctypes'
import { type Doc, type DocLine, rate } from '../../core/trade/documents'
import { type Payment, payCash } from '../../core/trade/payments'
import { type Figure, num } from '../../core/values/values'
import { makeDocument } from '../../documents/making'
import { storeMade } from '../../documents/storing'

/**
 * What a Receipt says over payments of documents, as it is given to a customer, and what of the same money stays on
 * account. Without a document, there is nothing to confirm.
 */
export function receiptOver(company: Company, payments: readonly Payment[]): Partial<Doc> | undefined {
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
  const line = (desc: string, spec: string, price: Figure): DocLine => ({
    desc,
    spec,
    mode: 'qty',
    qty: 1,
    price,
    disc: 0,
    tax: 0,
  })
  // Money on account is in the company's currency, whatever it came in.
  const worth = isForeign(company, cur) ? num(first.payment.rate) || rate(company, first.doc) : 1
  const kept = payments.filter(({ docId, expId }) => !docId && !expId)
  return {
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
    lines: [
      ...paid.map(({ payment, doc }) =>
        line(
          `Payment received for ${typeName(company, doc.type)} ${doc.number}`,
          [payment.method, payment.note].filter(Boolean).join(' · '),
          amountOf(payment),
        ),
      ),
      ...kept.map(({ method = '', amount }) =>
        line('Kept on account', method, inCoins(company, num(amount) / worth, cur)),
      ),
    ],
    notes: 'Thank you for your payment.',
    terms: '',
    stamp: 'RECEIVED',
    showSign: true,
    showQR: false,
    taxInc: false,
    round: false,
  }
}

export function makeReceipt(company: Company, payments: readonly Payment[]): Doc | undefined {
  const content = receiptOver(company, payments)
  // It is no new money: a locked day may have it, too.
  return content && despiteLocks(() => storeMade(company, makeDocument(company, 'RC', content)))
}

/** The receipt of payments that are corrected while they wait together says what they say now. */
export const withReceipt = (company: Company, saved: NewRecords): NewRecords => ({
  ...saved,
  ...(saved.docs && { docs: saved.docs.map(doc => ({ ...doc, ...receiptOver(company, saved.payments ?? []) })) }),
})
