import { type Html, html } from '../core/values/html'

/** Widths of bars and spaces in turn, by the value of the symbol. The last one ends a barcode. */
const C128 = `
  212222 222122 222221 121223 121322 131222 122213 122312 132212 221213 221312 231212 112232 122132 122231 113222 123122
  123221 223211 221132 221231 213212 223112 312131 311222 321122 321221 312212 322112 322211 212123 212321 232121 111323
  131123 131321 112313 132113 132311 211313 231113 231311 112133 112331 132131 113123 113321 133121 313121 211331 231131
  213113 213311 213131 311123 311321 331121 312113 312311 332111 314111 221411 431111 111224 111422 121124 121421 141122
  141221 112214 112412 122114 122411 142112 142211 241211 221114 413111 241112 134111 111242 121142 121241 114212 124112
  124211 411212 421112 421211 212141 214121 412121 111143 111341 131141 114113 114311 411113 411311 113141 114131 311141
  411131 211412 211214 211232 2331112`
  .trim()
  .split(/\s+/)

const START_B = 104
const STOP = 106
/** Around the bars there is nothing, so that a scanner finds their ends. */
const QUIET = 10

/** What a barcode can say of a text: letters of the English alphabet, digits and signs. */
export const scannable = (text: string) => text.replace(/[^ -~]/gu, '')

/** A text as a Code 128 barcode that fills the width of its box. */
export function barcodeSVG(text: string, height: number): Html {
  const known = scannable(text)
  const values = [START_B, ...[...known].map(char => char.charCodeAt(0) - 32)]
  const check = values.reduce((sum, value, at) => sum + value * Math.max(at, 1)) % 103
  const bars: Html[] = []
  let x = QUIET
  for (const value of [...values, check, STOP])
    for (const [at, element] of [...(C128[value] ?? '')].entries()) {
      const width = Number(element)
      if (at % 2 === 0) bars.push(html`<rect x="${x}" y="0" width="${width}" height="${height}"/>`)
      x += width
    }
  return html`<svg width="100%" height="${height}" viewBox="0 0 ${x + QUIET} ${height}" preserveAspectRatio="none" fill="#000" role="img" aria-label="barcode ${known}">${bars}</svg>`
}
