import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { type ExchangeRate, readRate, storeRates } from '../../core/money/rates'
import { whole } from '../../core/records/records'
import { xDate } from '../../core/values/dates'

/** The cells of a line. Only where nothing else parts them, commas do: otherwise these stand before decimals. */
function cellsOf(line: string): string[] {
  const bare = line.replace(/"[^"]*"/g, '')
  const mark = [';', '\t'].find(mark => bare.includes(mark)) ?? ','
  const cells = line.match(new RegExp(`("([^"]|"")*"|[^${mark}])+|(?<=^|${mark})(?=${mark}|$)`, 'g')) ?? []
  return cells.map(cell =>
    cell
      .trim()
      .replace(/^"(.*)"$/, '$1')
      .replaceAll('""', '"')
      .trim(),
  )
}

/** A rate as any country writes it. One mark parts the decimals, 3,672 too; where there are more, the last kind does. */
function rateIn(text: string): number {
  const [point, comma] = [text.lastIndexOf('.'), text.lastIndexOf(',')]
  const plain = comma > point ? text.replaceAll('.', '').replace(',', '.') : text.replaceAll(',', '')
  return /^\d*\.?\d+$/.test(plain) ? Number(plain) : Number.NaN
}

/** Adds the rates of a text file: date, currency, rate and, if it says so, where that is from. */
export function importRates(company: Company, text: string, file: string): { added: number; skipped: number } {
  const rows = text
    .replace(/^\uFEFF/, '')
    .split(/\r?\n/)
    .map(cellsOf)
  const entries: ExchangeRate[] = []
  let skipped = 0
  for (const [at, [date = '', cur = '', rate = '', src = '', ...more]] of rows.entries()) {
    if (!cur || !rate || (!at && /date/i.test(date))) continue
    // Figures behind the rate are most likely its decimals.
    const isUnclear = more.length > 0 || /^\d+$/.test(src)
    try {
      if (isUnclear) throw new Refusal('Unclear')
      entries.push(readRate(company, { date: xDate(date), cur, rate: rateIn(rate), src: src || `import ${file}` }))
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      skipped++
    }
  }
  if (entries.length)
    whole(company, () => {
      storeRates(company, entries)
      audit(company, 'Exchange rates imported', `${entries.length} · ${file}`)
    })
  return { added: entries.length, skipped }
}
