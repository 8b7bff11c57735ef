import { refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { plain, qfmt, rfmt } from '../core/money/money'
import type { ReportOptions } from '../core/settings/docoptions'
import { fdate } from '../core/values/dates'
import { type Cell, type Report, type ReportColumn, type ReportRow, totals } from './report'

export const maySee = ({ right, view }: ReportColumn) => !refusal({ right, view })

/** Less than that isn't seen in any currency. */
const hasAmount = ({ cells, bold }: ReportRow) => {
  const figures = cells.filter(cell => typeof cell === 'number')
  return bold || !figures.length || figures.some(figure => Math.abs(figure) >= 0.0005)
}

/** A report without the rows that the user may not see: nor are they in its totals. */
function opened<R extends Report>(report: R): R {
  const rows = report.rows.filter(({ isOpen }) => isOpen?.() !== false)
  if (rows.length === report.rows.length) return report
  const places = report.foot?.flatMap((cell, at) => (typeof cell === 'number' ? at : [])) ?? []
  const sums = totals(rows, places)
  return { ...report, rows, foot: report.foot?.map((cell, at) => (typeof cell === 'number' ? sums[at] : cell)) }
}

/** A report as somebody wants to see it, and without what he may not see. The first column always stays. */
export function shaped<R extends Report>(whole: R, { chart, zero, totals: hasTotals, hide }: ReportOptions): R {
  const report = opened(whole)
  const { cols, rows, foot } = report
  const places = cols.flatMap((column, at) => (maySee(column) && (!at || !hide.includes(at)) ? at : []))
  const isWhole = places.length === cols.length
  const left = (cells: readonly Cell[]) => (isWhole ? cells : places.map(at => cells[at]))
  const kept = rows
    .flatMap((row): ReportRow | readonly ReportRow[] =>
      !row.view || !refusal({ view: row.view }) ? row : row.instead ? { cells: row.instead, words: true } : [],
    )
    .filter(row => zero || hasAmount(row))
  return {
    ...report,
    cols: places.map(at => cols[at] as ReportColumn),
    rows: isWhole ? kept : kept.map(row => ({ ...row, cells: left(row.cells) })),
    foot: hasTotals && foot ? left(foot) : undefined,
    chart: chart ? report.chart : undefined,
    donut: chart ? report.donut : undefined,
  }
}

/** What people read in a cell. */
export function textIn(company: Company, { kind }: ReportColumn, cell: Cell): string {
  if (typeof cell === 'number' && kind === 'percent') return `${qfmt(company, cell)}%`
  if (typeof cell === 'number') return (kind === 'money' ? plain : kind === 'rate' ? rfmt : qfmt)(company, cell)
  if (kind === 'date') return fdate(company, cell)
  // Blanks that move a name in would be left out on a page, and are narrower than these.
  return (cell ?? '').replace(/^ +/, blanks => '\u2002'.repeat(blanks.length))
}

/** A report with only the rows in which somebody found what he typed. What the others were needed for goes with them. */
export function narrowed<R extends Report>(company: Company, report: R, rows: readonly ReportRow[], typed: string): R {
  const told = `Showing ${qfmt(company, rows.length)} of ${qfmt(company, report.rows.length)} rows matching “${typed}”`
  return {
    ...report,
    sub: report.sub ? `${report.sub}\n${told}` : told,
    rows: rows.map(({ bold: _, ...row }) => row),
    foot: undefined,
    chart: undefined,
    donut: undefined,
  }
}
