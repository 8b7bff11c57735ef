import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { type Cell, type ReadSheet, readSheets } from '../../core/output/sheets'
import { inSteps } from '../../core/saving/steps'
import { JV_VER } from '../../core/store'
import { textOf } from '../../imports/cells'
import { placesOf } from '../../imports/heads'
import { isPayField } from '../../payroll/access'
import { IMPK, type KindKey } from './catalogue'
import { bare, type ImportField, type Value, valueIn } from './fields'
import type { Check, ImportMode, ImportRow } from './kinds/kind'

/** Of the templates. */
const IMP_VER = 1

/** Stands in the first cell of the instructions that come with a template. */
export const markerOf = (key: KindKey) => `Quarlo template: ${key} v${IMP_VER} – ${IMPK[key].name}`

/** A file that is being imported. */
export interface ImportFile {
  name: string
  sheet: string
  /** "emp v1", where it is one of the program's templates. */
  tpl: string
  heads: readonly string[]
  lines: readonly Line[]
}

interface Line {
  /** As a spreadsheet program numbers it. */
  row: number
  cells: readonly Cell[]
}

/** Says which template a file was made from, and refuses another one than is wanted. */
function templateIn(sheets: readonly ReadSheet[], wanted: KindKey): string {
  const [, rows = []] = sheets.find(([name]) => /^instructions$/i.test(name)) ?? []
  const [, key = '', version = ''] = /^Quarlo template: (\w+) v(\d+)/.exec(textOf(rows[0]?.[0])) ?? []
  if (!key) return ''
  if (!Object.hasOwn(IMPK, key)) throw new Refusal(`Unknown Quarlo template “${key}”`)
  if (key !== wanted)
    throw new Refusal(`This file is the “${IMPK[key as KindKey].name}” template – open that import instead`)
  if (Number(version) > IMP_VER)
    throw new Refusal('This template is from a newer Quarlo version – download the template again')
  return `${key} v${version}`
}

/** The field that each column fills; an empty text where it fills none. */
export function matched(fields: readonly ImportField[], heads: readonly string[]): string[] {
  const columns = fields.map(({ key, name, also = [] }) => ({ key, name: bare(name), also: [key, ...also] }))
  const places = placesOf(columns, heads.map(bare))
  return heads.map((_, at) => places.find(({ place }) => place === at)?.column.key ?? '')
}

/** So far down the heads may stand. */
const HEAD_ROWS = 10

export async function readImport(company: Company, key: KindKey, file: File): Promise<ImportFile> {
  if (/\.pdf$/i.test(file.name))
    throw new Refusal('PDF files cannot be read reliably – fill the Excel template and upload that')
  const sheets = await readSheets(file)
  const tpl = templateIn(sheets, key)
  const [sheet, rows] = sheets.find(([name]) => /^data$/i.test(name)) ??
    sheets.find(([name]) => !/instruction|allowed|help/i.test(name)) ??
    sheets[0] ?? ['', []]
  const fields = IMPK[key].fields(company)
  const counts = rows.slice(0, HEAD_ROWS).map(row => matched(fields, row.map(textOf)).filter(Boolean).length)
  const most = Math.max(0, ...counts)
  if (!most) throw new Refusal('No known column names found. Download the template and keep its first row.')
  const head = counts.indexOf(most)
  const lines = rows.map((cells, at) => ({ row: at + 1, cells }))
  return {
    ...{ name: file.name, sheet, tpl, heads: (rows[head] ?? []).map(textOf) },
    lines: lines.slice(head + 1).filter(({ cells }) => cells.some(cell => textOf(cell))),
  }
}

/** Says what each row does, and changes nothing. `places` has the field of each column. */
export async function checkRows(
  company: Company,
  key: KindKey,
  { lines }: ImportFile,
  places: readonly string[],
  mode: ImportMode,
): Promise<ImportRow[]> {
  for (;;) {
    const version = JV_VER
    const check = checker(company, key, places, mode)
    const rows: ImportRow[] = []
    for await (const line of inSteps(lines)) rows.push(...check(line))
    // Somebody may have changed something meanwhile.
    if (version === JV_VER) return rows
  }
}

/** Answers what a line does; nothing where it is empty. */
function checker(company: Company, key: KindKey, places: readonly string[], mode: ImportMode) {
  const kind = IMPK[key]
  const fields = kind.fields(company)
  const columns = places.flatMap((key, place) => {
    const field = fields.find(field => field.key === key)
    return field ? [{ field, place, isSecret: kind.area === 'hr' && isPayField(key) }] : []
  })
  const rows = new Map<string, number>()
  const check: Check = { mode, known: new Map(), before: () => undefined }

  return ({ row, cells }: Line): ImportRow[] => {
    const given: Record<string, Value> = {}
    const found: ImportRow = { id: String(row), row, given, errs: [], warns: [], act: '' }
    const attempt = (step: () => void) => {
      try {
        step()
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        found.errs.push(error.message)
      }
    }
    for (const { field, place, isSecret } of columns)
      attempt(() => {
        const value = valueIn(field, cells[place], isSecret)
        if (value !== undefined) given[field.key] = value
      })
    if (!found.errs.length && !Object.keys(given).length) return []
    const lacking = fields.filter(({ key, required }) => required && given[key] === undefined)
    // Templates name everybody, and only some rows are filled in.
    if (lacking.length && !found.errs.length && Object.keys(given).every(key => key === 'code' || key === 'month'))
      return [{ ...found, act: 'same', warns: ['Not filled in'] }]
    for (const { name } of lacking)
      if (!found.errs.some(error => error.startsWith(bare(name)))) found.errs.push(`${bare(name)} is required`)
    check.before = (...about) => {
      const text = about.join('\n')
      const earlier = rows.get(text)
      rows.set(text, row)
      return earlier
    }
    attempt(() => kind.check(company, found, check))
    return [found]
  }
}
