/** The same text for the same value, in whatever order its fields stand. */
export function canon(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canon).join()}]`
  if (typeof value !== 'object' || !value) return JSON.stringify(value) ?? 'null'
  const fields = Object.entries(value).filter(([, inner]) => inner !== undefined)
  return `{${fields
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, inner]) => `${JSON.stringify(name)}:${canon(inner)}`)
    .join()}}`
}

export const isSame = (one: unknown = null, other: unknown = null) =>
  one === other || (one !== null && other !== null && canon(one) === canon(other))

/** A hash of 53 bits, and the length: it tells two texts apart, not who wrote them. */
export function h53(text: string): string {
  let [a, b] = [0xdeadbeef, 0x41c6ce57]
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    a = Math.imul(a ^ unit, 2654435761)
    b = Math.imul(b ^ unit, 1597334677)
  }
  a = Math.imul(a ^ (a >>> 16), 2246822507) ^ Math.imul(b ^ (b >>> 13), 3266489909)
  b = Math.imul(b ^ (b >>> 16), 2246822507) ^ Math.imul(a ^ (a >>> 13), 3266489909)
  return `${((b & 0x1fffff) * 2 ** 32 + (a >>> 0)).toString(36)}.${text.length}`
}
