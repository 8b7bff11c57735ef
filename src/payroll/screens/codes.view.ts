import { refusal } from '../../core/access/access'
import { action, onClick, onInput, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import type { Field } from '../../core/ui/forms/form'
import { standingForm } from '../../core/ui/forms/standing'
import { CO, S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { readNumber } from '../../core/values/values'
import { ATT_KINDS, type AttendanceCode, addCode, attCodes, deleteCode, saveCodes } from '../attendance/codes'
import { inCard, STAFF_TABS } from './staff.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The attendance codes as they are being changed. */
    codes?: readonly AttendanceCode[]
  }
}

const EDIT = { edit: 'hr' }
const shown = () => S.codes ?? attCodes(CO())
const KINDS = Object.entries(ATT_KINDS).map(([key, { name }]) => [key, name] as const)

const attType = action('attType', {}, (code: string, field: keyof AttendanceCode, value: string | boolean) => {
  const given = field === 'hours' && value !== '' ? readNumber(String(value)) : value
  S.codes = shown().map(entry => (entry.code === code ? { ...entry, [field]: given } : entry))
})

const attSave = action('attSave', EDIT, () => {
  saveCodes(CO(), shown())
  S.codes = undefined
  toast('Saved', 'ok')
})

const attDel = action('attDel', EDIT, (code: string) => {
  deleteCode(CO(), code)
  S.codes = undefined
})

type NewCode = Pick<AttendanceCode, 'code' | 'name' | 'kind'>
const newFields: Field<NewCode>[] = [
  { key: 'code', label: 'New code (e.g. ML)' },
  { key: 'name', label: 'Name' },
  { key: 'kind', label: 'Counts as', options: () => KINDS },
]
const fresh = standingForm<NewCode>('att', newFields, () => ({ code: '', name: '', kind: 'P' }))

const attAdd = action('attAdd', EDIT, () => {
  const { code, name, kind } = fresh.read()
  addCode(CO(), code, name, kind)
  S.codes = undefined
  fresh.renew()
})

function drawCode({ code, name, kind, hours, color, off, custom }: AttendanceCode): Html {
  const id = `att-${code}`
  return html`
    <tr id="${id}">
      <td><b>${code}</b></td>
      <td><input id="${id}-name" aria-label="Name" value="${name}" ${onInput(attType, code, 'name', VALUE)}></td>
      <td>${
        custom
          ? html`<select id="${id}-kind" aria-label="Counts as" ${onInput(attType, code, 'kind', VALUE)}>${KINDS.map(([key, label]) => html`<option value="${key}" ${key === kind && 'selected'}>${label}</option>`)}</select>`
          : ATT_KINDS[kind].name
      }</td>
      <td><input id="${id}-hours" class="n" inputmode="decimal" aria-label="Hours" value="${hours}" ${onInput(attType, code, 'hours', VALUE)}></td>
      <td><input id="${id}-color" type="color" aria-label="Colour" value="${color}" ${onInput(attType, code, 'color', VALUE)}></td>
      <td><button class="btn low" ${onClick(attType, code, 'off', !off)}>${off ? 'Off' : 'On'}</button></td>
      <td>${custom && html`<button class="btn low" ${onClick(attDel, code)}>Delete</button>`}</td>
    </tr>`
}

function drawCodes(): Html {
  const isLocked = refusal(EDIT) !== undefined
  return html`
    <h3>Attendance codes</h3>
    <p class="muted">“Counts as” decides pay: a new code ML (Maternity leave) may count as paid leave, BT (Business trip) as present. Built-in codes can take another name or colour or be switched off, but not be deleted, since old timesheets use them.</p>
    <fieldset class="tbl" ${isLocked && 'disabled'}><table class="typed">
      <thead><tr><th>Code</th><th>Name</th><th>Counts as</th><th class="n">Hours (blank = normal)</th><th>Colour</th><th>On</th><th></th></tr></thead>
      <tbody>${shown().map(drawCode)}</tbody>
    </table></fieldset>
    <div class="row"><button class="btn pri" ${onClick(attSave)}>Save codes</button></div>
    ${!isLocked && fresh.draw()}
    <div class="row"><button class="btn" ${onClick(attAdd)}>+ Add code</button></div>`
}

export function install() {
  STAFF_TABS.push({
    key: 'hset',
    title: 'HR settings',
    area: 'hr',
    order: 80,
    draw: tabs => inCard(tabs, drawCodes()),
  })
}
