/*
 * Records uniforms given to an employee, with an optional charge that goes to the salary sheet of
 * the month of its date. uniformGive prepares the draft and opens the dialog, whose button passes
 * the same employee id on to uniformSave.
 */
import { byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { gid } from '../../core/values/values'
import { storeUniform } from '../pay/uniformissues'
import type { UniformIssue } from '../pay/uniforms'

/**
 * The charge needs the right to view payroll, although HR may record the issue itself.
 */
const issue = form<UniformIssue>('uniform', [
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'qty', label: 'Sets', kind: 'number' },
  { key: 'amount', label: 'Charge to employee', kind: 'money', access: { view: 'payroll' } },
  { key: 'note', label: 'Note (size, items)', hint: 'e.g. 2 shirts, 1 trouser, size L', width: 'full' },
])

const uniformSave = action('uniformSave', { edit: ['hr', 'payroll'] }, (id: string) => {
  // Stored before closing, so an error here leaves the dialog open and no success is reported.
  storeUniform(CO(), id, issue.read())
  closeModal(true)
  toast('Uniform recorded', 'ok')
})

export const uniformGive = action('uniformGive', { edit: ['hr', 'payroll'] }, (id: string, month = '') => {
  const { mode, amount } = SET().payroll.uniform ?? {}
  // On 2026-03-15, no month or '2026-03' gives that day; '2026-01' gives 2026-01-01, which keeps
  // the charge in the month asked for.
  const isNow = !month || today().startsWith(month)
  // The usual charge is filled in only in the mode 'deduct', and 0 otherwise; it can still be
  // changed.
  issue.start({
    id: `ug${gid()}`,
    date: isNow ? today() : `${month}-01`,
    qty: 1,
    note: '',
    amount: mode === 'deduct' ? (amount ?? 0) : 0,
  })
  const body = () => html`
    ${issue.draw()}
    <p class="muted">A charge above 0 is added to the Uniform column of that month’s salary sheet.</p>`
  openModal(`Uniform given · ${byId(CO().employees, id)?.name}`, body, {
    footer: mainButton('Save', onClick(uniformSave, id)),
  })
})
