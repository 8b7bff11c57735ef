/*
 * Shows how one item is made, with its components on all levels, its routing and its standard
 * cost, and lets somebody change that in a dialog. The item comes from the screen state, which
 * showBom sets, or from a fallback in draw. For a change, bomEdit fills the form from the stored
 * item and bomSave hands what was read to bomSet, which refuses it, stores it or answers that it
 * has to wait. Quantities and unit costs come from bomExplode and stdCost, so the rules for scrap,
 * kits and loops stay out of the drawing.
 */
import { refusal } from '../../core/access/access'
import { stored } from '../../core/kinds/references'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { type Item, type ItemPart, kitOf } from '../../core/stock/items'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { choose } from '../../core/ui/forms/choose'
import { type Field, form, tableOf } from '../../core/ui/forms/form'
import { CO, money, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { itemDialog } from '../../inventory/items/itemdialog.view'
import { isMade, usedIn } from '../../inventory/items/parts'
import { bomExplode, bomSet, lotOf, madeItems, type Operation, type Recipe, routeOf, stdCost } from './bom'
import { type ByProduct, byOf } from './byproducts'
import { wcName } from './centres'
import { drawVersion } from './versions.view'

declare module '../../core/ui/state' {
  // Optional, because it is missing until an item has been picked; draw then finds one itself.
  interface ScreenState {
    /** Whose bill of materials is shown. */
    bomItem?: string
  }
}

const EDIT = { edit: 'stock' }

/** What somebody says of how an item is made. */
export interface BomDraft extends Recipe {
  /** Of the item. */
  id: string
  /**
   * Recipe has these lists read-only, and the by-products optional. A draft needs real arrays, as
   * rows are added to them while the dialog is open.
   */
  bom: ItemPart[]
  route: Operation[]
  by: ByProduct[]
}

/** In the order of the dialog. */
export const bomFields: Field<BomDraft>[] = [
  {
    key: 'bom',
    // Has to be a function: bomForm is declared further down and is itself built from these
    // fields, so reading it while this array is created would throw.
    label: () => `Components for 1 ${byId(CO().items, bomForm.draft().id)?.unit || 'unit'}`,
    table: tableOf<ItemPart, BomDraft>(draft => ({
      // A row that is left like this does no harm, because bomSet drops components without an item
      // or with a quantity that isn't above 0.
      blank: () => ({ itemId: '', qty: 1, scrap: '' }),
      fields: [
        {
          key: 'itemId',
          label: 'Component',
          of: ['items'],
          // Keeps the item itself out of the choice. Longer loops, such as a part that is made of
          // this item, are still offered here and get refused by demandNoLoop on saving.
          only: ({ id }) => id !== draft().id,
          next: () => 'qty',
        },
        { key: 'qty', label: 'Quantity', kind: 'number', letters: 10 },
        { key: 'scrap', label: 'Scrap %', kind: 'number', letters: 8 },
      ],
      add: '+ Component',
    })),
  },
  {
    key: 'route',
    label: 'Routing',
    table: tableOf<Operation, BomDraft>(() => ({
      // Rows with neither a name nor a work centre are dropped on saving, so an untouched one
      // disappears.
      blank: () => ({ name: '', wc: '', setup: '', mins: '', qc: false }),
      fields: [
        { key: 'name', label: 'Operation', next: () => 'wc' },
        { key: 'wc', label: 'Work centre', of: ['workCenters'], next: () => 'setup' },
        { key: 'setup', label: 'Setup (min)', kind: 'number', letters: 10, next: () => 'mins' },
        { key: 'mins', label: 'Min / unit', kind: 'number', letters: 9 },
        { key: 'qc', label: 'Quality check', kind: 'checkbox', letters: 12 },
      ],
      add: '+ Operation',
    })),
  },
  {
    key: 'by',
    label: 'By-products',
    table: tableOf<ByProduct, BomDraft>(draft => ({
      blank: () => ({ itemId: '', qty: 1, share: '' }),
      fields: [
        {
          key: 'itemId',
          label: 'By-product',
          of: ['items'],
          // The same conditions as in readBy, which refuses the item itself and whatever isn't
          // kept in stock.
          only: ({ id, track }) => track === true && id !== draft().id,
          next: () => 'qty',
        },
        { key: 'qty', label: 'Quantity for 1 made', kind: 'number', letters: 18, next: () => 'share' },
        { key: 'share', label: 'Takes % of the cost', kind: 'number', letters: 18 },
      ],
      add: '+ By-product',
    })),
  },
  { key: 'lot', label: 'Usual batch size (for setup cost)', kind: 'number' },
  {
    key: 'note',
    label: 'Change note (kept with this BOM version)',
    hint: 'e.g. thicker planks from supplier B',
    width: 'wide',
  },
]

const bomForm = form<BomDraft>('bom', bomFields)

const bomSave = action('bomSave', EDIT, (id: string) => {
  // Comes before closing the dialog: when bomSet throws a refusal, the next lines don't run. The
  // text it may answer says that the change waits, and then replaces "Saved".
  const held = bomSet(CO(), id, bomForm.read())
  closeModal(true)
  toast(held ?? 'Saved', 'ok')
})

export const bomEdit = action('bomEdit', EDIT, (id: string) => {
  const item = stored(CO(), 'items', id)
  const { bom = [] } = item
  // The lists are spread into new arrays, so adding a row to the draft doesn't lengthen those of
  // the stored item. The note starts empty because it describes the coming change, not the last
  // one.
  const draft = bomForm.start({
    ...{ id, bom: [...bom], route: [...routeOf(item)], by: [...byOf(item)], lot: lotOf(item), note: '' },
  })
  // An item without components gets an empty row to fill in.
  if (!draft.bom.length) draft.bom.push({ itemId: '', qty: 1, scrap: '' })
  openModal(html`BOM & routing · ${typed(item.name)}`, () => html`${bomForm.draw()}${drawVersion(id)}`, {
    key: 'bom',
    wide: true,
    footer: mainButton('Save', onClick(bomSave, id)),
  })
})

const showBom = action('bomShow', { view: 'stock' }, (id: string) => {
  S.bomItem = id
})

/** Costs are only for some. */
const seesCost = () => !refusal({ right: 'cost' })

/**
 * Quantities include the scrap of each level: 2 of a part with 10 % scrap are 2.2, and 3 of
 * something in each of those are 6.6. The unit cost of a made part already contains its own
 * materials, so the last column is filled on level 1 only; with the deeper levels in it, its sum
 * would count them twice. Level 2 gets the corner sign, and each further level one more space
 * before it. Heading and rows both ask seesCost, which keeps the columns in line.
 */
const drawParts = (item: Item): Html => html`
  <h2>Bill of materials (all levels) · for 1 ${item.unit ? typed(item.unit) : 'unit'}</h2>
  <div class="tbl">
    <table>
      <thead>
        <tr>
          <th>Component</th><th class="n">Qty</th><th class="n">Scrap %</th>
          ${seesCost() && html`<th class="n">Unit cost</th><th class="n">Cost</th>`}
        </tr>
      </thead>
      <tbody>
        ${bomExplode(CO(), item.id, 1).map(({ lvl, item: { id, name, unit }, qty, made, part }) => {
          const cost = stdCost(CO(), id).unit
          return html`
            <tr>
              <td dir="auto">${lvl > 1 && `${'\u2003'.repeat(lvl - 2)}└ `}${typed(name)}${made && html` <span class="muted small">made here</span>`}</td>
              <td class="n">${qfmt(CO(), qty)} <span class="muted small">${typed(unit)}</span></td>
              <td class="n">${num(part.scrap) > 0 && qfmt(CO(), part.scrap)}</td>
              ${seesCost() && html`<td class="n">${money(cost)}</td><td class="n">${lvl === 1 && money(qty * cost)}</td>`}
            </tr>`
        })}
      </tbody>
    </table>
  </div>`

/**
 * The numbers 10, 20, 30 come from the position and aren't stored, so they shift when a step is
 * put in between.
 */
const drawRoute = (route: readonly Operation[]): Html => html`
  <h2>Routing</h2>
  <div class="tbl">
    <table>
      <thead>
        <tr>
          <th class="n">#</th><th>Operation</th><th>Work centre</th>
          <th class="n">Setup (min)</th><th class="n">Per unit (min)</th><th>Quality check</th>
        </tr>
      </thead>
      <tbody>
        ${route.map(
          ({ name, wc, setup, mins, qc }, at) => html`
            <tr>
              <td class="n">${10 * (at + 1)}</td><td dir="auto">${typed(name)}</td><td dir="auto">${wc && typed(wcName(CO(), wc))}</td>
              <td class="n">${qfmt(CO(), setup)}</td><td class="n">${qfmt(CO(), mins)}</td><td>${qc && '✓'}</td>
            </tr>`,
        )}
      </tbody>
    </table>
  </div>`

/**
 * The labour part spreads setup over the usual lot. With 30 minutes of setup, 5 for each unit, a
 * lot of 10 and 60 an hour, 80 minutes cost 80, which is 8 for each unit; made singly it would be
 * 35. That is why a lot above 1 is named beside the cost.
 */
function drawMade(item: Item): Html {
  const { mat, conv, unit } = stdCost(CO(), item.id)
  const lot = lotOf(item)
  return html`
    ${drawVersion(item.id)}
    ${drawParts(item)}
    ${routeOf(item).length > 0 && drawRoute(routeOf(item))}
    ${
      seesCost() &&
      html`
        <p>
          Standard cost per unit: materials <b>${money(mat)}</b> + labour & machines <b>${money(conv)}</b> = <b>${money(unit)}</b>
          ${lot > 1 && `(lot of ${qfmt(CO(), lot)})`}
        </p>`
    }`
}

/**
 * Shared by the empty screen below and by whoever uses the exported object.
 */
const add = () => ({ label: '+ Item', on: onClick(itemDialog.open) })

/** How one item is made, and what it is needed for. */
function draw(head: Html): Html {
  const { items } = CO()
  // The chosen item may be gone, or none was chosen yet. Then the first made item is shown, or
  // else the first that isn't a kit, because bomSet refuses components for kits. Without any of
  // these the screen invites to add an item.
  const item = byId(items, S.bomItem) ?? madeItems(CO())[0] ?? items.find(item => !kitOf(item))
  const users = item ? usedIn(CO(), item.id).map(({ name }) => name) : []
  const about = item
    ? html`
        <div class="row">
          ${choose({ id: 'bomItem', of: ['items'], only: one => !kitOf(one as unknown as Item), chosen: item.id, label: 'Item' }, showBom)}
          <button class="btn" ${onClick(bomEdit, item.id)}>Edit BOM & routing</button>
        </div>
        ${isMade(item) ? drawMade(item) : html`<p class="muted">This item is bought, not made. Edit it to add components and make it a manufactured item.</p>`}
        ${users.length > 0 && html`<p class="muted">Used in: ${typed(users.join(', '))}</p>`}`
    : html`
        <div class="empty">
          <p>First add the items that you make, and what they are made of.</p>
          <button class="btn" ${add().on}>${add().label}</button>
        </div>`
  return html`<section class="card">${head}<div class="in stack">${about}</div></section>`
}

export const materials = { draw, add }
