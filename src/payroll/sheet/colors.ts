import { codeKey, type SheetRow, sameCodes } from './columns'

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

const isMonthly = ({ e }: SheetRow) => e.payType !== 'hourly' && e.payType !== 'daily'

/** The colours of listed employees. Where all have a monthly salary, that says nothing. */
export function colorsOf(rows: readonly SheetRow[]) {
  const twice = sameCodes(rows.map(({ e }) => e))
  const isMixed = rows.some(row => !isMonthly(row))
  return (row: SheetRow): RowColor | undefined => {
    const { code, status } = row.e
    if (twice.has(codeKey(code))) return COLORS.twice
    if (status === 'cancel' || status === 'left') return COLORS.gone
    if (status === 'leave') return COLORS.leave
    return isMixed && isMonthly(row) ? COLORS.monthly : undefined
  }
}
