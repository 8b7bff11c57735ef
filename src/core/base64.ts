/** Bytes as text. In slices: a call takes only so many arguments. */
export function _b64(bytes: Uint8Array): string {
  const slices: string[] = []
  for (let at = 0; at < bytes.length; at += 8192) slices.push(String.fromCharCode(...bytes.subarray(at, at + 8192)))
  return btoa(slices.join(''))
}

export const _unb64 = (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
