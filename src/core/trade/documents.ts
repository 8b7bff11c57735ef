import type { Company } from '../company'
import { collection, marks } from '../kinds/collections'
import { curDec, isForeign, moneyRound } from '../money/money'
import { type Figure, num } from '../values/values'
import { T } from './doctypes'

/** What a document says besides its own identity. */
export interface DocContent {
  /** A key of `T`. */
  type: string
  date: string
  /** When it has to be paid, or until when an offer holds. */
  due?: string
  partyId?: string
  /** The party as it was when the document was made. */
  partyName?: string
  partyAddr?: string
  partyEmail?: string
  partyPhone?: string
  partyTax?: string
  shipTo?: string
  spId?: string
  ref?: string
  /** The company's own fields, by label. */
  extra?: Record<string, string>
  lines: DocLine[]
  /** Amount taken off after the discounts of the lines. */
  discount?: Figure
  shipping?: Figure
  notes?: string
  terms?: string
  payTerm?: string
  shipDate?: string
  shipTerm?: string
  /** Percent of the total to be paid in advance. */
  deposit?: Figure
  /** Why a credit note was given. */
  cnReason?: string
  /** How it is laid out when printed, where that differs from others of its type. */
  layout?: Figure
  stamp?: string
  watermark?: string
  showQR?: boolean
  showSign?: boolean
  cur?: string
  /** What one unit of `cur` is worth in the company's currency. */
  rate?: Figure
  /** Since when it is worth that, and who said so. */
  rateDate?: string
  rateSrc?: string
  /** Whether the prices include the tax. */
  taxInc?: boolean
  /** Whether the total is rounded to a whole unit. */
  round?: boolean
  photos?: { src: string; caption: string }[]
  /** Photos on a printed page. */
  photoLayout?: Figure
  priv?: string
  wh?: string
  cc?: string
  /** Eight marks for special kinds of transactions, "0" or "1" each. */
  ptx?: string
  /** In India, the state that it is supplied to. `true` has another meaning: `atCounter`. */
  pos?: string | true
  /** The supplier sends the goods straight to the customer. */
  dropShip?: boolean
}

/** A sales or purchase document. */
export interface Doc extends DocContent {
  id: string
  number: string
  status?: string
  created?: number
  hl?: string
  uuid?: string
  /** Kept, but not posted. */
  draftOnly?: boolean
  /** Held by an approval rule. */
  appr?: 'pending' | 'rejected'
  /** Taken over from the books of another program as what was still open. */
  opening?: boolean
  /** The document that it was made from. */
  from?: string
  /** The schedule that made it. */
  recurId?: string
  /** What changes replaced, the oldest first. */
  versions?: DocumentVersion[]
}

/** A document as it was before somebody saved it again. */
export interface DocumentVersion {
  /** ISO time of that save, and who it was. */
  at: string
  by: string
  snap: Omit<Doc, 'versions'>
}

const DOC = { type: '', number: '', date: '', partyName: '', lines: [], extra: {}, photos: [] }

collection('docs', {
  one: 'Document',
  many: 'Documents',
  modules: 'sales purch pos',
  apart: true,
  binds: ({ versions, ...doc }) => doc,
  refs: ['docId', 'billId'],
  tell: ['partyName'],
  found: ({ ref, type }) => [ref, T[type]?.n],
  dates: ['date'],
  lacking: DOC,
})
marks('docs', 'hl', 'stamp', 'uuid')

export interface DocLine {
  /** Nothing for a line written by hand. */
  itemId?: string
  desc?: string
  spec?: string
  unit?: string
  /** Base units in one unit of the line; 1 when missing. */
  uf?: Figure
  /** What the price is for: a piece, its length × width × height or their sum, or its weight. */
  mode?: 'qty' | 'dim' | 'dimsum' | 'weight'
  qty: Figure
  l?: Figure
  w?: Figure
  h?: Figure
  weight?: Figure
  price?: Figure
  /** Percent. */
  disc?: Figure
  /** Percent. */
  tax?: Figure
  /** On a delivery paper, which has no tax: the one that was agreed before, together with the price. */
  agreedTax?: Figure
  /** Standard, zero-rated, exempt, out of scope, or reverse charge: the customer owes the tax himself. */
  taxCat?: 'S' | 'Z' | 'E' | 'O' | 'AE'
  wh?: string
  batch?: string
  exp?: string
  /** A date or anything else, and the number of a delivery. */
  ldate?: string
  lref?: string
  /** What else the company wants to note: `lineInfo2` and `lineInfo3` of its settings name them. */
  inf2?: string
  inf3?: string
}

