/*
 * Tells a shop how many of each tracked item it may sell. `shopStock` gets a setter that suits the
 * kind of shop, calls it for one item after another and counts the answers. A setter that answers
 * nothing means the shop lacks the item, and an error status is noted as a refusal; neither stops
 * the run. Anything thrown does: it is logged and passed on.
 */
import { isDone, qlJSON } from '../cloud/http'
import type { Company } from '../core/company'
import type { ProxyAnswer } from '../core/host'
import type { Item } from '../core/stock/items'
import { sellQty } from '../inventory/ordering/available'
import { type CallShop, listed, type ShopConnection, shopCaller, shopPages } from './service'
import { logRun, staying } from './taking'

/** Sets how many of an item the shop may sell. Answers nothing where it doesn't have the item. */
type SetLevel = (codes: readonly string[], qty: number) => Promise<ProxyAnswer | undefined>

/**
 * Reads the location and all product pages once, before the first level is set. After that each
 * item found costs a single request.
 */
async function shopifyLevels(call: CallShop): Promise<SetLevel> {
  const [{ id: location_id } = {}] = listed(Object(qlJSON(await call('locations.json'))).locations, 'locations')
  const variants = new Map<string, unknown>()
  for await (const page of shopPages(call, 'products.json?limit=250&fields=id,variants'))
    for (const product of listed(Object(page).products, 'products'))
      for (const { sku, inventory_item_id } of listed(product.variants, 'variants'))
        if (sku && !variants.has(String(sku))) variants.set(String(sku), inventory_item_id)
  return async (codes, available) => {
    // The first code that the shop knows decides. If it knows none, nothing is sent and the answer
    // is undefined.
    const code = codes.find(code => variants.has(code))
    if (code)
      return call('inventory_levels/set.json', 'POST', {
        ...{ location_id, available },
        inventory_item_id: variants.get(code),
      })
  }
}

const wooLevels =
  (call: CallShop): SetLevel =>
  async (codes, stock_quantity) => {
    // Looks the codes up one by one and stops at the first hit, so a code found early saves the
    // other requests.
    for (const code of codes) {
      const [product] = listed(qlJSON(await call(`products?sku=${encodeURIComponent(code)}`)), 'products')
      if (!product) continue
      const { id, type, parent_id } = product
      // A variation is reached through its parent: id 7 of parent 3 gives
      // `products/3/variations/7`.
      const path = type === 'variation' ? `products/${parent_id}/variations/${id}` : `products/${id}`
      return call(path, 'PUT', { manage_stock: true, stock_quantity })
    }
  }

/**
 * The order sets which code is tried first. Blank ones drop out, and an item left with none is
 * skipped by `shopStock` without counting as missing.
 */
const codesOf = ({ code, barcode, sku }: Item) => [code, barcode, sku].flatMap(text => String(text ?? '').trim() || [])

export interface Sent {
  sent: number
  /** Items that the shop doesn't have. */
  miss: number
  /** What the shop refused, each with the reason. */
  refused: string[]
}

/** Tells a shop how much it can sell of each item that is kept in stock. What was set before a failure stays. */
export async function shopStock(company: Company, shop: ShopConnection): Promise<Sent> {
  const done: Sent = { sent: 0, miss: 0, refused: [] }
  const demandStay = staying(company)
  const call = shopCaller(shop)
  try {
    const setLevel = shop.kind === 'shopify' ? await shopifyLevels(call) : wooLevels(call)
    for (const item of company.items.filter(item => item.track && codesOf(item).length)) {
      // Asked again before each item, since the user or the data may have changed during the last
      // request.
      demandStay()
      // Sends whole units and never less than zero: 7.8 becomes 7, and -2 becomes 0.
      const answer = await setLevel(codesOf(item), Math.max(0, Math.floor(sellQty(company, item.id))))
      if (!answer) done.miss++
      else if (isDone(answer)) done.sent++
      else done.refused.push(`${item.name}: Server answered ${answer.status}`)
    }
  } catch (error) {
    logRun(company, { what: 'stock', ok: false, err: (error as Error).message })
    throw error
  }
  const { sent: n, miss, refused } = done
  logRun(company, { what: 'stock', ok: true, n, miss, refused })
  return done
}
