/*
 * Lists the company's cheques as a report, one row per cheque in order of cheque date, and
 * registers it under 'pdcreg'. The rows are filtered to the asked range and sorted first; then
 * each cheque gets its state, its signed amount and its party, and a link to its payment.
 */
import { cheques } from '../../books/accounting/cheques'
import type { Company } from '../../core/company'
import { chequeState } from '../../core/trade/cheques'
import { payDate, payMoved, purposeOf } from '../../core/trade/payments'
import { today } from '../../core/values/dates'
import { inOrder } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import { inRange } from '../periods'
import { amounts, codes, dates, type Report, type ReportRow, texts, totals, words } from '../report'
import { report } from '../reports'

function chequeRegister(company: Company, filter: ReportFilter): Report {
  const rows = cheques(company)
    .filter(cheque => inRange(payDate(cheque), filter))
    .sort((a, b) => inOrder(payDate(a), payDate(b)))
    .map((cheque): ReportRow => {
      const { id, chqNo, bank } = cheque
      const state = chequeState(company, cheque)
      // What is paid back goes the other way.
      const amount = payMoved(company, cheque)
      // The sign of the amount becomes the direction and the last cell shows the size without it:
      // -50 is told as 'Issued' and 50. Zero also counts as 'Issued'.
      return {
        cells: [
          ...[payDate(cheque), chqNo, bank, amount > 0 ? 'Received' : 'Issued', purposeOf(company, cheque).party],
          ...[state.charAt(0).toUpperCase() + state.slice(1), Math.abs(amount)],
        ],
        link: { of: 'payments', id },
      }
    })
  return {
    title: 'Cheque Register',
    cols: [
      ...dates('Cheque date'),
      ...codes('Cheque no.'),
      ...texts('Bank'),
      ...words('Direction'),
      ...texts('Party'),
      ...words('Status'),
      ...amounts('Amount'),
    ],
    rows,
    foot: totals(rows, [6], 5),
  }
}

export function install() {
  report({
    key: 'pdcreg',
    group: 'Compliance & system',
    title: 'Cheque register (PDC)',
    description: 'Post-dated cheques',
    feature: 'pdc',
    // The range ends at the later of today and the last cheque date, so cheques dated ahead are in
    // view. Adding today keeps the list from being empty. Days are text with the year first, so a
    // plain sort puts them in order.
    own: company => ({ to: cheques(company).map(payDate).concat(today()).sort().at(-1) }),
    build: chequeRegister,
  })
}
