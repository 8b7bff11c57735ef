/*
 * Prints a cheque as a PDF the size of the bank's form. chequeModal starts one form for what is
 * written on the cheque, and beside it lies a second form that stores the positions in the
 * company's settings. chequePrint reads the first form, lays out the paper with the stored
 * positions and records the printing in the audit. It stores no payment: that a cheque was printed
 * does not mean that it was paid.
 */
import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { stored } from '../../core/kinds/references'
import { plain } from '../../core/money/money'
import { type ChequeLayout, xset } from '../../core/settings/extras'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { form, storedForm } from '../../core/ui/forms/form'
import { icon } from '../../core/ui/icons'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO, F, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { num, safeName } from '../../core/values/values'
import { bandActs } from '../../shell/window.view'
import { type Cheque, chequeOf, chequePaper } from './chequepaper'

/**
 * Printing asks for the right to print, while moving the positions asks for the right to edit
 * payments, so somebody may do the one without the other.
 */
const PRINTING = { right: 'print', view: 'pay' } as const
const PLACING = { edit: 'pay' }

const chequeForm = form<Cheque>('chq', [
  { key: 'payee', label: 'Pay to', width: 'wide' },
  { key: 'amount', label: 'Amount', kind: 'money' },
  { key: 'date', label: 'Cheque date', kind: 'date' },
  { key: 'chqNo', label: 'Cheque no. (for your record)' },
  { key: 'crossed', label: 'A/C PAYEE ONLY crossing', kind: 'checkbox' },
])

/**
 * The keys listed here are also the fields of the placement form, in this order. A layout key
 * without a label, such as acPayee, gets no field.
 */
const PLACES: Partial<Record<keyof ChequeLayout, string>> = {
  w: 'Cheque width',
  h: 'Cheque height',
  dateX: 'Date – across',
  dateY: 'Date – down',
  payX: 'Name – across',
  payY: 'Name – down',
  wordsX: 'Amount in words – across',
  wordsY: 'Amount in words – down',
  amtX: 'Amount figures – across',
  amtY: 'Amount figures – down',
}

const places = storedForm<ChequeLayout>(
  'chqPlace',
  (Object.keys(PLACES) as (keyof ChequeLayout)[]).map(key => ({
    key,
    label: PLACES[key] ?? '',
    kind: 'number',
    open: PLACING,
    // Nothing fits on a page without a size.
    missing: layout =>
      (key === 'w' || key === 'h') && !(num(layout[key]) > 0) ? 'Enter the size of the cheque' : undefined,
  })),
  () => SET().extras.chq,
  changes => {
    // Asked again on storing, because the dialog itself opens for people who may only print.
    demand(PLACING)
    // Spread over the present layout, so changing one position keeps all the others.
    xset(CO(), { chq: { ...SET().extras.chq, ...changes } })
  },
)

const chequePrint = action('chequePrint', PRINTING, async () => {
  const cheque = chequeForm.read()
  const payee = cheque.payee.trim()
  // A name of blanks counts as missing. When both are wrong the name is pointed at first.
  if (!payee || !(num(cheque.amount) > 0))
    throw new Refusal('Enter name and amount', { field: payee ? 'amount' : 'payee' })
  const company = CO()
  // Page size comes from the same settings as the positions, so a change made in the open dialog
  // applies to this print.
  const { w, h } = company.settings.extras.chq
  const paper = chequePaper(company, { ...cheque, payee, date: cheque.date || today() })
  // Empty parts drop out, so a cheque without a number gives a name like cheque-Amal, with no dash
  // left hanging.
  const name = ['cheque', safeName(payee), safeName(cheque.chqNo.trim())].filter(Boolean).join('-')
  closeModal(true)
  // Waited for before the audit, so a PDF that fails leaves no entry saying the cheque was
  // printed.
  await htmlToPDF(paper, `${name}.pdf`, { size: [num(w), num(h)], fine: 4 })
  audit(company, 'Cheque printed', `${payee} ${plain(company, cheque.amount)}`)
})

/** Asks what to write on a cheque, or only shows it for one that was paid already. */
const chequeModal = action('chequeModal', PRINTING, (known: Partial<Cheque> = {}) => {
  const crossed = SET().extras.chq.acPayee
  // Known values come last and replace the blanks; the crossing follows the settings unless they
  // say otherwise.
  chequeForm.start({ payee: '', amount: 0, date: today(), chqNo: '', crossed, ...known })
  openModal(
    'Print cheque',
    () => html`
      <div class="stack">
        ${chequeForm.draw()}
        <details>
          <summary>${icon('chevron-down')} Adjust positions for your bank's cheque (mm from top-left)</summary>
          <div class="stack">
            ${places()}
            <p class="muted">Print on a plain page first and hold it over a real cheque to check, then fine-tune. Settings are saved.</p>
          </div>
        </details>
      </div>`,
    { footer: mainButton('Make cheque PDF', onClick(chequePrint)) },
  )
})

/**
 * Fills the form from a stored payment, but the user can still change everything before printing.
 */
export const chequeFromPay = action('chequeFromPay', PRINTING, (id: string) =>
  chequeModal(chequeOf(CO(), stored(CO(), 'payments', id))),
)

export function install() {
  bandActs.push({
    view: 'pay',
    // Evaluated when called, so the button depends on whether the feature is on at that time. It
    // passes no cheque, and the form opens blank.
    act: () => F('cheque') && { label: 'Print cheque', rare: true, on: onClick(chequeModal) },
  })
}
