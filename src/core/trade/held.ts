import type { Company } from '../company'
import type { Name } from '../kinds/collections'
import { type AnyRecord, recordsOf } from '../kinds/references'
import { isOwed } from '../money/money'
import { derived } from '../records/derived'
import { differences } from '../records/lists'
import { grouped } from '../records/records'
import { groupBy, inOrder } from '../values/values'
import { type Doc, rate } from './documents'

// A part of what a document bills may be held back until the work is accepted: retention, for one. Until it is released,
// nobody owes it, and from then on it is due.

export interface Held {
  docId: string
  /** When it was held back, or released. */
  date: string
  /** In the company's currency; below zero it was released. */
  amount: number
}

/** Records that hold back a part of documents. */
export interface Holder {
  of: Name
  /** The ids of the documents that such a record may hold a part of. */
  docs(record: AnyRecord): readonly string[]
  held(company: Company, record: AnyRecord): readonly Held[]
}

export const heldBack: Holder[] = []

const byDoc = derived((company: Company) =>
  groupBy(
    heldBack
      .flatMap(({ of, held }) => recordsOf(company, of).flatMap(record => held(company, record)))
      .sort((a, b) => inOrder(a.date, b.date)),
    ({ docId }) => docId,
  ),
)

const NONE: readonly Held[] = []

/** What was held back of a document and released, in its order. */
export const heldOn = (company: Company, { id }: Doc): readonly Held[] => byDoc(company).get(id) ?? NONE

/** What is held back of a document now, in its own currency. */
export const heldOf = (company: Company, doc: Doc) =>
  heldOn(company, doc).reduce((sum, { amount }) => sum + amount, 0) / rate(company, doc)

/** The ids of documents of which another part may be held back than before. */
export function* touchedHeld(company: Company, before: Company): Iterable<string> {
  for (const { of, docs } of heldBack) {
    const now = recordsOf(company, of)
    const holders = grouped(docs)
    for (const record of differences(recordsOf(before, of), now)) yield* docs(record)
    // Where one document doesn't count any more, more may be released of the next.
    for (const { id } of differences(before.docs, company.docs))
      for (const record of holders(now, id)) yield* docs(record)
  }
}

/** A part of a document that is due on a day of its own. */
export interface Due {
  /** None where the document has none. */
  due: string | undefined
  /** In the document's currency. */
  amount: number
}

/**
 * When `left` of a document is due, the oldest part first, as things stood on a day when one is given. What was released
 * is due from then on, and paid last.
 */
export function duesOf(company: Company, doc: Doc, left: number, upto?: string): readonly Due[] {
  const dues: Due[] = []
  let rest = left
  for (const { date, amount } of heldOn(company, doc).toReversed()) {
    if (amount > 0 || (upto && date > upto) || !isOwed(company, rest, doc.cur)) continue
    const released = Math.min(-amount / rate(company, doc), rest)
    dues.unshift({ due: doc.due && doc.due > date ? doc.due : date, amount: released })
    rest -= released
  }
  return dues.length && !isOwed(company, rest, doc.cur) ? dues : [{ due: doc.due, amount: rest }, ...dues]
}
