import { moneyRound } from '../core/money/money'
import { unitsOf, uomF } from '../core/stock/items'
import { goodsOf } from '../core/stock/orders'
import type { Doc, DocLine } from '../core/trade/documents'

/** Goods that came for an order, or were billed, in whatever unit. */
export interface Arrived extends Pick<DocLine, 'itemId' | 'desc' | 'uf' | 'qty'> {
  /** What all of them cost, in the company's currency. */
  value?: number
  /** The place of the line for which they came, where somebody chose it. */
  line?: number
}

/** What came of one line of an order, in the unit of that line. */
export interface OnLine {
  qty: number
  value: number
}

export const NOTHING: OnLine = { qty: 0, value: 0 }

/** Quantities that are compared: cartons and pieces leave thirds behind. */
export const toQty = (qty: number) => moneyRound(qty, 4)

/** A part of what came, and the place of the line on which it counts. */
export interface Part {
  at: number
  units: number
}

/**
 * Where each of the goods counts that came for an order: on the line for which they came, while it holds the same goods.
 * Else the first lines with such goods are filled first, and what is too much counts on the last.
 */
export function partsOf({ lines }: Doc, arrived: readonly Arrived[]): Part[][] {
  const open = lines.map(unitsOf)
  return arrived.map(came => {
    const places = lines.flatMap((line, at) => (goodsOf(line) === goodsOf(came) ? at : []))
    const chosen = places.filter(at => at === came.line)
    const fitting = chosen.length ? chosen : places
    let left = Math.max(unitsOf(came), 0)
    return fitting.flatMap(at => {
      const units = at === fitting.at(-1) ? left : Math.min(left, Math.max(open[at] ?? 0, 0))
      open[at] = (open[at] ?? 0) - units
      left -= units
      return units ? { at, units } : []
    })
  })
}

/** What came of each line of an order, at the price at which it came. */
export function onLines(order: Doc, arrived: readonly Arrived[]): OnLine[] {
  const found = order.lines.map(() => ({ units: 0, value: 0 }))
  for (const [number, parts] of partsOf(order, arrived).entries()) {
    const came = arrived[number] as Arrived
    for (const { at, units } of parts) {
      const sums = found[at] as { units: number; value: number }
      sums.units += units
      sums.value += ((came.value ?? 0) * units) / unitsOf(came)
    }
  }
  return found.map(({ units, value }, at) => ({ qty: toQty(units / uomF(order.lines[at] ?? {})), value }))
}
