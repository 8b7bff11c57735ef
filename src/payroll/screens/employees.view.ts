/*
 * Draws the list in which employees are searched, filtered and opened. Its rows are the company's
 * employees as they stand, while pay, channel and balance are worked out row by row and are
 * subject to the payroll access in PAY. The list itself changes no data: its buttons lead to the
 * card, the entry dialog, the employee dialog, the template or the upload.
 */
import { shortFor } from '../../core/language/language'
import { isOwed } from '../../core/money/money'
import type { Employee } from '../../core/staff'
import { onClick, ROW } from '../../core/ui/actions'
import { list } from '../../core/ui/list/list'
import { CO, money } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { empBalance } from '../pay/calc'
import { CHANNELS, chOf } from '../pay/channels'
import { fixedPay } from '../pay/components'
import { shTemplate } from '../sheet/steps.view'
import { shUploadModal } from '../sheet/upload/upload.view'
import { statusTxt } from '../status'
import { drawStatus, empCard } from './card.view'
import { employeeDialog } from './employee.view'
import { empTxModal } from './entry.view'
import { STAFF_TABS } from './staff.view'

/**
 * The keys are the stored states and the order is that of the chips. An employee without a status
 * is treated as active, in the column as well as in the filter.
 */
const STATES = { active: 'Active', leave: 'On leave', cancel: 'Cancelled', left: 'Left' }

/** "25.00/hr" */
function payOf(employee: Employee): string {
  // Any way of pay other than hourly or daily is shown as a monthly sum, which comes from fixedPay
  // and not from a single field.
  const { payType, hourlyRate, dailyRate } = employee
  if (payType === 'hourly') return `${money(hourlyRate)}/hr`
  return payType === 'daily' ? `${money(dailyRate)}/day` : `${money(fixedPay(employee))}/mo`
}

const PAY = { access: { view: 'payroll' } }

export const employees = list<Employee>({
  key: 'employees',
  title: 'Employees',
  of: 'employees',
  rows: () => CO().employees,
  order: () => ({ by: 'code', down: false }),
  hint: 'Search employee by name, code, site, trade or phone',
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code },
    { key: 'name', label: 'Employee', value: ({ name }) => name, draw: name => html`<b>${name}</b>`, room: 2 },
    { key: 'designation', label: 'Designation', value: ({ designation }) => designation, behind: 'name' },
    {
      key: 'site',
      label: 'Site · trade',
      // Empty parts are dropped before joining, so a site without a trade shows no stray dot.
      value: ({ site, trade }) => [site, trade].filter(Boolean).join(' · '),
      extra: true,
    },
    { key: 'phone', label: 'Phone', value: ({ phone }) => phone, hidden: true },
    {
      key: 'pay',
      label: () => shortFor('Pay', 'Salary'),
      kind: 'money',
      value: employee => num(employee.hourlyRate) || num(employee.dailyRate) || fixedPay(employee),
      text: payOf,
      words: true,
      ...PAY,
    },
    {
      key: 'via',
      label: 'Paid via',
      kind: 'code',
      value: employee => CHANNELS[chOf(employee)].name,
      words: true,
      draw: (name, employee) => html`<span class="pill" style="--c: ${CHANNELS[chOf(employee)].color}">${name}</span>`,
      ...PAY,
      extra: true,
    },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      // Keeps its sign as the value: above zero the company owes the employee, below zero he owes
      // the company.
      value: ({ id }) => empBalance(CO(), id),
      text: ({ id }) => {
        const balance = empBalance(CO(), id)
        // A debt is put in words and without the minus: -80 reads "Owes 80.00". The drawing below
        // uses the same test, so the wording and the colour change together.
        return isOwed(CO(), -balance) ? `Owes ${money(-balance)}` : money(balance)
      },
      words: true,
      draw: (text, { id }) => html`<span class="${isOwed(CO(), -empBalance(CO(), id)) && 'bad'}">${text}</span>`,
      ...PAY,
    },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      value: ({ status }) => STATES[status] ?? STATES.active,
      text: statusTxt,
      words: true,
      draw: (_, employee) => drawStatus(employee),
    },
  ],
  filters: [
    {
      key: 'status',
      label: 'Status',
      chips: true,
      // The counts cover all employees and use the same rule for a missing status as the filter
      // itself, so a chip's number matches what it keeps.
      options: () => [
        ['', 'All', CO().employees.length],
        ...Object.entries(STATES).map(
          ([key, name]) =>
            [key, name, CO().employees.filter(({ status }) => (status || 'active') === key).length] as const,
        ),
      ],
      keeps:
        chosen =>
        ({ status }) =>
          (status || 'active') === chosen,
    },
  ],
  tools: [
    () => html`<button class="btn" ${onClick(shTemplate)}>Excel template</button>`,
    () => html`<button class="btn" ${onClick(shUploadModal)}>Upload employees</button>`,
  ],
  actions: [
    {
      key: 'open',
      label: 'Open',
      icon: 'id-card',
      on: onClick(empCard, ROW),
    },
    { key: 'advance', label: 'Advance', icon: 'hand-coins', on: onClick(empTxModal, ROW, 'advance') },
  ],
  buttons: ['open', 'edit', 'advance'],
  open: 'open',
  add: () => ({ label: '+ Employee', on: onClick(employeeDialog.open) }),
  empty: 'No employee found',
})

export function install() {
  // The drawing function is handed over by itself, so it must not depend on being called as a
  // method of the list. A second call of install would add the tab twice.
  STAFF_TABS.push({ key: 'emp', title: 'Employees', area: 'hr', order: 10, draw: employees.draw, fill: true })
}
