/*
 * Describes three imports of employee records (whole employees, job details, bank details) as
 * lists of fields, and decides what a checked row would do. Each kind offers its fields, fills a
 * template with the people there already, and checks one row at a time. A check finds the
 * employee, compares the given values with his record, and notes the outcome in the row as act,
 * warnings, errors and proposed changes. Nothing is written to the company here; the row only
 * carries the proposal on. The order of fields matters, as filled cells are matched to them by
 * position.
 */
import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import { inEmirates, inGulf } from '../../../core/money/region'
import type { Cell } from '../../../core/output/sheets'
import { grouped } from '../../../core/records/records'
import type { Employee } from '../../../core/staff'
import { num } from '../../../core/values/values'
import { migNorm } from '../../../imports/cells'
import { toChange } from '../../../payroll/access'
import { isOfSalary, newEmployee, usualPayType } from '../../../payroll/employees'
import { idCard } from '../../../payroll/papers'
import { CHANNELS } from '../../../payroll/pay/channels'
import { codeKey } from '../../../payroll/sheet/columns'
import { EMP_STATUS } from '../../../payroll/status'
import type { ImportField, Value } from '../fields'
import { CODE, here, type ImportKind, type ImportRow, knownBy, WHO, whoIs } from './kind'

/**
 * From the key kept in a record to the words seen in the file: a record with "daily" shows "Daily"
 * in the template.
 */
export const PAY_TYPES = { monthly: 'Monthly', daily: 'Daily', hourly: 'Hourly' }
const OVERTIME = { none: 'Not paid separately', paid: 'Paid at overtime rate' }
const VIA = Object.fromEntries(Object.entries(CHANNELS).map(([key, { name }]) => [key, name]))

/**
 * Used by both the employee import and the one for departments, so a field added here appears in
 * both templates.
 */
const JOB: readonly ImportField[] = [
  { key: 'designation', name: 'Designation' },
  { key: 'dept', name: 'Department' },
  { key: 'site', name: 'Site' },
  { key: 'trade', name: 'Trade' },
]

export const AMOUNTS: readonly ImportField[] = [
  { key: 'basic', name: 'Basic salary', kind: 'number', also: ['Basic'] },
  { key: 'housing', name: 'Housing', kind: 'number' },
  { key: 'transport', name: 'Transport', kind: 'number' },
  { key: 'otherAllow', name: 'Other allowance', kind: 'number', also: ['Other', 'Other allow'] },
  { key: 'dailyRate', name: 'Daily rate', kind: 'number' },
  { key: 'hourlyRate', name: 'Hourly rate', kind: 'number' },
]
export const OT_RATE: ImportField = { key: 'otRate', name: 'Overtime rate', kind: 'number' }

/** How somebody is paid. Some numbers are only known in the Emirates. */
const account = (company: Company, iban?: 'iban'): ImportField[] => [
  {
    key: 'payChannel',
    name: 'Salary paid through',
    kind: 'choice',
    options: VIA,
    also: ['Paid through', 'Channel', 'Payment method'],
  },
  {
    key: 'iban',
    name: inGulf(company) ? 'IBAN' : 'IBAN or account no',
    kind: inGulf(company) ? iban : undefined,
    also: ['IBAN', 'Account', 'Account no', 'Bank account'],
  },
  { key: 'routing', name: 'Bank routing no' },
  { key: 'cardNo', name: 'C3 / Lulu card no' },
  ...permits(company),
]

/**
 * The work permit number is offered everywhere; the two around it only for a company in the
 * Emirates.
 */
const permits = (company: Company): ImportField[] => [
  ...(inEmirates(company) ? [{ key: 'c3Id', name: 'C3 employee id' }] : []),
  { key: 'wpNo', name: 'Work permit no' },
  ...(inEmirates(company) ? [{ key: 'molId', name: 'MOL personal no' }] : []),
]

