import { _b64, _unb64 } from '../../core/values/base64'

// What the host answers travels as JSON, in which bytes are texts.

export const pack = (value: unknown): string =>
  JSON.stringify(value, (_, inner) => (inner instanceof Uint8Array ? { b64: _b64(inner), bytes: true } : inner)) ??
  'null'

export const unpack = (text: string) =>
  JSON.parse(text, (_, inner) => (inner?.bytes === true ? _unb64(inner.b64) : inner))

/** What the page says in parts. Within a request it stands for bytes. */
export interface Letter {
  name: string
  /** How many parts it has. */
  length: number
}

export const isLetter = (arg: unknown): arg is Letter => String(Object(arg).name).startsWith(LETTER)

/** Begins the names of letters. */
export const LETTER = 'letter-'
