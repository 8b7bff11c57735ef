/*
 * Gives a company one saved report and one customers' statement over March to May 2026, stored by
 * the functions that the screens use.
 */
import type { Company } from '../../core/company'
import { saveReport, saveStatement } from './savedreports'

export default (company: Company) => {
  saveReport(company, 'Spring', 'bycust', { from: '2026-03-01', to: '2026-05-31' })
  const show = { po: true, bal: true }
  const months = { from: '2026-03', to: '2026-05' }
  saveStatement(company, {
    id: '',
    kind: 'ebstmt',
    name: 'Noor',
    at: '',
    party: 'c',
    type: '',
    pid: '',
    ...months,
    show,
  })
}
