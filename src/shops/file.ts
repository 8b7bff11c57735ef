/*
 * Reads orders from a sheet that a shop exported and has documents made of them. shopFile takes
 * the rows of the first sheet, fileOrders gathers them by order and turns them into the same
 * ShopOrder that the web shops yield, and takeOrders books those. Columns are found by their
 * headings, so their order doesn't matter. One result object goes through the booking and the log
 * and is returned at the end.
 */
import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { moneyRound } from '../core/money/money'
import { type Cell, readSheets } from '../core/output/sheets'
import { xDate } from '../core/values/dates'
import { groupBy, plainName } from '../core/values/values'
import { numberIn, textOf } from '../imports/cells'
import { isOff, type ShopOrder } from './orders'
import { logOrders, staying, type Taken, takeOrders } from './taking'

/** The columns of the files that shops write: the first one that fits. */
const COLUMNS = {
  id: /^(name|order|order ?(number|id|#))$/,
  date: /created at|order date|^date$/,
  name: /billing name|customer|first name/,
  mail: /^email$/,
  email: /^email$|billing email/,
  phone: /phone/,
  shipping: /^shipping$|shipping total/,
  total: /^(order )?total( amount)?$/,
  tax: /^taxes$|total tax/,
  country: /^shipping country$|country code \(shipping\)/,
  province: /^shipping province$|state code \(shipping\)/,
  cur: /^(order )?currency$/,
  state: /^(order|financial) status$/,
  cancelled: /^cancell?ed at$/,
  qty: /lineitem quantity|^(quantity|qty)$/,
  sku: /lineitem sku|^sku$/,
  item: /lineitem name|product name|^item$/,
  price: /lineitem price|item cost|^price$/,
}
type Field = keyof typeof COLUMNS

/** The orders in the rows of a file, one row for each thing ordered. The first row of an order says the rest of it. */
export function fileOrders([heads = [], ...rows]: readonly (readonly Cell[])[]): ShopOrder[] {
  const names = heads.map(plainName)
  // A column that no heading fits gets -1. Reading a row there gives undefined, so optional fields
  // count as empty.
  const places = Object.fromEntries(
    Object.entries(COLUMNS).map(([field, name]) => [field, names.findIndex(head => name.test(head))]),
  ) as Record<Field, number>
  if (Math.min(places.id, places.qty, places.price) < 0)
    throw new Refusal('The first row has to name the columns “Order”, “Quantity” and “Price”')
  const cell = (row: readonly Cell[] | undefined, field: Field) => row?.[places[field]]
  const orders = groupBy(rows, row => textOf(cell(row, 'id')))
  orders.delete('')
  return [...orders].flatMap(([id, rows]) => {
    const [first] = rows
    const said = (field: Field) => textOf(cell(first, field))
    const figure = (cell: Cell) => {
      const number = numberIn(cell)
      if (Number.isNaN(number)) throw new Refusal(`Order ${id}: “${textOf(cell)}” is no number`)
      return number
    }
    const lines = rows.flatMap(row => {
      // A row with quantity 0 is dropped before its price is read, so text in that price doesn't
      // refuse the file.
      const qty = figure(cell(row, 'qty'))
      const [sku, name] = [textOf(cell(row, 'sku')), textOf(cell(row, 'item'))]
      return qty ? { sku, name, qty, price: figure(cell(row, 'price')) } : []
    })
    if (!lines.length) return []
    const shipping = figure(cell(first, 'shipping'))
    // The total tells what was paid: prices may be without tax, and before discounts.
    const listed = lines.reduce((sum, { qty, price }) => sum + qty * price, 0)
    // Spreads tax and discounts over the prices: with a total of 31.50, no shipping and goods
    // listed at 30, the part is 1.05, and a price of 10 becomes 10.50. Without a total, or with
    // goods listed at 0, prices stay.
    const part = said('total') && listed ? (figure(cell(first, 'total')) - shipping) / listed : 1
    return {
      src: 'file' as const,
      id,
      number: id,
      date: xDate(cell(first, 'date')),
      off: isOff(said('state')) || said('cancelled') !== '',
      name: said('name') || said('mail'),
      email: said('email'),
      phone: said('phone'),
      untaxedTo: said('tax') && !figure(cell(first, 'tax')) ? said('country') : '',
      state: said('province'),
      cur: said('cur').toUpperCase(),
      shipping,
      lines: lines.map(line => ({ ...line, price: moneyRound(line.price * part, 8) })),
    }
  })
}

/** Makes the documents of orders that a shop wrote to a file. */
export async function shopFile(company: Company, file: Blob): Promise<Taken> {
  const taken: Taken = { made: 0, seen: 0, refused: [] }
  const demandStay = staying(company)
  const [[, rows] = ['', []]] = await readSheets(file)
  // The rows are all read before the first order is booked: a bad number in the last one refuses
  // the whole file and leaves no documents.
  await takeOrders(company, fileOrders(rows), taken, demandStay)
  logOrders(company, taken)
  return taken
}
