import { despiteLocks } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { exactly, inCoins, isForeign, isOwed, money } from '../../core/money/money'
import { derived, derivedById } from '../../core/records/derived'
import { allBy, byId, put } from '../../core/records/records'
import { applied, creditLeft, hasCredit, sameCurrency } from '../../core/trade/crediting'
import { isPayable, isSale, partyList, type Side } from '../../core/trade/doctypes'
import { type Doc, rate } from '../../core/trade/documents'
import { openExpenses } from '../../core/trade/expenses'
import { openDocs } from '../../core/trade/figures'
import { onAccount, openingUsed } from '../../core/trade/onaccount'
import { touchedParties } from '../../core/trade/parties'
import { freeOnAccount } from '../../core/trade/partymoves'
import { type Payment, takenBack } from '../../core/trade/payments'
import { today } from '../../core/values/dates'
import { gid, inOrder, num } from '../../core/values/values'
import { docItem, expenseItem, type OpenItem, openItems, withBalance } from './openitems'

// What a party has with us pays its documents: first the rests of credit notes, then money on account, the oldest first.

export interface PartyKey {
  side: Side
  partyId: string
}

/** What comes of paying open items from the account of their party. */
export interface FromAccount {
  /** To be stored, in this order. */
  payments: Payment[]
  /** The items with what is open afterwards. */
  items: readonly OpenItem[]
  /** In the company's currency. */
  used: number
}

/** Without `isWanted`, everything stays open. */
export function fromAccount(
  company: Company,
  { side, partyId }: PartyKey,
  open: readonly OpenItem[],
  isWanted = true,
): FromAccount {
  if (!isWanted || !partyId) return { payments: [], items: open, used: 0 }
  const notes = allBy(company.docs, 'partyId', partyId)
    .filter(doc => isSale(doc) === (side === 'c') && hasCredit(company, doc))
    .map(note => ({ note, left: creditLeft(company, note) }))
  const received = onAccount(company, side, partyId).filter(
    payment => num(payment.amount) > 0 && !takenBack(company, payment),
  )
  const advances = [...fromOpening(company, { side, partyId }), ...received.sort((a, b) => inOrder(a.date, b.date))]
  let free = freeOnAccount(company, side, partyId)
  const payments: Payment[] = []

  function pay(item: OpenItem): OpenItem {
    const { doc } = item
    let { balance } = item
    for (const credit of doc ? notes : []) {
      if (!doc || !sameCurrency(company, credit.note, doc)) continue
      const amount = exactly(company, Math.min(credit.left, balance), doc.cur)
      if (!isOwed(company, amount, doc.cur)) continue
      payments.push(...applied(credit.note, doc, amount))
      credit.left -= amount
      balance -= amount
    }
    while (advances[0] && isOwed(company, free) && isOwed(company, balance, doc?.cur)) {
      const { payment, used, rest } = take(company, advances[0], free, { ...item, balance })
      payments.push(payment, ...rest.filter(({ id }) => id))
      advances.splice(0, 1, ...rest)
      free -= used
      balance -= num(payment.amount)
    }
    return withBalance(company, item, isOwed(company, balance, doc?.cur) ? balance : 0)
  }

  const items = open.map(pay)
  const used = open.reduce((sum, { worth }, at) => sum + worth - (items[at]?.worth ?? 0), 0)
  return { payments, items, used: inCoins(company, used) }
}

/**
 * What is left of a credit with which a party started, as money on account that isn't stored: the opening balance stays
 * what it was, and so do the books.
 */
function fromOpening(company: Company, party: PartyKey): Payment[] {
  const { side, partyId } = party
  const amount = -num(partyWith(company, party)?.openBal) - openingUsed(company, partyId)
  const credit = { id: '', partyId, ptype: side, cnApp: partyId, date: today(), amount, method: 'Opening balance' }
  return isOwed(company, amount) ? [credit] : []
}

/**
 * Makes a payment of an item out of money on account, and answers what is left of that. The date, the account and the
 * money stay the same, and a foreign document takes it at its own rate: so the books of that day stay as they are.
 */
function take(company: Company, advance: Payment, free: number, { doc, expense, balance }: OpenItem) {
  const worth = doc ? rate(company, doc) : 1
  const held = num(advance.amount)
  const most = isOwed(company, held - free) ? free : held
  const owed = balance * worth
  const used = isOwed(company, most - owed) ? owed : most
  const exact = used / worth
  // Half of our smallest coin may be several of theirs: they are no debt.
  const isAll = !isOwed(company, owed - used) && isOwed(company, Math.abs(balance - exact), doc?.cur)
  const amount = isAll ? balance : exact
  const own = isForeign(company, doc?.cur) && { rate: used / amount }
  const rest = isOwed(company, held - used) ? [{ ...advance, amount: held - used }] : []
  const id = (!rest.length && advance.id) || `pm${gid()}`
  const payment: Payment = { ...advance, id, docId: doc?.id, expId: expense?.id, amount, ...own }
  return { payment, used, rest }
}

export function storeFromAccount(company: Company, { payments, used }: FromAccount) {
  if (!payments.length) return
  put(
    company,
    'payments',
    payments.filter(({ cnApp }) => cnApp),
  )
  // The money came when it came: that day only says what it has paid since.
  despiteLocks(() =>
    put(
      company,
      'payments',
      payments.filter(({ cnApp }) => !cnApp),
    ),
  )
  audit(company, 'Money on account used', money(company, used))
}

/** Whose account pays an item. */
export const payerOf = ({ doc, expense }: Pick<OpenItem, 'doc' | 'expense'>): PartyKey => ({
  side: doc && isSale(doc) ? 'c' : 's',
  partyId: (doc ? doc.partyId : expense?.supplierId) ?? '',
})

/** Who that is; nobody where the party isn't in the list. */
export const partyWith = (company: Company, { side, partyId }: PartyKey) => byId(company[partyList(side)], partyId)

/** What comes of paying one item alone. */
export function itemFromAccount(company: Company, item: OpenItem, isWanted = true) {
  const isDue = !item.doc || isPayable(item.doc)
  const account = fromAccount(company, payerOf(item), [item], isWanted && isDue)
  return { ...account, item: account.items[0] ?? item }
}

/** What is left of each open item of a party once its account has paid the oldest first. */
const leftOn = (side: Side) =>
  derivedById(touchedParties, (company, partyId) => {
    const { items } = fromAccount(company, { side, partyId }, openItems(company, side, partyId))
    return new Map(items.map(item => [item.id, item]))
  })
const left = { c: leftOn('c'), s: leftOn('s') }

/** What is to be asked for a document then. */
export function dueOf(company: Company, doc: Doc): number {
  const { side, partyId } = payerOf({ doc })
  return (left[side](company, partyId).get(doc.id) ?? docItem(company, doc)).balance
}

/** All that is still to be paid, by customers and by the company: what is on account has been paid already. */
export const openDues = derived((company): readonly OpenItem[] => {
  const parties = { c: new Set<string>(), s: new Set<string>() }
  function itemsOf(of: Pick<OpenItem, 'doc' | 'expense'>, item: () => OpenItem) {
    const { side, partyId } = payerOf(of)
    if (!partyId) return item()
    if (parties[side].has(partyId)) return []
    parties[side].add(partyId)
    return [...left[side](company, partyId).values()].filter(({ balance }) => balance)
  }
  return [
    ...openDocs(company).flatMap(doc => itemsOf({ doc }, () => docItem(company, doc))),
    ...openExpenses(company).flatMap(({ expense }) => itemsOf({ expense }, () => expenseItem(company, expense))),
  ]
})
