/*
 * Builds the two sheets of an import template: one to fill in, holding the records there already,
 * and one that explains the columns. Both are derived from the fields of the import kind, which
 * also serve to read the file back, so heads, formats, rules and help follow from one description.
 * The marker on the instructions lets the reader recognize the template later.
 */
import type { CellStyle, DataValidation, WriteSheet } from 'hucre'
import type { Company } from '../../core/company'
import type { Sheet } from '../../core/output/sheets'
import { IMPK, type KindKey } from './catalogue'
import type { ImportField } from './fields'
import { codesOn } from './kinds/days'
import { markerOf } from './reading'

/** "Quarlo-Bank-card-details-template.xlsx" */
export const fileNameOf = (key: KindKey, end: 'template.xlsx' | 'form.pdf') =>
  `Quarlo-${IMPK[key].name.replace(/[^A-Za-z]+/g, '-').replace(/-$/, '')}-${end}`

/**
 * A required field called "Code" gets the head "Code *".
 */
export const headOf = ({ name, required }: ImportField) => name + (required ? ' *' : '')

const codes = (company: Company) => codesOn(company).map(({ code, name }) => [code, name])

const HEAD = { font: { name: 'Calibri', size: 11, bold: true }, border: { bottom: { style: 'thin' } } } as const

/** Rows that can be filled in below those that are there. */
const [MORE, FEWEST] = [200, 500]

/** The sheet that is filled in. Texts stay as they are typed: a card's number would lose its digits. */
export function dataSheet(company: Company, key: KindKey): WriteSheet {
  const fields = IMPK[key].fields(company)
  // Cells come in the order of the fields above; heads, formats and rules all rely on that
  // position.
  const rows = IMPK[key].filled(company)
  // With 400 employees the sheet is prepared for 600 rows, with 10 for 500.
  const last = Math.max(rows.length + MORE, FEWEST)
  return {
    name: 'Data',
    rows: [fields.map(headOf), ...rows.map(row => row.map(cell => cell ?? null))],
    columns: fields.map(({ name }) => ({ width: Math.max(12, name.length + 3) })),
    cells: new Map<string, { style: CellStyle }>([
      ...fields.map((_, at) => [`0,${at}`, { style: HEAD }] as const),
      ...fields.flatMap(({ kind }, at) => {
        // Dates get a format that reads the same everywhere, texts the "@" of plain text. Numbers,
        // days and times get none.
        const numFmt = kind === 'date' ? 'yyyy-mm-dd' : isText(kind) && '@'
        // Keys are row and column counted from zero, and row 0 holds the heads, hence the + 1.
        // Empty rows are formatted too, because a long number typed into an unformatted cell would
        // be turned into a number at once.
        return numFmt
          ? Array.from({ length: last }, (_, row) => [`${row + 1},${at}`, { style: { numFmt } }] as const)
          : []
      }),
    ]),
    freezePane: { rows: 1 },
    dataValidations: fields.flatMap((field, at) => ruleFor(field, `${columnAt(at)}2:${columnAt(at)}${last}`)),
  }
}

/**
 * A field without a kind counts as text, and so do choices, months and IBANs.
 */
const isText = (kind: ImportField['kind']) => !['number', 'day', 'time'].includes(kind ?? '')

/** "A", "AF" */
const columnAt = (at: number): string =>
  (at < 26 ? '' : columnAt(Math.floor(at / 26) - 1)) + String.fromCharCode(65 + (at % 26))

/** What may be typed into a column, as far as a spreadsheet program can tell. */
function ruleFor({ name, kind, options }: ImportField, range: string): DataValidation[] {
  // Empty for a field without options, which then goes on to the rules by kind.
  const words = Object.values(options ?? {})
  const rule = (error: string, tip: string, how: Pick<DataValidation, 'type'> & Partial<DataValidation>) => [
    {
      ...{ ...how, range, allowBlank: true, showInputMessage: true, showErrorMessage: true },
      ...{ inputTitle: name.slice(0, 32), inputMessage: tip, errorTitle: name.slice(0, 32), errorMessage: error },
    },
  ]
  // Spreadsheets keep such a list as one text parted by commas, with a limit of 255 characters. A
  // list that is too long, or has a word with a comma or quote in it, gets no rule, and the column
  // takes any text.
  if (words.length)
    return words.join().length < 250 && !words.some(word => /[",]/.test(word))
      ? rule('Choose from the list', 'Choose from the list', { type: 'list', values: words })
      : []
  // Serves both as the tip beside the cell and as the error.
  const amount = 'A number, 0 or more'
  if (kind === 'number') return rule(amount, amount, { type: 'decimal', operator: 'greaterThanOrEqual', formula1: '0' })
  if (kind === 'date')
    return rule('A date (e.g. 2026-03-15)', 'A date, e.g. 2026-03-15', {
      ...{ type: 'date', operator: 'between', formula1: '36526', formula2: '73050' },
    })
  // Tests the length alone: "2026-03" has seven characters, "2026-3" has six and is turned down.
  if (kind === 'month')
    return rule('Month as YYYY-MM, e.g. 2026-03', 'Month as YYYY-MM', {
      ...{ type: 'textLength', operator: 'equal', formula1: '7' },
    })
  return []
}

/**
 * Kinds that are missing here are explained as "Text", and fields with options by their words
 * instead.
 */
const MEANING: Partial<Record<NonNullable<ImportField['kind']>, readonly [what: string, example?: string]>> = {
  number: ['Number, 0 or more', '250'],
  date: ['Date', '2026-03-15'],
  month: ['Month as YYYY-MM', '2026-03'],
  day: ['An attendance code (list below) or hours worked, e.g. 8 or 10', 'P'],
  iban: ['IBAN without spaces (UAE: AE + 21 characters)'],
  time: ['Time as HH:MM (24 hours)'],
  info: ['For your reference only – not imported'],
}

function helpFor(field: ImportField) {
  const words = Object.values(field.options ?? {})
  // Options come first, with the first of them as the example.
  const [what, example = ''] = words.length
    ? [`One of: ${words.join(', ')}`, words[0]]
    : (field.kind && MEANING[field.kind]) || ['Text']
  // Four cells, in the order of the heads that helpSheet puts above them.
  return [field.name, field.required ? 'Yes' : '', what, example]
}

/** Tells how to fill the other sheet in. */
export function helpSheet(company: Company, key: KindKey): Sheet {
  // The reader looks for a sheet called "Instructions" with the marker in its very first cell, so
  // nothing may be put before it. Counted from zero, the row of column heads is number 4, the same
  // as the head given at the end; a line added above has to raise that number.
  const { about, area, fields } = IMPK[key]
  const where = area === 'hr' ? 'HR Management' : 'Payroll Management'
  // The list of attendance codes is added only for these two kinds.
  const hasDays = key === 'att' || key === 'leave'
  return [
    'Instructions',
    [
      [markerOf(key)],
      [about],
      [
        `Fill the “Data” sheet. Keep the first row (column names) as it is. * = required. Then upload it in Quarlo: ${where} → Import / templates.`,
      ],
      [],
      ['Column', 'Required', 'What to write', 'Example'],
      ...fields(company).map(helpFor),
      [],
      [
        'All columns are typed by you. Quarlo works out salaries, overtime pay and totals from them – there are no calculated columns in this file.',
      ],
      ...(hasDays ? [[], ['Attendance codes', 'Meaning'], ...codes(company)] : []),
    ],
    { head: 4 },
  ]
}
