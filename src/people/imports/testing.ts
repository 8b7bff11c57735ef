/*
 * Runs rows through the same path as an upload, by writing them to a real spreadsheet file and
 * reading that back. The first function stops at the checked rows, the second goes on to apply
 * them.
 */
import type { Company } from '../../core/company'
import { type Cell, xlsxBlob } from '../../core/output/sheets'
import { applyImport } from './applying'
import type { KindKey } from './catalogue'
import { IMPK } from './catalogue'
import type { ImportMode } from './kinds/kind'
import { checkRows, matched, readImport } from './reading'

/** What a file with these rows would do. */
export async function checked(company: Company, key: KindKey, rows: Cell[][], mode: ImportMode = 'both') {
  // There is no instructions sheet, so the file counts as one without a template.
  const file = new File([await xlsxBlob([['Data', rows]])], `${key}.xlsx`)
  const read = await readImport(company, key, file)
  return { read, rows: checkRows(company, key, read, matched(IMPK[key].fields(company), read.heads), mode) }
}

/** Takes such a file over. */
export async function imported(company: Company, key: KindKey, rows: Cell[][]) {
  // No mode is passed, so "both" applies.
  const found = await checked(company, key, rows)
  return applyImport(company, key, found.read, found.rows)
}