const fieldsOfEmployee = (company: Company): ImportField[] => [
  CODE,
  { key: 'name', name: 'Name', also: ['Employee name', 'Full name'] },
  ...JOB,
  { key: 'phone', name: 'Phone' },
  { key: 'email', name: 'Email' },
  { key: 'nationality', name: 'Nationality' },
  { key: 'joinDate', name: 'Joining date', kind: 'date' },
  { key: 'status', name: 'Status', kind: 'choice', options: EMP_STATUS },
  { key: 'payType', name: 'Pay type', kind: 'choice', options: PAY_TYPES },
  ...AMOUNTS,
  { key: 'otMode', name: 'Overtime', kind: 'choice', options: OVERTIME },
  OT_RATE,
  ...account(company),
  { key: 'emiratesId', name: idCard(company) },
  { key: 'eidExpiry', name: `${idCard(company)} expiry`, kind: 'date' },
  { key: 'passportNo', name: 'Passport no' },
  { key: 'passportExpiry', name: 'Passport expiry', kind: 'date' },
  { key: 'visaExpiry', name: 'Visa expiry', kind: 'date' },
]

/** What an employee has in a column of his template. */
function cellOf(employee: Employee, { key, kind, options }: ImportField): Cell {
  // This key is no property of an employee, so it has to be answered before the lookup below.
  if (key === '_name') return employee.name
  const value = employee[key as keyof Employee] as Cell
  // Choices are written as their words, not as the stored key. A stored value that isn't among the
  // options gives undefined, which ends as an empty cell.
  if (options) return options[String(value)]
  if (kind === 'date') return value ? new Date(String(value)) : null
  // A zero is written as an empty cell: housing of 0 shows nothing, and housing of 500 shows 500.
  return kind === 'number' ? num(value) || null : value
}

/**
 * One row for each employee from here(), with cells in the order of the fields. Whoever calls it
 * has to pass the very list that makes the column heads, or values land under the wrong names.
 */
const filled = (company: Company, fields: readonly ImportField[]) =>
  here(company).map(employee => fields.map(field => cellOf(employee, field)))

/**
 * The type of the given value decides how to compare. A number is held against the record's value
 * as read by num, so a stored "500" equals a given 500; anything else is compared as text, where a
 * missing value counts as empty.
 */
const isOther = (employee: Employee, key: string, value: Value) =>
  typeof value === 'number'
    ? num(employee[key as keyof Employee]) !== value
    : String(employee[key as keyof Employee] ?? '') !== value

/** What a row says otherwise than somebody's record. Whatever isn't named stays as it is. */
function update(row: ImportRow, employee: Employee, given: ImportRow['given']) {
  // Only what differs is kept. With a given phone equal to the record's and a new site, the
  // changes hold the site alone.
  const changes = Object.fromEntries(Object.entries(given).filter(([key, value]) => isOther(employee, key, value)))
  row.act = 'update'
  // The pair of employee and changes means an update; a new employee is passed as a list of one. A
  // row without differences becomes "No change", but not when it has errors, which should stay the
  // thing that is told.
  if (Object.keys(changes).length) row.changes = { person: [employee, changes] }
  else if (!row.errs.length) same(row, 'No change')
}

export function same(row: ImportRow, why: string) {
  // Replaces an act set before, such as the "update" that a row gets before its differences are
  // counted.
  row.act = 'same'
  row.warns.push(why)
}

/** Each code may stand in one row. */
function checkTwice(row: ImportRow, before: (code: string) => number | undefined) {
  // A row without a code is never a duplicate here. Codes are compared by their codeKey, while the
  // message shows the code as it was given.
  const { code } = row.given
  const earlier = code && before(codeKey(String(code)))
  if (earlier) row.errs.push(`Code ${code} is in the file twice (row ${earlier})`)
}

/**
 * Groups employees by normalized name, so a lookup has to normalize the name in the same way.
 */
const named = grouped(({ name }: Employee) => [migNorm(name)])

