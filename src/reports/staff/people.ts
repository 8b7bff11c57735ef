/*
 * Builds the HR reports on hiring, reviews, training and expense claims straight from the
 * company's records, without touching pay runs or the books. Hiring and reviews show the present
 * state and take no period; training and claims keep to the filter's dates and name them in their
 * titles. Each row links to the record behind it. install hands the builders to the report list.
 */
import type { Company } from '../../core/company'
import { allBy, byId } from '../../core/records/records'
import { daysBetween, fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { type Applicant, HIRE_STAGES } from '../../people/hiring/hiring'
import { revWord } from '../../people/reviews/reviews'
import type { ReportFilter } from '../filter'
import { inRange } from '../periods'
import { amounts, codes, dates, numbers, type Report, type ReportRow, states, texts, totals } from '../report'
import { report } from '../reports'
import { shortTerms, terms } from './staff'

// What HR does besides days and pay: who was hired, reviewed and taught, and who claimed what.

const nameOf = (company: Company, { empId }: { empId: string }) => byId(company.employees, empId)?.name ?? '?'
const titled = (company: Company, title: string, { from, to }: ReportFilter) =>
  `${title} · ${fdate(company, from)} – ${fdate(company, to)}`

/** How long it took on average until somebody was found. */
function daysToHire(opened: string, applicants: readonly Applicant[]): number | undefined {
  // Only applicants who are at Hired now are counted, by the first day their history shows that
  // stage. A missing day, or one before the opening, yields an empty list that flatMap removes,
  // while a hire on the opening day stays in as 0.
  const days = applicants.flatMap(({ stage, hist }) => {
    const day = stage === 'Hired' ? hist.find(({ s }) => s === 'Hired')?.d : undefined
    return day && day >= opened ? daysBetween(opened, day) : []
  })
  // Hires after 10 and 15 days average 12.5 and show as 13. With no hires the cell stays blank,
  // which keeps it apart from a true 0 and avoids dividing by zero.
  return days.length ? Math.round(days.reduce((sum, count) => sum + count, 0) / days.length) : undefined
}

function hiring(company: Company): Report {
  // The first stage gets no column, but its applicants still count in the total: of 5 applicants
  // with 2 at that stage, the stage columns add up to 3. The same list makes the counts and the
  // column labels, so both stay in step.
  const stages = HIRE_STAGES.slice(1)
  const rows = company.jobs.map(({ id, title, dept, opened }): ReportRow => {
    const applicants = allBy(company.applicants, 'jobId', id)
    const counts = stages.map(stage => applicants.filter(applicant => applicant.stage === stage).length)
    return {
      cells: [title, dept, opened, applicants.length, ...counts, daysToHire(opened, applicants)],
      link: { of: 'jobs', id },
    }
  })
  return {
    cols: [
      { label: 'Opening', whole: 'Job opening' },
      ...texts('Department'),
      ...dates('Opened'),
      ...numbers('Applicants', ...stages, 'Days to hire'),
    ],
    rows,
  }
}

function reviews(company: Company): Report {
  const found = company.reviews.filter(({ status }) => status !== 'draft')
  // Reviews without a score are listed but left out of the average, so 4, 5 and one unscored give
  // 4.50. If none has a score, the note is omitted.
  const scores = found.flatMap(({ overall }) => overall ?? [])
  return {
    cols: [
      ...texts('Employee'),
      ...codes('Period'),
      ...numbers('Overall (1–5)'),
      ...terms('Result'),
      ...shortTerms('Acknowledged'),
    ],
    rows: found.map(review => {
      const { id, period, overall, status } = review
      const isRead = status === 'acknowledged' ? 'Yes' : 'No'
      return {
        cells: [nameOf(company, review), period, overall, revWord(overall), isRead],
        link: { of: 'reviews', id },
      }
    }),
    note: scores.length
      ? `Average ${(scores.reduce((sum, score) => sum + score, 0) / scores.length).toFixed(2)}`
      : undefined,
  }
}

function training(company: Company, filter: ReportFilter): Report {
  const rows = company.trainings
    .filter(({ date }) => inRange(date, filter))
    .map((record): ReportRow => {
      // Hours and cost pass through num, so a course without them shows 0 and adds nothing to the
      // foot.
      const { id, course, provider, date, hours, cost, expires, result } = record
      return {
        cells: [nameOf(company, record), course, provider, date, num(hours), num(cost), expires, result],
        link: { of: 'trainings', id },
      }
    })
  return {
    title: titled(company, 'Training', filter),
    cols: [
      ...texts('Employee', 'Course', 'Provider'),
      ...dates('Date'),
      ...numbers('Hours'),
      ...amounts('Cost'),
      ...dates('Expires'),
      ...shortTerms('Result'),
    ],
    rows,
    foot: totals(rows, [4, 5]),
  }
}

function claims(company: Company, filter: ReportFilter): Report {
  // A claim without a submission date is placed by the day it was created. The cell below uses the
  // same fallback, so the date shown is the one that the period was checked against.
  const rows = company.claims
    .filter(({ status, submitted, created }) => status !== 'draft' && inRange(submitted ?? created, filter))
    .map((claim): ReportRow => {
      const { id, no, purpose, submitted, created, total, status, decided } = claim
      // Drafts are gone by now, and whatever is neither submitted nor approved reads Rejected. A
      // further status would need its own case here.
      const state = status === 'submitted' ? 'Waiting' : status === 'approved' ? 'Approved' : 'Rejected'
      return {
        cells: [no, nameOf(company, claim), purpose, submitted ?? created, total, state, decided?.by],
        link: { of: 'claims', id },
      }
    })
  return {
    title: titled(company, 'Expense claims', filter),
    cols: [
      ...codes('No.'),
      ...texts('Employee', 'Purpose'),
      ...dates('Submitted'),
      ...amounts('Total'),
      ...states('Status'),
      ...texts('Decided by'),
    ],
    rows,
    foot: totals(rows, [4]),
  }
}

export function install() {
  // Shared by the four reports; the first two add now, as their builders ignore the period.
  const HR = { group: 'HR reports', feature: 'hr' } as const
  report({
    ...HR,
    key: 'hirerep',
    title: 'Recruitment',
    description: 'Openings, applicants by stage, days to hire',
    now: true,
    build: hiring,
  })
  report({
    ...HR,
    key: 'revrep',
    title: 'Performance reviews',
    description: 'Review scores and acknowledgement',
    now: true,
    build: reviews,
  })
  report({
    ...HR,
    key: 'trainrep',
    title: 'Training',
    description: 'Courses, hours, cost and expiry',
    build: training,
  })
  report({
    ...HR,
    key: 'claimrep',
    title: 'Expense claims',
    description: 'Employee expense claims and their approval',
    view: ['hr', 'exp', 'payroll'],
    build: claims,
  })
}
