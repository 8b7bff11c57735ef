import { utils, type WorkSheet, write } from '@e965/xlsx'
import type { OldSheet } from './sheets'

/** Numbers and dates would lose their zeros and their order, so all cells are texts and stay texts. */
function sheetOf({ rows, widths }: OldSheet): WorkSheet {
  const sheet = utils.aoa_to_sheet(rows.map(row => row.map(v => (v ? { t: 's', v, z: '@' } : null))))
  sheet['!cols'] = widths.map(wch => ({ wch }))
  return sheet
}

export function writeOld(sheets: readonly OldSheet[]): Uint8Array {
  const book = utils.book_new()
  for (const sheet of sheets) utils.book_append_sheet(book, sheetOf(sheet), sheet.name)
  return new Uint8Array(write(book, { type: 'array', bookType: 'biff8' }))
}
