import type { CloseCheck } from '../../books/closing/checks'
import { partyLedger } from '../../books/trade'
import { storeVoucher } from '../../books/vouchers'
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import type { Voucher } from '../../core/money/ledgers'
import { curDec, isForeign, isOwed, moneyRound, qfmt } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { whole } from '../../core/records/records'
import { isNote, isPayable } from '../../core/trade/doctypes'
import { type Doc, docTotals, live, rate } from '../../core/trade/documents'
import { nextNumber } from '../../core/trade/numbering'
import { amountOf, payDate, payFor, typeDir } from '../../core/trade/payments'
import { addDays, fdate } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { num, sumsBy } from '../../core/values/values'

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

/** What revaluing open documents adds to the ledgers of their parties, in whole coins, and what is gained by it. */
function revaluation(company: Company, items: readonly OpenForeignItem[]) {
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
  return { gain, lines: [...sums, { acc: 'FX_UNR', sum: -gain }].filter(({ sum }) => sum) }
}

const revaluedOn = ({ vouchers }: Company, day: string) => vouchers.find(({ fxReval }) => fxReval === day)

/** Whether a revaluation says what it would say now. */
function isCurrent(company: Company, { lines }: Voucher, items: readonly OpenForeignItem[]): boolean {
  const wanted = revaluation(company, items).lines
  const has = ({ acc, sum }: (typeof wanted)[number]) =>
    lines.some(line => line.acc === acc && !isOwed(company, Math.abs(num(line.dr) - num(line.cr) - sum)))
  return wanted.length === lines.length && wanted.every(has)
}

/** A month isn't complete before what is open at its end is revalued. What was posted for earlier days has to be right, too. */
export function revalChecks(company: Company, { from, to }: Period): CloseCheck[] {
  const said = (lvl: CloseCheck['lvl'], n: string) => ({ lvl, t: 'Foreign-currency revaluation at month end', n })
  const outdated = company.vouchers.flatMap(voucher => {
    const { fxReval: day = '' } = voucher
    if (day < from || day > to || isCurrent(company, voucher, fxOpenItems(company, day))) return []
    const date = fdate(company, day)
    return said(
      'warn',
      `What was open on ${date} has changed since it was posted – delete the voucher and post it again`,
    )
  })
  const items = fxOpenItems(company, to)
  if (!items.length || (outdated.length && revaluedOn(company, to))) return outdated
  if (revaluedOn(company, to)) return [said('ok', 'Posted')]
  const isNeeded = items.some(({ diff }) => diff === undefined) || revaluation(company, items).lines.length > 0
  const missing = `${qfmt(company, items.length)} open foreign document(s) – post the revaluation`
  return [...outdated, isNeeded ? said('warn', missing) : said('ok', 'Nothing to revalue')]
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
  if (revaluedOn(company, day))
    throw new Refusal(`A revaluation for ${date} already exists – delete it first to post again`)

  const { lines, gain } = revaluation(company, items)
  if (!lines.length) return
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
      lines: lines.map(({ acc, sum }) => ({ acc, dr: Math.max(sum, 0), cr: Math.max(-sum, 0) })),
      revDate: addDays(day, 1),
      fxReval: day,
    })
    return { gain, held }
  })
}
