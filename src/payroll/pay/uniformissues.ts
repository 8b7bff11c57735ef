import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { put, whole } from '../../core/records/records'
import { today } from '../../core/values/dates'
import { employeeOf } from '../employees'
import { renewRows, untype } from './runs'
import type { UniformIssue } from './uniforms'

/** Writes down that somebody got a uniform. The salary of that month follows. */
export function storeUniform(company: Company, empId: string, given: UniformIssue) {
  const employee = employeeOf(company, empId)
  const issue = { ...given, date: given.date || today(), qty: given.qty || 1 }
  whole(company, () => {
    put(company, 'employees', { ...employee, uniforms: [...(employee.uniforms ?? []), issue] })
    // What was typed for it would hide the charge.
    untype(company, issue.date.slice(0, 7), empId, 'h:uniform')
    renewRows(company, issue.date, new Set([empId]))
    audit(company, 'Uniform given', employee.name)
  })
}
