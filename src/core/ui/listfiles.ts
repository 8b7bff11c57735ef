/*
 * Turns the rows of a list into an Excel file or a printed page. Both ways take the same title,
 * columns and rows, and keep their order. They part at the cell: the sheet gets values that can
 * still be added up, the paper gets finished texts.
 */
import { Refusal } from '../access/access'
import { today } from '../dates'
import { type Html, html } from '../html'
import { curDec, moneyRound } from '../money/money'
import { type Cell, xlsxBlob } from '../output/sheets'
import { safeName } from '../values'
import { type Column, isFigure, textIn, valueIn, wordsOf } from './columns'
import { printHTML } from './output/print'
import { saveFile } from './output/save'
import { CO, fdate, SET } from './state'

/** A figure is a number in the sheet, a date is a date, and a code stays text with its zeros. */
function cellIn<Row>(column: Column<Row>, row: Row): Cell {
  // A missing amount becomes null and leaves its cell empty, where 0 would read as a figure. An
  // empty date skips the conversion, as "T00:00Z" alone makes an invalid Date.
  const value = valueIn(column, row)
  if (column.kind === 'money') return value === undefined ? null : moneyRound(value, curDec(CO()))
  // Sheets know no time zones: midnight at Greenwich is the day that was meant.
  return column.kind === 'date' && value ? new Date(`${value}T00:00Z`) : value
}

export async function saveSheet<Row>(title: string, columns: readonly Column<Row>[], rows: readonly Row[]) {
  const cells = rows.map(row => columns.map(column => cellIn(column, row)))
  // Only a failure to build the workbook becomes a Refusal, and then nothing is saved. What
  // saveFile throws reaches the caller unchanged.
  const sheet = await xlsxBlob([[title, [columns.map(({ label }) => wordsOf(label)), ...cells]]]).catch(error => {
    throw new Refusal(`Excel not available: ${error.message}`)
  })
  await saveFile(`${safeName(title)}_${today()}.xlsx`, sheet)
}

function paper<Row>(title: string, columns: readonly Column<Row>[], rows: readonly Row[]): Html {
  const heads = columns.map(column => html`<th class="${isFigure(column) && 'n'}">${wordsOf(column.label)}</th>`)
  // With dir="auto" each text runs in the direction of its own letters, whatever the page has.
  const drawCell = (column: Column<Row>, row: Row) =>
    html`<td ${isFigure(column) ? html`class="n"` : html`dir="auto"`}>${textIn(column, row)}</td>`
  return html`
    <h1>${title}</h1>
    <p>${SET().name} · ${fdate(today())}</p>
    <table>
      <thead><tr>${heads}</tr></thead>
      <tbody>${rows.map(row => html`<tr>${columns.map(column => drawCell(column, row))}</tr>`)}</tbody>
    </table>`
}

export const printRows = <Row>(title: string, columns: readonly Column<Row>[], rows: readonly Row[]) =>
  printHTML(paper(title, columns, rows), title, { landscape: true })
