/*
 * Turns a party's account into the plain data that its portal page shows, computed anew at each
 * call. ppSnap first picks the documents that belong to the party and side and have left the
 * company, then derives the open, recent and quotation lists from that one selection. shared()
 * converts each document to the company's currency and leaves out what the party may not see.
 * Balance and statement come from the same party functions as the firm's own figures, and the
 * tests compare them with the ledgers.
 */
import type { Company } from '../../core/company'
import { curDec, exactly, inCoins } from '../../core/money/money'
import { taxName, taxNoName } from '../../core/money/region'
import { thisDay } from '../../core/records/noticed'
import { allBy, byId } from '../../core/records/records'
import { hasPrices, isPayable, isSale, type Side, typeName } from '../../core/trade/doctypes'
import { type Doc, lineCalc, live, rate } from '../../core/trade/documents'
import { duesIn, isOpen, openAmount, statusOf, totalsOf } from '../../core/trade/figures'
import { type Party, partyBalance } from '../../core/trade/parties'
import { addMonths } from '../../core/values/dates'
import { inOrder, num } from '../../core/values/values'
import { partyStatement } from '../../reports/trade/statements'

declare module '../../core/trade/documents' {
  interface Doc {
    /** When the customer accepted a quotation (ISO time), and how. */
    acceptedAt?: string
    acceptedVia?: 'portal'
  }
}

/** A document as its party sees it. All amounts here are in the company's currency. */
interface SharedDoc {
  id: string
  name: string
  number: string
  date: string
  /**
   * Set for payable documents only; a quotation carries its date as `until`.
   */
  due?: string
  total: number
  tax: number
  /**
   * 0 for whatever isn't open, paid invoices and quotations included.
   */
  balance: number
  overdue: boolean
  status: string
  lines: { desc: string; qty: number; unit: string; price: number; tax: number; amount: number }[]
}

/** All that a party sees on its page. */
export interface PartySnapshot {
  party: string
  company: { name: string; address: string; phone: string; email: string; taxId: string }
  taxLabel: string
  taxIdLabel: string
  cur: string
  dec: number
  lang: string
  balance: number
  overdue: number
  /**
   * Not limited by age or number. An unpaid invoice of the last twelve months stands both here and
   * in `docs`.
   */
  open: SharedDoc[]
  docs: SharedDoc[]
  quotes: (SharedDoc & { kind: 'quote'; canAccept: boolean; until?: string })[]
  /**
   * One signed amount is split over two columns, so at most one of them is above 0: -40 becomes
   * charged 0 and paid 40.
   */
  stmt: [date: string, reference: string, type: string, charged: number, paid: number, balance: number][]
}

/**
 * Both limits cut a list sorted with the newest first, so the oldest documents drop out.
 */
const MOST_DOCS = 150
const MOST_QUOTES = 30

/** What of an open document should have been paid by now, in its own currency. */
const lateOf = (company: Company, doc: Doc) =>
  duesIn(company, doc).reduce((sum, { due, amount }) => (due && due < thisDay() ? sum + amount : sum), 0)

