import type { Company } from '../core/company'
import { fdate, ymd } from '../core/values/dates'
import type { ReportFilter } from './filter'
import { inRange } from './periods'
import { type Report, texts } from './report'
import { report } from './reports'

function auditLog(company: Company, filter: ReportFilter): Report {
  const lines = company.audit.map(line => ({ ...line, time: new Date(line.t) })).reverse()
  return {
    title: 'Audit Log',
    cols: texts('When', 'User', 'Action', 'Details'),
    rows: lines
      .filter(({ time }) => inRange(ymd(time), filter))
      .map(({ time, user, action, detail }) => ({
        cells: [`${fdate(company, ymd(time))} ${time.toTimeString().slice(0, 8)}`, user, action, detail],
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
