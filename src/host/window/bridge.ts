import type { DesktopBridge } from '../../core/host'
import { stayInside } from './inside'
import { pack, unpack } from './wire'

/** Where the pages of the window are. Nothing else has this address, so nobody else can ask the host. */
export const ORIGIN = 'https://quarlo-erp.invalid'
/** The path of requests to the host. */
export const HOST = '/host/'

async function ask(name: string, args: unknown[]) {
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
