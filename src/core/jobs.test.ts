/*
 * Checks `runJobs` on fake time, with one job that rejects, one that takes five seconds and one
 * that comes after them.
 */
import { expect, test, vi } from 'vitest'
import { JOBS, runJobs } from './jobs'

test('a job never overlaps itself, and one that fails leaves the others running', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const ran: string[] = []
  const add = (key: string, every: number, work: () => unknown) => {
    const run = () => {
      ran.push(key)
      return work()
    }
    JOBS.push({ key, every, run })
  }
  add('broken', 3600, () => Promise.reject(new Error('no figures')))
  add('slow', 1, () => new Promise(done => setTimeout(done, 5000)))
  add('daily', 86_400, () => {})
  runJobs()
  await vi.advanceTimersByTimeAsync(4000)
  expect(ran).toEqual(['broken', 'slow'])
  await vi.advanceTimersByTimeAsync(4000)
  // The slow job ends at 5 s, `daily` follows at once, and the next look at 6 s finds `slow` due
  // again.
  expect(ran).toEqual(['broken', 'slow', 'daily', 'slow'])
})
