import type { Company } from '../core/company'
import { derivedById } from '../core/records/derived'
import { differences } from '../core/records/lists'
import { allBy, byId } from '../core/records/records'
import { revalued, stockValue } from '../core/stock/docvalue'
import { type DocType, T, typeName } from '../core/trade/doctypes'
import { type Doc, docTotals, live, rate } from '../core/trade/documents'
import { num } from '../core/values/values'
import { credit, debit, type JournalEntry, type JournalLine, type JournalSource, withAmounts } from './entries'

/** The ledger of a document's party. */
export function partyLedger({ customers }: Company, { type, partyId }: Doc): string {
  if (T[type]?.party === 's') return partyId ? `S:${partyId}` : 'SUSP'
  return byId(customers, partyId) ? `C:${partyId}` : 'CASH_CUST'
}

/** Sales, purchases and returns, and what the goods cost that left with them. */
export const documents: JournalSource = (company, post) => {
  for (const doc of company.docs) docEntries(company, doc).forEach(post)
}

/** The documents whose entries may say something else than before. */
function* touched(company: Company, before: Company) {
  yield* revalued(company, before)
  for (const { id } of differences(before.customers, company.customers))
    for (const doc of allBy(company.docs, 'partyId', id)) yield doc.id
}

const entriesOf = derivedById(touched, (company, id): readonly JournalEntry[] => {
  const doc = byId(company.docs, id)
  const type = doc && T[doc.type]
  if (!type || !live(doc)) return []
  const src = { k: 'doc', id: doc.id }
  const entries: JournalEntry[] = []
  const add = (type: string, lines: JournalLine[]) => {
    const { date, number: ref, partyName: narr = '', cc } = doc
    entries.push({ date, ref, type, narr, lines: withAmounts(lines), src, cc })
  }
  if (type.sale || type.buy) add(typeName(company, doc.type), amounts(company, doc, type))
  const stock = type.party === 'c' && stockValue(company, id)
  if (stock) add('Cost of sales', [credit('COGS', stock), debit('STOCK', stock)])
  return entries
})

export const docEntries = (company: Company, { id }: Doc) => entriesOf(company, id)

/** In the company's currency. What takes something back stands on the other side. */
function amounts(company: Company, doc: Doc, { sale, buy }: DocType): JournalLine[] {
  const { net, tax, rc, total, extra } = docTotals(company, doc)
  const party = partyLedger(company, doc)
  const factor = (sale || buy) * rate(company, doc)
  const shipping = num(doc.shipping)
  const other = extra.reduce((sum, { amount }) => sum + amount, 0)
  // Extra taxes round the total once more, so this is more than the rounding that a document shows.
  const rest = total - net - tax - shipping
  // Less is only what binary fractions leave.
  const rounding = Math.abs(rest) > 1e-6 ? rest : 0
  if (sale)
    return [
      debit(party, total * factor),
      credit('SALES', net * factor),
      credit('SHIP_INC', shipping * factor),
      credit('VAT_OUT', (tax - other) * factor),
      credit('TAX_OTH', other * factor),
      credit('ROUND', rounding * factor),
    ]
  // What isn't kept in stock is a purchase, and so is what returned goods cost more or less than their price.
  const stock = stockValue(company, doc.id)
  return [
    debit('STOCK', stock),
    debit('PURCH', (net + shipping) * factor - stock),
    debit('VAT_IN', (tax - other + rc) * factor),
    debit('TAX_OTH', other * factor),
    credit('VAT_OUT', rc * factor),
    debit('ROUND', rounding * factor),
    credit(party, total * factor),
  ]
}
