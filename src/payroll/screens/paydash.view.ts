/*
 * Condenses the pay run of a month into totals and a status, and draws them as a dashboard above
 * the list of runs. payDash is the common source: the figures, the cells of the list and the
 * button for the next step all call it. The month isn't kept here but read through sheetMonth and
 * changed through setSheetMonth, which the month field and the list's action both use.
 */
import { type Access, refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import type { PayRun } from '../../core/staff'
import { action, onClick, ROW } from '../../core/ui/actions'
import { drawFigures } from '../../core/ui/figures'
import { monthField } from '../../core/ui/forms/day'
import { list } from '../../core/ui/list/list'
import { CO, money } from '../../core/ui/state'
import { monthText } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import type { Act } from '../../shell/menu/menu.view'
import { paidOf } from '../pay/final'
import { leftToPay, runOf, runState } from '../pay/runs'
import { setSheetMonth, sheetMonth } from '../sheet/chosen.view'
import { goToStaff, inCard, STAFF_TABS } from './staff.view'

/**
 * The keys are the statuses payDash can return: 'none' for a month without a run, the others from
 * runState. NEXT uses the same keys, so a new status needs an entry here and, if something is to
 * be done, there.
 */
const STATES = {
  none: { text: 'Not started', color: '#64748b' },
  draft: { text: 'Draft – being prepared', color: '#d97706' },
  approved: { text: 'Approved – not paid', color: '#2563eb' },
  part: { text: 'Part paid', color: '#d97706' },
  paid: { text: 'Paid', color: '#15803d' },
} as const

/** What a month's salaries come to, and how much of them was paid. */
export function payDash(company: Company, month: string) {
  // Without a run the rows are empty, so the totals are 0 and the status is 'none'; nothing is
  // calculated in advance. The active count is independent of the run.
  const run = runOf(company, month)
  const rows = run?.rows ?? []
  // Adds one amount over all rows. The deductions built with it include the advance parts advThis
  // and advRec but not advPay.
  const sum = (amountOf: (row: PayRun['rows'][number]) => number) =>
    rows.reduce((total, row) => total + amountOf(row), 0)
  // Negative rows stay in the sum: nets of 3000 and −200 give 2800, and the second row is also
  // counted under failed.
  const net = sum(row => num(row.net))
  return {
    run,
    inRun: rows.length,
    status: run ? runState(company, run) : ('none' as const),
    net,
    paid: run ? sum(({ empId }) => paidOf(company, run, empId)) : 0,
    active: company.employees.filter(({ status }) => status !== 'left').length,
    gross: sum(row => num(row.gross)),
    allow: sum(row => num(row.hEarn) + num(row.bonus)),
    ded: sum(
      ({ absentDed, fine, ded, hDed, advThis, advRec, statEmp }) =>
        num(absentDed) + num(fine) + num(ded) + num(hDed) + num(advThis) + num(advRec) + num(statEmp),
    ),
    ot: sum(row => num(row.otPay)),
    unpaid: run ? sum(row => leftToPay(company, run, row)) : 0,
    failed: rows.filter(row => num(row.net) < 0).length,
  }
}

/**
 * An id that is no longer found leaves the chosen month as it was.
 */
const pickRun = action('pdRun', {}, (id: string) => {
  const run = byId(CO().payruns, id)
  if (run) setSheetMonth(run.month)
})

const runs = list<PayRun>({
  key: 'payruns',
  title: 'Last pay runs',
  view: 'payroll',
  heading: true,
  rows: () => CO().payruns,
  order: () => ({ by: 'month', down: true }),
  columns: [
    {
      key: 'month',
      label: 'Month',
      kind: 'code',
      // The value stays the raw month, such as '2024-12', whose text order is also its order in
      // time. monthText only words it for the reader.
      value: ({ month }) => month,
      text: ({ month }) => monthText(month),
      words: true,
    },
    { key: 'count', label: 'Employees', kind: 'number', value: ({ rows }) => rows.length },
    { key: 'gross', label: 'Gross', kind: 'money', value: ({ month }) => payDash(CO(), month).gross },
    { key: 'net', label: 'Net', kind: 'money', value: ({ month }) => payDash(CO(), month).net },
    { key: 'paid', label: 'Paid', kind: 'money', value: ({ month }) => payDash(CO(), month).paid },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // Keeps what stands before the dash: 'Draft – being prepared' becomes 'Draft', and 'Paid'
      // stays whole. The split needs exactly this dash with a space on either side, so the texts
      // in STATES must keep to it.
      value: ({ month }) => STATES[payDash(CO(), month).status].text.split(' – ')[0],
      words: true,
      draw: (text, { month }) =>
        html`<span class="pill" style="--c: ${STATES[payDash(CO(), month).status].color}">${text}</span>`,
    },
  ],
  actions: [{ key: 'show', label: 'Show this month', icon: 'eye', on: onClick(pickRun, ROW) }],
  files: false,
  empty: 'No pay runs yet',
})

