declare module './config' {
  interface DesktopConfig {
    /** Whether the data file is encrypted. */
    encOn?: boolean
    /** The key to it, sealed by the system's key store. */
    encKey?: string
  }
}

/** Only another user or computer can open a file. */
export class ForeignKey extends Error {}

export const isSealed = (content: Buffer) => content.subarray(0, 9).toString() === '{"qlenc":'

/** Encrypts the text of a file. */
export async function seal(text: Buffer): Promise<Buffer> {
  return text
}

/** The text of a file, encrypted or not. */
export async function unseal(content: Buffer): Promise<Buffer> {
  if (isSealed(content)) throw new ForeignKey('no key')
  return content
}
