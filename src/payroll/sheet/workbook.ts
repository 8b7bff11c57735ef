/*
 * Builds the salary sheet of a month as a workbook with live formulas. `masterBook` settles once
 * where each column stands and puts that into a `Book`, which the other functions share.
 * `monthSheet` then writes title, days, employees and totals cell by cell, and asks `formulasOf`
 * for the formulas of each employee's line. A filled sheet gets a formula only where it gives the
 * program's own figure, and the plain figure elsewhere; a template gets the formulas without that
 * comparison. Pay columns are left empty for whoever may not see salaries.
 */
import type { Cell, CellStyle, WriteSheet } from 'hucre'
import type { Company } from '../../core/company'
import { curDec, inCoins, moneyRound } from '../../core/money/money'
import type { LongSheet, Sheet } from '../../core/output/sheets'
import type { PayRun } from '../../core/staff'
import { monthEnd } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { tsDay } from '../attendance/days'
import { canPay } from '../employees'
import { empOtPaid, fineLadder } from '../pay/calc'
import { headsOf, msSgn } from '../pay/formula'
import { runOf } from '../pay/runs'
import { salaryAt } from '../pay/salaries'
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
import { employeeSheet } from './upload/empcolumns'

// The salary sheet as a workbook that goes on calculating: a spreadsheet program gets the same figures as this one.

const [NAVY, PALE, WHITE] = ['1F3864', 'D9E2F3', 'FFFFFF']
const times = (size: number, rgb?: string) => ({
  name: 'Times New Roman',
  size,
  bold: true,
  ...(rgb && { color: { rgb } }),
})
const solid = (rgb: string) => ({ type: 'pattern', pattern: 'solid', fgColor: { rgb } }) as const
const EDGE = { style: 'medium' } as const
const BOX = { left: EDGE, right: EDGE, top: EDGE, bottom: EDGE }
const MIDDLE = { horizontal: 'center', vertical: 'center' } as const
const LEFT = { horizontal: 'left', vertical: 'center', wrapText: true } as const

const band = (size: number, numFmt?: string): CellStyle => ({
  font: times(size, WHITE),
  fill: solid(NAVY),
  alignment: MIDDLE,
  numFmt,
})
const TITLE = band(28)
const TITLE_NAME = band(36)
const TITLE_DAYS = band(48)
const TITLE_DATE = band(28, 'd\\-mmm\\-yy')
const HEAD: CellStyle = { font: times(16), border: BOX, alignment: { ...MIDDLE, wrapText: true } }
const WEEK: CellStyle = { ...HEAD, alignment: { ...MIDDLE, wrapText: true, textRotation: 90 } }
const TAIL_NUMBER: CellStyle = { font: times(16), border: BOX, alignment: MIDDLE }
/**
 * The cell holds a whole date and shows only its day, so the line below can get the weekday from
 * it.
 */
const DAY_NUMBER: CellStyle = { ...TAIL_NUMBER, numFmt: 'dd' }
const typed = (size: number, more: CellStyle): CellStyle => ({
  font: times(size),
  fill: solid(PALE),
  border: BOX,
  ...more,
})
const TEXT = typed(16, { alignment: LEFT })
const NAME = typed(18, { alignment: LEFT })
const COUNT = typed(16, { alignment: MIDDLE })
const DAY = typed(14, { alignment: MIDDLE })
const SUM: CellStyle = { font: times(18), border: BOX, alignment: MIDDLE }

/** Amounts with all decimals of the currency: negative ones in brackets, a dash for none. */
function moneyStyles(company: Company) {
  // Two decimals give "#,##0.00". With none, "#,##0." would be left, and the replacement takes off
  // the point at its end.
  const amount = `#,##0.${'0'.repeat(curDec(company))}`.replace(/\.$/, '')
  const numFmt = `_(* ${amount}_);_(* \\(${amount}\\);_(* "-"??_);_(@_)`
  return { cell: typed(16, { numFmt }), sum: { font: times(18), border: BOX, numFmt } satisfies CellStyle }
}

