import { esc, type Html, raw } from '../core/values/html'

const color = (name: string, value: string): [RegExp, string] => [
  new RegExp(`\\[${name}\\](.*?)\\[/${name}\\]`, 'gs'),
  `<span style="color: ${value}">$1</span>`,
]

/** What stands between marks in the notes of a document, and how it is printed. Marks without a partner stay. */
const MARKS: [between: RegExp, printed: string][] = [
  [/\*\*([^*\n]+)\*\*/g, '<b>$1</b>'],
  [/__([^_\n]+)__/g, '<u>$1</u>'],
  [/(?<!\*)\*([^*\n]+)\*/g, '<i>$1</i>'],
  color('red', '#dc2626'),
  color('blue', '#1d4ed8'),
  color('green', '#15803d'),
  [/\[big\](.*?)\[\/big\]/gs, '<span style="font-size: 1.25em">$1</span>'],
]

export const formatNotes = (text: string): Html =>
  raw(MARKS.reduce((written, [between, printed]) => written.replace(between, printed), esc(text)))

/** The same for whoever reads nothing but text. */
export const plainNotes = (text: string) => MARKS.reduce((plain, [between]) => plain.replace(between, '$1'), text)
