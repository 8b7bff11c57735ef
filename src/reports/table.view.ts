import { saidLedger } from '../books/accounting/ledgers.view'
import { isOurs as isOurLedger } from '../books/ledgers'
import { kindOf, type Name } from '../core/kinds/collections'
import { said, shortFor } from '../core/language/language'
import { byId } from '../core/records/records'
import { purposeRecord } from '../core/trade/payments'
import { action, mayClick, onClick, onEnd } from '../core/ui/actions'
import { recordEditors } from '../core/ui/forms/records'
import { type Column, isFigure } from '../core/ui/list/columns'
import { boldWidthOf } from '../core/ui/list/letters'
import { firstRows, stateOf } from '../core/ui/list/state'
import { columnWidths } from '../core/ui/list/widths'
import { stPill } from '../core/ui/pills'
import { CO, S } from '../core/ui/state'
import { isGiven } from '../core/values/given'
import { type Html, html, typed } from '../core/values/html'
import { preview } from '../documents/output/preview.view'
import { editRec, hasEditor } from '../finance/entries.view'
import { rxView } from '../shell/records.view'
import { repInto } from './open.view'
import type { Cell, Report, ReportColumn, ReportRow, RowLink } from './report'
import { hasReport } from './reports'
import { textIn } from './shaping'

const MORE = 200

export const repMore = action('repMore', { view: 'rep' }, () => {
  S.repRows = (S.repRows ?? firstRows()) + MORE
})

/** What a link does, if the user may do it. */
function followed(link: RowLink): Html | undefined {
  if ('rep' in link) {
    const { rep, ...filter } = link
    return hasReport(CO(), rep) ? onClick(repInto, rep, filter) : undefined
  }
  const on = opened(link.of, link.id)
  return on && mayClick(on) ? on : undefined
}

/** Opens a record. What is none of its own has a dialog at best, and a payment leads to what it paid. */
export function opened(of: Name, id: string): Html | undefined {
  if (of === 'docs') return onClick(preview, id)
  if (!kindOf(of).apart) return onClick(rxView, of, id)
  const payment = of === 'payments' ? byId(CO().payments, id) : undefined
  const purpose = payment && purposeRecord(CO(), payment)
  if (purpose) return opened(purpose.of, purpose.id)
  const own = recordEditors.get(of)?.open
  if (own) return onClick(own, id)
  return hasEditor(of) ? onClick(editRec, of, id) : undefined
}

/** Among more columns, the name of a row gets the room that it needs, and the others scroll. */
const MANY = 8

/** How the column of a list is called that needs the same room. */
function listedAs({ kind }: ReportColumn, isWhole: boolean): Column<never>['kind'] {
  if (kind === 'rate' || kind === 'percent') return 'number'
  if (kind && kind !== 'state') return kind
  return isWhole ? 'code' : 'name'
}

const headOf = ({ label, whole }: ReportColumn) => (whole ? shortFor(label, whole) : label)

/** Columns of a report as those of a list: they have the same looks. */
export function asListed({ cols, foot }: Report): Column<ReportRow>[] {
  const named = cols.length > MANY ? cols.findIndex(({ kind }) => !kind) : -1
  return cols.map((column, at) => ({
    key: String(at),
    label: () => headOf(column),
    kind: listedAs(column, at === named),
    value: ({ cells }) => cells[at],
    text: ({ cells }) => textIn(CO(), column, cells[at]),
    total: typeof foot?.[at] === 'number' || undefined,
    words: row => isOurs(column, row, row.cells[at]),
    draw: (text, row) => dressed(column, row.cells[at], text, row),
  }))
}

function isOurs({ kind, words }: ReportColumn, row: ReportRow, cell: Cell): boolean {
  const text = String(cell).trim()
  if (typeof words === 'function') return row.bold === true || words(text)
  // In place of a figure, a date or a state, only we say something.
  const isSaid = kind ? kind !== 'code' : row.words
  return (row.bold ?? words ?? isSaid) || isGiven(text)
}

const STATES = ['paid', 'unpaid', 'partial', 'overdue']
/** Of stock. An alert may be of low importance. */
const LOW = 'LOW'

function dressed({ kind }: ReportColumn, cell: Cell, text: Html, { bold }: ReportRow): Html {
  const state = String(cell).toLowerCase()
  if (kind === 'state' && (STATES.includes(state) || cell === LOW)) return stPill(state)
  return bold && text.text ? html`<b>${text}</b>` : text
}

/** Between two names in other letters, an arrow would point the wrong way. */
const ARROW = ' \u200F← '