/** Of columns, in characters. */
const WIDTHS: Readonly<Record<string, number>> = {
  bal: 22.6,
  code: 23.7,
  name: 72.3,
  rem: 26.3,
  site: 23.1,
  trade: 16.1,
  hrs: 25,
  rate: 15,
  gross: 26.6,
  abs: 18.9,
  fine: 22.6,
  advDed: 25,
  ded: 27.6,
  advPay: 21.9,
  after: 26,
  net: 27.7,
  gap: 18.1,
  pct: 19,
  inst: 22,
  bonus: 20,
  ot: 22,
  via: 20,
}

/** Days since the last one of 1899, as sheets count them. */
const serial = (date: string) => Math.round(Date.parse(date) / 86_400_000) + 25_569

/** "AB" for the 28th column, counted from 0. */
export function letters(column: number): string {
  // There is no letter for zero, hence the 1 taken off for the next place. 27 leaves 1, which is
  // B, and 27 / 26 rounds down to 1, less 1 is 0, which is A: "AB". 701 gives "ZZ".
  const rest = String.fromCharCode(65 + (column % 26))
  return column < 26 ? rest : letters(Math.floor(column / 26) - 1) + rest
}

/** What a new template holds of an employee: all else is filled in there. */
const IN_BLANK = ['code', 'name', 'rem', 'site', 'trade', 'rate', 'inst', 'via']

/**
 * What all parts of the month's sheet have to agree on. `run` is missing where the month has no
 * pay run.
 */
interface Book {
  company: Company
  month: string
  run?: PayRun
  blank: boolean
  columns: readonly SheetColumn[]
  /** All days of the time sheet: the late ones of the month before, and always 31 of the month. */
  tail: readonly SheetDay[]
  /**
   * Can be shorter than the 31 columns that the sheet gives a month. Places and ranges count 31,
   * so a template still fits when another month is picked in it.
   */
  days: readonly SheetDay[]
  /** Where a column stands. */
  at: (key: string) => number
}

/** Where the hours stand that a row is paid for. */
function paidDays({ company, month, tail, days, columns }: Book, { e }: SheetRow) {
  // With 22 columns before the time sheet and 5 late days, the month stands in columns 27 to 57.
  // For an hourly employee of a firm that pays late days, the range starts at 22 instead. `values`
  // are the same cells as the program sees them, to work out beforehand what a formula over the
  // range would give.
  const first = columns.filter(column => !column.tail).length
  const { payType } = salaryAt(e, month)
  const isLate = company.settings.payroll.hoursPeriod === 'tail' && payType === 'hourly'
  return {
    from: first + (isLate ? 0 : tail.length),
    to: first + tail.length + 30,
    values: [...(isLate ? tail : []), ...days].map(({ date }) => dayValue(tsDay(company, e.id, date))),
  }
}

