import { currentUser, Refusal, right } from '../core/access/access'
import type { Company } from '../core/company'
import { curDec, moneyRound } from '../core/money/money'
import { byId } from '../core/records/records'
import { F, feature } from '../core/settings/features'
import type { PriceList } from '../core/settings/settings'
import { type Item, itemUnits, uomF } from '../core/stock/items'
import { isSale } from '../core/trade/doctypes'
import { type Doc, type DocContent, type DocLine, docTotals, rate } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { num, plainName } from '../core/values/values'
import { partyOf } from './parties'

feature('pricelist', { group: 'Selling', label: 'Price lists / price levels' })

declare module '../core/trade/documents' {
  interface DocLine {
    /** While it is being written: the price that the program put there. Another one was typed or agreed. */
    proposed?: number
  }
}

/** The price from a quantity on, where an item has such: "10:9,50:8". */
function tierPrice({ tiers }: Item, qty: number): number | undefined {
  const steps = (tiers ?? '').split(',').map(step => step.split(':').map(num))
  return steps
    .filter(([from = 0, price = 0]) => from > 0 && price > 0 && from <= qty)
    .sort(([one = 0], [other = 0]) => one - other)
    .at(-1)?.[1]
}

/** The price of an item for a customer, in the company's currency. */
export function priceFor(company: Company, item: Item, qty: number, customer?: Party): number {
  const price = tierPrice(item, qty) ?? num(item.price)
  const list = F(company, 'pricelist') && byId(company.settings.priceLists, customer?.priceList)
  return list ? (list.items[item.id] ?? listedPrice(company, list, price)) : price
}

/** A normal price as a price list changes it. */
export const listedPrice = (company: Company, { pct }: PriceList, price: number) =>
  num(pct) ? moneyRound(price * (1 + num(pct) / 100), priceDec(company)) : price

/** Decimals of a price: a currency without any still has prices with two. */
export const priceDec = (company: Company, cur?: string) => Math.max(curDec(company, cur), 2)

/** What one base unit costs on a document, in its currency. */
export function itemPrice(company: Company, doc: DocContent, item: Item, qty: number): number {
  const price = isSale(doc) ? priceFor(company, item, qty, partyOf(company, doc)) : num(item.cost) || num(item.price)
  const worth = rate(company, doc)
  return worth === 1 ? price : moneyRound(price / worth, priceDec(company, doc.cur))
}

/** Writes on a line what its item costs, in the line's unit. */
export function proposePrice(company: Company, doc: DocContent, line: DocLine) {
  const item = byId(company.items, line.itemId)
  if (!item) return
  const units = uomF(line)
  const price = itemPrice(company, doc, item, num(line.qty) * units)
  line.proposed = units === 1 ? price : moneyRound(price * units, 4)
  line.price = line.proposed
}

/** The price of a line before its unit changed: "carton", typed letter by letter, is a carton again in the end. */
const before = new WeakMap<DocLine, { price: number; units: number; now: number }>()

/** Gives a line another unit of its item. What was typed or agreed for one base unit stays. */
export function setUnit(company: Company, doc: DocContent, line: DocLine, name: string) {
  line.unit = name
  const item = byId(company.items, line.itemId)
  if (!item?.uoms?.length) return
  const units = itemUnits(item).find(({ u }) => plainName(u) === plainName(name))?.f ?? 1
  const was = uomF(line)
  if (units === was) return
  const isUsual = isProposed(line)
  if (units === 1) delete line.uf
  else line.uf = units
  if (isUsual) return proposePrice(company, doc, line)
  const known = before.get(line)
  const first = known?.now === num(line.price) ? known : { price: num(line.price), units: was }
  const now = moneyRound((first.price / first.units) * units, 4)
  before.set(line, { ...first, now })
  if (now) line.price = now
}

/** Another quantity may have another price, but a delivery changes none that was agreed. */
export function priceByQty(company: Company, doc: DocContent, line: DocLine) {
  if (line.agreedTax === undefined && byId(company.items, line.itemId)?.tiers) proposePrice(company, doc, line)
}

/** Item prices follow the currency and its rate. What was typed or agreed stays. */
export function priceByRate(company: Company, doc: DocContent) {
  for (const line of doc.lines) if (isProposed(line)) proposePrice(company, doc, line)
}

const isProposed = ({ price, proposed }: DocLine) => proposed !== undefined && num(price) === proposed

/** Refuses another price than the item's to those who may not set one. */
export function demandPrice(doc: DocContent) {
  if (isSale(doc) && !right('price')) throw new Refusal('Your user cannot change prices')
}

/** The discount that a line has before anybody types one, in percent: the customer's, or else the item's. */
export const usualDisc = (company: Company, doc: Pick<DocContent, 'type' | 'partyId'>, itemId?: string) =>
  isSale(doc) ? num(partyOf(company, doc)?.disc) || num(byId(company.items, itemId)?.disc) : 0

/** Refuses a discount that the user may not give. */
export function demandDiscount(doc: DocContent, percent = 0) {
  if (!isSale(doc)) return
  if (!right('discount')) throw new Refusal('Your user cannot give discounts')
  const most = num(currentUser()?.maxDisc)
  if (most && percent > most) throw new Refusal(`Your discount limit is ${most}%`)
}

/**
 * Refuses prices and discounts of a sale that its user may not set. He may keep what the program proposed, and what he
 * found there: in the stored version, in what the program `gave` him to write on, or in what he filled it from.
 */
export function checkTerms(company: Company, doc: Doc, previous?: Doc, gave?: Doc): undefined {
  if (!gave || !isSale(doc)) return
  // The same figure is another price in another currency.
  const isLike = (other?: Doc): other is Doc => other !== undefined && isSale(other) && other.cur === doc.cur
  const known = [gave, previous, byId(company.docs, doc.from)].filter(isLike)
  /** A carton at the price of its pieces is no other price. */
  const perUnit = (line: DocLine) => moneyRound(num(line.price) / uomF(line), 4)
  const termOf = (line: DocLine, field: 'price' | 'disc') =>
    `${field} ${line.itemId ?? ''} ${field === 'price' ? perUnit(line) : num(line.disc)}`
  const found = new Set(
    known.flatMap(({ lines }) => lines.flatMap(line => [termOf(line, 'price'), termOf(line, 'disc')])),
  )
  for (const line of doc.lines) {
    const { price, disc } = line
    const isFree = !line.itemId && !num(price)
    if (!isFree && !isProposed(line) && !found.has(termOf(line, 'price'))) demandPrice(doc)
    const isUsual = !num(disc) || num(disc) === usualDisc(company, doc, line.itemId)
    if (!isUsual && !found.has(termOf(line, 'disc'))) demandDiscount(doc, num(disc))
  }
  const isOther = (field: 'discount' | 'shipping') => known.every(other => num(other[field]) !== num(doc[field]))
  const { sub, ldisc, dd } = docTotals(company, doc)
  if (dd && isOther('discount')) demandDiscount(doc, (dd / (sub - ldisc)) * 100)
  if (num(doc.shipping) < 0 && isOther('shipping')) demandDiscount(doc)
}
