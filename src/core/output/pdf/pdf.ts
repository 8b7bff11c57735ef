import { Refusal } from '../../access/access'
import { apart } from '../../apart'
import type { Cell } from './lines'

const LONGEST = 30_000

/** The texts of a PDF that may come from anybody: lines of cells. None where it has a password, or only pictures. */
export async function pdfText(file: Blob): Promise<Cell[][]> {
  if (!globalThis.Worker) return (await import('./read')).readPdf(new Uint8Array(await file.arrayBuffer()))
  const worker = new Worker(new URL('./pdf.worker.ts', import.meta.url), { type: 'module' })
  const late = new Promise<never>((_, fail) =>
    setTimeout(fail, LONGEST, new Refusal('This PDF takes too long to read')),
  )
  return apart<Cell[][]>(worker, file, late)
}
