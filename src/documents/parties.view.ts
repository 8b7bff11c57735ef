/*
 * Adds a customer list to the menu and the views, with what each customer owes. The menu entry and
 * the view share the key `cust`.
 */
import { html } from '../core/html'
import { custBalance } from '../core/trade/parties'
import { CO, money } from '../core/ui/state'
import { NAV, VIEWS } from '../shell/menu.view'

export function install() {
  NAV.push({
    k: 'cust',
    n: 'Customers',
    ic: 'C',
    c: '#e11d48',
    sub: 'Customers, balances, credit limits, statements and labels',
  })
  // A function, so customers and balances are read whenever the view is drawn.
  VIEWS.cust = () => ({
    fill: true,
    html: html`
      <section class="card"><div class="tbl"><table>
        <thead><tr><th>Name</th><th class="n">They owe</th></tr></thead>
        <tbody>${CO().customers.map(({ id, name }) => html`<tr data-rid="${id}"><td dir="auto">${name}</td><td class="n">${money(custBalance(CO(), id))}</td></tr>`)}</tbody>
      </table></div></section>`,
  })
}