export function shared(company: Company, doc: Doc): SharedDoc {
  // Converts at the document's own rate and rounds to the currency's decimals: 105 at a rate of 2
  // is 210.
  const worth = (amount: number) => inCoins(company, amount * rate(company, doc))
  const { total, tax } = totalsOf(company, doc)
  // Documents without prices, such as delivery notes, show zeros even if their lines hold a price.
  const [owed, priced] = [isOpen(company, doc), hasPrices(doc)]
  // A payable document tells its party only whether it is paid; a status like "sent" is left
  // blank. Other documents show their status as it stands.
  const status = isPayable(doc) ? (statusOf(company, doc) === 'paid' ? 'paid' : '') : (doc.status ?? '')
  // Who opens the page has typed no password.
  const lines = doc.pw ? [] : doc.lines.filter(({ desc, itemId }) => desc || itemId)
  return {
    id: doc.id,
    name: typeName(company, doc.type),
    number: doc.number,
    date: doc.date,
    ...(isPayable(doc) && { due: doc.due }),
    total: priced ? worth(total) : 0,
    tax: priced ? worth(tax) : 0,
    balance: owed ? inCoins(company, openAmount(company, doc)) : 0,
    overdue: owed && lateOf(company, doc) > 0,
    status,
    lines: lines.map(line => {
      // This `tax` is an amount, while the one returned below is the percentage: a price of 100 at
      // 5 gives 100 + 5 = 105. The unit price goes through exactly() and not worth(), so 1.2345
      // keeps its fourth decimal where the amount is rounded.
      const { net, tax } = lineCalc(line, doc.taxInc)
      return {
        desc: line.desc || byId(company.items, line.itemId)?.name || '',
        qty: num(line.qty),
        unit: line.unit ?? '',
        price: priced ? exactly(company, num(line.price) * rate(company, doc)) : 0,
        tax: priced ? num(line.tax) : 0,
        amount: priced ? worth(net + tax) : 0,
      }
    }),
  }
}

/** Whether a document has left the company: an offer or an order that is still being written is nobody else's business. */
const isSent = (doc: Doc) => live(doc) && (isPayable(doc) || doc.status !== 'draft')

/**
 * An offer due today can still be accepted, and one without a date doesn't run out. acceptedAt
 * counts by itself, so a later change of status doesn't open the offer again.
 */
const canAccept = ({ status, acceptedAt, due }: Doc) =>
  status !== 'accepted' && !acceptedAt && !(due && due < thisDay())

/** What a customer or supplier may know of his account, as it stands now. */
export function ppSnap(company: Company, side: Side, party: Party): PartySnapshot {
  const { name, address, phone, email, taxId, currency } = company.settings
  // Limits the recent documents, the quotations and the statement alike, but not the open
  // documents: an old debt must stay visible.
  const since = addMonths(thisDay(), -12)
  // The party's id isn't enough: the document's side must match too, so that a supplier's page
  // shows no sales.
  const all = allBy(company.docs, 'partyId', party.id).filter(doc => isSale(doc) === (side === 'c') && isSent(doc))
  const open = all.filter(doc => isOpen(company, doc))
  // Documents with a password are dropped here but remain among the open ones, where they are owed
  // though their lines are hidden. The filter makes a new array, so sorting leaves the selection
  // above in its order.
  const recent = all.filter(({ date, pw }) => date >= since && !pw).sort((a, b) => inOrder(b.date, a.date))
  // lateOf counts in the document's currency, so each sum is converted before adding; rounding
  // waits until the total.
  const late = open.reduce((sum, doc) => sum + lateOf(company, doc) * rate(company, doc), 0)
  return {
    party: party.name,
    company: { name, address, phone, email, taxId },
    taxLabel: taxName(company),
    taxIdLabel: taxNoName(company),
    cur: currency,
    dec: curDec(company),
    lang: 'en',
    balance: inCoins(company, partyBalance(company, side, party.id)),
    overdue: inCoins(company, late),
    open: open.map(doc => shared(company, doc)),
    docs: recent
      .filter(({ type }) => type !== 'QT')
      .slice(0, MOST_DOCS)
      .map(doc => shared(company, doc)),
    quotes: recent
      .filter(({ type, status }) => type === 'QT' && status !== 'converted')
      .slice(0, MOST_QUOTES)
      .map(doc => ({ ...shared(company, doc), kind: 'quote', canAccept: canAccept(doc), until: doc.due })),
    stmt: partyStatement(company, side, party, since).map(({ date, number, text, amount, balance }) => [
      date,
      number,
      text,
      inCoins(company, Math.max(amount, 0)),
      inCoins(company, Math.max(-amount, 0)),
      inCoins(company, balance),
    ]),
  }
}
