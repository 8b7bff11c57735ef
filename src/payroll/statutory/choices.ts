import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { put, whole } from '../../core/records/records'
import { num } from '../../core/values/values'
import { employeeOf } from '../employees'
import { countryOf, type StatutoryChoices } from './statutory'
import { isTaxCode, taxCode } from './taxed'

/** What can be chosen for an employee only where the company's country has it. */
export const OF_COUNTRY: Readonly<Record<string, readonly (keyof StatutoryChoices)[]>> = {
  IN: ['pf', 'pfFull', 'esi', 'taxRegime', 'itDed', 'taxOff'],
  PK: ['eobi', 'taxOff'],
  GB: ['taxCode', 'niOff', 'taxOff'],
}

/** Stores what the law makes different for an employee. Drafts of pay runs follow when they are worked out anew. */
export function storeStatutory(company: Company, id: string, given: StatutoryChoices) {
  demand({ edit: 'payroll' })
  const employee = employeeOf(company, id)
  const choices = {
    ...given,
    nat: given.nat?.trim().toUpperCase() ?? '',
    taxCode: taxCode(given.taxCode),
    ssWage: num(given.ssWage) || '',
    itDed: num(given.itDed) || '',
  }
  const own = OF_COUNTRY[countryOf(company)] ?? []
  if (own.includes('taxCode') && !isTaxCode(choices.taxCode))
    throw new Refusal(`Tax code not supported here: ${choices.taxCode} (use 1257L, BR, D0, D1, 0T or NT)`, {
      field: 'taxCode',
    })
  const keys = ['nat', 'ssJoin', 'ssWage', 'statOff', ...own] as const
  whole(company, () => {
    put(company, 'employees', { ...employee, ...Object.fromEntries(keys.map(key => [key, choices[key]])) })
    audit(company, 'Statutory settings', employee.name)
  })
}
