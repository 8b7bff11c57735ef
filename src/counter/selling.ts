/*
 * Completes a sale at the counter: it checks everything first and writes afterwards. The cart
 * gives the total, card and points are taken off, and partsOf divides the rest into cash and card.
 * Then the document is stored, followed by its payments, the use of card and points, the entry in
 * the shift and the audit, all within one `whole` call. Refusals that can be foreseen belong
 * before that call, while nothing has been written.
 */
import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { inCoins, isOwed, money, plain } from '../core/money/money'
import { byId, put, whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import { findByCode } from '../core/stock/codes'
import type { Doc } from '../core/trade/documents'
import type { Payment } from '../core/trade/payments'
import { type Figure, gid, num } from '../core/values/values'
import { makeDocument } from '../documents/making'
import { demandDiscount } from '../documents/prices'
import { storeDocument } from '../documents/storing'
import { contentOf, type PosSale, posTotals, posType } from './cart'
import { gcCheck, gcPay } from './giftcards'
import { demandPoints, loyPay } from './points'
import { posShift, takingsTo } from './shifts'
import { prepaid, type Spending } from './spending'

feature('pos', { group: 'Selling', label: 'POS counter billing' })

export type PosMethod = 'Cash' | 'Card' | 'Split'

/** What a customer hands over. */
export interface Tender extends Spending {
  /**
   * Decides which sums below count: Cash looks at `given`, Split at `cash` and `card`, and Card at
   * none of them.
   */
  method: PosMethod
  /** Cash, before he gets change. */
  given: Figure
  /** The parts of a split payment. */
  cash: Figure
  card: Figure
  /** Of the card machine. */
  approval: string
}

/** How the rest is paid. */
function partsOf(company: Company, rest: number, tender: Tender) {
  const { method, given } = tender
  // The amounts in the tender are ignored: the card is charged exactly the rest.
  if (method === 'Card') return { cash: 0, card: rest, change: 0 }
  if (method === 'Cash') {
    // A scanner types into whatever field has the focus, so a barcode can land in the cash field.
    // Eight digits or more are refused only if they are the code of an item; otherwise they count
    // as an amount.
    const scanned = /^\d{8,}$/.test(String(given)) && findByCode(company, given)
    if (scanned)
      throw new Refusal(`This is the code of ${scanned.item.name}, not an amount. Cancel to add it to the sale.`)
    if (isOwed(company, rest - num(given))) throw new Refusal('Cash given is less than the total', { field: 'given' })
    // Books what was due, not what was handed over: for 37.50 paid with a 50 note, cash is 37.50
    // and change 12.50.
    return { cash: rest, card: 0, change: Math.max(0, inCoins(company, num(given) - rest)) }
  }
  const [cash, card] = [tender.cash, tender.card].map(part => inCoins(company, num(part))) as [number, number]
  // Too much is refused like too little: for a rest of 50, both 30 + 25 and 30 + 15 fail. The
  // signs are checked apart, since 60 and -10 would add up.
  if (cash < 0 || card < 0 || isOwed(company, Math.abs(cash + card - rest)))
    throw new Refusal(`Cash + card must equal ${money(company, rest)}`)
  return { cash, card, change: 0 }
}

/** Sells what is in the cart, and takes the payment. Answers the document and the change. */
export function completeSale(company: Company, sale: PosSale, tender: Tender): { doc: Doc; change: number } {
  const shift = posShift(company)
  if (!shift) throw new Refusal('Open a shift to take payments')
  const type = posType(company)
  const content = contentOf(company, sale)
  if (!content.lines.length) throw new Refusal('Tap an item or scan a barcode')
  if (num(sale.disc)) demandDiscount(content, num(sale.disc))
  const { total } = posTotals(company, sale)
  const { gift, points, worth } = prepaid(company, tender)
  if (tender.code.trim()) gcCheck(company, tender.code, gift)
  // Has to come before the document is stored. Afterwards the sale's own invoice may count as
  // earned: with a balance of 100 and 10 new points, 105 would pass in loyPay.
  if (points) demandPoints(company, sale.cust, points)
  if (isOwed(company, worth - total)) throw new Refusal('Gift card and points are more than the total')
  // Zero also catches a prepaid sum that is over the total by too little to be refused above.
  const rest = Math.max(0, inCoins(company, total - worth))
  const { cash, card, change } = partsOf(company, rest, tender)
  const doc = whole(company, () => {
    const { id, number, date } = storeDocument(company, { ...makeDocument(company, type, content), pos: true })
    // An amount of zero makes no payment, so a sale paid wholly by card and points stores neither
    // cash nor card.
    const paid = (amount: number, method: string, accountId: string, note: string): Payment[] =>
      amount ? [{ id: `pm${gid()}`, docId: id, date, amount, method, accountId, note }] : []
    // Nobody has to approve what is in the drawer.
    put(company, 'payments', [
      ...paid(cash, 'Cash', takingsTo(company, 'cashAcc'), 'POS'),
      ...paid(card, 'Card', takingsTo(company, 'cardAcc'), tender.method === 'Card' ? tender.approval.trim() : 'POS'),
    ])
    gcPay(company, id, tender.code, gift, date)
    loyPay(company, id, sale.cust, points, date)
    // Puts a copy with a longer list and leaves the shift read above unchanged. The total is what
    // came in as money: 80 with 30 prepaid counts as 50.
    put(company, 'posShifts', { ...shift, sales: [...shift.sales, { doc: id, cash, card, total: rest }] })
    audit(company, 'POS sale', number)
    if (worth) audit(company, 'POS sale – gift card / points', `${number} · ${plain(company, worth)}`)
    // Reads the document again after all the writes, so the caller gets it as it now stands.
    return byId(company.docs, id) as Doc
  })
  return { doc, change }
}
