/*
 * Draws the table of number series, one row for each document type and one for expenses, with a
 * preview of the next number. A changed input calls sNum, which tests that one value and stores it
 * in the company's settings.
 */
import { changeSettings } from '../../core/settings/changesettings'
import { T } from '../../core/trade/doctypes'
import { changedSeries, type NumberingSeries, nextNumber, shownSeries } from '../../core/trade/numbering'
import { action, ROW } from '../../core/ui/actions'
import { demandFilled, fill, type Input, inputDrawer } from '../../core/ui/forms/input'
import { tPill } from '../../core/ui/pills'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { lockable, SET_CARDS } from '../settings.view'

const fields: (Input<NumberingSeries> & { label: string })[] = [
  { key: 'prefix', label: 'Prefix' },
  { key: 'next', label: 'Next no.', kind: 'number' },
  { key: 'pad', label: 'Digits', kind: 'number' },
  { key: 'suffix', label: 'Suffix' },
  {
    key: 'reset',
    label: 'Restart',
    options: () => [
      ['none', 'Never'],
      ['yearly', 'Every year'],
      ['monthly', 'Every month'],
    ],
  },
]

/**
 * Shared by drawSeries and sNum, so that a failed test can point at the right input, such as
 * number-EXP-pad.
 */
const idOf = (type: string, name: string) => `number-${type}-${name}`

const sNum = action('sNum', { edit: 'set' }, (type: string, name: string, given: string | boolean) => {
  const series = shownSeries(CO(), type)
  fill(fields, series, name, given)
  const key = name as keyof NumberingSeries
  // Only the field just changed is tested, so another one in the row can't block it.
  const changed = fields.filter(field => field.key === key)
  demandFilled(changed, series, field => idOf(type, field))
  // Only the changed key is handed on: a new pad for EXP passes { pad } alone. The spread keeps
  // the series of the other types, which would otherwise be lost.
  const numbering = { ...SET().numbering, [type]: changedSeries(CO(), type, { [key]: series[key] }) }
  changeSettings(CO(), { numbering })
})

/**
 * Made once for all rows. ROW stands for the type that sNum expects first, which each row carries
 * as its data-rid.
 */
const inputs = fields.map(field => ({
  ...field,
  draw: inputDrawer(field, { set: sNum, args: [ROW], late: true, alone: true }),
}))

function drawSeries(type: string) {
  const series = shownSeries(CO(), type)
  return html`
    <tr id="number-${type}" data-rid="${type}">
      <td>${type === 'EXP' ? html`<span class="pill type" style="--c: #db2777">Expense</span>` : tPill(type)}</td>
      ${inputs.map(({ key, draw }) => html`<td>${draw(series, idOf(type, key))}</td>`)}
      <td><b>${nextNumber(CO(), type)}</b></td>
    </tr>`
}

/**
 * EXP is added by hand to the types of T, which is why drawSeries gives it a pill of its own.
 */
const drawNumbering = () => html`
  <p class="muted">Tokens: {YYYY} {YY} {MM} {DD} {YYYY-NEXT} {YYYY-LAST}. Restart the count every year or month if you like.</p>
  ${lockable(html`
    <div class="tbl"><table class="typed">
      <thead><tr><th>Document</th>${fields.map(({ label }) => html`<th>${label}</th>`)}<th>Preview</th></tr></thead>
      <tbody>${[...Object.keys(T), 'EXP'].map(drawSeries)}</tbody>
    </table></div>`)}`

export function install() {
  SET_CARDS.push({ tab: 'number', draw: drawNumbering })
}
