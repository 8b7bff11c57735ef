import type { EntrySource } from '../books/entries'
import { isOurs } from '../books/ledgers'
import type { Access } from '../core/access/access'
import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { moneyRound } from '../core/money/money'
import { type Html, html } from '../core/values/html'
import type { Part, Series } from '../printing/charts'
import type { ReportFilter } from './filter'

/** What a report says. Figures stay numbers and dates "YYYY-MM-DD": whoever shows them writes them as the company does. */
export interface Report {
  /** Where it says more than the name of the report: whose statement it is. */
  title?: string
  /** Lines under the title. */
  sub?: string
  cols: readonly ReportColumn[]
  rows: readonly ReportRow[]
  /** The totals, a cell for each column: `totals` makes it. */
  foot?: readonly Cell[]
  /** What stands below its bars is ours, such as months, unless they have the names of records. */
  chart?: { labels: string[]; series: Series[]; named?: true }
  donut?: Part[]
  /** Stands under the table. */
  note?: string | Html
}

export type Cell = string | number | undefined

/** Where a column isn't for everybody, others don't get to know what stands there. */
export interface ReportColumn extends Pick<Access, 'right' | 'view'> {
  label: string
  /** What its head is short for, where the same word means something else, too: "Off" may be a day. */
  whole?: string
  /** Its head isn't ours: a department, or a component of pay. */
  isTyped?: boolean
  /** A text if nothing is said. Only money is rounded to the coins of the company; a state is shown as a pill. */
  kind?: 'code' | 'money' | 'number' | 'percent' | 'rate' | 'date' | 'state'
  /**
   * Its texts are ours, such as kinds of documents, and are shown in the user's language. So are heads and sums. Where some
   * were typed, it tells of each one.
   */
  words?: true | ((text: string) => boolean)
}

export interface ReportRow {
  /** One for each column. Blanks before a name move it in. */
  cells: readonly Cell[]
  /** Headings and sums. They stay where rows without an amount are hidden. */
  bold?: true
  /** What it is called is ours, where others have names that somebody typed. */
  words?: true
  /** Where it isn't for everybody, others don't get to know it. No total may count it. */
  view?: Access['view']
  /** What others read there, where the rest wouldn't add up without the row. */
  instead?: readonly Cell[]
  /** What the row is about: it opens with a click. */
  link?: RowLink
  /** Whether the signed-in user may know of it, where not everybody may who has the report. */
  isOpen?(): boolean
}

/** A record, or another report with what is chosen there. */
export type RowLink = { of: Name; id: string } | ({ rep: string } & Partial<ReportFilter>)

const columns =
  (kind?: ReportColumn['kind'], more: Pick<ReportColumn, 'right' | 'view' | 'words'> = {}) =>
  (...labels: string[]): ReportColumn[] =>
    labels.map(label => ({ label, kind, ...more }))

export const texts = columns()
/** Texts that are ours, such as kinds and states. */
export const words = columns(undefined, { words: true })
/** Numbers of documents and the like: they are never cut. */
export const codes = columns('code')
/** Names of ledgers: we gave some of them. */
export const ledgerNames = (company: Company, ...labels: string[]) =>
  texts(...labels).map(column => ({ ...column, words: (name: string) => isOurs(company, name.trim()) }))
export const dates = columns('date')
export const amounts = columns('money')
/** Quantities and counts. */
export const numbers = columns('number')
export const percents = columns('percent')
export const percent = (value: number | undefined) => (value === undefined ? undefined : moneyRound(value))
/** What a currency is worth, with all of its decimals. */
export const rates = columns('rate')
export const states = columns('state')
/** What things cost the company, and what it earns by them: only for those who may know. */
export const costs = columns('money', { right: 'cost' })
/** What people earn, and what is taken off it. */
export const salaries = columns('money', { view: 'payroll' })

/** The line below a report that adds up some of its columns, by their places. The word stands in column `at`. */
export function totals(rows: readonly ReportRow[], places: readonly number[], at = 0, word = 'Total'): Cell[] {
  const foot: Cell[] = Array(Math.max(at, ...places) + 1).fill(undefined)
  foot[at] = word
  for (const place of places) foot[place] = rows.reduce((sum, { cells }) => sum + (Number(cells[place]) || 0), 0)
  return foot
}

/** A note of several sentences. Each is said in the user's language by itself. */
export function sentences(...all: (Html | string | false | undefined)[]): Html | undefined {
  const said = all.filter(Boolean)
  return said.length ? html`${said.map((sentence, at) => html`${at > 0 && ' '}${sentence}`)}` : undefined
}

/** What a report says where there is nothing to tell about yet. */
export const hint = (text: string): Report => ({ cols: words('Info'), rows: [{ cells: [text] }] })

/** The statement of a ledger for the same period. */
export const toLedger = (acc: string): RowLink => ({ rep: 'ledger_acc', acc })

const SOURCES: Record<string, Name> = {
  doc: 'docs',
  exp: 'expenses',
  claim: 'claims',
  pay: 'payments',
  trf: 'transfers',
  emp: 'empTx',
  vch: 'vouchers',
  adj: 'stockAdj',
  wo: 'workOrders',
  payrun: 'payruns',
  asset: 'assets',
  lease: 'leases',
  defer: 'deferrals',
  loan: 'loans',
}

/** The record behind an entry in the books. */
export function toSource(src: EntrySource | undefined): RowLink | undefined {
  const of = SOURCES[src?.k ?? '']
  return src && of && { of, id: src.id }
}
