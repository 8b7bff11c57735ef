/** CRC-32 of every single byte. */
const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? (rest >>> 1) ^ 0xedb88320 : rest >>> 1
  return rest
})

export function crc32(bytes: Uint8Array): number {
  let crc = -1
  for (const byte of bytes) crc = (crc >>> 8) ^ (TABLE[(crc ^ byte) & 255] as number)
  return ~crc >>> 0
}

/** Numbers of 16 bits, the low byte first. A longer one goes as two. */
const words = (...numbers: number[]) => Uint8Array.from(numbers.flatMap(number => [number & 255, number >>> 8]))
const long = (number: number) => [number & 0xffff, number >>> 16]

const NOON = 12 << 11
const NAME_IS_UTF8 = 1 << 11

/** Files in a ZIP archive, as they are: most of what leaves the program is packed already. */
export function makeZip(entries: readonly { name: string; data: string | Uint8Array<ArrayBuffer> }[]): Blob {
  const encoder = new TextEncoder()
  const now = new Date()
  const day = ((now.getFullYear() - 1980) << 9) | ((now.getMonth() + 1) << 5) | now.getDate()
  const files: Uint8Array<ArrayBuffer>[] = []
  const directory: Uint8Array<ArrayBuffer>[] = []
  const sizeOf = (parts: Uint8Array[]) => parts.reduce((size, part) => size + part.length, 0)

  for (const entry of entries) {
    const name = encoder.encode(entry.name)
    const data = typeof entry.data === 'string' ? encoder.encode(entry.data) : entry.data
    // Without the mark, Windows reads an Arabic name as gibberish.
    const flags = name.length > entry.name.length ? NAME_IS_UTF8 : 0
    const size = long(data.length)
    const facts = [20, flags, 0, NOON, day, ...long(crc32(data)), ...size, ...size, name.length, 0]
    directory.push(words(0x4b50, 0x0201, 20, ...facts, 0, 0, 0, 0, 0, ...long(sizeOf(files))), name)
    files.push(words(0x4b50, 0x0403, ...facts), name, data)
  }
  const { length } = entries
  const end = words(0x4b50, 0x0605, 0, 0, length, length, ...long(sizeOf(directory)), ...long(sizeOf(files)), 0)
  return new Blob([...files, ...directory, end], { type: 'application/zip' })
}
