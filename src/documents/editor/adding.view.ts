/*
 * Offers the ways to add lines to the document in the editor: a typed or scanned code, the camera,
 * a dialog for choosing items, headings, charges and rows from a spreadsheet. The actions read the
 * input and hand it, with the company and the draft from `getD()`, to the functions that change
 * the document. The dialog keeps its state in `S.picking`, which `pickItems` has to set before the
 * other pick actions or drawing can run. Quantities stay text there until `doPick` reads them all
 * together.
 */
import { Refusal } from '../../core/access/access'
import { plain, qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { findByCode } from '../../core/stock/codes'
import type { Item } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { hasPrices } from '../../core/trade/doctypes'
import { action, CHECKED, onChange, onClick, onEnter, onInput, ROW, VALUE } from '../../core/ui/actions'
import { drawCamera, hasCamera, scanCode } from '../../core/ui/camera'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { matches } from '../../core/ui/forms/choose'
import { form } from '../../core/ui/forms/form'
import { recordEditors } from '../../core/ui/forms/records'
import { perform, render } from '../../core/ui/page'
import { CO, counted, S } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { readNumber } from '../../core/values/values'
import { MENU_ITEMS } from '../../shell/menu/menubar.view'
import { getD } from '../access.view'
import { addCharge, addGroupLine, addItems, scanItem } from '../changes/adding'
import { pasteRows } from '../changes/pasting'
import { lineTax } from '../lines'
import { itemPrice } from '../prices'
import { editorItems } from './options.view'

const scan = action('scan', {}, (code: string) => {
  // Empty before anything else: a scanner types the next code at once.
  const box = document.querySelector<HTMLInputElement>('#scanBox')
  if (box) box.value = ''
  scanItem(CO(), getD(), code)
})

/**
 * The id `scanBox` ties several places together: `scan` empties the field by it, the camera gets
 * it, and the paste listener looks for it.
 */
export const drawScanBox = () => html`
  <input class="search" id="scanBox" autocomplete="off" spellcheck="false" placeholder="Scan barcode / type code + Enter"
    aria-label="Scan barcode / type code + Enter" ${onEnter(scan, VALUE)}>
  ${drawCamera('scanBox')}`

/** Wherever somebody is: adds the item to the document that he writes, or opens it. */
const camItem = action('camItem', {}, async () => {
  const code = await scanCode()
  // No code means that there is nothing to look up, so it ends without a message.
  if (!code) return
  // The view is read after the wait for the camera, so the screen that is open by then decides.
  if (S.view === 'edit') return void scanItem(CO(), getD(), code)
  const found = findByCode(CO(), code)
  if (!found) throw new Refusal(`No item with barcode ${code}`)
  recordEditors.get('items')?.open(found.item.id)
})

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What is being chosen in "Add items". */
    picking?: Picking
  }
}

/**
 * An id in `chosen` means that the item is ticked, even if its text is empty. The map keeps the
 * order of choosing, and `doPick` passes the items on in that order.
 */
interface Picking {
  sought: string
  found: Item[]
  /** Quantities as they were typed. */
  chosen: Map<string, string>
}
/**
 * The cast holds only after `pickItems` has run; before that there is no state to read.
 */
const picking = () => S.picking as Picking

const MOST = 50

const pickSeek = action('pickSeek', {}, (text: string) => {
  // With an empty search, chosen items come first, so that they stay in sight beyond the limit of
  // 50; ids that no longer exist drop out. The `Set` removes doubles by object: with two chosen,
  // one of them among 50 matches, 51 rows remain.
  const known = text ? [] : [...picking().chosen.keys()].flatMap(id => byId(CO().items, id) ?? [])
  const others = matches(['items'], text, MOST).map(({ record }) => record as unknown as Item)
  Object.assign(picking(), { sought: text, found: [...new Set([...known, ...others])] })
})

const pickTick = action('pickTick', {}, (id: string, on: boolean) => {
  // Ticking starts with an empty quantity and replaces one that was typed. Unticking forgets it.
  if (on) picking().chosen.set(id, '')
  else picking().chosen.delete(id)
})

const pickQty = action('pickQty', {}, (id: string, qty: string) => {
  // Typing a quantity also ticks the item, since the box is drawn from this map. Emptying the
  // field leaves it chosen.
  picking().chosen.set(id, qty)
})

/** Enter takes the best match and asks for its quantity; with nothing sought, everything is chosen. */
const pickFirst = action('pickFirst', {}, () => {
  const { sought, found } = picking()
  const [first] = found
  if (!sought) return doPick()
  if (!first) return
  pickTick(first.id, true)
  enter(document.getElementById(`pick-${first.id}-qty`))
})

const pickNext = action('pickNext', {}, (id: string) => {
  // Asks first, because `pickTick` would empty the quantity just typed. An item without one is
  // ticked by Enter alone.
  if (!picking().chosen.has(id)) pickTick(id, true)
  pickSeek('')
  enter(document.getElementById('pickSeek'))
})

const doPick = action('doPick', {}, () => {
  const { chosen } = picking()
  const wanted = [...chosen].map(([id, qty]) => [id, readNumber(qty)] as const)
  // All quantities are checked before the first item is added, so a wrong one leaves the document
  // as it was. The dialog also stays open, as it is closed only at the end.
  const wrong = wanted.find(([, qty]) => Number.isNaN(qty))
  if (wrong) throw new Refusal(`“${chosen.get(wrong[0])}” is no number: ${byId(CO().items, wrong[0])?.name}`)
  addItems(CO(), getD(), new Map(wanted))
  closeModal(true)
})

