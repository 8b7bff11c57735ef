import type { Company } from '../core/company'
import { inCoins } from '../core/money/money'
import { firstSettings } from '../core/settings/settings'
import { type DocContent, type DocumentTotals, type ExtraCharge, extraTaxes, usualTax } from '../core/trade/documents'
import { type Figure, num } from '../core/values/values'

/** What a tax is a percentage of: the amount before tax, or the total with VAT. */
export type TaxBase = 'sub' | 'total'

declare module '../core/settings/settings' {
  interface Settings {
    /** Whether documents can carry a second tax, such as a municipality fee. */
    tax2Use: boolean
    tax2n: string
    tax2r: Figure
    tax2base: TaxBase
    /** Whether new documents carry it. */
    tax2Def: boolean
    tax3Use: boolean
    tax3n: string
    tax3r: Figure
    tax3base: TaxBase
    tax3Def: boolean
  }
}
firstSettings({
  tax2Use: false,
  tax2n: '',
  tax2r: '',
  tax2base: 'total',
  tax2Def: false,
  tax3Use: false,
  tax3n: '',
  tax3r: '',
  tax3base: 'total',
  tax3Def: false,
})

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
  for (const n of [2, 3] as const) extraTaxes.push((company, doc, totals) => charge(company, doc, totals, n))
}

function charge(company: Company, doc: DocContent, totals: DocumentTotals, n: 2 | 3): ExtraCharge | undefined {
  const { settings } = company
  const rate = num(doc[`tax${n}r`])
  if (!doc[`tax${n}on`] || rate <= 0) return
  const base = doc[`tax${n}base`] || settings[`tax${n}base`]
  // One extra tax isn't charged on another.
  const amount = ((totals.net + (base === 'total' ? usualTax(totals) : 0)) * rate) / 100
  const name = doc[`tax${n}n`] || settings[`tax${n}n`] || `Tax ${n}`
  return { key: `T${n}`, name, rate, amount: inCoins(company, amount, doc.cur) }
}
