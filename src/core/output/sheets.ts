import type { WriteSheet } from 'hucre'
import { Refusal } from '../access/access'
import { apart } from '../apart'
import type { Company } from '../company'
import { curDec, inCoins } from '../money/money'
import { inSteps } from '../saving/steps'
import { num } from '../values/values'
import { inPieces, joined, type SheetPiece, withoutRows } from './sheetpieces'

/** Dates count by their day at Greenwich, as `new Date('2026-01-31')` makes them: sheets know no time zones. */
export type Cell = string | number | boolean | Date | null | undefined

/** A number that shows so many decimals, and more where it has them. */
export interface Amount {
  amount: number
  decimals: number
}

/** An amount in whole coins, as its currency is written. */
export const amountCell = (company: Company, amount: number, cur?: string): Amount => ({
  amount: inCoins(company, amount, cur),
  decimals: curDec(company, cur),
})

/** A price may have more decimals than the coins of its currency. */
export const priceCell = (company: Company, price: unknown, cur?: string): Amount => ({
  amount: num(price),
  decimals: curDec(company, cur),
})

export type SheetRow = readonly (Cell | Amount)[]

/** Rows are counted from 0. */
export interface SheetLooks {
  /** The heads of the columns, where something stands above them. */
  head?: number
  /** Titles, headings and sums. */
  bold?: readonly number[]
}

/** Its name, and its cells row by row. */
export type Sheet = readonly [name: string, rows: readonly SheetRow[], looks?: SheetLooks]

/** The same with rows that are made when their turn comes: thousands at once would hold up the page. */
export type LongSheet = readonly [name: string, rows: Iterable<SheetRow>, looks?: SheetLooks]

/** A sheet out of a file: a cell without a value is null. */
export type ReadSheet = [name: string, rows: Exclude<Cell, undefined>[][]]

const XLSX = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/**
 * A spreadsheet. Codes stay text with their zeros, numbers are numbers. Thousands of rows are made one after another.
 * In front of them comes a sheet that has formulas, or looks of its own.
 */
export async function xlsxBlob(sheets: readonly LongSheet[], first?: WriteSheet): Promise<Blob> {
  const made: Sheet[] = []
  for (const [name, rows, ...looks] of sheets) {
    const all: SheetRow[] = []
    for await (const row of inSteps(rows)) all.push(row)
    made.push([name, all, ...looks])
  }
  return new Blob([await work<Uint8Array<ArrayBuffer>>({ write: made, first })], { type: XLSX })
}

/** A sheet of texts in the older format, which some banks ask for. */
export interface OldSheet {
  name: string
  rows: readonly (readonly string[])[]
  /** Of the columns, in characters. */
  widths: readonly number[]
}

export const xlsBlob = async (sheets: readonly OldSheet[]): Promise<Blob> =>
  new Blob([await work<Uint8Array<ArrayBuffer>>({ writeOld: sheets })], { type: 'application/vnd.ms-excel' })

export const LARGEST = 15 * 1024 * 1024

/**
 * The sheets of a file that may come from anybody: xlsx, xls or csv. With `merged`, a text that stands for several rows is
 * in each of them.
 */
export async function readSheets(file: Blob, merged?: 'merged'): Promise<ReadSheet[]> {
  if (file.size > LARGEST) throw new Refusal('This file is larger than 15 MB – split it into smaller files')
  return work<ReadSheet[]>({ read: file, merged })
}

/** The formulas of the same sheets, each in its place; all other cells are null. */
export const readFormulas = (file: Blob): Promise<ReadSheet[]> => work<ReadSheet[]>({ read: file, formulas: true })

export type SheetJob =
  | { write: readonly Sheet[]; first?: WriteSheet }
  | { writeOld: readonly OldSheet[] }
  | { read: Blob; formulas?: true; merged?: 'merged' }

const LONGEST = 60_000

/**
 * Works apart from the page: a large sheet takes seconds, in which the page would stand still, and a crafted one could
 * change the program. Node has no page, and needs no such place.
 */
async function work<Result>(job: SheetJob): Promise<Result> {
  if (!globalThis.Worker) return (await import('./sheetjobs')).doJob(job) as Result
  const worker = new Worker(new URL('./sheets.worker.ts', import.meta.url), { type: 'module' })
  const late = new Promise<never>((_, fail) =>
    setTimeout(fail, LONGEST, new Refusal('This file takes too long – split it into smaller files')),
  )
  if ('write' in job) {
    for await (const piece of inSteps(inPieces(job.write))) worker.postMessage(piece)
    return apart(worker, { ...job, write: withoutRows(job.write) }, late)
  }
  if ('writeOld' in job) return apart(worker, job, late)
  const pieces: SheetPiece[] = []
  worker.addEventListener('message', ({ data }) => 'rows' in data && pieces.push(data))
  return joined(await apart<Sheet[]>(worker, job, late), pieces) as Result
}
