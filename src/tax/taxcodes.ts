import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { bearsNoTax, packFor, TAX_CATS, type TaxCat } from '../core/money/packs'
import { defaultTaxRate } from '../core/money/region'
import { derivedFor } from '../core/records/derived'
import { whole } from '../core/records/records'
import { changeSettings } from '../core/settings/changesettings'
import { firstSettings } from '../core/settings/settings'
import { hasPrices, isSale } from '../core/trade/doctypes'
import { type Doc, type DocLine, docTotals } from '../core/trade/documents'
import { fdate, today } from '../core/values/dates'
import { num } from '../core/values/values'
import { isBlank } from '../documents/lines'
import { docPos, isIndian } from './gst'

/** Names the tax of lines: it follows from their category and rate. */
export interface TaxCode {
  code: string
  name: string
  cat: TaxCat
  /** Percent, or the standard rate of the day. */
  rate: number | 'std'
  /** The first and the last day on which it is valid; empty where it is open. */
  from?: string
  to?: string
  note?: string
}

/** One that the company made itself. */
export interface OwnTaxCode extends TaxCode {
  rate: number
}

declare module '../core/settings/settings' {
  interface Settings {
    taxCodes: OwnTaxCode[]
  }
}
firstSettings({ taxCodes: [] })

const MOVED = 'Most items moved to 5% / 18% / 40% from 22 Sep 2025'

const INDIAN: readonly TaxCode[] = [
  { code: 'GST0', name: 'GST 0%', cat: 'Z', rate: 0 },
  { code: 'GST5', name: 'GST 5%', cat: 'S', rate: 5 },
  { code: 'GST18', name: 'GST 18%', cat: 'S', rate: 18 },
  { code: 'GST40', name: 'GST 40%', cat: 'S', rate: 40, from: '2025-09-22' },
  { code: 'GST12', name: 'GST 12% (old slab)', cat: 'S', rate: 12, to: '2025-09-21', note: MOVED },
  { code: 'GST28', name: 'GST 28% (old slab)', cat: 'S', rate: 28, to: '2025-09-21', note: MOVED },
  { code: 'EXP', name: 'Export / SEZ (zero-rated)', cat: 'Z', rate: 0 },
  { code: 'EX', name: 'Exempt', cat: 'E', rate: 0 },
  { code: 'NONGST', name: 'Non-GST supply', cat: 'O', rate: 0 },
  { code: 'RCM', name: 'Reverse charge', cat: 'AE', rate: 'std' },
]

/** The codes that come with the country. */
function defaultTaxCodes(company: Company, day: string): readonly TaxCode[] {
  const { noVat, rates, cats } = packFor(company.settings.country)
  if (isIndian(company)) return INDIAN
  if (noVat) return [{ code: 'NT', name: 'No tax', cat: 'O', rate: 0 }]
  const reduced = rates.filter(rate => rate > 0 && rate !== defaultTaxRate(company, day))
  return [
    { code: 'SR', name: 'Standard rated', cat: 'S', rate: 'std' },
    ...reduced.map((rate): TaxCode => ({ code: `R${rate}`, name: `Reduced ${rate}%`, cat: 'S', rate })),
    { code: 'ZR', name: 'Zero-rated', cat: 'Z', rate: 0 },
    { code: 'EX', name: 'Exempt', cat: 'E', rate: 0 },
    ...(cats.includes('AE') ? [{ code: 'RC', name: 'Reverse charge', cat: 'AE', rate: 'std' } as const] : []),
    { code: 'OS', name: 'Out of scope', cat: 'O', rate: 0 },
  ]
}

const codesOf = derivedFor((company: Company, day: string): readonly TaxCode[] => [
  ...defaultTaxCodes(company, day),
  ...company.settings.taxCodes,
])

/** Those of the country, then the company's own. Of several that fit, the first one counts. */
export const taxCodes = (company: Company) => codesOf(company, today())

export const codeRate = (company: Company, { rate }: TaxCode, day: string) =>
  rate === 'std' ? defaultTaxRate(company, day) : rate

export const codeLive = ({ from, to }: TaxCode, day: string) => (!from || day >= from) && (!to || day <= to)

/** "from 22 Sep 2025", "until 21 Sep 2025" or both; empty where it is always valid. */
export const codeTimes = (company: Company, { from, to }: TaxCode) =>
  [from && `from ${fdate(company, from)}`, to && `until ${fdate(company, to)}`].filter(Boolean).join(' ')

