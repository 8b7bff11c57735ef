import type { Company } from '../core/company'
import { plain } from '../core/money/money'
import { byId } from '../core/records'
import { typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { advanceFrom } from './cancelling'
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

function tellAdvance(company: Company, doc: Doc, before: Company): News | undefined {
  const advance = advanceFrom(before, doc, byId(before.docs, doc.id))
  if (!advance) return
  const text = `${doc.number} cancelled – ${plain(company, advance)} paid on it is now ${doc.partyName}'s advance`
  return { text, kind: 'ok' }
}
