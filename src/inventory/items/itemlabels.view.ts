/*
 * Asks how many barcode labels of each item are wanted and turns the answer into an A4 PDF. The
 * counts live in screen state under the item's id, where the grid, the button for one of each and
 * the final command share them; the choices about the sheet are held by a form. Opening the dialog
 * starts both afresh, and making the PDF reads both before the dialog closes.
 */
import { Refusal } from '../../core/access/access'
import { plain } from '../../core/money/money'
import type { Item } from '../../core/stock/items'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { grid } from '../../core/ui/grid/grid'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO, S } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { type LabelSheet, labelPages } from './itemlabels'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** How many labels of each item are wanted. */
    wareLabels?: Map<string, number>
  }
}

/**
 * Makes the map on first use, so a cell can be read or set even where no dialog has put one there
 * yet.
 */
const counts = () => (S.wareLabels ??= new Map<string, number>())

/**
 * The form holds the columns as text, because its options are strings. They become a number only
 * when the pages are made.
 */
type Choices = Omit<LabelSheet, 'columns'> & { columns: string }

const sheetForm = form<Choices>('ware', [
  {
    key: 'columns',
    label: 'Labels across an A4 page',
    options: () => ['2', '3', '4', '5'].map(count => [count, count] as const),
  },
  { key: 'showPrice', label: 'Show price', kind: 'checkbox' },
  { key: 'showCompany', label: 'Show company name', kind: 'checkbox' },
])

const table = grid<Item>({
  key: 'wares',
  name: 'Labels',
  rows: () => CO().items,
  columns: () => [
    { key: 'name', label: 'Item', letters: 38, fixed: true, text: ({ name }) => name },
    { key: 'code', label: 'Barcode', letters: 18, text: ({ barcode, sku, code }) => barcode || sku || code || '—' },
    { key: 'price', label: 'Price', letters: 12, stands: 'end', text: ({ price }) => plain(CO(), price) },
    {
      key: 'count',
      label: 'Labels',
      letters: 9,
      stands: 'end',
      text: ({ id }) => String(counts().get(id) ?? 0),
      check(typed) {
        // Written with `!` around the comparison so that NaN is refused along with negative
        // numbers; `readNumber(typed) < 0` would let NaN through.
        if (!(readNumber(typed) >= 0)) throw new Refusal(`“${typed}” is no number of labels`)
        return typed
      },
      // Fractions are cut off: 2.7 is stored as 2, and 0.5 as 0.
      set: ({ id }, typed) => counts().set(id, Math.floor(readNumber(typed))),
    },
  ],
  empty: 'No items yet',
})

const eachOne = action('labelEach', {}, () => {
  // Replaces the whole map, so counts typed before are lost and not raised by one.
  S.wareLabels = new Map(CO().items.map(({ id }) => [id, 1]))
})

const make = action('barcodeLabels', { right: 'print', edit: 'items' }, async () => {
  const { columns, ...show } = sheetForm.read()
  const pages = labelPages(CO(), counts(), { columns: num(columns) || 3, ...show })
  // Comes before closing, so the dialog stays open with its entries when there is nothing to
  // print.
  if (!pages.length) throw new Refusal('Enter how many labels')
  closeModal(true)
  await htmlToPDF(pages, 'barcode-labels.pdf', { paper: 'A4', fine: 4 })
})

export const barcodeModal = action('barcodeModal', { right: 'print', edit: 'items' }, () => {
  S.wareLabels = new Map()
  sheetForm.start({ columns: '3', showPrice: true, showCompany: true })
  const body = () => html`
    <div class="stack">
      <p>Pick items and how many labels of each. The barcode uses the item's barcode / SKU, or its code. Scan them in POS and invoices.</p>
      ${sheetForm.draw()}
      ${table.draw()}
    </div>`
  openModal('Barcode labels', body, {
    wide: true,
    nofocus: true,
    footer: () => html`
      ${cancelButton()}
      <button class="btn" ${onClick(eachOne)}>1 of each</button>
      <button class="btn pri" title="Ctrl+S" ${onClick(make)}>Make labels PDF</button>`,
  })
})
