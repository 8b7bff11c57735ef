/*
 * Shows an Admin one card per role for adding users, and the switch for the daily lock. A card
 * opens the user dialog with a new user of that role, but as long as there is no Admin it leads to
 * creating one first. The lock is stored in the meta data, and its change is noted in the audit of
 * the company that is open.
 */
import { isAdmin } from '../../core/access/access'
import { ROLE_INFO } from '../../core/access/roles'
import { newUser } from '../../core/access/users'
import { audit } from '../../core/audit'
import { chooseMeta, ST } from '../../core/store'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { SET_CARDS } from '../settings.view'
import { ADMIN, editUser } from './userdialog.view'
import { firstAdminModal } from './users.view'

/**
 * The role inside the check belongs to each existing user and hides the tapped one, which newUser
 * receives. When the first Admin has to be made, the tapped role is not passed on.
 */
const addRole = action('addRole', ADMIN, (role: string) =>
  ST.meta.users.some(({ role }) => role === 'Admin') ? editUser(newUser(role)) : firstAdminModal(),
)

const setDailyLock = action('dailyLock', ADMIN, (on: boolean) => {
  chooseMeta({ dailyLock: on })
  audit(CO(), `Daily lock ${on ? 'on' : 'off'}`)
})

/**
 * Users who are switched off are counted too.
 */
const count = (role: string) => ST.meta.users.filter(user => user.role === role).length

const drawRoles = (): Html | false =>
  isAdmin() &&
  html`
    <h2>Users a company can have</h2>
    <p class="muted">Tap to add – then tick exactly what each one may do.</p>
    <div class="types">
      ${ROLE_INFO.map(
        ([role, title, description]) => html`
          <button class="btn" ${onClick(addRole, role)}>
            <b>${title}</b><span class="muted small">${description}</span>
            <span class="muted small">${count(role)} user${count(role) !== 1 && 's'} · + Add</span>
          </button>`,
      )}
    </div>
    <label class="tick">
      <input type="checkbox" id="dailyLock" ${ST.meta.dailyLock && 'checked'} ${onChange(setDailyLock, CHECKED)}>
      <span><b>Lock every night at 12 AM</b> – after midnight, users other than Admin cannot add or change entries of earlier days (Admin can still edit everything).</span>
    </label>`

export function install() {
  SET_CARDS.push({ tab: 'users', draw: drawRoles })
}
