import { inPixels, paperSize } from '../core/output/pages'
import type { Party } from '../core/trade/parties'
import { type Html, html } from '../core/values/html'
import { num } from '../core/values/values'

/** A sheet of labels as it is sold. All sizes in mm; its rows touch each other. */
export interface LabelSheet {
  id: string
  name: string
  paper: 'A4' | 'Letter'
  cols: number
  rows: number
  width: number
  height: number
  /** Where the first label begins. */
  top: number
  left: number
  /** Between two columns. */
  gap: number
}

const sheet = (
  paper: LabelSheet['paper'],
  id: string,
  name: string,
  [cols, rows]: [number, number],
  [width, height]: [number, number],
  [top, left, gap]: [number, number, number],
): LabelSheet => ({ id, name, paper, cols, rows, width, height, top, left, gap })

export const LBL_SHEETS = [
  sheet('A4', 'a4-21', 'A4 · 21 labels (3 × 7) · 63.5 × 38.1 mm', [3, 7], [63.5, 38.1], [15.15, 7.25, 2.5]),
  sheet('A4', 'a4-24', 'A4 · 24 labels (3 × 8) · 63.5 × 33.9 mm', [3, 8], [63.5, 33.9], [12.9, 7.25, 2.5]),
  sheet('A4', 'a4-14', 'A4 · 14 labels (2 × 7) · 99.1 × 38.1 mm', [2, 7], [99.1, 38.1], [15.15, 4.65, 2.5]),
  sheet('A4', 'a4-16', 'A4 · 16 labels (2 × 8) · 99.1 × 33.9 mm', [2, 8], [99.1, 33.9], [12.9, 4.65, 2.5]),
  sheet('A4', 'a4-8', 'A4 · 8 labels (2 × 4) · 99.1 × 67.7 mm', [2, 4], [99.1, 67.7], [13, 4.65, 2.5]),
  sheet('Letter', 'lt-30', 'Letter · 30 labels (3 × 10) · 2⅝ × 1 in', [3, 10], [66.675, 25.4], [12.7, 4.76, 3.18]),
  sheet('Letter', 'lt-14', 'Letter · 14 labels (2 × 7) · 4 × 1⅓ in', [2, 7], [101.6, 33.87], [21.17, 3.97, 4.76]),
  sheet('Letter', 'lt-10', 'Letter · 10 labels (2 × 5) · 4 × 2 in', [2, 5], [101.6, 50.8], [12.7, 3.97, 4.76]),
] as const

/** Larger labels have larger letters. Where a long address needs more lines, it gets smaller ones: nothing is cut off. */
function letterSize(lines: readonly string[], { width, height }: LabelSheet): number {
  const [across, down] = [inPixels(width - 8), inPixels(height - 5)]
  const fits = (size: number) =>
    lines.reduce((sum, line) => sum + Math.ceil((line.length * 0.56 * size) / across), 0) * 1.3 * size <= down
  let size = Math.min(Math.max(inPixels(height) / 9, 8.5), 13)
  while (size > 6 && !fits(size)) size -= 0.25
  return size
}

function drawLabel(party: Party, sheet: LabelSheet, cell: number): Html {
  const { name, contact, ship, address, phone } = party
  const { cols, width, height, top, left, gap } = sheet
  const lines = [contact && `Attn: ${contact}`, ship || address, phone].flatMap(text => text?.split('\n') ?? [])
  const style = [
    `left: ${(left + (cell % cols) * (width + gap)).toFixed(2)}mm`,
    `top: ${(top + Math.floor(cell / cols) * height).toFixed(2)}mm`,
    `width: ${width}mm`,
    `height: ${height}mm`,
    `font-size: ${letterSize([name, ...lines], sheet).toFixed(1)}px`,
  ]
  // Below an Arabic name, phone numbers still begin at their left.
  return html`<div dir="auto" style="${style.join('; ')}"><b>${name}</b>${lines.map(line => html`<bdi>${line}</bdi>`)}</div>`
}

/** Sheets with the addresses of parties. Labels before the one with the number `start` are used already. */
export function lblPages(parties: readonly Party[], sheet: LabelSheet, start: unknown, border: boolean): Html[] {
  const room = sheet.cols * sheet.rows
  const first = Math.min(Math.max(Math.round(num(start)) || 1, 1), room) - 1
  return Array.from({ length: Math.ceil((first + parties.length) / room) }, (_, page) => {
    const from = Math.max(page * room - first, 0)
    const shown = parties.slice(from, (page + 1) * room - first)
    return html`
      <div class="paper labels ${border && 'framed'}" style="height: ${paperSize(sheet)[1]}mm">
        ${shown.map((party, at) => drawLabel(party, sheet, (first + from + at) % room))}
      </div>`
  })
}
