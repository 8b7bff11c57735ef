/*
 * Puts expense claims on the screen: a dialog to enter them, a window to read them, a list with
 * actions, and an alert on the dashboard. The rules stay in the claims module; the actions here
 * call it and show what it returns. One list serves both the staff screen and the expenses screen.
 * Nothing appears there until install has registered the tabs, the alert and the way in from
 * reports.
 */
import { refusal } from '../../core/access/access'
import { stored } from '../../core/kinds/references'
import { plain } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import type { ClaimLine, ExpenseClaim } from '../../core/trade/claims'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, askText, cancelButton, openModal, toast } from '../../core/ui/dialogs'
import { drawFacts } from '../../core/ui/facts'
import { tableOf } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import { recordDialog, recordEditors } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, F, fdate, SET } from '../../core/ui/state'
import { called } from '../../core/values/given'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { expenseTabs } from '../../finance/expenses/expenses.view'
import { canPay } from '../../payroll/employees'
import { goToStaff, STAFF_TABS } from '../../payroll/screens/staff.view'
import { dashAlerts } from '../../shell/dashboard.view'
import {
  CLAIMING,
  claimDecide,
  claimSave,
  claimSubmit,
  DECIDING,
  demandDecidable,
  isOpen,
  newClaim,
  newClaimLine,
  toDecide,
} from './claims'

/**
 * Every status needs an entry, as the pill, the status column and the filter all read from here.
 * The order is also that of the filter chips.
 */
const STATES = {
  draft: { label: 'Draft', color: '#64748b' },
  submitted: { label: 'Waiting for approval', color: '#b45309' },
  approved: { label: 'Approved – owed to employee', color: '#15803d' },
  rejected: { label: 'Rejected', color: '#dc2626' },
} as const

/**
 * A claim whose employee can't be found still gets drawn, with a question mark for the name.
 */
const nameOf = ({ empId }: ExpenseClaim) => byId(CO().employees, empId)?.name ?? '?'

const costs = tableOf<ClaimLine, ExpenseClaim>(() => ({
  blank: () => newClaimLine(CO()),
  add: '+ Cost',
  fields: [
    { key: 'date', label: 'Date', kind: 'date', letters: 14 },
    { key: 'cat', label: 'Category', options: () => typedNames(SET().expCats) },
    { key: 'desc', label: 'What for', room: 2 },
    {
      key: 'amount',
      label: () => `Amount incl. ${taxName(CO())}`,
      kind: 'money',
      letters: 16,
      // A line with a description but no amount is asked about, because saving would drop it
      // without a word. An untouched blank line has no description and isn't asked about.
      asked: ({ desc, amount }) => Boolean(desc.trim()) && !num(amount),
    },
    { key: 'vat', label: () => `${taxName(CO())} in it`, kind: 'money', letters: 12 },
  ],
}))

/**
 * Submit and Save draft share one path through store and differ only in its last argument.
 */
const dialog = recordDialog('claims', {
  key: 'claim',
  wide: true,
  access: CLAIMING,
  blank: newClaim,
  title: ({ no }) => (no ? `Edit ${no}` : 'New expense claim'),
  fields: [
    { key: 'empId', label: 'Employee', of: ['employees'], only: ({ status }) => status !== 'left' },
    { key: 'purpose', label: 'Purpose', width: 'wide' },
    { key: 'lines', label: 'Costs', table: costs },
  ],
  draw: form => html`
    ${form.draw()}
    <p class="muted">Enter ${taxName(CO())} only when the receipt is a tax invoice in the company’s name.</p>`,
  save: 'Submit',
  keep: 'Save draft',
  // Keeping a draft means that it isn't done, hence the negation. The message goes by the status
  // that comes back: a rejected claim that is only kept stays rejected and is reported as saved.
  store(company, draft, _, isKept) {
    const { no, status } = claimSave(company, draft, !isKept)
    return status === 'submitted' ? `${no} submitted` : `${no} saved`
  },
})

