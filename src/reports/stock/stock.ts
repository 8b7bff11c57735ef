/*
 * Offers three reports on stock: quantities and value by item, every move of one item, and what to
 * order. The summary and the list of orders go through many items and leave the figures to the
 * stock and costing modules, while the ledger keeps a running balance of its own. Rows lead on:
 * the summary to an item's ledger, the ledger to the document or adjustment behind a move, and the
 * list of orders to the item.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { avgCost, isLow, orderQty, stockSummary, stockWorth } from '../../core/stock/costing'
import { stockFlow, stockMoves, TINY } from '../../core/stock/stock'
import { num } from '../../core/values/values'
import { ITEM, type ReportFilter } from '../filter'
import {
  codes,
  costs,
  dates,
  hint,
  numbers,
  type Report,
  type ReportRow,
  states,
  texts,
  totals,
  words,
} from '../report'
import { report } from '../reports'

/** What came and went of each item, and what is left. */
function summary(company: Company, filter: ReportFilter): Report {
  const rows = company.items
    .filter(({ track }) => track)
    .map((item): ReportRow => {
      const { id, code, name, category, unit } = item
      const { opening, came, went, closing } = stockFlow(company, id, filter)
      const worth = stockWorth(company, id, filter.to)
      // A worth of 48 for 8 pieces gives 6. With a closing stock of about zero the quotient would
      // be meaningless, so the item's average cost stands in. The check ignores the sign, so
      // negative stock is divided too.
      const cost = Math.abs(closing) > TINY ? worth / closing : avgCost(company, id)
      const status = isLow(item, closing) ? 'LOW' : 'OK'
      return {
        cells: [code, name, category, unit, opening, came, went, closing, cost, worth, status],
        link: { rep: 'ledger', item: id },
      }
    })
  // Only the value, at position 9, is summed: quantities are in different units.
  return {
    title: 'Stock Summary & Valuation',
    cols: [
      ...codes('Code'),
      ...texts('Item', 'Category', 'Unit'),
      ...numbers('Opening', 'In', 'Out', 'Closing'),
      ...costs('Avg cost', 'Value'),
      ...states('Status'),
    ],
    rows,
    foot: totals(rows, [9]),
  }
}

/** Every move of one item. */
function itemBook(company: Company, { item: id, from, to }: ReportFilter): Report {
  const item = byId(company.items, id)
  if (!item) return { title: 'Stock Ledger', ...hint('No stock items yet') }
  const moves = stockMoves(company, item.id)
  // Everything before the period goes into the opening balance: a move of +10 before it, then +5
  // and −3 within it, give balances of 10, 15 and 12.
  let balance = moves.reduce((sum, { date, qty }) => (date < from ? sum + qty : sum), 0)
  // In and Out stay empty here, so that the foot sums just the moves of the period.
  const rows: ReportRow[] = [{ cells: [from, '', 'Opening balance', '', undefined, undefined, balance] }]
  for (const { date, ref, type, party, qty, docId, adjId } of moves) {
    // Earlier moves are already in the balance, and later ones must not reach it, or the closing
    // figure would be wrong for `to`.
    if (date < from || date > to) continue
    balance += qty
    // Exactly two cells either way, so that the balance keeps its position; what went out is shown
    // without its minus.
    const sides = qty > 0 ? [qty, undefined] : [undefined, -qty]
    rows.push({
      cells: [date, ref, type, party, ...sides, balance],
      link: docId ? { of: 'docs', id: docId } : adjId ? { of: 'stockAdj', id: adjId } : undefined,
    })
  }
  // The last cell of the foot is the balance after the last row shown, not a sum of the column.
  return {
    title: `Stock Ledger – ${item.name} (${item.unit || 'pcs'})`,
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...words('Movement'),
      ...texts('Party'),
      ...numbers('In', 'Out', 'Balance'),
    ],
    rows,
    foot: [...totals(rows, [4, 5], 3), balance],
  }
}

/** What has to be ordered now. */
function toOrder(company: Company): Report {
  // Whatever is at zero or below is listed even where it is not marked as low.
  const rows = stockSummary(company)
    .filter(({ low, qty }) => low || qty <= 0)
    .map(({ it, qty, cost }): ReportRow => {
      const { id, code, name, unit, reorder, supplierId } = it
      const supplier = byId(company.suppliers, supplierId)?.name
      return {
        cells: [code, name, unit, qty, num(reorder), orderQty(it, qty), supplier, cost],
        link: { of: 'items', id },
      }
    })
  return {
    title: 'Low Stock / Reorder List',
    cols: [
      ...codes('Code'),
      ...texts('Item', 'Unit'),
      ...numbers('In stock', 'Reorder level', 'Suggested order'),
      ...texts('Usual supplier'),
      ...costs('Avg cost'),
    ],
    rows,
  }
}

export function install() {
  report({
    key: 'stock',
    group: 'Stock',
    title: 'Stock summary & value',
    description: 'What came, went and is left of each item',
    build: summary,
  })
  // Other stock reports link their rows here by this key and pass the item's id as `item`, so both
  // names must stay in step with those links.
  report({
    key: 'ledger',
    group: 'Stock',
    title: 'Stock ledger (item)',
    description: 'Every move of one item',
    picks: [ITEM],
    build: itemBook,
  })
  report({
    key: 'low',
    group: 'Stock',
    title: 'Low stock / reorder',
    description: 'What to order now, and from whom',
    now: true,
    build: toOrder,
  })
}
