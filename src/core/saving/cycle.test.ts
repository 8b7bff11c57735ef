/*
 * Drives `keepSaved` with a place that notes what it is given, while faked timers let its waits
 * and retries pass at once. Changes go through the real store, whose listeners start the saves;
 * `failing` makes the place refuse, and `answer` keeps a write running until the test lets it end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyCo } from '../company'
import { changeListeners, chooseMeta, openStore, storeWith } from '../store'
import { type Keeper, keepSaved, quietly, savedSteps } from './cycle'
import { saveMessages, saveProblems, saveState } from './state'

/** The companies that were open in what the host got, and how it got it. */
let written: string[]
let told: string[]
let failing: boolean
let answer: Promise<void> | undefined

/** A place that takes what the page leaves behind. */
const place: Keeper = {
  wait: 300,
  async write({ meta }) {
    if (failing) throw new Error('disk full')
    // Noted before the wait, so a write that `answer` still holds up shows already.
    written.push(meta.current)
    await answer
  },
  writeNow({ meta }) {
    if (!failing) written.push(`${meta.current}, closing`)
    return !failing
  },
  failure: 'Could not save file',
  steps: savedSteps,
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // However slow the machine is, the text is made in one go.
  vi.spyOn(performance, 'now').mockReturnValue(0)
  written = []
  told = []
  failing = false
  answer = undefined
  saveMessages.push(text => told.push(text))
  openStore(storeWith(emptyCo('Amal')))
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  // Emptied in place, since other modules hold these same arrays. A listener left over would go on
  // saving for an earlier test.
  for (const list of [changeListeners, saveMessages, savedSteps]) list.length = 0
})

const change = (current: string) => chooseMeta({ current })
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

test('a burst of changes is saved once, and what comes while it is written is saved next', async () => {
  changeListeners.push(() => {
    throw new Error('no')
  })
  keepSaved(place, true)
  // Each change restarts the 300 ms: the last comes at 180 ms, so the save is due at 480, and
  // nothing is written yet at 200.
  for (let i = 1; i <= 10; i++) {
    change(`co${i}`)
    await wait(20)
  }
  expect(written).toEqual([])
  let written1 = () => {}
  answer = new Promise(done => {
    written1 = done
  })
  await wait(300)
  change('co11')
  await wait(2000)
  expect(written).toEqual(['co10'])
  written1()
  await wait(300)
  expect(written).toEqual(['co10', 'co11'])
  await wait(10_000)
  expect(written).toHaveLength(2)
})

test('what is left is saved when the page closes, once more if an older save ended since', async () => {
  const rest = keepSaved(place, true)
  expect([rest.now(), written]).toEqual([true, []])
  let saved = () => {}
  answer = new Promise(done => {
    saved = done
  })
  change('co1')
  await wait(300)
  change('co2')
  expect([rest.now(), written]).toEqual([true, ['co1', 'co2, closing']])
  // The older save of `co1` may have landed on top of `co2`, so its end makes `now` write again;
  // the second call finds that done. The 1 ms is too short for the regular save.
  saved()
  await wait(1)
  expect([rest.now(), rest.now(), written]).toEqual([true, true, ['co1', 'co2, closing', 'co2, closing']])
})

test('a save that failed stays unsaved, is told once, and is tried again until it works', async () => {
  failing = true
  const rest = keepSaved(place, true)
  change('co1')
  // Tries fail at 300, 5300 and 10,300 ms, all for the same data version, so the user hears of it
  // once. The next is at 15,300, within the 5000 that follow.
  await wait(12_000)
  expect(saveState).toEqual({ mode: 'err', text: 'Could not save file' })
  expect([told, [...saveProblems.values()]]).toEqual([['disk full'], ['disk full']])
  expect(rest.now()).toBe(false)
  failing = false
  await wait(5000)
  expect([written, saveState.mode, rest.now()]).toEqual([['co1'], '', true])
  expect(saveProblems.size).toBe(0)
})

test('what others saved is taken up while nothing is unsaved here, and nothing is saved meanwhile', async () => {
  let arrive = () => {}
  const open = vi.fn(() => {
    change('theirs')
    return true
  })
  const shared: Keeper = {
    ...place,
    async readNewer(open) {
      await new Promise<void>(done => {
        arrive = done
      })
      if (open('')) written.push('taken')
    },
  }
  const rest = keepSaved(shared, true)
  change('co1')
  expect(await rest.renew(open)).toBe(false)
  await wait(300)
  // Taking it up changes the store too, but `kept` is set to that version afterwards, so the timer
  // finds nothing to save.
  const taking = rest.renew(open)
  arrive()
  expect([await taking, written]).toEqual([true, ['co1', 'taken']])
  await wait(5000)
  expect(written).toHaveLength(2)

  // A change that comes first stays, and is saved.
  const late = rest.renew(open)
  // The page is now ahead of what the place holds, so `open` isn't called. The save due after 300
  // ms joins the running read and writes nothing; another is set when that ends.
  change('mine')
  await wait(300)
  expect(written).toHaveLength(2)
  arrive()
  expect(await late).toBe(false)
  await wait(300)
  expect([written.at(-1), open.mock.calls.length]).toEqual(['mine', 1])
})

test('others hear of a save, and whether its changes are news to them', async () => {
  const heard: boolean[] = []
  savedSteps.push(
    () => {
      throw new Error('no')
    },
    ({ quiet }) => heard.push(quiet),
  )
  keepSaved(place, true)
  quietly(() => change('co1'))
  await wait(300)
  change('co2')
  // One change made here is enough to make the whole save news, whatever is quiet beside it.
  quietly(() => change('co3'))
  await wait(300)
  expect(heard).toEqual([true, false])
})

test('once saving has ended, nothing is written any more, not even by a page that closes', async () => {
  const rest = keepSaved(place, true)
  let finish = () => {}
  answer = new Promise(done => {
    finish = done
  })
  change('late')
  await wait(400)
  const ended = vi.fn()
  // `end` waits for the write under way; `later` gets no timer, and `now` answers true without
  // writing.
  void rest.end().then(ended)
  change('later')
  await wait(400)
  expect(ended).not.toHaveBeenCalled()
  finish()
  await wait(9000)
  expect([ended.mock.calls.length, rest.now(), written]).toEqual([1, true, ['late']])
})
