import type { Company } from '../core/company'
import { inEmirates } from '../core/money/region'
import { derivedFrom } from '../core/records/derived'
import type { Employee } from '../core/staff'
import { daysBetween } from '../core/values/dates'

/** The papers that an employee needs to work here. */
const PAPERS = [
  ['Visa', 'visaExpiry'],
  ['ID card', 'eidExpiry'],
  ['Passport', 'passportExpiry'],
  ['Labour card', 'lcExpiry'],
] as const

/** What the card is called by which people prove who they are. */
export const idCard = (company: Company) => (inEmirates(company) ? 'Emirates ID' : 'National ID')

/** What a paper is called in the country of a company. */
export const paperName = (company: Company, { paper }: ExpiringPaper) => (paper === 'ID card' ? idCard(company) : paper)

export interface ExpiringPaper {
  id: string
  employee: Employee
  paper: string
  expiry: string
  /** Below zero it has expired. */
  days: number
}

/** The papers of all who are still here, those first that expire first. */
export const papersOf = derivedFrom(
  ({ employees }) => [employees],
  ({ employees }, day: string): readonly ExpiringPaper[] =>
    employees
      .filter(({ status }) => status !== 'left')
      .flatMap(employee =>
        PAPERS.map(([paper, field]) => ({
          id: `${employee.id}-${field}`,
          employee,
          paper,
          expiry: employee[field] ?? '',
        })),
      )
      .filter(({ expiry }) => expiry)
      .map(found => ({ ...found, days: daysBetween(day, found.expiry) }))
      .sort((a, b) => a.days - b.days),
)

/** Papers that expire within 30 days, or already have. */
export const hrAlerts = (company: Company, day: string) => papersOf(company, day).filter(({ days }) => days <= 30)
