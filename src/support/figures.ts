/*
 * Works out how the support tickets created within a span of days were handled, and lays the
 * figures out as a report by category. `createdIn` picks the tickets and `figuresOf` measures any
 * set of them, so report rows, total and `tkStats` follow the same rules. The total is measured
 * over all tickets again instead of being combined from the rows, because averages of unequal
 * groups can't simply be averaged.
 */
import type { Company } from '../core/company'
import { fdate, ymd } from '../core/values/dates'
import { groupBy } from '../core/values/values'
import { type Cell, numbers, type Report, texts } from '../reports/report'
import { report } from '../reports/reports'
import { isSolved, type SupportTicket, tkLate } from './tickets'

const HOUR = 3_600_000
/** In place of a category. */
const NONE = '(none)'

/** Nothing where there is nothing to go by: that isn't 0. */
const average = (values: readonly number[]) =>
  values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : undefined

/** How long it took from the first call on average, among those where it has happened. */
const hoursTo = (tickets: readonly SupportTicket[], moment: 'firstReply' | 'resolved') =>
  average(tickets.flatMap(({ created, [moment]: end }) => (end ? (Date.parse(end) - Date.parse(created)) / HOUR : [])))

/**
 * Tickets without a score drop out of the satisfaction figures but still count in `n`. Scores of
 * 5, 4 and 2 give a `rated` of 3 and a `happy` of about 67.
 */
function figuresOf(tickets: readonly SupportTicket[]) {
  const scores = tickets.flatMap(({ csat }) => csat?.score ?? [])
  return {
    n: tickets.length,
    open: tickets.filter(ticket => !isSolved(ticket)).length,
    late: tickets.filter(tkLate).length,
    firstH: hoursTo(tickets, 'firstReply'),
    resH: hoursTo(tickets, 'resolved'),
    csat: average(scores),
    rated: scores.length,
    /** Those who gave 4 or 5, in percent. */
    happy: average(scores.map(score => (score >= 4 ? 100 : 0))),
    reopened: tickets.filter(({ reopened }) => reopened).length,
  }
}

/** Days are those of this computer's calendar, as everybody reads them in the list. */
function createdIn({ tickets2 }: Company, from: string, to: string) {
  // Both end days are included. Days are compared as text, which relies on `ymd` and the bounds
  // sharing one year-first form.
  return tickets2.filter(({ created }) => {
    const day = ymd(Date.parse(created))
    return from <= day && day <= to
  })
}

/** How tickets of some days were answered and solved. */
export const tkStats = (company: Company, from: string, to: string) => figuresOf(createdIn(company, from, to))

/**
 * Passes undefined through, so a missing average doesn't turn into a number. 3.46 becomes 3.5.
 */
const rounded = (value: number | undefined, decimals = 1) =>
  value === undefined ? undefined : Number(value.toFixed(decimals))

/**
 * The cells must stay in the order of `cols` in `ticketsByCategory`. `decimals` affects the
 * satisfaction only; hours keep one decimal.
 */
const cellsOf = (name: string, tickets: readonly SupportTicket[], decimals?: number): Cell[] => {
  const { n, open, late, firstH, resH, csat, reopened } = figuresOf(tickets)
  return [name, n, open, late, rounded(firstH), rounded(resH), rounded(csat, decimals), reopened]
}

function ticketsByCategory(company: Company, { from, to }: { from: string; to: string }): Report {
  const tickets = createdIn(company, from, to)
  // `happy` is undefined when nobody rated; the note then takes its other wording, so the 0 is
  // never shown.
  const { rated, happy = 0 } = figuresOf(tickets)
  return {
    title: `Support tickets · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...texts('Category'),
      ...numbers('Tickets', 'Not solved', 'Past target', 'First reply (avg h)', 'Solved in (avg h)'),
      ...numbers('Satisfaction (1–5)', 'Reopened'),
    ],
    rows: [...groupBy(tickets, ({ cat }) => cat || NONE)].map(([cat, own]) => ({
      cells: cellsOf(cat, own),
      ...(cat === NONE && { words: true as const }),
    })),
    foot: cellsOf('Total', tickets, 2),
    note: rated ? `${rated} rated · ${happy.toFixed(0)}% gave 4 or 5 stars (CSAT).` : 'No ratings yet.',
  }
}

export function install() {
  report({
    key: 'tkrep',
    group: 'Sales',
    title: 'Support tickets & satisfaction',
    description: 'Tickets by category, response and solve times, satisfaction',
    feature: 'support',
    view: 'support',
    timed: true,
    build: ticketsByCategory,
  })
}
