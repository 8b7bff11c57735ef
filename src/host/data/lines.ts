import { setImmediate } from 'node:timers/promises'
import { parseStore } from '../../core/saving/version'

/** A line of a store's text, as it is written, and what stands for it when the whole is tested. */
export interface Line {
  bytes: Buffer
  short: string
}

/** All but the frame of a store is short: a list of values by itself can't spoil the whole. */
export function lineOf(text: string, bytes: Buffer = Buffer.from(text)): Line {
  try {
    return { bytes, short: JSON.parse(`[${text}]`).length ? '0' : text }
  } catch {
    return { bytes, short: text }
  }
}

const END = Buffer.from('\n')

function* cut(text: Buffer): Generator<Buffer> {
  for (let from = 0, end = 0; end < text.length; from = end + 1) {
    end = text.indexOf(END, from)
    if (end < 0) end = text.length
    yield text.subarray(from, end)
  }
}

const known = new WeakMap<Buffer, Line[]>()

/**
 * The lines of a text. A large one takes half a second, so the host does other things after each line: the page that
 * loads meanwhile goes to the browser in many small parts.
 */
export async function linesOf(text: Buffer): Promise<readonly Line[]> {
  const found = known.get(text)
  if (found) return found
  const lines: Line[] = []
  for (const bytes of cut(text)) {
    lines.push(lineOf(bytes.toString(), bytes))
    await setImmediate()
  }
  known.set(text, lines)
  return lines
}

export const textOf = (lines: readonly Line[]) =>
  Buffer.concat(lines.flatMap(({ bytes }, at) => (at ? [END, bytes] : [bytes])))

/** Whether lines make up a store. Other programs write it in one. Fails where it is newer than this program. */
export const areStore = (lines: readonly Line[]) =>
  isStore(lines.map(({ short }) => short).join('\n')) || isStore(textOf(lines).toString())

function isStore(text: string): boolean {
  const store = parseStore(text)
  return Array.isArray(store?.meta?.companies) && Boolean(store.cos)
}
