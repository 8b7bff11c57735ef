import type { Company } from '../company'
import { monthEnd, monthStart, monthsBetween } from '../values/dates'
import { type Period, within } from '../values/periods'
import { derivedById } from './derived'

/**
 * Keeps a value of each month until a change touches it, for figures of periods that follow from thousands of records.
 * `touched` names the days of which something else may be told than before.
 */
export function monthly<Value>(
  touched: (company: Company, before: Company) => Iterable<string>,
  make: (company: Company, days: Period) => Value,
) {
  const kept = derivedById(
    function* (company, before) {
      for (const day of touched(company, before)) yield day.slice(0, 7)
    },
    (company, month) => make(company, { from: monthStart(month), to: monthEnd(month) }),
  )
  return (company: Company, period: Period): Value[] =>
    monthsBetween(period.from, period.to).map(month => {
      const days = within(period, month)
      const isWhole = days.from === monthStart(month) && days.to === monthEnd(month)
      return isWhole ? kept(company, month) : make(company, days)
    })
}
