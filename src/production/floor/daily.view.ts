/*
 * Lets the user tell a day's production in one dialog and lists the lots finished in a chosen span
 * of days. The dialog's form holds a draft, from which the line of materials is worked out, and
 * saving hands the entry to prodSave, which makes and completes a work order in one go. The list
 * is drawn from the outputs of work orders, not from entries of its own, so lots of ordinary
 * orders stand in it, too. The chosen days live in the screen state S and fall back to the last 30
 * days.
 */
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { showList } from '../../core/ui/list/tabs'
import { CO, F, S } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { godowns } from '../../inventory/godowns/godowns.view'
import { isMade } from '../../inventory/items/parts'
import { madeItems } from '../bom/bom'
import { woDel, woOpen } from '../orders/order.view'
import { itemName } from '../orders/orders'
import { type DailyEntry, type FinishedLot, lotsIn, prodNeed, prodSave } from './daily'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The days of which production is listed. */
    prodP?: { from?: string; to?: string }
  }
}

const EDIT = { edit: 'stock' }
/**
 * Put on the columns for material, labour and unit cost, so that they ask for a right of their own
 * beyond seeing the list.
 */
const COST = { right: 'cost' } as const

const fields = form<DailyEntry>('prod', [
  {
    key: 'itemId',
    label: 'Product made',
    of: ['items'],
    // Offers just the items that count as made, since prodSave has to find a bill of materials for
    // the product.
    only: ({ id }) => isMade(byId(CO().items, id)),
    width: 'wide',
    next: 'good',
  },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'good', label: 'Good quantity', kind: 'number' },
  { key: 'scrap', label: 'Scrap / rejected', kind: 'number' },
  { key: 'wh', label: 'Godown', options: godowns, when: () => F('wh') },
  { key: 'note', label: 'Note (shift, team, machine)', width: 'full' },
])

/**
 * Works from the draft, not from a saved entry, so it can be drawn beside the form before anything
 * is stored. Gives false when nothing is needed, and the dialog then shows the form alone.
 */
function drawNeeded(): Html | false {
  // While the good quantity is still empty and scrap is 0, nothing is made and the needs come to
  // nothing; those lines are dropped.
  const needed = prodNeed(CO(), fields.draft()).filter(({ qty }) => qty > 0)
  return (
    needed.length > 0 &&
    html`
      <p class="muted">
        Materials used:
        ${needed.map(({ item: { name }, qty, there, isShort }, at) => {
          const stock = there !== undefined && ` (in stock ${qfmt(CO(), there)})`
          return html`${at > 0 && ' · '}<span class="${isShort && 'bad'}"><bdi>${typed(name)}</bdi> ${qfmt(CO(), qty)}${stock}</span>`
        })}
      </p>`
  )
}

/**
 * The order of steps matters: prodSave throws when it refuses an entry, so the dialog is closed
 * and the message shown only after the order is really made.
 */
const save = action('prodSave', EDIT, () => {
  const entry = fields.read()
  const { number } = prodSave(CO(), entry)
  closeModal(true)
  toast(`${number} · ${qfmt(CO(), entry.good)} made`, 'ok')
})

const prodModal = action('prodModal', EDIT, () => {
  const wh = CO().warehouses[0]?.id ?? ''
  // The good quantity starts empty so that it must be typed: prodSave refuses an entry without it.
  // Product and godown start with the first of their lists, or empty where there is none.
  fields.start({ itemId: madeItems(CO())[0]?.id ?? '', date: today(), good: '', scrap: 0, wh, note: '' })
  openModal('Production entry', () => html`${fields.draw()}${drawNeeded()}`, {
    wide: true,
    start: fields.idOf('good'),
    footer: mainButton('Save production', onClick(save)),
  })
})

/**
 * The chosen days are spread last and so replace the defaults. With just a first day chosen, the
 * last one is still today.
 */
const shown = () => ({ from: addDays(today(), -30), to: today(), ...S.prodP })

const setDays = action('prodDays', {}, (end: 'from' | 'to', day: string) => {
  S.prodP = { ...S.prodP, [end]: day || undefined }
  // An emptied day must lose its key altogether. A key left with undefined would still be spread
  // over the default in shown(), and lotsIn would compare dates with undefined and find nothing.
  if (!day) delete S.prodP[end]
})

/**
 * A row's id is the order's id, a dot and the place of the lot in its outputs: "abc.1" is the
 * second lot of order "abc". This holds as long as order ids have no dot in them.
 */
const orderOf = (row: string) => row.split('.')[0] ?? ''

/** Shows the order of a lot among the others. */
const openOrder = action('prodOpen', { view: 'stock' }, (row: string) => {
  showList('mfg', 'wo')
  woOpen(orderOf(row))
})
/**
 * Deletes the whole order behind the row, not just that lot, and asks for the same access as woDel
 * itself.
 */
const deleteOrder = action('prodDel', woDel.access, (row: string) => woDel(orderOf(row)))

export const daily = list<FinishedLot>({
  key: 'daily',
  title: 'Daily production',
  view: 'stock',
  // Both end days belong to the period.
  rows: () => lotsIn(CO(), shown().from, shown().to),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'order', label: 'Order', kind: 'code', value: ({ order }) => order.number },
    { key: 'product', label: 'Product', value: ({ order }) => itemName(CO(), order.itemId), room: 2 },
    { key: 'good', label: 'Good', kind: 'number', value: ({ good }) => good, total: true },
    { key: 'scrap', label: 'Scrap', kind: 'number', value: ({ scrap }) => scrap || false, total: true },
    { key: 'mat', label: 'Material cost', kind: 'money', value: ({ mat }) => mat, total: true, access: COST },
    { key: 'conv', label: 'Labour / overhead', kind: 'money', value: ({ conv }) => conv, total: true, access: COST },
    { key: 'unit', label: 'Cost per unit', kind: 'money', value: ({ unit }) => unit, access: COST },
  ],
  tools: [
    () => html`
      ${dayTool('From', 'prod-from', shown().from, setDays, 'from')} ${dayTool('To', 'prod-to', shown().to, setDays, 'to')}`,
  ],
  actions: [
    { key: 'view', label: 'Open', icon: 'eye', on: onClick(openOrder, ROW) },
    {
      key: 'del',
      label: 'Delete',
      icon: 'trash-2',
      on: onClick(deleteOrder, ROW),
      // Orders from prodSave carry daily: 1. Lots of other orders can't be deleted from this list,
      // just opened.
      when: ({ order }) => order.daily === 1,
    },
  ],
  // Without a product that has a bill there is nothing to enter, so the button leads to the bills
  // instead.
  add: () =>
    madeItems(CO()).length
      ? { label: '+ Production entry', on: onClick(prodModal) }
      : { label: 'BOM & routing', on: onClick(showList, 'mfg', 'bom') },
  foot:
    'One entry = a work order made, materials taken from stock by the bill of materials, finished goods added to stock ' +
    'at real cost, and the books posted – in one step.',
  empty: () =>
    madeItems(CO()).length
      ? 'No production in these dates'
      : 'First give the product a bill of materials (BOM & routing tab) – e.g. 1 pallet = 9 planks + 3 blocks + 78 nails.',
})
