import { PAID_BY, SYS } from '../books/ledgers'
import { Refusal } from '../core/access/access'
import { locked } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection, stays } from '../core/kinds/collections'
import { inCoins, isOwed, plain } from '../core/money/money'
import { allBy, byId, put, whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import { bumpNumber, nextNumber } from '../core/trade/numbering'
import { type Payment, payCash, payChecks, payOk } from '../core/trade/payments'
import { fdate, today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'
import { noteOnShift } from './shifts'

feature('retail', { group: 'Selling', label: 'Gift cards & loyalty points' })

/** Was paid for in advance, and pays documents until nothing is left of it. */
export interface GiftCard {
  id: string
  code: string
  /** What it was sold for. */
  amount: number
  date: string
  buyer: string
  custId: string
  /** The last day on which it can be used; empty when there is none. */
  expires: string
  /** The voucher that booked the sale. Without it, the card was never paid. */
  voucherId: string
  /** Cancelled. */
  void?: boolean
}

declare module '../core/company' {
  interface Collections {
    giftCards: GiftCard
  }
}
declare module '../core/trade/payments' {
  interface Payment {
    /** The gift card that paid. */
    giftId?: string
  }
}

collection('giftCards', {
  one: 'Gift card',
  many: 'Gift cards',
  modules: 'pos sales',
  apart: true,
  refs: ['giftId'],
  tell: ['code', 'buyer'],
  dates: ['date'],
  lacking: { code: '', date: '', expires: '', voucherId: '' },
})

export const GIFT = 'GIFT'

const plainCode = (text: string) => text.toUpperCase().replace(/\s/g, '')

export const gcFind = ({ giftCards }: Company, code: string): GiftCard | undefined =>
  allBy(giftCards, 'code', plainCode(code))[0]

export const isCancelled = ({ vouchers }: Company, { void: isVoid, voucherId }: GiftCard) =>
  isVoid === true || (voucherId !== '' && !byId(vouchers, voucherId))

/** What it has paid, in the company's currency; up to the end of a day, where one is given. */
export function gcUsed(company: Company, { id }: GiftCard, upto?: string): number {
  const paid = allBy(company.payments, 'giftId', id).filter(
    payment => payOk(payment) && (!upto || payment.date <= upto),
  )
  return inCoins(
    company,
    paid.reduce((sum, payment) => sum + payCash(company, payment), 0),
  )
}

export const gcBal = (company: Company, card: GiftCard, upto?: string): number =>
  isCancelled(company, card) ? 0 : inCoins(company, num(card.amount) - gcUsed(company, card, upto))

/** Without letters and digits that are taken for one another. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** A code that nobody can guess. */
export function gcCode(company: Company): string {
  const letters = [...crypto.getRandomValues(new Uint8Array(12))].map(byte => LETTERS[byte % LETTERS.length])
  const code = `GC${letters.join('').replace(/(.{4})(?=.)/g, '$1-')}`
  return gcFind(company, code) ? gcCode(company) : code
}

export interface GiftSale {
  amount: Figure
  accountId: string
  buyer: string
  expires: string
  /** One is made where none is given. */
  code: string
  date?: string
  custId?: string
}

const MOST = 100_000

/** Sells a card. The money is a debt of the company until the card has paid something. */
export function gcSell(company: Company, sale: GiftSale): GiftCard {
  const { accountId, expires, custId = '', date = today() } = sale
  const buyer = sale.buyer.trim()
  if (locked(company, date)) throw new Refusal('This date is in a closed period')
  const amount = inCoins(company, num(sale.amount))
  if (amount <= 0) throw new Refusal('Give the gift card value', { field: 'amount' })
  if (amount > MOST) throw new Refusal('The value is too large', { field: 'amount' })
  if (!byId(company.accounts, accountId))
    throw new Refusal('Choose where the money was received', { field: 'accountId' })
  const code = plainCode(sale.code) || gcCode(company)
  if (gcFind(company, code)) throw new Refusal('This code is already used', { field: 'code' })
  const voucherId = `vc${gid()}`
  const card: GiftCard = { id: `gc${gid()}`, code, amount, date, buyer, custId, expires, voucherId }
  whole(company, () => {
    const number = nextNumber(company, 'RCV', date)
    bumpNumber(company, 'RCV', date, number)
    put(company, 'vouchers', {
      id: voucherId,
      type: 'RCV',
      number,
      date,
      narr: ['Gift card sold', code, buyer].filter(Boolean).join(' · '),
      cc: '',
      lines: [
        { acc: `A:${accountId}`, dr: amount, cr: 0 },
        { acc: 'GIFT_LIAB', dr: 0, cr: amount },
      ],
      giftSale: 1,
    })
    put(company, 'giftCards', card)
    noteOnShift(company, [{ id: voucherId, date }])
    audit(company, 'Gift card sold', `${code} · ${plain(company, amount)}`)
  })
  return card
}

/** The card with a code, if it can pay an amount on a day. */
export function gcCheck(company: Company, code: string, amount = 0, date = today()): GiftCard {
  const card = gcFind(company, code)
  if (!card) throw new Refusal('No gift card with this code')
  if (isCancelled(company, card)) throw new Refusal('This gift card was cancelled')
  if (card.expires && card.expires < date)
    throw new Refusal(`This gift card expired on ${fdate(company, card.expires)}`)
  const left = gcBal(company, card)
  if (isOwed(company, amount - left)) throw new Refusal(`Only ${plain(company, left)} left on this gift card`)
  return card
}

/** Pays a document with a card. Nothing where there is nothing to pay. */
export function gcPay(
  company: Company,
  docId: string,
  code: string,
  amount: number,
  date = today(),
): Payment | undefined {
  const paid = inCoins(company, amount)
  if (paid <= 0) return
  const { id: giftId, code: note } = gcCheck(company, code, paid, date)
  const payment = { id: `pm${gid()}`, docId, date, amount: paid, method: 'Gift card', accountId: GIFT, giftId, note }
  put(company, 'payments', payment)
  return payment
}

/** A payment that was corrected or comes back may have become more than the card holds by now. */
function demandCovered(company: Company, { giftId, amount }: Payment) {
  const card = byId(company.giftCards, giftId)
  if (!card) return
  const over = gcUsed(company, card) - (isCancelled(company, card) ? 0 : num(card.amount))
  if (isOwed(company, over))
    throw new Refusal(`Only ${plain(company, Math.max(num(amount) - over, 0))} left on this gift card`)
}

export function install() {
  SYS.GIFT_LIAB = { name: 'Gift cards outstanding', group: 'curliab' }
  PAID_BY[GIFT] = 'GIFT_LIAB'
  payChecks.push(demandCovered)
  stays('vouchers', (company, { id }) => {
    const [card] = allBy(company.giftCards, 'voucherId', id)
    if (card && gcUsed(company, card)) return `Gift card ${card.code}, which it sold, has paid something`
  })
}
