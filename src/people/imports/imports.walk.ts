/*
 * Applies a small departments import to a company: one row sets a site for the first employee, and
 * one carries an error.
 */
import type { Company } from '../../core/company'
import { applyImport } from './applying'

export default (company: Company) => {
  const [employee] = company.employees
  const row = { given: {}, errs: [], warns: [], act: 'update' as const }
  applyImport(company, 'org', { name: 'departments.xlsx', tpl: '' }, [
    { ...row, id: '2', row: 2, changes: employee && { person: [employee, { site: 'Jebel Ali' }] } },
    { ...row, id: '3', row: 3, errs: ['No employee with code E-99'] },
  ])
}
