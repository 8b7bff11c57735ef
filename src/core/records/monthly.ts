import type { Company } from '../company'
import { monthEnd, monthStart, monthsBetween } from '../values/dates'
import type { Period } from '../values/periods'
import { derivedById } from './derived'

/** The months of a period: of the first and the last one, the part that lies in it. */
export const monthsOf = ({ from, to }: Period): Period[] =>
  monthsBetween(from, to).map(month => {
    const [first, last] = [monthStart(month), monthEnd(month)]
    return { from: first < from ? from : first, to: last > to ? to : last }
  })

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
    monthsOf(period).map(days =>
      days.from === monthStart(days.from) && days.to === monthEnd(days.to)
        ? kept(company, days.from.slice(0, 7))
        : make(company, days),
    )
}
