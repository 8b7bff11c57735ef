import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import type { PayRun, PayRunRow } from '../../core/staff'
import { num } from '../../core/values/values'
import { msSgn } from './formula'

/**
 * What a stored salary is made of: gross − absent + overtime + added − taken − law − advances + advPay = net. That holds
 * whatever signs its month was paid with, as it does for the lines of its payslip.
 */
export function salaryParts(company: Company, run: PayRun, row: PayRunRow) {
  const [gross, absent, otPay] = [num(row.gross), num(row.absentDed), num(row.otPay)]
  const overtime = msSgn(company, 'ot', run) === '+' ? otPay : 0
  return {
    gross,
    absent,
    overtime,
    /** Bonus and allowances. */
    added: inCoins(company, num(row.earned) - gross + absent - overtime),
    /** Fines and other deductions. */
    taken: inCoins(company, num(row.fine) + num(row.ded) + num(row.hDed)),
    law: num(row.statEmp),
    /** What is taken back of them, those of the same month too. */
    advances: inCoins(company, num(row.advThis) + num(row.advRec)),
    /** An advance that comes with the salary. */
    advPay: num(row.advPay),
    net: num(row.net),
  }
}
