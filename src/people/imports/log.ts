import { SECRETS } from '../../core/access/secrets'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { loadSteps } from '../../core/normalize'
import { byId, put } from '../../core/records/records'
import type { Employee, PayRunRow, Timesheet } from '../../core/staff'
import type { PayHead } from '../../payroll/pay/components'
import type { KindKey } from './catalogue'

/** What an import did, and how everything was before. */
export interface HrImport {
  id: string
  kind: KindKey
  /** The program's own template that the file was made from: "emp v1". */
  tpl: string
  file: string
  /** ISO time. */
  at: string
  by: string
  /** Of the file: all, those that were taken over, and the others. */
  rows: number
  done: number
  skipped: number
  added: number
  updated: number
  /** Rows as numbered in the sheet, and what was wrong with them. */
  failed: readonly (readonly [row: number, why: string])[]
  /** Empty once it was rolled back. */
  undo: readonly UndoStep[]
  undone?: true
  undoneAt?: string
}

/** What an import changed, as it was before and as it left it. */
export type UndoStep =
  | { t: 'new'; empId: string; after: Employee }
  | { t: 'emp'; empId: string; before: Employee; after: Employee }
  /** Days of a month that others took the place of. */
  | { t: 'att'; empId: string; ym: string; before: Timesheet['days']; after: Timesheet['days'] }
  /** What was typed of somebody's salary; there is nothing before where he had no row, or the month no run. */
  | { t: 'var'; empId: string; ym: string; before?: TypedPart; after: TypedPart; newRun?: true }
  | { t: 'heads'; before?: readonly PayHead[]; after?: readonly PayHead[] }

/** Some typed figures of a row: which of them were typed, and what they are. */
export type TypedPart = Partial<PayRunRow>

declare module '../../core/company' {
  interface Collections {
    hrImports: HrImport
  }
}

collection('hrImports', {
  one: 'HR import',
  many: 'HR imports',
  modules: 'hr payroll',
  unbooked: true,
  apart: true,
  dates: [],
  lacking: { undo: [], failed: [] },
})
for (const field of ['pin', 'pinSent'])
  for (const side of ['before', 'after']) SECRETS.push({ at: `cos.*.hrImports.undo.${side}.${field}`, inBackups: true })

// Older versions kept employees there as text, in which nobody finds what is secret or was erased.
loadSteps.push(company => {
  const isText = (step: UndoStep) => typeof step.after === 'string'
  const old = company.hrImports.filter(({ undo }) => undo.some(isText))
  put(
    company,
    'hrImports',
    old.map(entry => ({ ...entry, undo: [] })),
  )
})

/** Lets go of what somebody's record was: a rollback doesn't bring back what was erased. */
export function forgetPerson(company: Company, id: string) {
  const isHis = (step: UndoStep) => (step.t === 'new' || step.t === 'emp') && step.empId === id
  const entries = company.hrImports.filter(({ undo }) => undo.some(isHis))
  put(
    company,
    'hrImports',
    entries.map(entry => ({ ...entry, undo: entry.undo.filter(step => !isHis(step)) })),
  )
}

const figureOf = (row: PayRunRow, key: string) =>
  key.startsWith('h:') ? row.heads?.[key.slice(2)] : row[key as keyof PayRunRow]

/** What a row says of some typed figures. */
export function typedPart(row: PayRunRow, keys: readonly string[]): TypedPart {
  const heads = keys.filter(key => key.startsWith('h:'))
  return {
    ...Object.fromEntries(keys.filter(key => !heads.includes(key)).map(key => [key, figureOf(row, key)])),
    heads: Object.fromEntries(heads.map(key => [key.slice(2), Number(figureOf(row, key) ?? 0)])),
    ed: Object.fromEntries(keys.flatMap(key => (row.ed?.[key] ? [[key, true as const]] : []))),
  }
}

/** All that changed of a company's people since it was as `before`, step by step. */
export function stepsSince(before: Company, company: Company): UndoStep[] {
  const steps: UndoStep[] = []
  for (const after of company.employees) {
    const old = byId(before.employees, after.id)
    if (!old) steps.push({ t: 'new', empId: after.id, after })
    else if (old !== after) steps.push({ t: 'emp', empId: after.id, before: old, after })
  }
  for (const { id, empId, month, days } of company.timesheets) {
    const old = byId(before.timesheets, id)?.days ?? {}
    const changed = old === days ? [] : Object.entries(days).filter(([key, day]) => old[key] !== day)
    if (!changed.length) continue
    const replaced = changed.flatMap(([key]) => (old[key] ? [[key, old[key]] as const] : []))
    steps.push({ t: 'att', empId, ym: month, before: Object.fromEntries(replaced), after: Object.fromEntries(changed) })
  }
  for (const run of company.payruns) {
    const old = byId(before.payruns, run.id)
    if (old === run) continue
    const rows = new Map(old?.rows.map(row => [row.empId, row]))
    for (const row of run.rows) {
      const known = rows.get(row.empId)
      const isTyped = (key: string) => !known?.ed?.[key] || figureOf(known, key) !== figureOf(row, key)
      const keys = Object.keys(row.ed ?? {}).filter(isTyped)
      if (!keys.length) continue
      steps.push({
        ...{ t: 'var', empId: row.empId, ym: run.month, after: typedPart(row, keys) },
        ...(known && { before: { ...typedPart(known, keys), manual: known.manual } }),
        ...(!old && { newRun: true }),
      })
    }
  }
  const [was, is] = [before, company].map(({ settings }) => settings.payroll.heads)
  if (was !== is) steps.push({ t: 'heads', before: was, after: is })
  return steps
}
