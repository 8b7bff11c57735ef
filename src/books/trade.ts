import type { Company } from '../core/company'
import { moneyRound } from '../core/money/money'
import { byId } from '../core/records'
import { bookedStock } from '../core/stock/costing'
import { derivedFrom } from '../core/store'
import { T, typeName } from '../core/trade/doctypes'
import { type Doc, docTotals, live, rate } from '../core/trade/documents'
import { num } from '../core/values'
import { credit, debit, type JournalEntry, type JournalSource } from './entries'

/** The ledger of a document's party. */
export function partyLedger({ customers }: Company, { type, partyId }: Doc): string {
  if (T[type]?.party === 's') return partyId ? `S:${partyId}` : 'SUSP'
  return byId(customers, partyId) ? `C:${partyId}` : 'CASH_CUST'
}

/** Sales, purchases and returns, and what the goods cost that left with them. */
export const documents: JournalSource = (company, post) => {
  for (const { id } of company.docs) docEntries(company, id).forEach(post)
}

/** What a document's entries follow from. */
const entrySources = (company: Company, id: string) => {
  const doc = byId(company.docs, id)
  return [doc, byId(company.customers, doc?.partyId) !== undefined, bookedStock(company).get(id)]
}

const docEntries = derivedFrom(entrySources, (company, id): JournalEntry[] => {
  const doc = byId(company.docs, id) as Doc
  const type = T[doc.type]
  if (!type || !live(doc)) return []
  const src = { k: 'doc', id }
  const entry = (kind: string, lines: JournalEntry['lines']): JournalEntry => ({
    date: doc.date,
    ref: doc.number,
    type: kind,
    narr: doc.partyName ?? '',
    lines,
    src,
    cc: doc.cc,
  })
  const entries: JournalEntry[] = []
  const name = typeName(company, doc.type)
  if (type.sale) entries.push(entry(name, saleLines(company, doc, type.sale)))
  if (type.buy) entries.push(entry(name, purchaseLines(company, doc, type.buy)))
  const stock = bookedStock(company).get(id) ?? 0
  if (type.party === 'c') entries.push(entry('Cost of sales', [credit('COGS', stock), debit('STOCK', stock)]))
  return entries
})

/** The amounts of a document in the company's currency; below zero when it takes something back. */
function amounts(company: Company, doc: Doc, sign: number) {
  const totals = docTotals(company, doc)
  const factor = sign * rate(company, doc)
  const other = totals.extra.reduce((sum, { amount }) => sum + amount, 0)
  const shipping = num(doc.shipping)
  // Totals with extra taxes are rounded once more.
  const rounding = moneyRound(totals.total - totals.net - totals.tax - shipping, 6)
  return {
    total: totals.total * factor,
    net: totals.net * factor,
    shipping: shipping * factor,
    tax: (totals.tax - other) * factor,
    other: other * factor,
    reverse: totals.rc * factor,
    rounding: rounding * factor,
  }
}

function saleLines(company: Company, doc: Doc, sign: number): JournalEntry['lines'] {
  const { total, net, shipping, tax, other, rounding } = amounts(company, doc, sign)
  return [
    debit(partyLedger(company, doc), total),
    credit('SALES', net),
    credit('SHIP_INC', shipping),
    credit('VAT_OUT', tax),
    credit('TAX_OTH', other),
    credit('ROUND', rounding),
  ]
}

/** The part that isn't kept in stock, and what goods returned for another price than their cost, is a purchase. */
function purchaseLines(company: Company, doc: Doc, sign: number): JournalEntry['lines'] {
  const { total, net, shipping, tax, other, reverse, rounding } = amounts(company, doc, sign)
  const stock = bookedStock(company).get(doc.id) ?? 0
  return [
    debit('STOCK', stock),
    debit('PURCH', net + shipping - stock),
    debit('VAT_IN', tax + reverse),
    debit('TAX_OTH', other),
    credit('VAT_OUT', reverse),
    debit('ROUND', rounding),
    credit(partyLedger(company, doc), total),
  ]
}
