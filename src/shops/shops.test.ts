/*
 * Tests the fetching of orders, the loading of order files and the sending of stock against a
 * played shop. Before each test, a fresh company is opened, the clock is set and the host's http
 * call is replaced by one that notes the request and asks the variable "shop" for the answer. A
 * test sets that variable first and then looks at the documents, customers, log and settings of
 * the company. Sales are plain records that can be written in the form of either shop, while their
 * totals are worked out apart from the program.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import type { ProxyRequest } from '../core/host'
import { byId, choose, put } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { totalsOf } from '../core/trade/figures'
import { addDays, today } from '../core/values/dates'
import { binDocument } from '../documents/changes/binning'
import { gstParts } from '../tax/gst'
import { shopFile } from './file'
import type { ShopConnection } from './service'
import { shopStock } from './stock'
import { namesOf, shopOrders } from './taking'

/**
 * Both addresses have a scheme and a closing slash that shopReq cuts off. Of the Shopify one it
 * keeps the host alone, of the WooCommerce one also the folder.
 */
const SHOPIFY: ShopConnection = { kind: 'shopify', url: 'https://pens.myshopify.com/', token: 'shpat_1' }
const WOO: ShopConnection = { kind: 'woo', url: 'https://pens.example/shop/', key: 'ck_1', secret: 'cs_1' }

/**
 * Helpers read this variable when they run, as a test may put a copy of the company in its place.
 */
let company: Company
let asked: ProxyRequest[]
/**
 * A body that is a string goes out as it stands, which allows answers that aren't JSON. The link
 * becomes the header that names the next page.
 */
type Answer = readonly [status: number, body: unknown, link?: string]
/** Plays the shop. */
let shop: (request: ProxyRequest, url: URL) => Answer | Promise<Answer>

/**
 * The quantities matter: there are pens enough for 1,000 orders, 7.9 maps show that only whole
 * pieces are offered, and 2 inks are too few for an order of 3.
 */
const items = [
  { id: 'pen', code: 'P-1', sku: '6291041500213', name: 'Pen', price: 10, tax: 5, track: true, openQty: 50_000 },
  { id: 'map', code: 'M-1', name: 'Map', price: 8, tax: 0, track: true, openQty: 7.9 },
  { id: 'ink', code: 'I-1', name: 'Ink', price: 3, tax: 5, track: true, openQty: 2 },
]
/**
 * Only USD has a rate, from a day before all the sales. An order in EUR is therefore refused.
 */
const rates = [{ id: 'fx1', cur: 'USD', date: '2020-01-01', rate: 3.67, src: 'manual', note: '', by: '', at: '' }]

beforeEach(() => {
  // Only the date is faked, so promises go on as usual. timeOf and the rows of the test files name
  // this same day and have to change with it.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-10T12:00:00') })
  company = newCompany({ items, settings: { country: 'AE', currency: 'AED', shopDoc: 'TI', fxRates: rates } })
  openStore(storeWith(company))
  asked = []
  // The request is noted before the shop answers, so calls that fail are in the list, too. The
  // shop is looked up at each call, which lets a test change it between two runs.
  vi.stubGlobal('desktop', {
    async http(request: ProxyRequest) {
      asked.push(request)
      const [status, body, link = ''] = await shop(request, new URL(request.url))
      return { status, headers: { link }, text: typeof body === 'string' ? body : JSON.stringify(body) }
    },
  })
  // What waits for a shop doesn't hold up the test.
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void) => queueMicrotask(run)) as never)
})
// Signing out matters as much as the clock: otherwise the tests after the one with the clerk would
// start with a user signed in.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  signInAs('')
})

const coins = (amount: number) => Math.round(amount * 100) / 100

