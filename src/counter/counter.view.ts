/*
 * Draws the counter and turns taps, typing and scans into changes of the current sale. Nearly all
 * state lives in `till()`: actions alter it, and the picker and the cart are drawn from it, so
 * neither keeps values of its own. Scanned codes arrive by the search box, by a cart field or by
 * keys pressed anywhere, and end in `posAdd`. Payment is left to `posPay`, which the buttons offer
 * only during an open shift. `install` has to run once to add the menu entry, the view and the key
 * listener.
 */
import { Refusal } from '../core/access/access'
import { qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import { findByCode, type Scanned, scannedInto } from '../core/stock/codes'
import { type Item, kitOf } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import { FIRST_WAREHOUSE } from '../core/stock/warehouses'
import { action, byKeys, onChange, onClick, onEnd, onEnter, onInput, VALUE } from '../core/ui/actions'
import { drawCamera } from '../core/ui/camera'
import { closeModal, openDialogs, openModal, toast } from '../core/ui/dialogs'
import { enter } from '../core/ui/focus'
import { choose } from '../core/ui/forms/choose'
import { type Called, choicesOf } from '../core/ui/forms/options'
import { icon } from '../core/ui/icons'
import { render } from '../core/ui/page'
import { CO, counted, F, ftime, money, S, SET } from '../core/ui/state'
import { type Html, html, pictureOf, typed } from '../core/values/html'
import { colorFor, initials, readNumber } from '../core/values/values'
import { demandDiscount } from '../documents/prices'
import { itemDialog } from '../inventory/items/itemdialog.view'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { addToCart, type CartLine, categories, findItems, posTotals, posType, setQty } from './cart'
import { posPay } from './paying.view'
import { RECEIPT } from './receipt.view'
import { posShift } from './shifts'
import { posClose, posOpen } from './shifts.view'
import { firstTiles, park, till } from './till.view'

const SEEN = { view: 'pos' } as const
/**
 * Looked up on each use, because drawing may replace the element. It is null while another view is
 * shown.
 */
const searchBox = () => document.querySelector<HTMLInputElement>('#posQ')

/**
 * A tile gives only the id and so adds one; a scanned carton gives its number of pieces. An id
 * without an item is ignored.
 */
const posAdd = action('posAdd', SEEN, (id: string, qty = 1) => {
  const item = byId(CO().items, id)
  if (!item) return
  addToCart(CO(), till(), item, qty)
  // A new object each time, even for the same item: `showTouched` compares identity and would not
  // scroll to the line again otherwise.
  till().touched = { id }
})

/** The pieces of a carton are sold like others. */
const addScanned = ({ item, unit }: Scanned) => posAdd(item.id, unit?.f)

/**
 * A new search starts again with the first batch of tiles, however far the list had grown.
 * `posCat` does the same and keeps the search text, so both filters apply together.
 */
const posSeek = action('posSeek', SEEN, (text: string) => {
  Object.assign(till(), { q: text, drawn: firstTiles() })
})

const posCat = action('posCat', SEEN, (cat: string) => {
  Object.assign(till(), { cat, drawn: firstTiles() })
})

/**
 * Called when the end of the goods is reached. Only the number of tiles grows; the items found
 * stay the same.
 */
const posMore = action('posMore', SEEN, () => {
  till().drawn += firstTiles()
})

const posScan = action('posScan', SEEN, (text: string) => {
  const code = text.trim().toLowerCase()
  if (!code) return
  const scanned = findByCode(CO(), code)
  const box = searchBox()
  if (!scanned) {
    // The next code takes its place.
    box?.select()
    throw new Refusal(`No item with code ${code}`)
  }
  // Empty before anything else: a scanner types the next code at once.
  if (box) box.value = ''
  // Clearing the box is not enough: the view writes `q` back into it when drawn, and the list
  // would stay filtered by the code.
  posSeek('')
  addScanned(scanned)
})

const lineOf = (id: string) => till().cart.find(({ itemId }) => itemId === id)

/** One more, or one less. Nothing is left of a line without any. */
const posQty = action('posQty', SEEN, (id: string, delta: number) => {
  const line = lineOf(id)
  if (!line) return
  // Stops at 0, so one less than half a piece does not become −0.5.
  setQty(line, Math.max(0, line.qty + delta))
  till().touched = { id }
  // `posDrop` is defined further down, which works because this runs only on a click, after the
  // module has loaded.
  if (!line.qty) posDrop(id)
})

const posDrop = action('posDrop', SEEN, (id: string) => {
  till().cart = till().cart.filter(({ itemId }) => itemId !== id)
})

/** A scanner types wherever the cursor stands, right behind what somebody typed there. */
function takeTyped(typed: string, take: (own: string) => void) {
  // For 36291000000012 with the barcode 6291000000012, `own` is 3 and the item is added
  // separately.
  const scan = scannedInto(CO(), typed)
  const own = scan ? scan.before : typed
  // After a scan into an empty field nothing was typed, so the field's value stays as it was. An
  // empty text without a scan is passed on, as that is how a discount is cleared.
  if (own || !scan) take(own)
  // Comes last, so that a scan adds to the quantity just typed instead of being overwritten by it.
  // If `take` refuses the value, the scanned item is not added either.
  if (scan) addScanned(scan)
}

const posSetQty = action('posSetQty', SEEN, (id: string, typed: string) =>
  takeTyped(typed, own => {
    const line = lineOf(id)
    // The line may be gone by the time its field reports a change. An emptied field keeps the old
    // quantity.
    if (!line || !own) return
    setQty(line, readNumber(own))
    till().touched = { id }
  }),
)

const posDisc = action('posDisc', SEEN, (typed: string) =>
  takeTyped(typed, own => {
    const percent = readNumber(own || 0)
    // Written as a negated range so that NaN is refused too: every comparison with it is false.
    if (!(percent >= 0 && percent <= 100)) throw new Refusal('A discount is between 0 and 100 %')
    // Asks for the right before the discount is stored. Going back to 0 needs no right, so anyone
    // can take a discount off.
    if (percent) demandDiscount({ type: posType(CO()) }, percent)
    till().disc = percent
  }),
)

/** Enter in a field of the cart leads back to where items are scanned: leaving the field saves it. */
const posBack = action('posBack', {}, () => searchBox()?.focus())

const posCust = action('posCust', SEEN, (id: string) => {
  till().cust = id
  // What is scanned next is no name.
  if (id) searchBox()?.focus()
})

const posWh = action('posWh', SEEN, (id: string) => {
  till().wh = id
})

const posHold = action('posHold', SEEN, () => {
  park()
  toast('Sale held', 'ok')
})

const posClear = action('posClear', SEEN, () => {
  // The customer, the warehouse, the search and the held sales stay.
  Object.assign(till(), { cart: [], disc: 0 })
})

const posHeldList = action('posHeldList', SEEN, () =>
  openModal('Held sales', () => {
    const { held } = till()
    if (!held.length) return html`<p class="muted">No held sales</p>`
    return html`
      <ul class="rows">
        ${held.map(
          ({ t, cart }, at) => html`
            <li>
              <span>${t} · ${counted(cart.length, 'item')}</span>
              <button class="btn" ${onClick(posResume, at)}>Resume</button>
            </li>`,
        )}
      </ul>`
  }),
)

const posResume = action('posResume', SEEN, (at: number) => {
  // Taken out before `park` runs, because `at` is a position in the list as it was drawn and
  // parking may change that list.
  const [sale] = till().held.splice(at, 1)
  // A position that no longer exists gives nothing, and the current sale stays untouched.
  if (!sale) return
  // What was begun meanwhile waits in its place.
  park()
  // Only these three come back. The search, the category and the warehouse belong to the screen
  // and stay as they are.
  const { cart, cust, disc } = sale
  Object.assign(till(), { cart, cust, disc })
  closeModal()
})

function drawTile(item: Item, wh: string): Html {
  const { id, name, photo, price, track, unit } = item
  // Falls back to coloured initials when photos are switched off, the item has none or the photo
  // gives no picture.
  const picture = SET().pos.photos && photo && pictureOf(photo)
  // False for kits and for items whose stock is not tracked, which then show no quantity. A stock
  // of 0 must show, in the bad colour, so the template compares with false and undefined instead
  // of testing for truth.
  const qty = track && !kitOf(item) && stockQty(CO(), id, undefined, F('wh') ? wh : undefined)
  return html`
    <button class="ware" id="good-${id}" title="${typed(name)}" ${onClick(posAdd, id)}>
      ${picture ? html`<img src="${picture}" alt="">` : html`<i style="--c: ${colorFor(item.category || name)}">${initials(name)}</i>`}
      <span dir="auto">${typed(name)}</span>
      <b>${money(price)}</b>
      ${qty !== false && qty !== undefined && html`<small class="${qty <= 0 && 'bad'}">${qfmt(CO(), qty)} ${typed(unit)}</small>`}
    </button>`
}

/**
 * A search without a match gets only the message; the button for a first item is offered when the
 * company has no items at all.
 */
const drawEmpty = () => html`
  <div class="empty">
    <p>${CO().items.length ? 'Nothing found' : 'No items yet'}</p>
    ${!CO().items.length && html`<button class="btn" ${onClick(itemDialog.open)}>+ Add item</button>`}
  </div>`

function drawPicker(): Html {
  // Until a warehouse is chosen the first one counts, both for the quantities on the tiles and for
  // the selected option.
  const { q, cat, drawn, wh = FIRST_WAREHOUSE } = till()
  // All matches are found, but only the first `drawn` become tiles. The list asks for more at its
  // end only while some are left.
  const found = findItems(CO(), cat, q)
  // The empty key stands for all categories and has no colour.
  const chip = (key: string, label: Called) => html`
    <button class="chip kind" style="${key && `--c: ${colorFor(key)}`}" aria-pressed="${String(cat === key)}" ${onClick(posCat, key)}>${label}</button>`
  return html`
    <section class="card" aria-label="Items">
      <div class="listline">
        <input class="search" type="search" id="posQ" value="${q}" autocomplete="off" spellcheck="false"
          placeholder="Search or scan barcode, then Enter" aria-label="Search or scan barcode, then Enter"
          ${onInput(posSeek, VALUE)} ${onEnter(posScan, VALUE)}>
        ${drawCamera('posQ')}
        ${
          F('wh') &&
          html`
            <select id="posWh" aria-label="Warehouse" ${onChange(posWh, VALUE)}>
              ${choicesOf(CO().warehouses).map(([id, name]) => html`<option value="${id}" ${id === wh && 'selected'}>${name}</option>`)}
            </select>`
        }
      </div>
      ${categories(CO()).length > 0 && html`<div class="chips">${chip('', 'All')}${categories(CO()).map(name => chip(name, typed(name)))}</div>`}
      <div class="goods" id="goods" ${found.length > drawn && onEnd(posMore)}>
        ${found.slice(0, drawn).map(item => drawTile(item, wh))}
        ${!found.length && drawEmpty()}
      </div>
    </section>`
}

function drawLine({ itemId, name, qty, price }: CartLine): Html {
  // Marks the line touched last with `aria-current`, which is also how `showTouched` finds it.
  const isLast = till().touched?.id === itemId
  return html`
    <li id="cart-${itemId}" ${isLast && html`aria-current="true"`}>
      <span dir="auto" title="${typed(name)}">${typed(name)}</span>
      <b class="n">${money(qty * price)}</b>
      <small class="muted">${money(price)} × ${qfmt(CO(), qty)}</small>
      <span class="stepper">
        <button class="btn icon" aria-label="One less" ${onClick(posQty, itemId, -1)}>${icon('minus')}</button>
        <input class="n" id="cart-${itemId}-qty" value="${qty}" inputmode="decimal" autocomplete="off" aria-label="Quantity"
          ${onChange(posSetQty, itemId, VALUE)} ${onEnter(posBack)}>
        <button class="btn icon" aria-label="One more" ${onClick(posQty, itemId, 1)}>${icon('plus')}</button>
        <button class="btn quiet icon" aria-label="Remove" ${onClick(posDrop, itemId)}>${icon('x')}</button>
      </span>
    </li>`
}

function drawCart(): Html {
  const { cart, cust, disc } = till()
  const { taxInclusive, taxLabel } = SET()
  const { net, tax, total } = posTotals(CO(), till())
  // Without a shift the pay buttons are disabled, but the cart can still be filled, held and
  // cleared.
  const closed = !posShift(CO())
  const off = (isOff: boolean) => isOff && 'disabled'
  // The same key text binds the shortcut and labels the button, so the two cannot differ.
  const pay = (method: 'Cash' | 'Card' | 'Split', keys: string, look = '') => html`
    <button class="btn ${look}" ${byKeys(keys)} ${off(closed || !cart.length)} ${onClick(posPay, method)}>${method} <kbd>${keys}</kbd></button>`
  return html`
    <section class="card cart" aria-label="Sale">
      <div class="listline">
        ${choose({ id: 'posCust', of: ['customers'], chosen: cust, hint: 'Walk-in customer', label: 'Customer' }, posCust)}
      </div>
      <ul id="cart">
        ${cart.map(drawLine)}
        ${!cart.length && html`<li class="empty">Tap an item or scan a barcode</li>`}
      </ul>
      <dl class="totals">
        <dt><label for="posDisc">Discount %</label></dt>
        <dd><input class="n" id="posDisc" value="${disc}" inputmode="decimal" autocomplete="off" ${onChange(posDisc, VALUE)} ${onEnter(posBack)}></dd>
        <dt>Subtotal${taxInclusive && ' (excl. tax)'}</dt><dd>${money(net)}</dd>
        <dt>${taxLabel}</dt><dd>${money(tax)}</dd>
        <dt class="total">Total</dt><dd class="total">${money(total)}</dd>
      </dl>
      <div class="paying">
        ${pay('Cash', 'F8', 'pri')}${pay('Card', 'F9')}${pay('Split', 'F4')}
        <button class="btn" ${byKeys('F2')} ${off(!cart.length)} ${onClick(posHold)}>Hold</button>
        <button class="btn quiet" ${off(!cart.length)} ${onClick(posClear)}>Clear</button>
      </div>
      ${closed && html`<p class="note warn">Open a shift (top right) to take payments.</p>`}
    </section>`
}

/** What a scanner or a cashier types anywhere on the screen is meant for the search box. */
function catchTyping({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent) {
  // Named keys such as Enter or F8 are longer than one character and drop out here, as do
  // shortcuts with Ctrl, Alt or Meta. Space is left to the button that has the focus.
  const isText = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey
  if (S.view !== 'pos' || !isText || !(target instanceof Element)) return
  // Whoever types in a field stays there; a scan into a cart field is sorted out by `takeTyped`.
  if (target.closest('input, select, textarea, [contenteditable]')) return
  const front = openDialogs().at(-1)
  // Of all dialogs only the receipt gives way to typing, so the next sale can begin with a scan.
  // Any other dialog in front keeps the keys.
  if (front && front.key !== RECEIPT) return
  if (front) {
    closeModal()
    // Draws the page at once, so that the search box is looked up in its current state.
    render()
  }
  // The focus moves while the key is still going down, so the browser puts the character itself
  // into the box. Copying it here as well would double it.
  enter(searchBox())
}

/**
 * The last `touched` already scrolled to, kept outside the till because it concerns only the
 * screen.
 */
let shown: object | undefined

/** The line that just changed is in sight, however long the cart is. */
function showTouched() {
  const { touched } = till()
  // Drawing for other reasons, such as a search, leaves the cart where the user scrolled it.
  if (shown === touched) return
  shown = touched
  // With `nearest` the list moves only as far as needed, and not at all when the line is in sight.
  document.querySelector('#cart [aria-current]')?.scrollIntoView({ block: 'nearest' })
}

export function install() {
  NAV.push({ k: 'pos', n: 'POS counter', ic: '⌁', c: '#c2410c', f: 'pos', sub: 'Fast counter billing' })
  VIEWS.pos = () => {
    // Read on each drawing, so the heading and the button for opening or closing follow the shift.
    const shift = posShift(CO())
    const { held } = till()
    return {
      fill: true,
      sub: shift
        ? html`${`Shift open since ${ftime(shift.open)}`} ${shift.user && html`· ${typed(shift.user)}`}`
        : 'Open a shift to start selling',
      acts: [
        shift
          ? { label: 'Close shift (Z report)', on: onClick(posClose) }
          : { label: 'Open shift', look: 'pri', keys: 'Alt+O', on: onClick(posOpen) },
        { label: `Held sales (${held.length})`, keys: 'Alt+H', on: onClick(posHeldList) },
        { label: 'Exit POS', look: 'quiet', on: onClick(go, 'dash') },
      ],
      html: html`<div class="till">${drawPicker()}${drawCart()}</div>`,
      after: showTouched,
    }
  }
  // Listens in the capture phase, so it sees a key before the elements inside the page can stop
  // it.
  document.addEventListener('keydown', catchTyping, true)
}
