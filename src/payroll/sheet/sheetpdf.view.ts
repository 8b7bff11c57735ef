/*
 * Prints the salary sheet of the month on show as a landscape A3 PDF. The same rows and shown
 * columns as on the screen are cut into pages, each a table with the full heading, and the last
 * one carries the totals. Sums and row colours are worked out once over all rows before the pages
 * are drawn, so they don't depend on where a page ends. install() registers the styles that the
 * pages need.
 */
import { plain, qfmt } from '../../core/money/money'
import { APP_NAME } from '../../core/settings/features'
import { action } from '../../core/ui/actions'
import { paperLooks } from '../../core/ui/output/paper'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO, fdate, SET } from '../../core/ui/state'
import { p2, today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { attCode } from '../attendance/codes'
import { tsDay } from '../attendance/days'
import { sheetMonth, shRows } from './chosen.view'
import { colorsOf } from './colors'
import {
  columnSum,
  dayValue,
  isSummed,
  monthName,
  monthOfFile,
  msColsAll,
  msDays,
  msShown,
  type SheetColumn,
  type SheetDay,
  type SheetRow,
} from './columns'
import looks from './sheetpdf.css?raw'

/** As many employees as a page has room for. */
const ON_PAGE = 56

/** Of columns, in pixels. */
const WIDTHS: Readonly<Record<string, number>> = {
  bal: 46,
  code: 44,
  name: 150,
  rem: 58,
  site: 54,
  hrs: 32,
  rate: 28,
  gross: 42,
  abs: 28,
  after: 46,
  net: 44,
  pct: 42,
  via: 44,
}
/**
 * Columns that are not listed, the company's own among them, are 34 pixels wide; days have a fixed
 * width of 15 in the table itself.
 */
const widthOf = ({ key }: SheetColumn) => WIDTHS[key] ?? 34

function textOf({ kind, key }: SheetColumn, value: string | number): string {
  if (typeof value === 'string') return value
  // A zero is printed as a dash, except in the balance column, where 0 is written out as a figure.
  if (!value && key !== 'bal') return '-'
  return kind === 'money' ? plain(CO(), value) : qfmt(CO(), value)
}

function drawCell(column: SheetColumn, value: string | number): Html {
  // Parts that are false are filtered out before joining. A negative balance ends up with the
  // classes 'n bal owes', a name with 'name' alone.
  const look = [column.kind !== 'text' && 'n', column.key, column.key === 'bal' && num(value) < 0 && 'owes']
  const text = textOf(column, value)
  return html`<td class="${look.filter(Boolean).join(' ')}">${column.key === 'name' ? html`<b>${text}</b>` : text}</td>`
}

function drawDay(day: SheetDay, { id }: SheetRow): Html {
  const stored = tsDay(CO(), id, day.date)
  // P counts as an ordinary day: its value is printed plain, while other known codes are bold and
  // in their own colour.
  const code = stored && stored.s !== 'P' ? attCode(CO(), stored.s) : undefined
  const value = dayValue(stored)
  return html`<td class="day${day.off && ' off'}">${code ? html`<b style="color: ${code.color}">${value}</b>` : value}</td>`
}

/** The whole sheet of a month, page by page. */
function drawSheetPages(): Html[] {
  const month = sheetMonth()
  const rows = shRows()
  const columns = msColsAll(CO(), month).filter(({ key }) => msShown(CO(), key))
  const main = columns.filter(column => !column.tail)
  const tail = columns.filter(column => column.tail)
  const days = msDays(CO(), month)
  // Taken over all rows, so the foot of the last page and the grand total in the title speak for
  // the whole sheet and not for a page.
  const sums = new Map(columns.map(column => [column.key, columnSum(column, rows)]))
  const colorOf = colorsOf(rows)
  // 56 rows fill one page and 57 need two. Without employees there is still one page, with the
  // heading and the totals.
  const pages = Math.max(1, Math.ceil(rows.length / ON_PAGE))
  const title = [
    `SALARY FOR THE MONTH   ${monthName(month)} ${month.slice(0, 4)}`,
    SET().name,
    `Grand Total: ${plain(CO(), sums.get('net') ?? 0)}`,
  ]

  const drawHead = (column: SheetColumn) =>
    html`<th class="${column.key === 'pct' && 'pct'}">${column.name.toUpperCase()}</th>`
  // The foot needs a cell for each column to stay in line with the rows above, so columns that
  // can't be summed get an empty one.
  const drawSum = (column: SheetColumn) =>
    html`<td class="${column.kind !== 'text' && 'n'}">${column.key === 'name' ? 'Total' : isSummed(column) ? textOf(column, sums.get(column.key) ?? 0) : ''}</td>`
  const drawRow = (row: SheetRow) => html`
    <tr style="background: ${colorOf(row)?.color ?? '#fff'}">
      ${main.map(column => drawCell(column, column.value(row)))}
      ${days.map(day => drawDay(day, row))}
      ${tail.map(column => drawCell(column, column.value(row)))}
    </tr>`
  // Pages count from 0 here and from 1 in print. Page 1 takes the rows at 56 up to 111; slice()
  // stops at the end of the list, so the last page may be shorter.
  const drawPage = (_: unknown, page: number) => html`
    <div class="paper mastersheet">
      <table>
        <colgroup>
          ${main.map(column => html`<col style="width: ${widthOf(column)}px">`)}
          ${days.map(() => html`<col style="width: 15px">`)}
          ${tail.map(column => html`<col style="width: ${widthOf(column)}px">`)}
        </colgroup>
        <thead>
          <tr>
            <th colspan="${main.length}">${title.join('   ·   ')}</th>
            <th colspan="${days.length}" class="day">Time Sheet</th>
            ${tail.length > 0 && html`<th colspan="${tail.length}"></th>`}
          </tr>
          <tr>
            ${main.map(drawHead)}
            ${days.map(day => html`<th class="day${day.off && ' off'}">${p2(day.day)}<br>${day.week.slice(0, 2)}</th>`)}
            ${tail.map(drawHead)}
          </tr>
        </thead>
        <tbody>${rows.slice(page * ON_PAGE, (page + 1) * ON_PAGE).map(drawRow)}</tbody>
        ${
          page === pages - 1 &&
          html`<tfoot><tr>${main.map(drawSum)}<td colspan="${days.length}"></td>${tail.map(drawSum)}</tr></tfoot>`
        }
      </table>
      <p>Page ${page + 1} of ${pages} · printed ${fdate(today())} · ${APP_NAME}</p>
    </div>`
  // The array has a length but no values, so drawPage ignores its first argument and works from
  // the index.
  return Array.from({ length: pages }, drawPage)
}

export const msPDF = action('msPDF', { right: 'print', view: 'payroll' }, async () => {
  await htmlToPDF(drawSheetPages(), `Master-Sheet-${monthOfFile(sheetMonth())}.pdf`, { paper: 'A3', landscape: true })
})

export function install() {
  // The style sheet is imported with ?raw, as text, and joins the looks for paper. Each call adds
  // it again.
  paperLooks.push(looks)
}
