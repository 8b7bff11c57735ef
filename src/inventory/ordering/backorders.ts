import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { allBy, byId } from '../../core/records/records'
import { kitOf, unitsOf } from '../../core/stock/items'
import { isDelivery, type OrderLine, openLines } from '../../core/stock/orders'
import { stockQty, TINY } from '../../core/stock/stock'
import { type Doc, type DocLine, lineCalc, live } from '../../core/trade/documents'
import { num } from '../../core/values/values'
import { convert } from '../../documents/changes/copying'
import { inUnits } from '../../documents/changes/parts'
import { isOpenOrder, reservedQty, sellQty } from './available'

const undelivered = openLines((_, doc) => isDelivery(doc) && live(doc))

/** What is still to be delivered of an order. */
export const soOpen = (company: Company, order: Doc): OrderLine[] =>
  undelivered(company, order.id).filter(({ line }) => line.itemId)

export interface Backorder {
  so: Doc
  lines: readonly OrderLine[]
}

export const backorders = derived((company: Company): readonly Backorder[] =>
  allBy(company.docs, 'type', 'SO')
    .filter(isOpenOrder)
    .map(so => ({ so, lines: soOpen(company, so) }))
    .filter(({ lines }) => lines.length > 0),
)

/** Whether goods can only be delivered as far as they are in our stock: no service, and nothing that a supplier sends. */
export const isStocked = (company: Company, { dropShip }: Doc, itemId = '') =>
  !dropShip && byId(company.items, itemId)?.track === true

/**
 * How much of an item can be delivered for an order now. Where stock goes out with invoices, goods that left with a note
 * are still counted in it.
 */
export function deliverable(company: Company, order: Doc, itemId: string): number {
  const held = reservedQty(company, itemId) - reservedQty(company, itemId, order.id)
  const open = soOpen(company, order).reduce((sum, { line, open }) => (line.itemId === itemId ? sum + open : sum), 0)
  return Math.max(0, sellQty(company, itemId, order.id) - Math.max(0, held - open))
}

/** A delivery note for what is in stock of an order. The rest stays open. */
export function deliverNow(company: Company, order: Doc): Doc {
  const note = convert(company, order, 'DN')
  const left = new Map<string, number>()
  const isOpen = soOpen(company, order).length > 0
  const lines = note.lines.flatMap(line => {
    const { itemId } = line
    if (!isOpen || !itemId) return []
    const there = left.get(itemId) ?? deliverable(company, order, itemId)
    const open = unitsOf(line)
    const units = isStocked(company, order, itemId) ? Math.min(open, there) : open
    left.set(itemId, there - units)
    return units > TINY ? inUnits(company, note, line, units) : []
  })
  if (!lines.length) throw new Refusal('Nothing in stock for this order yet')
  return { ...note, lines, discount: shareOf(company, note, lines) }
}

/** What some lines of a document carry of its discount. */
function shareOf(company: Company, { lines, discount, taxInc, cur }: Doc, some: readonly DocLine[]): number {
  const worth = (lines: readonly DocLine[]) => lines.reduce((sum, line) => sum + lineCalc(line, taxInc).net, 0)
  const all = worth(lines)
  return inCoins(company, all ? (num(discount) * worth(some)) / all : num(discount), cur)
}

/** Something to take from a shelf. */
export interface PickRow {
  bin: string
  code: string
  name: string
  unit: string
  /** In base units. */
  q: number
  /** What is there; nothing of a service. */
  have?: number
  /** Number of the document that it is for. */
  doc: string
}

/** What has to be picked for documents, along the shelves: of an order what is open, of a kit its parts. */
export function pickRows(company: Company, docs: readonly Doc[]): PickRow[] {
  const wanted = docs.flatMap(doc =>
    doc.type === 'SO'
      ? soOpen(company, doc).map(({ line, open }) => ({ doc, line, qty: open }))
      : doc.lines.map(line => ({ doc, line, qty: unitsOf(line) })),
  )
  const rows = wanted.flatMap(({ doc, line, qty }) => {
    if (!line.itemId) return []
    const item = byId(company.items, line.itemId)
    return ((item && kitOf(item)) ?? [{ itemId: line.itemId, qty: 1 }]).map((part): PickRow => {
      const { bin = '', code = '', name, unit = '', track } = byId(company.items, part.itemId) ?? {}
      const have = track ? stockQty(company, part.itemId) : undefined
      return { bin, code, name: name || (line.desc ?? ''), unit, q: qty * num(part.qty), have, doc: doc.number }
    })
  })
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  return rows.sort((a, b) => Number(!a.bin) - Number(!b.bin) || compare(a.bin, b.bin) || compare(a.name, b.name))
}
