import type { Company } from '../core/company'
import { isForeign } from '../core/money/money'
import { fxRateOn, fxRates, type RateOn } from '../core/money/rates'
import { feature } from '../core/settings/features'
import type { DocContent } from '../core/trade/documents'
import { num } from '../core/values/values'

feature('multicur', { group: 'Selling', label: 'Multi-currency documents' })

/** Gives a document the rate of its day, if one is known. */
export function fxSetDocRate(company: Company, doc: DocContent): RateOn | undefined {
  const found = fxRateOn(company, doc.cur, doc.date)
  if (found) {
    const { rate, date, src, id } = found
    Object.assign(doc, { rate, rateDate: id && date, rateSrc: id && src })
  }
  return found
}

/** Whether the rate of a document stands in the table. Another one was typed. */
const isFromTable = (company: Company, { cur, rate, rateDate }: DocContent) =>
  fxRates(company).some(entry => entry.cur === cur && entry.date === rateDate && entry.rate === num(rate))

/** Another currency or day has another rate. What the old one was worth would look as if it were meant. */
export function rerate(company: Company, doc: DocContent): RateOn | undefined {
  Object.assign(doc, { rate: '', rateDate: '', rateSrc: '' })
  return fxSetDocRate(company, doc)
}

/** The rate of the table follows the date, one that was typed stays. */
export function rateByDate(company: Company, doc: DocContent) {
  if (isForeign(company, doc.cur) && (!num(doc.rate) || isFromTable(company, doc))) rerate(company, doc)
}

/** Notes where a rate comes from, whatever way it came into the document. */
export function noteRate(company: Company, doc: DocContent) {
  if (!isForeign(company, doc.cur)) fxSetDocRate(company, doc)
  else if (num(doc.rate) && !isFromTable(company, doc)) Object.assign(doc, { rateDate: doc.date, rateSrc: 'manual' })
}
