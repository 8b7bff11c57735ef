import type { Company } from '../core/company'
import { curDec, moneyRound } from '../core/money/money'
import { type DocContent, type DocumentTotals, type ExtraCharge, extraTaxes } from '../core/trade/documents'
import { type Figure, num } from '../core/values'

/** What a tax is a percentage of: the amount before tax, or the total with VAT. */
export type TaxBase = 'sub' | 'total'

declare module '../core/settings' {
  interface Settings {
    /** Whether documents can carry a second tax, such as a municipality fee. */
    tax2Use?: boolean
    tax2n?: string
    tax2r?: Figure
    tax2base?: TaxBase
    /** Whether new documents carry it. */
    tax2Def?: boolean
    tax3Use?: boolean
    tax3n?: string
    tax3r?: Figure
    tax3base?: TaxBase
    tax3Def?: boolean
  }
}

declare module '../core/trade/documents' {
  interface DocContent {
    /** Whether the document carries a second tax, its rate in percent, and its name. */
    tax2on?: boolean
    tax2r?: Figure
    tax2n?: string
    tax2base?: TaxBase
    tax3on?: boolean
    tax3r?: Figure
    tax3n?: string
    tax3base?: TaxBase
  }
}

export function install() {
  extraTaxes.push(
    (company, doc, totals) => {
      const { tax2n, tax2base } = company.settings
      const name = doc.tax2n || tax2n || 'Tax 2'
      return doc.tax2on ? charge(company, doc, totals, 'T2', name, doc.tax2r, doc.tax2base || tax2base) : undefined
    },
    (company, doc, totals) => {
      const { tax3n, tax3base } = company.settings
      const name = doc.tax3n || tax3n || 'Tax 3'
      return doc.tax3on ? charge(company, doc, totals, 'T3', name, doc.tax3r, doc.tax3base || tax3base) : undefined
    },
  )
}

function charge(
  company: Company,
  { cur }: DocContent,
  { net, tax, extra }: DocumentTotals,
  key: string,
  name: string,
  percent: Figure | undefined,
  base: TaxBase = 'total',
): ExtraCharge | undefined {
  const rate = num(percent)
  if (rate <= 0) return
  // One extra tax isn't charged on another.
  const vat = extra.reduce((left, { amount }) => left - amount, tax)
  const amount = (net + (base === 'total' ? vat : 0)) * rate
  return { key, name, rate, amount: moneyRound(amount / 100, curDec(company, cur)) }
}