/** One text, several of them in a row, or an entry with the ledgers behind it: "Rent → Cash in hand, VAT input". */
function saidIn(text: string): string {
  const at = text.lastIndexOf(' → ')
  const ledgers = at < 0 ? [] : text.slice(at + 3).split(', ')
  if (!ledgers.some(name => isOurLedger(CO(), name)))
    return text.split('; ').map(said).join('; ').replaceAll(' ← ', ARROW)
  return said(text.slice(0, at)) + (document.dir === 'rtl' ? ARROW : ' → ') + ledgers.map(saidLedger).join(', ')
}

function drawCell(column: ReportColumn, cell: Cell, row: ReportRow, on?: Html): Html {
  const written = textIn(CO(), column, cell)
  const isSaid = isOurs(column, row, cell)
  const text = isSaid ? saidIn(written) : written
  // Only the name can be pressed, not what moves it in.
  const name = text.trimStart()
  const drawn = on
    ? html`<button class="link" title="${typed(name)}" ${on}>${typed(name)}</button>`
    : dressed(column, cell, typed(name), row)
  if (isFigure({ kind: listedAs(column, false) }))
    return html`
      <td class="n${text.startsWith('−') && ' bad'}">${drawn}</td>`
  const isIn = text !== name
  // Such a cell is read from the right there, though it may begin with a name in other letters.
  const way = document.dir === 'rtl' && (isIn || text !== written) && '\u200F'
  return html`
    <td ${!way && !isIn && html`dir="auto"`} title="${typed(text)}">${way}${text.slice(0, text.length - name.length)}${isIn ? html`<bdi>${drawn}</bdi>` : drawn}</td>`
}

/** The cell that names what the row is about: the first with a text. */
const namedIn = (cols: readonly ReportColumn[], { cells }: ReportRow) =>
  cols.findIndex(({ kind = 'code' }, at) => kind === 'code' && cells[at])

/** Heads, and sums of what stands above them: one reads it like a page. */
export const isStatement = ({ rows }: Report) => rows.some(({ bold }) => bold)

/** A head has no figures. */
const kindOfRow = ({ bold, cells }: ReportRow) =>
  bold && (cells.some(cell => typeof cell === 'number') ? 'sum' : 'head')

function drawRow(cols: readonly ReportColumn[], row: ReportRow, at: number): Html {
  const on = row.link && followed(row.link)
  const named = on ? namedIn(cols, row) : -1
  return html`
    <tr id="rep-row${at}" class="${kindOfRow(row)}">${cols.map((column, place) => drawCell(column, row.cells[place], row, place === named ? on : undefined))}</tr>`
}

/** What a word below a column takes, such as "Closing". */
const wordWidth = (cell: Cell, at: number) => [at, typeof cell === 'string' ? boldWidthOf(said(cell)) + 0.2 : 0]

/** A statement is seen whole, unless the company knows so many. */
const MOST_STATED = 1000

/** As many rows as the window shows. More come while somebody scrolls. */
export function drawTable(report: Report): { table: Html; drawn: number } {
  const { cols, foot } = report
  const rows = report.rows.slice(0, Math.max(S.repRows ?? firstRows(), isStatement(report) ? MOST_STATED : 0))
  const columns = asListed(report)
  const key = `rep-${S.repTab}`
  // Nothing moves while somebody searches.
  if (!S.repQ) stateOf(key).widths = Object.fromEntries((foot ?? []).map(wordWidth))
  const sum = ({ key }: Column<ReportRow>) => Number(foot?.[Number(key)])
  const shown = { key, columns, rows: rows as never[], sum, actions: [], badges: [] }
  const widths = columnWidths(shown as never, columns as never[], [], 0)
  const look = (at: number) => html`class="${isFigure(columns[at] ?? {}) && 'n'}"`
  const table = html`
    <table class="list" style="${widths.style}">
      ${widths.cols}
      <thead><tr>${cols.map((column, at) => {
        const head = column.isTyped ? typed(column.label) : headOf(column)
        return html`<th ${look(at)} title="${head}">${head}</th>`
      })}</tr></thead>
      <tbody>${rows.map((row, at) => drawRow(cols, row, at))}</tbody>
      ${
        foot &&
        html`<tfoot><tr>${cols.map((column, at) => html`<td ${look(at)}>${textIn(CO(), column, foot[at])}</td>`)}</tr></tfoot>`
      }
    </table>`
  return { table, drawn: rows.length }
}

export const moreRows = (isCut: boolean) => isCut && onEnd(repMore)
