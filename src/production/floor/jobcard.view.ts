/*
 * Prints the paper that goes with a work order: its facts and bar code, materials to pick,
 * operations with blank cells for handwriting, by-products and places to sign. The action woCard
 * fetches the order by its id, woCardHTML puts the parts together, and printHTML gets the result
 * as an A4 page. Nothing is stored on the way; needs, issues and names are read from the company
 * at the moment of printing. The card carries quantities and minutes but no costs.
 */
import { stored } from '../../core/kinds/references'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { whName } from '../../core/stock/warehouses'
import { action, onClick } from '../../core/ui/actions'
import { dialogButtons } from '../../core/ui/dialogs'
import { printHTML } from '../../core/ui/output/print'
import { CO, fdate, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { code39SVG } from '../../printing/barcode'
import { wcName } from '../bom/centres'
import { byProductsOf } from '../orders/byproducts'
import { woIssued, woNeeds } from '../orders/materials'
import { shownOrder } from '../orders/order.view'
import { itemName, type WorkOrder } from '../orders/orders'
import { subOf } from './subcontracting'

/**
 * Takes anything, since the issued quantity is undefined for a material of which nothing was taken
 * yet.
 */
const amount = (qty: unknown) => html`<td class="n">${qfmt(CO(), qty)}</td>`

function drawMaterials(order: WorkOrder): Html {
  // Looked up by item id for each needed material, so the rows follow the needs: something issued
  // that the order doesn't need gets no row.
  const issued = woIssued(CO(), order)
  return html`
    <h2>Materials</h2>
    <table>
      <thead><tr><th>Code</th><th>Material</th><th>Shelf</th><th class="n">Needed</th><th class="n">Issued</th><th>Picked ✓</th></tr></thead>
      <tbody>
        ${[...woNeeds(order)].map(([id, need]) => {
          const { code, bin } = byId(CO().items, id) ?? {}
          return html`
            <tr>
              <td class="whole">${code}</td><td dir="auto">${itemName(CO(), id)}</td><td class="whole">${bin}</td>
              ${amount(need)}${amount(issued.get(id))}<td></td>
            </tr>`
        })}
      </tbody>
    </table>`
}

/**
 * The planned minutes are for the whole order, with setup counted once: 60 and 15 a piece give 210
 * for 10 pieces. Start, end, quantity and operator stay empty for the pen.
 */
const drawOperations = ({ route, qty }: WorkOrder): Html => html`
  <h2>Operations</h2>
  <table class="blank roomy">
    <thead>
      <tr>
        <th class="n">#</th><th>Operation</th><th>Work centre</th><th class="n">Planned min</th><th>Start</th><th>End</th>
        <th>Done qty</th><th>Operator</th><th>QC</th>
      </tr>
    </thead>
    <tbody>
      ${route.map(
        ({ name, wc, setup, mins, qc }, at) => html`
          <tr>
            <td class="n">${at + 1}</td><td dir="auto">${name}</td><td dir="auto">${wc && wcName(CO(), wc)}</td>
            ${amount(num(setup) + num(mins) * qty)}<td></td><td></td><td></td><td></td><td class="whole">${qc && '☐ check'}</td>
          </tr>`,
      )}
      ${!route.length && html`<tr><td colspan="9">No routing</td></tr>`}
    </tbody>
  </table>`

/** What goes with an order through the workshop, to be filled in by hand. */
function woCardHTML(order: WorkOrder): Html {
  // An order without a version of its bill is printed as version 1.
  const { number, itemId, qty, due, bomV = 1, wh } = order
  const sub = subOf(CO(), order)
  // By-products are kept for one piece, so they are multiplied by the order: 2 a piece and 10
  // pieces print as 20.
  const beside = byProductsOf(CO(), order).map(by => `${itemName(CO(), by.itemId)} × ${qfmt(CO(), num(by.qty) * qty)}`)
  const { code, name, unit } = byId(CO().items, itemId) ?? {}
  // Pairs of label and text. Without a subcontractor the last pair is empty, and the table leaves
  // out a pair that has no label.
  const facts = [
    ['Item', [code, name].filter(Boolean).join(' · ')],
    ['Quantity', `${qfmt(CO(), qty)} ${unit ?? ''}`],
    ['Needed by', fdate(due)],
    ['BOM version', `v${bomV}`],
    ['Godown', whName(CO(), wh)],
    sub ? ['Made by', byId(CO().suppliers, sub.supplierId)?.name] : [],
  ]
  return html`
    <div class="split">
      <div><h1>Job card · ${number}</h1><p>${SET().name}</p></div>
      ${code39SVG(number, 40)}
    </div>
    <table>
      <tbody>${facts.map(([label, text]) => label && html`<tr><th>${label}</th><td dir="auto">${text}</td></tr>`)}</tbody>
    </table>
    ${drawMaterials(order)}
    ${drawOperations(order)}
    ${beside.length > 0 && html`<p>By-products: ${beside.join(', ')}</p>`}
    <table class="remarks"><tbody><tr><td>Notes / problems</td></tr></tbody></table>
    <div class="signs"><div>Supervisor</div><div>Quality</div><div>Store</div></div>`
}

/**
 * Needs the right to print as well as sight of stock. It takes an id and not the order, so the
 * card shows the order as it is when the button is pressed.
 */
export const woCard = action('woCard', { right: 'print', view: 'stock' }, async (id: string) => {
  const order = stored(CO(), 'workOrders', id)
  await printHTML(woCardHTML(order), `Job card ${order.number}`, { paper: 'A4' })
})

/**
 * Adds the card's button to the dialog of a work order from here, so that the dialog needn't know
 * of this module.
 */
export function install() {
  dialogButtons.push({
    dialog: 'wo',
    // Asks for the shown order at each drawing: at the time of installing no order is open yet.
    draw: () => html`<button class="btn" ${onClick(woCard, shownOrder()?.id ?? '')}>Job card</button>`,
  })
}
