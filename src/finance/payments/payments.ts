import { PAID_BY } from '../../books/ledgers'
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Collections, Company } from '../../core/company'
import { storeEdited } from '../../core/kinds/fields'
import { addRecords } from '../../core/kinds/newrecords'
import type { CashAccount } from '../../core/money/accounts'
import { exactly, inCoins, isForeign, isOwed, money } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { byId, remove, whole } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import { partsOf } from '../../core/trade/cheques'
import { counterpart } from '../../core/trade/crediting'
import { isNote, isPayable } from '../../core/trade/doctypes'
import { type Doc, rate } from '../../core/trade/documents'
import { backOnAccount, releaseExcess, wasOnAccount } from '../../core/trade/onaccount'
import {
  demandPosted,
  docBalance,
  type Payment,
  payChecks,
  payMoved,
  payOk,
  takenBack,
} from '../../core/trade/payments'
import { datedIn } from '../../core/trade/turnover'
import { today } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { type Figure, gid, num } from '../../core/values/values'
import { type FromAccount, itemFromAccount, type PartyKey, partyWith, payerOf, storeFromAccount } from './onaccount'
import { docItem, type OpenItem } from './openitems'
import { makeReceipt } from './receipts'

feature('pay', { group: 'Buying & spending', label: 'Payments screen' })

export const METHODS = ['Cash', 'Bank Transfer', 'Cheque', 'Card', 'Online / Link', 'Wallet', 'Other'] as const

/** Credit notes that were taken off invoices moved no money, nor did a means of payment that is no account. */
export const isMoney = ({ cnApp, accountId = '' }: Payment) => !cnApp && !(accountId in PAID_BY)

/** Money that moved in a period: above zero it came in. */
export const moneyMoved = (company: Company, { from, to }: Period) =>
  datedIn(company.payments, from, to).flatMap(payment => {
    const amount = isMoney(payment) && payOk(payment) ? payMoved(company, payment) : 0
    return amount ? [{ payment, amount }] : []
  })

/** What came in and went out altogether. */
export function cashFlow(company: Company, period: Period) {
  let [received, paid] = [0, 0]
  for (const { amount } of moneyMoved(company, period)) {
    if (amount > 0) received += amount
    else paid -= amount
  }
  return { received, paid }
}

/** What somebody says of money that came or went, whatever it was for. */
export interface PayEntry {
  amount: Figure
  date: string
  method: string
  accountId: string
  note: string
  chqNo: string
  chqDate: string
  bank: string
}

/** The accounts that methods usually go through, where that isn't a bank. */
const KINDS: Record<string, CashAccount['type']> = { Cash: 'cash', Wallet: 'wallet' }

const methodFor = (account?: CashAccount) => (account?.type === 'cash' ? 'Cash' : 'Bank Transfer')

/** The account that suits a method: the one that is chosen, if it does. */
export function accountFor({ accounts }: Company, method: string, chosen: string): string {
  const suits = ({ type }: CashAccount) => method === 'Other' || type === (KINDS[method] ?? 'bank')
  const known = byId(accounts, chosen)
  return known && suits(known) ? chosen : (accounts.find(suits)?.id ?? chosen)
}

/** Begins with the second account, unless another is given, and a method that suits it. */
export function newEntry({ accounts }: Company, amount: number, accountId?: string): PayEntry {
  const account = byId(accounts, accountId) ?? accounts[1] ?? accounts[0]
  const cheque = { chqNo: '', chqDate: '', bank: '' }
  return { amount, date: today(), method: methodFor(account), accountId: account?.id ?? '', note: '', ...cheque }
}

/** What a payment is for, and its amount in the currency of that. */
type Purpose = Pick<Payment, 'docId' | 'expId' | 'partyId' | 'ptype' | 'amount' | 'rate' | 'rateSrc'>

export function paymentFor({ chqNo, chqDate, bank, ...entry }: PayEntry, purpose: Purpose): Payment {
  const cheque = chqNo.trim() && { method: 'Cheque', chqNo: chqNo.trim(), chqDate, bank }
  return { id: `pm${gid()}`, ...entry, date: entry.date || today(), ...cheque, ...purpose }
}

/** New money that stays with a party, in the company's currency. */
export function advanceFor(entry: PayEntry, { side, partyId }: PartyKey, amount: number): Payment {
  const note = [entry.note.trim(), 'Advance / on account'].filter(Boolean).join(' · ')
  return paymentFor({ ...entry, note }, { partyId, ptype: side, amount })
}

