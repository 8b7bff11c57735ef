import type { Company } from '../core/company'
import { bearsNoTax } from '../core/money/packs'
import { defaultTaxRate, rateOn } from '../core/money/region'
import { byId } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import type { Item } from '../core/stock/items'
import { batchList } from '../core/stock/stock'
import { hasPrices, isSale } from '../core/trade/doctypes'
import type { DocContent, DocLine } from '../core/trade/documents'
import { num } from '../core/values/values'
import { partyOf } from './parties'
import { priceByTax, proposePrice, usualDisc } from './prices'
import { EXPORT, isMarked, withMark } from './settings/marks'

declare module '../core/settings/settings' {
  interface Settings {
    /** Whether the quantity of a new line is left to the user. */
    defQtyEmpty: boolean
    /** Whether lines have a date and a delivery number of their own, and what that number is called. */
    lineDateRef: boolean
    ebLineRefLabel: string
    /** What else lines have. */
    lineInfo2: string
    lineInfo3: string
  }
}
firstSettings({ defQtyEmpty: false, lineDateRef: false, ebLineRefLabel: '', lineInfo2: '', lineInfo3: '' })

export const blankLine = (company: Company, doc: DocContent): DocLine => ({
  itemId: '',
  desc: '',
  spec: '',
  unit: 'pcs',
  mode: 'qty',
  qty: company.settings.defQtyEmpty ? '' : 1,
  l: '',
  w: '',
  h: '',
  weight: '',
  price: 0,
  disc: usualDisc(company, doc),
  ...lineTax(company, doc),
})

/** Whether nobody has written anything on a line yet. */
export const isBlank = ({ desc, itemId }: DocLine) => !desc && !itemId

type Addressed = Pick<DocContent, 'type' | 'partyId'>

const treatment = (company: Company, doc: Addressed) => (isSale(doc) && partyOf(company, doc)?.vatTreat) || ''

/** Customers abroad pay no tax here. */
export const isExport = (company: Company, doc: DocContent) => ['export', 'gcc'].includes(treatment(company, doc))

/** What some customers buy is an export without anybody saying so. */
const isUsualExport = (company: Company, doc: Addressed) => treatment(company, doc) === 'export'

/** The marks of a new document. */
export const usualMarks = (company: Company, doc: Addressed) => withMark({}, EXPORT, isUsualExport(company, doc))

/** Any sale may be marked as an export. */
const isUntaxed = (company: Company, doc: DocContent) =>
  isExport(company, doc) || (isSale(doc) && isMarked(doc, EXPORT))

/** How something is taxed where nothing else was agreed. */
function usualTax(company: Company, doc: DocContent, item?: Item): Pick<DocLine, 'tax' | 'taxCat'> {
  if (isUntaxed(company, doc)) return { tax: 0, taxCat: 'Z' }
  const tax = rateOn(company, item?.tax, doc.date)
  return { tax, taxCat: item && (num(tax) ? 'S' : 'Z') }
}

/** The same for something new on a document. Delivery papers carry no tax. */
export const lineTax = (company: Company, doc: DocContent, item?: Item) => ({
  ...usualTax(company, doc, item),
  ...(!hasPrices(doc) && { tax: 0 }),
})

/** What stays on a line when another item is chosen; the rest belonged to the one before. */
const KEPT: readonly string[] = 'qty l w h disc wh ldate lref inf2 inf3'.split(' ')

/** The discount that an item brought to a line goes with it. What was typed stays. */
export function setUsualDisc(company: Company, doc: DocContent, line: DocLine, before?: string) {
  if (num(line.disc) === usualDisc(company, doc, before)) line.disc = usualDisc(company, doc, line.itemId)
}

/** `before` is the item whose place it takes. */
export function itemToLine(company: Company, doc: DocContent, line: DocLine, item: Item, before = line.itemId) {
  for (const key of Object.keys(line)) if (!KEPT.includes(key)) delete line[key as keyof DocLine]
  Object.assign(line, {
    itemId: item.id,
    desc: item.name,
    spec: item.spec ?? '',
    unit: item.unit ?? '',
    mode: item.mode || 'qty',
    weight: item.weight ?? '',
    ...lineTax(company, doc, item),
  })
  setUsualDisc(company, doc, line, before)
  proposePrice(company, doc, line)
}

/** A batch that is known brings its expiry date, and takes it along when it was only the beginning of another name. */
export function batchChanged(company: Company, line: DocLine, before: string) {
  const batches = batchList(company, line.itemId ?? '')
  const expiryOf = (name?: string) => batches.find(({ batch }) => batch === name)?.exp
  const isBorrowed = line.exp && line.exp === expiryOf(before)
  line.exp = expiryOf(line.batch) || (isBorrowed ? '' : line.exp)
}

/** Gives a line another tax category. */
export function setTaxCat(company: Company, doc: DocContent, line: DocLine, taxCat: DocLine['taxCat']) {
  line.taxCat = taxCat
  if (bearsNoTax(taxCat)) line.tax = 0
  else if (!num(line.tax)) line.tax = defaultTaxRate(company, doc.date)
  priceByTax(company, doc, line)
}

/** Lines at the usual tax follow the day of their document. Answers how many of them changed. */
export function retaxFor(company: Company, doc: DocContent, before: string): number {
  const [old, now] = [before, doc.date].map(day => defaultTaxRate(company, day))
  if (old === now || !hasPrices(doc)) return 0
  const usual = doc.lines.filter(({ tax, taxCat }) => num(tax) === old && (taxCat || 'S') === 'S')
  for (const line of usual) {
    line.tax = now
    priceByTax(company, doc, line)
  }
  return usual.length
}

/** Taxes the lines of a document anew where its type or its party is another than before. */
export function retax(company: Company, doc: DocContent, before: DocContent) {
  // The mark of an export comes and goes with the customer.
  const isAbroad = isUsualExport(company, doc)
  if (isAbroad !== isUsualExport(company, before)) doc.ptx = withMark(doc, EXPORT, isAbroad)
  const isOther = isUntaxed(company, doc) || isUntaxed(company, before)
  if (!isOther && hasPrices(doc) === hasPrices(before)) return
  for (const line of doc.lines) {
    const usual = usualTax(company, doc, byId(company.items, line.itemId))
    const agreed = hasPrices(before) ? num(line.tax) : line.agreedTax
    if (isOther) Object.assign(line, usual)
    else line.tax = agreed ?? (bearsNoTax(line.taxCat) ? 0 : usual.tax)
    delete line.agreedTax
    priceByTax(company, doc, line)
    if (hasPrices(doc)) continue
    if (agreed !== undefined) line.agreedTax = line.tax
    line.tax = 0
  }
}
