// What a file is whose name tells nothing, or the wrong thing.

export const ZIP = [0x50, 0x4b]
const OLD_OFFICE = [0xd0, 0xcf, 0x11, 0xe0]

export const startsWith = (bytes: Uint8Array, mark: number[]) => mark.every((byte, at) => bytes[at] === byte)

export const isWorkbook = (bytes: Uint8Array) => startsWith(bytes, ZIP) || startsWith(bytes, OLD_OFFICE)

/** The text in a file, whatever program wrote it. */
export function decode(bytes: Uint8Array): string {
  if (startsWith(bytes, [0xff, 0xfe])) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    // What older programs write in Arabic countries, and in western ones: no word has letters of both.
    const text = new TextDecoder('windows-1256').decode(bytes)
    const isWestern = /[a-z]\p{Script=Arabic}|\p{Script=Arabic}[a-z]/iu.test(text)
    return isWestern ? new TextDecoder('windows-1252').decode(bytes) : text
  }
}