/** Without its number, nobody finds a cheque that counts from another day. */
function demandNumber({ chqNo = '', chqDate, bank = '' }: Partial<Payment>) {
  if ((chqDate || bank.trim()) && !chqNo.trim()) throw new Refusal('Enter the cheque number', { field: 'chqNo' })
}

/** Refuses what nobody can have paid. */
export function demandPayable(entry: PayEntry) {
  if (!(num(entry.amount) > 0)) throw new Refusal('Enter an amount above zero', { field: 'amount' })
  demandNumber(entry)
}

/** What follows when money was given back. */
export const refunded: ((company: Company, refunds: readonly Payment[]) => void)[] = []

/** Whether it gives money back, to a customer or to us. */
function isRefund({ docs }: Company, { docId, amount }: Payment): boolean {
  const doc = byId(docs, docId)
  return num(amount) < 0 || (doc !== undefined && isNote(doc))
}

/** Stores payments of one save, and a receipt over them. Answers what the user is told when they have to wait. */
export function storePayments(
  company: Company,
  payments: Payment[],
  { action, amount, receipt }: { action: string; amount: string; receipt?: boolean },
): string | undefined {
  return whole(company, () => {
    audit(company, action, amount)
    // They wait together, if they have to.
    const refunds = payments.filter(payment => isRefund(company, payment))
    for (const follow of refunded) follow(company, refunds)
    const confirmed = receipt && makeReceipt(company, payments)
    return addRecords(company, { payments, ...(confirmed && { docs: [confirmed] }) })
  })
}

export interface PayOptions {
  /** Makes a Receipt over the new money. */
  receipt?: boolean
  /** First uses what the party has with us. */
  fromAccount?: boolean
  /** What one unit of a foreign document's currency was worth on that day, where the user says so. */
  rate?: Figure
}

/** What the currency of a document was worth when it was paid: as the user says, or else the table, or the document. */
export function payRate(company: Company, doc: Doc, date: string, given?: Figure) {
  const known = fxRateOn(company, doc.cur, date)?.rate
  const worth = given === undefined ? (known ?? rate(company, doc)) : num(given)
  if (!(worth > 0)) throw new Refusal('Enter the exchange rate on the payment date', { field: 'rate' })
  return { worth, rateSrc: worth === known ? ('table' as const) : ('manual' as const) }
}

/** Pays from the party's account, then with new money. That isn't needed where the account was enough. */
export function payBoth<Result>(company: Company, own: FromAccount, entry: PayEntry, payNew: () => Result) {
  const isEnough = own.payments.length > 0 && !num(entry.amount)
  if (!isEnough) demandPayable(entry)
  return whole(company, () => {
    storeFromAccount(company, own)
    return isEnough ? undefined : payNew()
  })
}

/** What an amount is more than is open of its document. */
export function excess(company: Company, { doc, balance }: OpenItem, amount: Figure): number {
  const over = num(amount) - Math.max(inCoins(company, balance, doc?.cur), 0)
  return isOwed(company, over, doc?.cur) ? over : 0
}

/** What comes of paying an open document with new money. What is more than is open of it stays with its party. */
export function docPayments(company: Company, item: OpenItem & { doc: Doc }, entry: PayEntry, given?: Figure) {
  const { doc, balance } = item
  const over = excess(company, item, entry.amount)
  if (over && isNote(doc)) throw new Refusal(`Only ${money(company, docBalance(company, doc), doc.cur)} is left of it`)
  const advance = isPayable(doc) && partyWith(company, payerOf(item)) ? over : 0
  const paid = num(entry.amount) - advance
  const isOther = isForeign(company, doc.cur)
  // Money on account may have left a part of a foreign coin open.
  const isAll = isOther && !isOwed(company, Math.abs(balance - paid), doc.cur)
  const amount = isAll ? exactly(company, balance, doc.cur) : paid
  const { worth, rateSrc } = payRate(company, doc, entry.date, given)
  const own = isOther && { rate: worth * (paid / amount), rateSrc }
  return [
    ...(amount ? [paymentFor(entry, { docId: doc.id, amount, ...own })] : []),
    ...(advance ? [advanceFor(entry, payerOf(item), advance * worth)] : []),
  ]
}

