import type { Html } from '../values/html'
import { type Speaker, tongueOf } from './tongue'
import { APART, END, type Language, unmarked, type Words } from './words'

// Everything is written in English, where it is shown. What the window shows goes through `inWords` as the last step, so
// papers and files stay as they are.

interface WordList {
  language: Language
  /** They come when somebody chooses the language. */
  read: () => Promise<Words>
  /** Hears of texts that aren't in the list. */
  missed?: (text: string) => void
}
export const wordLists = new Map<string, WordList>()

const learnt = new Map<string, Speaker>()
let speaker: Speaker | undefined

/** Reads the words of a language, if it has any. Answers whether they are new. */
export async function learn(code = 'en'): Promise<boolean> {
  const list = wordLists.get(code)
  if (!list || learnt.has(code)) return false
  learnt.set(code, tongueOf(list.language, await list.read(), list.missed))
  return true
}

/** From now on, the window shows this language, as long as its words are there. Answers which one it is. */
export function speak(code: string): string {
  speaker = learnt.get(code)
  return speaker ? code : 'en'
}

export const tongue = () => speaker

/** A text that is short for another one. "Left" means somebody who left, but in English an amount may be left, too. */
export const shortFor = (text: string, whole: string) => (speaker ? said(whole) : text)

/** Markup as the window shows it. */
export const inWords = (markup: Html) => markup.write(undefined, speaker)

/** One of our texts as the window shows it: to measure it, or to find it by what the user reads. */
export const said = (text: string) => (speaker ? unmarked(speaker.say(text)) : text)

/** Several of our texts in a row, as the window shows them. */
export const listed = (texts: readonly string[]) => texts.map(said).join(speaker ? '، ' : ', ')

/** One of our texts among names, which may go the other way. */
export const saidWithin = (text: string) => (speaker ? APART + said(text) + END : text)

/** A name as it is, or a day as the window shows it: its month is ours. */
export const dated = (text: string) => (speaker ? speaker.asItIs(text) : text)

/** The ways in which somebody may seek one of our texts: as the window shows it, and as papers have it. */
export const spoken = (text: string): string[] => [...new Set([said(text), text])]
