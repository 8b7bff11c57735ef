/*
 * Defines the employee columns shared by the export and the upload, and builds the export sheet
 * from them. The list of columns is first cut down to what the user may see, and the heads and
 * rows are then both made from that same cut, which keeps them aligned. The description of changes
 * also takes its labels from here, up to the first “ (”.
 */
import type { Company } from '../../../core/company'
import { priceCell, type Sheet, type SheetRow } from '../../../core/output/sheets'
import type { Employee } from '../../../core/staff'
import { num } from '../../../core/values/values'
import { isPayField } from '../../access'
import { canPay } from '../../employees'
import { CHANNELS, chOf } from '../../pay/channels'
import { statusTxt } from '../../status'

/** The columns in which employees leave and enter the program, in their order. */
export const EMP_COLS = [
  ['code', 'Code'],
  ['name', 'Employee name'],
  ['status', 'Remarks / status (Active, On leave, Cancelled, Left)'],
  ['statusDate', 'Status date'],
  ['site', 'W site'],
  ['trade', 'Trade'],
  ['designation', 'Designation'],
  ['dept', 'Department'],
  ['payType', 'Pay type (hourly / daily / monthly)'],
  ['hourlyRate', 'Hour rate'],
  ['dailyRate', 'Daily rate'],
  ['basic', 'Basic'],
  ['housing', 'Housing'],
  ['transport', 'Transport'],
  ['otherAllow', 'Other allowance'],
  ['installment', 'Monthly advance recovery'],
  ['payChannel', 'Paid via (C3 / Lulu / Bank / Cash)'],
  ['cardNo', 'C3 / Lulu card or account'],
  ['iban', 'IBAN'],
  ['routing', 'Routing / agent ID'],
  ['molId', 'MOHRE person ID'],
  ['wpNo', 'Work permit no'],
  ['c3Id', 'C3 Employee Id'],
  ['emiratesId', 'Emirates ID'],
  ['eidExpiry', 'EID expiry'],
  ['passportNo', 'Passport no'],
  ['passportExpiry', 'Passport expiry'],
  ['visaExpiry', 'Visa expiry'],
  ['sponsor', 'Sponsor'],
  ['nationality', 'Nationality'],
  ['phone', 'Phone'],
  ['phone2', 'WhatsApp'],
  ['joinDate', 'Joining date'],
  ['openBal', 'Opening balance (company owes +, employee owes −)'],
] as const satisfies readonly (readonly [keyof Employee, string])[]

/**
 * Derived from the list above, so a new column widens this type without a second edit.
 */
export type EmpKey = (typeof EMP_COLS)[number][0]

/**
 * Typed as plain strings so that `includes` accepts any column key. A money column missing here
 * would be written as a bare value, without the price format.
 */
export const AMOUNTS: readonly string[] = [
  ...['hourlyRate', 'dailyRate', 'basic', 'housing', 'transport', 'otherAllow', 'installment', 'openBal'],
]

function cellOf(company: Company, employee: Employee, key: EmpKey): SheetRow[number] {
  if (key === 'status') return statusTxt(employee)
  if (key === 'payChannel') return CHANNELS[chOf(employee)].name
  // Zero and missing values both become an empty cell, so a rate of 0 leaves as blank and not as
  // “0”.
  const value = employee[key] || ''
  return AMOUNTS.includes(key) && num(value) ? priceCell(company, value) : value
}

/** All employees of a company, those who left too. */
export function employeeSheet(company: Company): Sheet {
  // Without the right to see pay, its columns are dropped altogether, heads included, instead of
  // being left empty.
  const columns = EMP_COLS.filter(([key]) => canPay() || !isPayField(key))
  const rows = company.employees.map(employee => columns.map(([key]) => cellOf(company, employee, key)))
  return ['Employees', [columns.map(([, name]) => name), ...rows]]
}