/** Pays a document. */
export function payDocument(
  company: Company,
  doc: Doc,
  entry: PayEntry,
  { receipt, fromAccount, rate: given }: PayOptions = {},
): string | undefined {
  demandPosted(doc)
  const account = itemFromAccount(company, docItem(company, doc), Boolean(fromAccount))
  return payBoth(company, account, entry, () =>
    storePayments(company, docPayments(company, { ...account.item, doc }, entry, given), {
      action: 'Payment',
      amount: money(company, entry.amount, doc.cur),
      receipt,
    }),
  )
}

/** An entry as somebody corrected it. */
function corrected<Entry extends { amount: Figure }>(entry: Entry, changes: Partial<Entry>): Entry {
  const edited = { ...entry, ...changes }
  if (!('amount' in changes)) return edited
  if (!(num(edited.amount) > 0)) throw new Refusal('Amount must be above zero', { field: 'amount' })
  // Money that was paid back is below zero.
  return num(entry.amount) < 0 ? { ...edited, amount: -num(edited.amount) } : edited
}

/** Corrects a saved payment or an employee's entry. */
export function changeMoney<N extends 'payments' | 'empTx'>(
  company: Company,
  name: N,
  id: string,
  changes: Partial<Collections[N]>,
) {
  const entry = byId<Collections[N]>(company[name] as readonly Collections[N][], id)
  if (!entry) return
  const edited = corrected(entry, changes)
  whole(company, () => {
    storeEdited(company, name, id, edited)
    const payment = name === 'payments' && byId(company.payments, id)
    if (!payment) return
    for (const check of payChecks) check(company, payment, entry as Payment)
    releaseExcess(company, payment)
  })
}

/** Whether a cheque and what took its money back have to say the same. */
export const isTakenBack = (company: Company, payment: Payment) =>
  Boolean(payment.bounceOf) || takenBack(company, payment) !== undefined

function demandGood(company: Company, payment: Payment) {
  if (isTakenBack(company, payment))
    throw new Refusal('This cheque bounced. Undo that in Accounting → Cheques (PDC) first.')
}

/** Refuses what can't be. A rate that is corrected is no longer that of the table. */
function checked(payment: Payment, changes: Partial<Payment>): Partial<Payment> {
  if ('chqNo' in changes || 'chqDate' in changes || 'bank' in changes) demandNumber({ ...payment, ...changes })
  if (!('rate' in changes)) return changes
  if (!(num(changes.rate) > 0)) throw new Refusal('Enter the exchange rate on the payment date', { field: 'rate' })
  return { ...changes, rateSrc: 'manual' }
}

/** When and where a cheque is cashed is the same for all that it pays. Another number is another cheque. */
function ofCheque({ chqNo, date, chqDate, accountId, bank }: Partial<Payment>): Partial<Payment> {
  const given = Object.entries({ date, chqDate, accountId, bank }).filter(([, value]) => value !== undefined)
  return chqNo === undefined ? Object.fromEntries(given) : {}
}

/** Corrects a saved payment. */
export function changePayment(company: Company, id: string, changes: Partial<Payment>) {
  const payment = byId(company.payments, id)
  if (!payment) return
  demandGood(company, payment)
  const parts = partsOf(company, payment).filter(part => part.id !== id)
  whole(company, () => {
    changeMoney(company, 'payments', id, checked(payment, changes))
    const shared = ofCheque(changes)
    if (Object.keys(shared).length) for (const part of parts) changeMoney(company, 'payments', part.id, shared)
  })
}

/** The same for one that isn't in the books yet. */
export const correctedPayment = (payment: Payment, changes: Partial<Payment>) =>
  corrected(payment, checked(payment, changes))

/** Money that was on account goes back there first: it may only have paid the wrong document. */
export function deletePayment(company: Company, id: string) {
  const payment = byId(company.payments, id)
  if (!payment) return
  demandGood(company, payment)
  const amount = money(company, payment.amount, byId(company.docs, payment.docId)?.cur)
  if (wasOnAccount(payment))
    return whole(company, () => {
      audit(company, 'Payment back on account', amount)
      backOnAccount(company, payment)
    })
  // A credit note taken off an invoice is a payment on each of them: both go together.
  const half = counterpart(company, payment)
  whole(company, () => {
    remove(company, 'payments', [id, ...(half ? [half.id] : [])])
    audit(company, 'Payment deleted', amount)
  })
}
