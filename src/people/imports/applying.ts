/*
 * Takes the checked rows of an import file over into the company and logs what was done. Rows with
 * errors are left out and counted, while the ready ones are sorted by what they change: people,
 * days, pay figures and pay heads. All writes happen inside one whole, and the log entry comes
 * last, because it needs the state before and after them.
 */
import { currentUser, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { inText } from '../../core/kinds/collections'
import { put, whole } from '../../core/records/records'
import { gid } from '../../core/values/values'
import { writeDays } from '../../payroll/attendance/days'
import { storeEmployees } from '../../payroll/employees'
import { storeHead } from '../../payroll/pay/components'
import { renewDrafts, typeFigures } from '../../payroll/pay/runs'
import { IMPK, type KindKey } from './catalogue'
import type { ImportRow } from './kinds/kind'
import { type HrImport, stepsSince } from './log'
import type { ImportFile } from './reading'

/** Rows that will be taken over. */
export const isReady = ({ errs, changes }: ImportRow) => !errs.length && changes !== undefined

/** Faulty rows that the log names. */
const MOST_FAILED = 200

/** Takes over all rows without a fault, in one step. Answers what the log says of it. */
export function applyImport(company: Company, key: KindKey, file: Pick<ImportFile, 'name' | 'tpl'>, rows: ImportRow[]) {
  const ready = rows.filter(isReady)
  if (!ready.length) throw new Refusal('Nothing to import – fix the rows marked in red')
  // Has to be taken before the first write: stepsSince gets it beside the changed company to work
  // out the undo steps.
  const before = { ...company }
  return whole(company, () => {
    // One row may carry a person, days, figures and a head, so each kind is gathered over all rows
    // and written together.
    const changes = ready.flatMap(({ changes }) => changes ?? [])
    const people = changes.flatMap(({ person }) => (person ? [person] : []))
    const days = changes.flatMap(({ days = [] }) => days)
    if (people.length) storeEmployees(company, people)
    if (days.length) writeDays(company, days)
    typeFigures(
      company,
      changes.flatMap(({ figures = [] }) => figures),
    )
    const heads = changes.flatMap(({ head }) => head ?? [])
    for (const head of heads) storeHead(company, head)
    // Once after all heads are stored, not once for each.
    if (heads.length) renewDrafts(company)

    const added = ready.filter(({ act }) => act === 'new').length
    // Of 10 rows with 8 ready and 5 of them new, it says done 8, added 5, updated 3, skipped 2. A
    // row with neither errors nor changes counts as skipped, but is not among the failed. The undo
    // steps are worked out before the entry is put, so they do not contain the entry itself.
    const entry: HrImport = {
      id: `IMP-${gid()}`,
      kind: key,
      tpl: file.tpl,
      file: file.name,
      at: new Date().toISOString(),
      by: currentUser()?.name ?? '',
      rows: rows.length,
      done: ready.length,
      added,
      updated: ready.length - added,
      skipped: rows.length - ready.length,
      failed: rows
        .filter(({ errs }) => errs.length)
        .slice(0, MOST_FAILED)
        .map(({ row, errs }) => [row, errs.join('; ')]),
      undo: stepsSince(before, company),
    }
    put(company, 'hrImports', entry)
    audit(company, `Imported ${inText(IMPK[key].name)}`, `${file.name} · ${ready.length} rows`)
    return entry
  })
}
