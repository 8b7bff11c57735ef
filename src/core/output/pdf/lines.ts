import { groupBy } from '../../values/values'
import type { Run } from './drawn'

/** Words that stand together, such as a cell of a table. Its place is measured from the left, in points. */
export interface Cell {
  text: string
  from: number
  to: number
}

const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}\ufb50-\ufdff\ufe70-\ufefc]/u
const LETTER = /\p{L}/u

/** What stands from left to right, in the order in which it is read. */
function inOrder(texts: string[]): string {
  if (!texts.some(text => RIGHT_TO_LEFT.test(text))) return texts.join('')
  // Digits of Arabic go from left to right as well.
  const isTurned = (text: string) => RIGHT_TO_LEFT.test(text) && LETTER.test(text)
  const isFirm = (text: string) => LETTER.test(text) || /[\p{Nd}\p{Sc}%٪]/u.test(text)
  const letters = texts.filter(text => LETTER.test(text))
  const isRight = letters.filter(isTurned).length * 2 >= letters.length
  // Parts of one direction; what has none goes with its neighbours where both agree, or else with the whole.
  const parts: { isTurned: boolean; texts: string[] }[] = []
  let loose: string[] = []
  const add = (turned: boolean, more: string[]) => {
    const last = parts.at(-1)
    if (last?.isTurned === turned) last.texts.push(...more)
    else if (more.length) parts.push({ isTurned: turned, texts: [...more] })
  }
  for (const text of texts) {
    if (!isFirm(text)) {
      loose.push(text)
      continue
    }
    const turned = isTurned(text)
    add(parts.at(-1)?.isTurned === turned ? turned : isRight, loose)
    loose = []
    add(turned, [text])
  }
  add(isRight, loose)
  const read = parts.map(part => (part.isTurned ? part.texts.reverse() : part.texts).join(''))
  return (isRight ? read.reverse() : read)
    .join('')
    .replace(/[()]/g, mark => (isRight ? (mark === '(' ? ')' : '(') : mark))
}

/** As it is typed: fonts have forms of their own for Arabic letters, and for "fi". */
const plain = (text: string) =>
  text
    .replace(/[\ufb00-\ufb06\ufb50-\ufdff\ufe70-\ufefc]/g, form => form.normalize('NFKC'))
    .replace(/[\s\u200b-\u200f\u202a-\u202e]+/g, ' ')
    .trim()

/** What stands further apart belongs to different cells, and to different words; measured in the size of the text. */
const CELLS = 0.8
/** The same in a file that draws its spaces, where none was drawn. */
const BARE_CELLS = 0.35
const WORDS = 0.17

function cellsOf(runs: Run[], drawsSpaces: boolean): Cell[] {
  const cells: { texts: string[]; from: number; to: number }[] = []
  let before = { text: '', from: 0 }
  for (const { glyphs, size } of runs.sort((a, b) => (a.glyphs[0]?.from ?? 0) - (b.glyphs[0]?.from ?? 0))) {
    const text = glyphs.map(glyph => glyph.text).join('')
    const from = glyphs[0]?.from ?? 0
    // Some makers print twice for bold letters or a shadow.
    if (text === before.text && from - before.from < size / 4) continue
    before = { text, from }
    let hasSpace = false
    for (const glyph of glyphs) {
      if (!glyph.text.trim()) {
        hasSpace ||= glyph.text !== ''
        if (glyph.text) continue
      }
      const cell = cells.at(-1)
      const gap = cell ? (glyph.from - cell.to) / size : CELLS
      if (!cell || gap >= (drawsSpaces && !hasSpace ? BARE_CELLS : CELLS))
        cells.push({ texts: [glyph.text], from: glyph.from, to: glyph.to })
      else {
        if (glyph.text && (hasSpace || gap > WORDS)) cell.texts.push(' ')
        cell.texts.push(glyph.text)
        cell.to = Math.max(cell.to, glyph.to)
      }
      hasSpace = false
    }
  }
  return cells.map(({ texts, from, to }) => ({ text: plain(inOrder(texts)), from, to })).filter(({ text }) => text)
}

/** The lines of a page from top to bottom, whatever order they were drawn in. Those that are turned come last. */
export function linesOf(runs: readonly Run[]): Cell[][] {
  const drawsSpaces = runs.some(({ glyphs }) => glyphs.some(({ text }) => text === ' '))
  const turns = groupBy(runs, run => run.turn)
  const size = (group: Run[]) => group.reduce((sum, { glyphs }) => sum + glyphs.length, 0)
  return [...turns.values()]
    .sort((a, b) => size(b) - size(a))
    .flatMap(group => {
      const lines: Run[][] = []
      for (const run of group.sort((a, b) => b.up - a.up)) {
        const first = lines.at(-1)?.[0]
        if (first && first.up - run.up < Math.min(first.size, run.size) * 0.4) lines.at(-1)?.push(run)
        else lines.push([run])
      }
      return lines.map(line => cellsOf(line, drawsSpaces)).filter(cells => cells.length)
    })
}
