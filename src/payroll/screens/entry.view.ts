/*
 * Handles single entries of an employee, such as an advance, a payment or a fine. A new one begins
 * in empTxModal, which fills the shared form and opens its dialog; the Save button then runs
 * saveEmpTx, which reads that same form, so the form must have been started first. Existing
 * entries are changed through the editor that install registers, and deleted after a question.
 */
import { byId } from '../../core/records/records'
import { isLent, type StaffTransaction } from '../../core/staff'
import { action, onClick } from '../../core/ui/actions'
import { askForGood, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { named } from '../../core/ui/forms/options'
import { CO, fdate, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { entryEditor } from '../../finance/entries.view'
import { accountOptions } from '../../finance/payments/payment.view'
import { employeeOf } from '../employees'
import { empBalance } from '../pay/calc'
import { changeEntry, deleteEntry, MONEY_TYPES, type StaffEntry, storeEntry } from '../pay/entries'

const EDIT = { edit: 'payroll' }

/** What can be entered for an employee, and what its dialog is called. */
export const ENTRIES = {
  advance: 'Give advance',
  loan: 'Give loan',
  salary: 'Pay employee',
  repay: 'Employee repaid',
  bonus: 'Add bonus',
  deduction: 'Add deduction / fine',
} as const
type EntryType = keyof typeof ENTRIES

interface Draft extends StaffEntry {
  type: StaffTransaction['type']
}

const moves = ({ type }: Draft) => MONEY_TYPES.includes(type)

/**
 * Two fields share the key accountId but never appear together: one leaves out repayments and the
 * other is for them alone. Entries that move no money show neither.
 */
const entry = form<Draft>('empTx', [
  { key: 'amount', label: 'Amount', kind: 'money' },
  { key: 'date', label: 'Date', kind: 'date' },
  {
    key: 'accountId',
    label: 'Paid from',
    options: accountOptions,
    when: draft => moves(draft) && draft.type !== 'repay',
  },
  { key: 'accountId', label: 'Received into', options: accountOptions, when: ({ type }) => type === 'repay' },
  { key: 'installment', label: 'Recover per month', kind: 'money', when: isLent },
  { key: 'note', label: 'Note / reason', width: 'full' },
])

/** "Company owes 250.00" */
export function drawOwed(id: string) {
  // Goes by the sign alone, so a balance of exactly zero reads as the company owing 0.00.
  const balance = empBalance(CO(), id)
  return balance < 0
    ? html`<span class="bad">Owes company <b>${money(-balance)}</b></span>`
    : html`<span>Company owes <b>${money(balance)}</b></span>`
}

const saveEmpTx = action('saveEmpTx', EDIT, (id: string, type: EntryType) => {
  // The instalment is taken out and put back for lent money only. Otherwise the employee's usual
  // instalment, filled in at the start, would be stored with a bonus too.
  const { installment, ...given } = entry.read()
  const held = storeEntry(CO(), id, type, { ...given, ...(isLent(entry.draft()) && { installment }) })
  // Comes after storing, so the dialog stays open with its input if storeEntry throws.
  closeModal(true)
  toast(held ?? 'Saved', 'ok')
})

export const empTxModal = action('empTxModal', EDIT, (id: string, type: EntryType) => {
  const { name, installment } = employeeOf(CO(), id)
  const owed = empBalance(CO(), id)
  // An amount is suggested only for a payment, and only while something is owed: 250 is filled in
  // as 250, -80 leaves the field blank.
  entry.start({
    type,
    date: today(),
    accountId: CO().accounts[0]?.id ?? '',
    note: '',
    amount: type === 'salary' && owed > 0 ? owed : '',
    installment: num(installment) || '',
  })
  openModal(`${ENTRIES[type]} · ${name}`, () => html`${entry.draw()}<p class="muted">${drawOwed(id)}</p>`, {
    footer: mainButton('Save', onClick(saveEmpTx, id, type)),
  })
})

export const delEmpTx = action('delEmpTx', { right: 'del', ...EDIT }, async (id: string) => {
  const found = byId(CO().empTx, id)
  // An entry that is already gone is passed over without a question.
  if (found && (await askForGood('Delete this entry?', fdate(found.date), money(found.amount), found.note)))
    deleteEntry(CO(), id)
})

export function install() {
  entryEditor('empTx', {
    module: 'payroll',
    title: () => 'Edit employee entry',
    fields: [
      {
        key: 'type',
        label: 'Type',
        // Adds gratuity, which has no button of its own, and the entry's present type, so that an
        // unlisted one can still be shown. The Set keeps a type such as "bonus" from appearing
        // twice.
        options: ({ type }) => named([...new Set([...Object.keys(ENTRIES), 'gratuity', type])]),
      },
      { key: 'date', label: 'Date', kind: 'date' },
      { key: 'amount', label: 'Amount', kind: 'money' },
      {
        key: 'accountId',
        label: 'Paid from / to',
        options: accountOptions,
        when: ({ type }) => MONEY_TYPES.includes(type),
      },
      { key: 'note', label: 'Note', width: 'wide' },
    ],
    // The first account is filled in on a copy, so merely opening the editor leaves the stored
    // entry as it was.
    begin: entry => (entry.accountId === '' ? { ...entry, accountId: CO().accounts[0]?.id ?? '' } : entry),
    change: changeEntry,
  })
}
