import { idOf } from '../../books/group/group'
import { newTask } from '../../calendar/tasks'
import { byItself, currentUser } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { put } from '../../core/records/records'
import { chooseMeta, META_LOCAL, ST } from '../../core/store'
import { addDays, addMonths, monthStart, today, weekStart } from '../../core/values/dates'
import { type Period, periodOf } from '../../core/values/periods'
import { gid } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import { during } from '../periods'
import { reportName } from '../reports'

export const SCHED_EVERY = { weekly: 'Every Monday', monthly: '1st of every month', daily: 'Every day' } as const

export const SCHED_PER = {
  lw: 'Last week',
  lm: 'Last month',
  mtd: 'Month to date',
  ytd: 'Year to date',
  yd: 'Yesterday',
} as const

export const SCHED_FMT = { pdf: 'PDF', xlsx: 'Excel', csv: 'CSV' } as const

export interface ScheduleChoice {
  every: keyof typeof SCHED_EVERY
  per: keyof typeof SCHED_PER
  fmt: keyof typeof SCHED_FMT
}

/** The days of a report that waits for somebody. It is made when it is opened. */
export interface PreparedReport extends Period {
  on: string
}

/** A report that is prepared again and again. It stays on this computer. */
export interface ReportSchedule extends ScheduleChoice {
  id: string
  /** Its key, and what else it is limited to. */
  tab: string
  filter: Partial<ReportFilter>
  /** Who wants it; empty for everyone. */
  user: string
  created: string
  /** The newest first. */
  ready: readonly PreparedReport[]
  /** When it was prepared last. */
  last?: string
}

declare module '../../core/store' {
  interface StoreMeta {
    /** By company. */
    readonly repSched?: Readonly<Record<string, readonly ReportSchedule[]>>
  }
}
declare module '../../calendar/tasks' {
  interface Task {
    /** The schedule whose report is ready. */
    sched?: string
  }
}
META_LOCAL.push('repSched')

export const schedList = (company: Company): readonly ReportSchedule[] => ST.meta.repSched?.[idOf(company)] ?? []

const setSchedules = (company: Company, schedules: readonly ReportSchedule[]) =>
  chooseMeta({ repSched: { ...ST.meta.repSched, [idOf(company)]: schedules } })

export function addSchedule(
  company: Company,
  tab: string,
  choice: ScheduleChoice,
  { from: _, to: __, ...filter }: Partial<ReportFilter>,
): ReportSchedule {
  const user = currentUser()?.id ?? ''
  const schedule = { ...choice, id: `rs${gid()}`, tab, filter, user, created: today(), ready: [] }
  setSchedules(company, [...schedList(company), schedule])
  audit(company, 'Report scheduled', `${reportName(tab)} · ${SCHED_EVERY[choice.every]}`)
  return schedule
}

export const deleteSchedule = (company: Company, id: string) =>
  setSchedules(
    company,
    schedList(company).filter(schedule => schedule.id !== id),
  )

/** The first day on which something falls, from a day on. */
const FALLS_ON = {
  daily: (day: string) => day,
  weekly: (day: string) => weekStart(addDays(day, 6)),
  monthly: (day: string) => (day === monthStart(day) ? day : addMonths(monthStart(day), 1)),
}

/** The day on which it is prepared next. */
export const schedNext = ({ every, created, last }: Pick<ReportSchedule, 'every' | 'created' | 'last'>): string =>
  FALLS_ON[every](last ? addDays(last, 1) : created)

/** The days that it tells of when it is prepared on a day. Years are those of the books. */
export function schedPeriod(company: Company, per: ReportSchedule['per'], on: string): Period {
  const yesterday = addDays(on, -1)
  switch (per) {
    case 'yd':
      return { from: yesterday, to: yesterday }
    case 'lw':
      return { from: addDays(weekStart(on), -7), to: addDays(weekStart(on), -1) }
    case 'lm':
      return periodOf(company, 'last', on)
    case 'mtd':
      return { from: monthStart(on), to: on === monthStart(on) ? on : yesterday }
    case 'ytd':
      return periodOf(company, 'year', on)
  }
}

/** So many are prepared at once after a long time, and so many are kept. */
const [AT_ONCE, KEPT] = [60, 12]

/** Prepares what is due, and puts a reminder on the list of whoever wants it. Answers how many there are. */
export function schedRun(company: Company, now = today()): number {
  let count = 0
  const schedules = schedList(company).map(schedule => {
    const made: PreparedReport[] = []
    for (let on = schedNext(schedule); on <= now && made.length < AT_ONCE; on = schedNext({ ...schedule, last: on }))
      made.unshift({ on, ...schedPeriod(company, schedule.per, on) })
    const [newest, first] = [made[0], made.at(-1)]
    if (!newest || !first) return schedule
    count += made.length
    const title = `Report ready: ${reportName(schedule.tab)} (${during(company, first)})`
    byItself(() => put(company, 'tasks', { ...newTask(title, first.on), user: schedule.user, sched: schedule.id }))
    return { ...schedule, last: newest.on, ready: [...made, ...schedule.ready].slice(0, KEPT) }
  })
  if (count) setSchedules(company, schedules)
  return count
}
