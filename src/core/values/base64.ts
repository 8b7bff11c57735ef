/** Bytes as text. In slices: a call takes only so many arguments, and spreading them would take three times as long. */
export function _b64(bytes: Uint8Array): string {
  const slices: string[] = []
  for (let at = 0; at < bytes.length; at += 8192)
    slices.push(String.fromCharCode.apply(null, bytes.subarray(at, at + 8192) as never))
  return btoa(slices.join(''))
}

export function _unb64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  // Uint8Array.from would take thirty times as long.
  for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at)
  return bytes
}
