import { writeXlsx } from 'hucre'

export type Cell = string | number | boolean | Date | null | undefined

/** A spreadsheet with one sheet for each name and its rows. */
export async function xlsxBlob(sheets: readonly (readonly [name: string, rows: readonly (readonly Cell[])[]])[]) {
  const bytes = await writeXlsx({
    sheets: sheets.map(([name, rows]) => ({ name, rows: rows.map(row => row.map(cell => cell ?? null)) })),
  })
  return new Blob([bytes as Uint8Array<ArrayBuffer>], {
    type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  })
}