/** What a customer put into his basket, and how the shop wrote it down. */
interface Sale {
  id: number
  date: string
  /** Pens and maps, without tax, and what is taken off the pens. */
  pens: number
  maps: number
  /**
   * The amount for all pens of the sale together, not for one.
   */
  off: number
  freight: number
  isTaxed: boolean
  cur: string
}
/**
 * The id settles what is in a sale, so that many ids cover many mixtures. Sale 60 has 5 pens, 1.50
 * off, freight of 20 and USD. What a test gives in "more" comes last and wins.
 */
const sale = (id: number, more: Partial<Sale> = {}): Sale => ({
  ...{ id, date: today(), pens: 1 + (id % 7), maps: 0, off: id % 3 ? 0 : 1.5, freight: id % 4 ? 0 : 20, isTaxed: true },
  cur: id % 10 ? 'AED' : 'USD',
  ...more,
})
/**
 * Not the 10 that the item costs in the company: a document that took the company's own price
 * would miss the total.
 */
const PEN = 9.99

/** What the shop was paid for a sale, added up by itself. */
function paid({ pens, maps, off, freight, isTaxed }: Sale) {
  // Tax is rounded for goods and freight apart, and maps bear none. For sale 12: 6 pens less 1.50
  // are 58.44, their tax is 2.92, freight is 20 with tax of 1, and the total is 82.36.
  const goods = coins(pens * PEN - off)
  const tax = isTaxed ? coins(goods * 0.05) : 0
  const onFreight = isTaxed ? coins(freight * 0.05) : 0
  return { goods, tax, freight, onFreight, total: coins(goods + tax + maps * 8 + freight + onFreight) }
}

/** Orders of the day come in the morning, those of the day before late at night. */
const timeOf = ({ date }: Sale) => `${date}T${date === '2026-05-10' ? '05' : '19'}:30:00`

/** Every other order has prices with the tax in them. */
function shopify(given: Sale) {
  const { id, pens, maps, off, cur } = given
  const { tax, freight, onFreight, total } = paid(given)
  // shopifyOrder adds the tax only where this is false, so both kinds have to come to the same
  // total. In sale 12, the pens are listed at 59.94 + 2.92 = 62.86, and 1.50 off leaves 61.36,
  // which is 58.44 with its tax.
  const taxes_included = id % 2 === 0
  const gross = (net: number, tax: number) => String(net + (taxes_included ? tax : 0))
  return {
    id,
    name: `#${1000 + id}`,
    created_at: `${timeOf(given)}+00:00`,
    email: `Buyer${id % 50}@example.com`,
    customer: { first_name: 'Amal', last_name: String(id % 50) },
    currency: cur,
    taxes_included,
    total_price: String(total),
    line_items: [
      {
        ...{ sku: 'p-1', title: 'Pen', variant_title: 'Blue', quantity: pens },
        price: String((pens * PEN + (taxes_included ? tax : 0)) / pens),
        discount_allocations: off ? [{ amount: String(off) }] : [],
        tax_lines: tax ? [{ price: String(tax) }] : [],
      },
      ...(maps ? [{ sku: 'M-1', title: 'Map', quantity: maps, price: '8.00' }] : []),
    ],
    shipping_lines: freight
      ? [{ title: 'Courier', price: gross(freight, onFreight), tax_lines: onFreight ? [{ price: onFreight }] : [] }]
      : [],
  }
}

function woo(given: Sale) {
  // Here amounts stand without tax and the tax beside them, whatever the id. The discount is
  // already taken off the total of the pens.
  const { id, pens, maps, cur } = given
  const { goods, tax, freight, onFreight, total } = paid(given)
  return {
    id,
    number: String(1000 + id),
    status: 'processing',
    date_created: timeOf(given),
    date_created_gmt: timeOf(given),
    currency: cur,
    billing: { first_name: 'Amal', last_name: String(id % 50), email: `buyer${id % 50}@example.com`, country: 'AE' },
    line_items: [
      { sku: 'P-1', name: 'Pen', quantity: pens, price: goods / pens, total: String(goods), total_tax: String(tax) },
      ...(maps ? [{ sku: 'M-1', name: 'Map', quantity: maps, total: String(maps * 8), total_tax: '0' }] : []),
    ],
    shipping_total: String(freight),
    shipping_tax: String(onFreight),
    total_tax: String(tax + onFreight),
    total: String(total),
  }
}