/** The code of a line. Where none is valid on its day, it is one that was or will be. */
export function lineCode(company: Company, { tax, taxCat }: Pick<DocLine, 'tax' | 'taxCat'>, day: string) {
  const rate = num(tax)
  const cat = taxCat || (rate ? 'S' : undefined)
  const fitting = taxCodes(company).filter(
    code => (cat ? code.cat === cat : bearsNoTax(code.cat)) && codeRate(company, code, day) === rate,
  )
  return fitting.find(code => codeLive(code, day)) ?? fitting[0]
}

/** The rates that there are today. */
export function liveRates(company: Company): readonly number[] {
  const day = today()
  const live = taxCodes(company).filter(code => codeLive(code, day))
  return [...new Set(live.map(code => codeRate(company, code, day)))]
}

const pricedLines = (doc: Doc) =>
  hasPrices(doc)
    ? doc.lines.map((line, at) => ({ line, name: `Line ${at + 1}` })).filter(({ line }) => !isBlank(line))
    : []

/** Refuses tax where there can be none. What the program made is as it was agreed. */
export function checkTaxes(_: Company, doc: Doc, _previous?: Doc, gave?: Doc): undefined {
  if (!gave) return
  for (const { line, name } of pricedLines(doc)) {
    if (num(line.tax) < 0) throw new Refusal(`${name}: the tax cannot be below 0%`)
    if (line.taxCat && bearsNoTax(line.taxCat) && num(line.tax))
      throw new Refusal(`${name}: ${TAX_CATS[line.taxCat].name} cannot have ${num(line.tax)}% tax`)
  }
}

/** What looks odd about the taxes of a document. It may be right. */
export function taxWarnings(company: Company, doc: Doc): string[] {
  const { taxRateManual, taxLabel } = company.settings
  const warnings = pricedLines(doc).flatMap(({ line, name }) => {
    const code = lineCode(company, line, doc.date)
    if (!code)
      return taxRateManual
        ? []
        : `${name}: ${num(line.tax)}% is not a ${taxLabel || 'tax'} rate in force on ${fdate(company, doc.date)}`
    if (codeLive(code, doc.date)) return []
    return `${name}: code ${code.code} is only valid ${codeTimes(company, code)}${code.note ? ` – ${code.note}` : ''}`
  })
  if (isIndian(company) && hasPrices(doc) && isSale(doc) && docTotals(company, doc).tax > 0 && !docPos(company, doc))
    warnings.push('Place of supply is not set – CGST + SGST assumed. Set it under the customer GSTIN.')
  return warnings
}

/** Changes the company's own codes, and tells the log. */
function store(company: Company, taxCodes: OwnTaxCode[], did: string, detail: string) {
  whole(company, () => {
    changeSettings(company, { taxCodes })
    audit(company, did, detail)
  })
}

export function addTaxCode(company: Company, draft: OwnTaxCode) {
  demand({ edit: 'set' })
  const code = draft.code.trim().toUpperCase()
  const name = draft.name.trim()
  const { cat, rate, from, to } = draft
  if (!/^[A-Z0-9_-]{1,12}$/.test(code) || !name)
    throw new Refusal('Give a short code (letters / numbers) and a name', { field: name ? 'code' : 'name' })
  if (bearsNoTax(cat) && rate) throw new Refusal(`${TAX_CATS[cat].name} must be 0%`)
  if (taxCodes(company).some(other => other.code === code)) throw new Refusal('That code already exists')
  if (from && to && to < from) throw new Refusal('“Until” is before “from”', { field: 'to' })
  const own = company.settings.taxCodes
  store(company, [...own, { code, name, cat, rate, from, to }], 'Tax code added', `${code} ${rate}%`)
}

export function deleteTaxCode(company: Company, code: string) {
  demand({ edit: 'set' })
  const isUsed = company.docs.some(doc => doc.lines.some(line => lineCode(company, line, doc.date)?.code === code))
  if (isUsed) throw new Refusal('Used on documents – set an “until” date instead of deleting')
  const left = company.settings.taxCodes.filter(other => other.code !== code)
  store(company, left, 'Tax code deleted', code)
}

/** Sets the last day on which a code is valid. */
export function endTaxCode(company: Company, code: string, to: string) {
  demand({ edit: 'set' })
  const own = company.settings.taxCodes
  const stored = own.find(other => other.code === code)
  if (!stored) return
  if (stored.from && to && to < stored.from) throw new Refusal('“Until” is before “from”', { field: 'to' })
  const ended = own.map(other => (other.code === code ? { ...other, to } : other))
  store(company, ended, 'Tax code end date', `${code} ${to}`)
}
