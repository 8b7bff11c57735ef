import { type Html, html } from '../core/values/html'

// Code 39: five bars with four spaces between them, and three of the nine are wide. The characters come in rows of ten:
// the wide bars tell the place in the row, the wide space the row. A few signs have wide spaces only.
const BARS = ['10001', '01001', '11000', '00101', '10100', '01100', '00011', '10010', '01010', '00110']
const ROWS = { '1234567890': '0100', ABCDEFGHIJ: '0010', KLMNOPQRST: '0001', 'UVWXYZ-. *': '1000' }
const SIGNS = { $: '1110', '/': '1101', '+': '1011', '%': '0111' }

const PATTERNS = new Map([
  ...Object.entries(ROWS).flatMap(([row, spaces]) =>
    [...row].map((char, i) => [char, woven(BARS[i] ?? '', spaces)] as const),
  ),
  ...Object.entries(SIGNS).map(([char, spaces]) => [char, woven('00000', spaces)] as const),
])

/** Bars and spaces in turn. */
function woven(bars: string, spaces: string) {
  return [...bars].flatMap((bar, i) => [bar, spaces[i] ?? '']).join('')
}

const NARROW = 1.3
const WIDE = 3.2

/** A short text as a barcode. Characters that it doesn't know become "-". */
export function code39SVG(text: string, height: number): Html {
  const known = text.toUpperCase().replace(/[^0-9A-Z\-. $/+%]/gu, '-')
  const bars: Html[] = []
  let x = 0
  for (const char of `*${known}*`) {
    // A narrow space parts the characters.
    for (const [i, element] of [...`${PATTERNS.get(char)}0`].entries()) {
      const width = element === '1' ? WIDE : NARROW
      if (i % 2 === 0) bars.push(html`<rect x="${x.toFixed(1)}" y="0" width="${width}" height="${height}"/>`)
      x += width
    }
  }
  return html`<svg width="${Math.round(x)}" height="${height}" viewBox="0 0 ${x.toFixed(1)} ${height}" fill="#000" role="img" aria-label="barcode ${text}">${bars}</svg>`
}
