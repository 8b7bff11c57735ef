/*
 * Hands out the template of an import, either as a spreadsheet to fill in and upload or as a
 * printed form to write on. Both start from the fields and filled rows of the kind, and both need
 * the right to take that template as well as the general one to export or print.
 */
import { allOf } from '../../core/access/access'
import { xlsxBlob } from '../../core/output/sheets'
import { action } from '../../core/ui/actions'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { saveFile } from '../../core/ui/output/save'
import { CO, fdate, SET } from '../../core/ui/state'
import type { Html } from '../../core/values/html'
import { html } from '../../core/values/html'
import { IMPK, type KindKey, toTake } from './catalogue'
import { codesOn } from './kinds/days'
import { dataSheet, fileNameOf, headOf, helpSheet } from './template'

export const hiTplXLSX = action(
  'hiTplXLSX',
  (key: KindKey) => allOf({ right: 'export' }, toTake(key)),
  async (key: KindKey) => {
    // Instructions and data are passed separately, as the data sheet carries its own styles and
    // input rules.
    const file = await xlsxBlob([helpSheet(CO(), key)], dataSheet(CO(), key))
    await saveFile(fileNameOf(key, 'template.xlsx'), file)
  },
)

/** More columns than these of an employee leave no room to write. */
const ON_PAPER = [
  ...['code', 'name', 'designation', 'dept', 'site', 'joinDate', 'payType', 'basic', 'payChannel', 'iban', 'phone'],
]

/**
 * With 5 employees the form gets 15 blank rows; with 20 or more it gets none.
 */
const FEWEST = 20

/** A table that is filled in by hand. */
function drawForm(key: KindKey): Html {
  const { name, about, fields, filled } = IMPK[key]
  // Each column keeps its place in the full list, because the filled rows still hold all fields.
  // Counting again after leaving some out would print values under the wrong heads.
  const columns = fields(CO()).flatMap((field, place) =>
    key !== 'emp' || ON_PAPER.includes(field.key) ? { field, place } : [],
  )
  const known = filled(CO())
  // A blank row is an empty list: each of its cells reads as undefined and prints as nothing.
  const rows = [...known, ...Array.from({ length: Math.max(0, FEWEST - known.length) }, () => [])]
  const textOf = (cell: unknown) => (cell instanceof Date ? fdate(cell.toISOString().slice(0, 10)) : String(cell ?? ''))
  const codes = codesOn(CO()).map(({ code, name }) => `${code} = ${name}`)
  return html`
    <h1>${SET().name} – ${name}</h1>
    <p>${about} Printed form – fill by hand, then type it into the Excel template (this PDF is not read back). * = required.</p>
    <table class="blank">
      <thead><tr>${columns.map(({ field }) => html`<th>${headOf(field)}</th>`)}</tr></thead>
      <tbody>
        ${rows.map(row => html`<tr>${columns.map(({ place }) => html`<td dir="auto">${textOf(row[place])}</td>`)}</tr>`)}
      </tbody>
    </table>
    ${(key === 'att' || key === 'leave') && html`<p>Codes: ${codes.join(' · ')}</p>`}`
}

export const hiTplPDF = action(
  'hiTplPDF',
  (key: KindKey) => allOf({ right: 'print' }, toTake(key)),
  async (key: KindKey) => {
    const footLeft = 'filled by: ____________   checked by: ____________'
    await htmlToPDF(drawForm(key), fileNameOf(key, 'form.pdf'), { landscape: true, pageNums: true, footLeft })
  },
)
