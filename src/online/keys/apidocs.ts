import { holdDocument } from '../../approvals/documents'
import { docApprKind } from '../../approvals/kinds'
import { despiteLocks, lockedTo } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { making } from '../../core/jobs'
import { loadSteps } from '../../core/normalize'
import { byId, put, whole } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { quietly } from '../../core/saving/cycle'
import { ST } from '../../core/store'
import { isSale, partiesOf } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { bumpNumber, nextNumber } from '../../core/trade/numbering'
import { isSame } from '../../core/values/canon'
import { OWN_FIELDS } from '../../documents/changes/copying'
import { replaceDocument } from '../../documents/storing'
import { syncedSteps } from '../sync/run'

// Documents that other programs write on the company server say only what those know.

declare module '../../core/trade/documents' {
  interface Doc {
    /** Another program wrote it. */
    src?: 'api'
  }
}

const NOBODY = '(API)'
const LINE = { desc: '', qty: 1, price: 0, tax: 0, unit: '' }

/** Its customer may arrive after it. */
const isNamed = ({ partyName }: Doc) => Boolean(partyName) && partyName !== NOBODY
const hasLines = ({ lines }: Doc) => lines.every(({ unit, desc }) => unit !== undefined && desc !== undefined)

/** Whether the program has it in hand. A shop may go on with its orders, but not with what counts in the books. */
const isTaken = (doc: Doc) => doc.number !== '' && (doc.created !== undefined || !docApprKind(doc))

const incomplete = recordsThat(
  'docs',
  doc => doc.src === 'api' && !(isNamed(doc) && doc.due && doc.status !== undefined && isTaken(doc) && hasLines(doc)),
)

const completed = (company: Company, doc: Doc): Doc => ({
  ...doc,
  partyName: isNamed(doc) ? doc.partyName : (byId(company[partiesOf(doc.type)], doc.partyId)?.name ?? NOBODY),
  due: doc.due || doc.date,
  status: doc.status ?? '',
  lines: hasLines(doc) ? doc.lines : doc.lines.map(line => ({ ...LINE, ...line })),
})

/** Adds what documents of other programs lack. Each computer does so by itself: it is no change that others need. */
export function completeApiDocs(company: Company) {
  const changed = incomplete(company).flatMap(doc => {
    const now = completed(company, doc)
    return isSame(doc, now) ? [] : now
  })
  if (changed.length) quietly(() => put(company, 'docs', changed))
}

/** Gives them their numbers, where the other program gave none, and keeps out of the books what has to be approved. */
const takeThem = (['sales', 'purch'] as const).map(module =>
  making(module, () => {
    for (const company of Object.values(ST.cos))
      for (const given of incomplete(company)) {
        if (isTaken(given) || isSale(given) !== (module === 'sales')) continue
        const doc = {
          ...given,
          number: given.number || nextNumber(company, given.type, given.date),
          created: Date.now(),
        }
        whole(company, () => {
          // Its day may be locked by now: then it says the same as before.
          if (doc.date > lockedTo(company)) holdDocument(company, doc)
          despiteLocks(() => replaceDocument(company, doc, given))
          if (given.number) return
          bumpNumber(company, doc.type, doc.date, doc.number)
          audit(company, 'Number for a document of another program', doc.number)
        })
      }
  }),
)

export function install() {
  OWN_FIELDS.push('src')
  loadSteps.push(completeApiDocs)
  syncedSteps.push(() => {
    for (const company of Object.values(ST.cos)) completeApiDocs(company)
    for (const take of takeThem) take()
  })
}
