import { ledgerBal } from '../../books/balances'
import type { Company } from '../../core/company'
import { exactly, inCoins } from '../../core/money/money'
import { allBy } from '../../core/records/records'
import { type Employee, isLent, type PayRunRow } from '../../core/staff'
import { daysBetween, monthEnd } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { halfDay, hoursPerDay, monthDays } from '../attendance/days'
import { type AttendanceSummary, attPeriod } from '../attendance/summary'
import { borneBy, statutory, statutorySums } from '../statutory/statutory'
import { fixedPay, headDefault, payHeads } from './components'
import { openCharges, paidAhead, unpaidBy } from './final'
import { addUp, msSgn } from './formula'
import { salaryAt } from './salaries'
import { uniformCharge } from './uniforms'

// What one employee gets for one month, worked out step by step in the order in which a payslip tells it.

declare module '../../core/staff' {
  interface PayRunRow extends PayFigures {}
}

export interface PayFigures {
  /** The days that it is paid for. */
  att?: AttendanceSummary
  absDays?: number
  /** Hours that are paid at the rate of overtime. */
  otHrs?: number
  gross?: number
  absentDed?: number
  otPay?: number
  bonus?: number
  /** What the absent days would cost, where fines don't follow by themselves. */
  fineSug?: number
  dedNote?: string
  /** Amounts of the salary components, by key. */
  heads?: Readonly<Record<string, number>>
  hEarn?: number
  /** Advances of this month: all of them, and what is taken back at once. */
  advGiven?: number
  advThis?: number
  /** What is taken back of older ones. */
  advRec?: number
  /** An advance that is paid out with the salary. */
  advPay?: number
  afterDed?: number
  net?: number
  dRate?: number
  fixed?: number
  /** What the company owed him before; negative when he owed. */
  prevBal?: number
  /** What was typed: names of fields, components as "h:" and their key. */
  ed?: Readonly<Record<string, true>>
  manual?: true
}

/** What somebody typed in place of what would be worked out. */
export interface PayOverride extends Partial<Pick<PayFigures, (typeof TYPED)[number] | (typeof ADDED)[number]>> {
  fine?: number
  ded?: number
  dedNote?: string
  heads?: Readonly<Record<string, number>>
  _ed?: PayFigures['ed']
}

/** Typed figures that take the place of others, and those that are 0 until somebody types them. */
const TYPED = ['gross', 'absDays', 'otHrs', 'advRec', 'advThis'] as const
const ADDED = ['bonus', 'advPay'] as const

const FINE_LADDER_DEF = [0, 0, 100, 180, 300, 375, 450, 525, 600, 675, 750]

/** Whether somebody's overtime is paid for itself. */
export function empOtPaid({ settings }: Company, { otMode, payType }: Employee): boolean {
  if (otMode) return otMode === 'paid'
  return Boolean(payType === 'hourly' ? settings.payroll.hourlyOT : settings.payroll.monthlyOT)
}

const monthBasis = ({ settings }: Company, month?: string) =>
  settings.payroll.dayBasis === 'month' ? (month ? monthDays(month) : 30) : num(settings.payroll.dayBasis) || 30

/** What an hour and a day of somebody's work are worth. */
export function ratesOf(company: Company, employee: Employee, month?: string) {
  const usual = hoursPerDay(company)
  const { payType, hourlyRate, dailyRate, basic } = employee
  if (payType === 'hourly') return { hour: num(hourlyRate), day: num(hourlyRate) * usual }
  if (payType === 'daily') return { hour: num(dailyRate) / usual, day: num(dailyRate) }
  // An hour is worth its share of the basic salary alone, and always of the same number of days.
  return { hour: num(basic) / monthBasis(company) / usual, day: fixedPay(employee) / monthBasis(company, month) }
}

/** How many times the usual rate an hour of overtime is paid. */
export const otMult = ({ settings }: Company) => num(settings.payroll.otMult) || 1.25

export const otRateOf = (company: Company, employee: Employee) =>
  num(employee.otRate) || ratesOf(company, employee).hour * otMult(company)

/** What the company owes an employee at the end of a day; negative when he owes. */
export const empBalance = (company: Company, empId: string, upto?: string, payRun?: string) =>
  exactly(company, 0 - ledgerBal(company, `E:${empId}`, upto, payRun))

/** Fines by the number of absent days, beginning with none. */
export const fineTable = ({ settings }: Company): readonly number[] => settings.payroll.fineLadder ?? FINE_LADDER_DEF

