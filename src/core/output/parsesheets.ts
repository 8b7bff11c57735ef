import { unzipSync } from 'fflate'
import { EncryptedFileError, fromHtml, parseCsv, read } from 'hucre'
import { Refusal } from '../access/access'
import type { Cell, ReadSheet } from './sheets'

const MOST_UNPACKED = 100 * 1024 * 1024
const ZIP = [0x50, 0x4b]
const OLD_OFFICE = [0xd0, 0xcf, 0x11, 0xe0]
const startsWith = (bytes: Uint8Array, mark: number[]) => mark.every((byte, at) => bytes[at] === byte)

/** Reads a file of which nothing is known. */
export async function parseSheets(bytes: Uint8Array): Promise<ReadSheet[]> {
  // A few kilobytes can unpack to more than the computer holds. What lies about its size is refused on the way.
  if (startsWith(bytes, ZIP) && unpackedSize(bytes) > MOST_UNPACKED)
    throw new Refusal('This file unpacks to more than 100 MB – split it into smaller files')
  const isBook = startsWith(bytes, ZIP) || startsWith(bytes, OLD_OFFICE)
  const sheets = isBook ? await readBook(bytes) : [readText(bytes)]
  return sheets.map(({ name, rows }) => [name, rows.slice(0, rows.findLastIndex(row => row.some(isFilled)) + 1)])
}

async function readBook(bytes: Uint8Array) {
  try {
    return (await read(bytes)).sheets
  } catch (error) {
    if (!(error instanceof EncryptedFileError)) throw error
    throw new Refusal('This file is protected by a password – save it without one first')
  }
}

const isFilled = (cell: Cell) => cell !== null && cell !== ''

function unpackedSize(zip: Uint8Array): number {
  let size = 0
  unzipSync(zip, {
    filter({ originalSize }) {
      size += originalSize
      return false
    },
  })
  return size
}

function readText(bytes: Uint8Array) {
  const text = decode(bytes)
  if (text.includes('\0')) throw new Refusal('This file is no spreadsheet')
  // Some banks send a web page and call it xls.
  return /^\s*</.test(text) ? fromHtml(text) : { name: 'Sheet1', rows: parseCsv(text) }
}

function decode(bytes: Uint8Array): string {
  if (startsWith(bytes, [0xff, 0xfe])) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    // What older programs write in Arabic countries.
    return new TextDecoder('windows-1256').decode(bytes)
  }
}
