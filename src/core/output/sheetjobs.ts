import { parseSheets } from './parsesheets'
import type { SheetJob } from './sheets'
import { writeSheets } from './writesheets'

export const doJob = async (job: SheetJob) =>
  'write' in job ? writeSheets(job.write) : parseSheets(new Uint8Array(await job.read.arrayBuffer()))