/** More days than the table has are no fine. */
export const fineLadder = (company: Company, days: number) => fineTable(company)[Math.round(days)] ?? 0

/** The share of a month in which somebody was employed. */
function employedPart({ joinDate, leaveDate }: Employee, month: string): number {
  const [first, last] = [`${month}-01`, monthEnd(month)]
  const before = joinDate > first ? daysBetween(first, joinDate) : 0
  const after = leaveDate && leaveDate < last ? daysBetween(leaveDate, last) : 0
  return Math.max(0, monthDays(month) - before - after) / monthDays(month)
}

/** Pay for the month as it was agreed, before anything is added or taken off. */
function grossPay(company: Company, employee: Employee, month: string, att: AttendanceSummary): number {
  const { day } = ratesOf(company, employee, month)
  if (employee.payType === 'hourly')
    return (att.hours + (empOtPaid(company, employee) ? 0 : att.ot)) * num(employee.hourlyRate)
  if (employee.payType === 'daily') return (att.P + att.H * halfDay(company) + att.L + att.S + att.HO) * day
  return fixedPay(employee) * employedPart(employee, month)
}

/** Whether somebody has a monthly salary, and isn't paid by the day or the hour. */
export const isMonthly = ({ payType }: Employee) => payType !== 'daily' && payType !== 'hourly'

/** Days that nobody worked and nobody pays for. */
const absentDays = (company: Company, employee: Employee, { A, U, H }: AttendanceSummary) =>
  isMonthly(employee) ? A + U + H * (1 - halfDay(company)) : A

/** Whether fines for absent days are taken off by themselves. */
const finesFollow = ({ settings }: Company) => ['auto', 'ladder'].includes(settings.payroll.fineMode ?? '')

function suggestedFine(company: Company, { fine }: Employee, { A }: AttendanceSummary, absDays: number): number {
  const { payroll } = company.settings
  return payroll.fineMode === 'ladder' ? fineLadder(company, absDays) : A * (num(fine) || num(payroll.fine))
}

/** The amounts of all components: typed ones, or what each comes to by itself. */
function components(company: Company, employee: Employee, month: string, typed: PayOverride['heads'] = {}) {
  const round = (amount: number) => inCoins(company, amount)
  return Object.fromEntries(
    payHeads(company).map(head => {
      const charge = () => (head.k === 'uniform' ? uniformCharge(company, employee, month) : 0)
      // Whatever its column is called, a uniform lowers the salary.
      const isAdded = () => msSgn(company, `h:${head.k}`) === '+'
      const usual = () => headDefault(company, head, employee, month) ?? (isAdded() ? -charge() : charge())
      return [head.k, round(typed[head.k] ?? usual())]
    }),
  )
}

/**
 * What is taken back of advances: those of this month at once, older ones in instalments, as far as `pay` goes. Salaries
 * that were paid ahead are no debt.
 */
function advances(company: Company, employee: Employee, month: string, pay: number, typed: PayOverride) {
  const prevBal = empBalance(company, employee.id, monthEnd(month), `PR-${month}`)
  const advGiven = allBy(company.empTx, 'empId', employee.id)
    .filter(entry => entry.date.startsWith(month) && isLent(entry) && !entry.noAuto)
    .reduce((sum, { amount }) => sum + num(amount), 0)
  const most = Math.max(0, pay)
  const advThis = typed.advThis ?? (company.settings.payroll.advThisAuto === false ? 0 : Math.min(advGiven, most))
  // The balance holds what he got this month, too.
  const owes = -prevBal - advThis - paidAhead(company, employee.id, month)
  // Fines and the like come off at once, of whatever he is still to get of earlier months.
  const charges = openCharges(company, employee.id, month)
  const charge = charges.length
    ? Math.max(0, Math.min(sumOf(charges), owes + unpaidBy(company, employee.id, month)))
    : 0
  const older = Math.min(Math.max(0, owes - charge), num(employee.installment))
  const advRec = typed.advRec ?? Math.min(charge + older, Math.max(0, most - advThis))
  return { prevBal, advGiven, advThis, advRec, charged: settled(charges, advRec) }
}

const sumOf = (charges: ReturnType<typeof openCharges>) => charges.reduce((sum, [, left]) => sum + left, 0)

/** The part of each charge that an amount pays, the first ones first. */
function settled(charges: ReturnType<typeof openCharges>, amount: number): PayRunRow['charged'] {
  let rest = amount
  const parts = charges.flatMap(([id, left]) => {
    const part = Math.min(left, rest)
    rest -= part
    return part > 0 ? [[id, part] as const] : []
  })
  return parts.length ? Object.fromEntries(parts) : undefined
}

