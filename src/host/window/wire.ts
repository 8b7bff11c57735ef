import { _b64, _unb64 } from '../../core/base64'

// What travels between window and host is a text: JSON, in which bytes are texts, too.

export const pack = (value: unknown): string =>
  JSON.stringify(value, (_, inner) => (inner instanceof Uint8Array ? { b64: _b64(inner), bytes: true } : inner)) ??
  'null'

export const unpack = (text: string) =>
  JSON.parse(text, (_, inner) => (inner?.bytes === true ? _unb64(inner.b64) : inner))

/** Longer answers travel packed: the way through the browser is slow. */
export const LONG = 100_000
