import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { exactly, inCoins, isForeign, isOwed, money } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import type { Payment } from '../../core/trade/payments'
import { fdate, today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { fromAccount, type PartyKey } from './onaccount'
import { itemsOn, type OpenItem } from './openitems'
import { advanceFor, type PayEntry, type PayOptions, payBoth, paymentFor, storePayments } from './payments'

/**
 * Spreads an amount in the company's currency over open items, one after another. What is left stays with the party as
 * an advance.
 */
export function allocate(
  company: Company,
  party: PartyKey,
  items: readonly OpenItem[],
  entry: PayEntry,
): { payments: Payment[]; advance: number } {
  let left = num(entry.amount)
  const payments: Payment[] = []
  for (const item of items) {
    if (!isOwed(company, left)) break
    const isAll = !isOwed(company, item.worth - left)
    const part = isAll ? item.worth : left
    const purpose = payOff(company, item, part, isAll)
    // What is less than the smallest foreign coin pays nothing.
    if (!purpose.amount) continue
    payments.push(paymentFor(entry, purpose))
    left -= part
  }
  if (!isOwed(company, left)) return { payments, advance: 0 }
  const advance = inCoins(company, left)
  payments.push(advanceFor(entry, party, advance))
  return { payments, advance }
}

/** The part of an amount that pays an item, in its currency. */
function payOff(company: Company, { doc, expense, balance, rate }: OpenItem, part: number, isAll: boolean) {
  const cur = doc?.cur
  const isOther = isForeign(company, cur)
  const amount =
    isAll && isOther ? exactly(company, balance, cur) : inCoins(company, isAll ? balance : part / rate, cur)
  // What rounding takes from a foreign amount, or adds to it, is no money: exactly the part has moved.
  return {
    docId: doc?.id,
    expId: expense?.id,
    amount,
    ...(isOther && { rate: part / amount, rateSrc: 'table' as const }),
  }
}

/** Nobody can tell how much of an amount a foreign document takes without the rate of that day. */
export function demandRates(company: Company, items: readonly OpenItem[], date: string) {
  const unknown = items.find(({ doc, balance }) => balance && !fxRateOn(company, doc?.cur, date))
  if (unknown)
    throw new Refusal(
      `No ${unknown.doc?.cur} rate for ${fdate(company, date || today())} – add it in Settings → Country & tax → Exchange rates first`,
    )
}

/** Stores one amount that pays several items. Answers what stayed as an advance, and why it has to wait if it does. */
export function payItems(
  company: Company,
  party: PartyKey,
  items: readonly OpenItem[],
  entry: PayEntry,
  { receipt, fromAccount: isWanted }: PayOptions = {},
): { advance: number; held?: string } {
  const account = fromAccount(company, party, items, Boolean(isWanted))
  const paid = payBoth(company, account, entry, () => {
    demandRates(company, account.items, entry.date)
    const { payments, advance } = allocate(company, party, itemsOn(company, account.items, entry.date), entry)
    const action = party.side === 's' ? 'Supplier paid' : 'Payment received'
    const held = storePayments(company, payments, { action, amount: money(company, entry.amount), receipt })
    return { advance, held }
  })
  return paid ?? { advance: 0 }
}