/** Lists orders as both shops do: the newest first, 100 at once, those from a time on. */
function listing(sales: () => readonly Sale[]): typeof shop {
  return (_, { href, pathname, searchParams }) => {
    const isShopify = pathname.includes('/admin/api/')
    // The first request names the time as its shop does. The links to further pages carry it as
    // "since", because shopPages takes over the whole query of a link and drops the one before.
    const since = searchParams.get('created_at_min') ?? searchParams.get('after') ?? searchParams.get('since') ?? ''
    const from = Number(searchParams.get('page_info') ?? 0)
    // The sales come from a function, so a test can let more of them appear between two calls.
    // Times are compared as text, which works as they are all written in the same form.
    const all = sales()
      .filter(sale => timeOf(sale) >= since)
      .toReversed()
    const rows = all.slice(from, from + 100).map(sale => (isShopify ? shopify(sale) : woo(sale)))
    const next = `<${href.split('?')[0]}?limit=100&since=${since}&page_info=${from + 100}>; rel="next"`
    // The last page has no link, and that ends the loop in shopPages. With 1,000 sales, this is
    // the page that starts at 900.
    return [200, isShopify ? { orders: rows } : rows, from + 100 < all.length ? next : '']
  }
}

/**
 * Sorted, because documents are made in another order than the sales were listed in.
 */
const totals = (docs: readonly Doc[]) => docs.map(doc => [doc.ref, doc.cur, coins(totalsOf(company, doc).total)]).sort()

