import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { differences } from '../core/records/lists'
import { byId, changeGuards, grouped, put } from '../core/records/records'
import { isQuiet } from '../core/saving/cycle'
import { isPayable } from '../core/trade/doctypes'
import { type Doc, heldAs } from '../core/trade/documents'
import { groupBy } from '../core/values/values'

// Hours, expenses and the like are billed only once. The lines of an invoice name what they bill, and nobody else notes
// it: so a line that is taken out, and an invoice that is cancelled or deleted, leave it free to be billed again.

declare module '../core/trade/documents' {
  interface DocLine {
    /** The ids of what it bills. */
    bills?: readonly string[]
  }
}

const naming = grouped(({ lines }: Doc) => lines.flatMap(({ bills = [] }) => bills))

/** Whether a document bills what its lines name: it counts, or may do so once it is approved. */
export const isBilling = (doc?: Doc): doc is Doc =>
  doc !== undefined && isPayable(doc) && [undefined, 'pending'].includes(heldAs(doc))

/** The document that bills something, as long as it does. */
export const billedOn = ({ docs }: Company, id: string): Doc | undefined => naming(docs, id).find(isBilling)

/** Refuses an invoice, however it comes or comes back, for what another one has billed meanwhile. */
function billOnce(company: Company, { docs }: Company) {
  if (isQuiet()) return
  for (const { id } of differences(docs, company.docs)) {
    const doc = byId(company.docs, id)
    // Most bill nothing. To find others as they were, all documents from before the change would have to be gone through.
    if (!isBilling(doc) || !doc.lines.some(({ bills }) => bills?.length)) continue
    const before = byId(docs, id)
    const known = new Set(isBilling(before) ? before.lines.flatMap(({ bills = [] }) => bills) : [])
    for (const { bills = [], desc } of doc.lines)
      for (const billed of bills) {
        const other =
          !known.has(billed) && naming(company.docs, billed).find(other => other.id !== id && isBilling(other))
        if (other) throw new Refusal(`Already billed on ${other.number}: ${desc}`)
      }
  }
}

/** Older versions noted the document with what it bills. Now its own lines name that. */
export function nameBilled(company: Company, billed: readonly { readonly id: string; readonly doc?: string }[]) {
  const byDoc = groupBy(billed, ({ doc }) => doc)
  for (const list of ['docs', 'bin'] as const)
    put(
      company,
      list,
      company[list].flatMap(doc => {
        const bills = byDoc.get(doc.id)?.map(({ id }) => id)
        const [first, ...others] = doc.lines
        return bills && first
          ? { ...doc, lines: [{ ...first, bills: [...(first.bills ?? []), ...bills] }, ...others] }
          : []
      }) as never,
    )
}

export function install() {
  changeGuards.push(billOnce)
}
