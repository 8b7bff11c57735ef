import type { Company } from '../core/company'
import { collection, type Name } from '../core/kinds/collections'
import type { AnyRecord } from '../core/kinds/references'
import { derived } from '../core/records/derived'
import { put } from '../core/records/records'

/** What an import did, and how everything was before. */
export interface ImportBatch {
  id: string
  /** What was imported, and the program that it came from. */
  target: string
  source: string
  /** Name of the file. */
  file: string
  /** ISO time. */
  at: string
  by: string
  added: readonly { arr: Name; id: string }[]
  updated: readonly ChangedRecord[]
  /** Rows that weren't taken over. */
  skipped: number
  /** ISO time. */
  undone?: string
  /** Added records that were in use by then. */
  kept?: readonly string[]
}

export interface ChangedRecord {
  arr: Name
  id: string
  /** The fields that the import wrote, as they were and as it left them. */
  before: Readonly<Record<string, unknown>>
  after: Readonly<Record<string, unknown>>
}

declare module '../core/company' {
  interface Collections {
    importLog: ImportBatch
  }
}

collection('importLog', {
  one: 'Import',
  many: 'Imports',
  modules: 'set cust supp items',
  unbooked: true,
  apart: true,
  dates: [],
  lacking: { added: [], updated: [] },
})

/** The ids of documents that were taken over from other books. */
export const importedDocs = derived(
  ({ importLog }: Company): ReadonlySet<string> =>
    new Set(importLog.flatMap(({ added }) => added.flatMap(({ arr, id }) => (arr === 'docs' ? id : [])))),
)

export const isSame = (one: unknown, other: unknown) => one === other || JSON.stringify(one) === JSON.stringify(other)

/** What an import does to a record that was there. */
export function changeOf(arr: Name, before: AnyRecord, now: AnyRecord): ChangedRecord {
  const isOther = (key: string) => !isSame(before[key], now[key])
  const part = (record: AnyRecord) => Object.fromEntries(Object.entries(record).filter(([key]) => isOther(key)))
  return { arr, id: before.id, before: part(before), after: part(now) }
}

/** Lets go of what a record was: an undo doesn't bring back what was erased. */
export function forgetBefore(company: Company, id: string) {
  const batches = company.importLog.filter(({ updated }) => updated.some(change => change.id === id))
  put(
    company,
    'importLog',
    batches.map(batch => ({ ...batch, updated: batch.updated.filter(change => change.id !== id) })),
  )
}
