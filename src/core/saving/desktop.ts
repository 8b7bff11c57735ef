import type { DesktopBridge, NewLine } from '../host'
import { ST } from '../store'
import { type Keeper, savedSteps } from './cycle'
import { setSync } from './state'
import { inSteps } from './steps'
import { snapshot, storeParts } from './text'

/** How many characters are packed at once without holding up the page. */
const MUCH = 1_000_000

/** How long a save takes before the user hears of it, in ms. A slow drive may need a while, or a question is open. */
const SLOW = 1000

/**
 * The data file, which the host writes. The window remembers which lines the host has: after a change in a large company
 * a few of them travel, and the file is on the disk a moment later.
 */
export function dataFile(desktop: DesktopBridge, text: string, path: string): Keeper {
  const known = new Map<string, number>()
  let next = 0

  /** The host numbers the lines of a text that it read. */
  function learn(text: string) {
    const lines = text.split('\n')
    for (const [number, line] of lines.entries()) known.set(line, number)
    next = Math.max(next, lines.length)
  }
  learn(text)

  async function write(lines: readonly string[]) {
    const numbers: number[] = []
    const sent: Promise<void>[] = []
    let news: NewLine[] = []
    let size = 0
    for await (const line of inSteps(lines)) {
      const number = known.get(line) ?? next++
      numbers.push(number)
      if (known.has(line)) continue
      known.set(line, number)
      if (size + line.length > MUCH) {
        sent.push(desktop.take(news))
        news = []
        size = 0
      }
      news.push([number, line])
      size += line.length
    }
    await Promise.all(sent)
    await desktop.save(numbers, news)
    const kept = new Set(numbers)
    for (const [line, number] of known) if (!kept.has(number)) known.delete(line)
  }

  return {
    wait: 300,
    async write(store) {
      const lines = await storeParts(store)
      const slow = setTimeout(setSync, SLOW, 'wait', 'Saving…')
      try {
        await write(lines)
      } catch (error) {
        // What the host has now is anybody's guess.
        known.clear()
        throw new Error(`Could not save data file: ${(error as Error).message}`)
      } finally {
        clearTimeout(slow)
      }
      setSync('ok', `Saved to ${path.split(/[\\/]/).slice(-2).join('/')}`)
    },
    async readNewer(open) {
      const text = await desktop.newer()
      if (!text) return
      // What is compared with it is made ahead, a little at a time.
      await storeParts(snapshot(ST))
      if (!open(text)) return
      // Until the host has heard of it, it compares what is saved with the file from before, and knows none of these lines.
      known.clear()
      await desktop.takeNewer()
      learn(text)
    },
    failure: 'Could not save file',
    steps: savedSteps,
  }
}