type Earnings = Pick<PayFigures, 'gross' | 'absentDed' | 'otPay' | 'bonus' | 'heads'>

/**
 * Social insurance and salary tax. They look at all that was earned, however the company adds it up, and take no more
 * than `pay` of it.
 */
function byLaw(company: Company, employee: Employee, month: string, pay: number, earnings: Earnings) {
  const { gross, absentDed, otPay, bonus, heads } = earnings
  const own = payHeads(company).reduce(
    (sum, { k, type, taxable }) => sum + (type === 'earn' && taxable ? num(heads?.[k]) : 0),
    0,
  )
  const taxed = inCoins(company, num(gross) - num(absentDed) + num(otPay) + num(bonus) + own)
  return { taxed, ...statutorySums(borneBy(pay, statutory(company, employee, month, taxed))) }
}

/** Works out the salary of one employee for one month. `typed` is what somebody decided otherwise. */
export function calcPay(company: Company, person: Employee, month: string, typed: PayOverride = {}): PayRunRow {
  const round = (amount: number | undefined) => inCoins(company, num(amount))
  const employee = salaryAt(person, month)
  const { payroll } = company.settings
  const att = attPeriod(company, employee, month)
  const dRate = ratesOf(company, employee, month).day

  const gross = round(typed.gross ?? grossPay(company, employee, month, att))
  const absDays = typed.absDays ?? absentDays(company, employee, att)
  // A day may be worth more than its share of a long month, or of one in which he joined.
  const absentDed = round(isMonthly(employee) && payroll.absentDeduct ? Math.min(absDays * dRate, gross) : 0)
  const otHrs = typed.otHrs ?? (empOtPaid(company, employee) ? att.ot : 0)
  const otPay = round(otHrs * otRateOf(company, employee))
  const fineSug = round(suggestedFine(company, employee, att, absDays))
  const fine = round(typed.fine ?? (finesFollow(company) ? fineSug : 0))
  const [bonus, ded, advPay] = [round(typed.bonus), round(typed.ded), round(typed.advPay)]
  const heads = components(company, employee, month, typed.heads)
  const earnings = { gross, absentDed, otPay, bonus, fine, ded, heads }
  const law = byLaw(company, employee, month, addUp(company, earnings).afterDed, earnings)
  const taken = advances(company, employee, month, addUp(company, { ...earnings, ...law }).afterDed, typed)
  const [advThis, advRec] = [round(taken.advThis), round(taken.advRec)]
  const amounts = { ...earnings, ...law, advThis, advRec, advPay }
  return {
    empId: person.id,
    att,
    absDays,
    otHrs,
    fineSug,
    dedNote: typed.dedNote ?? '',
    ...amounts,
    ...addUp(company, amounts),
    advGiven: round(taken.advGiven),
    prevBal: round(taken.prevBal),
    dRate: round(dRate),
    fixed: fixedPay(employee),
    ed: typed._ed ?? {},
    ...(taken.charged && { charged: taken.charged }),
  }
}

/** What was typed into a row, so that it stays when everything else is worked out anew. */
export function rowOv(company: Company, row: PayRunRow): PayOverride {
  const { ed = {}, bonus, advPay, dedNote, fine, heads = {} } = row
  const kept = Object.fromEntries(TYPED.filter(key => ed[key]).map(key => [key, row[key]]))
  // A fine that came with an import stays where fines don't follow by themselves.
  const isGiven = ed.fine || (fine && !finesFollow(company))
  return {
    bonus,
    ded: row.ded,
    advPay,
    dedNote,
    _ed: ed,
    ...kept,
    ...(isGiven && { fine }),
    heads: Object.fromEntries(Object.entries(heads).filter(([key]) => ed[`h:${key}`])),
  }
}

/** A row with one field that somebody typed. */
export function typeInRow(
  company: Company,
  employee: Employee,
  month: string,
  row: PayRunRow,
  key: string,
  value: unknown,
) {
  const ed = { ...row.ed, [key]: true as const }
  const changed = key.startsWith('h:')
    ? { ...row, ed, heads: { ...row.heads, [key.slice(2)]: num(value) } }
    : { ...row, ed, [key]: key === 'dedNote' ? String(value ?? '') : num(value) }
  return { ...calcPay(company, employee, month, rowOv(company, changed)), manual: true as const }
}
