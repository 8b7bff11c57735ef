/*
 * Tests when the summary file for assistants is written and deleted, against a mocked host. The
 * mock notes in `file` the company it was last given, or null for a deletion, and counts its calls
 * in `writes`. `save` runs the steps that follow a save, without saving, and fake timers have to
 * be moved on before the delayed summary is written.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../core/company'
import type { DesktopBridge } from '../core/host'
import { runEach } from '../core/records/lists'
import { savedSteps } from '../core/saving/cycle'
import { openStore, ST, storeWith } from '../core/store'
import { openCompany } from '../core/ui/state'
import { run, said } from '../core/ui/testing'
import { install } from './connection.view'

beforeAll(install)

/** The file that the host keeps. */
let file: string | null
let writes: number
/**
 * The delay would let a deletion overtake a summary, unless the code under test queues them.
 */
const aiSummary = vi.fn(async (text: string | null) => {
  // What is long takes longer.
  if (text) await new Promise(done => setTimeout(done, 100))
  file = text && JSON.parse(text).company
  writes++
  return true
})

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  localStorage.clear()
  globalThis.desktop = { aiSummary } as Partial<DesktopBridge> as DesktopBridge
  const [first, other] = ['First', 'Other'].map(name => newCompany({ settings: { name } }))
  const store = storeWith(first as never)
  openStore({ ...store, cos: { ...store.cos, other: other as never } })
  ;[file, writes] = [null, 0]
})
afterEach(() => {
  vi.useRealTimers()
  globalThis.desktop = undefined
})

const save = () => runEach(savedSteps, { quiet: false })
const set = async (on: boolean) => {
  // Time must move before `done` is awaited, as the mock holds a summary back for 100 ms.
  const done = run('aiSet', on)
  await vi.advanceTimersByTimeAsync(200)
  await done
}

test('the summary follows a burst of saves once, and only of companies that are switched on', async () => {
  save()
  await vi.advanceTimersByTimeAsync(9000)
  expect(writes).toBe(0)
  await set(true)
  expect([said(), file, writes]).toEqual(['AI connection on – summary file written', 'First', 1])
  for (let i = 0; i < 10; i++) {
    save()
    await vi.advanceTimersByTimeAsync(300)
  }
  // With the 300 ms since the last save this makes 3900, just short of the 4000 to wait. The next
  // 300 cover the rest and the mock's 100.
  await vi.advanceTimersByTimeAsync(3600)
  expect(writes).toBe(1)
  await vi.advanceTimersByTimeAsync(300)
  expect(writes).toBe(2)
  // The timer is still running when the other company opens, which isn't switched on, so nothing
  // is written.
  save()
  openCompany('other')
  await vi.advanceTimersByTimeAsync(9000)
  expect([file, writes]).toEqual(['First', 2])
})

test('once it is off, nothing is left or comes later', async () => {
  await set(true)
  save()
  // It is on its way to the file by then.
  await vi.advanceTimersByTimeAsync(4010)
  // The deletion has to wait for the summary under way, or `First` would come back after it.
  await set(false)
  expect([said(), file]).toEqual(['AI connection off – summary file deleted', null])
  save()
  await vi.advanceTimersByTimeAsync(9000)
  expect(file).toBe(null)
})

test('what can’t be written isn’t on, and the summary of a deleted company goes with it', async () => {
  // Answers once without running the mock's own code, so `file` and `writes` stay as they are.
  aiSummary.mockResolvedValueOnce(false)
  await set(true)
  expect(said()).toBe('The summary is too long to be written')
  save()
  await vi.advanceTimersByTimeAsync(9000)
  expect(file).toBe(null)
  await set(true)
  expect(file).toBe('First')
  openStore({ ...ST, cos: { other: ST.cos.other as never } })
  openCompany('other')
  await vi.advanceTimersByTimeAsync(0)
  expect(file).toBe(null)
})
