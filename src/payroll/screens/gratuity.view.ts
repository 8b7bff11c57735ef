/*
 * Sets each employee's end-of-service estimate beside what the ledger already holds for it, and
 * lets a payroll user post the difference. The columns get their figures from gratuity() and the
 * ledger entries, so the table itself stores nothing. Posting works the difference out again and
 * hands it to storeEntry as a ledger entry of type 'gratuity'.
 */
import { inCoins, isOwed } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { action, onClick, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { CO } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { empGone } from '../employees'
import { gratRule, gratuity } from '../leave'
import { storeEntry } from '../pay/entries'
import { STAFF_TABS } from './staff.view'

/**
 * Only entries of type 'gratuity' count. With an estimate of 5000 and entries of 2000 and 1200,
 * this gives 3200 and missing() starts from 1800.
 */
const accrued = ({ id }: Employee) =>
  allBy(CO().empTx, 'empId', id)
    .filter(({ type }) => type === 'gratuity')
    .reduce((sum, { amount }) => sum + num(amount), 0)

/** What wasn't posted yet. */
const missing = (employee: Employee) => inCoins(CO(), gratuity(CO(), employee).amount - accrued(employee))

/**
 * The row passes only its id, so the amount is worked out at the click and not taken from the
 * table. An unknown id gives 0. When isOwed turns the amount down, the action ends without an
 * entry or a toast.
 */
const postGrat = action('postGrat', { edit: 'payroll' }, (id: string) => {
  const employee = byId(CO().employees, id)
  const amount = employee ? missing(employee) : 0
  if (!isOwed(CO(), amount)) return
  const note = 'End of service gratuity accrual'
  const held = storeEntry(CO(), id, 'gratuity', { date: today(), amount, accountId: '', note })
  // Any leaveDate counts here, a future one too; empGone is asked only when there is none. The
  // result changes the wording of the toast, not the entry.
  const isDue = employee?.leaveDate || (employee && empGone(employee, today()))
  const done = isDue ? 'Gratuity posted to employee ledger' : 'Gratuity set aside – it is owed when the employee leaves'
  // What storeEntry returns goes first; the usual message shows only when that is null or
  // undefined.
  toast(held ?? done, 'ok')
})

function drawLaw(): Html {
  const rule = gratRule(CO())
  return rule
    ? html`
      <p class="listline muted">
        <span>End-of-service estimate under ${rule.law} on the basic daily wage (monthly basic ÷ 30, daily rate, or hourly rate × hours per day),
        unpaid absent days not counted. ${rule.note} This is the full award when the employer ends the contract; check special cases with your HR adviser.</span>
      </p>`
    : html`
      <p class="listline muted">
        <b>No end-of-service rule is set for this country in Quarlo</b> – the estimate shows 0.
        Work it out under your local law and record it in the employee ledger.
      </p>`
}

const gratuities = list<Employee>({
  key: 'gratuities',
  title: 'Gratuity',
  view: 'payroll',
  rows: () => CO().employees,
  columns: [
    { key: 'name', label: 'Employee', value: ({ name }) => name },
    { key: 'joined', label: 'Joined', kind: 'date', value: ({ joinDate }) => joinDate, extra: true },
    {
      key: 'years',
      label: 'Service (years)',
      kind: 'number',
      value: employee => gratuity(CO(), employee).years,
      // Two decimals are for display only: 3.14159 years reads 3.14, while the value stays
      // unrounded.
      text: employee => gratuity(CO(), employee).years.toFixed(2),
    },
    { key: 'daily', label: 'Basic wage / day', kind: 'money', value: employee => gratuity(CO(), employee).daily },
    {
      key: 'absent',
      label: 'Unpaid days off service',
      kind: 'number',
      value: employee => gratuity(CO(), employee).absent || false,
      extra: true,
    },
    {
      key: 'amount',
      label: 'Gratuity estimate',
      kind: 'money',
      value: employee => gratuity(CO(), employee).amount,
      total: true,
    },
    { key: 'accrued', label: 'Already accrued', kind: 'money', value: accrued, total: true, extra: true },
    {
      key: 'missing',
      label: 'To post',
      kind: 'money',
      // More accrued than estimated counts as nothing to post: 4000 − 4500 gives −500, then 0,
      // then false. One employee's surplus therefore doesn't reduce the column's total for the
      // others.
      value: employee => Math.max(0, missing(employee)) || false,
      total: true,
    },
  ],
  bars: [drawLaw],
  actions: [
    {
      key: 'post',
      label: 'Post',
      icon: 'check',
      on: onClick(postGrat, ROW),
      // The same test as in postGrat, so the button is offered just where the action would go on
      // to post.
      when: employee => isOwed(CO(), missing(employee)),
    },
  ],
  empty: 'No employees yet',
})

export function install() {
  STAFF_TABS.push({ key: 'grat', title: 'Gratuity', area: 'payroll', order: 60, draw: gratuities.draw, fill: true })
}
