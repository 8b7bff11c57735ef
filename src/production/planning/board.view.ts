/*
 * Draws the open work orders as a timeline, one table row for each work centre and one column for
 * each of the next days. The bars come ready from boardBars, which counts their days from the date
 * it is given, so the header and the bars must both start from today. Each bar is a button that
 * opens its order.
 */
import { onClick } from '../../core/ui/actions'
import { CO } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { woOpen } from '../orders/order.view'
import { itemName, openOrders } from '../orders/orders'
import { workOrders } from '../orders/orders.view'
import { type Bar, BOARD_DAYS, boardBars } from './board'

const days = () => Array.from({ length: BOARD_DAYS }, (_, at) => addDays(today(), at))

/**
 * The second argument is the index that map passes, counted within one centre. Each bar so gets a
 * grid line of its own, and operations that overlap in time don't cover each other.
 */
function drawBar({ order, at, name, from, days, late }: Bar, line: number): Html {
  // Grid lines count from 1, so day 0 is column 1. The span is cut at the edge of the board: a bar
  // from day 12 that takes 5 days spans only 14 - 12 = 2 columns.
  const place = `grid-area: ${line + 1} / ${from + 1} / auto / span ${Math.min(days, BOARD_DAYS - from)}`
  // Near the end there is more room before it.
  const side = from > BOARD_DAYS - 4 ? 'end' : 'start'
  return html`
    <button id="bar-${order.id}-${at}" title="${order.number} · ${typed(itemName(CO(), order.itemId))} · ${typed(name)}${late && ' · finishes after the date needed'}"
      style="--c: ${late ? 'var(--bad)' : '#2563eb'}; justify-content: ${side}; ${place}" ${onClick(woOpen, order.id)}>${order.number} · <bdi>${typed(name)}</bdi></button>`
}

function drawBoard(): Html {
  const bars = boardBars(CO(), today())
  // The map builds a new list, so the row added below doesn't end up among the company's own work
  // centres.
  const centres = CO().workCenters.map(({ id, name }) => ({ id, name }))
  // Bars whose centre no longer exists carry an empty wc and would match no row. This row catches
  // them, and it also keeps the table from being empty when there are no centres.
  if (!centres.length || bars.some(({ wc }) => !wc)) centres.push({ id: '', name: '(no work centre)' })
  const rows = centres.map(({ id, name }) => ({ id, name, bars: bars.filter(({ wc }) => wc === id) }))
  return html`
    <div class="tbl">
      <table class="timeline" style="--days: ${BOARD_DAYS}">
        <thead><tr><th>Work centre</th>${days().map(day => html`<th>${day.slice(8)}/${day.slice(5, 7)}</th>`)}</tr></thead>
        <tbody>
          ${rows.map(
            ({ id, name, bars }) => html`
              <tr id="board-${id}">
                <td dir="auto" title="${typed(name)}">${id ? typed(name) : name}</td>
                <td colspan="${BOARD_DAYS}"><div>${bars.map(drawBar)}</div></td>
              </tr>`,
          )}
        </tbody>
      </table>
    </div>
    <div class="listfoot row">
      <span>
        Each operation starts after the one before it; days = planned minutes ÷ the work centre’s hours per day (8 if not
        set). Red = finishes after the date needed.
      </span>
    </div>`
}

export const board = {
  draw: (head: Html) => html`
    <section class="card">
      ${head}${openOrders(CO()).length ? drawBoard() : html`<div class="empty"><p>No work orders are open.</p></div>`}
    </section>`,
  add: workOrders.add,
}
