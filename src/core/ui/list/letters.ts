import { inWords } from '../../language/language'
import { unmarked } from '../../language/words'
import type { Html } from '../../values/html'
import { renderSoon } from '../page'

/** Widths of letters in `ch`, the width of a digit, in the font that is on the screen. */
const letters = new Map<string, number>()
let font = ''
/** Of a digit, in pixels. */
let digit = 1
/** How much wider a text gets in bold letters: Latin ones, and Arabic ones. */
let bold = [1, 1]

const SAMPLES = ['Total 0123456789', 'التسمية الإجمالي']
const isArabic = (text: string) => /\p{Script=Arabic}/u.test(text)
const USUAL = Array.from({ length: 95 }, (_, i) => String.fromCharCode(32 + i))
/** Arabic letters take their room from those beside them: a word is measured whole. */
const LETTERS = /[\p{Script=Arabic}\p{M}]+|./gsu

/** Before the font has come, letters of another one were measured. */
function forget() {
  letters.clear()
  renderSoon()
}

/** Measures letters where nobody sees it: many at once, because the browser lays out the page for it. */
function measure(unknown: readonly string[]) {
  const ruler = document.createElement('div')
  ruler.className = 'ruler'
  const write = (text: string, tag = 'span') => {
    const element = ruler.appendChild(document.createElement(tag))
    element.textContent = text
    return element
  }
  const spans = unknown.map(letter => write(letter))
  const samples = SAMPLES.map(text => [write(text), write(text, 'b')] as const)
  document.body.append(ruler)
  const widthOf = (element: Element) => element.getBoundingClientRect().width
  digit = ruler.offsetWidth / 100 || 1
  for (const span of spans) letters.set(span.textContent ?? '', (100 * widthOf(span)) / widthOf(ruler) || 1)
  bold = samples.map(([light, heavy]) => widthOf(heavy) / widthOf(light) || 1)
  ruler.remove()
  if (document.fonts?.status === 'loading') document.fonts.ready.then(forget)
}

/** Before texts are measured: the user may have chosen another font. */
export function useFont() {
  // What the browser makes of it would cost a look at the whole page.
  const chosen = `${document.dir} ${document.documentElement.style.getPropertyValue('--font-body')}`
  if (chosen === font && letters.size) return
  font = chosen
  letters.clear()
  measure(USUAL)
}

/** What people read of markup. */
export const readIn = (markup: Html) => unmarked(inWords(markup).replace(/<[^>]*>/g, ''))

/** The room that a text takes, as the sum of its letters. */
export function widthOf(text: string): number {
  let width = 0
  for (const letter of text.match(LETTERS) ?? []) {
    if (!letters.has(letter)) measure([letter])
    width += letters.get(letter) ?? 1
  }
  return width
}

/** The room that the widest of some texts takes, and no less than `least`. */
export const roomFor = (texts: readonly string[], least: number): number =>
  texts.reduce((most, text) => Math.max(most, widthOf(text)), least)

/** The same in bold letters. */
export const boldWidthOf = (text: string) => (bold[Number(isArabic(text))] ?? 1) * widthOf(text)

/** How wide a digit is, in pixels. */
export function digitWidth(): number {
  useFont()
  return digit
}
