import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { inCoins, isForeign, isOwed, plain } from '../core/money/money'
import { byId, whole } from '../core/records/records'
import { isPayable, isSale } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { demandPosted, docBalance } from '../core/trade/payments'
import { type Figure, num } from '../core/values/values'
import { gcPay } from './giftcards'
import { loyPay, worthOf } from './points'

/** What a customer pays with, besides money. */
export interface Spending {
  /** A gift card, and what is taken off it. */
  code: string
  gift: Figure
  points: Figure
}

/** Gift cards and points are worth something in the company's own currency only. */
export const takesCards = (company: Company, doc: Doc) => isSale(doc) && isPayable(doc) && !isForeign(company, doc.cur)

/** What a gift card and points pay together, in whole coins. Without its code, a card pays nothing. */
export function prepaid(company: Company, { code, ...given }: Spending) {
  const gift = code.trim() ? Math.max(0, inCoins(company, num(given.gift))) : 0
  const points = Math.max(0, Math.floor(num(given.points)))
  return { gift, points, worth: inCoins(company, gift + worthOf(company, points)) }
}

/** Pays an invoice with a gift card, with points, or with both. Where one fails, neither pays. */
export function payWithCards(company: Company, id: string, given: Spending) {
  const doc = byId(company.docs, id)
  if (!doc || !takesCards(company, doc)) throw new Refusal('Gift cards and points pay no such document')
  demandPosted(doc)
  const { gift, points, worth } = prepaid(company, given)
  const due = docBalance(company, doc)
  if (isOwed(company, worth - due)) throw new Refusal(`More than is due (${plain(company, due)})`)
  whole(company, () => {
    const paid = [gcPay(company, id, given.code, gift), loyPay(company, id, doc.partyId, points)]
    if (!paid.some(Boolean)) throw new Refusal('Enter a gift card with an amount, or points')
    audit(company, 'Paid with gift card / points', doc.number)
  })
}
