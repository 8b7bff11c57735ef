/*
 * Defines three kinds of payroll file: salary changes from a month, salary components, and the pay
 * items of a month. Each check looks for an earlier row about the same thing, gathers errors on
 * the row, and describes the outcome in its changes, as a person, a head or figures. Salary rows
 * build on one another through known, so their order in the file matters; the other two kinds look
 * to earlier rows only for duplicates.
 */
import type { Company } from '../../../core/company'
import { inText } from '../../../core/kinds/collections'
import { derivedFor } from '../../../core/records/derived'
import { stepMonth, today } from '../../../core/values/dates'
import { migNorm } from '../../../imports/cells'
import { empsForMonth, isOfSalary } from '../../../payroll/employees'
import { allHeads, demandHead, HEAD_METHODS, newHead, type PayHead, payHeads } from '../../../payroll/pay/components'
import { RUN_ST, runOf } from '../../../payroll/pay/runs'
import { salaryAt, salChange } from '../../../payroll/pay/salaries'
import { here, type ImportKind, knownBy, WHO } from './kind'
import { AMOUNTS, OT_RATE, PAY_TYPES, same } from './people'

const access = () => ({ edit: 'payroll' })
const thisMonth = () => today().slice(0, 7)

export const sal: ImportKind = {
  name: 'Salary changes',
  area: 'payroll',
  about:
    'A new salary from a month. Kept in the salary history; months already approved cannot be changed. Empty cells keep the current amount.',
  access,
  fields: () => [
    ...WHO,
    {
      key: 'from',
      name: 'From month (YYYY-MM)',
      kind: 'month',
      required: true,
      also: ['From', 'Effective month', 'Month', 'Start month'],
    },
    { key: 'payType', name: 'Pay type', kind: 'choice', options: PAY_TYPES },
    ...AMOUNTS,
    OT_RATE,
    { key: 'note', name: 'Reason', also: ['Note', 'Remarks'] },
  ],
  filled: company => {
    // On 2026-07-01 this is 2026-08; the pay type is the one in force then, so a change already
    // planned is in the template.
    const next = stepMonth(thisMonth(), 1)
    return here(company).map(employee => [
      employee.code,
      employee.name,
      next,
      PAY_TYPES[salaryAt(employee, next).payType || 'monthly'],
    ])
  },
  check(company, row, { before, known }) {
    const employee = knownBy(company, row)
    Object.assign(row, { employee, act: 'change' })
    const from = String(row.given.from ?? '')
    if (!employee || !from) return
    const earlier = before(employee.id, from)
    if (earlier) row.errs.push(`Same employee and month twice in the file (row ${earlier})`)
    // Only keys that isOfSalary accepts go on; an empty cell has no key in given, so the current
    // amount stays.
    const salary = Object.fromEntries(Object.entries(row.given).filter(([key]) => isOfSalary(key)))
    // Another row may have changed him from another month on.
    const changed = salChange(company, known.get(employee.id) ?? employee, salary, from)
    // No change and no errors marks the row as same; with errors it stays an error row without
    // changes.
    if (!changed) return row.errs.length ? undefined : same(row, 'Same as the current salary')
    // Only rows without errors count for later ones. If row 2 raises the salary from July, row 3
    // for September is compared with that raise; a rejected row 2 leaves no trace.
    if (!row.errs.length) known.set(employee.id, changed)
    row.changes = { person: [employee, salary, { month: from, note: String(row.given.note ?? '') }] }
  },
}

const METHODS = HEAD_METHODS
const YES = { yes: 'Yes', no: 'No' }

/** Commas part departments. */
const departments = (text: unknown) =>
  String(text ?? '')
    .split(',')
    .map(name => name.trim())
    .filter(Boolean)

