import { _b64, _unb64 } from '../../core/base64'

// What travels between window and host is a text: JSON, in which bytes are texts, too.

export const pack = (value: unknown): string =>
  JSON.stringify(value, (_, inner) => (inner instanceof Uint8Array ? { b64: _b64(inner), bytes: true } : inner)) ??
  'null'

export const unpack = (text: string) =>
  JSON.parse(text, (_, inner) => (inner?.bytes === true ? _unb64(inner.b64) : inner))

/** Something long that the page says in parts. In a request it stands for its bytes. */
export interface Letter {
  name: string
  /** How many parts it has. */
  length: number
}

export const isLetter = (arg: unknown): arg is Letter => String(Object(arg).name).startsWith(LETTER)

/** Begins the names of letters. */
export const LETTER = 'letter-'
