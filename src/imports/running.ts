/*
 * Takes over the rows of a file. `importRows` has them checked and lets the kind complete the
 * records, then `store` writes them and reports what was new and what changed, which goes into the
 * log as one batch along with an audit entry. Completing may pause, so the whole round starts
 * again from the check if the data changed during it.
 */
import { currentUser } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { addRecords } from '../core/kinds/newrecords'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { byId, put, whole } from '../core/records/records'
import { inSteps } from '../core/saving/steps'
import { JV_VER } from '../core/store'
import { gid, groupBy } from '../core/values/values'
import { checkRows, type ImportOptions } from './checking'
import type { Column, ImportKind, ImportRow, Written } from './kind'
import { type ChangedRecord, changeOf, type ImportBatch } from './log'
import type { Table } from './tables'

/** Rows that are taken over. */
export const isReady = ({ errs, act }: ImportRow) => !errs.length && act !== undefined

export interface ImportResult {
  rows: readonly ImportRow[]
  added: number
  updated: number
  /** Nothing where no record changed. */
  batch?: ImportBatch
  /** What the user is told where new ones have to wait. */
  held?: string
}

/** Takes over all rows without a fault, in one step, and keeps how everything was before. */
export async function importRows(
  company: Company,
  { kind, ...about }: Pick<ImportBatch, 'target' | 'source' | 'file'> & { kind: ImportKind },
  table: Pick<Table, 'heads' | 'lines'>,
  columns: readonly Column[],
  options: ImportOptions,
): Promise<ImportResult> {
  for (;;) {
    const rows = await checkRows(company, kind, table, columns, options)
    const version = JV_VER
    const ready = rows.filter(isReady)
    // One write for each record, the last one. In a list, if row 2 adds a customer and row 5
    // updates it by the same code, row 5's record already builds on row 2's, so nothing is lost.
    const latest = new Map(
      ready.flatMap(({ writes }) => writes).map(write => [`${write[0]} ${write[1].id}`, write] as const),
    )
    for await (const [, record] of inSteps(latest.values())) kind.finish?.(company, record)
    // Somebody changed something meanwhile.
    if (version !== JV_VER) continue
    // Counts rows, not records: two rows that update one customer count as two, and a row that
    // finds nothing to change counts as updated too.
    const added = ready.filter(({ act }) => act === 'new').length
    const updated = ready.length - added
    const skipped = rows.length - ready.length
    if (!latest.size) return { rows, added, updated }
    // No await stands between the version test and this call, so the records are still the ones
    // that were checked.
    return whole(company, () => {
      const { held, ...changes } = store(company, [...latest.values()])
      const batch: ImportBatch = {
        ...{ id: `ib${gid()}`, ...about, at: new Date().toISOString(), by: currentUser()?.name ?? '' },
        ...changes,
        skipped,
      }
      put(company, 'importLog', batch)
      const did = `${added} added, ${updated} updated, ${skipped} skipped`
      audit(company, 'Import', [kind.name, did, about.file].filter(Boolean).join(' · '))
      return { rows, added, updated, batch, held }
    })
  }
}

function store(company: Company, writes: readonly Written[]) {
  const added: { arr: Name; id: string }[] = []
  const updated: ChangedRecord[] = []
  const held: (string | undefined)[] = []
  for (const [arr, written] of groupBy(writes, ([arr]) => arr)) {
    const records = written.map(([, record]) => record as unknown as AnyRecord)
    const stored = recordsOf(company, arr)
    // The id decides here, not the row's `act`: a record that one row added and a later one
    // updated is still fresh.
    const fresh = records.filter(({ id }) => !byId(stored, id))
    const changed = records.filter(({ id }) => byId(stored, id))
    // Has to come before `put`, while `stored` still has the old record to compare with.
    updated.push(...changed.map(record => changeOf(arr, byId(stored, record.id) as AnyRecord, record)))
    added.push(...fresh.map(({ id }) => ({ arr, id })))
    put(company, arr, changed as never[])
    // What was open in the old books was approved there.
    if (arr === 'docs') put(company, arr, fresh as never[])
    else if (fresh.length) held.push(addRecords(company, { [arr]: fresh }))
  }
  // Several lists may each have a message; the user is told the first.
  return { added, updated, held: held.find(Boolean) }
}
