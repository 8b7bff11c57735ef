/*
 * Books what changes the value of stock apart from the ordinary lines of documents: adjustments,
 * goods used up, landed costs, and gaps that costing finds afterwards. Values come from the
 * costing functions, and each entry sets STOCK against one other ledger. Gaps are kept by item and
 * worked out again only for items whose value changed since the last snapshot.
 */
import type { Company } from '../core/company'
import { derived } from '../core/records/derived'
import { snapshot } from '../core/records/noticed'
import { allBy, byId } from '../core/records/records'
import { adjustedValue, costTimeline, type ValueGap } from '../core/stock/costing'
import { landedValue, revaluedItems } from '../core/stock/docvalue'
import { kindOfEntry, type StockAdjustment } from '../core/stock/stock'
import { credit, debit, type JournalEntry, type JournalSource, type RecordSource } from './entries'

export const adjustments: RecordSource<'stockAdj'> = {
  of: 'stockAdj',
  day: ({ date }) => date,
  // A change to an item can alter the worth of its later adjustments too, so those from that date
  // on are named, not just the edited one.
  *touched(company, before) {
    for (const [itemId, from] of revaluedItems(company, before))
      yield* allBy(company.stockAdj, 'itemId', itemId).filter(({ date }) => date >= from)
  },
  post(company, adjustment, post) {
    const { id, date, itemId, reason } = adjustment
    const item = byId(company.items, itemId)
    // Kinds that carry a value of their own are left out here, as are items without tracking.
    if (!item?.track || kindOfEntry(adjustment).value) return
    const value = adjustedValue(company, adjustment)
    post({
      date,
      ref: 'ADJ',
      type: 'Stock journal',
      narr: item.name + (reason ? ` · ${reason}` : ''),
      lines: [debit('STOCK', value), credit('STOCK_ADJ', value)],
      src: { k: 'adj', id },
    })
  },
}

/** Goods that were used for something, and cost what they were worth in stock. */
export const goodsUsed = (
  ledger: string,
  usualRef: string,
  isMeant: (entry: StockAdjustment) => boolean,
): RecordSource<'stockAdj'> => ({
  ...adjustments,
  // Shares `of`, `day` and `touched` with `adjustments`, since these entries are revalued in the
  // same way; only the booking differs.
  post(company, entry, post) {
    if (!isMeant(entry)) return
    const { id, date, itemId, ref = usualRef, reason, cc } = entry
    // Goods going out have a negative value: -30 in stock becomes a debit of 30 on the ledger and
    // a credit of 30 on STOCK.
    const value = -adjustedValue(company, entry)
    post({
      date,
      ref,
      type: 'Stock journal',
      narr: [byId(company.items, itemId)?.name, reason].filter(Boolean).join(' · '),
      lines: [debit(ledger, value), credit('STOCK', value)],
      src: { k: 'adj', id },
      cc,
    })
  },
})

/** Freight and the like leave their expense for the stock. */
export const landed: JournalSource = (company, post) => {
  for (const cost of company.landCosts) {
    const value = landedValue(company, cost)
    const { id, date, billNo, ledger, note } = cost
    post({
      date,
      ref: billNo,
      type: 'Landed cost',
      narr: ['Landed cost added to stock', billNo, note].filter(Boolean).join(' · '),
      lines: [debit('STOCK', value), credit(ledger, value)],
      src: { k: 'land', id },
    })
  }
}

interface Gaps {
  /** By item. */
  gaps: Map<string, readonly ValueGap[]>
  /**
   * The state that the gaps were worked out for, against which the next run looks for changes.
   */
  before: Company
}

/** Most items have none. */
const keptGaps = derived((company, last?: Gaps): Gaps => {
  // The map of the last run is carried on and changed in place, so whoever holds on to it sees
  // later results.
  const gaps = last?.gaps ?? new Map<string, readonly ValueGap[]>()
  // The first run has nothing to compare with and goes through all items.
  for (const id of last ? revaluedItems(company, last.before).keys() : company.items.map(({ id }) => id)) {
    // An item that is gone or no longer tracked gets an empty list, which removes its old gaps
    // below.
    const found = byId(company.items, id)?.track ? costTimeline(company, id).gaps : []
    if (found.length) gaps.set(id, found)
    else gaps.delete(id)
  }
  return { gaps, before: snapshot(company) }
})

/** Where the value of items changed otherwise than documents say. */
export const itemGaps = (company: Company): ReadonlyMap<string, readonly ValueGap[]> => keptGaps(company).gaps

/** Keeps the ledger of the stock at its value where the other entries alone would leave it behind. */
export const valueGaps: JournalSource = (company, post) => {
  const entries = new Map<string, { gap: ValueGap; amount: number }>()
  const gaps = itemGaps(company)
  for (const { id } of company.items)
    for (const gap of gaps.get(id) ?? []) {
      const adjustment = byId(company.stockAdj, gap.adjId)
      // Gaps of one document, or of adjustments with one reference, become a single entry per day,
      // so the parts and result of an assembly offset each other. Gaps with neither document nor
      // adjustment share one entry per day across items.
      const key = `${gap.date} ${gap.docId ?? (adjustment?.ref || gap.adjId)}`
      const entry = entries.get(key)
      if (entry) entry.amount += gap.amount
      else entries.set(key, { gap, amount: gap.amount })
    }
  // The first gap under a key supplies the texts and source for the whole sum.
  for (const { gap, amount } of entries.values())
    post({ ...cause(company, gap), date: gap.date, lines: [debit('STOCK', amount), credit('COGS', amount)] })
}

function cause(company: Company, { docId, adjId }: ValueGap): Omit<JournalEntry, 'date' | 'lines'> {
  const doc = byId(company.docs, docId)
  if (doc) {
    const { id, number, cc } = doc
    return { ref: number, type: 'Cost of sales', narr: 'Goods sold at another cost', src: { k: 'doc', id }, cc }
  }
  if (!adjId) return { ref: 'ADJ', type: 'Stock journal', narr: 'Changed cost prices' }
  // Empty texts fall back like absent ones, and an adjustment that isn't found still yields an
  // entry, with an empty id.
  const { id = '', ref, reason } = byId(company.stockAdj, adjId) ?? {}
  return { ref: ref || 'ADJ', type: 'Stock journal', narr: reason || 'Stock value', src: { k: 'adj', id } }
}
