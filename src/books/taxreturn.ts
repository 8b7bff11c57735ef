import type { Company } from '../core/company'
import { derivedFrom } from '../core/records/derived'
import { T } from '../core/trade/doctypes'
import { type Doc, docTotals, rate, usualTax } from '../core/trade/documents'
import { purchNet, salesNet, spendingIn, turnover } from '../core/trade/turnover'
import type { Period } from '../core/values/periods'
import { num } from '../core/values/values'

// What the usual tax of a period comes to, in the company's currency: what its ledgers say of the same days.

const NOTHING = {
  /** Sales with tax, without that. */
  stdSales: 0,
  /** Sales without tax. */
  zeroSales: 0,
  outTax: 0,
  /** Credit notes. */
  cnNet: 0,
  cnTax: 0,
  /** Tax on purchases that the company owes itself, in place of its supplier. It gets it back as input tax. */
  rcTax: 0,
  /** Purchase bills. */
  purNet: 0,
  purTax: 0,
  /** Purchase returns. */
  prNet: 0,
  prTax: 0,
  /** Other spending with tax. */
  expNet: 0,
  expTax: 0,
}
export type TaxAmounts = typeof NOTHING

export interface VatFigures extends TaxAmounts {
  /** What can be recovered. */
  inTax: number
  /** What has to be paid; below zero it is refunded. */
  net: number
}

/** What the figures follow from. Each adds the amounts of its records. */
export const taxSources: ((company: Company, period: Period, add: (amounts: Partial<TaxAmounts>) => void) => void)[] = [
  (company, period, add) => {
    const { sales, purchases } = turnover(company, period)
    for (const doc of sales) add(soldOn(company, doc))
    for (const doc of purchases) add(boughtOn(company, doc))
  },
  (company, { from, to }, add) => {
    for (const { net, tax } of spendingIn(company, from, to)) if (tax) add({ expNet: net, expTax: tax })
  },
]

/** Of a document, in its own currency: the usual tax, what its buyer owes himself, and what bears no tax. */
const taxOf = derivedFrom(
  () => [],
  (company, doc: Doc) => {
    const totals = docTotals(company, doc)
    const { rc, net, byRate } = totals
    const rates = Object.entries(byRate)
    const isTaxed = rates.some(([, { net, tax }]) => net && tax)
    const untaxed = rates.reduce((sum, [, rate]) => sum + (rate.tax ? 0 : rate.net), 0)
    // What rounding left belongs to what is taxed.
    return { tax: usualTax(totals), rc, untaxed: isTaxed ? untaxed : net }
  },
)

function soldOn(company: Company, doc: Doc): Partial<TaxAmounts> {
  const factor = rate(company, doc)
  const { tax, untaxed } = taxOf(company, doc)
  const net = salesNet(company, doc)
  if ((T[doc.type]?.sale ?? 0) < 0) return { cnNet: -net, cnTax: tax * factor }
  // Shipping bears no tax.
  const free = (untaxed + num(doc.shipping)) * factor
  return { stdSales: net - free, zeroSales: free, outTax: tax * factor }
}

function boughtOn(company: Company, doc: Doc): Partial<TaxAmounts> {
  const factor = rate(company, doc)
  const { tax, rc } = taxOf(company, doc)
  const net = purchNet(company, doc)
  const recovered = (tax + rc) * factor
  return (T[doc.type]?.buy ?? 0) < 0
    ? { prNet: -net, prTax: recovered, rcTax: -rc * factor }
    : { purNet: net, purTax: recovered, rcTax: rc * factor }
}

export function vatFigures(company: Company, period: Period): VatFigures {
  const found = { ...NOTHING }
  for (const source of taxSources)
    source(company, period, amounts => {
      for (const name in amounts) found[name as keyof TaxAmounts] += amounts[name as keyof TaxAmounts] ?? 0
    })
  const inTax = found.purTax + found.expTax - found.prTax
  return { ...found, inTax, net: found.outTax - found.cnTax + found.rcTax - inTax }
}