/** The formulas of an employee's row, by column. Where one wouldn't give the program's figure, there is none. */
function formulasOf(book: Book, row: SheetRow, line: number): Map<string, string> {
  const { company, month, run, blank, columns, at } = book
  const found = new Map<string, string>()
  const cell = (key: string) => letters(at(key)) + line
  const figure = (key: string) => num(columns.find(column => column.key === key)?.value(row))
  // `result` must be what a spreadsheet gets from `formula`, worked out here by hand. 17.5 hours
  // at 7.335 give 128.36; had somebody typed 130, the two would differ and the cell would stay a
  // plain number. NaN passes no comparison, so it keeps a formula out of a filled sheet.
  const put = (key: string, formula: string, result: number) => {
    const isSame = Math.abs(moneyRound(result, 6) - figure(key)) < 1e-6
    if (blank || isSame) found.set(key, formula)
  }
  const { from, to, values } = paidDays(book, row)
  const range = `${letters(from)}${line}:${letters(to)}${line}`
  // SUM skips text, and so does this. Hours that stand behind a code such as H are missing from
  // it, and then the figure stays as it is.
  put(
    'hrs',
    `SUM(${range})`,
    values.reduce<number>((sum, value) => sum + (typeof value === 'number' ? value : 0), 0),
  )
  // Counts the letter A alone. Where the program counts other days as absence, too, the numbers
  // differ and no formula is written.
  put('abs', `COUNTIF(${range},"A")`, values.filter(value => value === 'A').length)
  // Has to come before the amounts. The fines and the deduction for absence are written into
  // formulas as numbers, and could be read there even if the cells were empty.
  if (!canPay()) return found

  const { r, e } = row
  const employee = salaryAt(e, month)
  const round = (amount: number) => inCoins(company, amount)
  // Overtime that is paid apart is not hours times rate, so the product would be wrong for it.
  if (employee.payType === 'hourly' && num(employee.hourlyRate) > 0 && !empOtPaid(company, employee))
    put('gross', `ROUND(${cell('hrs')}*${cell('rate')},${curDec(company)})`, round(figure('hrs') * figure('rate')))
  const { fineMode } = company.settings.payroll
  const days = figure('abs')
  if (fineMode === 'ladder' && !r.ed?.fine) {
    // The table ends at the last fine that isn't 0, and all days beyond it fall through to the 0
    // at the end. Fines of 50 and 100 for one and two days give IF(J5=1,50,IF(J5=2,100,0)).
    // Without any fine the formula is just 0.
    const fines = Array.from({ length: 31 }, (_, at) => fineLadder(company, at + 1))
    const table = fines.slice(0, fines.findLastIndex(fine => fine !== 0) + 1)
    const choices = table.map((fine, at) => `IF(${cell('abs')}=${at + 1},${fine},`)
    // The formula compares with whole days only, so 1.5 days would get 0 from it. NaN leaves the
    // program's figure in place.
    put(
      'fine',
      `${choices.join('')}0${')'.repeat(table.length)}`,
      Number.isInteger(days) ? fineLadder(company, days) : Number.NaN,
    )
  }
  const parts = ['fine', ...headsOf(company, run).map(({ k }) => `h:${k}`), 'advDed', 'ded', 'bonus', 'ot']
  // A part with the sign "0" doesn't count towards the net salary, and is left out of the sum and
  // the formula alike.
  const signed = parts.map(key => [key, msSgn(company, key, run)] as const).filter(([, sign]) => sign !== '0')
  // It follows from no other cell.
  const absent = blank ? 0 : num(r.absentDed)
  const isTaxed = columns.some(({ key }) => key === 'stat')
  // The same terms as in the formula below, as a number. Whoever adds a term must add it in both
  // places: otherwise `put` finds a difference and silently leaves the formula out.
  const after =
    figure('gross') +
    signed.reduce((sum, [key, sign]) => sum + (sign === '+' ? 1 : -1) * figure(key), 0) -
    absent -
    figure('stat')
  // N() makes 0 of a text. Without it, an empty text in one of these cells would turn the whole
  // sum into an error.
  const terms = signed.map(([key, sign]) => `${sign}N(${cell(key)})`)
  if (isTaxed) terms.push(`-N(${cell('stat')})`)
  if (absent) terms.push(`-${absent}`)
  put('after', `N(${cell('gross')})${terms.join('')}`, after)
  put('net', `N(${cell('advPay')})+${cell('after')}`, figure('advPay') + figure('after'))
  return found
}

const styleOf = ({ key, kind }: SheetColumn, money: CellStyle) =>
  key === 'name' ? NAME : kind === 'money' ? money : kind === 'count' ? COUNT : TEXT

