/*
 * Draws the dialog for creating and editing an item, with its photo, its stock settings and the
 * components of a kit, and moves an item to the recycle bin. Everything works on the single draft
 * of `itemForm`: the photo actions write to it, `itemParts` edits its `bom`, and the stock section
 * shows further fields of it. `itemModal` has to start that draft before anything is drawn, and
 * nothing reaches the company until `saveItem` passes it to `storeItem`.
 */
import { Refusal, refusal } from '../core/access/access'
import { type Html, html } from '../core/html'
import { moveToBin } from '../core/kinds/recordbin'
import { qfmt } from '../core/money/money'
import { byId } from '../core/records'
import { avgCost } from '../core/stock/costing'
import type { Item, ItemPart } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import { action, FILES, onChange, onClick } from '../core/ui/actions'
import { askConfirm, cancelButton, closeModal, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/form'
import { lines } from '../core/ui/lines'
import { shrink } from '../core/ui/output/pictures'
import { CO, F, money } from '../core/ui/state'
import { demandUnmoved, itemCategories, newItem, storeItem } from './items'

const itemPhoto = action('itemPhoto', {}, async ([file]: File[]) => {
  // Fetched before the wait for the smaller picture, so the draft written to is the one that was
  // open when the file was chosen. If no file was chosen, the photo stays as it is.
  const draft = itemForm.draft()
  if (file) draft.photo = await shrink(file, 320, 'image/jpeg')
})

/**
 * Takes the photo from the draft only. The stored item keeps its own until the dialog is saved.
 */
const itemNoPhoto = action('itemNoPhoto', {}, () => {
  itemForm.draft().photo = ''
})

const drawPhoto = ({ photo }: Item): Html => html`
  <div class="row">
    ${photo ? html`<img class="thumb" src="${photo}" alt="">` : html`<span class="thumb">Photo</span>`}
    <label class="btn">Upload photo
      <input type="file" class="said" id="im-file" accept="image/*" ${onChange(itemPhoto, FILES)}>
    </label>
    ${photo && html`<button class="btn quiet" ${onClick(itemNoPhoto)}>Remove</button>`}
  </div>`

/**
 * Hides the stock fields until the box is ticked. It goes by the draft, so they appear before
 * anything is saved.
 */
const isTracked = ({ track }: Item) => track === true

/** In the order of the dialog; the part "stock" has a section of its own. */
export const itemFields: Field<Item>[] = [
  { key: 'code', label: 'Code' },
  { key: 'sku', label: 'Barcode / SKU' },
  { key: 'name', label: 'Name', width: 'wide' },
  { key: 'category', label: 'Category', suggested: () => itemCategories(CO()).map(name => [name, ''] as const) },
  { key: 'unit', label: 'Unit (pcs, kg, sqft…)' },
  { key: 'price', label: 'Selling price', kind: 'money' },
  { key: 'cost', label: 'Cost price', kind: 'money', access: { right: 'cost' } },
  { key: 'tax', label: 'Tax %', kind: 'number' },
  {
    key: 'mode',
    label: 'Price by',
    options: () => [
      ['qty', 'Quantity'],
      ['dim', 'Size (L×W×H)'],
      ['dimsum', 'Size (L+W+H)'],
      ['weight', 'Weight'],
    ],
  },
  { key: 'weight', label: 'Weight per unit (kg)' },
  { key: 'supplierId', label: 'Usual supplier', of: ['suppliers'] },
  { key: 'tiers', label: 'Volume prices', hint: '10:21, 50:19.5  (qty:price)' },
  {
    key: 'kind',
    label: 'Goods or service (e-invoice)',
    options: () => [
      ['G', 'Goods'],
      ['S', 'Service'],
      ['B', 'Both'],
    ],
  },
  { key: 'spec', label: 'Specification', kind: 'area', width: 'full' },

  { key: 'track', label: 'Track stock for this item', kind: 'checkbox', width: 'full', part: 'stock' },
  { key: 'openQty', label: 'Opening stock qty', kind: 'number', part: 'stock', when: isTracked },
  { key: 'openDate', label: 'Opening stock date', kind: 'date', part: 'stock', when: isTracked },
  { key: 'reorder', label: 'Reorder level (warn at)', kind: 'number', part: 'stock', when: isTracked },
  {
    key: 'openWh',
    label: 'Opening stock godown',
    options: () => CO().warehouses.map(({ id, name }) => [id, name] as const),
    part: 'stock',
    // Two conditions, as with the serial numbers and batches below: the company uses godowns, and
    // this item is tracked.
    when: item => F('wh') && isTracked(item),
  },
  {
    key: 'serialTrack',
    label: 'Ask for serial numbers when sold / bought',
    kind: 'checkbox',
    part: 'stock',
    when: item => F('serial') && isTracked(item),
  },
  {
    key: 'batchTrack',
    label: 'Track batches & expiry',
    kind: 'checkbox',
    part: 'stock',
    when: item => F('batch') && isTracked(item),
  },
  { key: 'openBatch', label: 'Opening batch no.', part: 'stock', when: item => F('batch') && item.batchTrack === true },
  {
    key: 'openExp',
    label: 'Opening batch expiry',
    kind: 'date',
    part: 'stock',
    // Goes with the batch number above and must keep the same condition, since an expiry belongs
    // to a batch.
    when: item => F('batch') && item.batchTrack === true,
  },
]
/**
 * One form for the whole module, hence one item being edited at a time. `draw()` and
 * `draw('stock')` show two parts of the same draft, so they are read and saved together.
 */
export const itemForm = form('im', itemFields)

const itemParts = lines<ItemPart>({
  key: 'bom',
  // The lines live in the draft and not in a list of their own, so they are saved along with the
  // item. `itemModal` starts each draft with a `bom`; the empty list covers a draft without one.
  lines: () => itemForm.draft().bom ?? [],
  blank: () => ({ itemId: '', qty: 1 }),
  fields: [
    {
      key: 'itemId',
      label: 'Component',
      of: ['items'],
      // Runs when a component is chosen. The item itself is tested first, so that an untracked
      // item put into its own kit gets the fitting message. An id that isn't found passes both
      // tests, as an emptied choice does.
      changed({ itemId }) {
        const part = byId(CO().items, itemId)
        if (itemId === itemForm.draft().id) throw new Refusal('An item can’t be a component of itself')
        if (part && !part.track) throw new Refusal(`${part.name} isn’t kept in stock`)
      },
    },
    { key: 'qty', label: 'Quantity', kind: 'number', letters: 10 },
  ],
})

function drawStock({ id }: Item): Html | false {
  // The stored item counts here, not the draft: ticking the box doesn't give an item stock until
  // it is saved. A new item isn't found, so nothing is drawn for it.
  const stored = byId(CO().items, id)
  if (!stored?.track) return false
  // Becomes `false` for those who may not see costs, which leaves the rest of the line as it is.
  const cost = !refusal({ right: 'cost' }) && html` · average cost <b>${money(avgCost(CO(), id))}</b>`
  return html`<p class="muted">Now in stock: <b>${qfmt(CO(), stockQty(CO(), id))} ${stored.unit}</b>${cost}</p>`
}

const drawItem = (): Html => html`
  <div class="stack">
    ${drawPhoto(itemForm.draft())}
    ${itemForm.draw()}
    <section>
      <h3>Stock</h3>
      ${itemForm.draw('stock')}
      ${drawStock(itemForm.draft())}
    </section>
    ${
      F('bom') &&
      html`
        <section>
          <h3>Kit / assembly components <span class="muted small">(bill of materials)</span></h3>
          ${itemParts.draw()}
          <button class="btn" ${onClick(itemParts.add)}>+ Component</button>
        </section>`
    }
  </div>`

const saveItem = action('saveItem', { edit: 'items' }, () => {
  // The components are read before the item, so that the draft returned by the next line has their
  // latest values.
  itemParts.read()
  const draft = itemForm.read()
  // Gets the changes next to the full draft. If it throws, the lines below don't run, and the
  // dialog stays open with what was typed.
  storeItem(CO(), draft, itemForm.changes())
  closeModal(true)
  toast(`Saved ${draft.name.trim()}`, 'ok')
})

export const itemModal = action('itemModal', { edit: 'items' }, (id = '') => {
  const item = byId(CO().items, id)
  // Without components there is one blank line to type in, the same as `itemParts` adds.
  const bom = item?.bom?.length ? item.bom : [{ itemId: '', qty: 1 }]
  // The item is spread into a new object, so editing a field of the draft doesn't touch the stored
  // record. An id that is empty or unknown leads to a new item.
  itemForm.start({ ...(item ?? newItem(CO())), bom })
  openModal(item ? 'Edit item' : 'New item', drawItem, {
    key: 'item',
    wide: true,
    footer: () => html`${cancelButton()}<button class="btn pri" ${onClick(saveItem)}>Save item</button>`,
  })
})

export const delItem = action('delItem', { right: 'del', edit: 'items' }, async (id: string) => {
  const company = CO()
  // Comes before the question, so nobody is asked to confirm a deletion that would be refused
  // anyway.
  demandUnmoved(company, id)
  if (!(await askConfirm('Delete this item? Existing documents keep their lines.'))) return
  moveToBin(company, 'items', id)
  toast('Moved to recycle bin', 'ok')
})
