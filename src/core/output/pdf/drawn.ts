/*
 * Runs the drawing commands of a PDF page and gathers its characters into runs. Operands pile up
 * until an operator comes, which reads them from the end and changes the state, moves the place or
 * shows text. Forms go through the same function with a copy of the state, so everything lands in
 * one list in the order of drawing, and a new character is compared only with the last run. Glyphs
 * and forms are charged to the file's budget, which throws when it is used up.
 */
import type { PdfFile } from './file'
import { type Font, readFont } from './fonts'
import { bytesOf, type Dict, opOf, parser, type Value } from './syntax'

type Matrix = readonly [number, number, number, number, number, number]

/** Characters that follow each other closely, as they were drawn. Measured along their own direction. */
export interface Run {
  /** Their direction in degrees. */
  turn: number
  /** How far up they stand. */
  up: number
  size: number
  glyphs: { text: string; from: number; to: number }[]
}

const PLAIN: Matrix = [1, 0, 0, 1, 0, 0]

/** First one, then the other. */
const times = ([a, b, c, d, e, f]: Matrix, [A, B, C, D, E, F]: Matrix): Matrix => [
  a * A + b * C,
  a * B + b * D,
  c * A + d * C,
  c * B + d * D,
  e * A + f * C + E,
  e * B + f * D + F,
]

interface State {
  matrix: Matrix
  font?: Font
  size: number
  /** Added to each character, and to each space. */
  apart: number
  words: number
  stretch: number
  leading: number
  rise: number
}

/**
 * A form may draw itself, directly or through others; this ends the recursion.
 */
const DEEPEST = 12

/** What a form and a character count as in bytes, however short they are. */
const FORM = 10_000
const GLYPH = 50

/** Of states that were kept and never fetched. */
const MOST_KEPT = 500

/** The end of a picture that stands within a page. */
const PICTURE_END = /[\0\t\n\f\r ]EI(?=[\0\t\n\f\r ]|$)/g

