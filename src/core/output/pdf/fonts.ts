/*
 * Turns the font dictionaries of a PDF into functions that split a string of bytes into characters
 * with their text and width. readFont first reads the font's own map from codes to text, then
 * picks a reader for codes of one byte or of two. What that map says goes before any encoding, and
 * UNKNOWN stands where neither knows. Ranges in a file are capped and paid for through spend
 * before they are filled in, since a few bytes can ask for many entries.
 */
import type { PdfFile } from './file'
import { bytesOf, type Dict, opOf, parser, type Value } from './syntax'

/** A character as its font has it: what it says, and how wide it is for a size of 1. */
export interface Glyph {
  text: string
  width: number
  isSpace: boolean
}

/**
 * Widths are for a size of 1, so a caller multiplies them by the size of its text.
 */
export type Font = (bytes: string) => Glyph[]

/** Stands for what nobody can know, so that "1,260.00" never becomes "60.00". */
export const UNKNOWN = '\uFFFD'

/**
 * Reads bytes as one number, the highest first: 01 02 gives 1 * 256 + 2 = 258. No bytes give 0.
 */
const codeOf = (bytes: string) => [...bytes].reduce((code, mark) => code * 256 + mark.charCodeAt(0), 0)

/**
 * The s flag lets a pair hold the byte of a line break. An odd last byte counts as the high half
 * of its pair.
 */
const utf16 = (bytes: string) =>
  (bytes.match(/.{1,2}/gs) ?? []).map(pair => String.fromCharCode(codeOf(pair.padEnd(2, '\0')))).join('')

/** Which characters the codes of a font stand for, as it tells those who copy text. */
export function readMap(text: string, spend: PdfFile['spend']): Map<number, string> {
  // Operands pile up in given until an operator comes. Those of endbfchar are taken in twos and
  // those of endbfrange in threes; an incomplete group at the end is left out.
  const map = new Map<number, string>()
  const reader = parser(text)
  let given: Value[] = []
  for (let value = reader.next(); value !== undefined; value = reader.next()) {
    const op = opOf(value)
    if (!op) {
      given.push(value)
      continue
    }
    const step = op === 'endbfchar' ? 2 : op === 'endbfrange' ? 3 : 0
    for (let at = 0; step && at + step <= given.length; at += step) {
      const [low, high, to] = step === 2 ? [given[at], given[at], given[at + 1]] : given.slice(at, at + 3)
      const first = codeOf(bytesOf(low) ?? '')
      // At most 65,536 codes come from one range. Where the end lies before the start, the loop
      // below does nothing.
      const last = Math.min(codeOf(bytesOf(high) ?? ''), first + 0xffff)
      spend(Math.max(last - first, 1))
      const start = utf16(bytesOf(to) ?? '')
      // A list names a text for each code in turn. Otherwise the last UTF-16 unit counts up: 1 to
      // 3 with a start of "1" give "1", "2" and "3". An empty start stays empty for the whole
      // range.
      for (let code = first; code <= last; code++) {
        if (Array.isArray(to)) map.set(code, utf16(bytesOf(to[code - first]) ?? ''))
        else
          map.set(
            code,
            start && start.slice(0, -1) + String.fromCharCode(start.charCodeAt(start.length - 1) + code - first),
          )
      }
    }
    // Any operator clears the operands, so the count that stands before a block doesn't become
    // part of its first group.
    given = []
  }
  return map
}

/** The names of what stands between the letters of ASCII, in its order. */
const NAMES = new Map(
  [
    [32, 'space exclam quotedbl numbersign dollar percent ampersand quotesingle parenleft parenright asterisk plus'],
    [44, 'comma hyphen period slash zero one two three four five six seven eight nine colon semicolon less equal'],
    [62, 'greater question at'],
    [91, 'bracketleft backslash bracketright asciicircum underscore grave'],
    [123, 'braceleft bar braceright asciitilde'],
  ].flatMap(([first, names]) =>
    String(names)
      .split(' ')
      .map((name, at): [string, string] => [name, String.fromCharCode(Number(first) + at)]),
  ),
)
/**
 * Pairs of name and character, split at the blank and the colon, so neither can be a character
 * here.
 */
const MORE =
  'fi:fi fl:fl ff:ff ffi:ffi ffl:ffl endash:– emdash:— minus:− quoteleft:‘ quoteright:’ quotedblleft:“ quotedblright:” bullet:• Euro:€ sterling:£ yen:¥ cent:¢ rupee:₹ degree:° section:§ copyright:© registered:® germandbls:ß ae:æ AE:Æ oe:œ OE:Œ oslash:ø Oslash:Ø dotlessi:ı periodcentered:·'
for (const pair of MORE.split(' ')) NAMES.set(...(pair.split(':') as [string, string]))

const ACCENTS: Readonly<Record<string, string>> = {
  grave: '\u0300',
  acute: '\u0301',
  circumflex: '\u0302',
  tilde: '\u0303',
  dieresis: '\u0308',
  ring: '\u030a',
  caron: '\u030c',
  cedilla: '\u0327',
}

/**
 * Tries a plain letter, the known names, a code in hex, and last a letter with an accent: "eacute"
 * is e and U+0301, which NFC joins to "é". Any other name gives UNKNOWN.
 */
