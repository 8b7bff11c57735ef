/*
 * Describes the dialog in which an item is created or edited. A table of fields says what is
 * asked, and conditions on the draft decide which of them show, so picking a kind or a kit part
 * changes the rest of the dialog. Beside the fields stand the photo and, for a stored item, its
 * present stock and a preview of what the edits do to the books. The photo actions write straight
 * into the dialog's draft; storing is left to storeItem.
 */
import { refusal } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { avgCost } from '../../core/stock/costing'
import { type Item, type ItemPart, type ItemUnit, kitOf, openingValue } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { action, FILES, onClick, onFiles } from '../../core/ui/actions'
import { type Field, type Form, tableOf } from '../../core/ui/forms/form'
import { recordDialog } from '../../core/ui/forms/records'
import { shrink } from '../../core/ui/output/pictures'
import { CO, F, money } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { offeredRates } from '../../tax/rates.view'
import { godowns } from '../godowns/godowns.view'
import { finishItem, itemCategories, newItem, storeItem } from './items'

const itemPhoto = action('itemPhoto', {}, async ([file]: File[]) => {
  // Taken before the wait for the shrunken picture, so the result goes to the draft that was open
  // when the file was chosen.
  const draft = itemDialog.draft()
  // Choosing no file keeps the photo that is there.
  if (file) draft.photo = await shrink(file, 320, 'image/jpeg')
})

const itemNoPhoto = action('itemNoPhoto', {}, () => {
  itemDialog.draft().photo = ''
})

/** A service is kept in no stock. Whoever changes his mind gets the usual back. */
function chooseKind(draft: Item, before: unknown) {
  // For a stored item the kind leaves stock tracking alone; switching it off there would take
  // existing stock out of the books unasked.
  if (byId(CO().items, draft.id)) return
  // Acts only when the kind becomes or stops being a service: from G to S tracking goes off, from
  // S to B it comes back on, and from G to B a choice made by hand survives.
  if (draft.kind === 'S' || before === 'S') draft.track = draft.kind !== 'S'
}

/** A kit takes its parts out of stock, and has none itself. */
const isKit = (item: Item) => kitOf(item)?.some(({ itemId }) => itemId) === true
/**
 * A kit counts as untracked even while its track flag is still true. Ask this instead of the flag
 * wherever a field or a sum depends on stock.
 */
const isTracked = (item: Item) => item.track === true && !isKit(item)
const hasBatches = (item: Item) => F('batch') && isTracked(item) && item.batchTrack === true

