/*
 * Turns what was read from a supplier's paper into a draft bill, return or expense, warns where
 * the books seem to have it already, and suggests an expense category. Both kinds of draft take
 * their lines from `linesOf`; then only the bill is evened up to the paper's total, and only the
 * expense is converted to the company's currency. The caller adds the file's hash to the draft,
 * and `docDuplicates` compares it with that of later papers.
 */
import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { waitingOf } from '../core/kinds/newrecords'
import { inCoins, isForeign } from '../core/money/money'
import { bearsNoTax, TAX_CATS } from '../core/money/packs'
import { fxRateOn } from '../core/money/rates'
import { byId } from '../core/records/records'
import { type Doc, type DocLine, docTotals, heldAs } from '../core/trade/documents'
import { type Expense, expTotals } from '../core/trade/expenses'
import { totalsOf } from '../core/trade/figures'
import type { Party } from '../core/trade/parties'
import { today } from '../core/values/dates'
import { plainName, r2 } from '../core/values/values'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { expenseDue, newExpense } from '../finance/expenses/expenses'
import type { Reading, ReadingLine } from './ubl'

declare module '../core/trade/documents' {
  interface Doc {
    /** The SHA-256 of the file that it was read from. */
    srcHash?: string
  }
}

declare module '../core/trade/expenses' {
  interface Expense {
    srcHash?: string
    /** The tax number on the supplier's paper. */
    supTrn?: string
  }
}

/**
 * Own keys only: with `in`, an inherited name such as "toString" would pass for a category.
 */
const isCategory = (cat: string): cat is keyof typeof TAX_CATS => Object.hasOwn(TAX_CATS, cat)

/** A line that comes to the supplier's amount. What he took off at its end is in the price. */
function lineOf({ desc, qty, price, net, tax, cat }: ReadingLine): DocLine {
  const taxCat = isCategory(cat) ? cat : undefined
  // The price stays where it gives the net amount. Otherwise the net amount decides: 10 at 5 with
  // a net of 45 get a price of 4.5. It isn't rounded, as 3 for a net of 10 would come to 9.99 at
  // 3.33.
  return {
    desc,
    qty,
    price: r2(qty * price) === r2(net) ? price : net / qty,
    tax: bearsNoTax(taxCat) ? 0 : tax,
    taxCat,
  }
}

/** All of the document in one line, where it has none. */
function sumLine({ supplier, number, total, tax, ...reading }: Reading): DocLine {
  // A net amount of 0 counts as not read. Tax is an amount on the paper but a percentage in a
  // line: a total of 105 with tax of 5 gives a net of 100 and 5 %.
  const net = reading.net || r2(total - tax)
  return {
    desc: `${supplier || 'Supplier'} ${number}`.trim(),
    qty: 1,
    price: net,
    tax: net ? r2((tax / net) * 100) : 0,
  }
}

/**
 * The paper's own lines must come first: `mark` pairs them with the draft's lines by their place.
 */
const linesOf = (reading: Reading) =>
  reading.lines.length ? [...reading.lines, ...reading.charges].map(lineOf) : [sumLine(reading)]

/** A purchase bill that says what a supplier's document says, or a return from his credit note. */
export function billFrom(company: Company, reading: Reading, supplier?: Party): Doc {
  const { credit, number, trn, cur, due, total, round } = reading
  const date = reading.date || today()
  const doc = makeDocument(company, credit ? 'PR' : 'PB', {
    ...(supplier ? partySnap(date, supplier) : { partyName: reading.supplier }),
    partyTax: trn || supplier?.taxId || '',
    date,
    due: due || date,
    ref: number,
    taxInc: false,
    round: false,
    cur: cur || company.settings.currency,
    lines: linesOf(reading),
  })
  // Evens the bill up to the paper: 105 there against lines of 104.99 adds 0.01, without tax,
  // which would shift the total again. Where no total was read, such a line would cancel out the
  // whole bill.
  const left = inCoins(company, total + round - docTotals(company, doc).total, doc.cur)
  if (total && left) doc.lines.push({ desc: 'Rounding', qty: 1, price: left, tax: 0, taxCat: 'Z' })
  return doc
}

/** The same as an expense, which is always in the company's own currency. */
export function expenseFrom(company: Company, reading: Reading, supplier?: Party): Expense {
  const { cur, number, trn } = reading
  const date = reading.date || today()
  if (reading.credit) throw new Refusal('A credit note can only become a purchase return')
  // A foreign currency needs a rate for the paper's date, or its prices can't be converted.
  const rate = isForeign(company, cur) ? fxRateOn(company, cur, date)?.rate : 1
  if (!rate) throw new Refusal(`Enter the exchange rate of ${cur} first`, { field: 'cur' })
  // Only prices are converted: 100 at a rate of 3.5 becomes 350, while the tax is a percentage and
  // stays.
  const draft: Expense = {
    ...newExpense(company),
    date,
    supplierId: supplier?.id,
    payee: supplier ? '' : reading.supplier,
    ref: number,
    supTrn: trn,
    lines: linesOf(reading).map(({ desc, qty, price, tax }) => ({ desc, qty, price: Number(price) * rate, tax })),
  }
  return { ...draft, due: reading.due || expenseDue(company, draft) }
}