/** The first sheet: the month with its time sheet. */
function monthSheet(book: Book, rows: readonly SheetRow[]): WriteSheet {
  const { company, month, blank, columns, tail, days, at } = book
  const cells = new Map<string, Partial<Cell>>()
  const money = moneyStyles(company)
  // Lines count from 1 as in a spreadsheet, columns from 0, and the keys of the cells count both
  // from 0. A later call replaces the cell, which is why the title and total lines are painted
  // first and filled afterwards. A formula takes its result along, for programs that read the file
  // without calculating.
  const put = (line: number, column: number, value: string | number, style?: CellStyle, formula?: string) =>
    cells.set(`${line - 1},${column}`, formula ? { formula, formulaResult: value, style } : { value, style })
  const main = columns.filter(column => !column.tail)
  // From left to right: the main columns, the late days, 31 days, the remaining columns. With 22,
  // 5 and 4 of them, `start` is 27 and `last` is 27 + 31 + 4 - 1 = 61.
  const [first, start] = [main.length, main.length + tail.length]
  const last = start + 31 + columns.length - main.length - 1
  const year = Number(month.slice(0, 4))
  const [begin, end] = [serial(`${month}-01`), serial(monthEnd(month))]

  for (let column = 0; column <= last; column++) put(1, column, '', TITLE)
  put(1, 2, 'SALARY FOR THE', TITLE_NAME)
  put(1, 3, 'MONTH', TITLE_NAME)
  put(1, 4, monthName(month), TITLE_NAME)
  put(1, 6, year, TITLE_NAME)
  // LibreOffice reads no "1JUNE2026".
  put(1, 8, begin, TITLE_DATE, 'DATEVALUE("1-"&E1&"-"&G1)')
  put(1, 10, 'TO', TITLE)
  // Stands in M1, which the day numbers below compare with to know where the month ends.
  put(1, 12, end, TITLE_DATE, 'EOMONTH(I1,0)')
  put(1, first, 'Time Sheet', TITLE_DAYS)

  for (const [i, { day, week }] of tail.entries()) {
    put(2, first + i, day, TAIL_NUMBER)
    put(3, first + i, week, WEEK)
  }
  for (let i = 0; i < 31; i++) {
    const column = start + i
    const before = `${letters(column - 1)}2`
    // Each day is the one before plus 1 until the end of the month in M1. June leaves its 31st
    // column blank. In February the blank goes on to the right, because a spreadsheet ranks text
    // above any number, so " " is never less than M1.
    put(2, column, days[i] ? begin + i : ' ', DAY_NUMBER, i ? `IF(${before}<$M$1,${before}+1," ")` : '$I$1')
    put(3, column, days[i]?.week ?? ' ', WEEK, `TEXT(${letters(column)}2,"ddd")`)
  }
  // Hiding the column isn't enough, as anybody can show it again. Its heading, values and sum are
  // left out as well.
  const isHidden = ({ pay }: SheetColumn) => pay && !canPay()
  for (const column of columns) put(3, at(column.key), isHidden(column) ? '' : column.name, HEAD)

  for (const [i, row] of rows.entries()) {
    const line = 4 + i
    const formulas = formulasOf(book, row, line)
    for (const column of columns) {
      const isFilled = !isHidden(column) && (!blank || IN_BLANK.includes(column.key))
      const value = isFilled ? column.value(row) : ''
      const formula = formulas.get(column.key)
      // A cell with a formula needs a number as its result, so the empty text of a template
      // becomes 0.
      put(line, at(column.key), formula ? value || 0 : value, styleOf(column, money.cell), formula)
    }
    for (const [i, { date }] of [...tail, ...days].entries())
      put(line, first + i, blank ? '' : dayValue(tsDay(company, row.id, date)), DAY)
    // The columns after the month's last day get their frame and colour, too.
    for (let i = days.length; i < 31; i++) put(line, start + i, '', DAY)
  }

  const [bottom, total] = [3 + rows.length, rows.length ? 5 + rows.length : 5]
  for (let column = 0; column <= last; column++) put(total, column, '', SUM)
  put(total, 1, 'Total', SUM)
  for (const column of columns) {
    if (!isSummed(column) || isHidden(column)) continue
    const place = at(column.key)
    const sum = blank ? 0 : columnSum(column, rows)
    const formula = rows.length ? `SUM(${letters(place)}4:${letters(place)}${bottom})` : '0'
    put(total, place, inCoins(company, sum), column.kind === 'money' ? money.sum : SUM, formula)
  }

  const span = (line: number, startCol: number, endCol: number) => ({
    startRow: line - 1,
    endRow: line - 1,
    startCol,
    endCol,
  })
  // Title, day numbers, weekdays, the employees and the empty line, keyed by line from 0. The
  // total line is added further down.
  const heights = new Map([95.25, 60.6, 90.75, ...rows.map(() => 54), 30].map((height, at) => [at, { height }]))
  return {
    name: `Salary-${monthName(month)[0]}${monthName(month).slice(1).toLowerCase()} ${year}`,
    rows: [],
    cells,
    columns: Array.from({ length: last + 1 }, (_, place) => {
      // A place that no column claims is a day: narrow for the late ones, wider for those of the
      // month.
      const column = columns.find(({ key }) => at(key) === place)
      if (!column) return { width: place < start ? 8.8 : 12 }
      const width = WIDTHS[column.key] ?? 21.7
      // A column that the firm doesn't show is hidden but still written, because formulas of other
      // columns may refer to its cells.
      return { width, hidden: !msShown(company, column.key) || isHidden(column) }
    }),
    rowDefs: heights.set(total - 1, { height: 54 }),
    merges: [
      ...[span(1, 4, 5), span(1, 8, 9), span(1, 12, 13), span(1, first, start + 30)],
      ...[span(2, 5, first - 1), span(total, 1, 5)],
    ],
    freezePane: { rows: 3, columns: 3 },
    view: { zoomScale: 50 },
    dataValidations: [
      {
        type: 'list',
        range: 'G1',
        allowBlank: true,
        showInputMessage: true,
        showErrorMessage: true,
        values: Array.from({ length: 6 }, (_, at) => String(year - 3 + at)),
      },
    ],
    pageSetup: {
      paperSize: 'a4',
      orientation: 'landscape',
      fitToPage: true,
      fitToWidth: 1,
      fitToHeight: 0,
      margins: { left: 0.25, right: 0.25, top: 0.5, bottom: 0.5, header: 0.3, footer: 0.3 },
    },
  }
}

