import type { DesktopBridge } from '../../core/host'
import { stayInside } from './inside'
import { pack, unpack } from './wire'

/** Where the pages of the window are. Nothing else has this address, so nobody else can ask the host. */
export const ORIGIN = 'https://quarlo-erp.invalid'
/** The path of requests to the host. */
export const HOST = '/host/'
/** Begins the names of bytes that a request will need. */
export const AHEAD = 'ahead/'

/** How many bytes travel at once: more would hold up the page. */
const PART = 500_000

const isLong = (arg: unknown): arg is Uint8Array<ArrayBuffer> => arg instanceof Uint8Array && arg.length > PART

let last = 0

/** Sends bytes in parts. Answers what stands for them in the request. */
async function sendAhead(bytes: Uint8Array<ArrayBuffer>) {
  const ahead = AHEAD + ++last
  for (let at = 0; at < bytes.length; at += PART)
    await fetch(HOST + ahead, { method: 'POST', body: bytes.subarray(at, at + PART) })
  return { ahead }
}

async function ask(name: string, given: unknown[]) {
  // Other requests leave at once, and in their order.
  const args = given.some(isLong) ? await Promise.all(given.map(arg => (isLong(arg) ? sendAhead(arg) : arg))) : given
  const answer = await fetch(HOST + name, { method: 'POST', body: pack(args) })
  const text = answer.headers.has('packed')
    ? await new Response(answer.body?.pipeThrough(new DecompressionStream('gzip'))).text()
    : await answer.text()
  if (!answer.ok) throw new Error(text)
  return answer.headers.get('content-type') === 'text/plain' ? text : unpack(text)
}

/** Connects the page with the host, if one drew the window. */
export function connectHost() {
  if (globalThis.origin !== ORIGIN) return
  globalThis.desktop = new Proxy({} as DesktopBridge, {
    get:
      (_, name: string) =>
      (...args: unknown[]) =>
        ask(name, args),
  })
  stayInside(globalThis.desktop)
}
