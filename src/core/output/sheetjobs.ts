/*
 * Does one job for sheets: writes them in the current or the older format, or reads a whole file
 * and parses its formulas or its values.
 */
import { parseFormulas, parseSheets } from './parsesheets'
import type { SheetJob } from './sheets'
import { writeSheets } from './writesheets'

export async function doJob(job: SheetJob) {
  if ('write' in job) return writeSheets(job.write, job.first)
  // Its library is large, and seldom needed.
  if ('writeOld' in job) return (await import('./writeold')).writeOld(job.writeOld)
  const bytes = new Uint8Array(await job.read.arrayBuffer())
  return job.formulas ? parseFormulas(bytes) : parseSheets(bytes, job.merged)
}