/** All texts of a page, wherever it draws them from. */
export function drawnOn(file: PdfFile, page: Dict, fonts: Map<Dict, Font>): Run[] {
  const runs: Run[] = []
  const start: State = { matrix: PLAIN, size: 1, apart: 0, words: 0, stretch: 1, leading: 0, rise: 0 }

  function draw(content: string, resources: Dict, begin: State, depth: number) {
    let state = begin
    const kept: State[] = []
    // The place advances with each character, while the line keeps where the current line began.
    let [place, line] = [PLAIN, PLAIN]
    /** What the file says that the next characters mean together. */
    let meant: string | undefined
    // One entry for each open span, true where it set the meaning, so that the end of a nested
    // plain span doesn't clear it.
    const spans: boolean[] = []
    const reader = parser(content)
    let given: Value[] = []
    // Operands count from the end, -1 being the last. A missing one, or one that is no number, is
    // 0.
    const number = (at: number) => {
      const value = given.at(at)
      return typeof value === 'number' ? value : 0
    }
    const six = () => [-6, -5, -4, -3, -2, -1].map(number) as unknown as Matrix
    const set = (change: Partial<State>) => {
      state = { ...state, ...change }
    }
    // Moves count from the start of the line, not from where the last text stopped.
    const move = (x: number, y: number) => {
      line = times([1, 0, 0, 1, x, y], line)
      place = line
    }

    function show(bytes = '') {
      const { font, size, apart, words, stretch, rise } = state
      if (!font) return
      file.spend(bytes.length * GLYPH)
      const whole = times(place, state.matrix)
      const long = Math.hypot(whole[0], whole[1])
      const tall = Math.abs(size) * Math.hypot(whole[2], whole[3])
      if (!long || !tall || !Number.isFinite(long + tall + whole[4] + whole[5])) return
      // The place is turned into the text's own direction: for upright text that leaves x along
      // and y up, while at 90 degrees y runs along and -x is up.
      const [x, y] = [whole[0] / long, whole[1] / long]
      const turn = (Math.round((Math.atan2(y, x) * 180) / Math.PI) + 360) % 360
      const up = whole[5] * x - whole[4] * y + (rise * (whole[0] * whole[3] - whole[1] * whole[2])) / long
      let at = whole[4] * x + whole[5] * y
      let moved = 0
      for (const { text, width, isSpace } of font(bytes)) {
        const step = (width * size + apart) * stretch
        // Some makers leave room between words and columns that way, and draw letters together across a space.
        const to = at + (apart > size / 5 ? width * size * stretch : step) * long
        // A space that negative word spacing almost closes becomes an empty text: at size 10 and
        // width 0.25, spacing of -2 leaves 0.5, less than 1.
        const isNone = isSpace && words < 0 && step + words * stretch < size / 10
        const last = runs.at(-1)
        const gap = (at - (last?.glyphs.at(-1)?.to ?? 0)) / tall
        const glyph = { text: isNone ? '' : (meant ?? text), from: at, to }
        // The first character carries the whole replacement. The empty text, unlike undefined,
        // then silences the others until the span ends.
        if (meant) meant = ''
        // Gaps are measured in heights of the text: at height 10, a character joins from 3 back to
        // just under 8 ahead, if its baseline is less than 1 off.
        if (last && last.turn === turn && Math.abs(last.up - up) < tall / 10 && gap > -0.3 && gap < 0.8)
          last.glyphs.push(glyph)
        else runs.push({ turn, up, size: tall, glyphs: [glyph] })
        const full = step + (isSpace ? words * stretch : 0)
        at += full * long
        moved += full
      }
      // The place moves in units of the text, before any matrix, whereas the glyphs were measured
      // on the page.
      place = times([1, 0, 0, 1, moved, 0], place)
    }

    function drawForm(name: string) {
      const ref = file.dictOf(resources.get('/XObject')).get(name)
      const form = file.dictOf(ref)
      if (file.get(form.get('/Subtype')) !== '/Form' || depth > DEEPEST) return
      file.spend(FORM)
      const given = file.listOf(form.get('/Matrix')).map(value => file.numberOf(value))
      const matrix = given.length === 6 ? times(given as unknown as Matrix, state.matrix) : state.matrix
      // A form without resources of its own finds its fonts in those of whatever draws it.
      const own = form.has('/Resources') ? file.dictOf(form.get('/Resources')) : resources
      draw(file.streamOf(ref), own, { ...state, matrix }, depth + 1)
    }

    function fontNamed(name: string): Font {
      const dict = file.dictOf(file.dictOf(resources.get('/Font')).get(name))
      // Keyed by the dictionary object, so that a font named again isn't read again.
      const font = fonts.get(dict) ?? readFont(file, dict)
      fonts.set(dict, font)
      return font
    }

    const OPERATORS: Readonly<Record<string, () => void>> = {
      q: () => void (kept.length < MOST_KEPT && kept.push(state)),
      Q: () => {
        // Without a kept state, the current one stays.
        state = kept.pop() ?? state
      },
      cm: () => set({ matrix: times(six(), state.matrix) }),
      BT: () => {
        place = line = PLAIN
      },
      Tf: () => set({ font: fontNamed(String(given.at(-2))), size: number(-1) }),
      Tc: () => set({ apart: number(-1) }),
      Tw: () => set({ words: number(-1) }),
      Tz: () => set({ stretch: number(-1) / 100 }),
      TL: () => set({ leading: number(-1) }),
      Ts: () => set({ rise: number(-1) }),
      Td: () => move(number(-2), number(-1)),
      TD: () => {
        set({ leading: -number(-1) })
        move(number(-2), number(-1))
      },
      Tm: () => {
        place = line = six()
      },
      'T*': () => move(0, -state.leading),
      Tj: () => show(bytesOf(given.at(-1))),
      "'": () => {
        move(0, -state.leading)
        show(bytesOf(given.at(-1)))
      },
      '"': () => {
        set({ words: number(-3), apart: number(-2) })
        move(0, -state.leading)
        show(bytesOf(given.at(-1)))
      },
      TJ: () => {
        const parts = given.at(-1)
        for (const part of Array.isArray(parts) ? parts : []) {
          if (typeof part !== 'number') show(bytesOf(part))
          else place = times([1, 0, 0, 1, (-part / 1000) * state.size * state.stretch, 0], place)
        }
      },
      Do: () => drawForm(String(given.at(-1))),
      BMC: () => void spans.push(false),
      BDC: () => {
        const facts = given.at(-1)
        const dict =
          facts instanceof Map ? facts : file.dictOf(file.dictOf(resources.get('/Properties')).get(String(facts)))
        const actual = bytesOf(file.get(dict.get('/ActualText')))
        spans.push(actual !== undefined)
        if (actual !== undefined) meant = asWritten(actual)
      },
      EMC: () => {
        if (spans.pop()) meant = undefined
      },
      ID: () => {
        // The bytes of a picture would be read as commands, so the reader jumps behind its end, or
        // to the end of the content if there is none.
        PICTURE_END.lastIndex = reader.at
        reader.at = PICTURE_END.test(content) ? PICTURE_END.lastIndex : content.length
      },
    }

    for (let value = reader.next(); value !== undefined; value = reader.next()) {
      const op = opOf(value)
      if (!op) {
        given.push(value)
        continue
      }
      // The name comes from the file: one such as "constructor" would otherwise find what every
      // object inherits. Unknown operators still use up their operands.
      if (Object.hasOwn(OPERATORS, op)) OPERATORS[op]?.()
      given = []
    }
  }

  const contents = page.get('/Contents')
  const parts = file.listOf(contents)
  // The parts form one program, whose state runs on from one to the next. The line break keeps
  // words at the seams apart.
  const content = parts.length ? parts.map(file.streamOf).join('\n') : file.streamOf(contents)
  draw(content, file.dictOf(page.get('/Resources')), start, 0)
  return runs
}

/** A text of the file itself, which isn't in any font. */
function asWritten(bytes: string): string {
  const codes = Uint8Array.from(bytes, mark => mark.charCodeAt(0))
  if (bytes.startsWith('\xfe\xff')) return new TextDecoder('utf-16be').decode(codes)
  return new TextDecoder(bytes.startsWith('\xef\xbb\xbf') ? 'utf-8' : 'windows-1252').decode(codes)
}
