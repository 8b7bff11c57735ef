/*
 * Runs the dialog that reads an employee and time sheet workbook, shows what it would change, and
 * stores it only on Apply. One object, `S.upload`, carries the work from step to step: opening the
 * dialog creates it with a month, reading a file adds the plan and its changes, and applying hands
 * the plan to `applyUpload` and clears it. The drawing functions and the two lists take what they
 * show from that object. So a file has to be read before it can be applied.
 */
import { Refusal } from '../../../core/access/access'
import { action, FILES, onClick, onFiles } from '../../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../../core/ui/dialogs'
import { monthField } from '../../../core/ui/forms/day'
import { list } from '../../../core/ui/list/list'
import { CO, S } from '../../../core/ui/state'
import { type Html, html } from '../../../core/values/html'
import { setSheetMonth, sheetMonth } from '../chosen.view'
import { changesIn, type UploadChange } from './changes'
import { countsOf, type RowFault, type UploadPlan } from './plan'
import { applyUpload, readUpload } from './upload'

declare module '../../../core/ui/state' {
  interface ScreenState {
    /** A workbook that is being uploaded, and what it would change. */
    upload?: { month: string; isReading?: boolean; plan?: UploadPlan; changes?: readonly UploadChange[] }
  }
}

const access = { right: 'import', edit: ['hr', 'payroll'] } as const

/**
 * Another month replaces the whole object, so a plan that was read for the old month goes with it
 * and the file must be chosen again.
 */
const upMonth = action('upMonth', {}, (month: string) => {
  if (S.upload) S.upload = { month }
})

/**
 * The object is taken before the wait. If the month is changed meanwhile, the result lands in the
 * object that has been replaced and isn't shown under the new month.
 */
const shUploadRead = action('shUploadRead', access, async ([file]: File[]) => {
  const { upload } = S
  if (!file || !upload) return
  // What was read before says nothing about this file.
  upload.plan = undefined
  upload.isReading = true
  try {
    upload.plan = await readUpload(CO(), file, upload.month)
    // Has to be worked out before anything is applied, because it compares the plan with the
    // company as it is now.
    upload.changes = changesIn(CO(), upload.plan)
    // The month named in the file wins over the one chosen in the dialog, and the field then shows
    // it.
    upload.month = upload.plan.month
  } finally {
    // Runs after a refusal, too. The progress bar goes away, and with no plan set the Apply button
    // stays greyed.
    upload.isReading = false
  }
})

/**
 * `aria-disabled` only marks the button and doesn't stop a click, so the rows are checked here
 * again. If `applyUpload` throws, the lines after it are skipped and the plan stays in the dialog.
 */
const shUploadApply = action('shUploadApply', access, () => {
  const { plan } = S.upload ?? {}
  if (!plan?.rows.length) throw new Refusal('Choose a file with employees first')
  const { added, updated, days } = applyUpload(CO(), plan)
  setSheetMonth(plan.month)
  S.upload = undefined
  closeModal(true)
  toast(`${added} new · ${updated} updated · ${days} days loaded`, 'ok')
})

const faults = list<RowFault>({
  key: 'upFaults',
  title: 'Rows to look at',
  heading: true,
  view: [],
  rows: () => S.upload?.plan?.faults ?? [],
  order: () => ({ by: 'row', down: false }),
  columns: [
    { key: 'sheet', label: 'Sheet', value: ({ sheet }) => sheet, extra: true },
    { key: 'row', label: 'Row', kind: 'number', value: ({ row }) => row },
    { key: 'name', label: 'Employee', value: ({ name }) => name },
    { key: 'why', label: 'What is wrong', value: ({ why }) => why, words: true, room: 2 },
  ],
  empty: 'Every row can be read',
})

const changes = list<UploadChange>({
  key: 'upChanges',
  title: 'What changes',
  heading: true,
  view: [],
  rows: () => S.upload?.changes ?? [],
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code },
    { key: 'name', label: 'Employee', value: ({ name }) => name },
    { key: 'what', label: 'What', value: ({ what }) => what, words: true },
    { key: 'before', label: 'Now', value: ({ before }) => before },
    { key: 'after', label: 'In the file', value: ({ after }) => after },
  ],
  empty: 'Nothing changes',
})

function drawPlan(plan: UploadPlan): Html {
  const { found, notes, warnings } = plan
  const { added, updated, days, amounts } = countsOf(plan)
  // Nothing to add or change. The sentence that all is here already also needs a plan without
  // warnings and faults, since a row that can't be read may hold something new.
  const isIdle = added + updated + days + amounts === 0
  return html`
    <p><b>${found}</b>: <b>${updated}</b> employees to update, <b>${added}</b> new, <b>${days}</b> day entries, <b>${amounts}</b> amounts.
      ${isIdle && !warnings.length && !plan.faults.length && 'Everything in it is here already.'}</p>
    ${notes.map(note => html`<p class="note">${note}</p>`)}
    ${warnings.map(warning => html`<p class="bad">${warning}</p>`)}
    ${plan.faults.length > 0 && faults.draw()}
    ${!isIdle && changes.draw()}`
}

const drawUpload = (): Html => {
  const { month, plan, isReading } = S.upload ?? {}
  return html`
    <div class="stack">
      <p>Use the file from “Excel (full sheet)” or “Blank template”. Employees are matched by <b>Code</b> (or by name if there is no code). You will see what changes before anything is saved.</p>
      <div class="row">
        <label>Timesheet month ${monthField(upMonth, [])('upMonth', month ?? '')}</label>
        <label class="btn">Choose Excel file
          <input class="said" type="file" accept=".xlsx,.xls,.csv" ${onFiles(shUploadRead, FILES)}>
        </label>
      </div>
      ${isReading && html`<div class="progress"><i class="going"></i></div>`}
      ${plan && drawPlan(plan)}
    </div>`
}

/**
 * Each opening starts with a new object, so no plan is left over from a dialog that was cancelled.
 */
export const shUploadModal = action('shUploadModal', access, () => {
  S.upload = { month: sheetMonth() }
  openModal('Upload employees & timesheet (Excel)', drawUpload, {
    wide: true,
    nofocus: true,
    footer: () => html`
      ${cancelButton()}
      <button class="btn pri" ${!S.upload?.plan?.rows.length && html`aria-disabled="true" title="Choose a file first"`} ${onClick(shUploadApply)}>Apply</button>`,
  })
})
