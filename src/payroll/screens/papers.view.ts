/*
 * Draws one staff tab with two tables: documents with an expiry date, and the leave balance of the
 * current year. Both read the current company when they are drawn, and nothing is written from
 * here. papersOf delivers the days left, which decide order, wording and colour, while the leave
 * columns ask leaveInfo for each cell.
 */
import type { Employee } from '../../core/staff'
import { list } from '../../core/ui/list/list'
import { CO, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { leaveInfo } from '../leave'
import { type ExpiringPaper, paperName, papersOf } from '../papers'
import { STAFF_TABS } from './staff.view'

/** The sooner, the redder. */
const colorOf = (days: number) => (days < 0 ? '#dc2626' : days <= 30 ? '#d97706' : days <= 60 ? '#a16207' : '#15803d')

const papers = list<ExpiringPaper>({
  key: 'papers',
  title: 'Document expiry',
  view: 'hr',
  heading: true,
  rows: () => papersOf(CO(), today()),
  // Fewest days first, so expired papers, whose days are negative, come at the top.
  order: () => ({ by: 'days', down: false }),
  columns: [
    { key: 'employee', label: 'Employee', value: ({ employee }) => employee.name },
    { key: 'paper', label: 'Document', kind: 'code', value: found => paperName(CO(), found), words: true },
    { key: 'expiry', label: 'Expires', kind: 'date', value: ({ expiry }) => expiry },
    {
      key: 'days',
      label: 'Days left',
      kind: 'number',
      value: ({ days }) => days,
      text: ({ days }) => (days < 0 ? `expired ${-days} days ago` : `${days} days`),
      words: true,
      // The limits are inclusive: 0 and 30 days are both amber, 31 takes the next colour, and 61
      // is green. At −3 the pill is red and reads “expired 3 days ago”.
      draw: (text, { days }) => html`<span class="pill" style="--c: ${colorOf(days)}">${text}</span>`,
    },
  ],
  empty: 'No expiry dates entered',
})

/**
 * Relies on today() starting with the four-digit year: '2025-03-09' gives '2025'.
 */
const year = () => today().slice(0, 4)

const leave = list<Employee>({
  key: 'leave',
  title: () => `Leave balance ${year()}`,
  view: 'hr',
  heading: true,
  // Only the status 'left' takes an employee out; any other status stays in the list.
  rows: () => CO().employees.filter(({ status }) => status !== 'left'),
  columns: [
    { key: 'name', label: 'Employee', value: ({ name }) => name },
    { key: 'ent', label: 'Entitled', kind: 'number', value: employee => leaveInfo(CO(), employee, year()).ent },
    { key: 'L', label: 'Taken (L)', kind: 'number', value: employee => leaveInfo(CO(), employee, year()).L },
    { key: 'S', label: 'Sick (S)', kind: 'number', value: employee => leaveInfo(CO(), employee, year()).S },
    { key: 'U', label: 'Unpaid (U)', kind: 'number', value: employee => leaveInfo(CO(), employee, year()).U },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'number',
      // Only L lowers the balance; S and U are shown but not subtracted. With ent 30, L 12 and S 4
      // it is 18. It isn't held at zero, so L above ent gives a negative balance.
      value(employee) {
        const { ent, L } = leaveInfo(CO(), employee, year())
        return ent - L
      },
    },
  ],
  empty: 'No employees yet',
})

export function install() {
  STAFF_TABS.push({
    key: 'docs',
    title: 'Documents & leave',
    area: 'hr',
    order: 30,
    draw: tabs => html`
      <section class="card">${tabs}</section>
      ${papers.draw()} ${leave.draw()}
      <p class="muted">Entitlement: ${SET().payroll.leavePerYear} days a year, counted from the joining date for new staff.</p>`,
  })
}
