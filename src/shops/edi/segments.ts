import { decode } from '../../core/output/bytes'

/** The character sets that a file can declare; others have the western letters. */
const SETS: Record<string, string> = {
  ...{ UNOD: 'iso-8859-2', UNOE: 'iso-8859-5', UNOF: 'iso-8859-7', UNOG: 'iso-8859-3', UNOH: 'iso-8859-4' },
  ...{ UNOI: 'iso-8859-6', UNOJ: 'iso-8859-8', UNOK: 'iso-8859-9', UNOW: 'utf-8' },
}

/** The text of an EDIFACT file, in the character set that it declares. */
export function ediText(bytes: Uint8Array): string {
  const western = new TextDecoder('windows-1252').decode(bytes)
  const [, declared = ''] = /UNB\+(\w{4})/.exec(western) ?? []
  if (!declared) return decode(bytes)
  return SETS[declared] ? new TextDecoder(SETS[declared]).decode(bytes) : western
}

/** A mark that isn't released: an even number of "?" stands before it. */
const mark = (sign: string) => new RegExp(`(?<=(?<!\\?)(?:\\?\\?)*)\\${sign}`)
const [SEGMENT, ELEMENT, COMPONENT] = [mark("'"), mark('+'), mark(':')]

/** The segments of an EDIFACT text: lists of elements, which are lists of components. The first element is the tag. */
export const ediSegs = (text: string): string[][][] =>
  text
    .replace(/^UNA.{6}/s, '')
    .replace(/\r?\n/g, '')
    .split(SEGMENT)
    .map(segment => segment.trim())
    .filter(Boolean)
    .map(segment =>
      segment.split(ELEMENT).map(element => element.split(COMPONENT).map(part => part.replace(/\?(.)/gs, '$1'))),
    )

/** Letters and signs that UNOC has, in place of some that it lacks. */
const ALIKE: readonly (readonly [RegExp, string])[] = [
  [/[‐-―−]/g, '-'],
  [/[‘’]/g, "'"],
  [/[“”]/g, '"'],
]

/** A text in the western letters of UNOC: others lose their accents, or are left out. */
export function western(text: unknown): string {
  const known = ALIKE.reduce((text, [signs, like]) => text.replace(signs, like), String(text ?? ''))
  return known
    .normalize('NFC')
    .replace(/[^ -~\u00a0-\u00ff]/g, letter => letter.normalize('NFKD').replace(/[^ -~]/g, '') || ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

/** A text that stands in a segment: what looks like a mark is released. */
export const released = (text: string) => text.replace(/[?:+']/g, '?$&')

/** What was written in western letters, as the bytes of UNOC. */
export const westernBytes = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0))
