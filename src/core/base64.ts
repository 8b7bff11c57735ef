/** Bytes as text. In slices: a call takes only so many arguments. */
export function _b64(bytes: Uint8Array): string {
  const slices: string[] = []
  for (let at = 0; at < bytes.length; at += 8192) slices.push(String.fromCharCode(...bytes.subarray(at, at + 8192)))
  return btoa(slices.join(''))
}

export function _unb64(text: string) {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  // `Uint8Array.from` takes ten times as long.
  for (let i = 0; i < letters.length; i++) bytes[i] = letters.charCodeAt(i)
  return bytes
}
