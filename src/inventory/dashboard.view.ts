/*
 * Adds the stock's share to the dashboard: a purchase button, the stock value, the list of low
 * items, batch expiry alerts and a shortcut for adjustments. install puts these into lists that
 * the shell owns. What they show is worked out in callbacks from the current company, so it
 * follows later changes of stock and features. Tile and card share toOrder, which also takes in
 * items at or below zero that aren't marked low.
 */
import { shortFor } from '../core/language/language'
import { qfmt } from '../core/money/money'
import { addAfter } from '../core/records/lists'
import type { StockSummaryRow } from '../core/stock/costing'
import { onClick } from '../core/ui/actions'
import { linked } from '../core/ui/figures'
import { CO, counted, F, fdate, money } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html, typed } from '../core/values/html'
import { newDoc } from '../documents/editor/draft.view'
import { dashAlerts, dashCards, dashTiles, quickCreate } from '../shell/dashboard.view'
import { go } from '../shell/menu/menu.view'
import { onReport } from '../shell/reportlinks.view'
import { bandActs } from '../shell/window.view'
import { adjModal } from './entries.view'
import { expiring } from './expiring'
import { itemDialog } from './items/itemdialog.view'
import { summary } from './stock.view'

// What the dashboard shows of the stock.

const onHand = () => summary(CO(), '')
/** Items that have run low, or out. */
export const toOrder = () => onHand().filter(({ low, qty }) => low || qty <= 0)

const drawLow = ({ id, qty, it: { name, unit, reorder, supplierId } }: StockSummaryRow) => html`
  <li>
    <span dir="auto" title="${typed(name)}">${linked(name, onClick(itemDialog.open, id))}<br><bdi class="muted small">reorder at ${qfmt(CO(), reorder)} ${typed(unit)}</bdi></span>
    <b class="n ${qty <= 0 && 'bad'}">${qfmt(CO(), qty)} ${typed(unit)}</b>
    ${F('purch') && html`<button class="btn low" ${onClick(newDoc, 'PO', supplierId)}>${shortFor('Order', 'Make order')}</button>`}
  </li>`

/**
 * To be called once: each call adds the entries again.
 */
export function install() {
  bandActs.push({ view: 'dash', act: () => F('purch') && { label: '+ Purchase', on: onClick(newDoc, 'PB') } })
  dashTiles.push({
    key: 'stock',
    of: 'stock',
    cost: true,
    // The stock is summed up anew at each drawing. An item below zero can take its negative value
    // off the total.
    draw: () => ({
      label: 'Stock value',
      value: money(onHand().reduce((sum, { value }) => sum + value, 0)),
      note: `${counted(onHand().length, 'item')} · ${qfmt(CO(), toOrder().length)} low`,
      color: '#0e7490',
      on: onClick(go, 'stock'),
    }),
  })
  addAfter(dashCards, 'bills', {
    key: 'low',
    of: 'stock',
    title: 'Low stock',
    // Shows the first five in the order of the summary, while the tile's note counts them all.
    draw: () =>
      toOrder().length
        ? html`<ul class="rows">${toOrder().slice(0, 5).map(drawLow)}</ul>`
        : html`<p class="empty">Stock levels are fine</p>`,
  })
  // Dates are compared as text, which works for year-month-day. A batch whose date is today still
  // “expires”; from tomorrow on it has “expired”.
  dashAlerts.push({
    when: () => F('batch'),
    text: () =>
      expiring(CO(), today()).map(
        ({ batch, exp, item }) =>
          html`Batch <b>${typed(batch)}</b> of ${typed(item.name)} ${exp < today() ? 'expired' : `expires ${fdate(exp)}`}`,
      ),
    place: 'stock',
    on: () => onReport('batches'),
    priority: 30,
    color: '#e11d48',
  })
  // The feature is asked for inside the function, so switching it later needs no new install.
  quickCreate.push(() => (F('stock') ? [{ label: '± Stock', on: onClick(adjModal), color: '#0e7490' }] : []))
}
