import { currentUser, demand, Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { storeRecord } from '../core/kinds/storing'
import { allBy, choose, grouped, whole } from '../core/records/records'
import { inSteps } from '../core/saving/steps'
import { firstSettings } from '../core/settings/settings'
import { inStore } from '../core/store'
import type { Doc } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { today } from '../core/values/dates'
import { plainName } from '../core/values/values'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { EXPORT, withMark } from '../documents/settings/marks'
import { storeDocument } from '../documents/storing'
import { newParty } from '../parties/parties'
import { ABROAD, isIndian, stateBy } from '../tax/gst'
import { isTaken, orderedLine } from './ordered'
import { type ShopOrder, shopifyOrder, wooOrder } from './orders'
import { listed, type ShopConnection, shopCaller, shopPages } from './service'

/** What became of a run. */
export interface ShopLogEntry {
  /** ISO time. */
  at: string
  what: 'orders' | 'stock'
  ok: boolean
  /** Documents made, or stock levels sent. */
  n?: number
  /** Orders read. */
  seen?: number
  /** Items that the shop doesn't have. */
  miss?: number
  /** What was refused, each with the reason. Only the last run tells. */
  refused?: readonly string[]
  /** Why it failed. */
  err?: string
}

declare module '../core/settings/settings' {
  interface Settings {
    /** What online orders become. */
    shopDoc: 'SO' | 'TI'
    /** Orders are read from this time on, in UTC: "2026-05-10T08:30:00". */
    shopSince: string
    shopLog: readonly ShopLogEntry[]
  }
}
firstSettings({ shopDoc: 'SO', shopSince: '', shopLog: [] })

const SALES = { edit: 'sales' }

export function logRun(company: Company, entry: Omit<ShopLogEntry, 'at'>) {
  const before = company.settings.shopLog.map(({ refused, ...run }) => run)
  choose(company, { shopLog: [...before, { at: new Date().toISOString(), ...entry }] })
}

/** Tells whether a long run may go on: whoever began it is still there, and so is the company. */
export function staying(company: Company) {
  const user = currentUser()?.id
  return () => {
    demand(SALES)
    if (currentUser()?.id !== user || !inStore(company))
      throw new Refusal('Stopped, because another user signed in or the data was replaced')
  }
}

const withEmail = grouped(({ email }: Party) => [plainName(email)])

/** Who ordered. A namesake with another e-mail address is somebody else. */
export function shopCustomer(company: Company, order: Pick<ShopOrder, 'name' | 'email' | 'phone'>): Party {
  const { email, phone } = order
  const name = order.name || email || 'Online customer'
  const { customers } = company
  const known =
    (email && withEmail(customers, plainName(email))[0]) ||
    allBy(customers, 'name', name).find(other => !email || !plainName(other.email))
  if (known) return known
  const customer = { ...newParty(company, 'c'), code: '', name, email, phone, group: 'Online store', openBal: 0 }
  storeRecord(company, 'customers', customer, {})
  return customer
}

const SOURCES = { shopify: 'Shopify', woo: 'WooCommerce', file: 'store file' }
export const isOnline = ({ ext }: Doc) => ext !== undefined && ext.src in SOURCES

const plainNumber = (number = '') => number.replace(/^#/, '')
const withNumber = grouped((doc: Doc) => (isOnline(doc) ? [`${plainNumber(doc.ref)} ${doc.date}`] : []))

/** Whether an order came by file before, or the other way round. */
const cameOtherwise = ({ docs, bin }: Company, { src, number, date }: ShopOrder) =>
  [docs, bin].some(list =>
    withNumber(list, `${plainNumber(number)} ${date}`).some(({ ext }) => (ext?.src === 'file') !== (src === 'file')),
  )

/** Makes the document of an order, unless there is one. Its total is what was paid in the shop. */
export function shopMake(company: Company, order: ShopOrder): Doc | undefined {
  const { src, id, key, number, untaxedTo, state = '', cur } = order
  if (order.off || !order.lines.length || isTaken(company, src, id, key) || cameOtherwise(company, order)) return
  const date = order.date || today()
  const { country, currency, shopDoc } = company.settings
  return whole(company, () => {
    const isAbroad = untaxedTo && untaxedTo !== country
    const doc = makeDocument(company, shopDoc, {
      ...partySnap(date, shopCustomer(company, order)),
      date,
      ref: number || id,
      cur: cur || currency,
      taxInc: true,
      round: false,
      shipping: order.shipping,
      notes: `Online order ${number || id} (${SOURCES[src]})`,
      ...(isAbroad && { ptx: withMark({}, EXPORT, true) }),
      ...(isIndian(company) && { pos: isAbroad ? ABROAD : stateBy(state) }),
    })
    doc.ext = { src, id, ...(key && { key }) }
    doc.lines = order.lines.map(({ sku, name, qty, price }) => {
      const line = orderedLine(company, doc, sku, qty)
      return { ...line, desc: name || line.desc || sku, price, disc: 0 }
    })
    // What was paid in the shop was agreed there. In a file, anybody may have written it.
    return storeDocument(company, doc, src === 'file' ? { ...doc, lines: [] } : doc)
  })
}

export interface Taken {
  made: number
  seen: number
  /** The orders that can't be stored now, each with the reason. */
  refused: { order: ShopOrder; why: string }[]
}

/** Makes the documents of orders. One that is refused leaves the others alone. */
export async function takeOrders(company: Company, orders: Iterable<ShopOrder>, taken: Taken, demandStay: () => void) {
  for await (const order of inSteps(orders)) {
    demandStay()
    taken.seen++
    try {
      if (shopMake(company, order)) taken.made++
    } catch (error) {
      taken.refused.push({ order, why: (error as Error).message })
    }
  }
}

export const namesOf = ({ refused }: Taken) =>
  refused.map(({ order: { number, id }, why }) => `${number || id}: ${why}`)

export const logOrders = (company: Company, taken: Taken) =>
  logRun(company, { what: 'orders', ok: true, n: taken.made, seen: taken.seen, refused: namesOf(taken) })

const DAY = 86_400_000

/**
 * From when on the next run reads: a day is read again, for shops and computers have clocks of their own. An order that
 * was refused is never passed, but leads no further back than this run read.
 */
function nextSince(since: string, begun: number, { refused }: Taken): string {
  const first = refused.reduce((first, { order: { at } }) => Math.min(first, at || first), begun)
  const [next, latest] = [first, begun].map(time => new Date(time - DAY).toISOString().slice(0, 19)) as [string, string]
  return next < since && since < latest ? since : next
}

/** Reads the orders of a shop and makes their documents. The first time, only the latest ones are read. */
export async function shopOrders(company: Company, shop: ShopConnection): Promise<Taken> {
  const taken: Taken = { made: 0, seen: 0, refused: [] }
  const demandStay = staying(company)
  const begun = Date.now()
  const since = company.settings.shopSince
  const from = encodeURIComponent(since)
  const isShopify = shop.kind === 'shopify'
  const path = isShopify
    ? `orders.json?status=any&limit=100${since && `&created_at_min=${from}`}`
    : `orders?per_page=100${since && `&after=${from}`}`
  try {
    for await (const page of shopPages(shopCaller(shop), path)) {
      const orders = listed(isShopify ? Object(page).orders : page, 'orders')
      await takeOrders(company, orders.map(isShopify ? shopifyOrder : wooOrder), taken, demandStay)
      if (!since) break
    }
  } catch (error) {
    logRun(company, { what: 'orders', ok: false, err: (error as Error).message })
    throw error
  }
  whole(company, () => {
    choose(company, { shopSince: nextSince(since, begun, taken) })
    logOrders(company, taken)
  })
  return taken
}
