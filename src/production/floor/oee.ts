import type { Company } from '../../core/company'
import { recordsThat } from '../../core/records/those'
import { addDays } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { opState, startOf } from './operations'

/** How well a work centre was used. */
export interface OeeRow {
  /** "?" stands for operations without one. */
  wc: string
  /** Minutes: running, stopped, and what the quantity done should have taken. */
  run: number
  down: number
  std: number
  good: number
  scrap: number
  downBy: Record<string, number>
  /** Availability, performance, quality, and their product: from 0 to 1. */
  A: number
  P: number
  Q: number
  oee: number
}

const timed = recordsThat('workOrders', ({ floor }) => floor?.length)

/** The work centres on which something happened in a period, in the order of the work orders. */
export function oeeRows(company: Company, from: string, to: string): OeeRow[] {
  const [start, end] = [startOf(from), startOf(addDays(to, 1))]
  const rows = new Map<string, OeeRow>()
  for (const order of timed(company))
    for (const [at, { wc: centre, mins }] of order.route.entries()) {
      const isMeant = (t: string) => start <= Date.parse(t) && Date.parse(t) < end
      const events = (order.floor ?? []).filter(({ op, t }) => op === at && isMeant(t))
      if (!events.length) continue
      const wc = centre || '?'
      const none = { run: 0, down: 0, std: 0, good: 0, scrap: 0, downBy: {}, A: 0, P: 0, Q: 0, oee: 0 }
      const row: OeeRow = rows.get(wc) ?? { wc, ...none }
      rows.set(wc, row)
      const { run, down, downBy } = opState(order, at, start, end)
      row.run += run
      row.down += down
      for (const [reason, minutes] of Object.entries(downBy)) row.downBy[reason] = (row.downBy[reason] ?? 0) + minutes
      row.std += num(mins) * events.reduce((sum, { qty = 0 }) => sum + qty, 0)
    }
  for (const { outputs, route } of company.workOrders)
    for (const { date, good, scrap } of outputs) {
      if (date < from || to < date) continue
      for (const { wc } of route) {
        const row = rows.get(wc || '?')
        if (!row) continue
        row.good += good
        row.scrap += scrap
      }
    }
  return [...rows.values()].map(row => {
    const { run, down, std, good, scrap } = row
    const A = run + down ? run / (run + down) : 0
    const P = run ? Math.min(1, std / run) : 0
    const Q = good + scrap ? good / (good + scrap) : 1
    return { ...row, A, P, Q, oee: A * P * Q }
  })
}
