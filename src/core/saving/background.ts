import type { Message } from './background.worker'
import { idbPut } from './database'
import { inSteps } from './steps'

// Putting a large text together and handing it to the database holds up whoever does it: 0.3 s for 50,000 documents.
// So a worker does. It keeps the pieces, and gets only those that changed.

interface Writer {
  worker: Worker
  /** The pieces that it has got. */
  pieces: string[]
}

let writer: Writer | undefined

const running = (): Writer => {
  writer ??= { worker: new Worker(new URL('./background.worker.ts', import.meta.url), { type: 'module' }), pieces: [] }
  return writer
}

let last: Promise<unknown> = Promise.resolve()

/** Writes the store's text to the browser's database, one text after another. */
export function putStore(parts: readonly string[], t: number): Promise<void> {
  const written = last.then(async () => {
    try {
      await write(parts, t)
    } catch (error) {
      console.warn(error)
      // Where no worker runs, the page has to do it.
      await idbPut('st', { t, txt: parts.join('') })
    }
  })
  last = written.catch(() => {})
  return written
}

async function write(parts: readonly string[], t: number) {
  const { worker, pieces } = running()
  const { port1, port2 } = new MessageChannel()
  const written = new Promise<void>((done, fail) => {
    port1.onmessage = ({ data }) => (data ? fail(data) : done())
    worker.onerror = event => {
      writer = undefined
      fail(event)
    }
  })
  async function handOver() {
    for await (const [at, piece] of inSteps(parts.entries())) {
      if (pieces[at] !== piece) send(worker, { at, piece })
      pieces[at] = piece
    }
    send(worker, { t, count: parts.length, answer: port2 }, port2)
  }
  await Promise.all([written, handOver()]).finally(() => port1.close())
}

const send = (worker: Worker, message: Message, ...ports: MessagePort[]) => worker.postMessage(message, ports)

/** The same at once, while the page closes. It is written while the browser asks the user whether he wants to leave. */
export function putStoreNow(parts: readonly string[], t: number) {
  const { worker, pieces } = running()
  send(worker, { t, parts: parts.map((part, at) => (pieces[at] === part ? at : part)) })
}
