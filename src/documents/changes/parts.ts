import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { itemUnits, uomF } from '../../core/stock/items'
import { isDelivery, madeFor, orderLines } from '../../core/stock/orders'
import { TINY } from '../../core/stock/stock'
import { isInvoice } from '../../core/trade/doctypes'
import { type Doc, type DocContent, type DocLine, live } from '../../core/trade/documents'
import { type Figure, num } from '../../core/values/values'
import { setUnit } from '../prices'
import { serialsIn } from '../serials'

/** What hands over a part of what was agreed, or bills it, by the type that is made next. */
const PARTS: Record<string, (doc: Doc) => boolean> = {
  DN: isDelivery,
  TI: isInvoice,
  INV: isInvoice,
  PB: ({ type }) => type === 'PB',
}

type Agreed = Pick<DocContent, 'lines' | 'discount' | 'shipping'>

/** What is left of an amount or a quantity, which may be below zero. */
const rest = (all: number, used: number) => ((all - used) * all > TINY ? all - used : 0)

/**
 * What is still to be delivered or billed of an order, for the document that is made from it next: quantities, and what
 * those before left of its discount and shipping. Where nothing is left, somebody wants all of it once more.
 */
export function leftFor(company: Company, source: Doc, next: Pick<Doc, 'id' | 'type'>): Agreed {
  const isPart = (doc: Doc) => doc.id !== next.id && live(doc) && PARTS[next.type]?.(doc) === true
  const parts = madeFor(company, source, isPart)
  const { lines, discount, shipping } = source
  if (!parts.length) return { lines, discount, shipping }
  const gone = new Set(parts.flatMap(part => part.lines.flatMap(({ serial }) => serialsIn(serial))))
  const open = orderLines(company, source, isPart).flatMap(({ line, ordered, done }) => {
    // What only stands between the others, such as a heading, is said each time.
    if (!ordered) return line
    const units = rest(ordered, done)
    if (!units) return []
    const left = inUnits(company, source, line, units)
    const serials = serialsIn(line.serial).filter(serial => !gone.has(serial))
    return line.serial ? { ...left, serial: serials.join(', ') } : left
  })
  if (!open.some(({ qty }) => num(qty))) return { lines, discount, shipping }
  const amount = (field: 'discount' | 'shipping'): Figure => {
    const used = parts.reduce((sum, part) => sum + num(part[field]), 0)
    return inCoins(company, rest(num(source[field]), used), source.cur)
  }
  return { lines: open, discount: amount('discount'), shipping: amount('shipping') }
}

/** A line with another quantity, in base units. Ten pieces are no part of a carton that anybody could count. */
export function inUnits(company: Company, doc: DocContent, line: DocLine, units: number): DocLine {
  const found = { ...line }
  const isWhole = Number.isInteger(Number((units / uomF(line)).toFixed(9)))
  const [base] = itemUnits(byId(company.items, line.itemId))
  if (!isWhole && base && uomF(line) !== 1) setUnit(company, doc, found, base.u)
  found.qty = Number((units / uomF(found)).toFixed(9))
  return found
}
