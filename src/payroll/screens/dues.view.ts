/*
 * Shows what employees and the company owe each other, in one tab with two faces. While S.empSel
 * names nobody who exists, the tab is a table of everybody's balance; once it names an employee,
 * it is that person's ledger from a chosen day to the end of this month. The pickers write
 * S.empSel or S.empFrom, and the rows, title and tools read them again through chosen(), from()
 * and to(), so what is drawn stays in step. Balances come from empBalance and ledger rows from
 * staffLedger, while entering, editing and deleting are left to actions of other modules.
 */
import { drawParticulars } from '../../books/accounting/ledger.view'
import type { BookRow } from '../../books/statements'
import { isOwed } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { action, onClick, ROW } from '../../core/ui/actions'
import { choose } from '../../core/ui/forms/choose'
import type { Column } from '../../core/ui/list/columns'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { CO, fdate, S } from '../../core/ui/state'
import { addMonths, monthEnd, today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { editRec } from '../../finance/entries.view'
import { onReport } from '../../shell/reportlinks.view'
import { empBalance } from '../pay/calc'
import { staffLedger } from '../pay/ledger'
import { delEmpTx, drawOwed, ENTRIES, empTxModal } from './entry.view'
import { STAFF_TABS } from './staff.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Whose ledger is shown, and from when. */
    empSel?: string
    empFrom?: string
  }
}

/**
 * Undefined both when nobody is picked and when the id belongs to no employee any more, so callers
 * have to cope with that.
 */
const chosen = () => byId(CO().employees, S.empSel)
/** In January, last year's: its last salaries are being paid. */
const from = () => S.empFrom || `${addMonths(today(), -1).slice(0, 4)}-01-01`
/** Salaries are booked at the end of their month, but often paid before. */
const to = () => monthEnd(today())

/**
 * The All balances button calls this with an id that belongs to nobody; chosen() then finds no
 * employee and the tab returns to the table.
 */
const setEmp = action('empSel', {}, (id: string) => {
  S.empSel = id
})
/**
 * As long as no day is stored, from() supplies the start: in March 2025 that is 2025-01-01, in
 * January 2025 it is 2024-01-01.
 */
const setFrom = action('empFrom', {}, (day: string) => {
  S.empFrom = day
})
/**
 * The keys are what owes() returns and what the balance filter compares with, and their order is
 * the order of the chips after All.
 */
const OWES = {
  company: 'Company owes employee',
  employee: 'Employee owes company',
  none: 'Settled',
} as const

/**
 * A positive balance is money the company owes. isOwed is asked for both signs, so a remainder it
 * doesn't count as owed in either direction ends up as settled.
 */
const owes = ({ id }: Employee): keyof typeof OWES => {
  const balance = empBalance(CO(), id)
  return isOwed(CO(), balance) ? 'company' : isOwed(CO(), -balance) ? 'employee' : 'none'
}

const owed = (side: keyof typeof OWES, label: string): Column<Employee> => ({
  key: side,
  label,
  kind: 'money',
  // Gives false on the other side, so an employee has an amount in at most one of the two columns
  // and the totals aren't set off against each other. A balance of -120 becomes 120 under "Owes
  // company".
  value: employee => owes(employee) === side && Math.abs(empBalance(CO(), employee.id)),
  total: true,
})

/** What everybody and the company owe each other. Each leads to his ledger. */
const balances = list<Employee>({
  key: 'dues',
  title: 'Employee balances',
  view: 'payroll',
  rows: () => CO().employees,
  order: () => ({ by: 'code', down: false }),
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code },
    {
      key: 'name',
      label: 'Employee',
      value: ({ name }) => name,
      text: ({ name, status }) => `${name}${status === 'left' ? ' (left)' : ''}`,
      words: ({ status }) => status === 'left',
      room: 2,
    },
    { key: 'designation', label: 'Designation', value: ({ designation }) => designation, extra: true },
    owed('company', 'Company owes'),
    owed('employee', 'Owes company'),
  ],
  filters: [
    {
      key: 'owes',
      label: 'Balance',
      chips: true,
      // Counted over all employees. As owes() gives exactly one key for each of them, the three
      // numbers add up to the one beside All.
      options: () => [
        ['', 'All', CO().employees.length],
        ...Object.entries(OWES).map(
          ([key, says]) => [key, says, CO().employees.filter(employee => owes(employee) === key).length] as const,
        ),
      ],
      keeps: side => employee => owes(employee) === side,
    },
  ],
  actions: [{ key: 'open', label: 'Ledger', icon: 'eye', on: onClick(setEmp, ROW) }],
  open: 'open',
  empty: 'No employees yet',
})

