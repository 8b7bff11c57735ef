import type { Company } from '../../core/company'
import type { TaxCat } from '../../core/money/packs'
import { fxRateOn } from '../../core/money/rates'
import { type Doc, type DocLine, docTotals, lineCalc, partLeft, rate, usualTax } from '../../core/trade/documents'
import { num } from '../../core/values/values'
import { rowsOf } from '../../printing/rows'

// An e-invoice has two decimals in every currency, and whoever receives it adds them up. So its amounts are whole coins:
// what rounding leaves over has a place of its own.

/** What an amount comes to in hundredths, halves upwards, without what binary fractions leave. */
export const coins = (amount: number) => Math.round(Number((amount * 100).toFixed(6)))

export interface InvoiceLine {
  line: DocLine
  category: TaxCat
  /** Percent. */
  rate: number
  qty: number
  /** Of one unit, before tax and discount. */
  full: number
  /** Percent. */
  disc: number
  /** In coins, after all discounts. */
  net: number
  /** Not rounded; nothing where the buyer owes it himself. */
  tax: number
}

export interface TaxGroup {
  category: TaxCat
  rate: number
  /** In coins. */
  net: number
  tax: number
}

/** All amounts are in coins. */
export interface InvoiceFigures {
  lines: InvoiceLine[]
  groups: TaxGroup[]
  net: number
  shipping: number
  tax: number
  /** The tax as the document has it. */
  exactTax: number
  /** What takes the sum to what is to be paid: a total of whole units, or the third decimal of a currency. */
  rounding: number
  total: number
}

export const categoryOf = ({ taxCat, tax }: DocLine): TaxCat => taxCat || (num(tax) ? 'S' : 'Z')

/** The lines that sell something. Headings and subtotals only group them. */
export const soldLines = (company: Company, doc: Doc): DocLine[] =>
  rowsOf(company, doc).flatMap(({ line }) => line ?? [])

/** Puts coins that are missing in a sum on its largest part. */
function addUp<Key extends string>(parts: readonly Record<Key, number>[], key: Key, sum: number) {
  const [first] = parts
  if (!first) return
  const largest = parts.reduce((one, other) => (Math.abs(other[key]) > Math.abs(one[key]) ? other : one), first)
  largest[key] += sum - parts.reduce((total, part) => total + part[key], 0)
}

export function invoiceFigures(company: Company, doc: Doc): InvoiceFigures {
  const totals = docTotals(company, doc)
  const { net, tax, total, byRate } = totals
  const exactTax = usualTax(totals)
  // The discount of the document is in its lines.
  const share = partLeft(totals)

  const lines = soldLines(company, doc).map((line): InvoiceLine => {
    const amounts = lineCalc(line, doc.taxInc)
    const [qty, category] = [num(line.qty) || 1, categoryOf(line)]
    const full = amounts.base / qty
    return {
      line,
      category,
      rate: num(line.tax),
      disc: num(line.disc),
      // No price is below zero: what is taken off counts as given back.
      ...(full < 0 ? { qty: -qty, full: -full } : { qty, full }),
      net: coins(amounts.net * share),
      tax: category === 'AE' ? 0 : amounts.tax * share,
    }
  })
  addUp(lines, 'net', coins(net))

  const groups = new Map<string, TaxGroup>()
  const groupOf = (category: TaxCat, rate: number) => {
    const key = `${category}|${rate}`
    const group = groups.get(key) ?? { category, rate, net: 0, tax: coins(byRate[key]?.tax ?? 0) }
    groups.set(key, group)
    return group
  }
  for (const { category, rate, net } of lines) groupOf(category, rate).net += net
  const shipping = coins(num(doc.shipping))
  if (shipping) groupOf('Z', 0).net += shipping
  const taxed = [...groups.values()].filter(({ tax }) => tax)
  addUp(taxed, 'tax', coins(exactTax))

  const sums = {
    net: coins(net),
    shipping,
    tax: taxed.length ? coins(exactTax) : 0,
    total: coins(total - (tax - exactTax)),
  }
  return {
    lines,
    groups: [...groups.values()],
    exactTax,
    ...sums,
    rounding: sums.total - sums.net - sums.shipping - sums.tax,
  }
}

/** What one unit of the document's currency is worth in dirhams, in which tax is reported; nothing where nobody knows. */
export function toDirhams(company: Company, doc: Doc): number | undefined {
  const { currency } = company.settings
  if ((doc.cur || currency) === 'AED') return 1
  const dirham = fxRateOn(company, 'AED', doc.date)
  return dirham && rate(company, doc) / dirham.rate
}