/** In the order of the dialog. Prices and stock stand in sections of their own. */
export const itemFields: Field<Item>[] = [
  { key: 'name', label: 'Name', width: 'wide' },
  { key: 'code', label: 'Code' },
  // Scanners end with Enter.
  { key: 'sku', label: 'Barcode / SKU', next: 'category' },
  { key: 'category', label: 'Category', suggested: () => itemCategories(CO()).map(name => [name, ''] as const) },
  { key: 'unit', label: 'Unit (pcs, kg, sqft…)' },
  {
    key: 'kind',
    label: 'Goods or service (e-invoice)',
    options: () => [
      ['G', 'Goods'],
      ['S', 'Service'],
      ['B', 'Both'],
    ],
    changed: chooseKind,
  },
  { key: 'supplierId', label: 'Usual supplier', of: ['suppliers'] },
  { key: 'spec', label: 'Specification', kind: 'area', width: 'full' },

  { key: 'price', label: 'Selling price', kind: 'money', part: 'prices' },
  { key: 'cost', label: 'Cost price', kind: 'money', part: 'prices', access: { right: 'cost' } },
  { key: 'tax', label: 'Tax %', kind: 'number', part: 'prices', suggested: offeredRates },
  { key: 'disc', label: 'Default discount %', kind: 'number', hint: '0', part: 'prices' },
  { key: 'tiers', label: 'Volume prices', hint: '10:21, 50:19.5  (qty:price)', part: 'prices' },
  {
    key: 'mode',
    label: 'Price by',
    options: () => [
      ['qty', 'Quantity'],
      ['dim', 'Size (L×W×H)'],
      ['dimsum', 'Size (L+W+H)'],
      ['weight', 'Weight'],
    ],
    part: 'prices',
  },
  { key: 'weight', label: 'Weight per unit (kg)', part: 'prices', when: ({ kind }) => kind !== 'S' },

  {
    key: 'uoms',
    label: 'Other units',
    part: 'units',
    table: tableOf<ItemUnit, Item>(item => ({
      // The factor f counts the item's own unit: a carton of 12 pcs has f 12.
      blank: () => ({ u: '', f: 0 }),
      fields: [
        { key: 'u', label: 'Unit', hint: 'carton' },
        { key: 'f', label: () => `How many ${item().unit || 'pcs'}`, kind: 'number', letters: 12 },
        // Scanners end with Enter.
        { key: 'sku', label: 'Barcode', hint: 'Scan the carton' },
      ],
      add: '+ Unit',
    })),
  },

  {
    key: 'track',
    label: 'Track stock for this item',
    kind: 'checkbox',
    part: 'stock',
    // Naming the first part of a kit hides this box but leaves the flag as it was, so taking the
    // parts out again brings the stock fields back.
    when: item => !isKit(item),
  },
  { key: 'openQty', label: 'Opening stock qty', kind: 'number', part: 'stock', when: isTracked },
  { key: 'openDate', label: 'Opening stock date', kind: 'date', part: 'stock', when: isTracked },
  { key: 'reorder', label: 'Reorder level (warn at)', kind: 'number', part: 'stock', when: isTracked },
  { key: 'reorderQty', label: 'Order at least', kind: 'number', hint: '0', part: 'stock', when: isTracked },
  {
    key: 'openWh',
    label: 'Opening stock godown',
    options: godowns,
    part: 'stock',
    when: item => F('wh') && isTracked(item),
  },
  { key: 'bin', label: 'Shelf / bin location', hint: 'A-01-03', part: 'stock' },
  {
    key: 'safety',
    label: 'Safety stock (never go below)',
    kind: 'number',
    hint: '0',
    part: 'stock',
    when: isTracked,
  },
  {
    key: 'serialTrack',
    label: 'Ask for serial numbers when sold / bought',
    kind: 'checkbox',
    width: 'wide',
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
  { key: 'openBatch', label: 'Opening batch no.', part: 'stock', when: hasBatches },
  { key: 'openExp', label: 'Opening batch expiry', kind: 'date', part: 'stock', when: hasBatches },
  {
    key: 'bom',
    label: 'Kit / assembly components (bill of materials)',
    part: 'parts',
    // A kit is not tracked, so this table disappears as soon as the kit below has a part: an item
    // shows components or a set, not both.
    when: item => F('bom') && isTracked(item),
    table: tableOf<ItemPart, Item>(item => ({
      // A row left without an item does no harm, since storeItem drops components that have no
      // item or no quantity above zero.
      blank: () => ({ itemId: '', qty: 1 }),
      fields: [
        {
          key: 'itemId',
          label: 'Component',
          of: ['items'],
          // A component must have stock of its own to be taken from, and an item cannot be its own
          // component. The item is asked for at the time of choosing, so this compares with the
          // current draft.
          only: ({ id, track }) => track === true && id !== item().id,
          next: () => 'qty',
        },
        { key: 'qty', label: 'Quantity', kind: 'number', letters: 10 },
      ],
      add: '+ Component',
    })),
  },
  {
    key: 'kit',
    label: 'Kit – sold as a set of',
    part: 'parts',
    // A variant of another item is not offered a set.
    when: ({ variantOf }) => !variantOf,
    table: tableOf<ItemPart, Item>(item => ({
      // An empty row does not make the item a kit yet; isKit waits until some row names an item.
      blank: () => ({ itemId: '', qty: 1 }),
      fields: [
        { key: 'itemId', label: 'Item', of: ['items'], only: ({ id }) => id !== item().id, next: () => 'qty' },
        { key: 'qty', label: 'Quantity', kind: 'number', letters: 10 },
      ],
      add: '+ Item of the set',
    })),
  },
]

const drawPhoto = ({ photo }: Item): Html => html`
  ${photo ? html`<img class="thumb" src="${photo}" alt="">` : html`<span class="thumb">Photo</span>`}
  <div class="row">
    <label class="btn">Upload photo
      <input type="file" class="said" id="im-file" accept="image/*" ${onFiles(itemPhoto, FILES)}>
    </label>
    ${photo && html`<button class="btn quiet" ${onClick(itemNoPhoto)}>Remove</button>`}
  </div>`

/** What is there of a stored item, and what a change does to the books. */
function drawStock(draft: Item): Html | false {
  // A new item has no stock and no earlier value to compare with, so nothing is drawn.
  const stored = byId(CO().items, draft.id)
  if (!stored) return false
  const { id, track, unit } = stored
  // Goes by the stored flag, not the draft's, so the quantity stays in view while somebody unticks
  // tracking.
  const [left, cost] = [track ? stockQty(CO(), id) : 0, avgCost(CO(), id)]
  // True when stored stock would go out of tracking, because the box was unticked or the item
  // became a kit.
  const isDropped = track && !isTracked(draft)
  // Dropping an item concerns everything that is left, not just the opening stock. With 10 left at
  // an average cost of 4 this is 40, where an opening quantity of 6 at cost 4 would count only 24.
  const before = isDropped ? left * cost : openingValue(stored)
  // Closed months keep the cost price that it had, and the opening stock with them.
  const next = { ...draft }
  // Finishers write into the item they get. They run on a copy, so the preview shows what storing
  // would give while the draft stays as typed.
  finishItem(CO(), next)
  const now = openingValue(next)
  // Average cost and book values both reveal the cost price, so they need the same right as the
  // cost field.
  const maySeeCost = !refusal({ right: 'cost' })
  return html`
    ${
      track &&
      html`
        <p class="muted">
          Now in stock: <b>${qfmt(CO(), left)} ${typed(unit)}</b>${maySeeCost && html` · average cost <b>${money(cost)}</b>`}
        </p>`
    }
    ${
      maySeeCost &&
      before !== now &&
      html`
        <p class="note warn">
          ${isDropped ? 'Stock' : 'Opening stock'} in the books changes from <b>${money(before)}</b> to <b>${money(now)}</b>
        </p>`
    }`
}

/** What somebody chose of the item that this one is a variant of. */
export const attrsOf = ({ attrs = {} }: Item) =>
  Object.entries(attrs)
    .map(([name, value]) => `${name}: ${value}`)
    .join(' · ')

function drawItem(form: Form<Item>): Html {
  const draft = form.draft()
  const parent = byId(CO().items, draft.variantOf)
  // Untracked goods keep this section, because the box that turns tracking on stands in it. A
  // service shows it only while it is still tracked, as a stored item can be after its kind was
  // changed.
  const hasStock = isTracked(draft) || draft.kind !== 'S'
  return html`
    <div class="pictured">
      <div class="stack">
        ${parent && html`<p class="note">Variant of <b dir="auto">${typed(parent.name)}</b> · ${typed(attrsOf(draft))}</p>`}
        ${form.draw()}
        <h3>Prices</h3>
        ${form.draw('prices')}
        ${form.draw('units')}
        ${hasStock && html`<h3>Stock</h3>${form.draw('stock')}${form.draw('parts')}`}
      </div>
      <div class="stack">${drawPhoto(draft)}${drawStock(draft)}</div>
    </div>`
}

export const itemDialog = recordDialog('items', {
  key: 'item',
  wide: true,
  fields: itemFields,
  blank: newItem,
  draw: drawItem,
  store: storeItem,
  save: 'Save item',
  // Trimmed so that spaces typed around the name do not show in the message.
  told: ({ name }) => `Saved ${name.trim()}`,
  question: () => 'Delete this item? Existing documents keep their lines.',
})
