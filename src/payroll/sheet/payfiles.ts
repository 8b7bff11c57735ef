/*
 * Lays out two salary files from the rows of the sheet: one for the payroll card, one for the
 * exchange house. Both return a file name and the sheet contents as plain data and write nothing
 * themselves. The card file first makes sure that each row has an id of its own, and throws a
 * Refusal before anything is built. In the other file, cell positions are counted by hand from the
 * rows above the salaries, so header rows, formula, merges and number formats have to change
 * together.
 */
import type { Cell, WriteSheet } from 'hucre'
import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import type { OldSheet } from '../../core/output/sheets'
import type { Employee } from '../../core/staff'
import { groupBy, num } from '../../core/values/values'
import { empGone } from '../employees'
import { chOf } from '../pay/channels'
import { codeKey, monthOfFile, type SheetRow } from './columns'

declare module '../../core/staff' {
  interface PayrollSettings {
    /** Whom the exchange house can ask. */
    lulu?: Readonly<Partial<Record<'person' | 'mobile' | 'tel' | 'email1' | 'email2', string>>>
  }
}

/**
 * An id entered for the employee wins, trimmed; one of spaces alone counts as none. Otherwise the
 * code serves without its spaces, so “a 01” becomes “A01”.
 */
const c3Id = ({ c3Id, code }: Employee) => c3Id?.trim() || codeKey(code)

/** Refuses ids that two people share: their money would go to one card. */
function demandOwnIds(employees: readonly Employee[]) {
  for (const [id, same] of groupBy(employees, c3Id)) {
    const names = same.map(({ name }) => name).join(', ')
    // Asked before the test for shared ids: all who have no id fall into one group under the empty
    // key, and would otherwise be reported as sharing it.
    if (!id) throw new Refusal(`Without a code or a C3 Employee Id: ${names}`)
    if (same.length > 1) throw new Refusal(`The C3 Employee Id ${id} belongs to several people: ${names}`)
  }
}

const C3_FIELDS = ['EmpId', 'Salary', 'VariablePay', 'FromDate', 'ToDate', 'DaysOnLeave', 'EndOfService']
const C3_HEADS = [
  'Employee Id',
  'Total Salary\n(Fixed + Variable)',
  'Variable Pay (Optional)',
  'From Date (dd/mm/yyyy)  (Optional)',
  'To Date (dd/mm/yyyy)  (Optional)',
  'Days On Leave  (Optional)',
  'End Of Service\nBenefits \n(Optional)',
]

/** Salaries for the payroll card, with a list of everybody who has one. */
export function cardSalaryFile(company: Company, month: string, rows: readonly SheetRow[]) {
  demandOwnIds(rows.map(({ e }) => e))
  // Taken from the whole company and not from the rows, so it also names card holders who aren't
  // in this payment. Whoever is gone by the first of the month is left out.
  const holders = company.employees.filter(employee => chOf(employee) === 'c3' && !empGone(employee, `${month}-01`))
  // Fills the first two of the seven columns; the others are headed as optional and stay empty.
  const salaries = rows.map(({ e, r }) => [c3Id(e), String(inCoins(company, num(r.net)))])
  const sheets: OldSheet[] = [
    { name: 'Sheet1', rows: [C3_FIELDS, C3_HEADS, ...salaries], widths: [12, 18, 20, 30, 30, 22, 20] },
    { name: 'Sheet3', rows: [[], ...holders.map(employee => [c3Id(employee), employee.name])], widths: [12, 40] },
  ]
  return { name: `C3-salary-${monthOfFile(month)}.xls`, sheets }
}

const LULU_HEADS = [
  ...['Sr.No', 'NAME OF THE EMPLOYEE', 'WORK PERMIT NO (8 DIGIT NO)', 'PERSONAL NO (14 DIGIT NO)'],
  ...['BANK NAME & ROUTING NO', 'BANK ACCOUNT NO', 'NO OF DAYS ABSENT', "Employee's Net Salary"],
]

/** Salaries that the exchange house pays out. */
export function exchangeHouseFile(company: Company, month: string, rows: readonly SheetRow[]) {
  const { name, wpsEmployerId, payroll, currency } = company.settings
  const { person = '', mobile = '', tel = '', email1 = '', email2 = '' } = payroll.lulu ?? {}
  // The leading null leaves column A empty. Days absent land in column H and the net salary in K;
  // an absence of zero is left blank.
  const salaries = rows.map(({ e, r }, at) => [
    ...[null, at + 1, e.name, num(e.wpNo) || null, num(e.molId) || null, e.routing, e.iban || e.cardNo || ''],
    ...[num(r.att?.A) + num(r.att?.U) || null, null, null, inCoins(company, num(r.net))],
  ])
  // Seven rows stand above the salaries, so this is the index of the total row counted from 0, and
  // also the number of the last salary row counted from 1. With 3 rows it is 10: salaries fill
  // rows 8 to 10, the total stands in row 11, and its formula is SUM(K8:K10).
  const total = 7 + rows.length
  // Counted from 0 with both ends included: span(5, 8, 5, 10) joins I6 to K6, the head above the
  // three payment columns.
  const span = (startRow: number, startCol: number, endRow: number, endCol: number) => ({
    startRow,
    startCol,
    endRow,
    endCol,
  })
  // Excel refuses the characters removed from the sheet's name and allows it 31 characters at
  // most; a name with nothing left becomes “Payroll”.
  const sheet: WriteSheet = {
    name: name.replace(/[\\/?*[\]:]/g, '').slice(0, 31) || 'Payroll',
    rows: [
      [null, name.toUpperCase()],
      [null, `MOL ID No. ${wpsEmployerId ?? ''}`],
      [null, `PAYROLL FOR THE MONTH OF ${monthOfFile(month)}`],
      [null, null, email1],
      [null, null, email2],
      [null, ...LULU_HEADS],
      [...Array(8).fill(null), 'Fixed Portion', 'Variable Portion', 'Total Payment'],
      ...salaries,
      [null, currency === 'AED' ? 'Total in Dirhms' : `Total in ${currency}`],
      [null, null, `CONTACT PERSON -${person}`],
      [null, null, `MOBILE - ${mobile}`],
      [null, null, `TELEPHONE - ${tel}`],
    ],
    cells: new Map<string, Partial<Cell>>([
      [`${total},10`, { formula: `SUM(K8:K${total})` }],
      // Numbers of 14 digits are read whole.
      ...rows.flatMap((_, at) => [3, 4].map(column => [`${7 + at},${column}`, { style: { numFmt: '0' } }] as const)),
    ]),
    merges: [
      ...[0, 1, 2].map(row => span(row, 1, row, 10)),
      ...[1, 2, 3, 4, 5, 6, 7].map(column => span(5, column, 6, column)),
      ...[span(5, 8, 5, 10), span(total, 1, total, 6)],
    ],
    columns: [2, 6, 38, 16, 20, 18, 28, 10, 12, 12, 14].map(width => ({ width })),
  }
  return { name: `Lulu-salary-${monthOfFile(month)}.xlsx`, sheet }
}
