import type { Company } from '../../core/company'
import { derivedFor } from '../../core/records/derived'
import { adjustmentMove, movesBy, openingMoves, type StockMove, stockMoves } from '../../core/stock/stock'
import { datedIn } from '../../core/trade/turnover'
import { inOrder } from '../../core/values/values'

export interface RegisterMove extends StockMove {
  id: string
  itemId: string
}

const isMeant = (from: string, to: string) => (move: StockMove) =>
  from <= move.date && move.date <= to && move.qty !== 0

/** What moved in a period of one item or of all that are kept in stock, by date. */
export const invMoves = derivedFor(
  (company: Company, from: string, to: string, itemId: string): readonly RegisterMove[] => {
    const moves = itemId ? stockMoves(company, itemId).map(move => ({ ...move, itemId })) : allMoves(company, from, to)
    return moves
      .filter(isMeant(from, to))
      .sort((a, b) => inOrder(a.date, b.date))
      .map((move, at) => ({ ...move, id: String(at) }))
  },
)

/** Those of the period alone: nobody goes through the documents of ten years for them. */
function allMoves(company: Company, from: string, to: string) {
  const kept = company.items.filter(({ track }) => track)
  const isKept = new Set(kept.map(({ id }) => id))
  return [
    ...kept.flatMap(item => openingMoves(item).map(move => ({ ...move, itemId: item.id }))),
    ...datedIn(company.docs, from, to).flatMap(doc => movesBy(company, doc)),
    ...datedIn(company.stockAdj, from, to).flatMap(entry =>
      isKept.has(entry.itemId) ? { ...adjustmentMove(entry), itemId: entry.itemId } : [],
    ),
  ]
}
