import { derivedFor } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { addDays, daysBetween } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { toQty } from '../../purchasing/arrived'
import { openOrders, type WorkOrder } from '../orders/orders'

/** How many days the planning board shows. */
export const BOARD_DAYS = 14

/** An operation of an open work order, from one day on. */
export interface Bar {
  order: WorkOrder
  /** Its place among the operations. */
  at: number
  name: string
  /** Its work centre; none where there isn't one any more either. */
  wc: string
  /** Days from the first one on the board. */
  from: number
  days: number
  /** It ends after the order is needed. */
  late: boolean
}

/** The operations that begin within two weeks, each after the one before it. */
export const boardBars = derivedFor((company, first: string): readonly Bar[] =>
  openOrders(company).flatMap(order => {
    const { start, due, route, qty } = order
    let from = Math.max(0, daysBetween(first, start || first))
    return route.flatMap(({ name, wc, setup, mins }, at) => {
      const centre = byId(company.workCenters, wc)
      const minutes = (num(centre?.hrsDay) || 8) * 60
      const days = Math.max(1, Math.ceil(toQty((num(setup) + num(mins) * qty) / minutes)))
      const late = addDays(first, from + days - 1) > due
      const bar = { order, at, name, wc: centre?.id ?? '', from, days, late }
      from += days
      return bar.from < BOARD_DAYS ? bar : []
    })
  }),
)
