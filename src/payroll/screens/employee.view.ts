/*
 * Builds the dialog in which an employee is added or edited, with his pay, job and papers. A table
 * of fields says what each is called, when it appears and who may see or change it; drawEmployee
 * lays them out by part and adds the rates and the salary history, both taken from the current
 * draft. On opening, begin fills in defaults that a record may lack. On saving, store splits off
 * the month and the reason of a salary change, which travel beside the employee's own data.
 * Deleting is an action of its own that asks first.
 */
import { shortFor } from '../../core/language/language'
import { inEmirates } from '../../core/money/region'
import { byId, whole } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { offeredCentres } from '../../core/trade/projects'
import { action } from '../../core/ui/actions'
import { askForGood } from '../../core/ui/dialogs'
import type { Field, Form } from '../../core/ui/forms/form'
import { orNone, textsIn } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { CO, F, money, SET } from '../../core/ui/state'
import { monthText, today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { inOrder, num } from '../../core/values/values'
import { toChange } from '../access'
import {
  canPay,
  deleteEmployee,
  demandDeletable,
  isOfSalary,
  moveSalary,
  newEmployee,
  storeEmployee,
} from '../employees'
import { idCard } from '../papers'
import { empOtPaid, isMonthly, otMult, otRateOf, ratesOf } from '../pay/calc'
import { CHANNELS } from '../pay/channels'
import { fixedPay, payHeads } from '../pay/components'
import { usualFrom } from '../pay/salaries'
import { sheetMonth } from '../sheet/chosen.view'
import { EMP_STATUS } from '../status'

declare module '../../core/staff' {
  interface Employee {
    /** While he is being edited: since which month another salary counts, and why. */
    _from?: string
    _note?: string
  }
}

/** Who may not see what people earn has no such fields. */
const PAY: Pick<Field<Employee>, 'access' | 'open'> = { access: { view: 'payroll' }, open: { edit: 'payroll' } }

/** Whether somebody is more than a draft. */
export const isStored = ({ id }: Employee) => byId(CO().employees, id) !== undefined

/** What others have there already. */
const inUse = (field: 'designation' | 'dept' | 'site' | 'trade') => () =>
  textsIn(CO().employees, field).map(name => [name, ''] as const)

/** Whether overtime is paid for itself where nobody chose that for somebody. */
const usualOt = (employee: Employee) => (empOtPaid(CO(), { ...employee, otMode: '' }) ? 'paid' : 'none')

/** What he has of components that are different for everybody. */
const ownFields = (): Field<Employee>[] =>
  payHeads(CO()).flatMap(({ k, n, type, method }) =>
    method === 'emp'
      ? {
          key: `h_${k}`,
          label: `${n} (${type === 'earn' ? '+' : '−'} every month)`,
          kind: 'money',
          part: 'pay',
          ...PAY,
        }
      : [],
  )

/**
 * Shared by the four monthly amounts. The daily and hourly rates spread it too and then set their
 * own condition; that has to come after the spread, or isMonthly would win and hide them.
 */
const monthly = { kind: 'money', part: 'pay', when: isMonthly, ...PAY } as const

/** Some papers are only known in the Emirates. */
const isHere = () => inEmirates(CO())

/**
 * A function, so that the feature is asked for when a field needs it and not once while the module
 * loads.
 */
const onProjects = () => F('proj')

/** In the order of the dialog, in four parts. */
const fields: Field<Employee>[] = [
  { key: 'name', label: 'Full name', width: 'wide' },
  { key: 'code', label: 'Company employee code (EMP 001)' },
  {
    key: 'designation',
    label: 'Designation / job title',
    hint: 'e.g. Salesman, Driver, Accountant',
    suggested: inUse('designation'),
  },
  { key: 'dept', label: 'Department', hint: 'e.g. Sales', suggested: inUse('dept') },
  { key: 'site', label: 'Work site / project', suggested: inUse('site') },
  { key: 'trade', label: 'Trade (S/C, Helper, Driver…)', suggested: inUse('trade') },
  { key: 'sponsor', label: 'Sponsor / visa company' },

  {
    key: 'payType',
    label: 'How is this person paid?',
    options: () => [
      ['monthly', 'Monthly salary'],
      ['daily', 'Daily wage'],
      ['hourly', 'Hourly rate'],
    ],
    part: 'pay',
    ...PAY,
    // The draft already has the new way of pay here, and payType is the former one. If the
    // overtime mode is still what was usual before, nobody chose it, and it may follow: "paid"
    // becomes "none" where that is usual for the new way. A mode that differs from the former
    // usual one is kept.
    changed(draft, payType) {
      const isUsual = draft.otMode === usualOt({ ...draft, payType: payType as Employee['payType'] })
      // A mode that is already in the stored record counts as chosen and stays. A new employee has
      // no record yet, so his mode can follow.
      if (isUsual && !byId(CO().employees, draft.id)?.otMode) draft.otMode = usualOt(draft)
    },
  },
  { key: 'basic', label: 'Basic salary / month', ...monthly },
  { key: 'housing', label: 'Housing allowance', ...monthly },
  { key: 'transport', label: 'Transport allowance', ...monthly },
  { key: 'otherAllow', label: 'Other allowance', ...monthly },
  { ...monthly, key: 'dailyRate', label: 'Rate per day', when: ({ payType }) => payType === 'daily' },
  { ...monthly, key: 'hourlyRate', label: 'Rate per hour', when: ({ payType }) => payType === 'hourly' },
  {
    key: 'otMode',
    label: 'Overtime',
    options: () => [
      ['none', 'Not paid separately (hourly staff: overtime hours count as working hours)'],
      ['paid', 'Paid at the overtime rate'],
    ],
    width: 'wide',
    part: 'pay',
  },
  {
    key: 'otRate',
    kind: 'money',
    part: 'pay',
    ...PAY,
    // The label is a function because the multiplier belongs to the company that is open; the
    // standard fine in the next label is read late in the same way.
    label: () => `Overtime rate per hour (blank = hour rate × ${otMult(CO())})`,
    when: ({ otMode }) => otMode === 'paid',
  },
  {
    key: 'fine',
    kind: 'money',
    part: 'pay',
    ...PAY,
    label: () => `Fine per absent day (blank = ${money(SET().payroll.fine)})`,
  },
  { key: 'h_', label: 'Own components', each: ownFields },
  {
    key: '_from',
    kind: 'month',
    part: 'pay',
    ...PAY,
    label: 'If the salary changes: new salary from',
    when: isStored,
  },
  { key: '_note', label: 'Reason (increment, promotion …)', part: 'pay', when: isStored, ...PAY },

  { key: 'joinDate', label: 'Joining date', kind: 'date', part: 'job' },
  { key: 'phone', label: 'Phone', part: 'job' },
  { key: 'phone2', label: 'WhatsApp number (for salary message)', part: 'job' },
  { key: 'email', label: 'Email', part: 'job' },
  { key: 'nationality', label: 'Nationality', part: 'job' },
  {
    key: 'status',
    label: 'Status / remarks',
    options: () => Object.entries(EMP_STATUS),
    part: 'job',
    // Without a last day, his last month wouldn't be paid.
    changed(draft) {
      // A last day that was already typed is kept. On the way back from "left", a day up to today
      // is cleared, but a later one stays as a planned leaving: on 2025-03-10, 2025-03-10 goes and
      // 2025-04-30 remains. The dates compare correctly as text because year, month and day stand
      // in that order.
      if (draft.status === 'left') draft.leaveDate ||= today()
      else if (draft.leaveDate && draft.leaveDate <= today()) draft.leaveDate = ''
    },
  },
  {
    key: 'statusDate',
    kind: 'date',
    part: 'job',
    label: 'Status date (leave from / cancel date)',
    when: ({ status }) => status === 'leave' || status === 'cancel',
  },
  { key: 'leaveDate', label: 'Last working date (if left)', kind: 'date', part: 'job' },
  {
    key: 'contract',
    label: 'Contract',
    options: () => [
      ['unlimited', 'Unlimited'],
      ['limited', 'Limited'],
    ],
    part: 'job',
  },
  {
    key: 'cc',
    label: 'Cost centre / project',
    options: () => orNone(offeredCentres(CO())),
    part: 'job',
    when: () => F('cc'),
  },
  {
    key: 'costHr',
    label: 'Project cost per hour (blank = pay)',
    kind: 'money',
    part: 'job',
    when: onProjects,
    ...PAY,
  },
  { key: 'billRate', label: 'Project bill rate per hour', kind: 'money', part: 'job', when: onProjects },
  { key: 'hrsWeek', label: 'Project hours a week (blank = 40)', kind: 'number', part: 'job', when: onProjects },
  {
    key: 'payChannel',
    label: 'Salary paid through',
    options: () => Object.entries(CHANNELS).map(([key, { name }]) => [key, name]),
    part: 'job',
    ...PAY,
  },
  { key: 'cardNo', label: 'C3 / Lulu card or account no.', part: 'job', ...PAY },
  { key: 'installment', label: 'Advance recovery per month', kind: 'money', part: 'job', ...PAY },
  { key: 'openBal', label: 'Opening balance owed to employee', kind: 'money', part: 'job', ...PAY },

  { key: 'molId', label: 'MOHRE person ID (14 digits)', part: 'papers', when: isHere },
  { key: 'wpNo', label: () => `Work permit / labour card no.${isHere() ? ' (8 digits)' : ''}`, part: 'papers' },
  { key: 'c3Id', label: 'C3 Employee Id (blank = code without spaces)', part: 'papers', when: isHere },
  { key: 'emiratesId', label: () => idCard(CO()), part: 'papers' },
  { key: 'eidExpiry', label: () => (isHere() ? 'EID expiry' : `${idCard(CO())} expiry`), kind: 'date', part: 'papers' },
  { key: 'passportNo', label: 'Passport no.', part: 'papers' },
  { key: 'passportExpiry', label: 'Passport expiry', kind: 'date', part: 'papers' },
  { key: 'visaExpiry', label: 'Visa expiry', kind: 'date', part: 'papers' },
  { key: 'lcExpiry', label: 'Labour card expiry', kind: 'date', part: 'papers' },
  {
    key: 'routing',
    label: () => (isHere() ? 'Bank routing / agent ID (9 digits)' : 'Bank / branch code'),
    part: 'papers',
    ...PAY,
  },
  { key: 'iban', label: () => (isHere() ? 'IBAN (23 characters)' : 'IBAN or account no.'), part: 'papers', ...PAY },
  { key: 'notes', label: 'Notes', kind: 'area', width: 'full', part: 'papers' },
]

/** Who looks after papers changes no salary, and the other way round. */
const opened = (field: Field<Employee>): Field<Employee> => ({ open: toChange(field.key), ...field })

/**
 * The result of demandDeletable isn't used, so it can stop the deletion only by throwing. It runs
 * first, so that nobody is asked to confirm something that is then refused.
 */
const delEmp = action('delEmp', { right: 'del', edit: 'hr' }, async (id: string) => {
  demandDeletable(CO(), id)
  const { name } = byId(CO().employees, id) ?? {}
  const question =
    `Delete ${name}? Timesheets and ledger entries for this employee will also be removed. ` +
    'To keep history, set status to “Left” instead.'
  if (await askForGood(question)) deleteEmployee(CO(), id)
})

/** From when the figures of the window count: those that are stored, or others that were typed. */
function countFrom(form: Form<Employee>): string {
  // before is the record as the window opened with it and draft is what the fields hold now; the
  // two are compared to see whether the salary was touched.
  const [before, draft] = [form.before(), form.draft()]
  // Somebody who isn't stored yet has no earlier salary, so there is no month to name.
  if (!isStored(draft)) return ''
  // The month itself is among the keys, so moving just the month also counts as a change.
  const keys = Object.keys(draft).filter(key => isOfSalary(key) || key === '_from') as (keyof Employee)[]
  // Compared as text, with a missing value as blank: 5000 and a typed "5000" are the same, and so
  // are a field that was never set and one left empty.
  const isOther = keys.some(key => String(draft[key] ?? '') !== String(before[key] ?? ''))
  // If the history ends with 2025-01 and nothing was touched, January 2025 is named. If the basic
  // salary is changed while the month field says 2025-04, it is April. This takes the last entry
  // of the history as the one in force, so the stored order matters.
  const from = isOther ? draft._from : draft.salHist?.at(-1)?.from
  // "0000-00" marks the salary somebody began with, which the history shows as "start"; no month
  // is named for it.
  return from && from !== '0000-00' ? monthText(from) : ''
}

/** What the figures above come to for a day and an hour. */
function drawRates(draft: Employee, from: string): Html {
  // Taken from the draft, so the figures follow what is typed before anything is saved.
  const { hour, day } = ratesOf(CO(), draft)
  // Whatever is neither hourly nor daily is treated as a monthly salary.
  const lead =
    draft.payType === 'hourly'
      ? 'Pay = hours worked × rate'
      : draft.payType === 'daily'
        ? 'Pay = days present × rate'
        : `Total salary ${money(fixedPay(draft))} / month`
  // An overtime rate that is blank or zero is described as automatic, with the multiplier beside
  // it; any other number is called the user's own rate.
  return html`
    <p class="note">
      ${lead} · Per day <b>${money(day)}</b> · Per hour <b>${money(hour)}</b>
      · Overtime / hour <b>${money(otRateOf(CO(), draft))}</b> (${num(draft.otRate) ? 'your rate' : `auto × ${otMult(CO())}`})
      ${from && html`· Counts from <b>${from}</b>`}
    </p>`
}

function drawHistory({ salHist = [] }: Employee): Html | false {
  // The first entry is the salary at the start, so three entries make two changes. With one entry
  // this is 0 and with none it is -1, and in both cases no history is drawn.
  const changes = salHist.length - 1
  const row = ({ from, basic, housing, transport, otherAllow, by, note }: (typeof salHist)[number]) => html`
    <tr>
      <td>${from === '0000-00' ? 'start' : from}</td>
      ${[basic, housing, transport, otherAllow].map(amount => html`<td class="n">${money(amount)}</td>`)}
      <td>${by}</td><td dir="auto">${note}</td>
    </tr>`
  // Newest first. The list is copied because sort() works in place: turning salHist itself round
  // would make countFrom take the oldest entry for the last one.
  return (
    changes > 0 &&
    html`
      <details>
        <summary>Salary history (${changes} change${changes > 1 && 's'})</summary>
        <div class="tbl"><table>
          <thead><tr><th>From</th>${['Basic', 'Housing', 'Transport', 'Other'].map(name => html`<th class="n">${name}</th>`)}<th>By</th><th>Reason</th></tr></thead>
          <tbody>${[...salHist].sort((a, b) => inOrder(b.from, a.from)).map(row)}</tbody>
        </table></div>
      </details>`
  )
}

/** They are for the authorities and the bank through which salaries are paid. */
function papersTitle(): string {
  if (isHere()) return canPay() ? 'UAE documents & WPS' : 'UAE documents'
  return canPay() ? 'Documents & bank' : 'Documents'
}

/**
 * The overtime mode is the one field of the pay part without the PAY limits. Where canPay() says
 * no, the heading therefore speaks of overtime, and the rates and the history are left out.
 */
const drawEmployee = (form: Form<Employee>): Html => html`
  ${!canPay() && html`<p class="muted">Salary and bank details are kept in Payroll Management.</p>`}
  ${form.draw()}
  <h3>${canPay() ? shortFor('Pay', 'Salary') : 'Overtime'}</h3>
  ${form.draw('pay')}
  ${canPay() && drawRates(form.draft(), countFrom(form))}
  ${canPay() && drawHistory(form.draft())}
  <h3>Job</h3>
  ${form.draw('job')}
  <h3>${papersTitle()}</h3>
  ${form.draw('papers')}`

/**
 * Each field gets its rule for changing from toChange by its key, but one that brings its own, as
 * those with PAY do, keeps it. The starting month is set for stored employees alone, since a new
 * one has no salary that could change.
 */
export const employeeDialog = recordDialog('employees', {
  key: 'emp',
  wide: true,
  access: { edit: ['hr', 'payroll'] },
  fields: fields.map(opened),
  blank: newEmployee,
  title: ({ name }) => (name ? `Edit employee · ${name}` : 'New employee'),
  // Who was there before overtime could be chosen has it as the company did.
  begin: employee => ({
    ...employee,
    payChannel: employee.payChannel || 'bank',
    otMode: employee.otMode || usualOt(employee),
    ...(isStored(employee) && { _from: usualFrom(CO(), employee, sheetMonth()) }),
  }),
  draw: drawEmployee,
  // The month and the reason are taken out of both the draft and the changes, so that neither is
  // stored as a property of the employee. The month is needed twice: _from is the one in the
  // window, and moved is the same field seen among the changes.
  store(company, { _from = '', _note = '', ...draft }, { _from: moved, _note: _, ...changes }) {
    // Looked up before anything is written, because the comparison below needs the history as it
    // was.
    const before = byId(company.employees, draft.id)
    const now = whole(company, () => {
      const employee = storeEmployee(company, draft, changes, { month: _from, note: _note })
      // Reached with a new month but the same figures: the salary is then moved to that month. If
      // the basic salary goes from 5000 to 5500 as well, storeEmployee has already been given the
      // month and nothing is moved.
      return moved && !Object.keys(changes).some(isOfSalary) ? moveSalary(company, draft.id, moved) : employee
    })
    // Compares the two lists by identity. The message therefore depends on a changed history being
    // a new array; entries added to the old one in place would go unnoticed. For a new employee
    // there is no earlier record and no special message.
    return before && now.salHist !== before.salHist
      ? `Saved ${now.name} – the salary counts from ${monthText(_from)}`
      : undefined
  },
  save: 'Save employee',
  told: ({ name }) => `Saved ${name.trim()}`,
  del: delEmp,
})
