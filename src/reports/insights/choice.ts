import { coName, GRP_CFG, grpAccess, grpMembers, idOf } from '../../books/group/group'
import { fxRates } from '../../core/money/rates'
import { addDays, addMonths, daysIn, monthEnd, monthStart, monthsBetween } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { COST_CENTRE, type ReportPick } from '../filter'

// What somebody chooses for figures of the whole firm, on their screen and for their report.

declare module '../filter' {
  interface ReportFilter {
    /** Whose figures: those of another company of the group, or of the whole `GROUP`. */
    ent?: string
    /** The currency that they are told in, where that isn't their own. */
    cur?: string
    /** What they are compared with: a key of `COMPARED`. */
    cmp?: string
  }
}

export const GROUP = 'group'

/** Only for those who may see the books of all. */
export const ENTITY: ReportPick = {
  key: 'ent',
  label: 'Entity',
  options(company) {
    if (!grpAccess()) return []
    const others = grpMembers().filter(id => id !== idOf(company))
    return [...others.map(id => [id, coName(id)] as const), [GROUP, 'Whole group (consolidated)']]
  },
  all: 'This company',
}

/** Where all is in one currency, there is nothing to choose. */
export const CURRENCY: ReportPick = {
  key: 'cur',
  label: 'Currency',
  options(company) {
    const known = [...fxRates(company).map(({ cur }) => cur), ...(grpAccess() ? [GRP_CFG()?.cur ?? ''] : [])]
    return known.length ? [...new Set([company.settings.currency, ...known])].map(cur => [cur, cur] as const) : []
  },
  all: 'Company currency',
}

const COMPARED = { ly: 'Same period last year', prev: 'Previous period' }

export const COMPARISON: ReportPick = {
  key: 'cmp',
  label: 'Compare with',
  options: () => Object.entries(COMPARED),
}

export const PICKS = [ENTITY, COST_CENTRE, CURRENCY, COMPARISON]

export interface ComparisonRange extends Period {
  lbl: string
}

/** A year earlier. Months that are whole stay so: February may have another length. */
export const yearBefore = ({ from, to }: Period): Period => {
  const end = addMonths(to, -12)
  return { from: addMonths(from, -12), to: to === monthEnd(to) ? monthEnd(end) : end }
}

/** The period that another one is compared with; nothing where it isn't. */
export function biCompareRange({ from, to }: Period, mode?: string): ComparisonRange | undefined {
  if (mode === 'ly') return { ...yearBefore({ from, to }), lbl: 'same period last year' }
  if (mode !== 'prev') return
  const last = addDays(from, -1)
  const before = (count: number, unit: string, from: string) => ({
    ...{ from, to: last },
    lbl: count === 1 ? `previous ${unit}` : `previous ${count} ${unit}s`,
  })
  if (from !== monthStart(from) || to !== monthEnd(to)) {
    const days = daysIn(from, to)
    return before(days, 'day', addDays(from, -days))
  }
  const count = monthsBetween(from, to).length
  return before(count, 'month', addMonths(from, -count))
}
