/*
 * Shows the unpaid purchase bills in a window, makes a bank file of the ticked ones and records
 * them as paid. Opening the window sets the ticks in the screen state and starts the form; the
 * list, its summary and both buttons then read the same ticks and form. Making a file and
 * recording are separate steps: the first leaves only an audit entry, the second stores payments
 * or sends them for approval. A supplier's account number can be typed in the list, and installing
 * adds the same number to the supplier's own form.
 */
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import { accountFault, accountNumber } from '../../core/money/iban'
import { addAfter } from '../../core/records/lists'
import { byId } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { openDocs, owedOf } from '../../core/trade/figures'
import { action, CHECKED, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { askConfirm, cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { choicesOf } from '../../core/ui/forms/options'
import { list } from '../../core/ui/list/list'
import { saveFile } from '../../core/ui/output/save'
import { CO, fdate, money, S, SET } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { groupBy } from '../../core/values/values'
import { withoutLocked } from '../../documents/access.view'
import { amountIn } from '../../documents/lists/columns.view'
import { partyFields } from '../../parties/partydialog.view'
import { mayEdit } from '../../shell/menu/menu.view'
import { itemFromAccount } from './onaccount'
import { docItem } from './openitems'
import {
  accountName,
  billsToPay,
  dueDay,
  payBills,
  payCSV,
  payingAccounts,
  payXML,
  setSupplierAccount,
  supplierAccount,
} from './payfile'

/**
 * Optional, because there are no ticks until the window has been opened once.
 */
declare module '../../core/ui/state' {
  interface ScreenState {
    /** The bills that are ticked to be paid through the bank. */
    payingBills?: Set<string>
  }
}

/**
 * The accounts are asked for through a function, so they are those of the company in use and not
 * of the moment this module loads.
 */
const payForm = form<{ accountId: string; date: string }>('pf', [
  { key: 'accountId', label: 'Pay from', options: () => choicesOf(payingAccounts(CO())) },
  { key: 'date', label: 'Payment date', kind: 'date' },
])

/**
 * Comparing with true makes a missing set count as nothing ticked.
 */
const isTicked = ({ id }: Doc) => S.payingBills?.has(id) === true
/**
 * Starts from the bills that are open now, not from the ticked ids. The id of a bill that has been
 * paid meanwhile may stay in the set without being paid again.
 */
const ticked = () => billsToPay(CO()).filter(isTicked)

const payFileTick = action('payFileTick', {}, (id: string, on: boolean) => {
  if (on) S.payingBills?.add(id)
  else S.payingBills?.delete(id)
})

/**
 * Stores first and checks afterwards. A faulty number therefore isn't lost: the user is told, and
 * the row keeps offering a field to correct it.
 */
const supIban = action('supIban', { edit: 'supp' }, (id: string, given: string) => {
  setSupplierAccount(CO(), id, given)
  const fault = accountFault(accountNumber(given))
  if (fault) toast(fault, 'bad')
})

/** Where the money goes. What is missing or wrong is filled in here, by whoever may change suppliers. */
function drawAccount(doc: Doc) {
  const { id, partyId, partyName } = doc
  const number = supplierAccount(CO(), doc)
  // A number without fault is plain text, so a good one can't be overwritten by accident here.
  if (number && !accountFault(number)) return typed(number)
  // Without a supplier record there is nowhere to store a number, and without the right nobody
  // may. Both see the faulty number, or that it is missing.
  if (!byId(CO().suppliers, partyId) || !mayEdit('supp')) return html`<span class="bad">${number || 'Missing'}</span>`
  return html`<input id="payfile-${id}-iban" class="bad" value="${number}" placeholder="${accountName(CO())}" aria-label="${accountName(CO())} · ${typed(partyName)}" aria-invalid="true" ${onChange(supIban, partyId ?? '', VALUE)}>`
}

/** What the supplier has with us already could pay some of a bill. */
function onAccount(doc: Doc) {
  // This only works out what could be used. An advance of 30 against a larger bill shows as 30 on
  // account, and the advance itself stays as it is.
  const { used } = itemFromAccount(CO(), docItem(CO(), doc))
  return used > 0 ? `${money(used)} on account` : ''
}

const bills = list<Doc>({
  key: 'payfile',
  title: 'Bills to pay',
  view: 'pay',
  files: false,
  rows: () => billsToPay(CO()),
  hint: 'Search bill or supplier',
  columns: [
    {
      key: 'on',
      label: '✓',
      kind: 'code',
      value: isTicked,
      // ROW and CHECKED stand for the bill's id and the new state of the box, which payFileTick
      // receives when it changes.
      draw: (_, doc) => html`
        <input type="checkbox" id="payfile-${doc.id}-on" aria-label="Pay ${doc.number}" ${isTicked(doc) && 'checked'} ${onChange(payFileTick, ROW, CHECKED)}>`,
      unsought: true,
      control: true,
    },
    { key: 'number', label: 'Bill', kind: 'code', value: ({ number }) => number },
    { key: 'ref', label: 'Reference', value: ({ ref }) => ref, behind: 'number' },
    { key: 'party', label: 'Supplier', value: ({ partyName }) => partyName },
    { key: 'account', label: 'On account', value: onAccount, words: true, behind: 'party', unsought: true },
    {
      key: 'iban',
      // A function, since the name of the account number is asked of the company in use.
      label: () => accountName(CO()),
      kind: 'code',
      // Where there is none, it leaves room to type one.
      value: doc => supplierAccount(CO(), doc) || 'Missing'.padEnd(50),
      words: doc => !supplierAccount(CO(), doc),
      draw: (_, doc) => drawAccount(doc),
      control: true,
    },
    { key: 'due', label: 'Due', kind: 'date', value: doc => dueDay(CO(), doc) },
    {
      key: 'left',
      label: 'To pay',
      kind: 'money',
      // In the bill's own currency, so these figures can't be added up across currencies; the
      // summary groups them first.
      value: doc => owedOf(CO(), doc),
      text: doc => amountIn(doc, owedOf(CO(), doc)),
    },
  ],
  // One sum for each currency. A bill that names none counts in the company's: with AED as that,
  // bills of 100 without a currency, 50 in AED and 20 in USD give AED 150 + USD 20.
  summary() {
    const sums = [...groupBy(ticked(), ({ cur }) => cur || SET().currency)].map(([cur, docs]) =>
      money(
        docs.reduce((sum, doc) => sum + owedOf(CO(), doc), 0),
        cur,
      ),
    )
    return html`<b>${ticked().length}</b> ticked ${sums.length > 0 && html`· <b>${sums.join(' + ')}</b>`}`
  },
  empty: 'No unpaid purchase bills',
})

/**
 * Needs both rights, as the file carries data out and belongs to payments.
 */
const payFileMake = action('payFileMake', { right: 'export', edit: 'pay' }, async (kind: 'csv' | 'xml') => {
  const { accountId, date } = payForm.read()
  // An emptied date means today. The name of the file and its content get the same day.
  const [day, docs] = [date || today(), ticked()]
  const name = `supplier-payments_${day}.${kind}`
  const saved =
    kind === 'csv'
      ? await saveFile(name, payCSV(CO(), docs, accountId, day), 'text/csv')
      : await saveFile(name, payXML(CO(), docs, accountId, day), 'application/xml')
  // Only a file that was really saved is audited. A refusal while the content is made comes
  // earlier still, before saveFile is called.
  if (saved) audit(CO(), 'Supplier payment file', `${docs.length} bills`)
})

const payFileDone = action('payFileDone', { edit: 'pay' }, async () => {
  const { accountId, date } = payForm.read()
  const [day, count] = [date || today(), ticked().length]
  if (!count) return toast('Tick the bills the bank has paid', 'bad')
  // Stands before the question, so that nobody confirms a day that is then refused.
  demandOpen(CO(), day)
  const question = `Record ${count} bill(s) as paid from the bank on ${fdate(day)}?`
  if (!(await askConfirm(question, 'Record as paid'))) return
  // Read again, because the ticks or the open bills may have changed while the question waited.
  // The account and the day remain those read before it.
  const docs = ticked()
  const held = payBills(CO(), docs, accountId, day)
  closeModal(true)
  // payBills answers with a text when the payments have to wait for approval; that takes the place
  // of the usual message.
  toast(held ?? `${docs.length} payment(s) recorded`, 'ok')
})

/** Opens the window. Bills are ticked that are due within a week, where the bank knows where to pay. */
export const payFile = action('payFile', { edit: 'pay' }, () => {
  const company = CO()
  // Called for its notice about bills with a password; the result isn't used. The list below comes
  // from billsToPay.
  withoutLocked(openDocs(company).filter(({ type }) => type === 'PB'))
  const open = billsToPay(company)
  if (!open.length) return toast('No unpaid purchase bills', 'bad')
  const week = addDays(today(), 7)
  // Dates are texts with the year first, so comparing them as text gives their order. The seventh
  // day counts, and overdue bills do too, but a bill without an account number stays unticked.
  const isDue = (doc: Doc) => dueDay(company, doc) <= week && supplierAccount(company, doc)
  // A new set each time, so ticks from an earlier opening don't come back.
  S.payingBills = new Set(open.filter(isDue).map(({ id }) => id))
  payForm.start({ accountId: payingAccounts(company)[0]?.id ?? '', date: today() })
  // Passed as a function, so that each drawing shows the current ticks and numbers.
  const body = () => html`
    <p>Tick the bills to pay. Quarlo makes the bank file (ISO 20022 pain.001 XML or CSV) for your bank's bulk-payment upload. After the bank has paid, press “Record as paid”.</p>
    ${payForm.draw()}
    ${bills.draw()}`
  openModal('Pay suppliers through the bank', body, {
    wide: true,
    nofocus: true,
    footer: () => html`
      ${cancelButton('Close')}
      <button class="btn" ${onClick(payFileMake, 'csv')}>CSV file</button>
      <button class="btn" ${onClick(payFileMake, 'xml')}>Bank XML (pain.001)</button>
      <button class="btn pri" ${onClick(payFileDone)}>Record as paid</button>`,
  })
})

export function install() {
  addAfter(partyFields.s, 'openBal', {
    key: 'iban',
    label: 'IBAN / account no.',
    width: 'wide',
    // Brings the number into its stored form, as setting it from the list does: “de89 3704 …”
    // becomes “DE893704…”.
    changed(supplier) {
      supplier.iban = accountNumber(supplier.iban)
    },
    // Suppliers saved without a number have no such property, hence the default.
    doubt: ({ iban = '' }) => accountFault(iban),
  })
}
