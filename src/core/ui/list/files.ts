import { Refusal } from '../../access/access'
import { today } from '../../dates'
import { type Html, html } from '../../html'
import { curDec, moneyRound, qfmt } from '../../money/money'
import { type Cell, xlsxBlob } from '../../output/sheets'
import { safeName } from '../../values'
import { askConfirm } from '../dialogs'
import { printHTML } from '../output/print'
import { saveFile } from '../output/save'
import { CO, fdate, SET, wordsOf } from '../state'
import { type Column, isFigure, isName, sumsOf, textIn, valueIn } from './columns'

/** A figure is a number in the sheet, a date is a date, and a code stays text with its zeros. */
function cellIn<Row>(column: Column<Row>, row: Row): Cell {
  const value = valueIn(column, row)
  if (column.kind === 'money') return value === undefined ? null : moneyRound(value, curDec(CO()))
  if (column.kind !== 'date') return value
  // Sheets know no time zones: midnight at Greenwich is the day that was meant.
  const day = new Date(`${value}T00:00Z`)
  // Nor do they know earlier centuries; and what is no date stays as it was typed.
  return day.getUTCFullYear() > 1900 ? day : value
}

/** What a list shows, drawn or not. */
interface Found<Row> {
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  sum: (column: Column<Row>) => number
}

export async function saveSheet<Row>(title: string, { columns, rows }: Found<Row>) {
  function* cells() {
    yield columns.map(({ label }) => wordsOf(label))
    for (const row of rows) yield columns.map(column => cellIn(column, row))
  }
  const sheet = await xlsxBlob([[title, cells()]]).catch(error => {
    throw new Refusal(`Excel not available: ${error.message}`)
  })
  await saveFile(`${safeName(title)}_${today()}.xlsx`, sheet)
}

type Note = Html | string | false | undefined

/** What isn't a name stands in one line. */
const lookOf = <Row>(column: Column<Row>) =>
  isName(column) ? html`dir="auto"` : html`class="${isFigure(column) ? 'n' : 'whole'}"`

function paper<Row>(title: string, { columns, rows, sum }: Found<Row>, notes: readonly Note[]): Html {
  const heads = columns.map(column => html`<th ${lookOf(column)}>${wordsOf(column.label)}</th>`)
  const looks = columns.map(lookOf)
  const drawRow = (texts: readonly string[]) =>
    html`<tr>${texts.map((text, at) => html`<td ${looks[at]}>${text}</td>`)}</tr>`
  const sums = rows.length > 1 ? sumsOf(columns, sum) : []
  return html`
    <h1>${title}</h1>
    <p>${SET().name} · ${fdate(today())}</p>
    ${notes.map(note => note && html`<p>${note}</p>`)}
    <table>
      <thead><tr>${heads}</tr></thead>
      <tbody>${rows.map(row => drawRow(columns.map(column => textIn(column, row))))}</tbody>
      ${sums.length > 0 && html`<tfoot>${drawRow(sums)}</tfoot>`}
    </table>`
}

/** Every thousand takes the browser about a second, and thirty sheets of paper. */
const MANY = 5000

/** The notes tell what the user limited the list to, and what it comes to. */
export async function printRows<Row>(title: string, found: Found<Row>, ...notes: Note[]) {
  const question = `Print all ${qfmt(CO(), found.rows.length)} rows? You can also search first, and print what you find.`
  if (found.rows.length > MANY && !(await askConfirm(question, 'Print all'))) return
  const columns = found.columns.filter(({ hidden }) => !hidden)
  await printHTML(paper(title, { ...found, columns }, notes), title, { landscape: true })
}
