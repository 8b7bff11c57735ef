import { action } from '../core/ui/actions'
import { forgetTyped } from '../core/ui/forms/choose'
import { CO, S } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Period, type PeriodKey, periodOf } from '../core/values/periods'
import { go } from '../shell/menu/menu.view'
import { filled, idsOf, type ReportFilter } from './filter'
import { type ReportKind, reportKind } from './reports'

interface Place {
  key: string
  filter: Partial<ReportFilter>
  own: Partial<Period>
}

declare module '../core/ui/state' {
  interface ScreenState {
    /** The report that is open, or was open last. */
    repTab?: string
    /** Whether it is shown, and not the menu. */
    repOpen?: boolean
    /** The tab that is shown while none is open. */
    repHome?: string
    /** What all reports are limited to. */
    rep?: Partial<ReportFilter>
    /** The period of the open report alone: its link named it, or its end may lie ahead. All others keep theirs. */
    repOwn?: Partial<Period>
    /** The period that was chosen by its name: others may have the same days. */
    repRange?: PeriodKey
    /** What is sought in the open report, and in the menu. */
    repQ?: string
    repFind?: string
    /** The last ones, the newest first. */
    repRecent?: string[]
    /** The reports whose links led to the open one. */
    repBack?: Place[]
    /** How many of its rows are drawn. */
    repRows?: number
  }
}

const RECENT = 6

/** Shows a report from its top. One that the user can't have leaves everything as it is. */
function show(key: string, { from, to, ...filter }: Partial<ReportFilter> = {}) {
  reportKind(CO(), key)
  forgetTyped('rep-')
  Object.assign(S, { repTab: key, repOpen: true, repQ: '', repRows: undefined, rep: { ...S.rep, ...filter } })
  S.repOwn = { ...(from && { from }), ...(to && { to }) }
  for (const box of ['main', 'rep-rows']) document.getElementById(box)?.scrollTo(0, 0)
}

/** Opens a report of the menu. */
export const repTab = action('repTab', { view: 'rep' }, (key: string) => {
  show(key)
  S.repBack = []
  S.repRecent = [key, ...(S.repRecent ?? []).filter(other => other !== key)].slice(0, RECENT)
})

/**
 * Opens a report from another screen. The period stays what the user chose last, but profit begins with the year, and
 * what is owed is told as of today.
 */
export function openFrom(key: string, filter: Partial<ReportFilter>) {
  const { asOf } = reportKind(CO(), key)
  go('rep')
  show(key, { ...(key === 'pl' && periodOf(CO(), 'year')), ...(asOf && { to: today() }), ...filter })
  S.repBack = []
}

/** Follows a row into another report, and remembers the way back. In its own report, it only chooses something. */
export const repInto = action('repInto', { view: 'rep' }, (key: string, filter: Partial<ReportFilter>) => {
  if (key === S.repTab) {
    forgetTyped('rep-')
    return limit(filter)
  }
  const from = { key: S.repTab ?? '', filter: { ...S.rep }, own: { ...S.repOwn } }
  // It is about the same days, but not about those ahead.
  show(key, { ...(!reportKind(CO(), from.key).own && from.own), ...filter })
  S.repBack = [...(S.repBack ?? []), from]
})

export const repBack = action('repBack', { view: 'rep' }, () => {
  const before = S.repBack?.at(-1)
  if (!before) return
  show(before.key)
  // What was chosen since then belongs to the other report.
  Object.assign(S, { rep: before.filter, repOwn: before.own })
  S.repBack = S.repBack?.slice(0, -1)
})

/** Leaves the open report for a part of the screen: the menu where none is named. */
export const repHome = action('repHome', { view: 'rep' }, (tab = 'all') => {
  S.repOpen = false
  S.repHome = tab
})

/** What somebody has chosen for a report. */
export const repChosen = ({ own }: ReportKind): Partial<ReportFilter> => ({ ...S.rep, ...own?.(CO()), ...S.repOwn })

/** What is limited otherwise begins at its first row. A period that somebody chooses is meant for all reports. */
export function limit(changes: Partial<ReportFilter>) {
  const kind = reportKind(CO(), S.repTab ?? '')
  const chosen = { ...repChosen(kind), ...changes }
  const isPeriod = 'from' in changes || 'to' in changes
  const { from, to } = isPeriod ? chosen : (S.rep ?? {})
  const ownDays = (of: Partial<Period> = {}) =>
    Object.fromEntries(Object.keys(kind.own?.(CO()) ?? {}).map(day => [day, of[day as keyof Period]]))
  const shared = ownDays(S.rep)
  S.rep = { ...chosen, from, to, ...shared }
  if (isPeriod) S.repOwn = ownDays(chosen)
  S.repRows = undefined
}

export const repSet = action('repSet', { view: 'rep' }, (key: keyof ReportFilter, value: string | boolean) =>
  limit({ [key]: value }),
)

export const repRange = action('repRange', { view: 'rep' }, (range: PeriodKey) => {
  forgetTyped('rep-')
  S.repRange = range
  limit(periodOf(CO(), range))
})

/** Goes on to the next one that can be chosen, or back. Behind the last comes the first. */
export const repPickStep = action('repPickStep', { view: 'rep' }, (key: string, step: 1 | -1) => {
  const company = CO()
  const { picks = [] } = reportKind(company, S.repTab ?? '')
  const pick = picks.find(pick => pick.key === key)
  if (!pick) return
  const ids = idsOf(company, pick)
  const at = ids.indexOf(filled(company, S.rep ?? {}, picks)[pick.key] ?? '')
  forgetTyped(`rep-${key}`)
  limit({ [key]: ids[(at + step + ids.length) % ids.length] })
})

export const repSeek = action('repSeek', { view: 'rep' }, (text: string) => {
  S.repQ = text
  S.repRows = undefined
  document.getElementById('rep-rows')?.scrollTo(0, 0)
})
