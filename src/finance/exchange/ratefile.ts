import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { type ExchangeRate, readRate, storeRates } from '../../core/money/rates'
import { readSheets } from '../../core/output/sheets'
import { whole } from '../../core/records/records'
import { xDate } from '../../core/values/dates'

/** A rate as any country writes it. One mark parts the decimals, 3,672 too; where there are more, the last kind does. */
function rateIn(text: string): number {
  const [point, comma] = [text.lastIndexOf('.'), text.lastIndexOf(',')]
  const plain = comma > point ? text.replaceAll('.', '').replace(',', '.') : text.replaceAll(',', '')
  return /^\d*\.?\d+$/.test(plain) ? Number(plain) : Number.NaN
}

/** Adds the rates of a file: date, currency, rate and, if it says so, where that is from. */
export async function importRates(company: Company, file: File): Promise<{ added: number; skipped: number }> {
  const [[, rows] = ['', []]] = await readSheets(file)
  const entries: ExchangeRate[] = []
  let skipped = 0
  for (const [at, [day, ...cells]] of rows.entries()) {
    const [cur = '', rate = '', src = '', ...more] = cells.map(cell => String(cell ?? '').trim())
    if (!cur || !rate || (!at && /date/i.test(String(day)))) continue
    // Figures behind the rate are most likely its decimals.
    const isUnclear = more.some(Boolean) || /^\d+$/.test(src)
    try {
      if (isUnclear) throw new Refusal('Unclear')
      entries.push(readRate(company, { date: xDate(day), cur, rate: rateIn(rate), src: src || `import ${file.name}` }))
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      skipped++
    }
  }
  if (entries.length)
    whole(company, () => {
      storeRates(company, entries)
      audit(company, 'Exchange rates imported', `${entries.length} · ${file.name}`)
    })
  return { added: entries.length, skipped }
}
