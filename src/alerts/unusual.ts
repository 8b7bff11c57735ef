/*
 * Looks for entries that are out of the ordinary and turns them into alerts with a reason and a
 * link. intelUnusual joins three searches: documents entered long after their date, vouchers made
 * by hand, and accounts below zero. The first two go through a period, the third looks at the
 * balance on its last day. Cancelling or deleting nothing, they only read the company.
 */
import { accBalance } from '../books/balances'
import { VOUCHER_TYPES, voucherTotals } from '../books/vouchers'
import type { Company } from '../core/company'
import { reading } from '../core/kinds/collections'
import { isOwed, plain } from '../core/money/money'
import { derived, derivedFor } from '../core/records/derived'
import { isSale, T, typeName } from '../core/trade/doctypes'
import { live } from '../core/trade/documents'
import { baseTotalOf } from '../core/trade/figures'
import { datedIn } from '../core/trade/turnover'
import { dayOfWeek, daysBetween, fdate, ymd } from '../core/values/dates'
import { importedDocs } from '../imports/log'
import { type IntelAlert, median } from './alert'

/**
 * In days. Exactly 45 days raise no alert, 46 do.
 */
const LATE = 45

function enteredLate(company: Company, from: string, to: string): IntelAlert[] {
  // All of a sample is entered on its first day.
  if (/\(Sample\)\s*$/.test(company.settings.name)) return []
  return datedIn(company.docs, from, to).flatMap(doc => {
    const { id, type, number, date, created } = doc
    // Without a time of entry the document's own date is used, which makes 0 days and so no alert.
    const entered = created ? ymd(created) : date
    const days = daysBetween(date, entered)
    // Dated 1 March and entered on 30 April is 60 days, a low alert; entered on 30 June it is 121
    // days, a high one. Imported documents are skipped, as old dates are to be expected in an
    // import.
    if (days <= LATE || !live(doc) || importedDocs(company).has(id)) return []
    return {
      kind: 'Entered late (back-dated)',
      sev: days > 120 ? 'high' : 'low',
      what: `${typeName(company, type)} ${number}`,
      amt: baseTotalOf(company, doc),
      why: `Dated ${fdate(company, date)} but entered ${days} days later (${fdate(company, entered)})`,
      link: { of: 'docs', id },
      view: isSale(doc) ? 'sales' : 'purch',
    }
  })
}

/** What one sale usually comes to. */
const usualSale = derived((company: Company) =>
  median(company.docs.filter(doc => T[doc.type]?.sale && live(doc)).map(doc => baseTotalOf(company, doc))),
)

/**
 * Both numbers have to follow the count of dayOfWeek, where the week starts with Sunday as 0.
 */
const FRIDAY = 5
const SUNDAY = 0

/** The day of the week on which nobody works; none where that differs from firm to firm. */
function holiday({ settings: { country } }: Company): number | undefined {
  // Nothing is returned here, and as no day of the week equals undefined, byHand raises no holiday
  // alert for these countries.
  if (['AE', 'EG'].includes(country)) return
  return ['SA', 'KW', 'QA', 'OM', 'BH'].includes(country) ? FRIDAY : SUNDAY
}

/**
 * One voucher can raise both alerts, one for its amount and one for its day, so each is tested by
 * itself.
 */
function byHand(company: Company, from: string, to: string): IntelAlert[] {
  return datedIn(company.vouchers, from, to).flatMap(({ id, type, number, date, lines, memo, giftSale }) => {
    if (memo || giftSale) return []
    // The debit side alone gives the size of a voucher, as both sides of a balanced one are the
    // same.
    const amt = voucherTotals(company, lines).dr
    const voucher = {
      what: `${VOUCHER_TYPES[type] ?? 'Voucher'} ${number}`,
      amt,
      link: { of: 'vouchers', id },
      view: reading('vouchers').view,
    } as const
    const alerts: IntelAlert[] = []
    // With a usual sale of 800 the limit is 8000: a voucher of 8000 is reported, 7000 is too small
    // and 8500 isn't round. The plain tests come first, so the usual sale is only asked for where
    // the amount is large and round.
    if (amt >= 5000 && amt % 1000 === 0 && amt >= 10 * usualSale(company))
      alerts.push({
        ...voucher,
        kind: 'Large round manual voucher',
        sev: 'medium',
        why: `A manual entry of exactly ${plain(company, amt)} – check the support`,
      })
    if (dayOfWeek(date) === holiday(company))
      alerts.push({
        ...voucher,
        kind: 'Manual voucher on a weekly holiday',
        sev: 'low',
        why: `Dated ${fdate(company, date)}, a non-working day`,
      })
    return alerts
  })
}

/**
 * Depends on the end of the period alone: an account that was below zero in between but has
 * recovered by then isn't reported.
 */
function overdrawn(company: Company, day: string): IntelAlert[] {
  return company.accounts.flatMap(({ id, name }) => {
    const amt = accBalance(company, id, day)
    // The sign is turned because isOwed looks for a positive amount: a balance of -250 is asked
    // about as 250. The alert itself keeps the negative amount.
    if (!isOwed(company, -amt)) return []
    return {
      kind: 'Cash / bank below zero',
      sev: 'high',
      what: name,
      amt,
      why: `${name} shows ${plain(company, amt)} on ${fdate(company, day)} – a receipt is missing or a payment is wrong`,
      link: { rep: 'cash', account: id },
      view: reading('accounts').view,
    }
  })
}

/** Entries of a period that are made in a way that few are, and accounts that can't be right at its end. */
export const intelUnusual = derivedFor((company: Company, from: string, to: string): readonly IntelAlert[] => [
  ...enteredLate(company, from, to),
  ...byHand(company, from, to),
  ...overdrawn(company, to),
])
