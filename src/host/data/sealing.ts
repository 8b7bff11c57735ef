import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { open as openFile } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { changeConfig, readConfig } from '../config'
import { beforehand, Damaged, inTurn } from '../files'
import { keptSecret } from './keystore'

declare module '../config' {
  interface DesktopConfig {
    /** Whether the data file is encrypted. */
    encOn?: boolean
    /** The key to it, sealed with a secret that the system's key store keeps. */
    encKey?: string
  }
}

/** The key doesn't open a file: only another user or computer can, or the file is damaged. */
export class ForeignKey extends Error {}

const isSealed = (content: Buffer) => content.subarray(0, 9).toString() === '{"qlenc":'

/** The same without reading the whole file. */
export async function isSealedFile(path: string): Promise<boolean> {
  const file = await openFile(path)
  const { buffer } = await file.read(Buffer.alloc(20)).finally(() => file.close())
  return isSealed(buffer)
}

/** Encrypts the text of a file. */
export async function seal(text: Buffer): Promise<Buffer> {
  if (!known) await proveKey()
  return lock(await dataKey(), text)
}

/** The text of a file, encrypted or not. */
export const unseal = async (content: Buffer) => (isSealed(content) ? open(await dataKey(), content) : content)

/** The key as it was last read, and how the settings hold it. */
let known: { encKey: string; key: Buffer } | undefined

async function dataKey(): Promise<Buffer> {
  const { encKey } = await readConfig()
  if (!encKey) throw new ForeignKey('There is no key')
  if (known?.encKey !== encKey) {
    const secret = await keptSecret()
    if (!secret) throw new ForeignKey('This user’s key store doesn’t have the key to the data')
    const key = await open(Buffer.from(secret, 'hex'), Buffer.from(encKey, 'base64')).catch(() => {
      throw new ForeignKey('The key belongs to another user or computer')
    })
    known = { encKey, key: Buffer.from(key.toString(), 'hex') }
  }
  return known.key
}

/**
 * Reads the key back from where it is kept, so that no file is encrypted with a key that is lost at the next start. It
 * is made only once: old backups need it.
 */
export async function proveKey() {
  known = undefined
  if (!(await readConfig()).encKey) {
    // The system may ask the user, so nobody else waits for it.
    const secret = Buffer.from(await keptSecret(true), 'hex')
    await inTurn(async () => {
      if ((await readConfig()).encKey) return
      const key = Buffer.from(randomBytes(32).toString('hex'))
      await beforehand(changeConfig({ encKey: (await lock(secret, key)).toString('base64') }))
    })
  }
  await dataKey()
}

/**
 * How much of a file is encrypted before others have their turn, in bytes. Whole groups of base64, so that the parts
 * join, and small enough for memory that is used again: new memory takes longer than all the rest.
 */
const STEP = 3 << 14
const SEALED_STEP = 4 << 14

const head = (iv: string, tag: string) => `{"qlenc":1,"alg":"aes-256-gcm","iv":"${iv}","tag":"${tag}","ct":"`
const HEAD = new RegExp(`^${head('(.{16})', '(.{24})')}`)
const HEAD_LENGTH = head(' '.repeat(16), ' '.repeat(24)).length
const FOOT = '"}'

async function lock(key: Buffer, text: Buffer): Promise<Buffer> {
  const iv = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', key, iv)
  const content = Buffer.allocUnsafe(HEAD_LENGTH + Math.ceil(text.length / 3) * 4 + FOOT.length)
  let end = HEAD_LENGTH
  for (let from = 0; from < text.length; from += STEP) {
    end += content.write(cipher.update(text.subarray(from, from + STEP)).toString('base64'), end, 'latin1')
    await setImmediate()
  }
  cipher.final()
  content.write(FOOT, end)
  content.write(head(iv.toString('base64'), cipher.getAuthTag().toString('base64')))
  return content
}

async function open(key: Buffer, content: Buffer): Promise<Buffer> {
  const [start, iv = '', tag = ''] = HEAD.exec(content.toString('latin1', 0, HEAD_LENGTH)) ?? []
  const end = content.length - FOOT.length
  // It was cut off: no key opens it.
  if (!start || content.toString('latin1', end) !== FOOT) throw new Damaged()
  const cipher = createDecipheriv('aes-256-gcm', key, Buffer.from(iv, 'base64'), { authTagLength: 16 })
  const text = Buffer.allocUnsafe(((end - HEAD_LENGTH) / 4) * 3)
  let length = 0
  for (let from = HEAD_LENGTH; from < end; from += SEALED_STEP) {
    const part = content.toString('latin1', from, Math.min(from + SEALED_STEP, end))
    length += cipher.update(Buffer.from(part, 'base64')).copy(text, length)
    await setImmediate()
  }
  try {
    cipher.setAuthTag(Buffer.from(tag, 'base64')).final()
  } catch {
    throw new ForeignKey('The key doesn’t fit')
  }
  return text.subarray(0, length)
}