const submit = action('claimSubmit', CLAIMING, (id: string) => toast(`${claimSubmit(CO(), id).no} submitted`, 'ok'))

/**
 * Whoever may not decide is refused before any question is put to him. claimDecide checks again
 * after the answer, since the claim may have changed while the dialog was open.
 */
const decide = action('claimDecide', DECIDING, async (id: string, yes: boolean) => {
  const claim = demandDecidable(CO(), id)
  const { no, total } = claim
  if (!yes)
    return askText(`Reject ${no}`, 'Reason', 'Reject', {
      // An empty reason is refused by claimDecide, so the message below appears only after a real
      // rejection.
      act(reason) {
        claimDecide(CO(), id, false, reason)
        toast('Rejected', 'ok')
      },
    })
  // Read once, so that the question and the final message name the same amount and person.
  const [amount, name] = [plain(CO(), total), nameOf(claim)]
  if (!(await askConfirm(`Approve ${no} for ${amount}? The company will owe this to ${name}.`, 'Approve'))) return
  claimDecide(CO(), id, true)
  toast(`${no} approved – ${amount} owed to ${name}`, 'ok')
})

const drawStatus = ({ status }: ExpenseClaim) =>
  html`<span class="pill" style="--c: ${STATES[status].color}">${STATES[status].label}</span>`

/**
 * Shows the stored lines without a way to change them. Tax of zero becomes a dash, and the history
 * heading is left out as long as nothing has happened to the claim.
 */
function drawClaim(claim: ExpenseClaim): Html {
  const { created, purpose, lines, total, hist = [] } = claim
  const tax = taxName(CO())
  return html`
    <p>${drawStatus(claim)}</p>
    ${drawFacts([
      ['Employee', typed(nameOf(claim))],
      ['Purpose', typed(purpose)],
      ['Entered', fdate(created)],
    ])}
    <div class="tbl">
      <table>
        <thead><tr><th>Date</th><th>Category</th><th>What for</th><th class="n">Amount incl. ${tax}</th><th class="n">${tax} in it</th></tr></thead>
        <tbody>${lines.map(
          ({ date, cat, desc, amount, vat }) => html`
            <tr><td>${fdate(date)}</td><td>${called(cat)}</td><td dir="auto">${typed(desc)}</td><td class="n">${plain(CO(), amount)}</td><td class="n">${vat ? plain(CO(), vat) : '–'}</td></tr>`,
        )}</tbody>
        <tfoot><tr><td>Total</td><td></td><td></td><td class="n">${plain(CO(), total)}</td><td></td></tr></tfoot>
      </table>
    </div>
    ${hist.length > 0 && html`<h3>History</h3>`}
    ${hist.map(({ d, s, by, note }) => html`<p class="muted" dir="auto">${fdate(d)} · ${s} · ${typed(by)}${note && html` – ${typed(note)}`}</p>`)}`
}

/**
 * Both callbacks look the claim up by its id instead of holding on to the object, because each
 * change stores a new object in place of the old one. Payroll may look here, though it isn't among
 * those who may enter or decide.
 */
const open = action('claimOpen', { view: ['hr', 'exp', 'payroll'] }, (id = '') =>
  openModal(stored(CO(), 'claims', id).no, () => drawClaim(stored(CO(), 'claims', id)), {
    wide: true,
    footer: () => cancelButton('Close'),
  }),
)

/**
 * Mirrors the status check in demandDecidable, so that Approve and Reject are offered only where
 * they can succeed by status. Whose claim it is gets checked on pressing.
 */
const isWaiting = ({ status }: ExpenseClaim) => status === 'submitted'

