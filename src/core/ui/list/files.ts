import { Refusal } from '../../access/access'
import { qfmt } from '../../money/money'
import { type Amount, amountCell, type Cell, xlsxBlob } from '../../output/sheets'
import { inSteps } from '../../saving/steps'
import { today } from '../../values/dates'
import { type Html, html } from '../../values/html'
import { safeName } from '../../values/values'
import { askConfirm } from '../dialogs'
import { printHTML } from '../output/print'
import { saveFile } from '../output/save'
import { CO, fdate, SET, wordsOf } from '../state'
import { type Column, isFigure, isName, sumsOf, textIn, valueIn } from './columns'
import { widthOf } from './letters'

/** A figure is a number in the sheet, a date is a date, and a code stays text with its zeros. */
export function sheetCell(kind: string | undefined, value: string | number | undefined): Cell | Amount {
  if (kind === 'money') return typeof value === 'number' ? amountCell(CO(), value) : value
  if (kind !== 'date' || !value) return value
  // Sheets know no time zones: midnight at Greenwich is the day that was meant.
  const day = new Date(`${value}T00:00Z`)
  // Nor do they know earlier centuries; and what is no date stays as it was typed.
  return day.getUTCFullYear() > 1900 ? day : value
}

interface Rows<Row> {
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  /** Whether a row is a heading of others, or adds them up. */
  isHead?: (row: Row) => boolean
}

/** What a list shows, drawn or not. */
interface Found<Row> extends Rows<Row> {
  sum: (column: Column<Row>) => number
}

/** The rows one after another, while the user goes on. In another company they would say something else. */
export function* eachOf<Row>(rows: readonly Row[]): Generator<Row> {
  const company = CO()
  for (const row of rows) {
    if (CO() !== company) throw new Refusal('Another company was opened meanwhile')
    yield row
  }
}

export async function saveSheet<Row>(title: string, { columns: shown, rows }: Found<Row>) {
  const columns = shown.filter(({ control }) => !control)
  function* cells() {
    yield columns.map(({ label }) => String(wordsOf(label)))
    for (const row of eachOf(rows)) yield columns.map(column => sheetCell(column.kind, valueIn(column, row)))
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

const drawRow = (looks: readonly Html[], texts: readonly string[], isHead = false) =>
  html`<tr class="${isHead && 'heading'}">${texts.map((text, at) => html`<td ${looks[at]}>${text}</td>`)}</tr>`

/** All rows, and those that need most room in one of the columns. */
async function drawRows<Row>({ columns, rows, isHead }: Rows<Row>): Promise<{ all: Html[]; widest: Html[] }> {
  const looks = columns.map(lookOf)
  const all: Html[] = []
  const most = columns.map(() => ({ width: -1, at: 0 }))
  for await (const row of inSteps(eachOf(rows))) {
    const texts = columns.map(column => textIn(column, row))
    for (const [column, text] of texts.entries()) {
      const width = widthOf(text)
      if (width > (most[column]?.width ?? 0)) most[column] = { width, at: all.length }
    }
    all.push(drawRow(looks, texts, isHead?.(row)))
  }
  return { all, widest: [...new Set(most.map(({ at }) => at))].flatMap(at => all[at] ?? []) }
}

function paper<Row>(
  title: string,
  { columns, rows, sum }: Found<Row>,
  notes: readonly Note[],
  drawn: readonly Html[],
): Html {
  const heads = columns.map(column => html`<th ${lookOf(column)}>${wordsOf(column.label)}</th>`)
  const sums = rows.length > 1 ? sumsOf(columns, sum) : []
  return html`
    <h1>${title}</h1>
    <p>${SET().name} · ${fdate(today())}</p>
    ${notes.map(note => note && html`<p>${note}</p>`)}
    <table>
      <thead><tr>${heads}</tr></thead>
      <tbody>${[...drawn]}</tbody>
      ${sums.length > 0 && html`<tfoot>${drawRow(columns.map(lookOf), sums)}</tfoot>`}
    </table>`
}

/** Every thousand takes the browser about a second, and thirty sheets of paper. */
const MANY = 5000

/** More rows than that are laid out one after another. */
const LONG = 200

/**
 * The rows of a printed table. Of many, only those that need most room stand on the paper while it is laid out, and
 * `rows` holds all. Nothing when the user would rather have fewer.
 */
export async function paperRows<Row>(found: Rows<Row>) {
  const question = `Print all ${qfmt(CO(), found.rows.length)} rows? You can also search first, and print what you find.`
  if (found.rows.length > MANY && !(await askConfirm(question, 'Print all'))) return
  const { all, widest } = await drawRows(found)
  return all.length > LONG ? { drawn: widest, rows: all } : { drawn: all, rows: [] }
}

/** The notes tell what the user limited the list to, and what it comes to. */
export async function printRows<Row>(title: string, found: Found<Row>, ...notes: Note[]) {
  const printed = { ...found, columns: found.columns.filter(({ hidden, control }) => !hidden && !control) }
  const laid = await paperRows(printed)
  if (laid) await printHTML(paper(title, printed, notes, laid.drawn), title, { landscape: true }, laid.rows)
}
