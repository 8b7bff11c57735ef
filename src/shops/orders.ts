import { moneyRound } from '../core/money/money'
import { num } from '../core/values/values'

/** An order from any shop. Amounts are what the customer paid, with the tax in them. */
export interface ShopOrder {
  src: 'shopify' | 'woo' | 'file'
  id: string
  /** No other order has it, in no shop: WooCommerce counts the ids of each shop from 1. */
  key?: string
  /** What people call it. */
  number: string
  date: string
  /** When it was made, in ms. */
  at?: number
  /** Cancelled, failed or paid back: nothing was sold. */
  off: boolean
  name: string
  email: string
  phone: string
  /** The country that it goes to, where the shop charged no tax. */
  untaxedTo?: string
  /** The letters of the state that it goes to, such as "KA". */
  state?: string
  cur?: string
  /** Freight without tax. What is taxed stands among the lines. */
  shipping: number
  lines: ShopLine[]
}

export interface ShopLine {
  sku: string
  name: string
  qty: number
  price: number
}

/** What a shop answers is anybody's guess. */
type Json = Record<string, unknown>
const listIn = (value: unknown): Json[] => (Array.isArray(value) ? value.map(Object) : [])
const textIn = (value: unknown) => String(value ?? '').trim()
const sumOf = (rows: unknown, key: string) => listIn(rows).reduce((sum, row) => sum + num(row[key]), 0)

/** The states of orders by which nothing was sold, as shops and their files write them. */
export const isOff = (state: unknown) =>
  /^(wc-)?(cancell?ed|failed|refunded|voided|trash|checkout-draft)$/i.test(textIn(state))

/** Something that was paid for, as a line. Prices keep what it takes to come to the same amount again. */
const paidLine = (sku: unknown, name: string, qty: unknown, paid: number): ShopLine => ({
  sku: textIn(sku),
  name,
  qty: num(qty) || 1,
  price: moneyRound(paid / (num(qty) || 1), 8),
})

interface Freight {
  name: string
  paid: number
  tax: number
}

/** Freight, and whatever else makes up the total: a tip, for one. */
function withRest(goods: ShopLine[], freight: Freight[], total: unknown): Pick<ShopOrder, 'shipping' | 'lines'> {
  const taxed = freight.filter(({ tax }) => tax)
  const shipping = moneyRound(
    freight.reduce((sum, { paid, tax }) => (tax ? sum : sum + paid), 0),
    6,
  )
  const lines = [...goods, ...taxed.map(({ name, paid }) => paidLine('', name, 1, paid))]
  const known = lines.reduce((sum, { qty, price }) => sum + qty * price, shipping)
  const rest = total === undefined ? 0 : moneyRound(num(total) - known, 3)
  if (rest) lines.push(paidLine('', rest > 0 ? 'Other charges' : 'Discount', 1, rest))
  return { shipping, lines }
}

export function shopifyOrder(order: Json): ShopOrder {
  const { id, created_at, email, phone, currency, taxes_included, total_price, cancelled_at, financial_status } = order
  const customer = Object(order.customer)
  const billing = Object(order.billing_address)
  const address = Object(order.shipping_address ?? billing)
  const taxOf = ({ tax_lines }: Json) => sumOf(tax_lines, 'price')
  const paidFor = (line: Json, qty: number) =>
    num(line.price) * qty - sumOf(line.discount_allocations, 'amount') + (taxes_included ? 0 : taxOf(line))
  const goods = listIn(order.line_items)
  const freight = listIn(order.shipping_lines)
  const isTaxed = [...goods, ...freight].some(taxOf)
  return {
    src: 'shopify',
    id: textIn(id),
    number: textIn(order.name),
    date: textIn(created_at).slice(0, 10),
    at: Date.parse(textIn(created_at)),
    off: Boolean(cancelled_at) || isOff(financial_status),
    name:
      `${textIn(customer.first_name)} ${textIn(customer.last_name)}`.trim() ||
      textIn(billing.name) ||
      textIn(email) ||
      'Online customer',
    email: textIn(email),
    phone: textIn(phone),
    untaxedTo: isTaxed ? '' : textIn(address.country_code),
    state: textIn(address.province_code),
    cur: textIn(currency),
    ...withRest(
      goods.map(line => {
        const name = [line.title, line.variant_title].map(textIn).filter(Boolean).join(' – ')
        return paidLine(line.sku, name, line.quantity, paidFor(line, num(line.quantity) || 1))
      }),
      freight.map(line => ({ name: textIn(line.title) || 'Shipping', paid: paidFor(line, 1), tax: taxOf(line) })),
      total_price,
    ),
  }
}

export function wooOrder(order: Json): ShopOrder {
  const { id, number, date_created, date_created_gmt, status, currency, shipping_total, shipping_tax, total } = order
  const billing = Object(order.billing)
  const address = Object(order.shipping).country ? Object(order.shipping) : billing
  const paidFor = ({ total, total_tax }: Json) => num(total) + num(total_tax)
  const freight = num(shipping_total) + num(shipping_tax)
  return {
    src: 'woo',
    id: textIn(id),
    key: textIn(order.order_key),
    number: `#${textIn(number) || textIn(id)}`,
    date: textIn(date_created).slice(0, 10),
    at: Date.parse(`${textIn(date_created_gmt)}Z`),
    off: isOff(status),
    name: `${textIn(billing.first_name)} ${textIn(billing.last_name)}`.trim() || 'Online customer',
    email: textIn(billing.email),
    phone: textIn(billing.phone),
    untaxedTo: num(order.total_tax) ? '' : textIn(address.country),
    state: textIn(address.state),
    cur: textIn(currency),
    ...withRest(
      [
        ...listIn(order.line_items).map(line => paidLine(line.sku, textIn(line.name), line.quantity, paidFor(line))),
        ...listIn(order.fee_lines).map(line => paidLine('', textIn(line.name), 1, paidFor(line))),
      ],
      freight ? [{ name: 'Shipping', paid: freight, tax: num(shipping_tax) }] : [],
      total,
    ),
  }
}
