import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { stored } from '../../core/kinds/references'
import { derived } from '../../core/records/derived'
import { put, whole } from '../../core/records/records'
import { ST } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { bumpNumber, nextNumber } from '../../core/trade/numbering'

/** Two documents with one number: both computers were offline when they gave it out. */
export interface Duplicate {
  cid: string
  /** The earlier one. */
  a: Doc
  b: Doc
}

const pairs = derived(({ docs }: Company) => {
  const first = new Map<string, Doc>()
  const found: { a: Doc; b: Doc }[] = []
  for (const doc of docs) {
    const key = `${doc.type} ${doc.number}`
    const a = first.get(key)
    if (!a) first.set(key, doc)
    else if (doc.number) found.push({ a, b: doc })
  }
  return found
})

export const dupNumbers = (): Duplicate[] =>
  ST.meta.companies.flatMap(({ id }) => pairs(ST.cos[id] as Company).map(pair => ({ cid: id, ...pair })))

/** Gives a document the next number of its type. Answers it. */
export function renumber(company: Company, id: string): string {
  const doc = stored(company, 'docs', id)
  const number = nextNumber(company, doc.type, doc.date)
  whole(company, () => {
    put(company, 'docs', { ...doc, number })
    bumpNumber(company, doc.type, doc.date, number)
    audit(company, 'Renumbered duplicate', `${doc.number} → ${number}`)
  })
  return number
}
