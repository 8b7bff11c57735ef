import { Refusal } from '../../core/access/access'
import { decode, isWorkbook } from '../../core/output/bytes'
import { LARGEST, readSheets } from '../../core/output/sheets'
import { stmtParse } from './formats'
import type { Statement } from './statement'
import { statementLines } from './table'

/** The kinds of files that banks give. */
export const STATEMENT_FILES = '.csv,.xlsx,.xls,.sta,.mt940,.940,.txt,.xml,.ofx,.qfx'

/** What a file is, it tells by itself: names are often wrong. */
async function read(file: Blob): Promise<Statement> {
  if (file.size <= LARGEST) {
    const bytes = new Uint8Array(await file.arrayBuffer())
    const statement = isWorkbook(bytes) ? undefined : stmtParse(decode(bytes))
    if (statement) return statement
  }
  const [sheet] = await readSheets(file).catch(error => {
    throw error instanceof Refusal ? error : new Refusal('Could not read that statement', { cause: error })
  })
  return statementLines(sheet?.[1] ?? [])
}

/** Reads the statement of any bank. */
export async function readStatement(file: Blob): Promise<Statement> {
  const statement = await read(file)
  if (!statement.lines.length && !statement.unread.length) throw new Refusal('No transactions found in that file')
  return statement
}
