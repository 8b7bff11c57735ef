import type { ReadSheet } from '../../core/output/sheets'
import { xDate } from '../../core/values/dates'
import { numberIn } from '../../imports/cells'
import { type Statement, statementOf } from './statement'

type Cells = ReadSheet[1][number]
type Part = 'date' | 'balance' | 'desc' | 'out' | 'into' | 'amount' | 'value' | 'either'

const [OUT, INTO] = ['debit|withdraw|\\bdr\\b', 'credit|deposit|\\bcr\\b']

/** How banks call their columns: the first name that fits counts. "Amount in AED" is no money in. */
const NAMES: readonly (readonly [Part, RegExp])[] = [
  ['date', /date|\bdt\b/],
  ['balance', /\bbal/],
  ['desc', /desc|narr|detail|particular|remark/],
  ['either', new RegExp(`(${OUT}).*(${INTO})|(${INTO}).*(${OUT})`)],
  ['out', new RegExp(OUT)],
  ['into', new RegExp(INTO)],
  ['amount', /amount|\bamt\b/],
  ['out', /\bout\b/],
  ['into', /\bin\b/],
  ['value', /\bvalue\b/],
]

type Columns = Partial<Record<Part, number>>

/** What is longer is no heading. */
const LONGEST_NAME = 99

/** What the cells of a row would hold below them, if these were headings. */
function columnsOf(row: Cells): Columns {
  const columns: Columns = {}
  for (const [at, cell] of row.entries()) {
    const name = String(cell ?? '')
      .slice(0, LONGEST_NAME)
      .toLowerCase()
      .replace(/[^\p{L}]+/gu, ' ')
    const part = NAMES.find(([, fits]) => fits.test(name))?.[0]
    if (part) columns[part] ??= at
  }
  return columns
}

const hasAmounts = ({ date, amount, value, either, into, out }: Columns) =>
  date !== undefined && [amount, value, either, into, out].some(at => at !== undefined)

/** Above the headings, a bank may tell of itself and the account: "Statement date", "Credit limit". */
const MOST_ABOVE = 100

/** The row with the most columns that are known. */
function headingsIn(rows: ReadSheet[1]) {
  const found = rows.slice(0, MOST_ABOVE).map((row, at) => ({ at, columns: columnsOf(row) }))
  const size = ({ columns }: (typeof found)[number]) => Object.keys(columns).length
  return found.filter(({ columns }) => hasAmounts(columns)).sort((a, b) => size(b) - size(a))[0]
}

const textOf = (cell: Cells[number] | undefined) => (cell instanceof Date ? xDate(cell) : String(cell ?? '').trim())

/** No amount takes more letters. */
const LONGEST = 40

/** An amount as banks write it. "(75.00)", "75.00-", "75.00 Dr" and "75.00(Dr)" are below zero. */
function amountIn(cell: Cells[number] | undefined): number {
  if (typeof cell === 'number') return cell
  const text = textOf(cell)
  if (text.length > LONGEST) return Number.NaN
  const [, size = ''] = /^[(+]?(.+?)\s*([-+−)]|\(?[cd]r\.?\)?|\s[a-z]{3})?$/i.exec(text) ?? []
  return /^\(|[-−]$|(?<![a-z])dr\.?\)?$/i.test(text) ? -Math.abs(numberIn(size)) : numberIn(size)
}

/** A cell that only says which way the amount beside it went. */
const WAY = /^(?:(d|dr|debit)|c|cr|credit)\.?$/i

/** How rows begin that add up others. */
const SUM = /^((grand|page|sub) ?)?totals?:?$|^(opening|closing) balance/i

/** The lines of a statement that is a table. */
export function statementLines(rows: ReadSheet[1]): Statement {
  const head = headingsIn(rows)
  if (!head) return { lines: [], unread: [] }
  const { date = 0, desc = -1, balance, amount, value, either, into = -1, out = -1 } = head.columns
  // Where one column has all amounts.
  const one = into >= 0 && out >= 0 ? undefined : (amount ?? value ?? either)
  const headed = textOf(rows[head.at]?.[date])
  // A long statement has its headings on every page, and some draw lines of stars below them.
  const isLine = (row: Cells) =>
    textOf(row[date]) !== headed &&
    !SUM.test(row.map(textOf).find(Boolean) ?? '') &&
    row.some(cell => /[\p{L}\d]/u.test(textOf(cell)))
  const below = [...rows.entries()].slice(head.at + 1).filter(([, row]) => isLine(row))
  const dayIn = (row: Cells, order?: 'mdy') => xDate(row[date], order)
  const countIn = (order?: 'mdy') => below.filter(([, row]) => dayIn(row, order)).length
  const order = countIn('mdy') > countIn() ? 'mdy' : undefined
  // Some write what went out below zero. Among others, that came back.
  const outwards = below.some(([, row]) => amountIn(row[out]) > 0) ? -1 : 1
  function movedIn(row: Cells): number {
    if (one === undefined) return amountIn(row[into]) + outwards * amountIn(row[out])
    const size = amountIn(row[one])
    // Behind the balance stands its own way.
    const ways = row.slice(0, balance).flatMap((cell, at) => (at === desc ? [] : (WAY.exec(textOf(cell)) ?? [])))
    return ways.length ? (ways[1] ? -1 : 1) * Math.abs(size) : size
  }
  return statementOf(
    below.map(([at, row]) => ({
      date: dayIn(row, order),
      desc: textOf(row[desc]),
      amount: movedIn(row),
      said: [`Row ${at + 1}`, ...row.map(textOf)],
    })),
  )
}
