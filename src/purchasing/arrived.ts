import { moneyRound } from '../core/money/money'
import { unitsOf, uomF } from '../core/stock/items'
import { goodsOf } from '../core/stock/orders'
import type { Doc, DocLine } from '../core/trade/documents'

/** Goods that came for an order, or were billed, in whatever unit. */
export interface Arrived extends Pick<DocLine, 'itemId' | 'desc' | 'uf' | 'qty'> {
  /** What all of them cost, in the company's currency. */
  value?: number
}

/** What came of one line of an order, in the unit of that line. */
export interface OnLine {
  qty: number
  value: number
}

export const NOTHING: OnLine = { qty: 0, value: 0 }

/** Quantities that are compared: cartons and pieces leave thirds behind. */
export const toQty = (qty: number) => moneyRound(qty, 4)

/**
 * What came of each line of an order. Of several lines with the same goods the first are filled first, each at the price
 * at which it came; what is too much counts on the last.
 */
export function onLines(order: Doc, arrived: readonly Arrived[]): OnLine[] {
  const found = order.lines.map(() => ({ units: 0, value: 0 }))
  for (const came of arrived) {
    const all = unitsOf(came)
    const fitting = order.lines.flatMap((line, at) => (goodsOf(line) === goodsOf(came) ? at : []))
    let left = all
    for (const at of all > 0 ? fitting : []) {
      const [line, sums] = [order.lines[at] as DocLine, found[at] as { units: number; value: number }]
      const part = at === fitting.at(-1) ? left : Math.min(left, Math.max(unitsOf(line) - sums.units, 0))
      sums.units += part
      sums.value += ((came.value ?? 0) * part) / all
      left -= part
    }
  }
  return found.map(({ units, value }, at) => ({ qty: toQty(units / uomF(order.lines[at] ?? {})), value }))
}
