import { currentUser, Refusal, right } from '../core/access/access'
import type { Company } from '../core/company'
import { curDec, moneyRound } from '../core/money/money'
import { fxRateOn } from '../core/money/rates'
import { taxName } from '../core/money/region'
import { byId } from '../core/records/records'
import { F, feature } from '../core/settings/features'
import type { PriceList } from '../core/settings/settings'
import { type Item, itemUnits, kitOf, uomF } from '../core/stock/items'
import { isNote, isSale } from '../core/trade/doctypes'
import { type Doc, type DocContent, type DocLine, docTotals, lineBase, lineCalc, rate } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { type Figure, num, plainName } from '../core/values/values'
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
  const steps = (tiers ?? '').split(/[,،]/).map(step => step.split(':').map(num))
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

/** What a supplier asks for an item. Its cost is known without tax, which his prices may include. */
function buyingPrice(company: Company, { taxInc }: DocContent, { cost, price }: Item, tax: Figure): number {
  const known = num(cost)
  if (!known || !taxInc || !num(tax)) return known || num(price)
  return moneyRound(known * (1 + num(tax) / 100), priceDec(company))
}

/** What one base unit costs on a document, in its currency, where it is taxed at `tax` percent. */
export function itemPrice(company: Company, doc: DocContent, item: Item, qty: number, tax: Figure = 0): number {
  const price = isSale(doc) ? priceFor(company, item, qty, partyOf(company, doc)) : buyingPrice(company, doc, item, tax)
  const worth = rate(company, doc)
  return worth === 1 ? price : moneyRound(price / worth, priceDec(company, doc.cur))
}

/** Writes on a line what its item costs, in the line's unit. */
export function proposePrice(company: Company, doc: DocContent, line: DocLine) {
  const item = byId(company.items, line.itemId)
  if (!item) return
  const units = uomF(line)
  const price = itemPrice(company, doc, item, num(line.qty) * units, line.tax)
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

/** The cost of goods follows the tax that is included in the prices of a purchase. */
export function priceByTax(company: Company, doc: DocContent, line: DocLine) {
  if (!isSale(doc) && isProposed(line)) proposePrice(company, doc, line)
}

const isProposed = ({ price, proposed }: DocLine) => proposed !== undefined && num(price) === proposed

/** Refuses another price than the item's to those who may not set one. `why` tells what else than a price is another. */
export function demandPrice(doc: Pick<DocContent, 'type'>, why = '') {
  if (isSale(doc) && !right('price')) throw new Refusal(`Your user cannot change prices${why && ` – ${why}`}`)
}

/** The discount that a line has before anybody types one, in percent: the customer's, or else the item's. */
export const usualDisc = (company: Company, doc: Pick<DocContent, 'type' | 'partyId'>, itemId?: string) =>
  isSale(doc) ? num(partyOf(company, doc)?.disc) || num(byId(company.items, itemId)?.disc) : 0

/** Refuses a discount that the user may not give. */
export function demandDiscount(doc: Pick<DocContent, 'type'>, percent = 0) {
  if (!isSale(doc)) return
  if (!right('discount')) throw new Refusal('Your user cannot give discounts')
  const most = num(currentUser()?.maxDisc)
  if (most && percent > most) throw new Refusal(`Your discount limit is ${most}%`)
}

/** What a typed rate may be above that of the table before the prices that follow from it are others. */
const RATE_ROOM = 1.1

const isTaxed = ({ lines }: Doc) => lines.some(({ tax }) => num(tax))

/** Why a document sells its items for less than the program proposed, though nobody typed a price. */
function whyCheaper(company: Company, doc: Doc, known: readonly Doc[]): string | undefined {
  const { cur, date, taxInc } = doc
  const table = fxRateOn(company, cur, date)?.rate
  const typed = rate(company, doc)
  if (table && typed > table * RATE_ROOM && !known.some(other => other.cur === cur && rate(company, other) === typed))
    return `1 ${cur} is worth ${table} ${company.settings.currency}`
  if (taxInc && isTaxed(doc) && !known.some(other => other.taxInc)) return `they don’t include ${taxName(company)}`
}

const TINY = 1e-6

/** Whether a line comes to less than its item is sold for, because it is measured otherwise: by its weight, for one. */
const isMeasuredLess = ({ items }: Company, line: DocLine) =>
  lineBase(line) < lineBase({ ...line, mode: byId(items, line.itemId)?.mode }) - TINY

/** Whether a line of less than nothing brings goods back. Otherwise it only lowers the total. */
function isReturn({ items }: Company, { itemId, qty }: DocLine): boolean {
  const item = byId(items, itemId)
  return item !== undefined && num(qty) < 0 && (item.track === true || kitOf(item) !== undefined)
}

/** What is taken off a document besides the discounts of its lines: the amount, and how much that is in percent. */
function takenOff(company: Company, doc: Doc): readonly [amount: number, percent: number] {
  const { sub, ldisc, dd } = docTotals(company, doc)
  const lines = isNote(doc) ? [] : doc.lines.filter(line => lineBase(line) < 0 && !isReturn(company, line))
  const less = lines.reduce((sum, line) => sum - lineCalc(line, doc.taxInc).net, 0)
  const off = dd + less + Math.max(-num(doc.shipping), 0)
  return [off, (off / Math.max(sub - ldisc + less, TINY)) * 100]
}

/** A carton at the price of its pieces is no other price, but a kilo at the price of a piece is one. */
const priceOf = (line: DocLine) =>
  [line.itemId ?? '', line.mode || 'qty', moneyRound(num(line.price) / uomF(line), 4)].join(' ')
const discOf = ({ itemId = '', disc }: DocLine) => `${itemId} ${num(disc)}`

const termsOf = (docs: readonly Doc[], term: (line: DocLine) => string) =>
  new Set(docs.flatMap(({ lines }) => lines.map(term)))

/**
 * Refuses to sell for less to those who may not, whichever way the price comes down, and any other price as well. A user
 * may keep what the program proposed, and what he found there: in the stored version, in what the program `gave` him to
 * write on, or in what he filled it from.
 */
export function checkTerms(company: Company, doc: Doc, previous?: Doc, gave?: Doc): undefined {
  if (!gave || !isSale(doc)) return
  const sources = [gave, previous, byId(company.docs, doc.from)].flatMap(other => (other && isSale(other) ? other : []))
  // The same figure is another price in another currency, and where the tax is in it.
  const known = sources.filter(({ cur }) => cur === doc.cur)
  const prices = termsOf(doc.taxInc && isTaxed(doc) ? known.filter(({ taxInc }) => taxInc) : known, priceOf)
  const discounts = termsOf(known, discOf)
  const why = whyCheaper(company, doc, sources)
  for (const line of doc.lines) {
    const { itemId, price, disc } = line
    const isFree = !itemId && !num(price)
    const isAsProposed = !why && isProposed(line) && !isMeasuredLess(company, line)
    if (!isFree && !isAsProposed && !prices.has(priceOf(line))) demandPrice(doc, why)
    const isUsual = !num(disc) || num(disc) === usualDisc(company, doc, itemId)
    if (!isUsual && !discounts.has(discOf(line))) demandDiscount(doc, num(disc))
  }
  const [off, percent] = takenOff(company, doc)
  const isFound = known.some(other => {
    const [most, share] = takenOff(company, other)
    return off <= most + TINY && percent <= share + TINY
  })
  if (off > TINY && !isFound) demandDiscount(doc, percent)
}
