/*
 * Holds the steps that take a month of salaries from start to payment, and the buttons that offer
 * them. A run is created as a draft, can be recalculated, is approved, and is then paid or taken
 * back to draft. sheetActs picks the buttons by the state of the run, while the actions check for
 * themselves whatever must hold. Exports to Excel are here as well; bank files, PDF, messages and
 * upload come from other modules and are only given a place in the menus.
 */
import { Refusal } from '../../core/access/access'
import { inEmirates } from '../../core/money/region'
import { xlsxBlob } from '../../core/output/sheets'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { saveFile } from '../../core/ui/output/save'
import { CO } from '../../core/ui/state'
import { nameOfMonth } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import type { Act } from '../../shell/menu/menu.view'
import { empsForMonth } from '../employees'
import { calcPay } from '../pay/calc'
import { approveAttendance, approveRun, ensureRun, leftToPay, paymentsOf, recalculate, reopenRun } from '../pay/runs'
import { payslips } from '../screens/payslips.view'
import { prPayModal } from '../screens/paywindow.view'
import { isFinal, selRows, sheetMonth, sheetRun, shRows, tickedRows } from './chosen.view'
import { shCols } from './columns.view'
import { msFormula } from './formula.view'
import { shMsgs } from './messages.view'
import { shBank } from './payfiles.view'
import { msPDF } from './sheetpdf.view'
import { shUploadModal } from './upload/upload.view'
import { masterBook } from './workbook'

// What is done with a month of salaries, in the band of its sheet.

const EDIT = { edit: 'payroll' }
/**
 * Asks for the approve right on top of the right to edit payroll. Paying and going back to draft
 * need both as well.
 */
const APPROVE = { right: 'approve', ...EDIT } as const

/**
 * void drops the run that ensureRun may hand back, so the action returns nothing.
 */
const start = action('prCreate', EDIT, () => void ensureRun(CO(), sheetMonth()))

const prRecalc = action('prRecalc', EDIT, () => {
  recalculate(CO(), sheetMonth())
  toast('Recalculated from timesheet – your manual changes were kept', 'ok')
})

const prApprove = action('prApprove', APPROVE, () => {
  const month = sheetMonth()
  // It stays approved when the salaries are refused.
  if (approveAttendance(CO(), month)) toast(`Timesheet ${month} approved together with payroll`, 'ok')
  // If this throws, the message below is never shown, and the one about the timesheet has already
  // been.
  approveRun(CO(), month)
  toast('Payroll approved and posted to employee ledgers', 'ok')
})

const prReopen = action('prReopen', APPROVE, async () => {
  const month = sheetMonth()
  const run = sheetRun()
  if (!run) return
  // Going back removes the payments already recorded for the run, so their number is put into the
  // question before anything changes.
  const { length } = paymentsOf(CO(), run)
  const question = length
    ? `Back to draft? The ${length} salary payments recorded for ${month} will be removed so you can change and pay again.`
    : 'Back to draft so you can change it?'
  if (await askConfirm(question, 'Back to draft')) reopenRun(CO(), month)
})

const shPay = action('shPay', APPROVE, () => {
  const run = sheetRun()
  // The button only looks disabled before approval, as aria-disabled doesn't stop a click. This
  // check is what does.
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first')
  // Rows that aren't in the run or are paid in full are passed over, so a selection may mix paid
  // and unpaid employees. It is refused only when nobody is left.
  const open = selRows().filter(({ r, saved }) => saved && leftToPay(CO(), run, r) > 0)
  if (!open.length) throw new Refusal('Nothing left to pay in this selection')
  prPayModal(run.month, ...open.map(({ id }) => id))
})

const shExport = action('shExport', { right: 'export', view: 'payroll' }, async () => {
  // Takes the rows of the sheet, whichever are ticked.
  const { name, first, others } = masterBook(CO(), sheetMonth(), shRows())
  await saveFile(name, await xlsxBlob(others, first))
})

/** The same for all employees of the month, with nothing filled in. */
export const shTemplate = action('shTemplate', { right: 'export', view: ['hr', 'payroll'] }, async () => {
  const month = sheetMonth()
  // Builds rows in the sheet's shape from the employees themselves, so a template can be had
  // before the month is started. No run is read, hence saved is false.
  const rows = empsForMonth(CO(), month).map(e => ({ id: e.id, e, r: calcPay(CO(), e, month), saved: false }))
  const { name, first, others } = masterBook(CO(), month, rows, true)
  await saveFile(name, await xlsxBlob(others, first))
})

/** A button that opens others. */
const menu = (id: string, label: string, ...items: (readonly [name: string, on: Html])[]): (Act | Html)[] => [
  { label: `${label} ▾`, on: html`popovertarget="${id}"` },
  html`<div class="menu" id="${id}" popover>${items.map(([name, on]) => html`<button ${on}>${name}</button>`)}</div>`,
]

export function sheetActs(): (Act | Html | false)[] {
  const month = sheetMonth()
  const run = sheetRun()
  // The click is attached in either state, so that pressing too early brings the refusal of shPay
  // with its reason.
  const pay = html`${!isFinal() && html`aria-disabled="true" title="Approve first"`} ${onClick(shPay)}`
  const payAct = { label: `Pay ticked (${tickedRows().length})`, on: pay }
  // Entries that don't fit the state are false. Without a run there is Start; a draft has Approve
  // and Recalculate; a final month has Back to draft, and Pay becomes the main button. The WPS
  // entry is there only for companies in the Emirates.
  return [
    !run && { label: `Start ${nameOfMonth(`${month}-01`)} salary`, look: 'pri', on: onClick(start) },
    run?.status === 'draft' && { label: 'Approve (final)', look: 'pri', on: onClick(prApprove) },
    run?.status === 'draft' && { label: 'Recalculate', on: onClick(prRecalc) },
    isFinal() ? { ...payAct, look: 'pri' } : payAct,
    isFinal() && { label: 'Back to draft', on: onClick(prReopen) },
    ...menu(
      'sheet-files',
      'Pay files',
      ['C3 file', onClick(shBank, 'c3')],
      ['Lulu file', onClick(shBank, 'lulu')],
      ...(inEmirates(CO()) ? [['WPS SIF', onClick(shBank, 'sif')] as const] : []),
      ['Payslips PDF', onClick(payslips, month)],
      ['WhatsApp', onClick(shMsgs)],
    ),
    ...menu(
      'sheet-more',
      'Sheet',
      ['Excel (full sheet)', onClick(shExport)],
      ['PDF (full sheet)', onClick(msPDF)],
      ['Blank template', onClick(shTemplate)],
      ['Upload Excel', onClick(shUploadModal)],
      ['Columns', onClick(shCols)],
      ['Formula', onClick(msFormula)],
    ),
  ]
}
