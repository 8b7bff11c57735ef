import { action, onClick } from '../core/ui/actions'
import { CO } from '../core/ui/state'
import type { Html } from '../core/values/html'
import { lately } from '../core/values/periods'
import type { ReportFilter, ReportPick } from '../reports/filter'
import type { Act } from './menu/menu.view'

/** What links have to know of reports. The module that shows them fills it in: without it, there are none. */
export const reports = {
  /** Whether there is a report with this key for the user. */
  has: (_key: string): boolean => false,
  open(_key: string, _filter: Partial<ReportFilter>) {},
}

/** Opens a report from any other screen, about what the filter names. */
export const openRep = action('openRep', { view: 'rep' }, (key: string, filter: Partial<ReportFilter> = {}) =>
  reports.open(key, filter),
)

/** A click that opens a report; nothing where there is none for the user. */
export const onReport = (key: string, filter: Partial<ReportFilter> = {}): Html | false =>
  reports.has(key) && onClick(openRep, key, filter)

/** The same as a button of a screen. */
export function reportAct(label: string, ...report: Parameters<typeof onReport>): Act | false {
  const on = onReport(...report)
  return on && { label, on }
}

/** Opens what a report says of one customer, item or account lately. For rows of lists that know only its id. */
export const repAbout = action('repAbout', { view: 'rep' }, (key: string, pick: ReportPick['key'], id: string) =>
  openRep(key, { ...lately(CO()), [pick]: id }),
)
