/** The version of the stores that this program knows. */
const VERSION = 3

export const NEWER = 'This data was saved by a newer version of Quarlo ERP. Install that version on this computer, too'

/** What a newer program saved. This one would lose what it doesn't know. */
export class NewerStore extends Error {
  override message = NEWER
}

export function isNewer(store: unknown): boolean {
  const { v, meta } = Object(store)
  return [v, Object(meta).v].some(version => Number(version) > VERSION)
}

export function demandKnown(store: unknown) {
  if (isNewer(store)) throw new NewerStore()
}

/** What a text holds, if it isn't torn. What looks damaged to this program may only be newer: that comes first. */
export function parseStore(text: string, parse: (text: string) => unknown = JSON.parse) {
  let store: unknown
  try {
    store = parse(text)
  } catch {
    return
  }
  demandKnown(store)
  return Object(store)
}
