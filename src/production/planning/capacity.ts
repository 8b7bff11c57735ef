import type { Company } from '../../core/company'
import { derivedFor } from '../../core/records/derived'
import { addDays, daysBetween, weekStart } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { type WorkCenter, wcDays } from '../bom/centres'
import { openOrders, woStarted } from '../orders/orders'

export const WEEKS = 4

/** The Mondays of this week and of those after it. */
export const capWeeks = (day: string) => Array.from({ length: WEEKS }, (_, at) => addDays(weekStart(day), 7 * at))

/** The hours that a centre works in a week. */
export const weekHours = (centre: WorkCenter) => num(centre.hrsDay) * wcDays(centre)

/** The hours that open orders still need in the week in which they are due, by work centre. */
export const capacity = derivedFor((company: Company, day: string): ReadonlyMap<string, readonly number[]> => {
  const needed = new Map(company.workCenters.map(({ id }) => [id, capWeeks(day).map(() => 0)]))
  for (const order of openOrders(company)) {
    const week = Math.floor(daysBetween(weekStart(day), order.due) / 7)
    for (const [at, { wc, setup, mins }] of order.route.entries()) {
      const hours = needed.get(wc)
      if (hours?.[week] === undefined) continue
      const minutes = (count: number) => num(setup) + num(mins) * count
      // Not everybody books the time of what was made.
      const done = Math.max(num(order.ops[at]?.mins), woStarted(order) && minutes(woStarted(order)))
      hours[week] += Math.max(0, minutes(order.qty) - done) / 60
    }
  }
  return needed
})
