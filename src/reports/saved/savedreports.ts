import { currentUser, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { gid } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import type { Statement } from './statement'

interface Kept {
  id: string
  name: string
  /** ISO time of the last save. */
  at: string
}

/** A report with all that was chosen for it. It is opened with the figures of that day. */
export interface SavedReport extends Kept {
  kind?: undefined
  /** Its key. */
  tab: string
  from: string
  to: string
  cc: string
  /** What else it is limited to. */
  hf: Partial<ReportFilter>
  /** The user who saved it. */
  by: string
}

export interface SavedStatement extends Kept, Statement {
  kind: 'ebstmt'
}

declare module '../../core/company' {
  interface Collections {
    savedReps: SavedReport | SavedStatement
  }
}

collection('savedReps', {
  one: 'Saved report',
  many: 'Saved reports',
  modules: 'rep',
  unbooked: true,
  saved: 'Report saved',
  dates: [],
})

/** The report that a saved one opens. A monthly statement is for those who may have the statements of its side. */
export const reportOf = (saved: SavedReport | Pick<SavedStatement, 'kind' | 'party'>): string =>
  saved.kind ? (saved.party === 's' ? 'sstmt' : 'stmt') : saved.tab

const LONGEST = 60

/** Keeps a report under a name. It takes the place of a saved report that is called so, whatever the letters' case. */
export function saveReport(company: Company, name: string, tab: string, filter: Partial<ReportFilter>) {
  const called = name.trim().slice(0, LONGEST)
  if (!called) throw new Refusal('Give the report a name')
  const same = company.savedReps.find(({ kind, name }) => !kind && name.toLowerCase() === called.toLowerCase())
  const { from = '', to = '', cc = '', ...hf } = filter
  const report: SavedReport = {
    id: same?.id ?? `sr${gid()}`,
    name: called,
    at: new Date().toISOString(),
    by: currentUser()?.name ?? '',
    tab,
    from,
    to,
    cc,
    hf,
  }
  storeRecord(company, 'savedReps', report, report)
  return called
}

/** Keeps a monthly statement, and answers it as it was stored. */
export function saveStatement(company: Company, given: SavedStatement): SavedStatement {
  if (!given.name.trim()) throw new Refusal('Give the report a name', { field: 'name' })
  const statement = { ...given, id: given.id || `sr${gid()}`, name: given.name.trim(), at: new Date().toISOString() }
  storeRecord(company, 'savedReps', statement, statement)
  return statement
}
