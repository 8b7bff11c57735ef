import { byItself } from './access/access'
import { runEach } from './records/lists'
import { isDateOdd } from './saving/clock'
import { isAside } from './saving/cycle'

/** Work that the program does again and again by itself. It gives up by itself, too: the others wait for it. */
export interface Job {
  key: string
  /** Seconds from its end to its next start. */
  every: number
  run: () => unknown
}

export const JOBS: Job[] = []

const next = new Map<string, number>()

/** Runs what is due, one after another, and looks again every second. */
export async function runJobs() {
  for (const { key, every, run } of JOBS) {
    // What it makes or deletes may follow from the date, and from all that there is.
    if (isDateOdd() || isAside()) break
    if ((next.get(key) ?? 0) > Date.now()) continue
    try {
      await run()
    } catch (error) {
      console.error(`${key}:`, error)
    }
    next.set(key, Date.now() + every * 1000)
  }
  setTimeout(runJobs, 1000)
}

/** Ask whether the program may make records of a module by itself now: others may just have made the same. */
export const mayMake: ((module: string) => boolean)[] = []

/** What had to wait. */
const late = new Set<() => unknown>()

/** Work that makes or deletes records though nobody asked for it: invoices that are due, for one. Answers how it starts. */
export const making = (module: string, work: () => unknown) => {
  const start = () => {
    if (!mayMake.every(may => may(module))) return void late.add(start)
    late.delete(start)
    return byItself(work)
  }
  return start
}

/** Starts what had to wait. */
export const makeLate = () => runEach([...late])