export const emp: ImportKind = {
  name: 'Employees',
  area: 'hr',
  about:
    'Add new employees or update existing ones (matched by employee code). Empty cells keep the old value. Salary of existing employees is changed with “Salary changes”, so the history stays right.',
  access: () => ({ edit: 'hr' }),
  // The code stays whatever the rights are, since rows are matched by it. Other fields are left
  // out where changing them is refused, and so they are neither in the template nor read from a
  // file.
  fields: company => fieldsOfEmployee(company).filter(({ key }) => key === 'code' || !refusal(toChange(key))),
  // Asks for the fields again through emp.fields, so that columns hidden for lack of rights are
  // missing from the rows as well.
  filled: company => filled(company, emp.fields(company)),
  check(company, row, { mode, before }) {
    checkTwice(row, before)
    // The code only finds the person. Taken out here, it can't turn up among the changes of an
    // existing employee.
    const { code, ...given } = row.given
    const employee = whoIs(company, row)
    row.employee = employee
    if (employee) {
      if (mode === 'new') return same(row, 'Already exists – skipped (adding new employees only)')
      // Salary figures that equal the record raise no warning, because a downloaded template comes
      // with them filled in. Only those somebody altered count.
      const pay = Object.keys(given).filter(key => isOfSalary(key) && isOther(employee, key, given[key] ?? ''))
      if (pay.length) {
        // Turns keys into the column names the user knows, in the order of the template.
        const names = fieldsOfEmployee(company).flatMap(({ key, name }) => (pay.includes(key) ? name : []))
        row.warns.push(`Salary fields are not changed here (${names.join(', ')}) – use the “Salary changes” template`)
      }
      // A different name under a known code may mean a mistyped code, so it is pointed out but
      // still taken over. Names that are equal once normalized pass without a word.
      if (given.name && migNorm(given.name) !== migNorm(employee.name))
        row.warns.push(`${employee.name} will be called ${given.name}: check that the code is his`)
      // Salary fields are dropped even where they differ; the warning above is all that comes of
      // them, and the rest of the row is still updated.
      const others = Object.entries(given).filter(([key]) => !isOfSalary(key))
      return update(row, employee, Object.fromEntries(others))
    }
    // From here on nobody was found for the row. In the mode that only updates, it ends here
    // before any demand for a name.
    if (mode === 'upd') return same(row, 'Not found – skipped (updating existing employees only)')
    row.act = 'new'
    if (!given.name) row.errs.push('Name is required for a new employee')
    // The same name is only a warning, as two people may share one. An empty name is looked up as
    // undefined, not as an empty text.
    const [like] = named(company.employees, migNorm(given.name) || undefined)
    if (like)
      row.warns.push(
        `An employee with this name already exists (${like.code || 'no code'}) – check it is not the same person`,
      )
    // Later parts win: defaults first, then an emptied joining date, then what the row gives. The
    // date is thus set only if the file has one, and the code is text even where the cell held a
    // number.
    const fresh = { ...newEmployee(company), joinDate: '', ...given, code: String(code ?? '') } as Employee
    // The pay type is worked out from the row alone: the undefined stands in when the file gives
    // none, so the default from newEmployee doesn't decide it.
    row.changes = { person: [{ ...fresh, payType: usualPayType({ payType: undefined, ...given }) }] }
  },
}

/** Changes people who are there already. */
const updating = ({
  fields,
  ...kind
}: Pick<ImportKind, 'name' | 'area' | 'about' | 'access' | 'fields'>): ImportKind => ({
  ...kind,
  // The columns that tell who is meant come first, followed by those that can be changed.
  fields: company => [...WHO, ...fields(company)],
  // Has to build the same list as fields, in the same order.
  filled: company => filled(company, [...WHO, ...fields(company)]),
  // The import mode isn't looked at, because these kinds never add anybody. Without a known
  // employee the row gets no changes.
  check(company, row, { before }) {
    checkTwice(row, before)
    const { code, ...given } = row.given
    row.employee = knownBy(company, row)
    if (row.employee) update(row, row.employee, given)
  },
})

export const org = updating({
  name: 'Departments & designations',
  area: 'hr',
  about:
    'Move employees between departments, designations, sites and trades in one go (existing employees only, matched by code).',
  access: () => ({ edit: 'hr' }),
  fields: () => [...JOB],
})

export const bank = updating({
  name: 'Bank & card details',
  area: 'payroll',
  about:
    'How each employee is paid: channel, IBAN, routing, C3 / Lulu card. Existing employees only. Only users with Payroll rights can download or upload this file.',
  access: () => ({ edit: 'payroll' }),
  // Passing "iban" gives the account column that kind for a company in the Gulf. The employee
  // template leaves it out, so there the same column is plain text.
  fields: company => account(company, 'iban'),
})
