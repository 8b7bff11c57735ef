import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { addRecords } from '../core/kinds/newrecords'
import { moneyRound } from '../core/money/money'
import { whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import { avgCost } from '../core/stock/costing'
import { type StockAdjustment, stockQty } from '../core/stock/stock'
import { fdate, today } from '../core/values/dates'
import { gid, readNumber } from '../core/values/values'

feature('stockcount', { group: 'ERP', label: 'Physical stock count' })

/** What somebody found on the shelves. */
export interface StockCount {
  /** At the end of this day. */
  date: string
  /** One godown, or all of them together. */
  wh?: string
  /** As it was typed, by item. */
  counted: ReadonlyMap<string, string>
}

/** How much more there is than there should be; nothing where nobody counted. */
export function countedMore(company: Company, { date, wh, counted }: StockCount, itemId: string): number | undefined {
  const typed = counted.get(itemId)?.trim()
  if (!typed) return
  const found = readNumber(typed)
  return found < 0 ? Number.NaN : moneyRound(found - stockQty(company, itemId, date || today(), wh), 2)
}

/** Brings the stock to what was counted. Answers how many items that changed, or what the user is told while it has to wait. */
export function countSave(company: Company, count: StockCount): number | string {
  const date = count.date || today()
  const entries = company.items.flatMap((item): StockAdjustment[] => {
    const qty = item.track ? countedMore(company, count, item.id) : undefined
    if (Number.isNaN(qty)) throw new Refusal(`“${count.counted.get(item.id)}” is no quantity: ${item.name}`)
    if (!qty) return []
    const reason = `Stock count ${fdate(company, date)}`
    const entry = {
      id: `sa${gid()}`,
      date,
      itemId: item.id,
      qty,
      reason,
      cost: avgCost(company, item.id),
      kind: 'count',
    }
    return [count.wh ? { ...entry, wh: count.wh } : entry]
  })
  return whole(company, () => {
    const held = entries.length ? addRecords(company, { stockAdj: entries }) : undefined
    audit(company, 'Stock count', `${entries.length} items`)
    return held ?? entries.length
  })
}
