import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { inCoins } from '../core/money/money'
import { rateOn } from '../core/money/region'
import { derived } from '../core/records/derived'
import { plainLetters, seeker } from '../core/records/find'
import { byId } from '../core/records/records'
import type { Item } from '../core/stock/items'
import { FIRST_WAREHOUSE } from '../core/stock/warehouses'
import { type DocContent, docTotals } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { given } from '../core/values/given'
import { type Figure, num } from '../core/values/values'
import { defSale } from '../documents/making'
import { partySnap } from '../documents/parties'
import { priceFor } from '../documents/prices'

/** What a customer takes, with the price that it had when it was put there. */
export interface CartLine {
  itemId: string
  name: string
  qty: number
  price: number
  /** Percent. */
  tax: Figure
  unit: string
}

/** A sale that is being rung up. */
export interface PosSale {
  cart: CartLine[]
  /** Id of the customer; nobody for who walks in. */
  cust: string
  /** Percent taken off every line. */
  disc: Figure
  wh?: string
}

export const newSale = (): PosSale => ({ cart: [], cust: '', disc: 0 })

/** Types of documents that post a sale. */
export const POS_TYPES = ['TI', 'INV']

/** What a sale at the counter makes. A type that posts none counts as the company's everyday one. */
export function posType(company: Company): string {
  const type = company.settings.pos.type || 'TI'
  return POS_TYPES.includes(type) ? type : defSale(company)
}

const customerOf = (company: Company, { cust }: PosSale) => byId(company.customers, cust)

export function setQty(line: CartLine, qty: number) {
  if (!(qty >= 0)) throw new Refusal('This is no quantity')
  line.qty = qty
}

/** Once more of the same leaves the price as it was. */
export function addToCart(company: Company, sale: PosSale, { id, name, tax, unit = '' }: Item, qty = 1) {
  const known = sale.cart.find(({ itemId }) => itemId === id)
  if (known) return setQty(known, known.qty + qty)
  const item = byId(company.items, id) as Item
  const price = priceFor(company, item, 1, customerOf(company, sale))
  const line = { itemId: id, name, qty: 0, price, tax: rateOn(company, tax, today()), unit }
  setQty(line, qty)
  sale.cart.push(line)
}

const sought = derived(({ items }: Company) =>
  items.map(item => ({ item, text: plainLetters([item.name, item.code, item.sku].filter(Boolean).join(' ')) })),
)

/** The items of a category, or all, that hold every word that somebody typed. */
export function findItems(company: Company, category = '', typed = ''): readonly Item[] {
  if (!category && !typed.trim()) return company.items
  const fits = seeker(typed)
  return sought(company).flatMap(({ item, text }) =>
    (!category || item.category === category) && fits(text) ? item : [],
  )
}

export const categories = derived(({ items }: Company) => [...new Set(items.flatMap(({ category }) => category || []))])

/** The document that a sale becomes. What nobody took isn't on it. */
export function contentOf(company: Company, sale: PosSale): Partial<DocContent> & DocContent {
  const { settings } = company
  const date = today()
  const customer = customerOf(company, sale)
  return {
    ...(customer ? partySnap(date, customer) : { partyName: given('Walk-in customer') }),
    type: posType(company),
    date,
    due: date,
    shipTo: '',
    payTerm: '',
    ref: 'POS',
    cur: settings.currency,
    rate: 1,
    taxInc: settings.taxInclusive,
    round: false,
    wh: sale.wh || FIRST_WAREHOUSE,
    lines: sale.cart.flatMap(({ itemId, name, unit, qty, price, tax }) =>
      qty
        ? {
            itemId,
            desc: name,
            spec: '',
            unit,
            mode: 'qty',
            qty,
            price,
            disc: num(sale.disc),
            tax,
            taxCat: num(tax) ? 'S' : 'Z',
          }
        : [],
    ),
    notes: settings.pos.footer,
    terms: '',
    stamp: 'PAID',
    showQR: false,
    showSign: false,
    ptx: '',
  }
}

/** Its total in whole coins is what the customer pays. */
export function posTotals(company: Company, sale: PosSale) {
  const totals = docTotals(company, contentOf(company, sale))
  return { ...totals, total: inCoins(company, totals.total) }
}