const claims = list<ExpenseClaim>({
  key: 'claims',
  title: 'Expense claims',
  of: 'claims',
  view: ['hr', 'exp', 'payroll'],
  rows: () => CO().claims,
  order: () => ({ by: 'no', down: true }),
  columns: [
    { key: 'no', label: 'No.', kind: 'code', value: ({ no }) => no },
    { key: 'created', label: 'Entered', kind: 'date', value: ({ created }) => created, extra: true },
    { key: 'employee', label: 'Employee', value: nameOf },
    { key: 'purpose', label: 'Purpose', value: ({ purpose }) => purpose },
    { key: 'total', label: 'Total', kind: 'money', value: ({ total }) => total, total: true },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The label stands for the status here, while the filter further down compares the bare key.
      value: ({ status }) => STATES[status].label,
      words: true,
      draw: (_, claim) => drawStatus(claim),
    },
    {
      key: 'why',
      label: 'Reason',
      // The decision stays on a claim that was corrected and sent in again. Without the check of
      // the status, the old reason would still be shown while the claim waits or after it is
      // approved.
      value: ({ status, decided }) => (status === 'rejected' ? decided?.why : undefined),
      behind: 'status',
    },
  ],
  filters: [
    {
      key: 'status',
      label: 'Status',
      chips: true,
      // Each chip pairs the stored status with its label; the key is what keeps receives.
      options: () => [['', 'All'], ...Object.entries(STATES).map(([key, { label }]) => [key, label] as const)],
      keeps: chosen => claim => claim.status === chosen,
    },
  ],
  add: () => ({ label: '+ Expense claim', on: onClick(dialog.open) }),
  actions: [
    { key: 'view', label: 'View', icon: 'eye', on: onClick(open, ROW) },
    { key: 'ok', label: 'Approve', icon: 'check', on: onClick(decide, ROW, true), when: isWaiting },
    { key: 'no', label: 'Reject', icon: 'x', on: onClick(decide, ROW, false), when: isWaiting },
    { key: 'send', label: 'Submit', icon: 'send', on: onClick(submit, ROW), when: isOpen },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(dialog.open, ROW), when: isOpen },
    {
      key: 'del',
      label: 'Delete',
      icon: 'trash-2',
      on: onClick(dialog.del, ROW),
      // The same rule as in the claims module, which refuses to delete an approved claim. Change
      // both together, or the button offers what is then refused.
      when: ({ status }) => status !== 'approved',
    },
  ],
  buttons: ['ok', 'no', 'send', 'edit'],
  open: 'view',
  foot: 'Approved claims are owed to the employee (employee ledger). Pay them from “Employee ledger & dues”.',
  empty: 'No claims yet',
})

/**
 * Adds to lists that other screens own, so a second call would add the tabs and the alert twice.
 */
export function install() {
  // Reports lead to a claim as it is; only some can still be changed.
  recordEditors.set('claims', { open, del: dialog.del, fields: [] })
  STAFF_TABS.push({
    key: 'claim',
    title: 'Expense claims',
    // HR managers decide on them, and can't open the screen about pay.
    get area() {
      // Worked out at each reading, because another user may sign in after install. A fixed value
      // would keep the tab where the first user had it.
      return canPay() ? 'payroll' : 'hr'
    },
    order: 70,
    draw: claims.draw,
    fill: true,
    list: claims,
  })
  // The same list object as in the staff tab, so columns, filters and actions are the same in both
  // places.
  expenseTabs.push({ key: 'claims', title: 'Expense claims', list: claims, when: () => F('hr') })
  dashAlerts.push({
    // Only those who may decide are told; for the others the alert would lead to nothing they can
    // do.
    when: () => !refusal(DECIDING),
    text() {
      const { length } = toDecide(CO())
      // Gives false when nothing waits, and so no text. One claim reads "1 expense claim", two
      // read "2 expense claims".
      return length > 0 && html`<b>${length}</b> expense claim${length > 1 && 's'} waiting for approval`
    },
    place: 'hr',
    // Leads to the staff tab by its key, claim, which differs from the key claims of the expenses
    // tab.
    on: () => onClick(goToStaff, 'claim'),
    priority: 12,
    color: '#c026d3',
  })
}