/** What is to be done next with a month, by where it stands. All of it is done in the salary sheet. */
const NEXT: Partial<Record<keyof typeof STATES, (month: string) => string>> = {
  // 'paid' has no entry because nothing is left to do; nextAct then falls back to its general
  // label.
  none: month => `Start payroll for ${monthText(month)}`,
  draft: () => 'Check and approve the salaries',
  approved: () => 'Pay the salaries',
  part: () => 'Pay the rest of the salaries',
}
/**
 * Starting a month needs only the edit permission; every later step asks for the 'approve' right
 * as well. For 'none' the spread of false adds nothing.
 */
const toDo = (status: keyof typeof STATES): Access => ({
  edit: 'payroll',
  ...(status !== 'none' && { right: 'approve' }),
})

/** What comes next for the salaries of the month. */
function nextAct(): Act {
  const month = sheetMonth()
  const { status } = payDash(CO(), month)
  // A refusal, or a status without an entry, leaves next undefined. The button then reads 'Open
  // the salary sheet' and loses its primary look, but it leads to the same tab either way.
  const next = refusal(toDo(status)) ? undefined : NEXT[status]?.(month)
  return { label: next ?? 'Open the salary sheet', look: next ? 'pri' : undefined, on: onClick(goToStaff, 'sheet') }
}

function drawDash(): Html {
  const month = sheetMonth()
  const found = payDash(CO(), month)
  const { text, color } = STATES[found.status]
  // Red appears only for a flagged count above zero: with bad set, 2 adds the colour, while 0 ends
  // the && and spreads nothing.
  const count = (label: string, value: number, bad = false) => ({
    label,
    value: String(value),
    ...(bad && value && { color: '#dc2626' }),
  })
  const amount = (label: string, value: number, color?: string) => ({ label, value: money(value), color })
  // 'Employees' counts every record, those who left included, while 'Active' leaves them out.
  // 'Waiting for approval' is 1 or 0, since it looks only at the run of this month.
  return html`
    <div class="row">
      <label>Payroll period ${monthField(setSheetMonth, [])('pdM', month)}</label>
      <span class="pill" style="--c: ${color}">${text}</span>
    </div>
    ${drawFigures(
      [
        count('Employees', CO().employees.length),
        count('Active', found.active),
        count('In this payroll', found.inRun),
        amount('Gross salary', found.gross),
        amount('Allowances & bonus', found.allow),
        amount('Deductions', found.ded),
        amount('Overtime', found.ot),
        { ...amount('Net payable', found.net), main: true },
        amount('Paid', found.paid, '#15803d'),
        amount('Not paid yet', found.unpaid, found.unpaid ? '#d97706' : undefined),
        count('Waiting for approval', found.status === 'draft' ? 1 : 0),
        count('Rows with errors', found.failed, true),
      ],
      '',
    )}
    <p class="muted">All figures come from the saved pay run of the month. Allowances here = pay-head earnings and bonuses; the fixed allowances are inside gross.</p>`
}

export function install() {
  STAFF_TABS.push({
    key: 'pdash',
    title: 'Dashboard',
    area: 'payroll',
    order: 10,
    draw: tabs => html`${inCard(tabs, drawDash())}${runs.draw()}`,
    // A function, so month, status and permissions are looked up again whenever the buttons are
    // asked for.
    acts: () => [nextAct()],
  })
}
