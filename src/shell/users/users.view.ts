/*
 * Adds the card for users to the settings: a table of accounts, the switch for signing in, and the
 * actions behind their buttons. Editing is handed to the user dialog, whereas the first Admin has
 * a small form of its own here. Signing in cannot be switched on through setFeature while there is
 * no active Admin; the request then leads to that form. Drawing reads the current store each time,
 * and somebody who is not an Admin gets only a button for his own password.
 */
import { currentUser, hasRight, isAdmin, levelOf } from '../../core/access/access'
import { type Level, PERM_MODULES, RIGHT_KEYS, RIGHTS, roleTitle } from '../../core/access/roles'
import { switchLogin } from '../../core/access/signin'
import {
  activeAdmins,
  createAdmin,
  deleteUser,
  demandDeletable,
  type NewPassword,
  newUser,
  type User,
} from '../../core/access/users'
import { said } from '../../core/language/language'
import { byId } from '../../core/records/records'
import { switchFeature } from '../../core/settings/changesettings'
import { ST } from '../../core/store'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import { askForGood, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { drawButton } from '../../core/ui/list/table'
import { CO, ftime } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { SET_CARDS } from '../settings.view'
import { myPwModal } from './signin.view'
import { ADMIN, editUser } from './userdialog.view'

const adminFields: Field<NewPassword & { name: string }>[] = [
  { key: 'name', label: 'Admin name', hint: 'e.g. Owner' },
  { key: 'password', label: 'Password', kind: 'password' },
  { key: 'again', label: 'Password again', kind: 'password' },
]
const adminForm = form('firstAdmin', adminFields)

/**
 * The toast waits for finish, so a failed creation does not announce that login is on.
 */
const firstAdmin = action('firstAdmin', ADMIN, async () => {
  await finish(createAdmin(CO(), adminForm.read()))
  toast('Admin created – login is now on', 'ok')
})

export const firstAdminModal = action('firstAdminModal', ADMIN, () => {
  // Starts empty on every opening, so no password from an earlier attempt is left in the fields.
  // It precedes openModal because the drawing uses this form.
  adminForm.start({ name: '', password: '', again: '' })
  const draw = () => html`
    <div class="stack">
      <p>The Admin can do everything and creates the other users. Keep this password safe – there is no reset without another Admin.</p>
      ${adminForm.draw()}
    </div>`
  openModal('Create the Admin login', draw, {
    footer: mainButton('Create Admin & switch on login', onClick(firstAdmin)),
  })
})

/** Signing in protects all companies, and needs an Admin first. */
export const setFeature = action('setFeature', { edit: 'set' }, (key: string, on: boolean) => {
  // Login takes its own way, since other features are merely switched. Turning it on with no
  // active Admin only opens the dialog and changes nothing yet; turning it off needs no such
  // check.
  if (key !== 'login') switchFeature(CO(), key, on)
  else if (on && !activeAdmins().length) firstAdminModal()
  else switchLogin(CO(), on)
})

/**
 * “Add user” passes no id, so the lookup finds nothing and a new Sales user is opened. An id that
 * is no longer stored ends the same way. The new user is not in the store until the dialog is
 * saved.
 */
const userModal = action('userModal', ADMIN, (id = '') => editUser(byId(ST.meta.users, id) ?? newUser('Sales')))

export const delUser = action('delUser', ADMIN, async (id: string) => {
  const user = byId(ST.meta.users, id)
  // The row may have been drawn before the user went, so an unknown id is passed over quietly.
  if (!user) return
  // Stands before the question, so that nobody is asked to confirm a deletion that is then
  // refused.
  demandDeletable(user)
  if (await askForGood(`Delete user ${user.name}?`)) deleteUser(CO(), id)
})

function drawRow(user: User): Html {
  // A user may come without a list of companies; the empty default makes him count as one who may
  // open all.
  const { id, name, email, role, off, pending, cos = [], maxDisc, last } = user
  const admin = role === 'Admin'
  // Asks levelOf for each module instead of counting stored entries, so the figures show the level
  // in effect. A user with edit on sales alone reads “1 edit · 0 view”; hidden modules are not
  // mentioned.
  const count = (wanted: Level) => PERM_MODULES.filter(({ key }) => levelOf(user, key) === wanted).length
  // For an Admin the list is empty and the cell shows a dash.
  const denied = admin ? [] : RIGHT_KEYS.filter(key => !hasRight(user, key)).map(key => said(RIGHTS[key]))
  // The names follow the order of the companies, not of the user's list, and an id without a
  // company drops out.
  const named = ST.meta.companies.filter(({ id }) => cos.includes(id)).map(({ name }) => name)
  // An empty list means no restriction, so it reads “All” and not as a blank. A discount limit
  // works alike further down: a line appears only above zero.
  const companies = cos.length ? typed(named.join(', ')) : 'All'
  return html`
    <tr class="${off && 'muted'}" id="users-${id}" data-rid="${id}">
      <td title="${typed(name)}">
        <b dir="auto">${typed(name)}</b> ${off && html`<span class="pill">${pending ? 'waiting for approval' : 'blocked'}</span>`} ${id === currentUser()?.id && html`<span class="pill">you</span>`}
        ${email && html`<div class="muted small">${typed(email)}</div>`}
      </td>
      <td><span class="pill" style="--c: ${admin ? '#0f766e' : '#2563eb'}">${roleTitle(role)}</span></td>
      <td>${admin ? 'All' : `${count('edit')} edit · ${count('view')} view`}</td>
      <td class="rest" title="${typed(denied.join(', '))}">
        ${typed(denied.join(', ') || '—')}
        ${num(maxDisc) > 0 && html`<div class="muted small">Max discount ${maxDisc}%</div>`}
      </td>
      <td class="rest" dir="auto" title="${companies}">${companies}</td>
      <td>${last ? ftime(last) : 'never'}</td>
      <td class="rowacts">
        ${drawButton('Edit', 'pencil', onClick(userModal, id))}
        ${drawButton('Del', 'trash-2', onClick(delUser, id))}
      </td>
    </tr>`
}

function drawUsers(): Html {
  // Replaces the whole card, so names, roles and rights of others are not drawn for anyone else.
  if (!isAdmin())
    return html`
      <p>Only an Admin can manage users.</p>
      <div><button class="btn" ${onClick(myPwModal)}>Change my password</button></div>`
  // While login is on, the tick box is not drawn in this card. The main button depends on whether
  // there is a user with the role Admin: with one it adds users, without one it creates the Admin
  // first.
  const { login, users } = ST.meta
  return html`
    <div class="note row${!login && ' warn'}">
      ${
        !login &&
        html`
          <label class="tick">
            <input type="checkbox" id="useLogin" ${onChange(setFeature, 'login', CHECKED)}>
            Ask for user name &amp; password when Quarlo ERP opens
          </label>`
      }
      <b>${login ? 'Login is ON' : 'Login is OFF – anyone who opens the app can do everything'}</b>
      ${
        users.some(({ role }) => role === 'Admin')
          ? html`<button class="btn pri push" ${onClick(userModal)}>+ Add user</button>`
          : html`<button class="btn pri push" ${onClick(firstAdminModal)}>Create Admin first</button>`
      }
    </div>
    ${
      users.length
        ? html`
          <div class="tbl"><table>
            <thead><tr><th>User</th><th>Role</th><th>Screens</th><th>Denied</th><th>Companies</th><th>Last login</th><th><span class="said">Actions</span></th></tr></thead>
            <tbody>${users.map(drawRow)}</tbody>
          </table></div>`
        : html`<p>No users yet. Create the Admin first – then add staff with only the screens and actions they need.</p>`
    }
    <p class="muted"><b>Admin</b> can do everything. For other users choose a role, then tick which screens they see (hidden / view / edit) and untick actions to deny them – delete, change saved entries, old dates, prices, discounts, cost &amp; profit, printing/export, payroll approval – and which companies they may open.</p>`
}

/**
 * Meant to run once: each call pushes another card, and a second one would show the users twice.
 */
export function install() {
  SET_CARDS.push({ tab: 'users', draw: drawUsers })
}
