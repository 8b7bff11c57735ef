/*
 * Draws two staff tabs: the company's salary components, and what each employee earns in the
 * current month. Components are edited in a dialog around a single shared form, which is started
 * with a component, drawn, and read back on saving. Salary profiles change nothing themselves:
 * their pay figures come from the salary history, and their edit button opens the employee window.
 * Nothing appears until install has added both lists to the staff tabs.
 */
import { refusal } from '../../core/access/access'
import type { Employee } from '../../core/staff'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { textsIn, typedNames } from '../../core/ui/forms/options'
import { list } from '../../core/ui/list/list'
import { CO, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { CHANNELS, chOf } from '../pay/channels'
import {
  allHeads,
  fixedPay,
  HEAD_METHODS,
  isOurHead,
  newHead,
  ownAmount,
  type PayHead,
  payHeads,
  storeHead,
} from '../pay/components'
import { salaryAt, salaryEntry } from '../pay/salaries'
import { shCols } from '../sheet/columns.view'
import { employeeDialog } from './employee.view'
import { headShown } from './payfields.view'
import { STAFF_TABS } from './staff.view'

const EDIT = { edit: 'payroll' }

/**
 * Serves new and existing components alike: compModal fills it and compSave reads it. Fields with
 * a 'when' depend on the type or method chosen in the form.
 */
const component = form<PayHead>('comp', [
  { key: 'n', label: 'Name', hint: 'e.g. Food allowance, Room rent', shown: headShown },
  {
    key: 'type',
    label: 'Type',
    options: () => [
      ['earn', 'Earning (+)'],
      ['ded', 'Deduction (−)'],
    ],
  },
  { key: 'method', label: 'How it is worked out', options: () => Object.entries(HEAD_METHODS) },
  {
    key: 'val',
    label: 'Value (amount or %)',
    kind: 'number',
    // 'manual' is typed in the salary sheet each month and 'emp' has its amount with each
    // employee, so a value here would mean nothing for them.
    when: ({ method }) => method !== 'manual' && method !== 'emp',
  },
  { key: 'from', label: 'From month (optional)', kind: 'month' },
  { key: 'to', label: 'To month (optional)', kind: 'month' },
  {
    key: 'depts',
    label: 'Departments (none ticked = everyone)',
    kind: 'ticks',
    // The choice comes from the departments written on employees, so there is nothing to tick
    // until somebody has one.
    options: () => typedNames(textsIn(CO().employees, 'dept')),
    hint: 'No departments on employees yet',
  },
  {
    key: 'taxable',
    label: 'Taxable (earnings: counted for salary tax and social insurance)',
    kind: 'checkbox',
    width: 'full',
    when: ({ type }) => type === 'earn',
  },
  { key: 'off', label: 'Switched off', kind: 'checkbox', width: 'full' },
])

const compSave = action('compSave', EDIT, () => {
  // Stores before closing: should this throw, the dialog stays open with what was typed and no
  // success is announced.
  storeHead(CO(), component.read())
  closeModal(true)
  toast('Saved – recalculate draft pay runs to use it', 'ok')
})

const compModal = action('compModal', EDIT, (key = '') => {
  // The add button passes no key, so the blank default matches no component and a new one is
  // begun.
  const known = allHeads(CO()).find(({ k }) => k === key)
  // The form outlives the dialog, so it is started anew at each opening; otherwise it would still
  // hold what was edited last.
  component.start(known ?? newHead())
  const body = () => html`
    ${component.draw()}
    <p class="muted">“Typed each month” is a column you fill in the salary sheet. A value typed in the salary sheet always wins over the automatic one.</p>`
  openModal(known ? `Edit ${known.n}` : 'New salary component', body, { footer: mainButton('Save', onClick(compSave)) })
})

type Row = PayHead & { id: string }

const components = list<Row>({
  key: 'components',
  title: 'Salary components',
  view: 'payroll',
  // compModal looks a component up by k, so the id of the row has to be the same key.
  rows: () => allHeads(CO()).map(head => ({ ...head, id: head.k })),
  columns: [
    { key: 'n', label: 'Component', value: ({ n }) => n, words: ({ n }) => isOurHead(n) },
    {
      key: 'type',
      label: 'Type',
      kind: 'code',
      value: ({ type }) => (type === 'earn' ? 'Earning (+)' : 'Deduction (−)'),
      words: true,
    },
    { key: 'method', label: 'How it is worked out', value: ({ method }) => HEAD_METHODS[method], words: true },
    {
      key: 'val',
      label: 'Value',
      kind: 'number',
      // False rather than 0 for the two methods without a value of their own, as a 0 would look
      // like an amount somebody chose.
      value: ({ val, method }) => (method === 'manual' || method === 'emp' ? false : num(val)),
      // The number depends on the method: 10 is an amount of money for 'flat' and reads '10%' for
      // methods beginning with 'pct'. Others show no text.
      text: ({ val, method }) => (method === 'flat' ? money(val) : method.startsWith('pct') ? `${num(val)}%` : ''),
    },
    {
      key: 'depts',
      label: 'Departments',
      value: ({ depts }) => depts.join(', ') || 'All',
      // Only 'All' is the program's own wording; names of departments were typed by the company
      // and stay as they are.
      words: ({ depts }) => !depts.length,
    },
    { key: 'from', label: 'From', kind: 'code', value: ({ from }) => from, extra: true },
    { key: 'to', label: 'To', kind: 'code', value: ({ to }) => to, extra: true },
    {
      key: 'taxable',
      label: 'Taxable',
      kind: 'code',
      // A deduction gives false and not 'No', since the question doesn't arise for it.
      value: ({ type, taxable }) => type === 'earn' && (taxable ? 'Yes' : 'No'),
      words: true,
      extra: true,
    },
    { key: 'on', label: 'On', kind: 'code', value: ({ off }) => (off ? 'Off' : 'On'), words: true },
  ],
  tools: [() => html`<button class="btn" ${onClick(shCols)}>Master Sheet columns</button>`],
  actions: [{ key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(compModal, ROW) }],
  foot: 'These are the extra columns of the salary sheet. Basic, housing, transport and other allowance, overtime, absence, fines, bonus and advance recovery are always worked out.',
  add: () => ({ label: '+ Earning or deduction', on: onClick(compModal) }),
  empty: 'No components yet',
})

/**
 * Worked out at each call, so a screen left open over the end of a month moves on to the new one.
 */
const month = () => today().slice(0, 7)
/**
 * Pay columns go through this instead of reading the employee directly, so a raise that starts in
 * a later month doesn't show yet.
 */
const now = (employee: Employee) => salaryAt(employee, month())

const profiles = list<Employee>({
  key: 'profiles',
  title: 'Salary profiles',
  view: 'payroll',
  // Those who left are not listed, so the total of the fixed pay leaves them out too.
  rows: () => CO().employees.filter(({ status }) => status !== 'left'),
  columns: [
    { key: 'name', label: 'Employee', value: ({ name }) => name },
    { key: 'dept', label: 'Department', value: ({ dept }) => dept, extra: true },
    {
      key: 'type',
      label: 'Pay type',
      kind: 'code',
      value: employee => ({ monthly: 'Monthly', daily: 'Daily', hourly: 'Hourly' })[now(employee).payType ?? 'monthly'],
      words: true,
    },
    {
      key: 'basic',
      label: 'Basic / rate',
      kind: 'money',
      value(employee) {
        // One column with three meanings: the day rate for daily staff, the hour rate for hourly
        // staff, and basic for everybody else, including those with a blank pay type.
        const { payType, basic, dailyRate, hourlyRate } = now(employee)
        return num(payType === 'daily' ? dailyRate : payType === 'hourly' ? hourlyRate : basic)
      },
    },
    {
      key: 'allow',
      label: 'Allowances',
      kind: 'money',
      // Basic is set to 0 in a copy, so that fixedPay gives the allowances without it; the stored
      // salary isn't touched.
      value: employee => fixedPay({ ...now(employee), basic: 0 }),
    },
    {
      key: 'own',
      label: 'Own components',
      value: employee =>
        payHeads(CO())
          .flatMap(({ k, n, type, method }) => {
            // False for other methods and 0 where nothing is set for the employee. Both end in the
            // empty array below, which flatMap drops, so no stray separators appear.
            const amount = method === 'emp' && num(ownAmount(now(employee), k))
            return amount ? `${n} ${type === 'earn' ? '+' : '−'} ${money(amount)}` : []
          })
          .join(' · '),
      extra: true,
    },
    { key: 'fixed', label: 'Fixed / month', kind: 'money', value: employee => fixedPay(now(employee)), total: true },
    {
      key: 'via',
      label: 'Paid through',
      kind: 'code',
      // Read from the employee as stored, not from the salary of the month as in the columns
      // before.
      value: employee => CHANNELS[chOf(employee)].name,
      words: true,
      extra: true,
    },
    {
      key: 'since',
      label: 'Since',
      kind: 'code',
      // An entry that starts at '0000-00' has no real first month, so the cell stays blank for it.
      value: employee => salaryEntry(employee, month())?.from.replace('0000-00', ''),
    },
    { key: 'changes', label: 'Changes', kind: 'number', value: ({ salHist = [] }) => Math.max(0, salHist.length - 1) },
  ],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(employeeDialog.open, ROW), when: () => !refusal(EDIT) },
  ],
  foot: 'The salary each employee gets this month, from their salary history. Change it in the employee window: the new salary starts in the month you choose.',
  empty: 'No employees yet',
})

export function install() {
  STAFF_TABS.push(
    {
      key: 'pcomp',
      title: 'Salary components',
      area: 'payroll',
      order: 30,
      draw: components.draw,
      fill: true,
      list: components,
    },
    { key: 'pprof', title: 'Salary profiles', area: 'payroll', order: 40, draw: profiles.draw, fill: true },
  )
}
