import { type Access, allOf, demand, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { derived } from '../../core/records/derived'
import { type Figure, gid, num } from '../../core/values/values'
import { reportAccess } from '../reports'
import { inTime, RB_DATA, type ReportData } from './sources'

/** What somebody wants to know. */
export interface ReportQuery {
  /** Key of the data. */
  data: string
  /** What makes a row, and a column: keys of its parts, or empty. */
  rows: string
  cols: string
  measure: string
  agg: 'sum' | 'count' | 'avg'
  /** Empty where they are open. */
  from: string
  to: string
  /** The part that has to contain a text. */
  fk: string
  fv: string
  /** How many rows are shown; all when empty. */
  top: Figure
  name: string
}

/** A report that somebody made for the company. */
export interface OwnReport extends ReportQuery {
  id: string
  /** Shown on the dashboard. */
  pin?: boolean
}

declare module '../../core/company' {
  interface Collections {
    myReports: OwnReport
  }
}

collection('myReports', {
  one: 'Own report',
  many: 'My reports',
  modules: 'rep',
  saved: 'Own report saved',
  unbooked: true,
  apart: true,
  dates: [],
})

export const FIRST: ReportQuery = {
  ...{ data: 'sales', rows: 'customer', cols: '', measure: 'net', agg: 'sum', from: '', to: '' },
  ...{ fk: '', fv: '', top: '', name: '' },
}

export interface PivotRow {
  k: string
  /** One for each column. */
  v: readonly number[]
  t: number
}

export interface PivotResult {
  cols: readonly string[]
  rows: readonly PivotRow[]
  /** Of the columns. */
  tot: readonly number[]
  label: string
  /** How many records it follows from. */
  n: number
  money: boolean
}

const AGGREGATES = { sum: '', count: ' (count)', avg: ' (average)' }

export const dataOf = ({ data }: Pick<ReportQuery, 'data'>): ReportData => {
  const found = RB_DATA[data]
  if (!found) throw new Refusal('This data is no longer there')
  return found
}

/** What it takes to see the answer: as much as for the reports with the same lines. */
export function queryAccess({ data, rows, cols, fk, measure }: ReportQuery): Access {
  const { like, dims, measures } = dataOf({ data })
  const parts = [dims[rows], dims[cols], dims[fk], measures[measure]]
  return allOf(...like.map(reportAccess), ...parts.map(part => part?.access ?? {}))
}

/** What else has to be chosen where other data is. */
export function withData(query: ReportQuery, maySee: (access: Access) => boolean): ReportQuery {
  const { dims, measures } = dataOf(query)
  const open = Object.keys(measures).filter(key => maySee(measures[key]?.access ?? {}))
  const measure = ['net', 'amount', 'value', 'gross', 'total'].find(key => open.includes(key)) ?? open[0] ?? ''
  const rows = query.rows in dims ? query.rows : (Object.keys(dims)[0] ?? '')
  return { ...query, measure, rows, cols: '', fk: '' }
}

/** More columns say nothing to anybody. */
const MOST_COLUMNS = 100

/** All days, where nobody names one. */
const [FIRST_DAY, LAST_DAY] = ['1900-01-01', '2199-12-31']

function answer(company: Company, query: ReportQuery): PivotResult {
  const { rows, cols, agg, from, to, fk, fv, top } = query
  const { facts, dims, measures } = dataOf(query)
  const measure = measures[query.measure] ?? Object.values(measures)[0]
  if (!measure) throw new Refusal('Choose what to show')
  const textOf = (key: string, fact: unknown) => String(dims[key]?.of(company, fact as never) ?? '')
  const sought = fk ? fv.trim().toLowerCase() : ''
  const found = new Map<string, Map<string, { sum: number; count: number }>>()
  const columns = new Set<string>()
  let n = 0
  for (const fact of facts(company, { from: from || FIRST_DAY, to: to || LAST_DAY })) {
    if (sought && !textOf(fk, fact).toLowerCase().includes(sought)) continue
    n++
    const [row, column] = [rows ? textOf(rows, fact) : 'All', cols ? textOf(cols, fact) : 'Total']
    const cells = found.get(row) ?? new Map()
    const cell = cells.get(column) ?? { sum: 0, count: 0 }
    cell.sum += measure.of(company, fact as never) ?? 0
    cell.count++
    found.set(row, cells.set(column, cell))
    columns.add(column)
  }
  if (columns.size > MOST_COLUMNS)
    throw new Refusal(`That makes ${columns.size} columns. Choose something else for them, or only a part of it.`)

  const sorted = [...columns].sort(inTime)
  const value = ({ sum, count } = { sum: 0, count: 0 }) =>
    agg === 'count' ? count : agg === 'avg' && count ? sum / count : sum
  const all = [...found].map(([k, cells]): PivotRow => {
    const v = sorted.map(column => value(cells.get(column)))
    return { k, v, t: v.reduce((sum, one) => sum + one, 0) }
  })
  const isTime = rows === 'month' || rows === 'year'
  all.sort(isTime ? (a, b) => inTime(a.k, b.k) : (a, b) => b.t - a.t)
  // Of months and years, the latest say most: the dashboard would never show another one.
  const shown = num(top) > 0 ? (isTime ? all.slice(-num(top)) : all.slice(0, num(top))) : all
  const label = typeof measure.label === 'function' ? measure.label(company) : measure.label
  return {
    cols: sorted,
    rows: shown,
    tot: sorted.map((_, at) => shown.reduce((sum, { v }) => sum + (v[at] ?? 0), 0)),
    label: label + AGGREGATES[agg],
    n,
    money: !measure.counts && agg !== 'count',
  }
}

/** The dashboard asks for several at each draw. */
const answers = new Map<string, (company: Company) => PivotResult>()
const MOST_KEPT = 30

/** What a query comes to. Whoever shows it asks `queryAccess` first. */
export function rbRun(company: Company, { name: _, ...query }: ReportQuery): PivotResult {
  const key = JSON.stringify(query)
  const known = answers.get(key) ?? derived(company => answer(company, { ...query, name: '' }))
  if (!answers.has(key) && answers.size >= MOST_KEPT) answers.clear()
  answers.set(key, known)
  return known(company)
}

/** Keeps a report under its name, in the place of the one that is called so. */
export function saveOwn(company: Company, query: ReportQuery): OwnReport {
  const name = query.name.trim()
  if (!name) throw new Refusal('Give the report a name', { field: 'name' })
  const same = company.myReports.find(report => report.name === name)
  // Nobody replaces what he can't see.
  if (same) demand(queryAccess(same))
  const report = { ...same, ...query, name, id: same?.id ?? `mr${gid()}` }
  storeRecord(company, 'myReports', report, report)
  return report
}
