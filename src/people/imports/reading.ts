/*
 * Turns an uploaded spreadsheet into checked rows. readImport picks the sheet, makes sure that it
 * fits the wanted import and returns its table; matched then says which field each column fills;
 * checkRows reads the cells by those places and lets the import kind judge each line. Unfit files
 * are refused as a whole, whereas trouble in a cell or line is noted on its row. The lines of one
 * file share a memory of earlier rows, so that repeats can be found.
 */
import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { type ReadSheet, readSheets } from '../../core/output/sheets'
import { textOf } from '../../imports/cells'
import { attempt, checkLines, type Marks, marksIn, rowsBefore } from '../../imports/checking'
import { placesOf } from '../../imports/heads'
import { type Line, type Table, tableIn } from '../../imports/tables'
import { isPayField } from '../../payroll/access'
import { IMPK, type KindKey } from './catalogue'
import { bare, type ImportField, type Value, valueIn } from './fields'
import type { Check, ImportMode, ImportRow } from './kinds/kind'

/** Of the templates. */
const IMP_VER = 1

/** Stands in the first cell of the instructions that come with a template. */
export const markerOf = (key: KindKey) => `Quarlo template: ${key} v${IMP_VER} – ${IMPK[key].name}`

/** A file that is being imported. */
export interface ImportFile extends Table {
  name: string
  /** "emp v1", where it is one of the program's templates. */
  tpl: string
}

/** Says which template a file was made from, and refuses another one than is wanted. */
function templateIn(sheets: readonly ReadSheet[], wanted: KindKey): string {
  // A file without instructions gives no rows here, and goes on as one that somebody made himself.
  const [, rows = []] = sheets.find(([name]) => /^instructions$/i.test(name)) ?? []
  // From "Quarlo template: emp v1 – Employees" it takes "emp" and "1". The wording has to stay in
  // step with markerOf, or the program's own templates are no longer recognized.
  const [, key = '', version = ''] = /^Quarlo template: (\w+) v(\d+)/.exec(textOf(rows[0]?.[0])) ?? []
  if (!key) return ''
  // Asks for own keys only: a word like "constructor" would otherwise be found on any object.
  if (!Object.hasOwn(IMPK, key)) throw new Refusal(`Unknown Quarlo template “${key}”`)
  if (key !== wanted)
    throw new Refusal(`This file is the “${IMPK[key as KindKey].name}” template – open that import instead`)
  // Older versions pass; only a higher number than the program's own is refused.
  if (Number(version) > IMP_VER)
    throw new Refusal('This template is from a newer Quarlo version – download the template again')
  return `${key} v${version}`
}

/** The field that each column fills; an empty text where it fills none. */
export function matched(fields: readonly ImportField[], heads: readonly string[]): string[] {
  // The key itself counts as another name of the column. Names and heads both go through bare, so
  // that they are compared in the same form.
  const columns = fields.map(({ key, name, also = [] }) => ({ key, name: bare(name), also: [key, ...also] }))
  const places = placesOf(columns, heads.map(bare))
  // As long as the heads, place for place: for employees, "Name", "Foo", "Basic" become "name",
  // "", "basic".
  return heads.map((_, at) => places.find(({ place }) => place === at)?.column.key ?? '')
}

export async function readImport(company: Company, key: KindKey, file: File): Promise<ImportFile> {
  // Goes by the file's name, and comes first so that a PDF is never opened as a spreadsheet.
  if (/\.pdf$/i.test(file.name))
    throw new Refusal('PDF files cannot be read reliably – fill the Excel template and upload that')
  const sheets = await readSheets(file)
  const tpl = templateIn(sheets, key)
  // A sheet called "Data" wins, then the first one that doesn't sound like instructions, then
  // whichever is first. A file without sheets gives an empty one, which is refused below for its
  // lack of columns.
  const sheet = sheets.find(([name]) => /^data$/i.test(name)) ??
    sheets.find(([name]) => !/instruction|allowed|help/i.test(name)) ??
    sheets[0] ?? ['', []]
  const fields = IMPK[key].fields(company)
  // Counts the columns that would be recognized. tableIn gets it as a measure for possible heads,
  // and the check below uses it on the heads that were chosen.
  const knownIn = (heads: readonly string[]) => matched(fields, heads).filter(Boolean).length
  const table = await tableIn(sheet, knownIn)
  if (!knownIn(table.heads))
    throw new Refusal('No known column names found. Download the template and keep its first row.')
  return { ...table, name: file.name, tpl }
}

/** Says what each row does, and changes nothing. `places` has the field of each column. */
export async function checkRows(
  company: Company,
  key: KindKey,
  { lines }: ImportFile,
  places: readonly string[],
  mode: ImportMode,
): Promise<ImportRow[]> {
  const numbers = IMPK[key].fields(company).filter(({ kind }) => kind === 'number')
  const isNumber = (key: string | undefined) => numbers.some(field => field.key === key)
  // The marks are taken from all lines at once and only for number columns, before any single cell
  // is read.
  const marks = await marksIn(
    lines,
    [...places.keys()].filter(place => isNumber(places[place])),
  )
  return checkLines(lines, () => checker(company, key, places, mode, marks))
}

/** Answers what a line does; nothing where it is empty. */
function checker(company: Company, key: KindKey, places: readonly string[], mode: ImportMode, marks: Marks) {
  const kind = IMPK[key]
  const fields = kind.fields(company)
  const columns = places.flatMap((key, place) => {
    const field = fields.find(field => field.key === key)
    // Pay fields are flagged for valueIn where the import belongs to HR; payroll imports read them
    // without the flag.
    return field ? [{ field, place, isSecret: kind.area === 'hr' && isPayField(key) }] : []
  })
  // Made once for the whole file and kept between lines. A fresh one for each line would never
  // find a code twice.
  const before = rowsBefore()
  const check: Check = { mode, known: new Map(), before: () => undefined }

  return ({ row, cells }: Line): ImportRow[] => {
    const given: Record<string, Value> = {}
    const found: ImportRow = { id: String(row), row, given, errs: [], warns: [], act: '' }
    // Each cell has its own attempt, so one that can't be read leaves its error on the row while
    // the others are still read.
    for (const { field, place, isSecret } of columns)
      attempt(found, () => {
        const value = valueIn(field, cells[place], isSecret, marks(place))
        // A cell without a value leaves no key at all. That is how the kinds tell "not given",
        // which keeps the old value, from something to change.
        if (value !== undefined) given[field.key] = value
      })
    if (!found.errs.length && !Object.keys(given).length) return []
    // Looked for after all cells were read, since a required field may be missing because its cell
    // failed.
    const lacking = fields.filter(({ key, required }) => required && given[key] === undefined)
    // Templates name everybody, and only some rows are filled in.
    if (lacking.length && !found.errs.length && Object.keys(given).every(key => key === 'code' || key === 'month'))
      return [{ ...found, act: 'same', warns: ['Not filled in'] }]
    // A cell that was filled in wrongly already has an error starting with its name, and isn't
    // called missing on top of it.
    for (const { name } of lacking)
      if (!found.errs.some(error => error.startsWith(bare(name)))) found.errs.push(`${bare(name)} is required`)
    // Binds the question to this row, so it has to be set anew before each check. The parts are
    // joined by a line break to keep "a", "bc" apart from "ab", "c".
    check.before = (...about) => before(about.join('\n'), row)
    // Runs even for rows with errors, so that the user sees all that is wrong with a row at once.
    attempt(found, () => kind.check(company, found, check))
    return [found]
  }
}