function drawPick(item: Item) {
  const { id, name, code, track, unit } = item
  // `undefined` means not chosen, while an empty text means chosen without a quantity, so a plain
  // truth test would untick the latter.
  const qty = picking().chosen.get(id)
  // Worked out for the document in the editor, with the tax that a line of this item gets there.
  const price = itemPrice(CO(), getD(), item, 1, lineTax(CO(), getD(), item).tax)
  return html`
    <tr id="pick-${id}" data-rid="${id}">
      <td>
        <input id="pick-${id}-on" type="checkbox" tabindex="-1" aria-label="${typed(name)}" ${qty !== undefined && 'checked'}
          ${onChange(pickTick, ROW, CHECKED)}>
      </td>
      <td title="${typed(name)}"><span dir="auto">${typed(name)}</span> <span class="muted small">${typed(code)}</span></td>
      <td class="n muted">${track && html`stock ${qfmt(CO(), stockQty(CO(), id))} ${typed(unit)}`}</td>
      <td class="n">${plain(CO(), price)}</td>
      <td>
        <input id="pick-${id}-qty" class="n" inputmode="decimal" autocomplete="off" placeholder="1" aria-label="Qty"
          value="${qty}" ${onInput(pickQty, ROW, VALUE)} ${onEnter(pickNext, ROW)}>
      </td>
    </tr>`
}

const SOUGHT = 'Search name, code, category'

function drawPicks() {
  const { sought, found, chosen } = picking()
  return html`
    <div class="row">
      <input class="search" type="search" id="pickSeek" value="${sought}" placeholder="${SOUGHT}" aria-label="${SOUGHT}"
        ${onInput(pickSeek, VALUE)} ${onEnter(pickFirst)}>
      <span class="muted"><b>${chosen.size}</b> chosen</span>
    </div>
    <div class="tbl picks">
      <table class="lines">
        <tbody>${found.map(drawPick)}</tbody>
      </table>
      ${!found.length && html`<p class="empty">Nothing found</p>`}
    </div>`
}

export const pickItems = action('pickItems', {}, () => {
  S.picking = { sought: '', found: [], chosen: new Map() }
  // Fills the list before the dialog is first drawn, so it opens with up to 50 items instead of
  // none.
  pickSeek('')
  openModal('Add items', drawPicks, {
    wide: true,
    footer: mainButton('Add selected', onClick(doPick)),
  })
})

/** Adds a heading or a subtotal; what follows its sign is the user's. */
export const addGroup = action('addGroup', {}, (desc: string) => {
  addGroupLine(CO(), getD(), desc)
  // The row has to be on the page before its field can be found, and it is looked for as the last
  // one in the table.
  render()
  const field = document.querySelector<HTMLInputElement>('#screen-edit .lines tbody tr:last-child [id$="-desc"]')
  enter(field)
  // The selection leaves out the first two characters. Of a text with nine, the third to the ninth
  // are selected, and typing replaces just those.
  field?.setSelectionRange(2, desc.length)
})

const ebxCharge = action('ebxCharge', {}, (kind: 'ins' | 'pack') => {
  toast(`${addCharge(CO(), getD(), kind)} line added – type the amount`, 'ok')
})

const pasted = form<{ rows: string }>('paste', [
  { key: 'rows', label: 'Rows from Excel', kind: 'area', headed: true, width: 'full' },
])

/**
 * Shared by the dialog and the paste listener. Lines are added even if some columns weren't
 * understood; the message then names these and isn't marked `ok`.
 */
function addPasted(text: string) {
  const { count, unread } = pasteRows(CO(), getD(), text)
  const added = `${counted(count, 'line')} added`
  if (unread.length) toast(`${added} – columns that aren’t read: ${unread.join(', ')}`)
  else toast(added, 'ok')
}

const doPaste = action('doPaste', {}, () => {
  addPasted(pasted.draft().rows)
  // Comes after the adding, so that an error there leaves the dialog open with the pasted text.
  closeModal(true)
})

export const pasteLines = action('pasteLines', {}, () => {
  // Each opening starts with an empty field, whatever was typed there before.
  pasted.start({ rows: '' })
  const draw = () => html`
    <p>Copy rows from Excel with columns: <b>Description · Qty · Unit · Price</b> (Unit and Price optional) and paste below.</p>
    ${pasted.draw()}`
  openModal('Paste lines from Excel', draw, {
    footer: mainButton('Add lines', onClick(doPaste)),
  })
})

export function install() {
  MENU_ITEMS.push({ key: 'camera', label: 'Scan with the camera', on: onClick(camItem), when: hasCamera })
  editorItems.push(
    { head: 'Charges', label: '+ Insurance line', when: hasPrices, on: () => onClick(ebxCharge, 'ins') },
    { head: 'Charges', label: '+ Packaging line', when: hasPrices, on: () => onClick(ebxCharge, 'pack') },
  )
  // Rows of a spreadsheet become lines wherever they are pasted among them.
  document.addEventListener('paste', event => {
    const text = event.clipboardData?.getData('text/plain') ?? ''
    const isAmongLines = event.target instanceof Element && event.target.matches('#scanBox, #main .lines *')
    // A tab is taken as the sign of a spreadsheet: text without one, such as a single word, is
    // pasted into the field as usual. The default is prevented only after these tests, or ordinary
    // pasting would stop working across the whole page.
    if (!isAmongLines || S.view !== 'edit' || !text.includes('\t')) return
    event.preventDefault()
    perform(() => addPasted(text))
  })
}
