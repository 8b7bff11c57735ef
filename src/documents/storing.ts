import { Refusal } from '../core/access/access'
import { demandOpen, despiteLocks } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { overwriting } from '../core/kinds/storing'
import { isForeign, isOwed, money } from '../core/money/money'
import { runEach } from '../core/records/lists'
import { allBy, byId, put, whole } from '../core/records/records'
import { F, feature } from '../core/settings/features'
import { movesBy, stockQty, stockSign, TINY } from '../core/stock/stock'
import { fitCredits } from '../core/trade/crediting'
import { isPayable, isSale, T, typeName } from '../core/trade/doctypes'
import { atCounter, baseTotal, type Doc, filledLines, live, rate } from '../core/trade/documents'
import { bumpNumber } from '../core/trade/numbering'
import { releaseExcess, wasOnAccount } from '../core/trade/onaccount'
import { custBalance } from '../core/trade/parties'
import { type Payment, typeDir } from '../core/trade/payments'
import { num } from '../core/values/values'
import { demandParty, releasePayments } from './changes/cancelling'
import { checkDuplicate } from './changes/duplicates'
import { blankLine } from './lines'
import { partyOf } from './parties'
import { checkTerms } from './prices'
import { noteRate } from './rates'

feature('credit', { group: 'Selling', label: 'Customer credit limits' })

/** A doubt that the user may set aside: a question alone, or what he did is written down. */
export type Doubt = string | { question: string; details: readonly string[]; logged: string }

/**
 * Speak against storing a document, in their order: throw a Refusal, or answer a doubt that the user may set aside.
 * `previous` is the version that it takes the place of. `gave` is what a user was given to write on: all that differs
 * from it is his. Without it, the program wrote the document.
 */
export const docChecks: ((company: Company, doc: Doc, previous?: Doc, gave?: Doc) => Doubt | undefined)[] = [
  (_, doc, previous, gave) => gave && overwriting('docs', gave, previous, doc),
  checkTerms,
  checkDate,
  checkRate,
  checkDuplicate,
  checkCredit,
  checkNames,
  checkStock,
  checkPaid,
  demandParty,
]

/** Complete a document right before it is stored. */
export const docFinishers: ((company: Company, doc: Doc, previous?: Doc) => void)[] = [noteRate]

/** What a stored document brings with it. Where one of them fails, nothing is stored. */
export const docStored: ((company: Company, doc: Doc, previous?: Doc) => void)[] = [markSource]

/** What follows elsewhere once a document is stored, such as in another company. Where one fails, the document stays. */
export const docFollowed: ((company: Company, doc: Doc, previous?: Doc) => void)[] = []

/** Refuses a document that can't be stored, or answers what its user should know first. */
export function doubtsAbout(company: Company, doc: Doc, gave?: Doc): Doubt[] {
  const previous = byId(company.docs, doc.id)
  // What had to be approved may count as soon as it is another.
  const { appr, ...asked } = doc
  return docChecks.flatMap(check => check(company, asked, previous, gave) ?? [])
}

/** Stores a copy of a document and does what follows from it. */
export function storeDocument(company: Company, draft: Doc, gave?: Doc): Doc {
  return store(company, draft, doubtsAbout(company, draft, gave))
}

/**
 * The same for a new document that makes itself. No missing stock, credit limit or right of the user who happens to be
 * there stops it, only a locked day.
 */
export function storeMade(company: Company, doc: Doc): Doc {
  for (const check of [checkRate, checkNames]) check(company, doc)
  return store(company, doc)
}

/** Whoever makes documents comes through here, with the doubts that were set aside. */
function store(company: Company, draft: Doc, doubts: Doubt[] = []): Doc {
  const previous = byId(company.docs, draft.id)
  const doc = structuredClone({ ...draft, versions: undefined })
  doc.number = doc.number.trim()
  doc.lines = filledLines(doc)
  if (!doc.lines.length) doc.lines.push(blankLine(company, doc))
  for (const line of doc.lines) delete line.proposed
  if (!previous && doc.status === 'draft' && !doc.draftOnly) doc.status = 'sent'
  whole(company, () => {
    for (const finish of docFinishers) finish(company, doc, previous)
    replaceDocument(company, doc, previous)
    if (!previous) bumpNumber(company, doc.type, doc.date, doc.number)
    for (const follow of docStored) follow(company, doc, previous)
    audit(company, `${previous ? 'Edited' : 'Created'} ${typeName(company, doc.type)}`, doc.number)
    for (const doubt of doubts)
      if (typeof doubt !== 'string') audit(company, doubt.logged, [doc.number, ...doubt.details].join(' · '))
  })
  const stored = () => byId(company.docs, doc.id) as Doc
  runEach(docFollowed, company, stored(), previous)
  return stored()
}

/** Puts a document in the place of its last version, and what was paid on it where that belongs now. */
export function replaceDocument(company: Company, doc: Doc, previous?: Doc) {
  // These payments stay as they are, but the books of their days follow the document.
  demandOpen(company, ...movedDays(company, doc, previous))
  releasePayments(company, doc, previous)
  put(company, 'docs', doc)
  fitCredits(company, doc)
  releaseExcess(company, { docId: doc.id })
}

