/*
 * Writes the files through which salaries are paid out, and deals with what a bank would refuse in
 * a WPS file. shBank takes the selected rows of a month past draft, keeps those it can pay, and
 * builds the file for one of three kinds. The kind 'sif' goes on to saveSif, which saves the file
 * first and then lists its issues; sifMend leads from an issue to its field, and sifAgain starts
 * shBank over.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { xlsBlob, xlsxBlob } from '../../core/output/sheets'
import type { PayRun } from '../../core/staff'
import { action, mayClick, onClick } from '../../core/ui/actions'
import { cancelButton, closeAllModals, closeModal, openModal } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { saveFile } from '../../core/ui/output/save'
import { render } from '../../core/ui/page'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { CHANNELS, chOf } from '../pay/channels'
import { type WpsIssue, wpsBuild } from '../pay/sif'
import { employeeDialog } from '../screens/employee.view'
import { goToStaff } from '../screens/staff.view'
import { selRows, sheetRun } from './chosen.view'
import { cardSalaryFile, exchangeHouseFile } from './payfiles'

const access = { right: 'export', view: 'payroll' } as const

/** Leads to the field where something is mended that a bank would refuse. */
const sifMend = action(
  'sifMend',
  ({ empId }) => ({ edit: empId ? ['hr', 'payroll'] : ['payroll', 'set'] }),
  ({ empId, field }: WpsIssue) => {
    // An issue with an empId lies with that employee; one without lies in the settings of the
    // 'pset' tab, so open dialogs are closed before going there.
    if (empId) employeeDialog.open(empId)
    else {
      closeAllModals()
      goToStaff('pset')
    }
    render()
    // Must follow render(): the field is looked up in the page, and may not be there before it is
    // drawn.
    enter(document.getElementById(`${empId ? 'emp' : 'wps'}-${field}`))
  },
)

/** Saves the salaries of some employees, and then lists what the bank would refuse until it is mended. */
async function saveSif(run: PayRun, chosen: ReadonlySet<string>) {
  // Called again for each drawing of the list, with CO() read anew, so that an issue drops out
  // once it is mended.
  const build = () => wpsBuild(CO(), { ...run, rows: run.rows.filter(({ empId }) => chosen.has(empId)) })
  const { text, fname, issues } = build()
  await saveFile(fname, new Blob([text], { type: 'text/plain' }))
  if (!issues.length) return
  const drawIssue = (issue: WpsIssue) => {
    const mend = onClick(sifMend, issue)
    return html`<li>${issue.field && mayClick(mend) ? html`<button class="link" ${mend}>${issue.text}</button>` : issue.text}</li>`
  }
  const body = () => {
    const { issues: left } = build()
    return left.length
      ? html`
        <p>The file is saved, but the bank would refuse it. Press a line to mend it, then save the file again.</p>
        <ul>${left.map(drawIssue)}</ul>`
      : html`<p>Everything is mended: save the file again.</p>`
  }
  openModal(`${issues.length} WPS issue(s)`, body, {
    nofocus: true,
    footer: () =>
      html`${cancelButton('Close')}<button class="btn pri" ${onClick(sifAgain)}>Save the file again</button>`,
  })
}

/** A file with final salaries, for those who pay them out. */
export const shBank = action('shBank', access, async (kind: 'c3' | 'lulu' | 'sif') => {
  const run = sheetRun()
  if (!run || run.status === 'draft') throw new Refusal('Approve the month first – bank files use final salaries')
  // For 'sif' the channel doesn't matter, for the others it must be the one asked for. A net of 0
  // or less is left out, and so is a row that isn't saved in the run.
  const rows = selRows().filter(({ e, r, saved }) => saved && num(r.net) > 0 && (kind === 'sif' || chOf(e) === kind))
  const channel = kind === 'sif' ? '' : `${CHANNELS[kind].name} `
  if (!rows.length)
    throw new Refusal(`No ${channel}employees in this selection. Set “Salary paid through” in each employee.`)
  if (kind === 'sif') return saveSif(run, new Set(rows.map(({ id }) => id)))
  if (kind === 'c3') {
    const { name, sheets } = cardSalaryFile(CO(), run.month, rows)
    // Nothing is audited when saveFile gives a falsy answer.
    if (!(await saveFile(name, await xlsBlob(sheets)))) return
  } else {
    const { name, sheet } = exchangeHouseFile(CO(), run.month, rows)
    if (!(await saveFile(name, await xlsxBlob([], sheet)))) return
  }
  audit(CO(), `${kind.toUpperCase()} salary file`, `${rows.length} employees`)
})

const sifAgain = action('sifAgain', access, () => {
  closeModal(true)
  // Runs the whole action again, so the run, the selection and the issues are all taken afresh.
  return shBank('sif')
})
