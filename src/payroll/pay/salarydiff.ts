/*
 * Puts into words how two versions of an employee's pay differ, as one line of text. A change of
 * pay type comes first, then the built-in amounts in the order of the name table, then the
 * company's own components. Parts that are equal drop out, so two equal salaries give an empty
 * string.
 */
import type { Company } from '../../core/company'
import { plain } from '../../core/money/money'
import type { Employee, Salary } from '../../core/staff'
import { num } from '../../core/values/values'
import { allHeads, ownAmount } from './components'

const NAMES: Readonly<Partial<Record<keyof Salary, string>>> = {
  basic: 'basic',
  housing: 'housing',
  transport: 'transport',
  otherAllow: 'other allowance',
  dailyRate: 'day rate',
  hourlyRate: 'hour rate',
  otRate: 'overtime rate',
}

/** What is different between two salaries of somebody: "hour rate 10.00 → 12.00". */
export function salaryDiff(company: Company, before: Employee, after: Employee): string {
  // Only components of this method are compared by an amount kept with the employee.
  const own = allHeads(company).filter(({ method }) => method === 'emp')
  const amounts = [
    ...Object.entries(NAMES).map(([key, name]) => [name, before[key as keyof Salary], after[key as keyof Salary]]),
    ...own.map(({ k, n }) => [n, ownAmount(before, k), ownAmount(after, k)]),
  ]
  // A blank pay type counts as monthly, so going from blank to 'monthly' is no difference.
  const [was, is] = [before, after].map(({ payType }) => payType || 'monthly')
  return [
    was !== is && `paid ${was} → ${is}`,
    ...amounts.map(
      ([name, was, is]) => num(was) !== num(is) && `${name} ${plain(company, num(was))} → ${plain(company, num(is))}`,
    ),
  ]
    .filter(Boolean)
    .join(', ')
}
