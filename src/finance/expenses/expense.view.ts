/*
 * Holds the dialogs in which expenses are entered, corrected, paid and deleted and their receipts
 * looked at. Most of it shares one draft in xForm: openExpense starts it, the fields, lines and
 * receipt actions change it, and saveExp reads it and passes it on to be stored. The small dialogs
 * for a new supplier or category write their result back into that draft, so they need an expense
 * that is open. Paying a stored expense goes through the payment form instead. What can't be
 * stored at once is told to the user in place of the success message.
 */
import { waitingOf, waitingRecord } from '../../core/kinds/newrecords'
import { storeRecord } from '../../core/kinds/storing'
import { isOwed, plain } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { type Expense, type ExpenseLine, expAmount, expBalance, expPaid, expTotals } from '../../core/trade/expenses'
import type { Party } from '../../core/trade/parties'
import { freeOnAccount } from '../../core/trade/partymoves'
import { offeredCentres } from '../../core/trade/projects'
import { action, FILES, onClick, onFiles, ROW } from '../../core/ui/actions'
import { askForGood, askText, cancelButton, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { lines } from '../../core/ui/forms/lines'
import { named, orNone, typedNames } from '../../core/ui/forms/options'
import { recordEditors } from '../../core/ui/forms/records'
import type { RowAction } from '../../core/ui/list/table'
import { shrink } from '../../core/ui/output/pictures'
import { saveFile } from '../../core/ui/output/save'
import { perform, render } from '../../core/ui/page'
import { CO, F, fdate, money, SET } from '../../core/ui/state'
import { _unb64 } from '../../core/values/base64'
import { type Html, html } from '../../core/values/html'
import { num, safeName } from '../../core/values/values'
import { newParty } from '../../parties/parties'
import { offeredRates } from '../../tax/rates.view'
import { expenseItem } from '../payments/openitems'
import { accountOptions, agrees, payForm, payItem, readPayment } from '../payments/payment.view'
import {
  addCategory,
  blankExpenseLine,
  copyExpense,
  deleteExpense,
  demandDeletable,
  expenseDue,
  expenseRedated,
  newExpense,
  payExpense,
  storeExpense,
} from './expenses'

/**
 * What the dialog works on. The tick belongs to the dialog alone: saveExp takes it out before the
 * expense is stored.
 */
interface ExpenseDraft extends Expense {
  /** Whether it is paid as it is saved. */
  paidNow: boolean
}

/**
 * Judged by whether the id is among the stored expenses, so one that still waits to be approved
 * counts as new as well.
 */
const isNew = ({ id }: Expense) => !byId(CO().expenses, id)
/**
 * Once an expense is stored, the tick no longer matters. The account field stands twice in the
 * form with opposite conditions on this, so that only its label seems to change between "Paid
 * from" and "Default account".
 */
const paysNow = (draft: ExpenseDraft) => isNew(draft) && draft.paidNow

/**
 * Offered among the categories but not one of them: choosing it is recognised by this very text.
 */
const NEW_CATEGORY = '+ New category…'

const newCat = action('newCat', { edit: 'exp' }, async () => {
  // Held across the question, so that the name goes to the expense it was asked for. Without a
  // name the category stays as it was.
  const draft = xForm.draft()
  const name = await askText('New expense category', 'Category name', 'Add')
  if (name) draft.category = addCategory(CO(), name)
})

const supplierForm = form<Party>('xs', [
  { key: 'name', label: 'Supplier name' },
  { key: 'phone', label: 'Phone' },
  { key: 'taxId', label: () => SET().trnLabel },
])

const expNewSuppSave = action('expNewSuppSave', { edit: 'supp' }, () => {
  const supplier = supplierForm.read()
  const held = storeRecord(CO(), 'suppliers', supplier, {})
  closeModal(true)
  if (!held) xForm.set('supplierId', supplier.id)
  // Whoever has to be approved first can't be chosen yet, but the expense is his.
  else Object.assign(xForm.draft(), { supplierId: supplier.id, payee: supplier.name })
  render()
  // Looked up after drawing, so that the focus goes to the field that is on the page now.
  document.getElementById('x-ref')?.focus()
  toast(held ?? 'Supplier added', 'ok')
})

const expNewSupp = action('expNewSupp', { edit: 'supp' }, () => {
  // The 30 days stand after what newParty gives and so override it.
  supplierForm.start({ ...newParty(CO(), 's', 200), terms: 30 })
  openModal('New supplier', () => supplierForm.draw(), {
    footer: () =>
      html`${cancelButton('Back')}<button class="btn pri" ${onClick(expNewSuppSave)}>Save supplier</button>`,
  })
})

const expRcp = action('expRcp', {}, async ([file]: File[]) => {
  // Shrinking takes a while, so the draft is held first and the picture ends up in the expense it
  // was chosen for. Without a file the former receipt stays.
  const draft = xForm.draft()
  if (file) draft.receipt = await shrink(file, 900, 'image/jpeg', 0.7)
})

const expNoRcp = action('expNoRcp', {}, () => {
  // Only the draft loses it; a stored expense keeps its receipt until the dialog is saved.
  xForm.draft().receipt = ''
})

/**
 * A receipt is kept as a data URL, and its beginning tells pictures from other files such as PDFs.
 */
const isPicture = (receipt: string) => receipt.startsWith('data:image/')

/**
 * The view buttons pass no id, so viewReceipt takes the receipt from the draft and can show one
 * that isn't saved yet.
 */
const drawReceipt = ({ receipt }: Expense): Html => html`
  <div class="field">
    <span>Receipt photo</span>
    <div class="row">
      ${receipt && (isPicture(receipt) ? html`<button class="thumb" aria-label="View receipt" ${onClick(viewReceipt)}><img src="${receipt}" alt=""></button>` : html`<button class="link" ${onClick(viewReceipt)}>View receipt</button>`)}
      <label class="btn">${receipt ? 'Change' : 'Attach'}
        <input type="file" class="said" id="x-photo" accept="image/*" ${onFiles(expRcp, FILES)}>
      </label>
      ${receipt && html`<button class="btn quiet" ${onClick(expNoRcp)}>Remove</button>`}
    </div>
  </div>`

/** In the order of the dialog; the part "more" stands below what was bought. */
export const expenseFields: Field<ExpenseDraft>[] = [
  {
    key: 'date',
    label: 'Date',
    kind: 'date',
    // Only a new expense is adapted to another date, for which the date before is handed on as
    // well. Correcting the date of a stored one changes nothing else here.
    changed: (draft, before) => isNew(draft) && expenseRedated(CO(), draft, String(before)),
  },
  {
    key: 'category',
    label: 'Category',
    options: () => [...typedNames(SET().expCats), ...named([NEW_CATEGORY])],
    changed(draft, before) {
      if (draft.category !== NEW_CATEGORY) return
      // The former category is put back before the question is asked. Whoever cancels it keeps
      // that one, and the text of the extra choice never stays behind as a category.
      draft.category = String(before)
      perform(newCat)
    },
  },
  {
    key: 'supplierId',
    label: 'Supplier (optional)',
    of: ['suppliers'],
    hint: '— not a saved supplier —',
    beside: () => html`<button class="link" ${onClick(expNewSupp)}>+ new</button>`,
    changed(draft) {
      // A chosen supplier overwrites payee and due date, even typed ones. When the choice is taken
      // back none is found, and both stay as they are.
      const supplier = byId(CO().suppliers, draft.supplierId)
      if (supplier) Object.assign(draft, { payee: supplier.name, due: expenseDue(CO(), draft) })
    },
  },
  { key: 'payee', label: 'Paid to (who)', hint: 'Shop, person, company' },
  { key: 'ref', label: 'Bill / receipt no.' },
  { key: 'desc', label: 'Short description', width: 'wide', hint: 'e.g. Office rent for November' },
  // Seldom typed: whoever enters one receipt after another begins with the date.
  { key: 'number', label: 'Number' },
  {
    key: 'paidNow',
    label: 'Paid now',
    kind: 'checkbox',
    part: 'more',
    when: isNew,
    changed(draft) {
      // Only an empty due date is filled, so one that was typed or came with the supplier survives
      // ticking and unticking.
      if (!draft.paidNow) draft.due ||= expenseDue(CO(), draft)
    },
  },
  { key: 'accountId', label: 'Paid from', options: accountOptions, part: 'more', when: paysNow },
  { key: 'accountId', label: 'Default account', options: accountOptions, part: 'more', when: draft => !paysNow(draft) },
  { key: 'due', label: 'Due date', kind: 'date', part: 'more', when: draft => !paysNow(draft) },
  {
    key: 'cc',
    label: 'Cost centre',
    options: () => orNone(offeredCentres(CO())),
    part: 'more',
    when: () => F('cc'),
  },
  { key: 'receipt', label: 'Receipt photo', part: 'more', draw: drawReceipt },
  { key: 'notes', label: 'Notes', kind: 'area', width: 'full', part: 'more' },
]
/**
 * The key is the front of the ids of its fields, such as x-ref, which is looked up when a new
 * supplier has been saved.
 */
export const xForm = form('x', expenseFields)

const expenseLines = lines<ExpenseLine>({
  key: 'xl',
  // Asks for the draft each time, so the lines follow whichever expense the form was last started
  // with.
  lines: () => xForm.draft().lines,
  blank: () => blankExpenseLine(CO(), xForm.draft().date),
  fields: [
    { key: 'desc', label: 'Item / service', room: 2 },
    { key: 'qty', label: 'Qty', kind: 'number', letters: 8 },
    {
      key: 'price',
      label: 'Price',
      kind: 'money',
      letters: 12,
      // A line with "Diesel" and no price is asked for one; a line without a description, such as
      // the blank one at the end, is left in peace.
      asked: ({ desc, price }) => Boolean(desc?.trim()) && !num(price),
    },
    { key: 'tax', label: 'Tax %', kind: 'number', letters: 8, suggested: offeredRates },
    {
      key: 'amount',
      label: 'Amount',
      kind: 'money',
      letters: 14,
      // Worked out from the other cells at each drawing; the amount can't be typed.
      draw: line => html`<b>${plain(CO(), expAmount(line))}</b>`,
    },
  ],
})

function drawExpense(): Html {
  // Net, tax and total come from the draft, so they follow the typing before anything is saved. If
  // 40 is paid and the only line, free of tax, goes from 40 to 50, 10 is shown as still to pay.
  const { net, tax, total } = expTotals(CO(), xForm.draft())
  const paid = expPaid(CO(), xForm.draft())
  return html`
    <div class="stack">
      ${xForm.draw()}
      <section>
        <h3>What was bought</h3>
        ${expenseLines.draw()}
        <div class="under-lines">
          <button class="btn" ${onClick(expenseLines.add)}>+ Add line</button>
          <dl class="totals">
            <dt>Net</dt><dd>${money(net)}</dd>
            <dt>${SET().taxLabel}</dt><dd>${money(tax)}</dd>
            <dt class="total">Total</dt><dd class="total">${money(total)}</dd>
            ${paid !== 0 && html`<dt>Paid</dt><dd>${money(paid)}</dd><dt>Still to pay</dt><dd>${money(total - paid)}</dd>`}
          </dl>
        </div>
      </section>
      ${xForm.draw('more')}
    </div>`
}

export const saveExp = action('saveExp', { edit: 'exp' }, () => {
  // The lines have their own reader and come first, so that the draft already holds them when the
  // form is read.
  expenseLines.read()
  const { paidNow, ...draft } = xForm.read()
  // Looked up at saving and not remembered from the opening, so that the changes are laid over the
  // latest stored copy. A new expense has none and is stored whole.
  const stored = byId(CO().expenses, draft.id)
  const { supplierId = '', payee } = draft
  // Has to be measured before storing, as the difference afterwards shows what this change set
  // free.
  const before = freeOnAccount(CO(), 's', supplierId)
  // Others may have changed what the user didn't.
  const held = storeExpense(CO(), stored ? { ...stored, ...xForm.changes() } : draft, paidNow)
  // Comes after storing: if that throws, the dialog stays open with all that was typed.
  closeModal(true)
  // Nothing of it may seem to be lost.
  const kept = freeOnAccount(CO(), 's', supplierId) - before
  // If 20 more is free on the supplier's account than before, the message says so. A difference
  // too small to be owed isn't mentioned.
  const more = isOwed(CO(), kept) ? ` – ${money(kept)} paid on it is now on account of ${payee}` : ''
  toast(held ?? `Expense saved${more}`, 'ok')
})

/** Opens an expense in its dialog. One that isn't stored yet is paid at once, unless the user or `paidNow` says otherwise. */
export function openExpense(expense: Expense, paidNow = isNew(expense)) {
  // A waiting expense isn't stored and so looks new to isNew. This tells the two apart, for the
  // tick as well as for the title, which says "Edit" for a waiting one.
  const isHeld = waitingRecord(CO(), 'expenses', expense.id) !== undefined
  // Its payment waits with it.
  const isPaid = isHeld ? waitingOf(CO(), 'payments').some(({ expId }) => expId === expense.id) : paidNow
  xForm.start({ ...expense, paidNow: isPaid })
  openModal(isNew(expense) && !isHeld ? 'New expense' : `Edit expense ${expense.number}`, drawExpense, {
    key: 'expense',
    wide: true,
    footer: mainButton('Save expense', onClick(saveExp)),
  })
}

export const expModal = action('expModal', { edit: 'exp' }, (id = '', copyOf = '') => {
  const company = CO()
  const source = byId(company.expenses, copyOf)
  // A copy goes before the id. Otherwise the stored expense is taken, then one that waits, and a
  // new one where neither is found.
  const known = byId(company.expenses, id) ?? waitingRecord(company, 'expenses', id)
  openExpense(source ? copyExpense(company, source) : (known ?? newExpense(company)))
})

export const delExp = action('delExp', { right: 'del', edit: 'exp' }, async (id: string) => {
  const company = CO()
  const expense = byId(company.expenses, id)
  if (!expense) return
  // Asked first, so that nobody confirms a deletion that would then be refused.
  demandDeletable(company, expense)
  const { number, payee, category, date } = expense
  // An expense without a payee is named by its category, so that the question still tells which
  // one is meant.
  if (await askForGood('Delete this expense and its payments?', number, payee || category, fdate(date)))
    deleteExpense(company, id)
})

const saveExpPay = action('saveExpPay', { view: 'exp', edit: 'pay' }, async (id: string) => {
  // Read before the wait, so that what is paid is exactly what the user agreed to. Whoever doesn't
  // agree is left with the open dialog.
  const { entry, options } = readPayment()
  const expense = byId(CO().expenses, id)
  if (expense && !(await agrees(expenseItem(CO(), expense), entry, options))) return
  const held = payExpense(CO(), id, entry, options)
  closeModal(true)
  toast(held ?? 'Paid', 'ok')
})

export const expPayModal = action('expPayModal', { view: 'exp', edit: 'pay' }, (id: string) => {
  const expense = byId(CO().expenses, id)
  if (!expense) return
  const left = expBalance(CO(), expense)
  // Looked up at each call, so that the form works with the expense as it is now; if it is gone
  // meanwhile, the one from the opening serves. The amount shown as still to pay is that of the
  // opening.
  const item = () => expenseItem(CO(), byId(CO().expenses, id) ?? expense)
  payItem(item, { amount: 'Amount' }, expense.accountId ? { accountId: expense.accountId } : {})
  openModal(
    `Pay expense ${expense.number}`,
    () => html`${payForm.draw()}<p class="muted">Still to pay: <b>${money(left)}</b></p>`,
    {
      footer: mainButton('Save payment', onClick(saveExpPay, id)),
    },
  )
})

/** Of a stored expense, else of the one that is being entered. */
export const viewReceipt = action('viewReceipt', { view: 'exp' }, async (id = '') => {
  const { number, receipt = '' } = byId(CO().expenses, id) ?? xForm.draft()
  // A PDF or an e-invoice opens in its own program.
  const [, type = '', kind, data = ''] = /^data:(\w+\/(\w+));base64,(.*)$/s.exec(receipt) ?? []
  // For data:application/pdf;base64 the kind is pdf, which becomes the ending of the saved file.
  // Returning here leaves only pictures for the dialog below.
  if (!isPicture(receipt)) return void (await saveFile(`Receipt-${safeName(number)}.${kind}`, _unb64(data), type))
  openModal(`Receipt · ${number}`, () => html`<img src="${receipt}" alt="Receipt">`, { nofocus: true, wide: true })
})

/** For lists of expenses. */
export const receiptAction: RowAction<Expense> = {
  key: 'receipt',
  label: 'View receipt',
  icon: 'paperclip',
  on: onClick(viewReceipt, ROW),
  when: ({ receipt }) => Boolean(receipt),
}

// Runs as the module loads and lets other screens open and delete expenses by their kind, without
// importing these actions.
recordEditors.set('expenses', { open: expModal, del: delExp, fields: expenseFields })
