import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { byId, grouped } from '../../core/records/records'
import type { Employee, PayRunRow, TimesheetDay } from '../../core/staff'
import { p2, stepMonth, weekday } from '../../core/values/dates'
import { type Typed, typed } from '../../core/values/html'
import { inOrder, num } from '../../core/values/values'
import { isWeekOff, monthDays } from '../attendance/days'
import { empsForMonth } from '../employees'
import { calcPay } from '../pay/calc'
import { CHANNELS, chOf } from '../pay/channels'
import { isOurHead } from '../pay/components'
import { headsOf } from '../pay/formula'
import { runOf } from '../pay/runs'
import { salaryAt } from '../pay/salaries'
import { statusTxt } from '../status'

// The salary sheet as firms keep it on paper: who is in it, and its columns in their order. The screen, the workbook,
// its upload and the PDF all have them from here.

declare module '../../core/staff' {
  interface PayrollSettings {
    /** The percentage above the last column, which is filled in by hand; and whether somebody chose it. */
    payPct?: number
    _pctSet?: 1
    /** Columns after the time sheet that are shown, and others that are hidden. */
    msShow?: Readonly<Record<string, boolean>>
    msOff?: Readonly<Record<string, true>>
  }
}

/** An employee of the month: his stored row, or what he would get. */
export interface SheetRow {
  id: string
  e: Employee
  r: PayRunRow
  saved: boolean
}

/** Codes are the same however they are spaced: "A 01" and "a01". */
export const codeKey = (code: string) => code.replace(/\s/g, '').toUpperCase()

/** Who has a code, told by its key. */
export const coded = grouped(({ code }: Employee) => [codeKey(code)])

/** Whether somebody left, or his visa was cancelled. */
export const isGone = ({ status }: Employee) => status === 'cancel' || status === 'left'

/** By code, with numbers in their order. Who has none comes later, and who is gone last. */
function inSheetOrder({ e: one }: SheetRow, { e: other }: SheetRow): number {
  const [code, next] = [codeKey(one.code), codeKey(other.code)]
  return (
    Number(isGone(one)) - Number(isGone(other)) ||
    Number(!code) - Number(!next) ||
    code.localeCompare(next, 'en', { numeric: true }) ||
    inOrder(one.name, other.name)
  )
}

export function sheetRows(company: Company, month: string): SheetRow[] {
  const stored = new Map(runOf(company, month)?.rows.map(row => [row.empId, row]))
  const others = [...stored.keys()].flatMap(id => byId(company.employees, id) ?? [])
  return [...new Set([...empsForMonth(company, month), ...others])]
    .map(e => {
      const row = stored.get(e.id)
      return { id: e.id, e, r: row ?? calcPay(company, e, month), saved: row !== undefined }
    })
    .sort(inSheetOrder)
}

/** Codes that more than one of them has. */
export function sameCodes(employees: readonly Pick<Employee, 'code'>[]): ReadonlySet<string> {
  const seen = new Set<string>()
  const twice = employees.flatMap(({ code }) => {
    const key = codeKey(code)
    if (!key || !seen.has(key)) return seen.add(key) && []
    return key
  })
  return new Set(twice)
}

export interface SheetColumn {
  key: string
  name: string
  kind: 'text' | 'count' | 'money'
  value: (row: SheetRow) => string | number
  /** Only users of the payroll see it. */
  pay: boolean
  /** Stands after the time sheet. */
  tail: boolean
}

/** The head of a column on a screen: some are what the company called its own components. */
export const headOf = ({ key, name }: Pick<SheetColumn, 'key' | 'name'>): string | Typed =>
  key.startsWith('h:') && !isOurHead(name) ? typed(name) : name

/** Where the figures of a column come from. */
export const COLUMN_NOTES: Readonly<Record<string, string>> = {
  bal: 'Balance from the employee ledger',
  code: 'Employee code',
  rate: 'Hourly rate of the employee',
  hrs: 'Sum of the time sheet',
  gross: 'WORKING HOURS × HOUR RATE (hourly) · fixed salary (monthly)',
  abs: 'Count of A in the time sheet',
  fine: 'From the absent-days table or typed',
  advDed: 'Advances given this month + old advance recovery',
  ded: 'Other deduction, typed',
  advPay: 'Advance paid now with the salary – added to NET',
  after: 'SALARY AMOUNT − absent − FINES − deductions + earnings − DEDUCTION ADVANCES − SALARY SETTLEMENT',
  net: 'ADVANCE + SALARY AFTER DEDUCTIONS',
  pct: 'Empty column – nothing is added or multiplied',
  inst: 'Monthly advance instalment',
  bonus: 'Typed – added to NET',
  ot: 'Overtime hours × overtime rate – added to NET',
  via: 'Bank / exchange / cash',
}

/** Columns that are added up below all rows. */
export const isSummed = ({ kind, key }: SheetColumn) => kind !== 'text' && key !== 'rate'

export const columnSum = ({ value }: SheetColumn, rows: readonly SheetRow[]) =>
  rows.reduce((sum, row) => sum + num(value(row)), 0)

/** The percentage that the last column is headed with. */
export function msPct({ settings }: Company): number {
  const { payPct = 100, _pctSet } = settings.payroll
  return payPct === 100 && !_pctSet ? 95 : payPct
}

const text = (key: string, name: string, value: SheetColumn['value'], pay = false): SheetColumn => ({
  key,
  name,
  kind: 'text',
  value,
  pay,
  tail: false,
})
const count = (key: string, name: string, value: SheetColumn['value'], pay = false): SheetColumn => ({
  key,
  name,
  kind: 'count',
  value,
  pay,
  tail: false,
})
const money = (key: string, name: string, value: SheetColumn['value'], tail = false): SheetColumn => ({
  key,
  name,
  kind: 'money',
  value,
  pay: true,
  tail,
})

