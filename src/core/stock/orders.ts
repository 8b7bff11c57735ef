import type { Company } from '../company'
import { derivedById } from '../records/derived'
import { differences } from '../records/lists'
import { allBy, byId } from '../records/records'
import { type Doc, type DocLine, heldAs } from '../trade/documents'
import { unitsOf } from './items'
import { TINY } from './stock'

/** A line of an order, and what became of it. In base units: a carton is ordered, and pieces arrive. */
export interface OrderLine {
  line: DocLine
  /** Its place on the order. */
  at: number
  ordered: number
  /** Of several lines with one item, the first are filled first. What is too much counts on the last. */
  done: number
  open: number
}

/** Whether a document hands goods over to a customer. */
export const isDelivery = ({ type }: Pick<Doc, 'type'>) => ['TI', 'INV', 'DN'].includes(type)

/** Whether somebody counts on an order: also while it waits for an approval, or all would be ordered twice. */
export const isPlaced = (order: Doc) => [undefined, 'pending'].includes(heldAs(order))

/** The same goods: what has no item is known by its description. */
export const goodsOf = ({ itemId, desc }: Pick<DocLine, 'itemId' | 'desc'>) => itemId || `:${desc ?? ''}`

/**
 * How much of each line of an order is done. `counts` says by which documents: deliveries, bills, call-offs. They may be
 * made from others on the way; what is made from one that counts is no further delivery.
 */
export function orderLines(company: Company, order: Doc, counts: (doc: Doc) => boolean): OrderLine[] {
  const left = new Map<string, number>()
  for (const { lines } of madeFor(company, order, counts))
    for (const line of lines) left.set(goodsOf(line), (left.get(goodsOf(line)) ?? 0) + unitsOf(line))

  const last = new Map(order.lines.map((line, at) => [goodsOf(line), at]))
  return order.lines.map((line, at) => {
    const goods = goodsOf(line)
    const [ordered, came] = [unitsOf(line), left.get(goods) ?? 0]
    const done = last.get(goods) === at ? came : Math.min(came, Math.max(ordered, 0))
    left.set(goods, came - done)
    const open = ordered - done
    return { line, at, ordered, done, open: open > TINY ? open : 0 }
  })
}

/**
 * The documents that count and were made for an order, on whatever way. That may lead over one that was deleted: the
 * goods on its invoice left all the same.
 */
export function madeFor({ docs, bin }: Company, order: Doc, counts: (doc: Doc) => boolean): Doc[] {
  const found: Doc[] = []
  // A document that was filled from its own successor would lead round and round.
  const ways = new Set([order])
  for (const source of ways) {
    for (const doc of allBy(docs, 'from', source.id)) {
      if (ways.has(doc)) continue
      if (counts(doc)) found.push(doc)
      // Another order has deliveries of its own.
      else if (doc.type !== order.type) ways.add(doc)
    }
    for (const doc of allBy(bin, 'from', source.id)) if (doc.type !== order.type) ways.add(doc)
  }
  return found
}

/** A document and all that it was made from, the nearest first. */
function wayTo({ docs, bin }: Company, doc: Doc): Doc[] {
  const way = new Set<Doc>()
  for (let next: Doc | undefined = doc; next && !way.has(next); next = byId(docs, next.from) ?? byId(bin, next.from))
    way.add(next)
  return [...way]
}

/** The nearest document of a kind that another was made from, on whatever way. */
export const sourceOf = (company: Company, doc: Doc, isSought: (source: Doc) => boolean): Doc | undefined =>
  wayTo(company, doc).find(other => other.id !== doc.id && isSought(other))

/** The order that a document is for. */
export const orderOf = (company: Company, doc: Doc, type: string) =>
  sourceOf(company, doc, other => other.type === type)

const NOTHING: readonly OrderLine[] = []

/** The open lines of orders by their ids. They are kept until something changes that was made from the order. */
export const openLines = (counts: (company: Company, doc: Doc) => boolean) =>
  derivedById(
    function* (company, before) {
      for (const list of ['docs', 'bin'] as const)
        for (const doc of differences<Doc>(before[list], company[list]))
          for (const { id } of wayTo(company, doc)) yield id
    },
    (company, id): readonly OrderLine[] => {
      const order = byId(company.docs, id)
      const open = order && orderLines(company, order, doc => counts(company, doc)).filter(({ open }) => open > 0)
      return open?.length ? open : NOTHING
    },
  )
