/*
 * Keeps the choice of period and people in the shared screen state S and works out from it what
 * the timesheet shows. The actions write S; xlDates turns the period into a list of days, and
 * xlRows goes from these days and the filters to the employees. The draw functions read the same
 * state back into the tools that call the actions. No list of days or people is stored, so both
 * follow a change of S.
 */
import type { Employee } from '../../core/staff'
import { action, onChange, onInput, VALUE } from '../../core/ui/actions'
import { dayTool, monthTool } from '../../core/ui/list/days'
import { CO, S } from '../../core/ui/state'
import { addDays, monthEnd, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { empsForMonth } from '../employees'
import { daysOfMonth } from './filling'

// Which days and which people the timesheet shows.

const PERIODS = { month: 'Month', week: 'Week', range: 'Dates' } as const

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The month of the timesheet. */
    tsMonth?: string
    /**
     * Unset counts as month.
     */
    xlPer?: keyof typeof PERIODS
    /** The first and the last day where it isn't a month. */
    xlFrom?: string
    xlTo?: string
    /** Which people it shows. */
    xlF?: { dept?: string; site?: string; q?: string }
  }
}

/** A sheet of more days is no help to anybody. */
const MOST = 62

export const tsMonth = () => S.tsMonth || today().slice(0, 7)

export function xlDates(): readonly string[] {
  const month = tsMonth()
  if (!S.xlPer || S.xlPer === 'month') return daysOfMonth(month)
  // Without a first day, week and range start on the first of tsMonth.
  const from = S.xlFrom || `${month}-01`
  // Six more days make a week: from 2026-11-30 it runs to 2026-12-06.
  const to = S.xlPer === 'week' ? addDays(from, 6) : S.xlTo || monthEnd(from)
  // Days written as YYYY-MM-DD compare as text in the order of time. A range longer than MOST is
  // cut after 62 days, and one that ends before it begins gives no days.
  return Array.from({ length: MOST }, (_, days) => addDays(from, days)).filter(date => date <= to)
}

/** Everybody who is paid for one of these days, as far as he was asked for. */
export function xlRows(dates = xlDates()): readonly Employee[] {
  // Pay goes by the month, so 2026-11-30 to 2026-12-01 asks for both 2026-11 and 2026-12, and
  // whoever is in either of them may be shown.
  const months = new Set(dates.map(date => date.slice(0, 7)))
  const paid = new Set([...months].flatMap(month => empsForMonth(CO(), month)))
  const { dept, site, q = '' } = S.xlF ?? {}
  // An empty search is part of any name, so it leaves nobody out.
  const sought = q.trim().toLowerCase()
  return CO().employees.filter(
    employee =>
      paid.has(employee) &&
      (!dept || employee.dept === dept) &&
      (!site || employee.site === site) &&
      `${employee.name} ${employee.code}`.toLowerCase().includes(sought),
  )
}

export const setTsMonth = action('tsMonth', {}, (month: string) => {
  S.tsMonth = month || today().slice(0, 7)
})
const setPeriod = action('xlPer', {}, (period: keyof typeof PERIODS) => {
  S.xlPer = period
})
const setFrom = action('xlFrom', {}, (date: string) => {
  S.xlFrom = date
  // The month follows the first day, since remarks and the state of approval hang on tsMonth.
  // Emptying the date leaves the month as it was.
  if (date) S.tsMonth = date.slice(0, 7)
})
const setTo = action('xlTo', {}, (date: string) => {
  S.xlTo = date
})
const setFilter = action('xlF', {}, (key: 'dept' | 'site' | 'q', text: string) => {
  // The other filters are kept; an empty text lifts the one it is given for.
  S.xlF = { ...S.xlF, [key]: text }
})

/** A month between its neighbours. */
export const drawMonth = (before?: Html): Html => html`
  <span class="row near">
    ${before}
    ${monthTool('tsMonth', tsMonth(), setTsMonth)}
  </span>`

export function drawPeriod(): Html {
  const { xlPer = 'month' } = S
  const dates = xlDates()
  const choice = html`
    <select id="xlPer" aria-label="Period" ${onChange(setPeriod, VALUE as keyof typeof PERIODS)}>
      ${Object.entries(PERIODS).map(([key, name]) => html`<option value="${key}" ${key === xlPer && 'selected'}>${name}</option>`)}
    </select>`
  if (xlPer === 'month') return drawMonth(choice)
  // A week shows no last day, because xlDates derives it from the first.
  return html`
    ${choice}
    ${dayTool('From', 'xlFrom', S.xlFrom || `${tsMonth()}-01`, setFrom)}
    ${xlPer === 'range' && dayTool('To', 'xlTo', S.xlTo || (dates.at(-1) ?? ''), setTo)}`
}

function drawChoice(key: 'dept' | 'site', all: string): Html | false {
  // Taken from all employees, not just those shown, so that choosing one department doesn't take
  // the others off the list.
  const names = [...new Set(CO().employees.map(employee => employee[key] ?? ''))].filter(Boolean)
  return (
    names.length > 0 &&
    html`
      <select id="xl-${key}" aria-label="${all}" ${onChange(setFilter, key, VALUE)}>
        <option value="">${all}</option>
        ${names.map(name => html`<option value="${name}" ${name === S.xlF?.[key] && 'selected'}>${typed(name)}</option>`)}
      </select>`
  )
}

export const drawPeople = (): Html => html`
  ${drawChoice('dept', 'All departments')}
  ${drawChoice('site', 'All sites')}
  <input type="search" class="search" id="xl-q" placeholder="Find employee" aria-label="Find employee" value="${S.xlF?.q}" ${onInput(setFilter, 'q', VALUE)}>`
