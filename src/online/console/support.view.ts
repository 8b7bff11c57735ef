/*
 * Draws a card in the settings where an Admin lets support read the company's records for a
 * limited time, ends that early and sees what was allowed before. Allowing and ending go to the
 * company server first, then into the audit, and then the list is loaded again. The history is
 * drawn from S.grants, which is undefined until it is loaded, a text if loading failed, and
 * otherwise the list.
 */
import { isAdmin, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { CLOUD } from '../../core/serverlink'
import { action, onClick } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { toast } from '../../core/ui/dialogs'
import { standingForm } from '../../core/ui/forms/standing'
import { CO, ftime, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { SET_CARDS } from '../../shell/settings.view'
import { ADMIN } from '../../shell/users/userdialog.view'
import { CS, cloudRPC } from '../link/link'

/** Support that may read the company's records for a while. */
interface Grant {
  id: number
  created: string
  by: string
  reason: string
  expires: string
  reads: number
  /**
   * Comes from the server with the list, so the End button doesn't depend on the clock of this
   * computer.
   */
  active: boolean
}

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Whom support was allowed by, or why that couldn't be loaded. */
    grants?: readonly Grant[] | string
  }
}

const grant = standingForm<{ minutes: string; reason: string }>(
  'supGrant',
  [
    {
      key: 'minutes',
      label: 'How long',
      // The values are minutes as text. supGrant turns them into a number for the server and shows
      // them as they are in the audit, so two hours read as 120 min.
      options: () => [
        ['30', '30 minutes'],
        ['120', '2 hours'],
        ['1440', '24 hours'],
      ],
    },
    { key: 'reason', label: 'Why?', width: 'wide', hint: 'Why? e.g. invoice layout problem' },
  ],
  () => ({ minutes: '30', reason: '' }),
)

/** Calls the company server in the name of the signed-in Admin. */
function call<Answer>(fn: string, args: object = {}): Promise<Answer> {
  const link = CLOUD()
  // A link alone is not enough: the server has to know which Admin is asking, and that takes the
  // token of his sign-in there.
  if (!link?.on || !CS.token) throw new Refusal('Support access needs the company server')
  // The token is spread in last, so no argument of that name can replace it.
  return cloudRPC<Answer>(link, fn, { ...args, p_token: CS.token })
}

const supGrant = action('supGrant', ADMIN, async () => {
  // Inside this action reason is the typed text and hides the imported function of the same name.
  const { minutes, reason } = grant.read()
  if (!reason.trim()) throw new Refusal('Write why support needs access', { field: 'reason' })
  await call('ql_support_grant_add', { p_minutes: Number(minutes), p_reason: reason.trim() })
  // Comes after the server's answer: a refused call throws before it, so the audit holds no access
  // that was never given, and the form keeps what was typed.
  audit(CO(), 'Support access allowed', `${minutes} min · ${reason.trim()}`)
  toast(`Support can read your data for ${minutes} minutes`, 'ok')
  grant.renew()
  await renewGrants()
})

const supEnd = action('supEnd', ADMIN, async (id: number) => {
  await call('ql_support_grant_revoke', { p_grant: id })
  audit(CO(), 'Support access ended', `#${id}`)
  toast('Support access ended', 'ok')
  await renewGrants()
})

const supLoad = action('supLoad', ADMIN, renewGrants)

/**
 * Catches its own errors, so a list that can't be loaded doesn't make a grant that was just given
 * or ended look like a failure.
 */
async function renewGrants() {
  try {
    S.grants = await call<Grant[]>('ql_support_grant_list')
  } catch (error) {
    S.grants = reason(error)
  }
}

function drawHistory({ grants } = S): Html {
  if (!CLOUD()?.on) return html`<p class="muted">Available when the company works with the Quarlo server.</p>`
  if (!grants) return html`<div><button class="btn" ${onClick(supLoad)}>Show history</button></div>`
  if (typeof grants === 'string') return html`<p class="bad">${grants}</p>`
  // An empty array is truthy, so it passes the check above that offers the button, and only a
  // loaded list gets here.
  if (!grants.length) return html`<p class="muted">Support has never had access.</p>`
  return html`
    <div class="tbl"><table>
      <thead><tr><th>Allowed</th><th>By</th><th>Reason</th><th>Until</th><th class="n">Reads</th><th><span class="said">Actions</span></th></tr></thead>
      <tbody>
        ${grants.map(
          ({ id, created, by, reason, expires, reads, active }) => html`
            <tr id="grant-${id}">
              <td>${ftime(created)}</td><td dir="auto">${typed(by)}</td><td class="wrap" dir="auto">${typed(reason)}</td>
              <td>${ftime(expires)}</td><td class="n">${reads}</td>
              <td>${active ? html`<button class="btn low" ${onClick(supEnd, id)}>End now</button>` : 'ended'}</td>
            </tr>`,
        )}
      </tbody>
    </table></div>`
}

/**
 * Draws nothing for anybody but an Admin. The form needs both the link and a token, while the
 * history below explains by itself why it is not available.
 */
const drawSupport = () =>
  isAdmin() &&
  html`
    <section class="stack">
      <h2>Support access</h2>
      <p class="muted">Quarlo support cannot see your customers, invoices, salaries or ledgers unless you allow it here – for a limited time, read-only, and every read is logged.</p>
      ${
        CLOUD()?.on &&
        CS.token &&
        html`${grant.draw()}<div><button class="btn pri" ${onClick(supGrant)}>Allow support access</button></div>`
      }
      ${drawHistory()}
    </section>`

export function install() {
  SET_CARDS.push({ tab: 'users', draw: drawSupport })
}