/** What seems to be the same as a document that was read, also where it still waits for approval: each warning once. */
export function docDuplicates(company: Company, reading: Reading, hash: string, supplier?: Party): string[] {
  const number = plainName(reading.number)
  const total = reading.total + reading.round
  // Without the check for 0, papers whose total wasn't read would match records that come to
  // nothing.
  const isTotal = (other: number) => total > 0 && Math.abs(other - total) < 0.01
  const warnings = new Set<string>()

  for (const expense of [...company.expenses, ...waitingOf(company, 'expenses')]) {
    const payee = byId(company.suppliers, expense.supplierId)?.name ?? expense.payee
    // The name counts beside the id, as an expense may have been saved with just a payee. A paper
    // that names nobody matches nobody, or it would match each expense with a blank payee.
    const isTheirs = supplier
      ? expense.supplierId === supplier.id || plainName(payee) === plainName(supplier.name)
      : Boolean(reading.supplier) && plainName(payee) === plainName(reading.supplier)
    // The surest sign comes first, and an expense gives one warning at most. The same file counts
    // whoever the supplier is.
    if (expense.srcHash === hash) warnings.add(`Same file already saved as expense ${expense.number}`)
    else if (isTheirs && number && plainName(expense.ref) === number)
      warnings.add(`Invoice no. ${reading.number} already saved as expense ${expense.number}`)
    else if (isTheirs && expense.date === reading.date && isTotal(expTotals(company, expense).total))
      warnings.add(`Expense ${expense.number} has the same supplier, date and total`)
  }
  for (const doc of company.docs) {
    // A cancelled or rejected bill doesn't keep its paper from being entered again.
    if ((doc.type !== 'PB' && doc.type !== 'PR') || ['cancelled', 'rejected'].includes(heldAs(doc) ?? '')) continue
    const isTheirs = supplier !== undefined && doc.partyId === supplier.id
    if (doc.srcHash === hash) warnings.add(`Same file already saved as bill ${doc.number}`)
    else if (isTheirs && number && plainName(doc.ref) === number)
      warnings.add(`Invoice no. ${reading.number} already saved as bill ${doc.number}`)
    else if (isTheirs && doc.date === reading.date && isTotal(totalsOf(company, doc).total))
      warnings.add(`Bill ${doc.number} has the same supplier, date and total`)
  }
  return [...warnings]
}

/** Words on a document, and those in the name of the category that it belongs to. */
const CATEGORIES = [
  [/fuel|petrol|diesel/i, /fuel/i],
  [/electric|water|utility/i, /utilit|electric/i],
  [/internet|mobile|telecom/i, /tele|internet|phone/i],
  [/\brent|\blease|tenancy/i, /rent/i],
  [/parking|\btoll|\bfine|salik/i, /fine|toll|transport/i],
  [/restaurant|cafe|\bmeal|food/i, /meal|food|entertain/i],
  [/stationery|office|printer|paper/i, /office|stationery/i],
  [/hotel|flight|airline|travel/i, /travel/i],
  [/advert|marketing/i, /market|advert/i],
] as const

/** The category that an expense probably belongs to, and why. */
export function suggestCategory(company: Company, reading: Reading, supplier?: Party): { cat: string; why: string } {
  const counts = new Map<string, number>()
  for (const { supplierId, payee, category } of company.expenses)
    if (supplier ? supplierId === supplier.id : reading.supplier && plainName(payee) === plainName(reading.supplier))
      counts.set(category, (counts.get(category) ?? 0) + 1)
  // The most frequent category wins; among equals, the one met first in the expenses, as sorting
  // keeps their order.
  const [used] = [...counts].sort(([, a], [, b]) => b - a)
  if (used) return { cat: used[0], why: `used ${used[1]}× before for this supplier` }
  const text = [reading.supplier, ...reading.lines.map(({ desc }) => desc)].join(' ')
  // A match counts only if the company has such a category; otherwise the search goes on. "Hotel
  // restaurant" gives the one for meals, or the one for travel where there is none for meals.
  for (const [words, names] of CATEGORIES) {
    const cat = words.test(text) ? company.settings.expCats.find(name => names.test(name)) : undefined
    if (cat) return { cat, why: 'from the words on the document' }
  }
  return { cat: '', why: '' }
}
