import type { DesktopBridge } from '../../core/host'
import { inSteps } from '../../core/saving/steps'
import { _b64 } from '../../core/values/base64'
import { stayInside } from './inside'
import { LETTER, type Letter, unpack } from './wire'

/** Where the pages of the window are. Nothing else has this address, so nobody else can ask the host. */
export const ORIGIN = 'https://quarlo-erp.invalid'
/** The path of requests to the host. */
export const HOST = '/host/'

declare global {
  /** The browser's way to tell the host something. It is much faster than a request, but brings no answer. */
  var toHost: ((text: string) => void) | undefined
}

let post: (text: string) => void

/** How much is said at once. */
const PART = 180_000

function* cut(whole: string | Uint8Array): Generator<string> {
  for (let from = 0, end = 0; from < whole.length; from = end) {
    end = from + PART
    // Half of a character wouldn't arrive.
    if (typeof whole === 'string' && /[\uD800-\uDBFF]/.test(whole.charAt(end - 1))) end--
    const part = whole.slice(from, end)
    yield typeof part === 'string' ? part : _b64(part)
  }
}

/** Tells the host something long, a little at a time. */
async function write(whole: string | Uint8Array): Promise<Letter> {
  const name = LETTER + crypto.randomUUID()
  let length = 0
  for await (const part of inSteps(cut(whole))) {
    post(`${name} ${part}`)
    length++
  }
  return { name, length }
}

const isBytes = (arg: unknown) => arg instanceof Uint8Array

/** The browser would take twice as long to put the parts together. */
async function unzip({ body }: Response): Promise<string> {
  let text = ''
  const parts = body?.pipeThrough(new DecompressionStream('gzip')).pipeThrough(new TextDecoderStream())
  for await (const part of parts ?? []) text += part
  return text
}

async function ask(request: string, given: unknown[]) {
  // Bytes go ahead. Other requests leave at once, and in their order.
  const args = given.some(isBytes) ? await Promise.all(given.map(arg => (isBytes(arg) ? write(arg) : arg))) : given
  const { name, length } = await write(JSON.stringify(args))
  const answer = await fetch(`${HOST}${request}/${name}/${length}`, { method: 'POST' })
  const text = await (answer.headers.has('packed') ? unzip(answer) : answer.text())
  if (!answer.ok) throw new Error(text)
  return answer.headers.get('content-type') === 'text/plain' ? text : unpack(text)
}

/** Connects the page with the host, if one drew the window. */
export function connectHost() {
  if (globalThis.origin !== ORIGIN) return
  post = globalThis.toHost as typeof post
  // Nobody else talks to the host.
  globalThis.toHost = undefined
  globalThis.desktop = new Proxy({} as DesktopBridge, {
    get:
      (_, name: string) =>
      (...args: unknown[]) =>
        ask(name, args),
  })
  stayInside(globalThis.desktop)
}
