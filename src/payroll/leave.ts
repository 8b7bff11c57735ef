import type { Company } from '../core/company'
import { inCoins, moneyRound } from '../core/money/money'
import { derivedFrom } from '../core/records/derived'
import { allBy } from '../core/records/records'
import type { Employee } from '../core/staff'
import { daysBetween, daysIn, today } from '../core/values/dates'
import { num } from '../core/values/values'
import { attKind } from './attendance/codes'
import { isMonthly, ratesOf } from './pay/calc'
import { salaryAt } from './pay/salaries'
import { countryOf } from './statutory/statutory'

const OFF = ['L', 'S', 'U', 'A']

/** The days on which an employee didn't work: on leave, sick, absent. Lists ask for them several times in each row. */
const daysOff = derivedFrom(
  ({ timesheets }, empId: string) => allBy(timesheets, 'empId', empId),
  (company, empId: string) =>
    allBy(company.timesheets, 'empId', empId).flatMap(({ month, days }) =>
      Object.entries(days)
        .map(([day, { s }]) => ({ date: `${month}-${day}`, kind: attKind(company, s) }))
        .filter(({ kind }) => OFF.includes(kind)),
    ),
)

export interface LeaveBalance {
  /** Days that he may take in the year. */
  ent: number
  L: number
  S: number
  U: number
}

export function leaveInfo(company: Company, employee: Employee, year: string): LeaveBalance {
  const taken = daysOff(company, employee.id).filter(({ date }) => date.startsWith(year))
  const count = (kind: string) => taken.filter(day => day.kind === kind).length
  const first = `${year}-01-01`
  const start = employee.joinDate > first ? employee.joinDate : first
  const part = Math.min(1, Math.max(0, daysIn(start, `${year}-12-31`) / 365))
  const ent = moneyRound(num(company.settings.payroll.leavePerYear ?? 30) * part, 1)
  return { ent, L: count('L'), S: count('S'), U: count('U') }
}

/** Days of wage for each year: for the first years, how many these are, and for later ones. */
type Steps = readonly [first: number, years: number, later: number]

interface GratuityRule {
  law: string
  d: Steps
  /** The most that is due, in days of wage; 0 is no limit. */
  cap: number
  /** Years before anything is due. */
  min: number
  /** For those who are paid by the day or the hour. */
  daily?: { d: Steps; cap: number }
  /** For service up to a day. */
  old?: { until: string; d: Steps }
  note?: string
}

const GRAT_RULES: Readonly<Record<string, GratuityRule>> = {
  AE: { law: 'UAE Decree-Law 33/2021 art. 51', d: [21, 5, 30], cap: 720, min: 1 },
  SA: {
    law: 'Saudi Labour Law art. 84–85',
    d: [15, 5, 30],
    cap: 0,
    min: 0,
    note: 'If the employee resigns: nothing under 2 years, one third for 2–5 years, two thirds for 5–10 years (art. 85).',
  },
  QA: {
    law: 'Qatar Labour Law 14/2004 art. 54',
    d: [21, 99, 21],
    cap: 0,
    min: 1,
    note: 'Three weeks is the minimum – a contract may give more.',
  },
  KW: {
    law: 'Kuwait Labour Law 6/2010 art. 51',
    d: [15, 5, 30],
    cap: 540,
    min: 0,
    daily: { d: [10, 5, 15], cap: 360 },
    note: 'If the employee resigns, art. 53 reduces it (half for 3–5 years, two thirds for 5–10 years).',
  },
  OM: {
    law: 'Oman Labour Law RD 53/2023 art. 61',
    d: [30, 99, 30],
    cap: 0,
    min: 0,
    old: { until: '2023-07-30', d: [15, 3, 30] },
    note: 'Service up to 30 Jul 2023 uses the old rule (15 days for the first 3 years). A savings system for expatriates will replace it.',
  },
  IN: {
    law: 'Payment of Gratuity Act 1972',
    d: [0, 0, 0],
    cap: 0,
    min: 5,
    note: '15/26 × last basic + DA per completed year (more than 6 months = a year), after 5 years, up to ₹20 lakh.',
  },
}

/** The most that is paid in India, in rupees. */
const MOST_IN = 2_000_000

export const gratRule = (company: Company): GratuityRule | undefined => GRAT_RULES[countryOf(company)]

const gratDays = (years: number, [first, limit, later]: Steps) =>
  first * Math.min(years, limit) + later * Math.max(0, years - limit)

/** The daily wage that a gratuity follows. */
const gratDaily = (company: Company, employee: Employee): number =>
  isMonthly(employee) ? num(employee.basic) / 30 : ratesOf(company, employee).day

/** Days without pay, which are no service. */
const gratAbsent = (company: Company, employee: Employee, end: string) =>
  employee.joinDate
    ? daysOff(company, employee.id).filter(
        ({ date, kind }) => (kind === 'A' || kind === 'U') && date >= employee.joinDate && date <= end,
      ).length
    : 0

export interface GratuityEstimate {
  years: number
  amount: number
  daily: number
  absent: number
  law: string
  note: string
  /** The country has no rule. */
  none: boolean
}

/** What somebody gets at the end of his service, when the company ends it. */
export function gratuity(company: Company, person: Employee, upto?: string): GratuityEstimate {
  const end = upto || person.leaveDate || today()
  const employee = salaryAt(person, end.slice(0, 7))
  const round = (amount: number) => inCoins(company, amount)
  const rule = gratRule(company)
  const daily = gratDaily(company, employee)
  const absent = gratAbsent(company, employee, end)
  const { joinDate } = employee
  const years = joinDate ? Math.max(0, daysBetween(joinDate, end) - absent) / 365 : 0
  const isDue = rule && joinDate && daily && years >= rule.min
  const amount = isDue ? amountBy(company, employee, rule, { years, daily, end }) : 0
  const { law = '', note = '' } = rule ?? {}
  return { years, amount: round(amount), daily: round(daily), absent, law, note, none: !rule }
}

function amountBy(
  company: Company,
  employee: Employee,
  { d, cap, daily: forDaily, old }: GratuityRule,
  { years, daily, end }: { years: number; daily: number; end: string },
): number {
  const { basic, joinDate } = employee
  if (countryOf(company) === 'IN') {
    const whole = Math.floor(years) + ((years % 1) * 12 > 6 ? 1 : 0)
    return Math.min(MOST_IN, ((isMonthly(employee) ? num(basic) : daily * 26) * 15 * whole) / 26)
  }
  if (old && joinDate <= old.until) {
    const before = Math.max(0, daysBetween(joinDate, end < old.until ? end : old.until)) / 365
    return daily * (gratDays(before, old.d) + d[0] * Math.max(0, years - before))
  }
  const rule = !isMonthly(employee) && forDaily ? forDaily : { d, cap }
  const amount = daily * gratDays(years, rule.d)
  return rule.cap ? Math.min(amount, rule.cap * daily) : amount
}
