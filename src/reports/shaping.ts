import { refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { plain, qfmt, rfmt } from '../core/money/money'
import type { ReportOptions } from '../core/settings/docoptions'
import { fdate } from '../core/values/dates'
import type { Cell, Report, ReportColumn, ReportRow } from './report'

export const maySee = ({ right, view }: ReportColumn) => !refusal({ right, view })

/** Less than that isn't seen in any currency. */
const hasAmount = ({ cells, bold }: ReportRow) => {
  const figures = cells.filter(cell => typeof cell === 'number')
  return bold || !figures.length || figures.some(figure => Math.abs(figure) >= 0.0005)
}

/** A report as somebody wants to see it, and without the columns that he may not see. The first one always stays. */
export function shaped<R extends Report>(report: R, { chart, zero, totals, hide }: ReportOptions): R {
  const { cols, rows, foot } = report
  const places = cols.flatMap((column, at) => (maySee(column) && (!at || !hide.includes(at)) ? at : []))
  const isWhole = places.length === cols.length
  const left = (cells: readonly Cell[]) => (isWhole ? cells : places.map(at => cells[at]))
  const kept = rows.filter(row => (!row.view || !refusal({ view: row.view })) && (zero || hasAmount(row)))
  return {
    ...report,
    cols: places.map(at => cols[at] as ReportColumn),
    rows: isWhole ? kept : kept.map(row => ({ ...row, cells: left(row.cells) })),
    foot: totals && foot ? left(foot) : undefined,
    chart: chart ? report.chart : undefined,
    donut: chart ? report.donut : undefined,
  }
}

/** What people read in a cell. */
export function textIn(company: Company, { kind }: ReportColumn, cell: Cell): string {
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