/** A deleted document with its payments. */
export interface BinEntry extends Doc {
  deletedAt: string
  _payments: object[]
}

collection('bin', {
  one: 'Deleted doc',
  many: 'Deleted docs',
  modules: 'sales purch pos',
  unbooked: true,
  apart: true,
  dates: [],
  lacking: { ...DOC, _payments: [] },
})

export interface DocTemplate {
  id: string
  name: string
  type: string
  snap: Partial<DocContent>
}

collection('templates', {
  one: 'Template',
  many: 'Templates',
  modules: 'auto sales purch',
  unbooked: true,
  fixed: ['type'],
  lacking: { type: 'TI', snap: {} },
})

/** Makes documents or expenses by itself. */
export interface RecurringRule {
  id: string
  kind: 'doc' | 'exp'
  name: string
  freq: 'monthly' | 'weekly' | 'daily'
  every: number
  next: string
  end: string
  active: boolean
  /** How many it has made. */
  count: number
  log: string[]
  snap: object
}

collection('recurring', {
  one: 'Repeat document',
  many: 'Repeat documents',
  modules: 'auto sales purch',
  unbooked: true,
  // What it made stays.
  loose: true,
  dates: [],
  fixed: ['kind', 'freq', 'count'],
  lacking: { kind: 'doc', every: 1, log: [], snap: {} },
})

/** The amounts of a line, in the document's currency. */
export interface LineAmounts {
  /** Before discount and tax. */
  base: number
  disc: number
  net: number
  tax: number
  gross: number
}

export interface DocumentTotals {
  /** All lines before discount and tax. */
  sub: number
  /** Discounts of the lines. */
  ldisc: number
  /** Discount of the document. */
  dd: number
  disc: number
  net: number
  taxable: number
  tax: number
  /** Tax that the customer owes himself: worked out, not charged. */
  rc: number
  /** What rounding to a whole unit added. */
  round: number
  total: number
  qty: number
  wt: number
  /** By tax category and rate, "S|5"; not rounded. */
  byRate: Record<string, { net: number; tax: number }>
  /** Taxes besides the usual one; `tax` and `total` include them. */
  extra: ExtraCharge[]
}

export interface ExtraCharge {
  key: string
  name: string
  rate: number
  amount: number
}

/** Taxes besides the usual one, in their order. Each answers nothing where the document doesn't carry it. */
export const extraTaxes: ((company: Company, doc: DocContent, totals: DocumentTotals) => ExtraCharge | undefined)[] = []

/** The amount of a line before discount and tax. */
export function lineBase({ mode, qty, price, l, w, h, weight }: DocLine): number {
  if (mode === 'dim') return num(qty) * (num(l) || 1) * (num(w) || 1) * (num(h) || 1) * num(price)
  if (mode === 'dimsum') return num(qty) * (num(l) + num(w) + num(h)) * num(price)
  return num(qty) * (mode === 'weight' ? num(weight) : 1) * num(price)
}

/** `taxInc`: the price includes the tax. */
export function lineCalc(line: DocLine, taxInc?: boolean): LineAmounts {
  const share = num(line.tax) / 100
  const untaxed = taxInc ? 1 / (1 + share) : 1
  const full = lineBase(line)
  const off = (full * num(line.disc)) / 100
  const base = full * untaxed
  const disc = off * untaxed
  const net = base - disc
  const tax = net * share
  return { base, disc, net, tax, gross: taxInc ? full - off : net + tax }
}

/** Lines that nobody filled in are neither stored nor printed. */
export const filledLines = ({ lines }: DocContent) =>
  lines.filter(({ desc, itemId, price, spec }) => `${desc ?? ''}${spec ?? ''}`.trim() || itemId || num(price))

/** What a line comes to in its last column. */
export function lineAmount({ taxInc }: DocContent, line: DocLine): number {
  const { net, gross } = lineCalc(line, taxInc)
  return taxInc ? gross : net
}

/** The usual tax of a document, without those that stand beside it. */
export const usualTax = ({ tax, extra }: Pick<DocumentTotals, 'tax' | 'extra'>) =>
  extra.reduce((left, { amount }) => left - amount, tax)

/** The part of each line that the discount of the document leaves. */
export const partLeft = ({ sub, ldisc, net }: DocumentTotals) => (sub - ldisc > 0 ? net / (sub - ldisc) : 1)

