import type { Company } from '../core/company'
import { isOwed, plain } from '../core/money/money'
import { isSale, typeName } from '../core/trade/doctypes'
import { type Doc, heldAs } from '../core/trade/documents'
import { freeOnAccount } from '../core/trade/onaccount'
import { oversold } from './storing'

interface News {
  text: string
  /** Whether it is good to hear or a warning. */
  kind: 'ok' | 'bad'
}

/** What the user is told once he has saved a document, in this order. `before` is the company as it was until then. */
export const docNews: ((company: Company, doc: Doc, before: Company) => News | undefined)[] = [
  (company, { type, number }) => ({ text: `${typeName(company, type)} ${number} saved`, kind: 'ok' }),
  tellOversold,
  tellAdvance,
]

function tellOversold(company: Company, doc: Doc): News | undefined {
  const sold = oversold(company, doc)
  if (sold.length) return { text: `Heads up: ${sold.join(', ')} now below zero in stock`, kind: 'bad' }
}

/** Money that its document needs no more: nothing of it may seem to be lost. */
function tellAdvance(company: Company, doc: Doc, before: Company): News | undefined {
  const free = (company: Company) => freeOnAccount(company, isSale(doc) ? 'c' : 's', doc.partyId ?? '')
  const more = free(company) - free(before)
  if (!isOwed(company, more)) return
  const what = heldAs(doc) === 'cancelled' ? 'cancelled' : 'changed'
  const text = `${doc.number} ${what} – ${plain(company, more)} paid on it is now ${doc.partyName}'s advance`
  return { text, kind: 'ok' }
}
