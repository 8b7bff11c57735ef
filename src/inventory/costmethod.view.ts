/*
 * Adds a settings card on which the costing method of the books is chosen. A choice runs through
 * three steps: the closed months are checked, the user confirms, and costMethodSet() stores the
 * method.
 */
import { costMethod } from '../core/stock/costing'
import { action, onChange } from '../core/ui/actions'
import { askConfirm, toast } from '../core/ui/dialogs'
import { CO } from '../core/ui/state'
import { html } from '../core/values/html'
import { lockable, SET_CARDS } from '../shell/settings.view'
import { type CostMethod, costMethodSet, demandMethodOpen } from './costmethod'

/**
 * The keys are the values that get stored, and their order is the order of the radio buttons.
 */
const METHODS = {
  avg: { name: 'Moving average', long: 'Moving average (by date)' },
  fifo: { name: 'FIFO', long: 'FIFO – first in, first out' },
}

const choose = action('costMethodSet', { edit: 'set' }, async (method: CostMethod) => {
  const company = CO()
  // Choosing the current method again ends here, without a question or an audit entry.
  if (method === costMethod(company)) return
  // Refuses before the question is asked, so nobody confirms a change that can't be made.
  // costMethodSet() checks again, as the books may change while the dialog is open.
  demandMethodOpen(company)
  const name = method === 'fifo' ? 'FIFO (first in, first out)' : METHODS.avg.name
  const question = `Change stock costing in the books to ${name}? The cost of sales and stock value of every month are worked out again with the new method.`
  if (!(await askConfirm(question, 'Change method'))) return
  costMethodSet(company, method)
  toast(`Stock costing: ${METHODS[method].name}`, 'ok')
})

const drawCard = () => html`
  <section class="topic">
    <div>
      <h2>Stock costing in the books</h2>
      <p class="muted">How the cost of items sold is worked out. Stock value, cost of sales and the stock account always use the same method.</p>
    </div>
    ${lockable(html`
      ${Object.entries(METHODS).map(
        ([method, { long }]) => html`
          <label class="tick">
            <input type="radio" id="cost-${method}" name="costMethod" ${method === costMethod(CO()) && 'checked'}
              ${onChange(choose, method as CostMethod)}> ${long}
          </label>`,
      )}`)}
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'lists', draw: drawCard })
}