/**
 * One line of text for each row of the Help sheet, which only a template gets.
 */
const HELP = [
  'How to fill',
  'Sheet 1 is exactly the Master Sheet. Fill SPONSOR (code), EMPLOYEE NAME, REMARKS, W SITE, TRADE, HOUR RATE (or SALARY AMOUNT for fixed salary).',
  'Day columns: hours (e.g. 10) or A = absent, H = half day, L = leave, S = sick, U = unpaid, HO = holiday, W = weekly off.',
  'FINES, GAS CHARGES, UNIFORM, DEDUCTION ADVANCES, SALARY SETTLEMENT, ADVANCE (paid now with the salary), Monthly Advance: amounts. Totals and net salary calculate themselves.',
  'To change the month, pick the month name in E1 and the year in G1 – the day numbers and day names follow.',
  'New rows = new employees. The Employees sheet holds IDs, IBAN, card numbers, phone etc.',
  'Upload: Employees & payroll → Salary sheet → ⬆ Upload Excel. You will see a preview before anything is saved.',
]

export interface Workbook {
  name: string
  first: WriteSheet
  others: LongSheet[]
}

/** The sheet of a month as a workbook, or an empty one to fill in. Who may not see salaries gets none. */
export function masterBook(company: Company, month: string, rows: readonly SheetRow[], blank = false): Workbook {
  const columns = msColsAll(company, month)
  const all = msDays(company, month)
  const tail = all.filter(day => day.tail)
  const days = all.filter(day => !day.tail)
  // The word tail means two things here: a late day of the month before, and a column that stands
  // to the right of the time sheet. Such a column moves on by the late days and the 31 of the
  // month: with 5 late days, the one at 22 goes to 22 + 5 + 31 = 58. This needs `columns` to list
  // them after all the others.
  const places = new Map(
    columns.map(({ key, tail: isTail }, at) => [key, isTail ? at + tail.length + 31 : at] as const),
  )
  const book: Book = {
    company,
    month,
    blank,
    columns,
    tail,
    days,
    run: runOf(company, month),
    // An unknown key gives 0, which is the first column, and not an error. Check that a column
    // exists before asking for its place, as `formulasOf` does with `stat`.
    at: key => places.get(key) ?? 0,
  }
  const help: Sheet = ['Help', HELP.map(line => [line])]
  return {
    name: `Master-Sheet-${blank ? 'template-' : ''}${monthOfFile(month)}.xlsx`,
    first: monthSheet(book, rows),
    others: [employeeSheet(company), ...(blank ? [help] : [])],
  }
}
