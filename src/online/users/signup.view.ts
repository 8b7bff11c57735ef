/*
 * Lets a newcomer ask for an account and an Admin answer. The request goes from the form through
 * `requestAccount` to `signupSend`, and a dialog then tells what comes next. Waiting users appear
 * in a settings card and a dashboard alert, both read afresh from `pendingUsers` when drawn.
 * Approving opens the user dialog with the account switched on, while rejecting goes through the
 * usual deletion. A job fetches the users from the server, so that requests made on other
 * computers turn up here.
 */
import { currentUser, Refusal } from '../../core/access/access'
import { rolePreset } from '../../core/access/roles'
import { JOBS } from '../../core/jobs'
import { byId } from '../../core/records/records'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { ST } from '../../core/store'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, fdate } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { dashAlerts } from '../../shell/dashboard.view'
import { openSettings, SET_CARDS } from '../../shell/settings.view'
import { signInCard } from '../../shell/users/signin.view'
import { ADMIN, editUser } from '../../shell/users/userdialog.view'
import { delUser } from '../../shell/users/users.view'
import { CS } from '../link/link'
import { loginNameModal } from './signin.view'
import { pendingUsers, type Request, signupSend } from './signup'
import { cloudUsers } from './users'

// Asking for an account --------------------------------------------------------------------------------------------------

const signupForm = form<Required<Request> & { again: string }>(
  'signup',
  [
    { key: 'name', label: 'Your name', width: 'full' },
    { key: 'password', label: 'Password', kind: 'password' },
    { key: 'again', label: 'Password again', kind: 'password' },
    { key: 'note', label: 'Note for the Admin (optional – e.g. your job)', width: 'full' },
  ],
  { signedOut: true },
)

/** Sends a request, and tells what comes next. */
export async function requestAccount(link: ServerLink | undefined, request: Request, next: string) {
  // Sending is awaited first, since the dialog below says that the request has arrived.
  await finish(signupSend(CO(), link, request))
  const body = () => html`
    <p><b dir="auto">${request.name.trim()}</b>, your account was created and is <b>waiting for the Admin’s approval</b>.</p>
    <p>${next}</p>`
  openModal('Request sent', body, {
    signedOut: true,
    footer: () => html`<button class="btn pri" ${onClick(closeModal, true)}>OK</button>`,
  })
}

const signupGo = action('signupGo', { signedOut: true }, () => {
  // `again` is split off here: it serves the comparison and is not part of the request.
  const { again, ...request } = signupForm.read()
  if (request.password !== again) throw new Refusal('The two passwords are different', { field: 'again' })
  // With a server the request isn't stored on this computer, so the newcomer is told to sign in by
  // typing his name.
  const how = CLOUD()?.on ? ' – use “Sign in with my name” on the login screen' : ''
  return requestAccount(CLOUD(), request, `You can log in after the Admin approves it${how}.`)
})

const signupModal = action('signupModal', { signedOut: true }, () => {
  // Started empty each time, so that no password from an earlier attempt is left in the fields.
  signupForm.start({ name: '', password: '', again: '', note: '' })
  const draw = () => html`
    <div class="stack">
      <p>Choose your user name and password. The Admin must approve the account and give it a role before you can log in.</p>
      ${signupForm.draw()}
    </div>`
  openModal('Create a new account', draw, {
    signedOut: true,
    footer: mainButton('Create account', onClick(signupGo)),
  })
})

const drawAsk = () => html`
  <div class="row">
    <button class="btn low" ${onClick(signupModal)}>Create a new account</button>
    ${CLOUD()?.on && html`<button class="btn low" ${onClick(loginNameModal)}>Sign in with my name</button>`}
  </div>
  <p class="muted small">New here? Create an account – the Admin approves it before you can log in.</p>`

// Answering --------------------------------------------------------------------------------------------------------------

const approveUser = action('approveUser', ADMIN, (id: string) => {
  const user = byId(ST.meta.users, id)
  // The user may have gone since the list was drawn, for instance when the job fetched the users
  // again.
  if (!user) return
  // Who asked the company server has a role by now, and nothing else.
  const boxes = user.perms ? {} : (rolePreset(user.role) ?? rolePreset('Viewer'))
  // This fills in the dialog and approves nothing yet; the account changes when the Admin saves. A
  // Viewer without `perms` starts with the Viewer's preset, and a role without a preset gets the
  // same.
  editUser(user, { ...boxes, off: false })
})

const rejectUser = action('rejectUser', ADMIN, (id: string) => delUser(id))

const isAdmin = () => currentUser()?.role === 'Admin'

function drawWaiting(): Html | false {
  const users = pendingUsers()
  // Returns false rather than an empty card, so that the section is missing when nobody waits or
  // somebody other than an Admin looks.
  if (!isAdmin() || !users.length) return false
  return html`
    <section class="stack" id="waitingUsers">
      <h2>Accounts waiting for your approval (${users.length})</h2>
      <div class="tbl"><table>
        <thead><tr><th>Name</th><th>Asked</th><th>Note</th><th><span class="said">Actions</span></th></tr></thead>
        <tbody>
          ${users.map(
            ({ id, name, asked = '', note }) => html`
              <tr id="waiting-${id}">
                <td dir="auto"><b>${typed(name)}</b></td>
                <td>${fdate(asked.slice(0, 10))}</td>
                <td class="rest" dir="auto" title="${typed(note)}">${typed(note)}</td>
                <td>
                  <button class="btn low" ${onClick(approveUser, id)}>Approve…</button>
                  <button class="btn low quiet" ${onClick(rejectUser, id)}>Reject</button>
                </td>
              </tr>`,
          )}
        </tbody>
      </table></div>
      <p class="muted small">A waiting account cannot log in and has no rights. Approve gives it a role; Reject deletes it.</p>
    </section>`
}

/** Users and what they may do change on other computers, too. */
async function lookForUsers() {
  // A page in the background doesn't ask, and without a token there is nobody to ask for.
  if (document.hidden || !CS.token) return
  // Counted before the fetch, because `cloudUsers` may change the users that `pendingUsers` reads.
  const before = pendingUsers().length
  await cloudUsers()
  const count = pendingUsers().length
  // Speaks up when the number has grown, and names the total: from 1 to 3 it says “3 account
  // requests”. An unchanged number brings no further message.
  if (isAdmin() && count > before) toast(`${count} account request${count > 1 ? 's' : ''} waiting for approval`, 'ok')
}

export function install() {
  signInCard.foot.push(drawAsk)
  // Put at the front, before the cards that are in the list by then.
  SET_CARDS.unshift({ tab: 'users', draw: drawWaiting })
  dashAlerts.push({
    // The same condition as in `drawWaiting`, so the alert leads to a card that is there.
    when: () => isAdmin() && pendingUsers().length > 0,
    text: () => {
      const count = pendingUsers().length
      return html`<b>${count}</b> new account${count > 1 && 's'} waiting for your approval`
    },
    place: 'set',
    // A function, so that the click handler is made when the alert is drawn.
    on: () => onClick(openSettings, 'users'),
    pressing: true,
    priority: 100,
    color: '#b45309',
  })
  // `void` lets the job end at once, without waiting for the server.
  JOBS.push({ key: 'users', every: 60, run: () => void lookForUsers() })
}
