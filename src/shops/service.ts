import { qlHttp, qlJSON } from '../cloud/http'
import { Refusal } from '../core/access/access'
import type { ProxyAnswer, ProxyRequest } from '../core/host'

/** The shop that this computer works with, and what opens it. */
export interface ShopConnection {
  kind: 'shopify' | 'woo'
  url: string
  /** Of Shopify. */
  token?: string
  /** Of WooCommerce. */
  key?: string
  secret?: string
}

/** A call of one path of a shop. */
export function shopReq(shop: ShopConnection, path: string, method = 'GET', body?: object): ProxyRequest {
  const { kind, token = '', key = '', secret = '' } = shop
  const address = shop.url.trim().replace(/^\w+:\/\//, '')
  const [host] = address.split('/')
  const isShopify = kind === 'shopify'
  return {
    url: isShopify
      ? `https://${host}/admin/api/2024-10/${path}`
      : `https://${address.replace(/\/+$/, '')}/wp-json/wc/v3/${path}`,
    method,
    headers: {
      ...(isShopify ? { 'X-Shopify-Access-Token': token } : { Authorization: `Basic ${btoa(`${key}:${secret}`)}` }),
      'Content-Type': 'application/json',
    },
    ...(body && { body: JSON.stringify(body) }),
  }
}

/** The records that a shop lists. What it answers is anybody's guess. */
export function listed(answer: unknown, what: string): Record<string, unknown>[] {
  if (!Array.isArray(answer)) throw new Refusal(`The shop’s answer holds no ${what}`)
  return answer.map(Object)
}

export type CallShop = (path: string, method?: string, body?: object) => Promise<ProxyAnswer>

/** Between two calls, in ms: Shopify takes two a second. */
const PAUSE = { shopify: 500, woo: 0 }

/** How often a call is made of which the shop says that it comes too soon. */
const MOST_TRIES = 5

const until = (time: number) => new Promise(done => setTimeout(done, time - Date.now()))

/** Calls a shop no faster than it takes it. */
export function shopCaller(shop: ShopConnection): CallShop {
  let next = 0
  return async (...call) => {
    for (let tries = 1; ; tries++) {
      if (next > Date.now()) await until(next)
      const answer = await qlHttp(shopReq(shop, ...call))
      next = Date.now() + PAUSE[shop.kind]
      if (answer.status !== 429 || tries === MOST_TRIES) return answer
      next += 1000 * tries
    }
  }
}

/** What a shop lists, page by page. Each answer names the next one. */
export async function* shopPages(call: CallShop, path: string): AsyncGenerator<unknown> {
  const [list] = path.split('?')
  const asked = new Set<string>()
  for (let page = path; page; ) {
    if (asked.has(page)) throw new Refusal('The shop lists the same page again and again')
    asked.add(page)
    const answer = await call(page)
    yield qlJSON(answer)
    // Only the question is taken from there: nobody else gets the key.
    const [, query] = /<[^>]*(\?[^>]*)>;\s*rel="?next/.exec(answer.headers.link ?? '') ?? []
    page = query ? `${list}${query}` : ''
  }
}
