import { _hex, sha256Bytes } from '../../core/values/sha256'

/** All that the server keeps of a secret: it can tell whether somebody has it, and nobody can read it there. */
export const ppHash = (text: string) => _hex(sha256Bytes(text)).toLowerCase()

/** A secret of so many random bytes, in lower-case digits. */
export const newSecret = (bytes: number) => _hex(crypto.getRandomValues(new Uint8Array(bytes))).toLowerCase()