/** Locked days guard themselves, but not before the user has set his doubts aside. */
function checkDate(company: Company, { date }: Doc, previous?: Doc): undefined {
  if (!date) throw new Refusal('Enter the date', { field: 'date' })
  demandOpen(company, date, previous?.date)
}

/** What older versions stored without a rate counts as it did. */
export function missingRate(company: Company, { id, cur, rate }: Doc): string | undefined {
  const previous = byId(company.docs, id)
  const isOld = previous?.cur === cur && !num(previous?.rate)
  if (isForeign(company, cur) && num(rate) <= 0 && !isOld) return `Enter the exchange rate for ${cur}`
}

function checkRate(company: Company, doc: Doc): undefined {
  const reason = missingRate(company, doc)
  if (reason) throw new Refusal(reason, { field: 'rate' })
}

function checkCredit(company: Company, doc: Doc, previous?: Doc): string | undefined {
  const counts = (other?: Doc) => other !== undefined && live(other) && (T[other.type]?.sale ?? 0) > 0
  const customer = F(company, 'credit') && counts(doc) && partyOf(company, doc)
  const limit = customer && num(customer.creditLimit)
  if (!limit) return
  const before = previous?.partyId === doc.partyId && counts(previous) ? baseTotal(company, previous as Doc) : 0
  const added = baseTotal(company, doc) - before
  const balance = custBalance(company, customer.id) + added
  // Whoever adds nothing isn't to blame for the rest.
  if (isOwed(company, added) && isOwed(company, balance - limit))
    return `${customer.name} would be over the credit limit (${money(company, balance)} of ${money(company, limit)}).`
}

function checkNames({ docs }: Company, { id, type, partyName, ...doc }: Doc): undefined {
  const number = doc.number?.trim()
  if (!partyName?.trim())
    throw new Refusal(`Add the ${isSale({ type }) ? 'customer' : 'supplier'} name first`, { field: 'partyId' })
  if (!number) throw new Refusal('Give the document a number', { field: 'number' })
  if (allBy(docs, 'number', number).some(other => other.type === type && other.id !== id))
    throw new Refusal(`Number ${number} is already used. Change it.`, { field: 'number' })
}

/** What a document takes out of stock, by item, in base units: of a kit its parts. */
export function takenBy(company: Company, doc: Doc): Map<string, number> {
  const taken = new Map<string, number>()
  if (stockSign(company, doc) >= 0) return taken
  for (const { itemId, qty } of movesBy(company, doc)) taken.set(itemId, (taken.get(itemId) ?? 0) - qty)
  return taken
}

/** Refuses to take out of stock what isn't there. */
export function checkStock(company: Company, doc: Doc, previous?: Doc): undefined {
  // What was handed over at the counter was there.
  if (company.settings.allowNeg || (atCounter(doc) && !previous)) return
  const before = previous && takenBy(company, previous)
  // Whoever takes no more than before isn't to blame for what is missing.
  for (const [itemId, qty] of takenBy(company, doc))
    if (qty > (before?.get(itemId) ?? 0) && qty > stockQty(company, itemId) + (before?.get(itemId) ?? 0) + TINY)
      throw new Refusal(`Not enough ${byId(company.items, itemId)?.name} in stock`)
}

/** Payments are in the currency of their document, and a refund is no receipt. */
function checkPaid(company: Company, doc: Doc, previous?: Doc): undefined {
  const payments = allBy(company.payments, 'docId', doc.id)
  if (!previous || !payments.length) return
  const meaning = ({ type, cur }: Doc) => `${typeDir(type)} ${cur || company.settings.currency}`
  if (meaning(doc) !== meaning(previous))
    throw new Refusal('This document has payments – delete them before you change its type or currency')
  demandOpen(company, ...movedDays(company, doc, previous))
}

/** The days of payments whose books change together with their document. */
export function movedDays(company: Company, doc: Doc, previous?: Doc): string[] {
  if (!previous) return []
  const isOther = (doc.partyId || '') !== (previous.partyId || '')
  const isRerated = rate(company, doc) !== rate(company, previous)
  const rateOf = (id: string) => rate(company, byId(company.docs, id) ?? doc)
  // A credit note of another rate leaves a difference in the books, as long as both documents count.
  const hasDifference = ({ cnApp }: Payment) => cnApp && rateOf(cnApp) !== rate(company, doc)
  const isToggled = live(doc) !== live(previous)
  return allBy(company.payments, 'docId', doc.id).flatMap(payment =>
    // Money on account stays with whoever paid it.
    isRerated || (isOther && !wasOnAccount(payment)) || (isToggled && hasDifference(payment)) ? payment.date : [],
  )
}

/** The items that a stored document took below zero. */
export const oversold = (company: Company, doc: Doc): string[] =>
  [...takenBy(company, doc).keys()].flatMap(id =>
    stockQty(company, id) < -TINY ? (byId(company.items, id)?.name ?? []) : [],
  )

/** An offer or an order that led to another document is done. An invoice stays what it is. */
function markSource(company: Company, { from }: Doc, previous?: Doc) {
  const source = previous ? undefined : byId(company.docs, from)
  // It still says what was offered on its day.
  if (source && !isPayable(source) && source.status !== 'cancelled')
    despiteLocks(() => put(company, 'docs', { ...source, status: 'converted' }))
}
