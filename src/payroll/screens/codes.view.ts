/*
 * Makes the HR settings tab, where attendance codes are changed, added and deleted and the start
 * of the working day is set. The codes are edited as a draft in a standing form; the pickers for
 * kind and colour write into that draft through an action, and saving reads all of it at once.
 * Adding and deleting go to the stored codes directly. After each of these the forms are renewed,
 * so that the table follows what is stored.
 */
import { demand, refusal } from '../../core/access/access'
import { said } from '../../core/language/language'
import type { PayrollSettings } from '../../core/staff'
import { action, onChange, onClick, onInput, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { type Field, storedForm, tableOf } from '../../core/ui/forms/form'
import { standingForm } from '../../core/ui/forms/standing'
import { CO, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import {
  ATT_KINDS,
  type AttendanceCode,
  addCode,
  attCodes,
  deleteCode,
  isOurName,
  saveCodes,
} from '../attendance/codes'
import { workStart } from '../attendance/days'
import { choosePayroll } from '../pay/settings'
import { timeOf } from '../timesheet/fields'
import { inCard, STAFF_TABS } from './staff.view'

const EDIT = { edit: 'hr' }
/**
 * Pairs of key and name, shared by the picker in the table and the form for a new code.
 */
const KINDS = Object.entries(ATT_KINDS).map(([key, { name }]) => [key, name] as const)

/** A code while it is being changed. */
interface Line extends AttendanceCode {
  /**
   * The opposite of the stored 'off': turned round when the form is filled, and back when it is
   * saved.
   */
  on: boolean
}

/**
 * The lines are copies of the codes, so typing changes nothing stored before saving. Columns with
 * a draw function of their own either only show something or change the draft through attPick.
 */
const shown = standingForm<{ codes: Line[] }>(
  'codes',
  [
    {
      key: 'codes',
      label: 'Attendance codes',
      table: tableOf<Line, { codes: Line[] }>(() => ({
        fields: [
          { key: 'is', label: 'Code', letters: 5, draw: ({ code }) => html`<b>${code}</b>` },
          { key: 'name', label: 'Name', shown: name => (isOurName(name) ? said(name) : name) },
          { key: 'counts', label: 'Counts as', letters: 18, tucked: 'name', draw: drawKind },
          { key: 'hours', label: 'Hours (blank = normal)', kind: 'number', letters: 20 },
          { key: 'look', label: 'Colour', letters: 7, draw: drawColor },
          { key: 'on', label: 'On', kind: 'checkbox', letters: 3 },
          { key: 'del', label: 'Delete', letters: 8, draw: drawDelete },
        ],
      })),
    },
  ],
  () => ({ codes: attCodes(CO()).map(entry => ({ ...entry, on: !entry.off })) }),
)

/**
 * Touches only the draft, which is why it asks for no right; saving does. A code that is no longer
 * in the draft is ignored.
 */
const attPick = action('attPick', {}, (code: string, field: 'kind' | 'color', value: string) => {
  const entry = shown.draft().codes.find(entry => entry.code === code)
  if (entry) Object.assign(entry, { [field]: value })
})

function drawKind({ code, kind, custom }: Line): Html {
  // Built-in codes keep their kind, since it decides how old timesheets that use them are paid;
  // only the company's own get a picker.
  if (!custom) return html`<bdi>${ATT_KINDS[kind].name}</bdi>`
  const options = KINDS.map(
    ([key, name]) => html`<option value="${key}" ${key === kind && 'selected'}>${name}</option>`,
  )
  return html`<select id="att-${code}-kind" aria-label="Counts as" ${onChange(attPick, code, 'kind', VALUE)}>${options}</select>`
}

/**
 * Listens to input rather than change, so the draft follows while a colour is still being picked.
 */
const drawColor = ({ code, color }: Line): Html =>
  html`<input type="color" id="att-${code}-color" aria-label="Colour" value="${color}" ${onInput(attPick, code, 'color', VALUE)}>`

/**
 * attDel is defined further down. That works because this runs only when the table is drawn, after
 * the module has loaded.
 */
const drawDelete = ({ code, custom }: Line): Html | false =>
  custom && html`<button class="btn low" ${onClick(attDel, code)}>Delete</button>`

const attSave = action('attSave', EDIT, () => {
  const { codes } = shown.read()
  // 'on' is taken out so that it isn't stored beside 'off'. Hours of 0 become blank, which means
  // normal hours, so a code can't be given zero hours here.
  saveCodes(
    CO(),
    codes.map(({ on, ...entry }) => ({ ...entry, off: !on, hours: entry.hours || '' })),
  )
  shown.renew()
  toast('Saved', 'ok')
})

const attDel = action('attDel', EDIT, (code: string) => {
  deleteCode(CO(), code)
  shown.renew()
})

type NewCode = Pick<AttendanceCode, 'code' | 'name' | 'kind'>
const newFields: Field<NewCode>[] = [
  { key: 'code', label: 'New code (e.g. ML)' },
  { key: 'name', label: 'Name' },
  { key: 'kind', label: 'Counts as', options: () => KINDS },
]
const fresh = standingForm<NewCode>('att', newFields, () => ({ code: '', name: '', kind: 'P' }))

/**
 * Both forms are renewed: the table to show the new code, the entry fields to be blank for the
 * next one.
 */
const attAdd = action('attAdd', EDIT, () => {
  const { code, name, kind } = fresh.read()
  addCode(CO(), code, name, kind)
  shown.renew()
  fresh.renew()
})

/** Reports on who came late go by these. */
const drawStart = storedForm<PayrollSettings>(
  'dayStart',
  [
    { key: 'dayStart', label: 'Normal start time', hint: '08:00' },
    { key: 'lateGrace', label: 'Grace (minutes)', kind: 'number' },
  ],
  () => {
    // Shows the start and grace that workStart gives, in place of the raw settings.
    const { start, grace } = workStart(CO())
    return { ...SET().payroll, dayStart: start, lateGrace: grace }
  },
  ({ dayStart, lateGrace }) => {
    // choosePayroll checks no right itself, and changePayroll would ask for payroll settings; here
    // the right to edit HR is what counts, so it is checked first.
    demand(EDIT)
    // A field that is undefined is left out, because as a key it would overwrite the stored value
    // when the settings are merged. A blank start stays blank instead of going through timeOf, and
    // a grace of −5 is stored as 0.
    choosePayroll(CO(), {
      ...(dayStart !== undefined && { dayStart: dayStart && timeOf(dayStart) }),
      ...(lateGrace !== undefined && { lateGrace: Math.max(0, num(lateGrace)) }),
    })
  },
)

function drawCodes(): Html {
  const isLocked = refusal(EDIT) !== undefined
  return html`
    <p class="muted">“Counts as” decides pay: a new code ML (Maternity leave) may count as paid leave, BT (Business trip) as present. Built-in codes can take another name or colour or be switched off, but not be deleted, since old timesheets use them.</p>
    <fieldset ${isLocked && 'disabled'}>${shown.draw()}</fieldset>
    <div class="row"><button class="btn pri" ${onClick(attSave)}>Save codes</button></div>
    ${!isLocked && fresh.draw()}
    <div class="row"><button class="btn" ${onClick(attAdd)}>+ Add code</button></div>
    <h3>Working day start (late arrival report)</h3>
    <fieldset ${isLocked && 'disabled'}>${drawStart()}</fieldset>
    <p class="muted">“Time in” and “Time out” come from the attendance import (columns Time in / Time out).</p>`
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