function named(name: string): string {
  const known = /^[A-Za-z]$/.test(name) ? name : NAMES.get(name)
  if (known) return known
  const code = /^(?:uni|u)([\dA-F]{4,6})/.exec(name)?.[1]
  // Six hex digits can exceed the last code point, for which fromCodePoint would throw.
  if (code) return String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff))
  const [, letter, accent = ''] = /^([A-Za-z])([a-z]+)$/.exec(name) ?? []
  const mark = ACCENTS[accent]
  return letter && mark ? (letter + mark).normalize('NFC') : UNKNOWN
}

/** Widths of Helvetica from the space on, in hundredths: files needn't tell those of the usual fonts. */
const HELVETICA =
  '28 28 36 56 56 89 67 19 33 33 39 58 28 33 28 28 56 56 56 56 56 56 56 56 56 56 28 28 58 58 58 56 102 67 67 72 72 67 61 78 72 28 50 67 56 83 72 78 67 78 72 67 61 72 67 94 67 67 61 28 28 28 47 56 33 56 56 50 56 56 28 56 56 22 22 50 22 83 56 56 56 56 33 50 28 56 50 72 50 50 50 33 26 33 58'
    .split(' ')
    .map(width => Number(width) / 100)

/**
 * An estimate for fonts without widths: "A" is 65 - 32 = 33rd in the list, so 0.67, or 0.603 in a
 * Times. Codes outside the list count as 0.56.
 */
function usualWidth(name: string, code: number): number {
  if (/Courier|Mono/i.test(name)) return 0.6
  return (HELVETICA[code - 32] ?? 0.56) * (/Times|Serif|Roman/i.test(name) ? 0.9 : 1)
}

const ALL_CODES = Uint8Array.from({ length: 256 }, (_, code) => code)

/** The characters of a font with codes of one byte. */
function simpleFont(file: PdfFile, font: Dict, map: Map<number, string>): Font {
  const encoding = file.get(font.get('/Encoding'))
  const dict = file.dictOf(encoding)
  // An encoding is either a name or a dictionary that changes some codes of a base.
  const base = encoding instanceof Map ? file.get(dict.get('/BaseEncoding')) : encoding
  const label = base === '/MacRomanEncoding' ? 'macintosh' : 'windows-1252'
  // Both encodings give one character for each byte, so the place in this list is the code.
  const texts = [...new TextDecoder(label).decode(ALL_CODES)].map(text => (text < ' ' ? UNKNOWN : text))
  let code = 0
  // A number sets the code, and each name after it takes the next one: 65 /B /eacute makes 65 "B"
  // and 66 "é".
  for (const value of file.listOf(dict.get('/Differences'))) {
    if (typeof value === 'number') code = value
    else if (code < 256) texts[code++] = named(String(value).slice(1))
  }
  const first = file.numberOf(font.get('/FirstChar'))
  const widths = file.listOf(font.get('/Widths'))
  const missing = file.numberOf(file.dictOf(font.get('/FontDescriptor')).get('/MissingWidth'))
  // The characters of some fonts are drawings in units of their own.
  const unit = file.numberOf(file.listOf(font.get('/FontMatrix'))[0], 0.001)
  const name = String(file.get(font.get('/BaseFont')))
  // Worked out once for all 256 codes, so that reading a string only looks them up. The widths
  // begin at FirstChar, not at code 0.
  const glyphs = texts.map(
    (text, code): Glyph => ({
      text: map.get(code) ?? text,
      width: widths.length ? file.numberOf(widths[code - first], missing) * unit : usualWidth(name, code),
      isSpace: code === 32,
    }),
  )
  return bytes => [...bytes].map(mark => glyphs[mark.charCodeAt(0)] as Glyph)
}

/** The characters of a font with codes of two bytes. */
function wideFont(file: PdfFile, font: Dict, map: Map<number, string>): Font {
  const inner = file.dictOf(file.listOf(font.get('/DescendantFonts'))[0])
  const usual = file.numberOf(inner.get('/DW'), 1000)
  const widths = new Map<number, number>()
  const given = file.listOf(inner.get('/W'))
  // Widths come in two forms: a first code with a list of widths, or a first code, a last code and
  // one width for all between. So 1 9 500 gives codes 1 to 9 a width of 0.5.
  for (let at = 0; at < given.length; ) {
    const first = file.numberOf(given[at])
    const next = file.get(given[at + 1])
    if (Array.isArray(next)) {
      for (const [index, width] of next.entries()) widths.set(first + index, file.numberOf(width))
      at += 2
      continue
    }
    const last = Math.min(file.numberOf(next), first + 0xffff)
    file.spend(Math.max(last - first, 1))
    for (let code = first; code <= last; code++) widths.set(code, file.numberOf(given[at + 2]))
    at += 3
  }
  return bytes =>
    (bytes.match(/.{1,2}/gs) ?? []).map(pair => {
      // An odd last byte is a code by itself.
      const code = codeOf(pair)
      return { text: map.get(code) ?? UNKNOWN, width: (widths.get(code) ?? usual) / 1000, isSpace: false }
    })
}

export function readFont(file: PdfFile, font: Dict): Font {
  const map = readMap(file.streamOf(font.get('/ToUnicode')), file.spend)
  return file.get(font.get('/Subtype')) === '/Type0' ? wideFont(file, font, map) : simpleFont(file, font, map)
}
