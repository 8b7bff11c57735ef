/**
 * Computes SHA-256 synchronously. When the module loads, two tables of 32-bit constants are
 * derived from primes: square roots give the first state, cube roots the round constants.
 * `sha256Bytes` copies the input into a padded buffer and mixes it in block by block, each block
 * starting from the state that the one before left in `hash`. `_hex` writes bytes as capital hex
 * digits.
 */
const encoder = new TextEncoder()

/** The fractional bits of the roots of the first primes, which SHA-256 starts from. */
const primes = Array.from({ length: 312 }, (_, n) => n).filter(
  n => n > 1 && !Array.from({ length: n }, (_, d) => d).some(d => d > 1 && n % d === 0),
)
const fraction = (root: number) => ((root % 1) * 2 ** 32) | 0
const START = primes.slice(0, 8).map(prime => fraction(Math.sqrt(prime)))
const ROUNDS = primes.slice(0, 64).map(prime => fraction(Math.cbrt(prime)))

const turn = (word: number, bits: number) => (word >>> bits) | (word << (32 - bits))

/** The SHA-256 of bytes, or of a text in UTF-8, without waiting: the platform's own answers later. */
export function sha256Bytes(data: Uint8Array | string): Uint8Array {
  const bytes = typeof data === 'string' ? encoder.encode(data) : data
  // The data, a mark, and its length in bits at the end of the last block.
  const padded = new DataView(new ArrayBuffer(Math.ceil((bytes.length + 9) / 64) * 64))
  new Uint8Array(padded.buffer).set(bytes)
  // The buffer has room for this byte and eight of length: 55 bytes of data still fit one block,
  // 56 take two.
  padded.setUint8(bytes.length, 0x80)
  padded.setBigUint64(padded.byteLength - 8, BigInt(bytes.length) * 8n)

  const hash = Int32Array.from(START)
  const words = new Int32Array(64)
  for (let block = 0; block < padded.byteLength; block += 64) {
    for (let i = 0; i < 16; i++) words[i] = padded.getInt32(block + i * 4)
    for (let i = 16; i < 64; i++) {
      const [early, late] = [words[i - 15] as number, words[i - 2] as number]
      const mixedEarly = turn(early, 7) ^ turn(early, 18) ^ (early >>> 3)
      const mixedLate = turn(late, 17) ^ turn(late, 19) ^ (late >>> 10)
      // The sum may pass 32 bits; storing it in an Int32Array wraps it, as the algorithm's
      // addition modulo 2^32 requires.
      words[i] = (words[i - 16] as number) + mixedEarly + (words[i - 7] as number) + mixedLate
    }
    let [a, b, c, d, e, f, g, h] = hash as unknown as [number, number, number, number, number, number, number, number]
    for (let i = 0; i < 64; i++) {
      const choice = (e & f) ^ (~e & g)
      const majority = (a & b) ^ (a & c) ^ (b & c)
      const added = (h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + choice + (ROUNDS[i] ?? 0) + (words[i] ?? 0)) | 0
      const mixed = (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + majority
      ;[h, g, f, e, d, c, b, a] = [g, f, e, (d + added) | 0, c, b, a, (added + mixed) | 0]
    }
    for (const [i, word] of [a, b, c, d, e, f, g, h].entries()) hash[i] = (hash[i] as number) + word
  }
  const digest = new DataView(new ArrayBuffer(32))
  // DataView writes the high byte first unless told otherwise, which is the byte order of the
  // digest.
  for (const [i, word] of hash.entries()) digest.setInt32(i * 4, word)
  return new Uint8Array(digest.buffer)
}

export const _hex = (bytes: Uint8Array) =>
  Array.from(bytes, byte => byte.toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()
