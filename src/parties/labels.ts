import { paperSize } from '../core/output/pages'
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

const drawLabel = ({ name, contact, ship, address, phone }: Party, place: string) =>
  html`<div dir="auto" style="${place}"><b>${name}</b>${[contact && `Attn: ${contact}`, ship || address, phone].filter(Boolean).join('\n')}</div>`

/** Sheets with the addresses of parties. Labels before the one with the number `start` are used already. */
export function lblPages(parties: readonly Party[], sheet: LabelSheet, start: unknown, border: boolean): Html[] {
  const { cols, rows, width, height, top, left, gap } = sheet
  const room = cols * rows
  const first = Math.min(Math.max(Math.round(num(start)) || 1, 1), room) - 1
  // Larger labels have larger letters.
  const size = Math.min(Math.max((height / 25.4) * (96 / 9), 8.5), 13)
  const drawAt = (party: Party, cell: number) =>
    drawLabel(
      party,
      `left: ${(left + (cell % cols) * (width + gap)).toFixed(2)}mm; top: ${(top + Math.floor(cell / cols) * height).toFixed(2)}mm; width: ${width}mm; height: ${height}mm`,
    )
  return Array.from({ length: Math.ceil((first + parties.length) / room) }, (_, page) => {
    const from = Math.max(page * room - first, 0)
    const shown = parties.slice(from, (page + 1) * room - first)
    return html`
      <div class="paper labels ${border && 'framed'}" style="height: ${paperSize(sheet)[1]}mm; font-size: ${size.toFixed(1)}px">
        ${shown.map((party, at) => drawAt(party, (first + from + at) % room))}
      </div>`
  })
}
