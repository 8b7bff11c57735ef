import { type Access, allOf, currentUser, Refusal, refusal, right } from '../core/access/access'
import type { Company } from '../core/company'
import { derivedFor } from '../core/records/derived'
import { kept } from '../core/records/kept'
import { repOpt } from '../core/settings/docoptions'
import { F } from '../core/settings/features'
import { firstSettings } from '../core/settings/settings'
import { JV_VER } from '../core/store'
import { today } from '../core/values/dates'
import type { Period } from '../core/values/periods'
import { filled, type ReportFilter, type ReportPick } from './filter'
import { type Group, REPORT_GROUPS } from './groups'
import type { Report } from './report'
import { shaped } from './shaping'

declare module '../core/settings/settings' {
  interface Settings {
    /** Keys of reports that the company doesn't want to see anywhere. */
    repHide: string[]
  }
}
firstSettings({ repHide: [] })

/** A kind of report. */
export interface ReportKind extends Pick<Access, 'right' | 'view'> {
  key: string
  group: Group
  title: string
  /** Tells in the menu what it answers. */
  description: string | ((company: Company) => string)
  /** Nobody sees it where the company switched this off. */
  feature?: string
  /** Whether a company needs it, where not all do: it may be known in one country alone. */
  isFor?(company: Company): boolean
  /** What has to be chosen for it. */
  picks?: readonly ReportPick[]
  /** It tells how things stood at the end of one day, `to`, and knows no `from`. */
  asOf?: true
  /**
   * The days that are its own: the first, the last or both. It tells of them until somebody chooses others, and those of
   * all other reports stay as they are.
   */
  own?(company: Company): Partial<Period>
  /** It can be limited to some of the employees: of those who work here, or of all. */
  staff?: 'working' | 'all'
  /** It tells of final salaries, and of drafts where somebody wants to see these, too. */
  drafts?: true
  /** It tells how things stand now, whatever days are chosen. */
  now?: true
  /** Its paper lies on its side, however few columns it has. */
  land?: true
  /** It also follows from the time of day. */
  timed?: true
  /** It tells of other companies, too. */
  wide?: true
  /** It adds up by the day, week, month or year that the user chooses: `grp`. */
  grouped?: true
  /**
   * Follows from the records of the company, the filter and the day, and from nothing else: it is kept until one of
   * these changes.
   */
  build(company: Company, filter: ReportFilter): Report
}

/** For reports that tell what single people were paid: nobody else sees them but who keeps the books. */
export const OF_LEDGERS = { view: ['books', 'payroll'] }

type TitledReport = Report & { title: string }

const kinds = new Map<string, ReportKind>()

/** Adds a report to the menu. It takes the place of an earlier one with its key. */
export const report = (kind: ReportKind) => void kinds.set(kind.key, kind)

/** What the user needs to see a report, and for all that he keeps of it: its columns, its place among the favourites. */
export function reportAccess(key: string): Access {
  const { group, right, view } = kinds.get(key) ?? {}
  return allOf({ view: 'rep' }, { right, view: view ?? REPORT_GROUPS.find(({ title }) => title === group)?.view })
}

const GONE = 'This report is no longer there'

/** Whether a company can have a report: it may still hide it. */
const isThere = (company: Company, { feature, isFor }: ReportKind) =>
  isFor?.(company) !== false && (!feature || F(company, feature))

/** Why the user can't have a report, or nothing when he can. */
function refused(company: Company, kind: ReportKind): string | undefined {
  const { key, title, isFor, right: needed } = kind
  if (isFor?.(company) === false) return GONE
  if (!isThere(company, kind) || company.settings.repHide.includes(key)) return `“${title}” is switched off in Settings`
  if (needed === 'cost' && !right('cost')) return 'Your user cannot see profit & cost reports'
  return refusal(reportAccess(key))
}

/** A report that the user may have. */
export function reportKind(company: Company, key: string): ReportKind {
  const kind = kinds.get(key)
  const reason = kind ? refused(company, kind) : GONE
  if (!kind || reason) throw new Refusal(reason)
  return kind
}

/** What a report answers, in the words of a company. */
export const describe = (company: Company, { description }: ReportKind) =>
  typeof description === 'function' ? description(company) : description

/** What a report is called, whoever asks. */
export const reportName = (key: string) => kinds.get(key)?.title ?? ''

/** Whether the user can have a report: whoever leads to it asks first. */
export const hasReport = (company: Company, key: string) => {
  const kind = kinds.get(key)
  return kind !== undefined && !refused(company, kind)
}

const groupsOf = (isIn: (kind: ReportKind) => boolean) =>
  REPORT_GROUPS.map(group => ({
    ...group,
    reports: [...kinds.values()]
      .filter(kind => kind.group === group.title && isIn(kind))
      .sort((a, b) => placeIn(group.keys, a) - placeIn(group.keys, b)),
  })).filter(({ reports }) => reports.length)

/** The groups of the menu with the reports that the user may have. */
export const reportMenu = (company: Company) => groupsOf(kind => !refused(company, kind))

/** The same with all that the company can have, whether it hides them or not. */
export const reportsOf = (company: Company) => groupsOf(kind => isThere(company, kind))

/** What isn't named in the order comes last. */
const placeIn = (order: readonly string[], { key }: ReportKind) => order.indexOf(key) + 1 || order.length + 1

/** The last report is kept, because it is drawn at every key. The filter comes as a text: the same for the same choices. */
const made = derivedFor(
  (company, kind: ReportKind, filter: string, _time: string): TitledReport => ({
    title: kind.title,
    ...kind.build(company, JSON.parse(filter)),
  }),
)

/** What a report is made for, unless somebody chose something else. */
export function filterFor(company: Company, kind: ReportKind, chosen: Partial<ReportFilter>): ReportFilter {
  const { from, to } = kind.own?.(company) ?? {}
  return filled(company, { ...chosen, from: chosen.from || from, to: chosen.to || to }, kind.picks)
}

/** A report with all its columns. Whoever shows it leaves out those that the user may not see. */
export function wholeReport(company: Company, key: string, chosen: Partial<ReportFilter>): TitledReport {
  const kind = reportKind(company, key)
  const filter = filterFor(company, kind, chosen)
  const minute = new Date().toISOString().slice(0, 16)
  const time = kind.timed ? minute : today()
  return made(company, kind, JSON.stringify(filter), kind.wide ? `${time} ${JV_VER}` : time)
}

const shown = kept<TitledReport>()

/** A report as the user wants it, and without what he may not know. */
export function buildReport(company: Company, key: string, chosen: Partial<ReportFilter> = {}) {
  const whole = wholeReport(company, key, chosen)
  return shown([whole, company.settings.repOpt[key], currentUser()], () => shaped(whole, repOpt(company, key)))
}
