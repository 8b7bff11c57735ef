import type { Company } from '../../core/company'
import { qfmt } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { allBy, byId } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { isDelivery, openLines, orderOf, sourceOf } from '../../core/stock/orders'
import { stockByWarehouse, stockQty, stockSign, TINY } from '../../core/stock/stock'
import { whKind } from '../../core/stock/warehouses'
import { type Doc, live } from '../../core/trade/documents'
import { groupBy } from '../../core/values/values'
import { takenBy } from '../../documents/storing'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Whether a sale is doubted that takes what others have ordered. */
    reserveWarn: boolean
  }
}
firstSettings({ reserveWarn: false })

/** What a line of a sales order holds back, in base units. */
export interface ReservationLine {
  so: Doc
  itemId: string
  qty: number
}

/** What an order still takes out of stock, whichever document does it. Until then, its goods are held. */
export const unshipped = openLines((company, doc) => isDelivery(doc) && stockSign(company, doc) !== 0)

export const isOpenOrder = (doc: Doc) => live(doc) && !['closed', 'lost'].includes(doc.status ?? '')

const whole4 = (qty: number) => Number(qty.toFixed(4))

/** What open sales orders hold back. */
export const soOpenLines = derived((company: Company): readonly ReservationLine[] =>
  allBy(company.docs, 'type', 'SO')
    // What the supplier sends straight to the customer isn't ours to hold.
    .filter(so => isOpenOrder(so) && !so.dropShip)
    .flatMap(so =>
      unshipped(company, so.id).flatMap(({ line: { itemId = '' }, open }) => {
        const qty = byId(company.items, itemId)?.track ? whole4(open) : 0
        return qty > 0 ? { so, itemId, qty } : []
      }),
    ),
)

const reserved = derived(
  (company: Company): ReadonlyMap<string, readonly ReservationLine[]> =>
    groupBy(soOpenLines(company), ({ itemId }) => itemId),
)

/** What orders hold back of an item, leaving out one of them. */
export const reservedQty = (company: Company, itemId: string, except = '') =>
  (reserved(company).get(itemId) ?? []).reduce((sum, { so, qty }) => (so.id === except ? sum : sum + qty), 0)

/** What is there of an item and promised to nobody, or only with the order that asks. */
export const availQty = (company: Company, itemId: string, order?: string) =>
  whole4(stockQty(company, itemId) - reservedQty(company, itemId, order))

/** What is there of an item on hold, or at a customer's already. */
function unsellable(company: Company, itemId: string): number {
  const places = stockByWarehouse(company, itemId)
  return company.warehouses.reduce((sum, wh) => (whKind(wh) === 'normal' ? sum : sum + (places.get(wh.id) ?? 0)), 0)
}

/** What can be sold of an item: neither promised, nor on hold, nor at a customer's already. */
export const sellQty = (company: Company, itemId: string, order?: string) =>
  whole4(availQty(company, itemId, order) - unsellable(company, itemId))

/**
 * Doubts a new sale that takes what others have ordered. Of a delivery and its invoice, the first is asked about, whichever
 * moves the stock.
 */
export function checkReserved(company: Company, doc: Doc, previous?: Doc) {
  const { reserveWarn, stockOn } = company.settings
  if (!reserveWarn || previous || !isDelivery(doc)) return
  if (sourceOf(company, doc, source => isDelivery(source) && live(source))) return
  const order = orderOf(company, doc, 'SO')?.id
  const moving = { ...doc, type: stockOn === 'delivery' ? 'DN' : 'TI' }
  const details = [...takenBy(company, moving)].flatMap(([itemId, qty]) => {
    const [stock, held] = [stockQty(company, itemId), reservedQty(company, itemId, order)]
    if (!held || qty <= stock - held + TINY) return []
    const [there, kept, free, sold] = [stock, held, Math.max(0, stock - held), qty].map(qty => qfmt(company, qty))
    const name = byId(company.items, itemId)?.name
    return `${name}: ${there} in stock, ${kept} reserved for sales orders, ${free} free – you are selling ${sold}`
  })
  if (details.length)
    return { question: 'This uses stock reserved for sales orders:', details, logged: 'Reserved stock sold' }
}
