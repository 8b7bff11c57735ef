import { despiteLocks } from '../access/lock'
import { runEach } from '../records/lists'
import { changeListeners, JV_VER, ST, type Store } from '../store'
import { saveProblems, saveState, setSync, tell } from './state'
import { snapshot } from './text'

/** A place that keeps the store. */
export interface Keeper {
  /** How long after the last change it is written, in ms. */
  wait: number
  /** Writes a store that nobody changes any more. When it can't, it throws what the user has to know. */
  write(store: Store): Promise<void>
  /**
   * Writes while the page closes, where it can't be held until `write` is done. Answers whether everything is kept, as
   * far as that can be told at once.
   */
  writeNow?(store: Store): boolean
  /** Reads what others have written there since. Where `open` takes it, it is what the place holds from now on. */
  readNewer?(open: (text: string) => boolean): Promise<void>
  /** The save state while there is something that couldn't be written. */
  failure: string
  /** What follows each save. */
  steps?: typeof savedSteps
}

/** Hear of each save. `quiet` means that all of its changes came from elsewhere and needn't go back there. */
export const savedSteps: ((save: { quiet: boolean }) => void)[] = []

let quiet = false

/** Whether the changes that are being made came from elsewhere: they have happened, and nobody here can refuse them. */
export const isQuiet = () => quiet

/** Makes changes that came from elsewhere. */
export function quietly<Result>(changes: () => Result): Result {
  quiet = true
  try {
    return despiteLocks(changes)
  } finally {
    quiet = false
  }
}

let isHeld = false

/** Whether another store is being made in the place of the open one: until it is whole, nothing is saved or begins. */
export const isAside = () => isHeld

/** Makes another store where the open one is, which stays as it was saved. */
export async function aside<Result>(work: () => Promise<Result>): Promise<Result> {
  isHeld = true
  try {
    return await work()
  } finally {
    isHeld = false
  }
}

/** After how long a save that failed is tried again, in ms. */
const RETRY = 5000

/** How to save what is left before the page goes. */
export interface Rest {
  /** Starts at once, and answers whether everything is kept. */
  now(): boolean
  /** Settles when everything is kept, and fails when it can't be. */
  soon(): Promise<void>
  /**
   * Goes on with what others have saved, if there is anything and nothing here is unsaved. Answers whether `open` took
   * it.
   */
  renew(open: (text: string) => boolean): Promise<boolean>
  /** Settles when nothing is written any more, whatever changes. */
  end(): Promise<void>
}

/** Saves every change from now on, a burst of them once; and the store as it is, unless it is `saved` there. */
export function keepSaved(keeper: Keeper, saved: boolean): Rest {
  /** The data version that the place holds. */
  let kept = saved ? JV_VER : -1
  let timer: ReturnType<typeof setTimeout> | undefined
  let running: Promise<void> | undefined
  let failed = false
  let allQuiet = true
  let before = { ...saveState }
  /** The data version whose failure the user knows of. */
  let told: number | undefined
  /** The data version that was written when the page seemed to close. */
  let left: number | undefined
  let ended = false

  function saveIn(wait: number) {
    clearTimeout(timer)
    if (ended) return
    timer = setTimeout(() => {
      if (isHeld) saveIn(keeper.wait)
      else if (kept !== JV_VER) save().catch(() => {})
    }, wait)
  }

  /** Fails when nothing was written; the user knows of it by then. */
  function save(): Promise<void> {
    running ??= write().finally(() => {
      running = undefined
      left = undefined
      if (kept !== JV_VER) saveIn(failed ? RETRY : keeper.wait)
    })
    return running
  }

  async function write() {
    const version = JV_VER
    const news = { quiet: allQuiet }
    allQuiet = true
    try {
      await keeper.write(snapshot(ST))
      kept = version
      failed = false
      saveProblems.delete(keeper.failure)
      if (saveState.text === keeper.failure) setSync(before.mode, before.text)
      runEach(keeper.steps ?? [], news)
    } catch (error) {
      allQuiet &&= news.quiet
      saveProblems.set(keeper.failure, (error as Error).message)
      if (saveState.text !== keeper.failure) before = { ...saveState }
      setSync('err', keeper.failure)
      if (told !== version) {
        console.error(error)
        tell((error as Error).message, 'bad')
      }
      told = version
      failed = true
      throw error
    }
  }

  changeListeners.push(() => {
    allQuiet &&= quiet
    saveIn(keeper.wait)
  })
  if (!saved) saveIn(0)

  return {
    now() {
      // Another save that ran since then, or still runs, puts an older store in its place.
      if (ended || isHeld || kept === JV_VER || (left === JV_VER && !running)) return true
      left = undefined
      if (!keeper.writeNow) {
        saveIn(0)
        return false
      }
      try {
        if (keeper.writeNow(ST)) left = JV_VER
      } catch (error) {
        console.error(error)
      }
      return left === JV_VER
    },
    async soon() {
      while (!ended && !isHeld && kept !== JV_VER) await save()
    },
    async renew(open) {
      if (isHeld || running || kept !== JV_VER || !keeper.readNewer) return false
      let isNew = false
      const reading = keeper.readNewer(text => {
        // Something may have changed meanwhile. Whoever saves it is asked what to do.
        isNew = kept === JV_VER && open(text)
        if (isNew) kept = JV_VER
        return isNew
      })
      // Nothing is saved before the place knows what it is compared with.
      running = reading.catch(console.error).finally(() => {
        running = undefined
        if (kept !== JV_VER) saveIn(keeper.wait)
      })
      await running
      return isNew
    },
    async end() {
      ended = true
      clearTimeout(timer)
      await running?.catch(() => {})
    },
  }
}
