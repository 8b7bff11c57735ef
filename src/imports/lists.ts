import { type Access, refusal } from '../core/access/access'
import type { Collections, Company } from '../core/company'
import { waitingOf } from '../core/kinds/newrecords'
import { regCheck } from '../core/money/taxnumbers'
import { grouped } from '../core/records/records'
import { stockMoves } from '../core/stock/stock'
import { partyMoves } from '../core/trade/partymoves'
import { num, plainName } from '../core/values/values'
import { inOneLine, migNorm } from './cells'
import { IMPORT_COLS, type SheetColumn, type SheetKind, type SheetName } from './columns'
import type { Check, Duplicates, ImportField, ImportKind, ImportRow, Value, Written } from './kind'

export type AnyRow = Collections[SheetName]
export const sheetKind = (name: SheetName) => IMPORT_COLS[name] as unknown as SheetKind<AnyRow>
export const seen = <Column extends { access?: Access }>(columns: readonly Column[]) =>
  columns.filter(({ access }) => !refusal(access ?? {}))

/** Stands beside amounts in other programs' files. */
export const CURRENCY: ImportField = { key: 'cur', name: 'Currency', also: ['Currency code'], kind: 'currency' }

/** What is told of a record that is there already. */
const TOLD: Record<Duplicates, string> = {
  skip: 'will be skipped',
  update: 'will be updated',
  new: 'will be added again',
}

/** Items may differ by a mark: a pipe of 1/2" and one of 12". */
const nameKey = (name: SheetName, text: unknown) => (name === 'items' ? plainName(inOneLine(text)) : migNorm(text))

const byName = {
  customers: grouped<AnyRow>(({ name }) => [nameKey('customers', name)]),
  suppliers: grouped<AnyRow>(({ name }) => [nameKey('suppliers', name)]),
  items: grouped<AnyRow>(({ name }) => [nameKey('items', name)]),
}
const codeOf = ({ code }: AnyRow) => inOneLine(code)
const byCode = grouped<AnyRow>(record => [codeOf(record)])

/** The records of a list that go by a name, however that is written. */
export const called = <N extends SheetName>(company: Company, name: N, text: unknown): Collections[N][] => {
  const key = nameKey(name, text)
  return key ? (byName[name](company[name], key) as Collections[N][]) : []
}

/** Whom or what a row is about, as far as the list knows it. */
function knownTo(
  list: readonly AnyRow[],
  name: SheetName,
  { given }: ImportRow,
  { codes, known }: Check,
): readonly AnyRow[] {
  const code = String(given.code ?? '')
  const coded = code ? byCode(list, code) : []
  if (coded.length) return coded
  const key = nameKey(name, given.name)
  const named = key ? byName[name](list, key) : []
  // Records share names: what the file has under another code is another one.
  const isFree = (record: AnyRow) =>
    (!codeOf(record) || !codes.has(codeOf(record))) && (known.get(`code of ${record.id}`) ?? code) === code
  return code ? named.filter(isFree) : named
}

/** What an empty cell means. */
const emptied = (company: Company, { kind, empty }: SheetColumn<AnyRow>): Value =>
  empty?.(company) ?? (kind === 'number' || kind === 'days' ? 0 : kind === 'yes' ? false : '')

/** What a record says already. */
function saidBy(company: Company, record: AnyRow, column: SheetColumn<AnyRow>): Value {
  const value = record[column.key as keyof AnyRow] as unknown
  if ((value ?? '') === '') return emptied(company, column)
  if (column.kind === 'yes') return Boolean(value)
  if (column.kind === 'number' || column.kind === 'days') return num(value)
  return column.kind === 'lines' ? String(value).trim() : inOneLine(value)
}

/** What was there before the first record, and whether anything moved it since. */
const OPENINGS: Record<SheetName, [key: string, hasMoved: (company: Company, id: string) => boolean]> = {
  customers: ['openBal', (company, id) => [...partyMoves(company, 'c', id)].length > 0],
  suppliers: ['openBal', (company, id) => [...partyMoves(company, 's', id)].length > 0],
  items: ['openQty', (company, id) => stockMoves(company, id).some(({ docId, adjId }) => docId ?? adjId)],
}

function check(company: Company, name: SheetName, row: ImportRow, check: Check) {
  const { given, errs, warns } = row
  const { dup, clears, known, last, fields, today } = check
  if (given.name === undefined) return
  const { columns, blank, completed } = sheetKind(name)
  const read = columns.filter(column => fields.includes(column))
  const code = String(given.code ?? '')
  const key = code ? `code ${code}` : `name ${nameKey(name, given.name)}`
  const about = String(given.code ?? given.name)
  const earlier = check.before(key)
  if (earlier) warns.push(`Same as row ${earlier} in the file`)

  const list: readonly AnyRow[] = company[name]
  let found = knownTo(list, name, row, check)
  // Two rows with one name and no code are two records.
  const nth = (Number(known.get(`count ${key}`)) || 0) + 1
  known.set(`count ${key}`, String(nth))
  if (!code && nth > found.length) found = []
  const added = code ? last(name, known.get(key)) : undefined
  if (!found.length && added) found = [added]
  if (!found.length && knownTo(waitingOf(company, name), name, row, check).length) {
    errs.push(`${about} waits for approval`)
    return
  }
  if (code && found[0]) known.set(`code of ${found[0].id}`, code)
  if (found.length) warns.push(`Already exists (${found[0]?.name}) – ${TOLD[dup]}`)
  if (found.length && dup === 'skip') return
  if (found.length > 1 && dup === 'update') {
    const same = found.filter(record => inOneLine(record.name) === given.name)
    if (same.length !== 1) {
      errs.push(`Several ${name} have the ${code ? `code ${code}` : `name ${given.name}`}`)
      return
    }
    found = same
  }
  const { taxId } = given
  const doubt = taxId && regCheck(company.settings.country, String(taxId))
  if (doubt) warns.push(doubt)

  const stored = dup === 'update' ? last(name, found[0]?.id) : undefined
  const values = Object.fromEntries(
    read
      .filter(({ key }) => key in given || (key !== 'code' && (!stored || clears)))
      .map(column => [column.key, given[column.key] ?? emptied(company, column)]),
  )
  const [opening, hasMoved] = OPENINGS[name]
  // Today's balance or stock is only what there was before the first entry while there is none.
  if (stored && opening in values && today.has(opening) && hasMoved(company, stored.id)) {
    if (num(stored[opening as keyof AnyRow]) !== values[opening])
      warns.push('Has entries here, so what there was before them stays')
    delete values[opening]
  }
  // A file that was exported changes nothing.
  const changes = Object.fromEntries(
    read
      .filter(column => column.key in values && !(stored && saidBy(company, stored, column) === values[column.key]))
      .map(({ key }) => [key, values[key]]),
  ) as Partial<AnyRow>
  const record = { ...(stored ?? blank(company)), ...changes } as AnyRow
  Object.assign(record, completed?.(changes, record))
  row.act = stored ? 'update' : 'new'
  if (Object.keys(changes).length) row.writes = [[name, record] as Written]
  if (code && !stored) known.set(key, record.id)
}

/** How a list is read out of files of this program and of others. */
export const listKind = (name: SheetName, label: string): ImportKind => ({
  name: label,
  sheets: sheetKind(name).sheets,
  fields: () => [...seen(sheetKind(name).columns), CURRENCY],
  check: (company, row, found) => check(company, name, row, found),
  finish: (company, record) => sheetKind(name).finish?.(company, record as AnyRow),
})
