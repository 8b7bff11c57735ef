/*
 * Lets the user type what was counted on the shelves into a grid and posts the differences from
 * the system stock. The count in progress is one object in the shared screen state: opening the
 * dialog starts it afresh, the grid's cells and the date and godown fields change it, and posting
 * hands it to countSave. A scanned code, whether it lands in the search box or in a quantity cell,
 * leads through goTo to the cell of its item. Nothing reaches the stock before the post action
 * runs.
 */
import { Refusal } from '../core/access/access'
import { qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { findByCode, scannedInto } from '../core/stock/codes'
import type { Item } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import { action, onChange, onClick, onEnter, VALUE } from '../core/ui/actions'
import { drawCamera } from '../core/ui/camera'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { matches } from '../core/ui/forms/choose'
import { dayField } from '../core/ui/forms/day'
import { type GridColumn, grid, grids } from '../core/ui/grid/grid'
import { CO, counted, F, S } from '../core/ui/state'
import { today } from '../core/values/dates'
import type { Typed } from '../core/values/html'
import { html } from '../core/values/html'
import { readNumber } from '../core/values/values'
import { countedMore, countSave, type StockCount } from './counting'
import { godowns, shownGodown } from './godowns/godowns.view'

declare module '../core/ui/state' {
  interface ScreenState {
    count?: Counting
    /** The godown that was counted last. */
    countedWh?: string
  }
}

/** What is being counted: texts as they were typed. */
interface Counting extends StockCount {
  /**
   * Writable here, since the grid's cells store into it, while countSave only gets to read it.
   */
  counted: Map<string, string>
}

/**
 * Made on first use, and then the same object on each call until S.count is replaced: writing to
 * what it returns changes the count itself.
 */
const count = (): Counting => (S.count ??= { date: today(), counted: new Map() })
const counting = () => CO().items.filter(({ track }) => track)

/** Digits that are no quantity: a barcode was scanned while the keys were in the list. */
const BARCODE = 8

/** A count as it is typed. A scanned code leads on to its item. */
function readCount(typed: string, { id }: Item): string {
  // Shorter input is taken as a quantity without looking up a code, so “12” stays twelve even if
  // some item has that code.
  const scan = typed.length < BARCODE ? undefined : scannedInto(CO(), typed)
  // Put off until the running edit is over: the cursor moves to the other item only after this
  // cell has its value.
  if (scan) setTimeout(goTo, 0, scan.item.id)
  // What was typed ahead of the scanned code counts for this cell. With nothing ahead of it, the
  // earlier count is put back, so a scan doesn't wipe it.
  const own = scan ? scan.before || (count().counted.get(id) ?? '') : typed.trim()
  // Written as “not at least zero” so that NaN is refused along with negative numbers. Empty text
  // passes, and clears the count.
  if (own && !(readNumber(own) >= 0)) throw new Refusal(`“${own}” is no quantity`)
  return own
}

function drawDifference(text: Typed) {
  return html`<b class="${text.plain.startsWith('−') ? 'bad' : 'good'}">${text}</b>`
}

/**
 * Built from the count as it is at the call. countWh replaces that object and its map, so columns
 * kept from before would go on writing to the dropped map.
 */
function columns(): GridColumn<Item>[] {
  const { date, wh, counted } = count()
  const hasShelves = CO().items.some(({ bin }) => bin)
  return [
    { key: 'name', label: 'Item', letters: 34, fixed: true, text: ({ name }) => name },
    { key: 'unit', label: 'Unit', letters: 6, text: ({ unit = '' }) => unit },
    ...(hasShelves ? [{ key: 'bin', label: 'Shelf / bin', letters: 10, text: ({ bin = '' }: Item) => bin }] : []),
    {
      key: 'qty',
      label: 'System qty',
      letters: 11,
      stands: 'end',
      text: ({ id }) => qfmt(CO(), stockQty(CO(), id, date || today(), wh)),
    },
    {
      key: 'counted',
      label: 'Counted',
      letters: 11,
      stands: 'end',
      text: ({ id }) => counted.get(id) ?? '',
      check: readCount,
      // An emptied cell is removed from the map, so the item counts as not counted and is left
      // alone. A typed “0” stays, and means that nothing is on the shelf.
      set: ({ id }, text) => {
        if (text) counted.set(id, text)
        else counted.delete(id)
      },
    },
    {
      key: 'more',
      label: 'Difference',
      letters: 11,
      stands: 'end',
      // With 7 in the system, a count of 5 gives −2 and a count of 0 gives −7; an item nobody
      // counted shows nothing.
      text: ({ id }) => countedMore(CO(), count(), id)?.toFixed(2) ?? '',
      draw: drawDifference,
    },
  ]
}

const sheet = grid<Item>({
  key: 'count',
  name: 'Counted',
  rows: counting,
  columns,
  empty: 'No stock items. Open an item and tick “Track stock”.',
})

/** Leads to the field where an item is counted. */
function goTo(itemId: string) {
  // The row number is a place in the same list that the grid gets as its rows. An item that isn't
  // tracked has no row, and the user is told so.
  const row = counting().findIndex(({ id }) => id === itemId)
  if (row < 0) return toast(`${byId(CO().items, itemId)?.name} isn’t kept in stock`, 'bad')
  const list = grids.get('count')
  list?.focus()
  // The counted column is the only one that can be set. It is looked up because its place varies:
  // index 3 without the shelf column, 4 with it.
  list?.go({ row, column: columns().findIndex(({ set }) => set) })
}

const countSeek = action('countSeek', {}, (text: string) => {
  const box = document.querySelector<HTMLInputElement>('#countSeek')
  if (!text.trim()) return grids.get('count')?.focus()
  const [match] = matches(['items'], text, 1, ({ track }) => track === true)
  // An exact code wins over a match by text. It may belong to an item that isn't tracked, which
  // goTo then reports.
  const found = findByCode(CO(), text)?.item.id ?? match?.record.id
  if (!found) {
    box?.select()
    throw new Refusal(`No item with code ${text.trim()}`)
  }
  if (box) box.value = ''
  goTo(found)
})

const countDate = action('countDate', {}, (day: string) => {
  count().date = day
})

/** What was counted in one godown means nothing in another. */
const countWh = action('countWh', {}, async (wh: string) => {
  if (count().counted.size && !(await askConfirm('The counts typed so far are not posted. Drop them?', 'Drop counts')))
    return
  // A new object with an empty map, and only after the user agreed: a refusal leaves godown and
  // counts as they were. The date is kept.
  S.count = { ...count(), wh, counted: new Map() }
  S.countedWh = wh
})

const post = action('countSave', { edit: 'stock' }, () => {
  // Saved before the dialog closes: if a quantity is refused, the error leaves the dialog open
  // with what was typed.
  const done = countSave(CO(), count())
  closeModal(true)
  // Text means that the entries have to wait, so it is tested before the number. A zero means that
  // no count differed.
  if (typeof done === 'string') toast(done, 'ok')
  else toast(done ? `${counted(done, 'item')} adjusted` : 'No differences – stock matches', 'ok')
})

const drawCount = () => html`
  <div class="stack">
    <p>Count what is on the shelf and type it in. Only items you fill are changed – the difference is posted as a stock adjustment.</p>
    <div class="listline">
      <input class="search" type="search" id="countSeek" autocomplete="off" spellcheck="false"
        placeholder="Scan barcode / type code + Enter" aria-label="Scan barcode / type code + Enter" ${onEnter(countSeek, VALUE)}>
      ${drawCamera('countSeek')}
      <label>Count date ${dayField(countDate, [])('countDate', count().date)}</label>
      ${
        count().wh &&
        html`
          <label>Godown
            <select id="countWh" ${onChange(countWh, VALUE)}>
              ${godowns().map(([id, name]) => html`<option value="${id}" ${id === count().wh && 'selected'}>${name}</option>`)}
            </select>
          </label>`
      }
      <span class="muted push"><b>${qfmt(CO(), count().counted.size)}</b> counted</span>
    </div>
    ${sheet.draw()}
  </div>`

export const countModal = action('countModal', { edit: 'stock' }, () => {
  // The godown on show comes first, then the one counted last; if neither is known any more, the
  // first of the list.
  const known = byId(CO().warehouses, shownGodown() ?? S.countedWh) ?? CO().warehouses[0]
  // Without the godown feature wh stays undefined, and the count is compared with the stock of all
  // godowns together.
  S.count = { date: today(), wh: F('wh') ? known?.id : undefined, counted: new Map() }
  // Drops what the screen state holds for this grid, so the new count doesn't start from the last
  // one's.
  delete S.grids?.count
  openModal('Physical stock count', drawCount, {
    wide: true,
    start: 'countSeek',
    footer: mainButton('Post differences', onClick(post)),
  })
})
