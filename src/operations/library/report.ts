/*
 * Builds the report of papers that run out within 90 days, or already have, the earliest first.
 * The rows aren't filtered here: each carries the access that its own paper needs, which for
 * papers of employees is HR.
 */
import type { Company } from '../../core/company'
import { knowing, reading } from '../../core/kinds/collections'
import { daysBetween, today } from '../../core/values/dates'
import { dates, numbers, type Report, states, texts } from '../../reports/report'
import { report } from '../../reports/reports'
import { docLinkName, docsDue } from './library'

const expiring = (company: Company): Report => ({
  title: 'Documents expiring (next 90 days)',
  cols: [...texts('Document', 'For'), ...states('Kind'), ...dates('Expires'), ...numbers('Days left')],
  rows: docsDue(company, 90).map(paper => {
    const { id, title, kind, expiry } = paper
    return {
      cells: [title, docLinkName(company, paper), kind, expiry, daysBetween(today(), expiry)],
      link: { of: 'docsLib', id },
      view: knowing('docsLib', paper).view,
    }
  }),
})

/**
 * Importing this module registers nothing; the report exists only once this has been called.
 */
export function install() {
  report({
    key: 'libexp',
    group: 'Accounts',
    title: 'Documents expiring',
    description: 'Licences, insurance and other papers that run out within 90 days',
    feature: 'ops2',
    now: true,
    view: reading('docsLib').view,
    build: expiring,
  })
}
