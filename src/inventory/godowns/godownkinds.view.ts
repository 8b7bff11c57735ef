/*
 * Draws the tab where godowns are marked as normal, on hold or at a customer's, and where goods
 * that a customer sold are invoiced. Choosing a kind or a customer is stored at once through
 * `whKindSet`, while the buttons for moving stock open the transfer dialog with both ends filled
 * in. Sold quantities are kept as typed text in `S.consSold`; `makeInvoice` checks them against
 * the stock at the customer's and opens the document as a draft.
 */
import { can, Refusal, refusal } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { TINY } from '../../core/stock/stock'
import { type Warehouse, whKind } from '../../core/stock/warehouses'
import { action, onChange, onClick, onInput, ROW, VALUE } from '../../core/ui/actions'
import { choose } from '../../core/ui/forms/choose'
import { CO, money, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { openDraft } from '../../documents/editor/draft.view'
import { whTrfModal } from '../entries.view'
import { summary } from '../stock.view'
import { consInvoice, whKindSet } from './godownkinds'
import { held } from './godowns.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What customers have sold of the goods at their place, as it was typed: by godown and item. */
    consSold?: Record<string, string>
  }
}

/**
 * The keys are the kinds that `whKind` returns and `whKindSet` takes. They are the values of the
 * select as well, so a key changed here alone would break the choice.
 */
const KINDS = {
  normal: 'Normal – can be sold',
  hold: 'On hold (quarantine) – not for sale',
  consign: 'Consignment at a customer',
}

/**
 * No customer is passed on, so “Consignment” starts with the first one. Without any customers the
 * godown stays normal.
 */
const setKind = action('whKindSet', { edit: 'stock' }, (id: string, kind: keyof typeof KINDS) =>
  whKindSet(CO(), id, kind),
)

/**
 * An emptied choice is ignored. Passed on, it would make `whKindSet` take the first customer
 * instead of keeping the present one.
 */
const setCustomer = action('whCustomer', { edit: 'stock' }, (id: string, customer: string) => {
  if (customer) whKindSet(CO(), id, 'consign', customer)
})

/** The godown from which goods are sold. */
const usual = () => CO().warehouses.find(godown => whKind(godown) === 'normal')?.id

/**
 * Goods leave the godown on hold for the first normal one; `consSend` goes the other way, from
 * there to the customer. Both only fill in the dialog, and nothing moves until it is confirmed.
 */
const whRelease = action('whRelease', { edit: 'stock' }, (id: string) => whTrfModal(id, usual()))
const consSend = action('consSend', { edit: 'stock' }, (id: string) => whTrfModal(usual(), id))

const typeSold = action('typeSold', {}, (wh: string, itemId: string, typed: string) => {
  // Keeps the text and not a number, so that drawing again doesn't alter a half-typed figure. The
  // key, godown and item with a space between, has to be built the same way in `soldIn`.
  S.consSold = { ...S.consSold, [`${wh} ${itemId}`]: typed }
})

const soldIn = (wh: string, itemId: string) => S.consSold?.[`${wh} ${itemId}`] ?? ''

/** The items at a customer's place. */
const there = ({ id }: Warehouse) => summary(CO(), id).filter(({ qty }) => Math.abs(qty) > TINY)

/**
 * Shared by the action and by the fieldset with the quantities, so that typing is open to those
 * who may make the invoice.
 */
const SELLING = { edit: 'sales' }

const makeInvoice = action('consInvoice', SELLING, async (id: string) => {
  const godown = byId(CO().warehouses, id)
  if (!godown) return
  const sold = new Map<string, number>()
  // Goes by what is there now and not by what was typed: a quantity left over for an item that has
  // gone from the godown is never read.
  for (const { it: item, qty } of there(godown)) {
    const typed = soldIn(id, item.id)
    const count = readNumber(typed)
    // With 5 at the customer's, 5 passes and 6 is refused. `TINY` forgives the remainders of
    // decimal sums, and a stock below zero counts as 0, so nothing can be sold from it. The first
    // bad line stops everything before a document is made.
    if (Number.isNaN(count) || count > Math.max(qty, 0) + TINY)
      throw new Refusal(`${item.name}: ${qfmt(CO(), qty)} are at the customer, and not ${typed}`)
    if (count > 0) sold.set(item.id, count)
  }
  // Lines with 0 aren't put in the map, so an empty map means there is nothing to invoice.
  if (!sold.size) throw new Refusal('Type the quantity the customer sold')
  // The document is made inside the callback, when `openDraft` asks for it. The typed quantities
  // are forgotten only if the draft did open; otherwise they stay on the screen for another try.
  if (await openDraft(() => consInvoice(CO(), godown, sold))) S.consSold = undefined
})

