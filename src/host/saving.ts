import { join } from 'node:path'
import type { NewLine } from '../core/host'
import { asStored, ChangedByOthers, dataDir, isStore, writeData } from './datafile'
import { ask, tell } from './dialogs'
import { inTurn, writeWhole } from './files'
import { loadPage } from './window/window'

/** A line of the store's text, as it is written, and what stands for it when the whole is tested. */
interface Line {
  bytes: Buffer
  short: string
}

/** The lines of the last file and those that came since, by their numbers. Without it, nothing can be saved. */
let lines: Map<number, Line> | undefined

/** The page that opens next knows this text, and may save. Without a text, no page may save any more. */
export function startLines(text?: Buffer) {
  lines = text && new Map(cut(text).map((bytes, at) => [at, { bytes, short: '' }]))
}

function cut(text: Buffer): Buffer[] {
  const found: Buffer[] = []
  for (let from = 0, end = 0; end < text.length; from = end + 1) {
    end = text.indexOf('\n', from)
    if (end < 0) end = text.length
    found.push(text.subarray(from, end))
  }
  return found
}

/** All but the frame of the store: what is a list of values by itself can't spoil the whole. */
function shortOf(text: string): string {
  try {
    return JSON.parse(`[${text}]`).length ? '0' : text
  } catch {
    return text
  }
}

export function take(news: readonly NewLine[]) {
  for (const [number, text] of news) {
    if (lines?.has(number)) throw new Error('two parts of it have the same number')
    lines?.set(number, { bytes: Buffer.from(text), short: shortOf(text) })
  }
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
  for (const number of numbers) {
    const line = before.get(number)
    if (!line) throw new Error('a part of it is missing')
    line.short ||= shortOf(line.bytes.toString())
    written.set(number, line)
  }
  const all = numbers.map(number => written.get(number) as Line)
  const text = Buffer.concat(all.flatMap(({ bytes }) => [bytes, NEW_LINE]).slice(0, -1))
  if (!isStore(all.map(({ short }) => short).join('\n')) && !isStore(text.toString()))
    throw new Error('refused to save damaged data')
  try {
    await writeData(text)
  } catch (error) {
    if (error instanceof ChangedByOthers) return text
    throw error
  }
  if (lines === before) lines = written
}

const NEW_LINE = Buffer.from('\n')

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
    const path = join(
      await dataDir(),
      `quarlo-data.copy-${new Date().toISOString().slice(0, 19).replace(/\D/g, '-')}.json`,
    )
    await inTurn(async () => writeWhole(path, await asStored(text)))
    await tell('Your copy is saved', `${path}\n\nFile → Restore a backup… opens it.`)
  }
  startLines()
  await loadPage()
}
