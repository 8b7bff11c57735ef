/*
 * Does sheet jobs apart from the page: row pieces gather first, then the job without its rows
 * starts the work.
 */
import { doJob } from './sheetjobs'
import { inPieces, joined, type SheetPiece, withoutRows } from './sheetpieces'
import type { SheetJob } from './sheets'

const pieces: SheetPiece[] = []

addEventListener('message', ({ data }: MessageEvent<SheetPiece | SheetJob>) => {
  if ('rows' in data) pieces.push(data)
  else work(data).catch(error => postMessage({ why: error.message }))
})

async function work(job: SheetJob) {
  const result = await doJob('write' in job ? { ...job, write: joined(job.write, pieces) } : job)
  if (!Array.isArray(result)) return postMessage({ result })
  // Pieces go before the result, because the page joins them once that arrives.
  for (const piece of inPieces(result)) postMessage(piece)
  postMessage({ result: withoutRows(result) })
}
