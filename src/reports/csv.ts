import type { Company } from '../core/company'
import { inCoins, moneyRound } from '../core/money/money'
import type { Cell, ReportColumn } from './report'

const PLAIN = /^[+-]?\d+(\.\d+)?$/

/** A cell of a report as other programs read it. None of them takes it for a formula. */
export function csvCell(company: Company, { kind }: Pick<ReportColumn, 'kind'>, cell: Cell): string {
  if (kind === 'percent' && typeof cell === 'number') return `${cell}%`
  if (typeof cell === 'number') return String(kind === 'money' ? inCoins(company, cell) : moneyRound(cell, 8))
  const text = cell ?? ''
  const isFormula = /^[=+\-@\t\r]/.test(text) && !PLAIN.test(text)
  if (!isFormula && !/[",;\r\n]/.test(text)) return text
  return `"${isFormula ? "'" : ''}${text.replaceAll('"', '""')}"`
}
