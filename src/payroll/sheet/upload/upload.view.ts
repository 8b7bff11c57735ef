import { Refusal } from '../../../core/access/access'
import { action, FILES, onChange, onClick, onFiles, VALUE } from '../../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../../core/ui/dialogs'
import { CO, S } from '../../../core/ui/state'
import { type Html, html } from '../../../core/values/html'
import { setSheetMonth, sheetMonth } from '../chosen.view'
import { countsOf, type UploadPlan } from './plan'
import { applyUpload, readUpload } from './upload'

declare module '../../../core/ui/state' {
  interface ScreenState {
    /** A workbook that is being uploaded, and what it would change. */
    upload?: { month: string; isReading?: boolean; plan?: UploadPlan }
  }
}

const access = { right: 'import', edit: ['hr', 'payroll'] } as const

const upMonth = action('upMonth', {}, (month: string) => {
  if (S.upload) S.upload = { month }
})

const shUploadRead = action('shUploadRead', access, async ([file]: File[]) => {
  const { upload } = S
  if (!file || !upload) return
  // What was read before says nothing about this file.
  upload.plan = undefined
  upload.isReading = true
  try {
    upload.plan = await readUpload(CO(), file, upload.month)
    upload.month = upload.plan.month
  } finally {
    upload.isReading = false
  }
})

const shUploadApply = action('shUploadApply', access, () => {
  const { plan } = S.upload ?? {}
  if (!plan?.rows.length) throw new Refusal('Choose a file with employees first')
  const { added, updated, days } = applyUpload(CO(), plan)
  setSheetMonth(plan.month)
  S.upload = undefined
  closeModal(true)
  toast(`${added} new · ${updated} updated · ${days} days loaded`, 'ok')
})

function drawPlan(plan: UploadPlan): Html {
  const { found, rows, notes, warnings } = plan
  const { added, updated, days, amounts } = countsOf(plan)
  const most = 10
  const fresh = rows.filter(({ empId }) => !empId).slice(0, most)
  return html`
    <p><b>${found}</b>: <b>${updated}</b> employees to update, <b>${added}</b> new, <b>${days}</b> day entries, <b>${amounts}</b> amounts.
      ${added + updated + days + amounts === 0 && 'Everything in it is here already.'}</p>
    ${notes.map(note => html`<p class="note">${note}</p>`)}
    ${warnings.map(warning => html`<p class="bad">${warning}</p>`)}
    ${fresh.map(({ code, name }) => html`<p class="muted">+ new: ${code} ${name}</p>`)}`
}

const drawUpload = (): Html => {
  const { month, plan, isReading } = S.upload ?? {}
  return html`
    <div class="stack">
      <p>Use the file from “Excel (full sheet)” or “Blank template”. Employees are matched by <b>Code</b> (or by name if there is no code). You will see what changes before anything is saved.</p>
      <div class="row">
        <label>Timesheet month <input type="month" id="upMonth" value="${month}" ${onChange(upMonth, VALUE)}></label>
        <label class="btn">Choose Excel file
          <input class="said" type="file" accept=".xlsx,.xls,.csv" ${onFiles(shUploadRead, FILES)}>
        </label>
      </div>
      ${isReading && html`<div class="progress"><i class="going"></i></div>`}
      ${plan && drawPlan(plan)}
    </div>`
}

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
