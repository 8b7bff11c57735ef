/*
 * Draws the settings of the tax invoice layouts and carries out what is clicked or typed there.
 * The plain fields belong to three forms built by settingsForm, which drawInvoiceLook calls where
 * they should appear. The layout button and the column table have actions of their own, which save
 * with changeSettings for the company from CO. The table is drawn from the same order and widths
 * that those actions change.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { changeSettings } from '../../core/settings/changesettings'
import { action, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { drawButton } from '../../core/ui/list/table'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { lockable, pictureField, settingsForm } from '../../shell/settings.view'
import { FULL } from '../settings/layouts'
import { EB_COLS, ebColOrder } from './columns'

const EDIT = { edit: 'set' }

/**
 * Empty fields have fallbacks in the layout code: the notes box is 40 px high, and the
 * registration number is called “Company Reg. No”. In the FULL layout a left signature starting
 * with “Received by (name” or a right one starting with “For ” is passed over, because the two
 * sides change places there.
 */
const fields = settingsForm('invoice', [
  { key: 'ebColor', label: 'Colour (e.g. #1d3fbf)', hint: '#1d3fbf', live: true },
  { key: 'regNo', label: 'Company registration / trade licence no.' },
  { key: 'ebRegLabel', label: 'Its label', hint: 'Company Reg. No' },
  { key: 'ebRefLabel', label: 'Label of the reference field', hint: 'Purchase Order No' },
  { key: 'ebLineRefLabel', label: 'Label of the line reference', hint: 'DO No' },
  { key: 'name2', label: 'Company name line 2' },
  { key: 'fax', label: 'Fax' },
  { key: 'website', label: 'Website' },
  { key: 'lineInfo2', label: 'Line column “Info 2” name (empty = off)' },
  { key: 'lineInfo3', label: 'Line column “Info 3” name (empty = off)' },
  { key: 'ebNotesH', label: 'Notes box height (px)', kind: 'number', hint: '40' },
  { key: 'ebSignL', label: 'Left signature line' },
  { key: 'ebSignR', label: 'Right signature line' },
  {
    key: 'lineDateRef',
    label: 'Each line has its own date and DO no. (e.g. one tax invoice for many deliveries)',
    kind: 'checkbox',
    width: 'full',
  },
  pictureField('logo2', 'Second logo (left of the name)', 'printed on these layouts only'),
])

/**
 * The quantity total and the Paid and Balance switch matter only in the FULL layout: the other one
 * adds no such row and doesn't hide what was paid.
 */
const more = settingsForm('invoiceMore', [
  {
    key: 'ebQtyTotal',
    label: 'Quantity total row (e.g. Total Pallet Delivered – empty = off)',
    width: 'wide',
  },
  { key: 'ebNumLabel', label: 'Number label', hint: 'Invoice No' },
  { key: 'numBarcode', label: 'Barcode (Code 39) under the document number', kind: 'checkbox', width: 'full' },
  { key: 'ebShowPaid', label: 'Show Paid and Balance under the totals', kind: 'checkbox', width: 'full' },
])

/**
 * Once layout is FULL, drawInvoiceLook shows a line of text in place of the button that calls
 * this.
 */
const ebUseLayout = action('ebUseLayout', EDIT, () => {
  changeSettings(CO(), { layout: FULL })
  audit(CO(), 'Default layout', 'Quarlo Tax Invoice')
  toast('All documents now print in the Quarlo Tax Invoice layout', 'ok')
})

const ebColMove = action('ebColMove', EDIT, (key: string, step: number) => {
  const order = ebColOrder(SET().ebColOrder)
  const at = order.indexOf(key)
  // The first column can't go up nor the last one down: at 0 with step -1 the index is -1, which
  // holds nothing, so nothing is saved.
  if (order[at + step] === undefined) return
  // The inner splice takes the key out before the outer one inserts it. With [a, b, c], at 0 and
  // step 1, [b, c] is left and a goes in at 1, which gives [b, a, c].
  order.splice(at + step, 0, ...order.splice(at, 1))
  changeSettings(CO(), { ebColOrder: order })
})

const ebColW = action('ebColW', EDIT, (key: string, text: string) => {
  const width = readNumber(text)
  // NaN has to stop here: it isn't above zero, so further down it would remove the saved width
  // without a word.
  if (Number.isNaN(width)) throw new Refusal(`“${text}” is no number`)
  // The old width is left out first, so that zero or less leaves no entry and the column is
  // automatic again. From { a: 20, b: 15 }, setting a to 0 saves { b: 15 }, and setting it to 25
  // saves { b: 15, a: 25 }.
  const { [key]: _, ...others } = SET().ebColW
  changeSettings(CO(), { ebColW: width > 0 ? { ...others, [key]: width } : others })
})

function drawColumns() {
  const order = ebColOrder(SET().ebColOrder)
  const drawRow = (key: string, at: number) => {
    const name = EB_COLS[key as keyof typeof EB_COLS]
    // Columns of automatic width have no entry, and only a number above zero is put into the
    // field.
    const width = num(SET().ebColW[key])
    return html`
      <tr id="invoicecol-${key}" data-rid="${key}">
        <td>${name}</td>
        <td>
          <input id="invoicecol-${key}-width" class="n" inputmode="decimal" autocomplete="off" placeholder="automatic"
            aria-label="Width of ${name} in mm" value="${width > 0 && width}" ${onChange(ebColW, ROW, VALUE)}>
        </td>
        <td>
          ${at > 0 && drawButton('Move up', 'arrow-up', onClick(ebColMove, ROW, -1))}
          ${at < order.length - 1 && drawButton('Move down', 'arrow-down', onClick(ebColMove, ROW, 1))}
        </td>
      </tr>`
  }
  return lockable(html`
    <div class="tbl"><table class="typed">
      <thead><tr><th>Column</th><th>Width in mm (empty = automatic)</th><th>Position</th></tr></thead>
      <tbody>${order.map(drawRow)}</tbody>
    </table></div>`)
}

const ABOUT =
  'Pick “Quarlo Tax Invoice” above (or on one document). Company name and lines in your colour, logo on the right with the invoice number in red, “Tax Invoice” on a line, Bill To / Ship To boxes, a details grid and an item table with Price, Qty, Total, Tax %, Tax Amount and Total (inc Tax).'

const newLines = settingsForm('newLines', [
  {
    key: 'defQtyEmpty',
    label: 'Quantity starts empty (not 1) when a line is added',
    kind: 'checkbox',
    width: 'full',
  },
])

/** What only the layouts after a classic tax invoice know. */
export const drawInvoiceLook = () => html`
  <section class="topic">
    <div><h2>Quarlo Tax Invoice layout</h2><p class="muted">${ABOUT}</p></div>
    ${fields()}
  </section>
  <section class="topic">
    <div><h2>Quarlo Tax Invoice – more</h2></div>
    ${
      Number(SET().layout) === FULL
        ? html`<span class="muted">✓ All documents use this layout.</span>`
        : lockable(
            html`<button class="btn" ${onClick(ebUseLayout)}>Use the Quarlo Tax Invoice layout for all documents</button>`,
          )
    }
    ${more()}
  </section>
  <section class="topic">
    <h2>Column order (Quarlo Tax Invoice)</h2>
    ${drawColumns()} ${newLines()}
    <p class="muted">
      Notes can be formatted with the B / I / U / colour buttons above the Notes box. Folders: Settings menu → Folder Management.
    </p>
  </section>`
