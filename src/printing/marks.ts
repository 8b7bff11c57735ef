import { inPixels } from '../core/output/pages'
import { firstSettings } from '../core/settings/settings'
import { stampColor } from '../core/trade/doctypes'
import { type Html, html } from '../core/values/html'
import { type Figure, isColor, num } from '../core/values/values'
import type { Paper } from './paper'

declare module '../core/settings/settings' {
  interface Settings {
    /** How copies are marked: what each says, in which colour, in which corner, and how many millimetres lower. */
    copyCfg: { labels: Record<string, string>; colors: Record<string, string>; side: 'left' | 'right'; shift: Figure }
    /** How watermarks look. Size and strength in percent. */
    wmStyle: { color: 'gray' | 'red' | 'blue'; dir: 'slant' | 'flat'; size: Figure; opacity: Figure }
  }
}
firstSettings({
  copyCfg: { labels: {}, colors: {}, side: 'right', shift: 0 },
  wmStyle: { color: 'gray', dir: 'slant', size: 100, opacity: 6 },
})

/** What lies over a page. It has `data-every` where all pages of a long document show it. */
export const drawMarks = (paper: Paper): Html => html`
  ${paper.watermark && drawWatermark(paper)}
  ${paper.stamp && html`<b class="stamp" style="color: ${stampColor(paper.stamp)}">${paper.stamp}</b>`}
  ${paper.copy && drawCopy(paper)}`

const TONES = { gray: '#000', red: '#dc2626', blue: '#2563eb' }

const between = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most)

function drawWatermark({ watermark, company }: Paper): Html {
  const { color, dir, size, opacity } = company.settings.wmStyle
  const isFlat = dir === 'flat'
  const look = [
    `color: ${TONES[color]}`,
    `rotate: ${isFlat ? 0 : -30}deg`,
    `opacity: ${between(0.03, num(opacity || 6) / 100, 0.3)}`,
    `--size: ${between(0.4, num(size || 100) / 100, 1.5)}`,
    // From corner to corner there is more room.
    `--room: ${isFlat ? 780 : 1000}px`,
    `--letters: ${watermark.length}`,
  ]
  return html`<div class="watermark" data-every><b style="${look.join('; ')}" dir="auto">${watermark}</b></div>`
}

/** Pixels between a copy's mark and the upper edge. */
const TOP = 12

function drawCopy({ copy, company }: Paper): Html {
  const { labels, colors, side, shift } = company.settings.copyCfg
  const color = colors[copy]
  const top = Math.max(TOP + Math.round(inPixels(num(shift))), 0)
  const look = [`top: ${top}px`, isColor(color) && `color: ${color}`].filter(Boolean).join('; ')
  return html`<b class="copy ${copy === 'ORIGINAL' && 'original'} ${side}" style="${look}" dir="auto" data-every>${labels[copy] || copy}</b>`
}
