import { partyLedger } from '../../books/trade'
import { storeVoucher } from '../../books/vouchers'
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { curDec, isForeign, isOwed, moneyRound } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { whole } from '../../core/records/records'
import { isNote, isPayable } from '../../core/trade/doctypes'
import { type Doc, docTotals, live, rate } from '../../core/trade/documents'
import { nextNumber } from '../../core/trade/numbering'
import { amountOf, payDate, payFor, typeDir } from '../../core/trade/payments'
import { addDays, fdate } from '../../core/values/dates'
import { sumsBy } from '../../core/values/values'

declare module '../../core/money/ledgers' {
  interface Voucher {
    /** The day for whose rates it revalues what is open. */
    fxReval?: string
  }
}

/** A foreign document of which something was open on a day. */
export interface OpenForeignItem {
  document: Doc
  /** In the currency of the document. */
  bal: number
  /** What that is worth in the books. */
  booked: number
  /** What it was worth on the day, for the rate that held then. Nothing without one. */
  closing?: number
  rate?: number
  rateDate?: string
  /** What was gained by it; below zero it was lost. */
  diff?: number
  /** Its party's ledger. */
  party: string
}

/** What was open of a document at the end of a day. */
const openOn = (company: Company, doc: Doc, day: string) =>
  docTotals(company, doc).total - amountOf(payFor(company, doc).filter(payment => payDate(payment) <= day))

/** The open foreign invoices and bills of a day. A credit note that is still open owes as much to the other side. */
export function fxOpenItems(company: Company, day: string): OpenForeignItem[] {
  return company.docs.flatMap(document => {
    const { cur, date } = document
    if (!isForeign(company, cur) || date > day || !live(document)) return []
    if (!isPayable(document) && !isNote(document)) return []
    const bal = openOn(company, document, day)
    if (!isOwed(company, Math.abs(bal), cur)) return []
    const item = { document, bal, booked: bal * rate(company, document), party: partyLedger(company, document) }
    const found = fxRateOn(company, cur, day)
    if (!found) return [item]
    const closing = bal * found.rate
    const diff = typeDir(document.type) * (closing - item.booked)
    return [{ ...item, closing, rate: found.rate, rateDate: found.date, diff }]
  })
}

/**
 * Books what open foreign documents gained and lost until a day, and takes it back on the next. Answers the gain, and
 * what the user is told when it has to wait; nothing where there is none.
 */
export function revalue(company: Company, day: string): { gain: number; held?: string } | undefined {
  const items = fxOpenItems(company, day)
  const unknown = new Set(items.filter(({ diff }) => diff === undefined).map(({ document }) => document.cur))
  const date = fdate(company, day)
  if (unknown.size) throw new Refusal(`Missing closing rate for ${[...unknown].join(', ')} on ${date}`)
  if (company.vouchers.some(({ fxReval }) => fxReval === day))
    throw new Refusal(`A revaluation for ${date} already exists – delete it first to post again`)

  const decimals = curDec(company)
  const sums = sumsBy(
    items,
    ({ party }) => party,
    ({ diff = 0 }) => diff,
  ).map(([acc, sum]) => ({ acc, sum: moneyRound(sum, decimals) }))
  const gain = moneyRound(
    sums.reduce((all, { sum }) => all + sum, 0),
    decimals,
  )
  if (sums.every(({ sum }) => !sum)) return
  const lines = [...sums, { acc: 'FX_UNR', sum: -gain }].map(({ acc, sum }) => ({
    acc,
    dr: Math.max(sum, 0),
    cr: Math.max(-sum, 0),
  }))
  return whole(company, () => {
    audit(company, 'FX revaluation posted', `${day} ${gain}`)
    const held = storeVoucher(company, {
      // One that was deleted can't come back beside another for the same day.
      id: `vcfx${day}`,
      type: 'JV',
      number: nextNumber(company, 'JV', day),
      date: day,
      narr: `Unrealised exchange revaluation at ${date} (reverses next day)`,
      cc: '',
      lines,
      revDate: addDays(day, 1),
      fxReval: day,
    })
    return { gain, held }
  })
}
