// The worker that writes the store to the browser's database.
import { idbPut } from './database'

export type Message =
  /** A piece of the text that isn't as before. */
  | { at: number; piece: string }
  /** All pieces are there. */
  | { t: number; count: number; answer: MessagePort }
  /** The whole text at once, without an answer: a number stands for a piece that is there. */
  | { t: number; parts: readonly (string | number)[] }

const pieces: string[] = []

addEventListener('message', async ({ data }: MessageEvent<Message>) => {
  if ('piece' in data) {
    pieces[data.at] = data.piece
    return
  }
  const text =
    'parts' in data
      ? data.parts.map(part => (typeof part === 'number' ? pieces[part] : part))
      : pieces.slice(0, data.count)
  try {
    await idbPut('st', { t: data.t, txt: text.join('') })
    if ('answer' in data) data.answer.postMessage('')
  } catch (error) {
    if ('answer' in data) data.answer.postMessage((error as Error)?.message || 'storage full')
  }
})