/** Whether the law takes something of a month's salaries. */
const isTaxed = derivedFor((company, month: string) =>
  (runOf(company, month)?.rows ?? empsForMonth(company, month).map(employee => calcPay(company, employee, month))).some(
    ({ statEmp }) => num(statEmp) !== 0,
  ),
)

/** All columns, hidden ones too. A final month has those that it was paid with. */
export function msColsAll(company: Company, month: string): SheetColumn[] {
  const heads = headsOf(company, runOf(company, month))
  const sum = (...amounts: (number | undefined)[]) =>
    moneyRound(
      amounts.reduce((total: number, amount) => total + num(amount), 0),
      9,
    )
  const rate = ({ e }: SheetRow) => {
    const { payType, hourlyRate, dailyRate } = salaryAt(e, month)
    return payType === 'hourly' ? num(hourlyRate) : payType === 'daily' ? num(dailyRate) : ''
  }
  return [
    money('bal', 'Balance', ({ r }) => num(r.prevBal)),
    text('code', 'SPONSOR', ({ e }) => e.code),
    text('name', 'EMPLOYEE NAME', ({ e }) => e.name),
    text('rem', 'REMARKS', ({ e }) => statusTxt(e)),
    text('site', 'W SITE', ({ e }) => e.site ?? ''),
    text('trade', 'TRADE', ({ e }) => e.trade || e.designation),
    count('hrs', 'WORKING HOURS', ({ r }) => sum(r.att?.hours, r.att?.ot)),
    count('rate', 'HOUR RATE', rate, true),
    money('gross', 'SALARY AMOUNT', ({ r }) => num(r.gross)),
    count('abs', 'ABSENT DAYS', ({ r }) => num(r.absDays)),
    money('fine', 'FINES', ({ r }) => num(r.fine)),
    ...heads.map(({ k, n, type }) =>
      money(`h:${k}`, n.toUpperCase() + (type === 'earn' ? ' (+)' : ''), ({ r }) => num(r.heads?.[k])),
    ),
    money('advDed', 'DEDUCTION ADVANCES', ({ r }) => sum(r.advThis, r.advRec)),
    money('ded', 'SALARY SETTLEMENT', ({ r }) => num(r.ded)),
    ...(isTaxed(company, month) ? [money('stat', 'SOCIAL SECURITY & TAX', ({ r }) => num(r.statEmp))] : []),
    money('advPay', 'ADVANCE', ({ r }) => num(r.advPay)),
    money('after', 'SALARY AFTER DEDUCTIONS', ({ r }) => sum(r.afterDed, -num(r.advThis), -num(r.advRec))),
    money('net', 'NET SALARY', ({ r }) => num(r.net)),
    // Both are filled in by hand, on paper.
    text('gap', '', () => ''),
    text('pct', `${msPct(company)}% only for external WPS`, () => '', true),
    money('inst', 'Monthly Advance', ({ e }) => num(e.installment), true),
    money('bonus', 'BONUS (+)', ({ r }) => num(r.bonus), true),
    money('ot', 'OVERTIME PAY (+)', ({ r }) => num(r.otPay), true),
    { ...text('via', 'PAID VIA', ({ e }) => CHANNELS[chOf(e)].name, true), tail: true },
  ]
}

export const MS_TAILK = ['inst', 'bonus', 'ot', 'via']
/** Without these it is no salary sheet. */
export const MS_MUST = ['name', 'net']

export function msShown({ settings }: Company, key: string): boolean {
  const { msShow = {}, msOff = {} } = settings.payroll
  return MS_TAILK.includes(key) ? Boolean(msShow[key]) : MS_MUST.includes(key) || !msOff[key]
}

/** A column of the time sheet. */
export interface SheetDay {
  date: string
  day: number
  /** "Sun"; "—" for a day that the month before doesn't have. */
  week: string
  /** Belongs to the month before. */
  tail: boolean
  /** A weekly off. */
  off: boolean
}

/** The days of a month, after the last ones of the month before. */
export function msDays(company: Company, month: string): SheetDay[] {
  const from = num(company.settings.payroll.tailFrom ?? 25)
  const before = stepMonth(month, -1)
  const daysOf = (month: string, first: number, last: number, tail: boolean) =>
    Array.from({ length: Math.max(0, last - first + 1) }, (_, at): SheetDay => {
      const day = first + at
      const date = `${month}-${p2(day)}`
      const isReal = day <= monthDays(month)
      const week = (isReal && weekday(date).slice(0, 3)) || '—'
      return { date, day, tail, week, off: isReal && isWeekOff(company, date) }
    })
  return [...(from > 0 ? daysOf(before, from, 31, true) : []), ...daysOf(month, 1, monthDays(month), false)]
}

/** What the sheet says of a day: hours, or the code of a day that wasn't worked. */
export function dayValue(day: TimesheetDay | undefined): string | number {
  if (!day?.s) return ''
  return day.s === 'P' ? num(day.h) + num(day.ot) || '' : day.s
}

/** "JUNE" */
export const MON3 = [
  ...['JANUARY', 'FEBRUARY', 'MARCH', 'APRIL', 'MAY', 'JUNE', 'JULY', 'AUGUST', 'SEPTEMBER'],
  ...['OCTOBER', 'NOVEMBER', 'DECEMBER'],
] as const

export const monthName = (month: string) => MON3[Number(month.slice(5)) - 1] ?? ''

/** "JUNE-2026", as files for others say it. */
export const monthOfFile = (month: string) => `${monthName(month)}-${month.slice(0, 4)}`