export const comp: ImportKind = {
  name: 'Salary components',
  area: 'payroll',
  about:
    'Allowances and deductions used on the salary sheet (matched by name: same name = update, new name = new component).',
  access,
  fields: () => [
    { key: 'n', name: 'Component name', required: true, also: ['Name', 'Component'] },
    {
      key: 'type',
      name: 'Earning or deduction',
      kind: 'choice',
      required: true,
      options: { earn: 'Earning', ded: 'Deduction' },
      also: ['Type'],
    },
    { key: 'method', name: 'How it is worked out', kind: 'choice', required: true, options: METHODS, also: ['Method'] },
    { key: 'val', name: 'Value (amount or %)', kind: 'number' },
    { key: 'depts', name: 'Only for departments (comma separated)', also: ['Departments'] },
    { key: 'from', name: 'From month', kind: 'month', also: ['From'] },
    { key: 'to', name: 'To month', kind: 'month', also: ['To'] },
    { key: 'taxable', name: 'Taxable', kind: 'choice', options: YES },
    { key: 'off', name: 'Switched off', kind: 'choice', options: YES, also: ['Off'] },
  ],
  // The cells follow the order of the fields above, so a field that moves there has to move here
  // too.
  filled: company =>
    allHeads(company).map(({ n, type, method, val, depts, from, to, taxable, off }) => [
      ...[n, type === 'earn' ? 'Earning' : 'Deduction', METHODS[method], val, depts.join(', '), from, to],
      ...[taxable, off].map(is => (is ? YES.yes : YES.no)),
    ]),
  check(company, row, { before }) {
    const { n, type, method, val, depts, from, to, taxable, off } = row.given
    const name = migNorm(n)
    // An empty name skips the search, or all rows without a name would count as duplicates.
    const earlier = name && before(name)
    if (earlier) row.errs.push(`Name twice in the file (row ${earlier})`)
    const stored = allHeads(company).find(head => migNorm(head.n) === name)
    row.act = stored ? 'update' : 'new'
    if (!n || !type || !method) return
    // The later parts win. Empty cells for value, departments and months reset those to 0, none
    // and blank, while empty taxable and off keep what the component has. The stored spelling of
    // the name stays.
    const head = {
      ...(stored ?? newHead(type as PayHead['type'])),
      ...{ n: stored?.n ?? n, type, method, val: val ?? 0, depts: departments(depts), from: from ?? '', to: to ?? '' },
      ...(taxable && { taxable: taxable === 'yes' }),
      ...(off && { off: off === 'yes' }),
    } as PayHead
    demandHead(head)
    // Missing, empty, false and 0 all count as equal, so off absent and off false is no change.
    // Departments are compared as text joined by commas.
    const isSame = (key: string) => String(stored?.[key as 'n'] || 0) === String(head[key as 'n'] || 0)
    if (stored && !row.errs.length && Object.keys(head).every(isSame)) return same(row, 'No change')
    row.changes = { head }
  },
}

/** What may be typed for a month, besides the components. */
const ITEMS = {
  bonus: 'Bonus',
  fine: 'Fine',
  ded: 'Other deduction',
  advThis: 'Advance given',
  advRec: 'Advance recovered',
}

/**
 * The h: prefix keeps component keys apart from the fixed ones: a component with k fine becomes
 * h:fine beside fine.
 */
const itemsOf = (company: Company) => ({
  ...ITEMS,
  ...Object.fromEntries(payHeads(company).map(({ k, n }) => [`h:${k}`, n])),
})

/**
 * A set finds objects by identity, not by id, so a copy of an employee would not be found in it.
 */
const paidIn = derivedFor((company, month: string) => new Set(empsForMonth(company, month)))

export const items: ImportKind = {
  name: 'Monthly pay items',
  area: 'payroll',
  about:
    'Payroll input for one month: bonus, fines, other deductions, advances, or any salary component (allowance, deduction, overtime pay). Goes into that month’s salary sheet (the month must still be a draft).',
  access,
  fields: company => [
    ...WHO,
    {
      key: 'month',
      name: 'Month (YYYY-MM)',
      kind: 'month',
      required: true,
      also: ['Salary month', 'Payroll month'],
    },
    {
      key: 'item',
      name: 'Item',
      kind: 'listed',
      required: true,
      options: itemsOf(company),
      also: ['Type', 'Pay item', 'Component'],
    },
    { key: 'amount', name: 'Amount', kind: 'number', required: true, also: ['Value'] },
    { key: 'note', name: 'Note', also: ['Reason', 'Remarks', 'Remark'] },
  ],
  filled: company => here(company).map(({ code, name }) => [code, name, thisMonth()]),
  check(company, row, { before }) {
    const employee = knownBy(company, row)
    const { month: given, item = '', amount, note } = row.given
    const month = String(given ?? '')
    Object.assign(row, { employee, act: 'set' })
    if (!employee || !month || !item) return
    const earlier = before(employee.id, month, item)
    if (earlier) row.errs.push(`Same employee, month and item twice (row ${earlier})`)
    // A month without a pay run yet counts as draft and can be filled.
    const status = runOf(company, month)?.status ?? 'draft'
    if (status !== 'draft')
      row.errs.push(`Pay run of ${month} is ${inText(RUN_ST[status])} – use “Back to draft” first`)
    if (!paidIn(company, month).has(employee)) row.errs.push(`${employee.name} is not on the payroll of ${month}`)
    // An amount of 0 isn’t missing and goes on as a figure.
    if (amount === undefined) return
    // A note travels only with ded, as a second figure: ded 50 with note Uniform gives ded = 50
    // and dedNote = Uniform for the same employee and month.
    const figure = (key: string, value: unknown) => ({ empId: employee.id, month, key, value })
    row.changes = {
      figures: [figure(String(item), amount), ...(item === 'ded' && note ? [figure('dedNote', note)] : [])],
    }
  },
}
