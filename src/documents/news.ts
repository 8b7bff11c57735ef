import type { Company } from '../core/company'
import { isOwed, plain } from '../core/money/money'
import { byId } from '../core/records/records'
import { docName, isSale } from '../core/trade/doctypes'
import { type Doc, heldAs } from '../core/trade/documents'
import { freeOnAccount } from '../core/trade/partymoves'
import { oversold } from './storing'

interface News {
  text: string
  /** Whether it is good to hear or a warning. */
  kind: 'ok' | 'bad'
}

/** What there was before a document was saved. Afterwards, nobody finds it as fast. */
interface Before {
  previous?: Doc
  /** What its party had on account. */
  free: number
}

const free = (company: Company, doc: Doc) => freeOnAccount(company, isSale(doc) ? 'c' : 's', doc.partyId ?? '')

export const beforeSaving = (company: Company, doc: Doc): Before => ({
  previous: byId(company.docs, doc.id),
  free: free(company, doc),
})

/** What the user is told once he has saved a document, in this order. */
export const docNews: ((company: Company, doc: Doc, before: Before) => News | undefined)[] = [
  (company, doc) => ({ text: `${docName(company, doc)} saved`, kind: 'ok' }),
  tellOversold,
  tellAdvance,
]

function tellOversold(company: Company, doc: Doc): News | undefined {
  const sold = oversold(company, doc)
  if (sold.length) return { text: `Heads up: ${sold.join(', ')} now below zero in stock`, kind: 'bad' }
}

/** Money that its document needs no more: nothing of it may seem to be lost. */
function tellAdvance(company: Company, doc: Doc, before: Before): News | undefined {
  const more = free(company, doc) - before.free
  if (!isOwed(company, more)) return
  const what = heldAs(doc) === 'cancelled' ? 'cancelled' : 'changed'
  const text = `${doc.number} ${what} – ${plain(company, more)} paid on it is now ${doc.partyName}'s advance`
  return { text, kind: 'ok' }
}
