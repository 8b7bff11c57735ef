import { idbGet, idbPut } from './database'

const keyOf = (writer: string) => `unsaved ${writer}`

/** Keeps what somebody is writing, for a page or a computer that ends without a word; an empty text drops it. */
export const keepUnsaved = async (writer: string, text: string): Promise<unknown> =>
  globalThis.desktop ? globalThis.desktop.keepUnsaved(writer, text) : idbPut(keyOf(writer), text)

export const keptUnsaved = async (writer: string): Promise<string> =>
  globalThis.desktop ? globalThis.desktop.keptUnsaved(writer) : String((await idbGet(keyOf(writer))) ?? '')
