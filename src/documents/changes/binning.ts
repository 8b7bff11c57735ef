import { Refusal } from '../../core/access/access'
import { demandOpen, despiteLocks } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { allBy, byId, put, remove, whole } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { orderOf } from '../../core/stock/orders'
import { fitCredits } from '../../core/trade/crediting'
import { typeName } from '../../core/trade/doctypes'
import type { BinEntry, Doc } from '../../core/trade/documents'
import { backOnAccount, wasOnAccount } from '../../core/trade/onaccount'
import { type Payment, payChecks } from '../../core/trade/payments'
import { addDays, today } from '../../core/values/dates'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Days after which deleted documents leave the recycle bin; 0 is never. */
    binDays: number
  }
}
firstSettings({ binDays: 0 })

/**
 * The payments that leave with a document. A credit note taken off an invoice is one on each of them: both go together.
 * Money that was on account goes back there.
 */
const paymentsWith = ({ payments }: Company, { id }: Doc): Payment[] => [
  ...allBy(payments, 'docId', id).filter(payment => !wasOnAccount(payment)),
  ...allBy(payments, 'cnApp', id),
]

/** Refuses to delete a document of a locked day, before the user is asked whether he is sure; else answers it. */
export function demandDeletable(company: Company, doc: Doc): Doc {
  demandOpen(company, doc.date, ...paymentsWith(company, doc).map(({ date }) => date))
  return doc
}

/** Takes a document out of the books, together with its payments. */
export function binDocument(company: Company, id: string) {
  const doc = byId(company.docs, id)
  if (!doc) return
  const payments = paymentsWith(company, doc)
  whole(company, () => {
    backOnAccount(company, ...allBy(company.payments, 'docId', id).filter(wasOnAccount))
    put(company, 'bin', { ...doc, deletedAt: today(), _payments: payments })
    remove(company, 'docs', id)
    remove(
      company,
      'payments',
      payments.map(payment => payment.id),
    )
    audit(company, `Deleted ${typeName(company, doc.type)}`, doc.number)
  })
}

/** Puts a deleted document back. Where its number was taken meanwhile, it gets another. Answers it. */
export function restoreDocument(company: Company, id: string): Doc | undefined {
  const entry = byId(company.bin, id)
  if (!entry) return
  const { _payments, deletedAt, ...doc } = entry
  const payments = (_payments ?? []) as Payment[]
  const other = byId(company.docs, id)
  if (other) throw new Refusal(`${doc.number} is there already`)
  const isTaken = (number: string) => allBy(company.docs, 'number', number).some(({ type }) => type === doc.type)
  let { number } = doc
  while (isTaken(number)) number += '-R'
  return whole(company, () => {
    const restored = { ...doc, number }
    put(company, 'docs', restored)
    put(company, 'payments', payments)
    for (const payment of payments) for (const check of payChecks) check(company, payment)
    fitCredits(company, restored)
    remove(company, 'bin', id)
    audit(company, `Restored ${typeName(company, doc.type)}`, number)
    return restored
  })
}

/**
 * Removes deleted documents for good. What was made from them now follows from what they were made from: an order whose
 * goods left with an invoice stays delivered.
 */
export function purgeDocuments(company: Company, ...ids: string[]) {
  whole(company, () => {
    for (const id of ids) {
      const gone = byId(company.bin, id)
      // An order that was filled from another one has deliveries of its own.
      if (!gone?.from || orderOf(company, gone, gone.type)) continue
      for (const list of ['docs', 'bin'] as const) {
        const next = allBy<Doc>(company[list], 'from', id).map(doc => ({ ...doc, from: gone.from }))
        despiteLocks(() => put(company, list, next as BinEntry[]))
      }
    }
    remove(company, 'bin', ids)
  })
}

/** Removes for good what was deleted too long ago, as the company wishes. */
export function cleanBin(company: Company) {
  const { binDays } = company.settings
  if (!binDays) return
  const limit = addDays(today(), -binDays)
  const old = company.bin.filter(({ deletedAt }) => deletedAt && deletedAt < limit)
  if (!old.length) return
  whole(company, () => {
    purgeDocuments(company, ...old.map(({ id }) => id))
    audit(company, 'bin', `Recycle bin auto-clean: ${old.length} document(s) older than ${binDays} days removed`)
  })
}
