/*
 * Shows the audit log for a period, last entry first, and marks payroll entries with a view of
 * their own.
 */
import type { Company } from '../core/company'
import { ftime, ymd } from '../core/values/dates'
import { isPayNote } from '../payroll/access'
import type { ReportFilter } from './filter'
import { inRange } from './periods'
import { type Report, texts, words } from './report'
import { report } from './reports'

function auditLog(company: Company, filter: ReportFilter): Report {
  // `toReversed` gives a copy; reversing in place would turn round the company's stored log.
  const lines = company.audit.toReversed()
  return {
    title: 'Audit Log',
    cols: [...words('When'), ...texts('User'), ...words('Action', 'Details')],
    rows: lines
      .filter(({ t }) => inRange(ymd(new Date(t)), filter))
      .map(({ t, user, action, detail }) => ({
        cells: [ftime(company, t, true), user, action, detail],
        view: isPayNote(action) ? 'payroll' : undefined,
      })),
  }
}

export function install() {
  report({
    key: 'auditlog',
    group: 'Compliance & system',
    title: 'Audit log',
    description: 'Who changed what',
    feature: 'audit',
    view: 'set',
    build: auditLog,
  })
}