/** Goes to the next one, and from the last to the first. */
const stepEmp = action('empStep', {}, (step: 1 | -1) => {
  const { employees } = CO()
  const at = employees.findIndex(({ id }) => id === chosen()?.id)
  // With five employees, 4 + 1 wraps to 0 by the remainder, while 0 - 1 stays -1, which at() reads
  // as the last. Steps follow the stored order of the employees.
  S.empSel = employees.at((at + step) % employees.length)?.id
})

interface Row extends BookRow {
  id: string
}
/**
 * A row that comes from an entry takes that entry's id, which the row actions need to find it in
 * empTx. Other rows just get their position, such as "3", which can change with the period.
 */
const rowsOf = derivedFor((company, id: string, from: string, to: string): readonly Row[] =>
  staffLedger(company, id, from, to).map((row, at) => ({
    ...row,
    id: row.src?.k === 'emp' ? row.src.id : String(at),
  })),
)

function drawChoice(): Html {
  const employee = chosen()
  // Stays undefined without an employee, and the report button is then left out.
  const report = employee && onReport('empled', { emp: employee.id, from: from(), to: to() })
  return html`
    <button class="btn" ${onClick(setEmp, '')}>All balances</button>
    <button class="btn icon" aria-label="Employee before" ${onClick(stepEmp, -1)}>◀</button>
    ${choose({ id: 'emp-sel', of: ['employees'], chosen: employee?.id ?? '', label: 'Employee' }, setEmp)}
    <button class="btn icon" aria-label="Next employee" ${onClick(stepEmp, 1)}>▶</button>
    ${dayTool('From', 'emp-from', from(), setFrom)}
    ${report && html`<button class="btn" ${report}>Report / PDF</button>`}`
}

function drawButtons(): Html | false {
  const employee = chosen()
  return (
    employee !== undefined &&
    html`
      <div class="listline">
        ${drawOwed(employee.id)}
        <span class="push row">
          ${Object.entries(ENTRIES).map(
            ([type, label]) =>
              html`<button class="btn low" ${onClick(empTxModal, employee.id, type as keyof typeof ENTRIES)}>${label}</button>`,
          )}
        </span>
      </div>`
  )
}

/** What is only set aside moves nothing yet. */
const drawDetails = (_: Html, row: Row) => (row.dr || row.cr ? drawParticulars(row) : html`${row.particulars}`)

/**
 * Edit and Delete are offered for these rows alone, because the id of any other row is a mere
 * position and names no entry.
 */
const isOwn = ({ src }: Row) => src?.k === 'emp'

/**
 * The last column turns the ledger's balance round, so that money owed to the employee is
 * positive. Subtracting from 0 keeps a settled balance at 0, where a plain minus would give -0.
 */
const ledger = list<Row>({
  key: 'empledger',
  title: () => `${chosen()?.name ?? 'Employees'} · from ${fdate(from())}`,
  view: 'payroll',
  rows: () => (chosen() ? rowsOf(CO(), chosen()?.id ?? '', from(), to()) : []),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'ref', label: 'Ref', kind: 'code', value: ({ ref }) => ref, extra: true },
    { key: 'type', label: 'Type', kind: 'code', value: ({ type }) => type, words: true },
    { key: 'details', label: 'Details', value: ({ particulars }) => particulars, draw: drawDetails },
    { key: 'cr', label: 'Credit (earned)', kind: 'money', value: ({ cr }) => cr || false, total: true },
    { key: 'dr', label: 'Debit (paid / deducted)', kind: 'money', value: ({ dr }) => dr || false, total: true },
    { key: 'owes', label: 'Company owes', kind: 'money', value: ({ balance }) => 0 - balance },
  ],
  tools: [drawChoice],
  bars: [drawButtons],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(editRec, 'empTx', ROW), when: isOwn },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delEmpTx, ROW), when: isOwn },
  ],
  empty: 'No employees yet',
})

export function install() {
  STAFF_TABS.push({
    key: 'led',
    title: 'Employee ledger & dues',
    area: 'payroll',
    order: 50,
    fill: true,
    // Decided anew at each drawing, so picking somebody in the table is enough to open his ledger.
    draw: tabs => (chosen() ? ledger : balances).draw(tabs),
  })
}
