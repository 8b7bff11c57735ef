import type { Company } from '../core/company'
import { differences } from '../core/records/lists'
import { allBy, byId } from '../core/records/records'
import { revalued, stockValue } from '../core/stock/docvalue'
import { type DocType, T, typeName } from '../core/trade/doctypes'
import { type Doc, live, rate } from '../core/trade/documents'
import { totalsOf } from '../core/trade/figures'
import { num } from '../core/values/values'
import { credit, debit, type JournalLine, type RecordSource, withAmounts } from './entries'

/** The ledger of a document's party. */
export function partyLedger({ customers }: Company, { type, partyId }: Doc): string {
  if (T[type]?.party === 's') return partyId ? `S:${partyId}` : 'SUSP'
  return byId(customers, partyId) ? `C:${partyId}` : 'CASH_CUST'
}

/** Sales, purchases and returns, and what the goods cost that left with them. */
export const documents: RecordSource<'docs'> = {
  of: 'docs',
  day: ({ date }) => date,
  *touched(company, before) {
    for (const id of revalued(company, before)) yield byId(company.docs, id)
    for (const side of ['customers', 'suppliers'] as const)
      for (const { id } of differences(before[side], company[side])) yield* allBy(company.docs, 'partyId', id)
  },
  post(company, doc, post) {
    const type = T[doc.type]
    if (!type || !live(doc)) return
    const { id, date, number: ref, partyName: narr = '', cc } = doc
    const src = { k: 'doc', id }
    const add = (type: string, lines: JournalLine[]) =>
      post({ date, ref, type, narr, lines: withAmounts(lines), src, cc })
    if (type.sale || type.buy) add(typeName(company, doc.type), amounts(company, doc, type))
    const stock = type.party === 'c' && stockValue(company, id)
    if (stock) add('Cost of sales', [credit('COGS', stock), debit('STOCK', stock)])
  },
}

/** In the company's currency. What takes something back stands on the other side. */
function amounts(company: Company, doc: Doc, { sale, buy }: DocType): JournalLine[] {
  const { net, tax, rc, total, other } = totalsOf(company, doc)
  const party = partyLedger(company, doc)
  const factor = (sale || buy) * rate(company, doc)
  // Sold or bought in the books of before: here it is only open.
  const owed = total * factor * (sale ? 1 : -1)
  if (doc.opening) return [debit(party, owed), credit('OPEN_EQ', owed)]
  const shipping = num(doc.shipping)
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
