import { join } from 'node:path'
import type { NewLine } from '../../core/host'
import { ask, tell } from '../dialogs/dialogs'
import { inTurn, timeInName, writeWhole } from '../files'
import { loadPage } from '../window/window'
import { asStored, ChangedByOthers, dataDir, modeOf, readNewer, writeData } from './datafile'
import { areStore, type Line, lineOf, linesOf, textOf } from './lines'

/** The lines of the last file and those that came since, by their numbers. Without it, nothing can be saved. */
let lines: Map<number, Line> | undefined

/** The page that opens next knows these lines, and may save. Without any, no page may save any more. */
export function startLines(first?: readonly Line[]) {
  lines = first && new Map(first.entries())
  found = undefined
}

/** What others saved, until the window goes on with it. */
let found: Awaited<ReturnType<typeof readNewer>>

export function take(news: readonly NewLine[]) {
  for (const [number, text] of news) {
    if (lines?.has(number)) throw new Error('two parts of it have the same number')
    lines?.set(number, lineOf(text))
  }
}

export async function newer(): Promise<Buffer> {
  found = await readNewer()
  return found?.text ?? Buffer.alloc(0)
}

export async function takeNewer() {
  if (!found) throw new Error('there is no newer data')
  const { text, accept } = found
  startLines(await linesOf(text))
  accept()
}

/** Settles when the last save has come to its end, also where the user was asked and closed the window instead. */
export let lastSave: Promise<unknown> = Promise.resolve()

export function save(numbers: readonly number[], news: readonly NewLine[]): Promise<boolean> {
  const done = saveOrFail(numbers, news)
  lastSave = done.catch(() => {})
  return done
}

async function saveOrFail(numbers: readonly number[], news: readonly NewLine[]): Promise<boolean> {
  try {
    take(news)
    const text = await inTurn(() => write(numbers))
    if (text) await settle(text)
    return true
  } catch (error) {
    // The window sends everything again.
    lines?.clear()
    throw error
  }
}

/** Writes the data file, or answers the text that would overwrite what others wrote. */
async function write(numbers: readonly number[]): Promise<Buffer | undefined> {
  const before = lines
  if (!before) throw new Error('the data was replaced after this window had read it')
  const written = new Map<number, Line>()
  const all = numbers.map(number => {
    const line = before.get(number)
    if (!line) throw new Error('a part of it is missing')
    written.set(number, line)
    return line
  })
  if (!areStore(all)) throw new Error('refused to save damaged data')
  const text = textOf(all)
  try {
    await writeData(text)
  } catch (error) {
    if (error instanceof ChangedByOthers) return text
    throw error
  }
  if (lines === before) lines = written
}

/** Two programs work with the same file: nobody's work may be lost. */
async function settle(text: Buffer) {
  const answer = await ask({
    message: 'Somebody else has changed the data',
    detail:
      'Another computer or program saved to the same data file after this window had read it. Your last changes can’t be added to it: keep them as a copy, or go on without them.',
    buttons: ['Load the newer data', 'Save mine as a copy'],
    usual: 1,
    warning: true,
  })
  if (answer === 1) {
    const path = join(await dataDir(), `quarlo-data.copy-${timeInName()}.json`)
    await inTurn(async () => writeWhole(path, await asStored(text), await modeOf(path)))
    await tell('Your copy is saved', `${path}\n\nFile → Restore a backup… opens it.`)
  }
  startLines()
  await loadPage()
}