/** What every screen, printout and ledger takes a document's amounts from. */
export function docTotals(company: Company, doc: DocContent): DocumentTotals {
  const totals = ownTotals(company, doc)
  for (const charge of extraTaxes) {
    const extra = charge(company, doc, totals)
    if (!extra) continue
    const decimals = curDec(company, doc.cur)
    totals.extra.push(extra)
    totals.byRate[`${extra.key}|${extra.rate}`] = { net: 0, tax: extra.amount }
    totals.tax = moneyRound(totals.tax + extra.amount, decimals)
    totals.total = moneyRound(totals.total + extra.amount, decimals)
  }
  return totals
}

function ownTotals(company: Company, doc: DocContent): DocumentTotals {
  const { lines, taxInc } = doc
  const byRate: DocumentTotals['byRate'] = {}
  let sub = 0
  let ldisc = 0
  let tax = 0
  let rc = 0
  let qty = 0
  let wt = 0
  let taxed: { line: DocLine; sums: { net: number; tax: number } } | undefined
  for (const line of lines) {
    const amounts = lineCalc(line, taxInc)
    // Most lines are taxed like the one before, and making the key would take as long as all the rest.
    if (taxed?.line.tax !== line.tax || taxed?.line.taxCat !== line.taxCat || !taxed)
      taxed = { line, sums: sumsOf(byRate, line) }
    taxed.sums.net += amounts.net
    sub += amounts.base
    ldisc += amounts.disc
    qty += num(line.qty)
    wt += num(line.qty) * num(line.weight)
    if (isReverse(line)) rc += amounts.tax
    else {
      taxed.sums.tax += amounts.tax
      tax += amounts.tax
    }
  }

  // A discount of the document lowers the tax of every line by the same part.
  const full = sub - ldisc
  const dd = Math.min(num(doc.discount), Math.max(full, 0))
  let net = full - dd
  const part = full > 0 ? net / full : 1
  tax *= part
  rc *= part
  for (const key in byRate) {
    const rate = byRate[key] as { net: number; tax: number }
    rate.net *= part
    rate.tax *= part
  }

  const { taxRound } = company.settings
  if (taxRound !== 'none') {
    const decimals = curDec(company, doc.cur)
    // Where prices include the tax, the amount with tax is rounded and the net takes up the difference.
    const gross = net + tax
    if (taxRound === 'line')
      tax = lines.reduce(
        (total, line) => total + (isReverse(line) ? 0 : moneyRound(lineCalc(line, taxInc).tax * part, decimals)),
        0,
      )
    tax = moneyRound(tax, decimals)
    rc = moneyRound(rc, decimals)
    net = taxInc ? moneyRound(gross, decimals) - tax : moneyRound(net, decimals)
  }

  const exact = net + tax + num(doc.shipping)
  const total = doc.round ? Math.round(exact) : exact
  const disc = ldisc + dd
  return { sub, ldisc, dd, disc, net, taxable: net, tax, rc, round: total - exact, total, qty, wt, byRate, extra: [] }
}

/** Where the amounts of a line are added up by category and rate. */
function sumsOf(byRate: DocumentTotals['byRate'], { tax, taxCat }: DocLine) {
  const percent = num(tax)
  const key = `${taxCat || (percent ? 'S' : 'Z')}|${percent}`
  byRate[key] ??= { net: 0, tax: 0 }
  return byRate[key]
}

/** Whether the customer owes the tax on a line himself. */
export const isReverse = ({ taxCat }: DocLine) => taxCat === 'AE'

/** What one unit of the document's currency is worth in the company's. */
export const rate = (company: Company, { cur, rate }: DocContent) => (isForeign(company, cur) ? num(rate) || 1 : 1)

/** The total in the company's currency. */
export const baseTotal = (company: Company, doc: DocContent) => docTotals(company, doc).total * rate(company, doc)

/** Whether it was sold at the counter: the goods are gone and paid, whatever anybody thinks of it. */
export const atCounter = ({ pos }: DocContent) => pos === true

export type Held = 'cancelled' | 'draft' | 'pending' | 'rejected'

/** Why a document doesn't count in the books, in stock and in balances: its status in lists. Nothing where it counts. */
export function heldAs({ draftOnly, status, appr }: Doc): Held | undefined {
  if (status === 'cancelled') return 'cancelled'
  return draftOnly ? 'draft' : appr
}

export const live = (doc: Doc) => !heldAs(doc)

/** Whether it counts in sales, purchases and tax as well. */
export const inTurnover = (doc: Doc) => live(doc) && !doc.opening
