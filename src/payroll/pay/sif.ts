/*
 * Turns the rows of a pay run into the text and name of a bank's salary file. Rows with a positive
 * net become one EDR line each, and a closing SCR line sums them up. Problems are collected and
 * returned with the file instead of thrown, so it is made even when something is wrong. Making the
 * lines also fills the total and the issues, so the closing line has to be built after them.
 */
import type { Company } from '../../core/company'
import { ibanOk } from '../../core/money/iban'
import { coinDec, moneyRound } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import type { PayRun } from '../../core/staff'
import { monthEnd, p2, ymd } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { monthDays } from '../attendance/days'

feature('wps', { group: 'People', label: 'UAE WPS salary file' })

/** Something that a bank would refuse, and the field where it is mended: of an employee, or of the company. */
export interface WpsIssue {
  text: string
  /**
   * Left out when the problem lies with the company.
   */
  empId?: string
  field?: 'molId' | 'routing' | 'iban' | 'wpsEmployerId' | 'wpsBankCode'
}

/** The salaries of a month as banks in the UAE take them, with what they would refuse. */
export interface WpsSalaryFile {
  text: string
  fname: string
  issues: WpsIssue[]
  total: number
  count: number
}

/**
 * The pattern spans the whole text, so a space or dash fails it; a missing value counts as blank
 * and fails too.
 */
const digits = (text: string | undefined, count: number) => new RegExp(`^\\d{${count}}$`).test(text ?? '')

/** What is paid for the month itself, and what comes on top of it. */
function partsOf({ net, gross, absentDed }: PayRun['rows'][number], decimals: number) {
  const round = (amount: number) => Math.max(0, moneyRound(amount, decimals))
  // Deductions such as an advance lower the fixed part first, as it can't exceed the net. With net
  // 50, gross 1000 and 1000 off for absence, fixed is 0 and all 50 are variable.
  const fixed = round(Math.min(num(net), num(gross) - num(absentDed)))
  return { fixed, variable: round(num(net) - fixed) }
}

export function wpsBuild(
  company: Company,
  { month, rows }: Pick<PayRun, 'month' | 'rows'>,
  now = new Date(),
): WpsSalaryFile {
  const { wpsEmployerId, wpsBankCode, currency } = company.settings
  const decimals = coinDec(currency)
  const issues: WpsIssue[] = []
  const tell = (text: string, field?: WpsIssue['field'], empId?: string) => issues.push({ text, field, empId })
  if (currency !== 'AED') tell(`The UAE’s banks take salaries in AED, and these are in ${currency}`)
  if (!digits(wpsEmployerId, 13)) tell('Employer MOHRE ID must be 13 digits (Settings → Payroll)', 'wpsEmployerId')
  if (!digits(wpsBankCode, 9)) tell('Employer bank routing code must be 9 digits (Settings → Payroll)', 'wpsBankCode')
  const [first, last] = [`${month}-01`, monthEnd(month)]
  let total = 0
  const lines = rows
    .filter(({ net }) => num(net) > 0)
    .map(row => {
      // A row without a matching employee still gets a line, with blank fields, and its issues
      // carry no id.
      const { name = '', molId = '', routing = '', iban = '', id } = byId(company.employees, row.empId) ?? {}
      if (!digits(molId, 14)) tell(`${name}: MOHRE person ID must be 14 digits`, 'molId', id)
      if (!digits(routing, 9)) tell(`${name}: bank routing / agent ID must be 9 digits`, 'routing', id)
      if (!ibanOk(iban)) tell(`${name}: IBAN is not a valid 23-character UAE IBAN`, 'iban', id)
      const { fixed, variable } = partsOf(row, decimals)
      // Adds the rounded parts, so the total agrees with the amounts printed in the lines.
      total = moneyRound(total + fixed + variable, decimals)
      const amounts = [fixed, variable].map(amount => amount.toFixed(decimals))
      return ['EDR', molId, routing, iban, first, last, monthDays(month), ...amounts, row.att?.U ?? 0]
    })
  const time = p2(now.getHours()) + p2(now.getMinutes())
  const day = ymd(now)
  // The closing line wants the month first: '2026-02' becomes '022026'.
  const [year, number] = month.split('-')
  const head = [
    'SCR',
    wpsEmployerId,
    wpsBankCode,
    day,
    time,
    `${number}${year}`,
    lines.length,
    total.toFixed(decimals),
    currency,
    '',
  ]
  return {
    text: [...lines, head].map(fields => `${fields.join(',')}\r\n`).join(''),
    fname: `${wpsEmployerId || '0'.repeat(13)}${day.replaceAll('-', '').slice(2)}${time}${p2(now.getSeconds())}.SIF`,
    issues,
    total,
    count: lines.length,
  }
}
