import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { reasonOf } from '../files'
import { isLetter, type Letter, pack } from './wire'

/** A request that the browser leaves to the program. */
export interface Paused {
  requestId: string
  frameId: string
  request: { url: string; method: string; headers: Record<string, string> }
}

interface Response {
  status: number
  headers: Record<string, string>
  body: Buffer
}

/** Tells the browser what answers a request. */
export const fulfill = (requestId: string, { status, headers, body }: Response) => ({
  requestId,
  responseCode: status,
  responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
  body: body.toString('base64'),
})

const KINDS: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
}

export async function pageFile(pages: string, path: string): Promise<Response> {
  try {
    // An address has no steps that lead out of the folder.
    const body = await readFile(join(pages, path))
    return { status: 200, headers: { 'content-type': KINDS[extname(path)] ?? 'application/octet-stream' }, body }
  } catch {
    return { status: 404, headers: {}, body: Buffer.alloc(0) }
  }
}

/** Longer answers travel packed: the way through the browser is slow. */
const LONG = 100_000

const zip = promisify(gzip)
const packed = new WeakMap<Buffer, Promise<Buffer>>()

/** Packs a long answer, also before it is asked for. */
export function packAnswer(body: Buffer): Promise<Buffer> {
  const ready = packed.get(body) ?? zip(body, { level: 1 })
  packed.set(body, ready)
  return ready
}

/** What the page has said so far, by the name of each letter. */
const letters = new Map<string, { parts: string[]; more?: () => void }>()

const letterOf = (name: string) => {
  const letter = letters.get(name) ?? { parts: [] }
  letters.set(name, letter)
  return letter
}

/** Takes a part of a letter: its name, a blank, and text. */
export function hear(said: string) {
  const end = said.indexOf(' ')
  const letter = letterOf(said.slice(0, end))
  letter.parts.push(said.slice(end + 1))
  letter.more?.()
}

/** All parts of a letter. It and the request that needs it come on different ways. */
async function read({ name, length }: Letter): Promise<string[]> {
  const letter = letterOf(name)
  while (letter.parts.length < length)
    await new Promise<void>(more => {
      letter.more = more
    })
  letters.delete(name)
  return letter.parts
}

/** Answers a request, whose address is its name and that of the letter with its arguments. */
export async function reply(address: string, answer: (name: string, args: unknown[]) => unknown): Promise<Response> {
  const headers: Response['headers'] = { 'content-type': 'text/plain' }
  const [request = '', name = '', length] = address.split('/')
  try {
    const args: unknown[] = JSON.parse((await read({ name, length: Number(length) })).join(''))
    const value = await answer(request, await Promise.all(args.map(arg => (isLetter(arg) ? bytesOf(arg) : arg))))
    if (typeof value !== 'string' && !Buffer.isBuffer(value)) headers['content-type'] = 'application/json'
    const body = Buffer.isBuffer(value) ? value : Buffer.from(typeof value === 'string' ? value : pack(value))
    if (body.length < LONG) return { status: 200, headers, body }
    return { status: 200, headers: { ...headers, packed: 'gzip' }, body: await packAnswer(body) }
  } catch (error) {
    return { status: 500, headers, body: Buffer.from(reasonOf(error)) }
  }
}

const bytesOf = async (letter: Letter) => Buffer.concat((await read(letter)).map(part => Buffer.from(part, 'base64')))
