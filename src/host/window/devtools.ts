import type { Readable, Writable } from 'node:stream'

// biome-ignore lint/suspicious/noExplicitAny: the browser's own protocol, of which we use a dozen messages
type Message = any

export class WindowClosed extends Error {
  override message = 'The browser has ended'
}

/** The browser's tools for developers, over a pipe that nobody else can reach. */
export interface DevTools {
  send(method: string, parameters?: object, session?: string): Promise<Message>
  on(method: string, hear: (event: Message, session?: string) => void): void
  /** Settles when the browser is gone. */
  closed: Promise<void>
}

export function connect(input: Writable, output: Readable): DevTools {
  const waiting = new Map<number, { done: (result: Message) => void; failed: (error: Error) => void }>()
  const heard = new Map<string, ((event: Message, session?: string) => void)[]>()
  let last = 0
  let open = true

  function take({ id, result, error, method, params, sessionId }: Message) {
    if (!id) {
      for (const hear of heard.get(method) ?? []) hear(params, sessionId)
      return
    }
    const asked = waiting.get(id)
    waiting.delete(id)
    if (error) asked?.failed(new Error(error.message))
    else asked?.done(result)
  }

  let parts: Buffer[] = []
  output.on('data', (data: Buffer) => {
    let from = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, from)) {
      const message = Buffer.concat([...parts, data.subarray(from, end)])
      parts = []
      from = end + 1
      take(JSON.parse(message.toString()))
    }
    parts.push(data.subarray(from))
  })
  // What is written to a browser that is gone fails here, too.
  input.on('error', () => {})

  return {
    send: (method, params = {}, sessionId) =>
      new Promise((done, failed) => {
        if (!open) return failed(new WindowClosed())
        waiting.set(++last, { done, failed })
        input.write(`${JSON.stringify({ id: last, method, params, sessionId })}\0`)
      }),
    on: (method, hear) => heard.set(method, [...(heard.get(method) ?? []), hear]),
    closed: new Promise(gone =>
      output.on('close', () => {
        open = false
        for (const { failed } of waiting.values()) failed(new WindowClosed())
        gone()
      }),
    ),
  }
}
