/*
 * Lets an admin manage API keys and webhooks from a settings card, and see the log of calls.
 * Opening the window, making, revoking and deleting all go through `load`, which fetches both
 * lists anew into `told`, where the drawing functions find them. A secret just made takes the same
 * way, and is dropped by the next `load` or when the window closes.
 */
import { isAdmin } from '../../core/access/access'
import { audit } from '../../core/audit'
import { kindOf } from '../../core/kinds/collections'
import { CLOUD } from '../../core/serverlink'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import { askConfirm, cancelButton, openModal, toast } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { form } from '../../core/ui/forms/form'
import { copyText } from '../../core/ui/output/copytext'
import { render } from '../../core/ui/page'
import { CO, fdate, ftime, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { SET_CARDS } from '../../shell/settings.view'
import { callsFor } from '../sync/run'
import { API_TABLES, API_WRITE, type ApiCall, type ApiKey, HOOK_EVENTS, newHook, newKey, type Webhook } from './keys'

const MISSING = 'Only the Admin, with the web portal switched on and logged in online'
const ADMIN = { admin: MISSING }

/**
 * A function, so that the connection is asked for at each use and not once when the module loads.
 */
const call = () => callsFor(MISSING)

interface NewKey {
  name: string
  scopes: readonly string[]
}

const keyForm = form<NewKey>('apiKey', [
  { key: 'name', label: 'Name', hint: 'e.g. Shopify shop', width: 'wide' },
  { key: 'scopes', label: 'Permissions', draw: drawScopes },
])

const hookForm = form<{ url: string; events: readonly string[] }>('apiHook', [
  { key: 'url', label: 'Address (https)', hint: 'https://example.com/quarlo', width: 'full' },
  {
    key: 'events',
    label: 'Events',
    kind: 'ticks',
    width: 'full',
    options: () => HOOK_EVENTS.map(name => [name, name]),
  },
])

/**
 * The boxes are drawn by hand, so they write to the form's draft themselves. Ticking Read for
 * items adds `read:items`, and unticking filters it out; either way a new array replaces the
 * read-only one.
 */
const tickScope = action('apiScope', ADMIN, (scope: string, on: boolean) => {
  const draft = keyForm.draft()
  draft.scopes = on ? [...draft.scopes, scope] : draft.scopes.filter(other => other !== scope)
})

/**
 * A box builds the same scope text for its tick and for `tickScope`; if the two differed, a ticked
 * box would be drawn empty again. Payments, expenses and accounts get no write box, as API_WRITE
 * lacks them.
 */
function drawScopes({ scopes }: NewKey): Html {
  const box = (what: string, table: string) => html`
    <input type="checkbox" id="api-${what}-${table}" aria-label="${what} ${table}" ${scopes.includes(`${what}:${table}`) && 'checked'}
      ${onChange(tickScope, `${what}:${table}`, CHECKED)}>`
  return html`
    <div class="tbl full"><table>
      <thead><tr><th>Records</th><th>Read</th><th>Write</th></tr></thead>
      <tbody>${API_TABLES.map(
        table =>
          html`<tr id="api-${table}"><td>${kindOf(table).many} <span class="muted small">${table}</span></td><td>${box('read', table)}</td><td>${API_WRITE.includes(table) && box('write', table)}</td></tr>`,
      )}</tbody>
    </table></div>`
}

/** What the server told, and a secret that was just made: it is there once, until anything else is done. */
let told: { keys: readonly ApiKey[]; hooks: readonly Webhook[]; secret?: Secret } = { keys: [], hooks: [] }

interface Secret {
  label: string
  text: string
  more?: Html
}

/**
 * Replaces `told` only after both lists have come, so a failed call leaves the earlier lists and
 * what was typed in the forms. Success empties both forms. Without a secret it draws nothing
 * itself.
 */
async function load(secret?: Secret) {
  // Goes before the calls, so that an earlier secret is gone even if they fail.
  told.secret = undefined
  const [keys, hooks] = [await call()<ApiKey[]>('ql_api_key_list', {}), await call()<Webhook[]>('ql_hook_list', {})]
  told = { keys, hooks, secret }
  keyForm.start({ name: '', scopes: [] })
  hookForm.start({ url: '', events: [] })
  if (!secret) return
  // The secret's field exists only once the window is drawn again, so drawing comes before the
  // focus.
  render()
  enter(document.getElementById('apiSecret'))
}

const apiCopy = action('apiCopy', ADMIN, async () => {
  await copyText(told.secret?.text ?? '')
  toast('Copied', 'ok')
})

const drawSecret = ({ label, text, more }: Secret) => html`
  <div class="note good stack">
    <div class="form"><label class="full">${label}<input id="apiSecret" readonly value="${text}"></label></div>
    ${more}
    <div><button class="btn" ${onClick(apiCopy)}>Copy</button></div>
  </div>`

/**
 * The prefix, not the id, names a key here: it marks the row and is what Revoke hands on. It has
 * 14 characters, `ql_live_` and six digits of the secret part. Revoked keys stay listed, without a
 * button.
 */
const drawKeys = () => html`
  <div class="tbl"><table>
    <thead><tr><th>Name</th><th>Permissions</th><th>Last used</th><th><span class="said">Actions</span></th></tr></thead>
    <tbody>${told.keys.map(
      ({ name, prefix, scopes, last_used, revoked }) => html`
        <tr id="key-${prefix}" class="${revoked && 'muted'}">
          <td><span dir="auto">${typed(name)}</span><br><code class="small">${prefix}…</code></td>
          <td class="wrap">${typed(scopes.join(', '))}</td>
          <td>${last_used ? `used ${fdate(last_used.slice(0, 10))}` : 'never used'}</td>
          <td>${revoked ? 'revoked' : html`<button class="btn low" ${onClick(apiRevoke, prefix)}>Revoke</button>`}</td>
        </tr>`,
    )}</tbody>
  </table></div>`

/**
 * Only a missing status reads as not sent yet, and failures are told only above zero, as in `500 ·
 * 3 failures`.
 */
const drawHooks = () => html`
  <div class="tbl"><table>
    <thead><tr><th>Address</th><th>Events</th><th>Last delivery</th><th><span class="said">Actions</span></th></tr></thead>
    <tbody>${told.hooks.map(
      ({ id, url, events, last_status, fails }) => html`
        <tr id="${id}">
          <td class="wrap">${typed(url)}</td>
          <td class="wrap">${typed(events.join(', '))}</td>
          <td>${last_status ?? 'not sent yet'}${fails > 0 && ` · ${fails} failures`}</td>
          <td><button class="btn low" ${onClick(apiHookDel, id)}>Delete</button></td>
        </tr>`,
    )}</tbody>
  </table></div>`

/**
 * Uses actions that are constants further down: that works because it first runs when the window
 * opens, after the whole module. It reads `told` at each drawing, so it shows what the latest
 * `load` brought.
 */
const drawWindow = () => html`
  <div class="stack">
    <p>Connect a web shop, an app or a spreadsheet. Programs call <code>${CLOUD()?.url}/rest/v1/rpc/ql_api_v1_…</code> with the headers <code>apikey</code> and <code>Authorization: Bearer</code> set to the server's anon key, and the API key as <code>p_key</code>. All of it stands in the API guide, <code>docs/API.md</code>.</p>
    ${told.secret && drawSecret(told.secret)}
    <h3>API keys</h3>
    ${told.keys.length ? drawKeys() : html`<p class="muted">No keys yet.</p>`}
    <details id="api-new-key">
      <summary>+ New API key (for ${SET().name})</summary>
      <div class="stack">${keyForm.draw()}<div><button class="btn pri" ${onClick(apiNewKey)}>Make key</button></div></div>
    </details>
    <h3>Webhooks</h3>
    <p class="muted">Quarlo posts changes to your address. Delivery needs the <code>pg_net</code> extension and a 1-minute <code>pg_cron</code> job on your Supabase project (see <code>docs/API.md</code>) – programs can also pull the same events with <code>ql_api_v1_events</code>.</p>
    ${told.hooks.length ? drawHooks() : html`<p class="muted">No webhooks.</p>`}
    <details id="api-new-hook">
      <summary>+ New webhook</summary>
      <div class="stack">${hookForm.draw()}<div><button class="btn pri" ${onClick(apiHookAdd)}>Add webhook</button></div></div>
    </details>
  </div>`

export const apiModal = action('apiModal', ADMIN, async () => {
  await load()
  openModal('API & webhooks', drawWindow, {
    wide: true,
    nofocus: true,
    footer: () => html`${cancelButton('Close')}<button class="btn" ${onClick(apiLog)}>Call log</button>`,
    // Otherwise the secret would stay in memory after closing, until the next `load`.
    closed() {
      told.secret = undefined
    },
  })
})

/**
 * `newKey` refuses a blank name or an empty list of permissions before it calls the server; `load`
 * is then not reached, and the form keeps its entries. The full key is only in that answer, so it
 * goes straight on to `load`.
 */
const apiNewKey = action('apiNewKey', { admin: 'Admin with the web portal switched on only' }, async () => {
  const { name, scopes } = keyForm.read()
  const text = await newKey(call(), CO(), name, scopes)
  await load({ label: 'New key – copy it now, it is shown only once:', text })
})

const SIGNED = html`<p>Each delivery has the header <code>X-Quarlo-Signature</code> = HMAC-SHA256 of the body with this secret.</p>`

const apiHookAdd = action('apiHookAdd', ADMIN, async () => {
  const { url, events } = hookForm.read()
  const text = await newHook(call(), CO(), url, events)
  await load({ label: 'Webhook secret – copy it now:', text, more: SIGNED })
})

/**
 * The audit entry is written after the server has answered, so a failed call leaves none. The
 * `load` at the end also removes a secret that was still on show.
 */
const apiRevoke = action('apiRevoke', ADMIN, async (prefix: string) => {
  if (!(await askConfirm(`Revoke key ${prefix}…? Programs using it stop working at once.`, 'Revoke'))) return
  await call()('ql_api_key_revoke', { p_prefix: prefix })
  audit(CO(), 'API key revoked', prefix)
  toast('API key revoked', 'ok')
  await load()
})

const apiHookDel = action('apiHookDel', ADMIN, async (id: string) => {
  if (!(await askConfirm('Delete this webhook?'))) return
  await call()('ql_hook_del', { p_id: id })
  audit(CO(), 'Webhook deleted', id)
  toast('Webhook deleted', 'ok')
  await load()
})

/**
 * Fetches once, and `draw` holds on to that list; opening the log again asks anew. The text counts
 * what came: of at most 200 asked for, 37 rows read as the last 37.
 */
const apiLog = action('apiLog', ADMIN, async () => {
  const calls = await call()<ApiCall[]>('ql_api_log_list', { p_limit: 200 })
  const draw = () => html`
    <div class="stack">
      <p>The last ${calls.length} successful calls (kept 30 days). Refused calls – wrong key, missing scope, rate limit – are not stored.</p>
      ${calls.length ? drawCalls(calls) : html`<p class="muted">No calls yet.</p>`}
    </div>`
  openModal('API call log', draw, { nofocus: true, footer: () => cancelButton('Back') })
})

const drawCalls = (calls: readonly ApiCall[]) => html`
  <div class="tbl"><table>
    <thead><tr><th>When</th><th>Key</th><th>Scope</th></tr></thead>
    <tbody>${calls.map(
      ({ id, at, prefix, scope }) =>
        html`<tr id="call-${id}"><td>${ftime(at, true)}</td><td><code>${prefix}…</code></td><td>${typed(scope)}</td></tr>`,
    )}</tbody>
  </table></div>`

/**
 * Anybody but an admin gets no card. A missing link and one that is switched off count alike: both
 * show the hint and disable the button.
 */
const drawCard = () =>
  isAdmin() &&
  html`
    <section class="topic" id="apiCard">
      <div>
        <h2>API & webhooks</h2>
        <p>Let a web shop, POS or app read and create customers, items and orders with a key you control. ${!CLOUD()?.on && 'Switch on the web portal first.'}</p>
      </div>
      <button class="btn" ${!CLOUD()?.on && 'disabled'} ${onClick(apiModal)}>API keys & webhooks</button>
    </section>`

/**
 * Call it once: each call adds another card.
 */
export function install() {
  SET_CARDS.push({ tab: 'data', draw: drawCard })
}
