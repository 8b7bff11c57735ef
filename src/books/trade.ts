import type { Company } from '../core/company'
import { moneyRound } from '../core/money/money'
import { byId } from '../core/records'
import { billedStock, lineStockCost } from '../core/stock/costing'
import { stockSign } from '../core/stock/stock'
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
  for (const doc of company.docs) {
    const type = T[doc.type]
    if (!type || !live(doc)) continue
    const head = {
      date: doc.date,
      ref: doc.number,
      type: typeName(company, doc.type),
      narr: doc.partyName ?? '',
      src: { k: 'doc', id: doc.id },
      cc: doc.cc,
    }
    if (type.sale) post({ ...head, lines: saleLines(company, doc, type.sale) })
    if (type.buy) post({ ...head, lines: purchaseLines(company, doc, type.buy) })
    const moved = type.party === 'c' && stockSign(company, doc)
    if (!moved) continue
    const cost = moved * stockCost(company, doc)
    post({ ...head, type: 'Cost of sales', lines: [credit('COGS', cost), debit('STOCK', cost)] })
  }
}

const stockCost = (company: Company, doc: Doc) =>
  doc.lines.reduce((cost, line) => cost + lineStockCost(company, line, doc), 0)

/** The amounts of a document in the company's currency; below zero when it takes something back. */
function amounts(company: Company, doc: Doc, sign: number) {
  const totals = docTotals(company, doc)
  const factor = sign * rate(company, doc)
  const other = totals.extra.reduce((sum, { amount }) => sum + amount, 0)
  const shipping = num(doc.shipping)
  // Totals with extra taxes are rounded once more.
  const rounding = moneyRound(totals.total - totals.net - totals.tax - shipping, 6)
  return {
    totals,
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
  const { totals, total, net, shipping, tax, other, reverse, rounding } = amounts(company, doc, sign)
  const stock = sign > 0 ? billedStock(company, doc, totals) : stockSign(company, doc) * stockCost(company, doc)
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
