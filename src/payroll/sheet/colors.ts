/*
 * Makes a function that picks one colour for a row, judged against the whole list it was made
 * from, so it has to be made anew when the rows change.
 */
import { isMonthly } from '../pay/calc'
import { codeKey, isGone, type SheetRow, sameCodes } from './columns'

export interface RowColor {
  color: string
  says: string
}

const COLORS = {
  twice: { color: '#fecdd3', says: 'same code twice' },
  gone: { color: '#fed7aa', says: 'cancelled or left' },
  leave: { color: '#fef9c3', says: 'on leave' },
  monthly: { color: '#fde68a', says: 'fixed monthly salary' },
} as const satisfies Record<string, RowColor>

/** The colours of listed employees. Where all have a monthly salary, that says nothing. */
export function colorsOf(rows: readonly SheetRow[]) {
  const twice = sameCodes(rows.map(({ e }) => e))
  const isMixed = rows.some(({ e }) => !isMonthly(e))
  return ({ e }: SheetRow): RowColor | undefined => {
    // The first match wins: somebody on leave whose code is used twice gets the colour for the
    // code.
    if (twice.has(codeKey(e.code))) return COLORS.twice
    if (isGone(e)) return COLORS.gone
    if (e.status === 'leave') return COLORS.leave
    return isMixed && isMonthly(e) ? COLORS.monthly : undefined
  }
}
