/*
 * Gathers what one employee may see of himself into a single plain object: his balance, recent
 * months with attendance and pay, ledger, uniforms and document dates. empSnapshot is the way in.
 * It asks monthOf for each recent month, which in turn asks payOf for the pay, and ledgerOf for
 * the account. The code here only reads the company and works out everything as of today, so two
 * calls on different days can differ.
 */
import { ledgerRows } from '../../books/statements'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import type { Employee } from '../../core/staff'
import { addMonths, fdate, monthEnd, stepMonth, today } from '../../core/values/dates'
import { num, r2 } from '../../core/values/values'
import { isEmployedOn, tsRec } from '../../payroll/attendance/days'
import { type AttendanceSummary, attSummary } from '../../payroll/attendance/summary'
import { empBalance } from '../../payroll/pay/calc'
import { finalRow, paidOf } from '../../payroll/pay/final'
import { headsOf } from '../../payroll/pay/formula'
import { runOf, runState } from '../../payroll/pay/runs'
import { uniformDue } from '../../payroll/pay/uniforms'
import { statusTxt } from '../../payroll/status'
import './settings'

// What an employee sees of himself on his phone. The names of the fields are those that the employee app knows.

export interface EmployeeAppSnapshot {
  code: string
  name: string
  designation: string
  trade: string
  site: string
  status: string
  join: string
  currency: string
  /** What the company owes him; below zero he owes. */
  balance: number
  /** The newest first. */
  months: AppMonth[]
  /**
   * Credit stands before debit here, the other way round than in the rows it is made from.
   */
  ledger: [date: string, type: string, text: string, credit: number, debit: number, balance: number][]
  uniforms: { date: string; qty: number; amount: number; note: string }[]
  uniformNext: string
  uniformDue: boolean
  visa: string
  eid: string
  passport: string
  updated: string
  msg: string
}

interface AppMonth {
  ym: string
  att: AttendanceSummary
  /** By day of the month: "P10" is ten hours of work. */
  days: Record<string, string>
  /** Nothing while the month isn't final. */
  pay: AppPay | null
}

/**
 * The figures come from the list below, so a name added there becomes part of the type and of the
 * snapshot together.
 */
interface AppPay extends Record<(typeof FIGURES)[number], number> {
  heads: Record<string, number>
  dedNote: string
  advRec: number
  status: string
  paid: number
}

const FIGURES = ['gross', 'absentDed', 'otPay', 'bonus', 'fine', 'ded', 'net'] as const
const MONTHS = 6
const ROWS = 40

/** By which code he signs in. */
export const appCode = ({ code, id }: Employee) => code.trim().toUpperCase() || id

/**
 * Gives null when the month has no run or finalRow finds nothing for him, which keeps unfinished
 * pay off the phone.
 */
function payOf(company: Company, empId: string, month: string): AppPay | null {
  const run = runOf(company, month)
  const row = run && finalRow(company, empId, month)
  if (!row) return null
  // Heads are sent under their name n instead of their key k. Should two heads bear the same name,
  // the later one that isn't zero wins.
  const heads = headsOf(company, run).map(({ k, n }) => [n, num(row.heads?.[k])] as const)
  const figures = Object.fromEntries(FIGURES.map(key => [key, num(row[key])])) as Pick<AppPay, (typeof FIGURES)[number]>
  return {
    ...figures,
    heads: Object.fromEntries(heads.filter(([, amount]) => amount)),
    dedNote: row.dedNote ?? '',
    advRec: inCoins(company, num(row.advThis) + num(row.advRec)),
    status: runState(company, run),
    paid: inCoins(company, paidOf(company, run, empId)),
  }
}

/**
 * Returns a list of one month or none, so that flatMap in empSnapshot drops months with neither
 * marked attendance nor final pay.
 */
function monthOf(company: Company, employee: Employee, ym: string): AppMonth[] {
  const att = attSummary(company, employee, ym)
  const pay = payOf(company, employee.id, ym)
  if (!att.marked && !pay) return []
  // Days without a status, or on which he wasn't employed, are left out. A present day with 8
  // hours and 2 of overtime becomes "P10"; with no hours it is a bare "P".
  const days = Object.entries(tsRec(company, employee.id, ym)?.days ?? {})
    .filter(([day, { s }]) => s && isEmployedOn(employee, `${ym}-${day}`))
    .map(([day, { s, h, ot }]) => [day, s === 'P' ? `P${r2(num(h) + num(ot)) || ''}` : s])
  return [{ ym, att, days: Object.fromEntries(days), pay }]
}

function ledgerOf(company: Company, { id }: Employee): EmployeeAppSnapshot['ledger'] {
  // Salaries are booked at the end of their month, but often paid before.
  const rows = ledgerRows(company, `E:${id}`, addMonths(today(), -12), monthEnd(today()))
  const round = (amount: number) => inCoins(company, amount)
  // Cutting off older rows doesn't disturb the balances, as each row already carries its own. The
  // sign is turned to his point of view: a balance of -157.5 in the books is 157.5 in his favour.
  // Taking it from 0 also avoids a negative zero.
  return rows
    .slice(-ROWS)
    .map(({ date, type, particulars, dr, cr, balance }) => [
      fdate(company, date),
      type,
      particulars,
      round(cr),
      round(dr),
      round(0 - balance),
    ])
}

/**
 * Counts back from the current month: in June 2026 the six candidates run from 2026-06 to 2026-01,
 * before empty ones drop out.
 */
export function empSnapshot(company: Company, employee: Employee): EmployeeAppSnapshot {
  const { id, name, designation, trade = '', site = '', joinDate, visaExpiry, eidExpiry, passportExpiry } = employee
  const month = today().slice(0, 7)
  const { next, due } = uniformDue(company, employee, month)
  return {
    ...{ code: appCode(employee), name, designation, trade, site },
    ...{ status: statusTxt(employee), join: joinDate, currency: company.settings.currency },
    balance: inCoins(company, empBalance(company, id)),
    months: Array.from({ length: MONTHS }, (_, back) => stepMonth(month, -back)).flatMap(ym =>
      monthOf(company, employee, ym),
    ),
    ledger: ledgerOf(company, employee),
    uniforms: (employee.uniforms ?? []).map(({ date, qty, amount, note = '' }) => ({
      ...{ date, note },
      ...{ qty: num(qty), amount: num(amount) },
    })),
    uniformNext: next,
    uniformDue: due,
    ...{ visa: visaExpiry, eid: eidExpiry, passport: passportExpiry },
    updated: new Date().toISOString(),
    msg: company.settings.empApp.notice,
  }
}