test.each([
  ['Shopify', SHOPIFY],
  ['WooCommerce', WOO],
])('1,000 orders of %s arrive once each, through errors and locked days, for what was paid', async (_, connection) => {
  const yesterday = addDays(today(), -1)
  // The index starts at 0 and the ids at 1: sales 1 to 300 are of yesterday, the other 700 of
  // today.
  const sales = Array.from({ length: 1000 }, (_, id) => sale(id + 1, { date: id < 300 ? yesterday : today() }))
  let open = 100
  const list = listing(() => sales.slice(0, open))
  let calls = 0
  shop = (...request) => {
    calls++
    // The count runs on through all runs, so each new run meets the errors at other places.
    // shopCaller repeats a call after 429 by itself. As two of these are seven calls apart, it
    // doesn't run out of tries.
    if (calls % 7 === 3) return [429, 'Too many requests']
    if (calls % 11 === 5) return [502, '<html>Bad gateway</html>']
    if (calls % 13 === 6) return [200, '<html>Maintenance</html>']
    if (calls % 17 === 8) throw new Error('The server didn’t answer in time')
    return list(...request)
  }
  /** Tries until all pages are read. After each failure, the program begins anew. */
  async function fetchAll() {
    // A run that fails gives undefined. One that gets through gives the names of refused orders,
    // and even an empty list of them is truthy and ends the loop.
    const refused = () => shopOrders(company, connection).then(namesOf, () => undefined)
    for (;;) {
      const found = await refused()
      if (found) return found
      // The copy keeps only what can be written as JSON, as after a restart. The store has to be
      // opened with it, or it would go on with the old company.
      company = JSON.parse(JSON.stringify(company))
      openStore(storeWith(company))
    }
  }
  expect(await fetchAll()).toEqual([])
  expect(company.docs).toHaveLength(100)

  // Now the other 900 sales appear. The 200 of them from yesterday are locked, so the 700 of today
  // join the first 100.
  open = 1000
  choose(company, { features: { ...company.settings.features, lock: true }, lockDate: yesterday })
  const refused = await fetchAll()
  expect([company.docs.length, refused.length]).toEqual([800, 200])
  expect(refused[0]).toMatch(/^#1300: Books are locked up to/)
  // A week later they are still read.
  vi.setSystemTime(addDays(today(), 7))
  // The refused orders have to stay within the time that is asked for, or they would be lost once
  // the lock is gone.
  expect(await fetchAll()).toHaveLength(200)
  choose(company, { lockDate: '' })
  expect(await fetchAll()).toEqual([])
  expect(company.settings.shopLog.filter(({ ok }) => !ok).length).toBeGreaterThan(3)

  expect(totals(company.docs)).toEqual(sales.map(sale => [`#${1000 + sale.id}`, sale.cur, paid(sale).total]).sort())
  // Buyers are told apart by id % 50, so 1,000 sales have 50 of them.
  expect(company.customers).toHaveLength(50)
  // The tax is that of the shop, too.
  const ours = company.docs.reduce((sum, doc) => sum + totalsOf(company, doc).tax, 0)
  const theirs = sales.map(paid).reduce((sum, { tax, onFreight }) => sum + tax + onFreight, 0)
  // Tax is rounded in different places on the two sides. The limit allows half a hundredth for
  // each of the 1,000 orders. Both sums add AED and USD as bare numbers.
  expect(Math.abs(ours - theirs)).toBeLessThan(5)
})

const fetchOrders = async (connection = SHOPIFY) => {
  const taken = await shopOrders(company, connection)
  return { made: taken.made, refused: namesOf(taken) }
}
/**
 * Gives the same single page at every call, whatever time is asked for. Orders therefore come up
 * again in the next run.
 */
const lists = (...orders: object[]) => {
  shop = () => [200, { orders }]
}

test('an order that was deleted, cancelled or loaded from a file makes no other document', async () => {
  const [first, second, third, fourth] = [1, 2, 3, 4].map(id => shopify(sale(id))) as [object, object, object, object]
  // Order #1002 has two rows, and its total of 31.50 against 30 listed puts 5% on the prices. The
  // voided #1009 and #1010 with quantity 0 make no document.
  const file = new Blob([
    'Name,Email,Financial Status,Currency,Shipping,Total,Created at,Lineitem quantity,Lineitem name,Lineitem price,Lineitem sku,Billing Name\n',
    '#1002,a@example.com,paid,AED,0,31.50,2026-05-10 05:30:00 +0000,2,Pen,10.00,P-1,Amal\n',
    '#1002,,,,,,,1,Ink,10.00,I-1,\n',
    '#1009,b@example.com,voided,AED,0,10,2026-05-10 05:30:00 +0000,1,Pen,10.00,P-1,Amal\n',
    '#1010,b@example.com,paid,AED,0,10,2026-05-10 05:30:00 +0000,0,Pen,10.00,P-1,Amal\n',
  ])
  expect(await shopFile(company, file)).toMatchObject({ made: 1, refused: [] })
  expect(await shopFile(company, file)).toMatchObject({ made: 0, refused: [] })
  expect(totals(company.docs)).toEqual([['#1002', 'AED', 31.5]])
  // The shop's second order has the id 2, but the number #1002, which is the id in the file. It
  // has to be known by that number. With the third cancelled and the fourth voided, only the first
  // is new.
  lists(first, second, { ...third, cancelled_at: '2026-05-10T06:00:00Z' }, { ...fourth, financial_status: 'voided' })
  // Two runs at once.
  const runs = await Promise.all([fetchOrders(), fetchOrders()])
  expect(runs.reduce((sum, { made }) => sum + made, 0)).toBe(1)
  // A deleted document still counts as taken, since isTaken looks into the bin as well.
  binDocument(company, company.docs.find(({ ref }) => ref === '#1001')?.id ?? '')
  expect(await fetchOrders()).toEqual({ made: 0, refused: [] })
  expect(company.docs).toHaveLength(1)
})

test('another shop of the firm may count its orders alike', async () => {
  // Gives back a function, so that the shop is set only when the run starts. All these orders have
  // the id 1 and differ in their key alone.
  const from = (order_key: string) => async () => {
    shop = () => [200, [{ ...woo(sale(1)), order_key }]]
    return (await fetchOrders(WOO)).made
  }
  const [first, second] = [from('wc_order_a'), from('wc_order_b')]
  // An order without a key can't be told from the others with its id, so isTaken takes it for one
  // of them.
  expect([await first(), await second(), await first(), await second(), await from('')()]).toEqual([1, 1, 0, 0, 0])
})

test('an order goes to whoever ordered, and abroad without tax', async () => {
  // The first customer differs from the order only in the case of the address. The second has the
  // name of a buyer but another address, and must not get that buyer's order.
  put(company, 'customers', [
    { id: 'known', name: 'A. Known', email: 'Known@Example.com' },
    { id: 'other', name: 'Amal 3', email: 'other@example.com' },
  ])
  const abroad = { shipping_address: { country_code: 'SA' } }
  lists(
    { ...shopify(sale(1)), email: 'known@example.COM' },
    shopify(sale(3)),
    { ...shopify(sale(5, { isTaxed: false, maps: 2 })), ...abroad },
    // The shop charges no tax, but the company does.
    { ...shopify(sale(7, { isTaxed: false })), shipping_address: { country_code: 'AE' } },
  )
  expect(await fetchOrders()).toEqual({ made: 4, refused: [] })
  const [known, namesake, foreign, local] = company.docs as [Doc, Doc, Doc, Doc]
  expect(known.partyId).toBe('known')
  expect(byId(company.customers, namesake.partyId)).toMatchObject({ name: 'Amal 3', email: 'Buyer3@example.com' })
  expect(totalsOf(company, foreign)).toMatchObject({ total: paid(sale(5, { maps: 2, isTaxed: false })).total, tax: 0 })
  const { total, tax } = totalsOf(company, local)
  // Sale 7 is one pen for 9.99 without any tax from the shop. The amount paid stays, and the 5% is
  // taken out of it: 9.99 - 9.99 / 1.05 is 0.48.
  expect([total, tax]).toEqual([coins(PEN), coins(PEN - PEN / 1.05)])
})

test('in India, the state that an order goes to tells its tax', async () => {
  choose(company, { country: 'IN', currency: 'INR', taxId: '27AAAAA0000A1Z5' })
  const to = (id: number, country_code: string, province_code: string, more = {}) => ({
    ...shopify(sale(id, { cur: 'INR', ...more })),
    shipping_address: { country_code, province_code },
  })
  // The company is in state 27, by the first digits of its tax number. Maharashtra is the same
  // state and splits the tax, Karnataka is another one. "AR" is a state in the US here but also in
  // India, so the country has to be looked at as well.
  lists(to(1, 'IN', 'KA'), to(2, 'IN', 'MH'), to(3, 'US', 'AR', { isTaxed: false }))
  expect(await fetchOrders()).toEqual({ made: 3, refused: [] })
  expect(company.docs.map(doc => [doc.pos, gstParts(company, doc)])).toEqual([
    ['29', ['IGST']],
    ['27', ['CGST', 'SGST']],
    ['96', ['IGST']],
  ])
})

test('what else was paid stands on the document; goods that are missing and unknown rates are named', async () => {
  choose(company, { allowNeg: false })
  const ink = { line_items: [{ sku: 'I-1', title: 'Ink', quantity: 3, price: '3' }], total_price: '9' }
  lists(
    { ...shopify(sale(1)), total_price: String(paid(sale(1)).total + 5) },
    { ...shopify(sale(2)), ...ink },
    { ...shopify(sale(3)), currency: 'EUR' },
  )
  expect(await fetchOrders()).toEqual({
    made: 1,
    refused: ['#1002: Not enough Ink in stock', '#1003: Enter the exchange rate for EUR'],
  })
  const [doc] = company.docs as [Doc]
  expect(totalsOf(company, doc).total).toBeCloseTo(paid(sale(1)).total + 5)
  expect(doc.lines.at(-1)).toMatchObject({ desc: 'Other charges', price: 5 })
  // Refused orders leave no customer behind.
  expect(company.customers).toHaveLength(1)
  // One day before the time of these orders, so the next run is given the refused ones again.
  expect(company.settings.shopSince).toBe('2026-05-09T05:30:00')
})

test('orders of locked days don’t lead back to the first one', async () => {
  // Two sales a day, but one today: the shift rounds down, so index 199 gives 0, 198 and 197 give
  // -1, and index 0 gives -100.
  const sales = Array.from({ length: 200 }, (_, id) => sale(id + 1, { date: addDays(today(), (id - 199) >> 1) }))
  shop = listing(() => sales)
  choose(company, { features: { ...company.settings.features, lock: true }, lockDate: addDays(today(), -20) })
  // Open are the 19 days before today with two sales each, and today with one.
  expect(await fetchOrders()).toMatchObject({ made: 39 })
  const since = company.settings.shopSince
  await fetchOrders()
  // A second run meets the same locked orders and must not move the start back to them.
  expect(company.settings.shopSince).toBe(since)
})

test.each([
  ['an answer without orders', { message: 'Down' }, 'holds no orders'],
  ['nothing that was ordered', [null, {}, { id: 1, total: '0.00' }], 0],
])('%s makes no documents', async (_, body, expected) => {
  shop = () => [200, body]
  // Both outcomes become one value, the count or the message, which the table can name.
  expect(
    await shopOrders(company, WOO).then(
      ({ made }) => made,
      ({ message }) => message,
    ),
  ).toEqual(typeof expected === 'number' ? expected : expect.stringContaining(expected))
  expect(company.docs).toEqual([])
})

test('a file tells what went abroad without tax, too', async () => {
  const heads = 'Name,Total,Taxes,Shipping Country,Lineitem quantity,Lineitem price,Lineitem sku\n'
  const file = new Blob([heads, '#1,10,0.00,SA,1,10,P-1\n', '#2,10.50,0.50,AE,1,10,P-1\n'])
  // The text "0.00" under Taxes says that no tax was charged, so the country counts. In the second
  // order, the total lifts the price to 10.50, which holds tax of 0.50.
  expect(await shopFile(company, file)).toMatchObject({ made: 2 })
  expect(company.docs.map(doc => coins(totalsOf(company, doc).tax))).toEqual([0, 0.5])
})

test('a file without prices is refused, and what is no number is named', async () => {
  const load = (text: string) => shopFile(company, new Blob([text]))
  await expect(load('Order,SKU,Qty\n7,P-1,1\n')).rejects.toThrow('“Price”')
  // The message has to name the order and the cell, as a user would look for them in the file.
  await expect(load('Order,SKU,Qty,Price\n7,P-1,1,ten\n')).rejects.toThrow('Order 7: “ten” is no number')
  expect(company.docs).toEqual([])
})

test('a clerk takes the prices of the shop, but not those of a file; nobody goes on for another user', async () => {
  const clerk = { ...newUser('Sales'), id: 'clerk', name: 'Clerk', rights: { price: 0 as const } }
  chooseMeta({ login: true, users: [clerk, { ...newUser('Admin'), id: 'admin', name: 'Admin' }] })
  signInAs('clerk')
  // The currency in the cell doesn't stop the number from being read. At 2.50 instead of 10, the
  // price is a change that this user has no right to make.
  const file = new Blob(['Order,SKU,Qty,Price\n7,P-1,1,"AED 2.50"\n'])
  const { refused } = await shopFile(company, file)
  expect(refused.map(({ why }) => why)).toEqual(['Your user cannot change prices'])
  lists(shopify(sale(1)))
  expect(await fetchOrders()).toEqual({ made: 1, refused: [] })
  const late = shopify(sale(2))
  // The user changes while the answer is on its way. The run has to stop before it books the order
  // under the new one.
  shop = () => {
    signInAs('admin')
    return [200, { orders: [late] }]
  }
  await expect(fetchOrders()).rejects.toThrow('Stopped')
  expect(company.docs).toHaveLength(1)
})

test('pages come from the shop alone, and have an end', async () => {
  choose(company, { shopSince: '2026-05-01T00:00:00' })
  // The link leads to another host, and every answer repeats it. Only its query is used, so the
  // second request goes to the shop's own address, and the third would be the same again.
  shop = () => [200, [], '<https://elsewhere.example/orders?page=2>; rel="next"']
  await expect(fetchOrders(WOO)).rejects.toThrow('again and again')
  expect(asked.map(({ url }) => url)).toEqual([
    'https://pens.example/shop/wp-json/wc/v3/orders?per_page=100&after=2026-05-01T00%3A00%3A00',
    'https://pens.example/shop/wp-json/wc/v3/orders?page=2',
  ])
  expect(asked[0]?.headers?.Authorization).toBe(`Basic ${btoa('ck_1:cs_1')}`)
  // A run that fails is logged but leaves the start where it was, so no order is skipped.
  expect(company.settings).toMatchObject({ shopSince: '2026-05-01T00:00:00', shopLog: [{ ok: false }] })
})

test.each([
  [
    'Shopify',
    SHOPIFY,
    (_: ProxyRequest, { pathname, searchParams }: URL): Answer => {
      const variant = (sku: string, inventory_item_id: number) => ({ variants: [{ sku, inventory_item_id }] })
      if (pathname.endsWith('locations.json')) return [200, { locations: [{ id: 9 }] }]
      // The second page is needed to find the map. "i-1" differs from the code I-1 in its case,
      // and the ink counts as missing.
      if (searchParams.get('page_info')) return [200, { products: [variant('M-1', 2), variant('i-1', 3)] }]
      const next = '<https://pens.myshopify.com/x?page_info=2>; rel="next"'
      return [200, { products: [variant('6291041500213', 1)] }, next]
    },
    [{ location_id: 9, inventory_item_id: 2, available: 7 }],
  ],
  [
    'WooCommerce',
    WOO,
    (_: ProxyRequest, { searchParams }: URL): Answer => {
      // The map is a variation, which has a parent. A code that isn't in here gets an empty list,
      // as the ink does.
      const found = { '6291041500213': { id: 1 }, 'M-1': { id: 2, type: 'variation', parent_id: 5 } }
      return [200, [found[searchParams.get('sku') as keyof typeof found] ?? []].flat()]
    },
    [{ manage_stock: true, stock_quantity: 7 }],
  ],
])('%s hears what can be sold, and what it refuses isn’t counted', async (_, connection, answers, sent) => {
  // Less than nothing in stock is sent as 0, and this shop answers that with 422. So the pen is
  // refused, the map is sent and the ink is missing.
  put(company, 'items', { ...(byId(company.items, 'pen') as (typeof items)[0]), openQty: -3 })
  const set: unknown[] = []
  shop = (request, url) => {
    if (request.method === 'GET') return answers(request, url)
    const body = JSON.parse(request.body ?? '')
    set.push(body)
    return [(body.available ?? body.stock_quantity) === 0 ? 422 : 200, {}]
  }
  expect(await shopStock(company, connection)).toEqual({
    sent: 1,
    miss: 1,
    refused: ['Pen: Server answered 422'],
  })
  // The first body is that of the refused pen. The map follows with 7, the whole pieces of 7.9.
  expect(set.slice(1)).toEqual(sent)
  expect(company.settings.shopLog).toMatchObject([{ what: 'stock', ok: true, n: 1, miss: 1 }])
  shop = () => [200, { message: 'Down' }]
  await expect(shopStock(company, connection)).rejects.toThrow('The shop’s answer holds no')
})
