/*
 * Draws the page on which changes of bills of materials are approved or rejected, with the latest
 * decisions below. The rows come from the items that carry a request, and each sets the recipe in
 * use beside the wanted one. The buttons call actions that leave the work to ecoApprove and
 * ecoReject and then tell the result in a toast. Rights are asked twice: the page leaves out what
 * the user may not do, and the actions name the right they need.
 */
import { refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import { changeSettings } from '../../core/settings/changesettings'
import type { Item } from '../../core/stock/items'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { CO, fdate } from '../../core/ui/state'
import { ymd } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { ecoApprove, ecoReject, isMine, waitingChanges } from './changes'
import { recipeOf, versionOf } from './versions'
import { drawRecipe } from './versions.view'

/**
 * Enough to reject any change, but to approve one the user must also not have raised it:
 * ecoApprove checks that itself.
 */
const EDIT = { edit: 'stock' }

/** Whoever could switch it off would need nobody's approval. */
const SET = { edit: 'set' }

/**
 * Switching this off leaves waiting requests on their items. They can still be decided, as neither
 * ecoApprove nor ecoReject looks at ecoOn.
 */
const toggle = action('ecoToggle', SET, (ecoOn: boolean) => changeSettings(CO(), { ecoOn }))

const approve = action('ecoApprove', EDIT, (id: string) => {
  // Read before the approval, because the item is stored without its request afterwards.
  const no = byId(CO().items, id)?.bomPending?.no
  const item = ecoApprove(CO(), id)
  // No item comes back where nothing waits any more, for instance after a second click, and then
  // nothing is said.
  if (item) toast(`${no} approved – ${item.name} is now v${versionOf(item)}`, 'ok')
})

const reject = action('ecoReject', EDIT, (id: string) => {
  // ecoReject answers nothing, so this number also tells whether there was anything to reject.
  // Whoever raised a change may drop it himself.
  const no = byId(CO().items, id)?.bomPending?.no
  ecoReject(CO(), id)
  if (no) toast(`${no} rejected – the BOM stays as it was`, 'ok')
})

function drawWaiting(item: Item): Html | false {
  const { id, name, lot, bomPending: wanted } = item
  if (!wanted) return false
  // A request names a lot only if it changes it. With a lot of 10 and none in the request, both
  // columns say 10 and neither line stands out; ecoApprove falls back in the same way.
  const [now, next] = [recipeOf(item), { ...wanted, lot: wanted.lot ?? lot }]
  // The recipes are compared in both directions: what goes away is bold under Now, what is new is
  // bold under Proposed.
  return html`
    <tr>
      <td>${wanted.no}<div class="muted small">${fdate(ymd(new Date(wanted.at)))}</div></td>
      <td dir="auto">${typed(name)} <span class="muted small">v${versionOf(item)}</span></td>
      <td>${drawRecipe(now, next)}</td>
      <td>${drawRecipe(next, now)}${wanted.note && html`<div class="muted" dir="auto">${typed(wanted.note)}</div>`}</td>
      <td dir="auto">${typed(wanted.user || '—')}</td>
      <td>
        ${!isMine(wanted) && html`<button class="btn" ${onClick(approve, id)}>Approve</button>`}
        <button class="btn quiet" ${onClick(reject, id)}>Reject</button>
      </td>
    </tr>`
}

/**
 * Shows the last 20 entries, the latest on top: of 25 it draws the 25th down to the 6th. The slice
 * is a copy, so reversing it leaves the stored log in order. An item that is no longer found
 * leaves its name empty.
 */
const drawDecisions = (): Html => html`
  <h2>Recent decisions</h2>
  <div class="tbl">
    <table>
      <thead><tr><th>ECO</th><th>Product</th><th>Result</th><th>Raised by</th><th>Decided by</th><th>Date</th></tr></thead>
      <tbody>
        ${CO()
          .ecoLog.slice(-20)
          .reverse()
          .map(
            ({ no, item, by, ok, at, res }) => html`
              <tr>
                <td>${no}</td><td dir="auto">${typed(byId(CO().items, item)?.name)}</td>
                <td>${res === 'approved' ? html`<span class="pill" style="--c: #15803d">Approved</span>` : html`<span class="pill" style="--c: #c8102e">Rejected</span>`}</td>
                <td dir="auto">${typed(by || '—')}</td><td dir="auto">${typed(ok || '—')}</td><td>${fdate(at)}</td>
              </tr>`,
          )}
      </tbody>
    </table>
  </div>`

/** Changes of bills of materials that wait for somebody else, and what became of others. */
function draw(head: Html): Html {
  // Whoever may not change settings reads the state as plain text instead of getting a checkbox.
  const { ecoOn } = CO().settings
  const waiting = waitingChanges(CO())
  return html`
    <section class="card">
      ${head}
      <div class="in stack">
        ${
          refusal(SET)
            ? html`<b>BOM changes ${ecoOn ? 'need' : 'don’t need'} approval</b>`
            : html`<label class="tick"><input type="checkbox" id="eco-on" ${ecoOn && 'checked'} ${onChange(toggle, CHECKED)}> BOM changes need approval</label>`
        }
        <p class="muted">
          Engineering change order: a change to materials, operations or by-products is kept as a request until someone
          else approves it; work orders keep using the current version.
        </p>
        <h2>Waiting for approval</h2>
        ${
          waiting.length
            ? html`
                <div class="tbl">
                  <table class="tall">
                    <thead><tr><th>ECO</th><th>Product</th><th>Now</th><th>Proposed</th><th>Raised by</th><th><span class="said">Actions</span></th></tr></thead>
                    <tbody>${waiting.map(drawWaiting)}</tbody>
                  </table>
                </div>`
            : html`<p class="muted">No change requests.</p>`
        }
        ${CO().ecoLog.length > 0 && drawDecisions()}
      </div>
    </section>`
}

export const changes = { draw }