function drawGodown(godown: Warehouse): Html {
  const { id, name, consign } = godown
  const kind = whKind(godown)
  // A normal godown has no move of its own, and so no button. The label of the button is chosen by
  // kind too, and has to fit the action picked here.
  const move = { normal: undefined, hold: whRelease, consign: consSend }[kind]
  return html`
    <tr id="kind-${id}" data-rid="${id}">
      <td dir="auto">${typed(name)}</td>
      <td>
        <select id="kind-${id}-kind" aria-label="Kind" ${onChange(setKind, ROW, VALUE as never)}>
          ${Object.entries(KINDS).map(([key, text]) => html`<option value="${key}" ${key === kind && 'selected'}>${text}</option>`)}
        </select>
      </td>
      <td>${kind === 'consign' ? choose({ id: `kind-${id}-customer`, of: ['customers'], chosen: consign, label: 'Customer (consignment)' }, setCustomer, id) : '—'}</td>
      <td class="n">${qfmt(CO(), held(CO()).get(id))}</td>
      <td class="rowacts">${move && html`<button class="btn low" ${onClick(move, id)}>${kind === 'hold' ? 'Release to sale' : 'Send stock'}</button>`}</td>
    </tr>`
}

/**
 * A customer who is no longer found is shown as “?”, so the goods at his place remain visible.
 */
function drawConsigned(godown: Warehouse): Html {
  const { id, name, consign } = godown
  // The same list that `makeInvoice` goes through, so each line that can be invoiced has a box to
  // type in.
  const goods = there(godown)
  return html`
    <section class="topic" id="cons-${id}">
      <div><h2><bdi>${typed(name)}</bdi> · <bdi>${typed(byId(CO().customers, consign)?.name ?? '?')}</bdi></h2></div>
      ${
        goods.length
          ? html`
            <button class="btn" ${onClick(makeInvoice, id)}>Make invoice for sold quantity</button>
            <fieldset class="tbl" ${refusal(SELLING) && 'disabled'}>
              <table class="typed">
                <thead><tr><th>Item</th><th class="n">At the customer</th><th class="n">Price</th><th class="n">Sold (to invoice)</th></tr></thead>
                <tbody>
                  ${goods.map(
                    ({ it: item, qty }) => html`
                      <tr id="cons-${id}-${item.id}" data-rid="${item.id}">
                        <td dir="auto">${typed(item.name)}</td><td class="n">${qfmt(CO(), qty)}</td><td class="n">${money(num(item.price))}</td>
                        <td class="n">
                          <input class="n" id="cons-${id}-${item.id}-sold" inputmode="decimal" autocomplete="off" aria-label="Sold (to invoice)"
                            value="${soldIn(id, item.id)}" ${onInput(typeSold, id, ROW, VALUE)}>
                        </td>
                      </tr>`,
                  )}
                </tbody>
              </table>
            </fieldset>`
          : html`<p class="muted">No stock at this customer yet – use “Send stock”.</p>`
      }
    </section>`
}

/** The tab with the kinds of godowns, and what customers have of ours. */
export const godownKinds = {
  // Only the table of kinds is closed to those who can't edit stock. The sections for consigned
  // goods stand outside that fieldset, because they depend on the right to edit sales instead.
  draw: (head: Html): Html => html`
    <section class="card" id="godk" aria-label="Quarantine & consignment">
      ${head}
      <div class="in stack">
        <h2>Godown kinds</h2>
        <fieldset class="tbl" ${!can('stock', 'edit') && 'disabled'}>
          <table class="typed">
            <thead><tr><th>Godown</th><th>Kind</th><th>Customer (consignment)</th><th class="n">Units</th><th class="rowacts"><span class="said">Actions</span></th></tr></thead>
            <tbody>${CO().warehouses.map(drawGodown)}</tbody>
          </table>
        </fieldset>
        <p class="muted">
          Stock in an <b>on hold</b> godown (waiting for inspection, damaged, returned) is counted in the stock value but is not offered for sale or delivery.
          <b>Consignment</b> stock stays yours at the customer's place until the customer sells it – then make the invoice below. Add godowns in Stock → Godowns.
        </p>
        ${CO()
          .warehouses.filter(godown => whKind(godown) === 'consign')
          .map(drawConsigned)}
      </div>
    </section>`,
}
