/*
 * Runs the window that decides how each column counts in NET SALARY. Picked signs are held in the
 * screen state, laid over the stored ones, and reach the company's settings only with the save
 * button, so the formula below the table previews them. Adding or deleting a column is different:
 * it takes effect at once, without waiting for that button. Whoever may only view the payroll sees
 * the same table with its choices disabled.
 */
import { refusal } from '../../core/access/access'
import { action, onChange, onClick, onInput, VALUE } from '../../core/ui/actions'
import { askConfirm, cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { CO, S, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { addColumn, deleteColumn, isPaidWith, saveFormula } from '../pay/changeformula'
import { payHeads } from '../pay/components'
import { type FormulaPart, msfItems, type Sign, type Signs } from '../pay/formula'
import { headOf } from './columns'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Signs that were chosen in the formula window, and the column that is being added there. */
    msf?: { signs: Signs; name: string; sign: Sign }
  }
}

/**
 * The right that the changing actions demand, and that isShut asks for when drawing, so both
 * follow one rule.
 */
const EDIT = { edit: 'payroll' }

/** Everybody who sees salaries sees what they are added up from. */
const isShut = () => refusal(EDIT) !== undefined

/**
 * Object.entries puts keys that look like whole numbers first, so the choice for “0” heads the
 * list of options although it is written last here.
 */
const SIGNS: Record<Sign, string> = { '+': '+ adds', '-': '− takes off', '0': 'not counted (only shown)' }

/**
 * Stands in until something is picked or typed. The actions below spread it, so the first pick
 * creates the whole record.
 */
const chosen = () => S.msf ?? { signs: {}, name: '', sign: '-' as const }
/**
 * Later spreads win: with “+” stored for a column and “0” picked for it, the table and the sum
 * show “0”. Columns without a pick keep their stored sign.
 */
const shown = () => msfItems(payHeads(CO()), { ...SET().payroll.msSign, ...chosen().signs })

/**
 * Only the screen state changes here, so closing the window without saving leaves the stored
 * formula as it was.
 */
const msfPrev = action('msfPrev', {}, (key: string, sign: Sign) => {
  S.msf = { ...chosen(), signs: { ...chosen().signs, [key]: sign } }
})

const msfNew = action('msfNew', {}, (field: 'name' | 'sign', value: string) => {
  S.msf = { ...chosen(), [field]: value }
})

/**
 * Stored signs are spread in first because the state holds just the picks of this window; saving
 * those alone would lose the signs set earlier.
 */
const msfSave = action('msfSave', EDIT, () => {
  saveFormula(CO(), { ...SET().payroll.msSign, ...chosen().signs })
  closeModal(true)
  toast('Formula saved – draft months recalculated', 'ok')
})

/**
 * An empty record drops all stored signs, so each column falls back to what msfItems gives it
 * without one.
 */
const msfReset = action('msfReset', EDIT, () => {
  saveFormula(CO(), {})
  closeModal(true)
  toast('Standard formula restored', 'ok')
})

/**
 * The input is cleared only after the column was added, so a name stays typed if addColumn throws.
 * Signs picked for other columns are carried over, still unsaved.
 */
const msfAdd = action('msfAdd', EDIT, () => {
  const { name, sign, signs } = chosen()
  addColumn(CO(), name, sign)
  S.msf = { signs, name: '', sign: '-' }
  toast('Column added – type its amounts in the salary sheet', 'ok')
})

/**
 * The key comes without its “h:”, as payHeads has it: drawPart cuts “h:rent” to “rent”.
 */
const msfDel = action('msfDel', EDIT, async (key: string) => {
  const { n = '' } = payHeads(CO()).find(({ k }) => k === key) ?? {}
  // Kept as a list so that it can be spread into the question: it adds one more argument when the
  // column was paid with, and none otherwise.
  const kept = isPaidWith(CO(), key)
    ? ['Approved / paid months keep their amounts; only new months stop using it.']
    : []
  if (!(await askConfirm(`Delete the column “${n}”?`, 'Delete', ...kept))) return
  deleteColumn(CO(), key)
  toast('Column deleted', 'ok')
})

const options = (sign: Sign) =>
  Object.entries(SIGNS).map(
    ([key, says]) => html`<option value="${key}" ${key === sign && 'selected'}>${says}</option>`,
  )

/**
 * A part whose key starts with “h:” is the company's own column and can be deleted. A fixed part
 * shows its sign as plain text instead of a choice.
 */
function drawPart({ key, name, sign, fixed }: FormulaPart): Html {
  const own = key.startsWith('h:')
  return html`
    <tr id="msf-${key}">
      <td><b>${headOf({ key, name })}</b>${own && html` <span class="muted">(your column)</span>`}</td>
      <td>
        ${
          fixed
            ? html`<span class="pill">${SIGNS[sign]} (fixed)</span>`
            : html`<select id="msf-${key}-sign" aria-label="${name} in NET SALARY" ${onChange(msfPrev, key, VALUE as Sign)} ${isShut() && 'disabled'}>${options(sign)}</select>`
        }
        ${own && html`<button class="btn quiet" title="Delete column" ${onClick(msfDel, key.slice(2))}>✕ Delete</button>`}
      </td>
    </tr>`
}

const drawNew = (): Html => html`
  <div class="row">
    <input id="msf-name" aria-label="New column name" placeholder="New column name (e.g. Room rent)" value="${chosen().name}" ${onInput(msfNew, 'name', VALUE)}>
    <select id="msf-sign" aria-label="In NET SALARY" ${onChange(msfNew, 'sign', VALUE)}>${options(chosen().sign)}</select>
    <button class="btn" ${onClick(msfAdd)}>+ Add column</button>
  </div>`

/** The parts in their order, each with its sign but for the first. */
const drawSum = (parts: readonly FormulaPart[]) =>
  parts
    .filter(({ sign }) => sign !== '0')
    .map((part, at) => html`${at > 0 && ` ${part.sign === '+' ? '+' : '−'} `}${headOf(part)}`)

const drawFormula = (): Html => html`
  <div class="stack">
    <p>Choose for every column whether it adds to NET SALARY, takes off from it, or is only shown. The salary sheet, payslips, the Excel download (real Excel formulas) and the books all follow this.</p>
    <div class="tbl"><table>
      <thead><tr><th>Column</th><th>In NET SALARY</th></tr></thead>
      <tbody>${shown().map(drawPart)}</tbody>
    </table></div>
    ${!isShut() && drawNew()}
    <p class="note">${'NET SALARY'} = ${drawSum(shown())}</p>
    <p class="muted">Tip: upload your own Master Sheet (Upload Excel) – the formula in its NET SALARY column is read and used here, and new columns in that formula are added for you.</p>
  </div>`

/**
 * Picks left from an earlier opening are dropped first, so the window starts with the stored
 * signs.
 */
export const msFormula = action('msFormula', { view: 'payroll' }, () => {
  S.msf = undefined
  openModal('Salary sheet formula', drawFormula, {
    wide: true,
    nofocus: true,
    footer: () => html`
      ${cancelButton('Close')}
      <button class="btn out" ${onClick(msfReset)}>Back to standard</button>
      <button class="btn pri" ${onClick(msfSave)}>Save formula</button>`,
  })
})
