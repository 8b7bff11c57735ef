/*
 * Puts two cards into the settings, one for the stock rule and one for price lists, and takes in
 * what the user changes in the lists. Each change to a list runs through an action that asks for
 * the rights to settings and prices, and the functions for price lists then store it. One list at
 * a time can be folded out to show its fixed prices. Its id is kept in screen state, where both
 * the table and the action that sets a fixed price find it.
 */
import { Refusal, refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import type { PriceList } from '../../core/settings/settings'
import type { Item } from '../../core/stock/items'
import { action, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { askConfirm } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { demandFilled, fill, type Input, inputDrawer } from '../../core/ui/forms/input'
import { list } from '../../core/ui/list/list'
import { listClear } from '../../core/ui/list/state'
import { render } from '../../core/ui/page'
import { CO, F, S, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { listedPrice } from '../../documents/prices'
import { lockable, SET_CARDS, settingsForm } from '../../shell/settings.view'
import { addPriceList, changePriceList, customersOf, deletePriceList, fixPrice } from './pricelists'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The price list whose fixed prices are shown. */
    priceList?: string
  }
}

/**
 * Shared by the actions that change lists and by the input for fixed prices, so both agree on who
 * may change them.
 */
const PRICING = { edit: 'set', right: 'price' } as const

const inputs: Input<PriceList>[] = [
  { key: 'name', label: 'Name' },
  { key: 'pct', label: 'Change all prices by', kind: 'number' },
]

const plAdd = action('plAdd', PRICING, () => {
  const { id } = addPriceList(CO())
  render()
  // The field exists only once the new list is drawn, so this has to follow `render()`.
  enter(document.getElementById(`pl-${id}-name`))
})

const plSet = action('plSet', PRICING, (id: string, name: string, given: string | boolean) => {
  // Works on a copy, so an entry that is refused below leaves the stored list as it was.
  const changed = { ...byId(SET().priceLists, id) } as PriceList
  fill(inputs, changed, name, given)
  // The ids built here must match those that `drawList` gives to its fields, or the refusal would
  // point at no field.
  demandFilled(inputs, changed, field => `pl-${id}-${field}`)
  changePriceList(CO(), id, changed)
})

const plItem = action('plItem', PRICING, (itemId: string, given: string) => {
  // An empty entry means no fixed price and removes the one there is, while “0” is a price of 0.
  // Text that is no number gives NaN and is refused before anything is stored.
  const price = given.trim() ? readNumber(given) : undefined
  if (Number.isNaN(price)) throw new Refusal(`“${given}” is no number: Fixed price`)
  // The row tells only the item. Which list is meant follows from the one that is folded out.
  fixPrice(CO(), S.priceList ?? '', itemId, price)
})

const plDel = action('plDel', PRICING, async (id: string) => {
  // Held from before the question, so the answer applies to the company that was asked about.
  const company = CO()
  const name = byId(company.settings.priceLists, id)?.name
  const question = `Delete price list “${name}”? Customers using it go back to normal prices.`
  if (await askConfirm(question, 'Delete')) deletePriceList(company, id)
})

/** Folds the fixed prices of a list out, or in again. */
const plOpen = action('plOpen', {}, (id: string) => {
  // Opening a second list folds the first one in, as there is room for one id only.
  S.priceList = S.priceList === id ? undefined : id
  // One table serves all lists under the key `fixed`, so what it kept from the list before is
  // cleared.
  listClear('fixed')
})

const openList = () => byId(SET().priceLists, S.priceList)
/**
 * Undefined when no list is open or the item has no price of its own there. A fixed price of 0
 * comes out as 0.
 */
const fixedPrice = ({ id }: Item) => openList()?.items[id]

const fixed = list<Item>({
  key: 'fixed',
  title: 'Fixed prices',
  view: 'set',
  rows: () => CO().items,
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code, extra: true },
    { key: 'name', label: 'Item', value: ({ name }) => name },
    { key: 'price', label: 'Normal price', kind: 'money', value: ({ price }) => price },
    {
      key: 'with',
      label: 'With %',
      kind: 'money',
      unsought: true,
      // The cast holds because the table is drawn only inside a list that is open.
      value: ({ price }) => listedPrice(CO(), openList() as PriceList, num(price)),
    },
    {
      key: 'fixed',
      label: 'Fixed price',
      kind: 'money',
      unsought: true,
      value: fixedPrice,
      // The same sample for each row and not its price, which is shown by the input below.
      text: () => '0,000,000.00',
      // Someone with the right to prices but not to settings still sees the fixed prices, in
      // inputs that are disabled.
      draw: (_, item) =>
        html`<input id="fixed-price-${item.id}" ${refusal(PRICING) && 'disabled'} class="n" inputmode="decimal" autocomplete="off" placeholder="—" aria-label="Fixed price" value="${fixedPrice(item)}" ${onChange(plItem, ROW, VALUE)}>`,
    },
  ],
  empty: 'No items yet',
  files: false,
})

/**
 * Made once and used for all lists: the list itself is handed in on drawing, and `ROW` tells the
 * action which one was changed.
 */
const draws = inputs.map(field => inputDrawer(field, { set: plSet, args: [ROW], late: true, alone: true }))

function drawList(priceList: PriceList) {
  const { id, items } = priceList
  const isOpen = S.priceList === id
  const customers = customersOf(CO(), id).length
  // Pairs each field with its drawer by position, and the names on the left rely on the order too.
  // A field put in front of the others in `inputs` would shift both.
  const [name, pct] = inputs.map(({ key }, at) => draws[at]?.(priceList, `pl-${id}-${key}`))
  return html`
    <div class="pricelist stack" data-rid="${id}">
      <div class="row">
        ${lockable(html`
          ${name}
          <span>Change all prices by</span> ${pct} <span>%</span> <span class="muted">(−10 = 10% cheaper)</span>`)}
        <button class="btn push" ${onClick(plDel, ROW)}>Delete</button>
      </div>
      <div class="row">
        <button class="link" aria-expanded="${String(isOpen)}" ${onClick(plOpen, ROW)}>Fixed prices for single items (${Object.keys(items).length})</button>
        <span class="muted">– these win over the %</span>
        <span class="push">${customers} ${customers === 1 ? 'customer' : 'customers'}</span>
      </div>
      ${isOpen && fixed.draw()}
    </div>`
}

const drawPriceLists = () => html`
  <section class="topic" id="priceLists">
    <div>
      <h2>Price lists</h2>
      <p class="muted">give a customer a price list in their profile – their prices fill in by themselves</p>
    </div>
    ${SET().priceLists.map(drawList)}
    <div><button class="btn" ${onClick(plAdd)}>+ New price list</button></div>
  </section>`

const stock = settingsForm('stockRule', [
  {
    key: 'stockOn',
    label: 'Stock goes out when you save a…',
    width: 'wide',
    options: () => [
      ['invoice', 'Invoice / Tax Invoice'],
      ['delivery', 'Delivery Note'],
    ],
  },
  { key: 'allowNeg', label: 'Allow selling more than in stock (shows a warning)', kind: 'checkbox', width: 'wide' },
])

/**
 * The stock card comes first as it is pushed first. The other card asks for feature and right
 * whenever it is drawn, and shows nothing where either is lacking.
 */
export function install() {
  SET_CARDS.push(
    { tab: 'lists', draw: () => html`<section class="topic"><h2>Stock</h2>${stock()}</section>` },
    { tab: 'lists', draw: () => F('pricelist') && !refusal({ right: 'price' }) && drawPriceLists() },
  )
}
