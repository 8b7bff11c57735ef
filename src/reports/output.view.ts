/*
 * Takes the open report out of the screen: as a PDF, to the printer, as a workbook or as CSV. Each
 * way begins with openReport, so the filter and the search of the page hold here too. PDF and
 * print share one layout, and both stop without a word where it comes to nothing. The two files
 * put the company, the title and the period above the same columns, rows and totals.
 */
import { audit } from '../core/audit'
import { type Cell, xlsxBlob } from '../core/output/sheets'
import { inSteps } from '../core/saving/steps'
import { repOpt } from '../core/settings/docoptions'
import { APP_NAME } from '../core/settings/features'
import { action } from '../core/ui/actions'
import { isFigure, isName } from '../core/ui/list/columns'
import { eachOf, paperRows, sheetCell } from '../core/ui/list/files'
import { htmlToPDF } from '../core/ui/output/pdf'
import { printHTML } from '../core/ui/output/print'
import { saveFile } from '../core/ui/output/save'
import { CO, fdate, SET } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, pictureOf } from '../core/values/html'
import { safeName } from '../core/values/values'
import { barChart } from '../printing/charts'
import { csvCell } from './csv'
import { openReport } from './page.view'
import type { Cell as ReportCell } from './report'
import { textIn } from './shaping'
import { asListed } from './table.view'

/** With more columns, an upright page would be too narrow. */
const MOST_UPRIGHT = 8

/**
 * A report about the present is dated today, and one that is told as of a day takes the end of its
 * filter. All others show both ends, and so does an as-of report whose end isn't set.
 */
function drawHead({ kind, filter, report }: ReturnType<typeof openReport>): Html {
  const { name, logo, trnLabel, taxId, phone, color, currency } = SET()
  const day = kind.now ? today() : kind.asOf && filter.to
  const period = day ? `As of ${fdate(day)}` : `${fdate(filter.from)} – ${fdate(filter.to)}`
  return html`
    <header class="reporthead" style="--c: ${color}">
      <div>
        ${pictureOf(logo) && html`<img src="${pictureOf(logo)}" alt="">`}
        <h2>${name}</h2>
        <p>${[taxId && `${trnLabel} ${taxId}`, phone].filter(Boolean).join(' · ')}</p>
      </div>
      <div><h1>${report.title}</h1><p>${period} · ${currency}</p></div>
    </header>`
}

/** The open report on paper; nothing when the user would rather have a shorter one. */
async function repPaper() {
  const open = openReport()
  const { kind, report } = open
  const { cols, rows, foot, sub, chart, note } = report
  // One reason is enough: the user's option, the kind of report, or the number of columns. Eight
  // columns still stand upright, nine don't.
  const landscape = repOpt(CO(), kind.key).land || kind.land || cols.length > MOST_UPRIGHT
  const columns = asListed(report)
  // Head and foot cells ask by their place, so both get the same attributes as their column. A
  // name takes its direction from its own letters, whatever the language of the page.
  const look = (at: number) => {
    const column = columns[at] ?? {}
    return isName(column) ? html`dir="auto"` : html`class="${isFigure(column) ? 'n' : 'whole'}"`
  }
  const laid = await paperRows({ columns, rows, isHead: ({ bold }) => bold === true })
  if (!laid) return
  const paper = html`
    ${drawHead(open)}
    ${sub && html`<p class="lines" dir="auto">${sub}</p>`}
    ${chart && chart.labels.length > 1 && barChart(CO(), chart.labels, chart.series, { h: 180, w: landscape ? 1040 : 710, label: report.title })}
    <table class="report" style="--c: ${SET().color}">
      <thead><tr>${cols.map(({ label }, at) => html`<th ${look(at)}>${label}</th>`)}</tr></thead>
      <tbody>${rows.length ? laid.drawn : html`<tr><td colspan="${cols.length}">No data in this period</td></tr>`}</tbody>
      ${foot && rows.length > 0 && html`<tfoot><tr>${cols.map((column, at) => html`<td ${look(at)}>${textIn(CO(), column, foot[at])}</td>`)}</tr></tfoot>`}
    </table>
    ${note && html`<p>${note}</p>`}
    <p>Generated ${fdate(today())} by ${APP_NAME}</p>`
  return { title: report.title, paper, landscape, rows: laid.rows }
}

/**
 * The entry in the audit is made once the layout is there, but before the PDF is: giving up on a
 * long report leaves none, while a PDF that fails afterwards has one.
 */
export const repPDF = action('repPDF', { right: 'print', view: 'rep' }, async () => {
  const made = await repPaper()
  if (!made) return
  const { title, paper, landscape, rows } = made
  audit(CO(), 'Report exported', title)
  await htmlToPDF(paper, `${safeName(title)}.pdf`, { paper: 'A4', landscape, pageNums: true, footLeft: title, rows })
})

export const repPrint = action('repPrint', { right: 'print', view: 'rep' }, async () => {
  const made = await repPaper()
  if (made) await printHTML(made.paper, made.title, { paper: 'A4', landscape: made.landscape }, made.rows)
})

export const repXLS = action('repXLS', { right: 'export', view: 'rep' }, async () => {
  const { filter, report } = openReport()
  const { title, cols, rows, foot } = report
  // Goes through the columns and not the cells, because a totals line may be shorter: it ends with
  // the last column that is added up.
  const inSheet = (cells: readonly Cell[]) => cols.map(({ kind }, at) => sheetCell(kind, cells[at] as string | number))
  // Four lines, the last of them blank. Everything below is placed by their count, so another line
  // here moves the bold ones along.
  const above = [[SET().name], [title], [`${filter.from} to ${filter.to}`], []]
  const head = above.length
  // Gives one line after another as they are asked for, without first building a second list of
  // all rows.
  function* sheet() {
    yield* above
    yield cols.map(({ label }) => label)
    for (const { cells } of eachOf(rows)) yield inSheet(cells)
    if (foot) yield inSheet(foot)
  }
  // Places in the sheet count from 0. With 4 lines above, the column heads are at 4 and the first
  // row is at 5, so a bold row at 2 is found at 4 + 1 + 2 = 7.
  const sums = [...rows.entries()].flatMap(([at, { bold }]) => (bold ? head + 1 + at : []))
  // The first two are the company and the title, the last is the totals line: behind 10 rows it is
  // at 4 + 1 + 10 = 15. Without totals, no line stands at that place.
  const looks = { head, bold: [0, 1, ...sums, head + 1 + rows.length] }
  await saveFile(`${safeName(title)}.xlsx`, await xlsxBlob([['Report', sheet(), looks]]))
})

export const repCSV = action('repCSV', { right: 'export', view: 'rep' }, async () => {
  const company = CO()
  const { filter, report } = openReport()
  const { title, cols, rows, foot } = report
  const line = (cells: readonly ReportCell[]) => cols.map((column, at) => csvCell(company, column, cells[at])).join(',')
  const lines = [...[SET().name, title, `${filter.from} to ${filter.to}`].map(text => csvCell(company, {}, text)), '']
  lines.push(cols.map(({ label }) => csvCell(company, {}, label)).join(','))
  for await (const { cells } of inSteps(eachOf(rows))) lines.push(line(cells))
  if (foot) lines.push(line(foot))
  audit(company, 'Report exported', `${title} (CSV)`)
  // The mark at the front tells spreadsheet programs that the text is UTF-8. Without it, many of
  // them would garble names that aren't in Latin letters.
  await saveFile(`${safeName(title)}.csv`, `\uFEFF${lines.join('\r\n')}`, 'text/csv')
})
