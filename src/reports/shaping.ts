import { refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { fdate } from '../core/dates'
import type { ReportOptions } from '../core/docoptions'
import { plainLetters, seeker } from '../core/find'
import { plain, qfmt } from '../core/money/money'
import type { Cell, Report, ReportColumn, ReportRow } from './report'

export const maySee = ({ right }: ReportColumn) => !refusal({ right })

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
  const kept = zero ? rows : rows.filter(hasAmount)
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
  if (typeof cell === 'number') return (kind === 'money' ? plain : qfmt)(company, cell)
  if (kind === 'date') return fdate(company, cell)
  // Blanks that move a name in would be left out on a page.
  return (cell ?? '').replace(/^ +/, blanks => '\u00a0'.repeat(blanks.length))
}

const texts = new WeakMap<readonly ReportRow[], string[]>()

/** What can be sought in each row: 1200 also finds 1,200.00. */
function textsOf(company: Company, { cols, rows }: Report): string[] {
  const known = texts.get(rows)
  if (known) return known
  const made = rows.map(({ cells }) =>
    plainLetters(
      cells
        .map((cell, at) => {
          const text = textIn(company, cols[at] as ReportColumn, cell)
          return typeof cell === 'number' ? `${text} ${cell.toFixed(2)}` : text
        })
        .join('\n'),
    ),
  )
  texts.set(rows, made)
  return made
}

/** Only the rows in which somebody finds what he typed. What the others were needed for goes with them. */
export function searched<R extends Report>(company: Company, report: R, typed: string): R {
  if (!typed.trim()) return report
  const fits = seeker(typed)
  const found = textsOf(company, report)
  const rows = report.rows.filter((_, at) => fits(found[at] ?? ''))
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
