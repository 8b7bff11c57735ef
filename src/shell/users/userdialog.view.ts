/*
 * Draws the dialog in which a user account is created or edited, and carries out what is done in
 * it. editUser starts a form draft, the small actions change that one draft, and drawUser with its
 * helpers reads the draft for every drawing. The user himself is stored only when saveUser passes
 * the changes on. Roles do not wait for that: saving or deleting one takes effect at once and
 * outlives a cancelled dialog. The user the dialog was opened for is kept beside the draft, so
 * editUser has to run before saveUser.
 */
import { deleteRole, NO_ROLE, otherwiseTicked, storeRole } from '../../core/access/customroles'
import {
  customRole,
  type Level,
  PERM_MODULES,
  RIGHT_GROUPS,
  RIGHT_KEYS,
  RIGHTS,
  type Right,
  ROLE_ADMIN_TITLES,
  ROLE_DESC,
  roleName,
  roleOptions,
  rolePreset,
  roleTitle,
} from '../../core/access/roles'
import { storeUser, type User, type UserDraft, userDraft } from '../../core/access/users'
import { byId } from '../../core/records/records'
import { ST } from '../../core/store'
import { action, CHECKED, onChange, onClick, VALUE } from '../../core/ui/actions'
import { askConfirm, askText, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import type { Called } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import { CO } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'

export const ADMIN = { admin: 'Only an Admin can manage users.' }
const ROLES_ADMIN = { admin: 'Only the Company Owner / Admin can make roles' }

const LEVELS: readonly (readonly [Level, string])[] = [
  ['none', 'Hidden'],
  ['view', 'View'],
  ['edit', 'Edit'],
]

type Draft = UserDraft & { password: string }

/**
 * Goes by the id in the draft, not by how the dialog was opened: a user made by newUser counts as
 * new until he is among the stored ones. Needs a started draft.
 */
const isNew = () => !byId(ST.meta.users, userForm.draft().id)
/**
 * An Admin has no limits, so these fields disappear as soon as the role in the draft becomes
 * Admin.
 */
const isLimited = ({ role }: Draft) => role !== 'Admin'

/** In the order of the dialog; the part "limits" stands below the rights. */
export const userFields: Field<Draft>[] = [
  { key: 'name', label: 'Name', hint: 'Ahmed (Sales)' },
  { key: 'role', label: 'Role', draw: drawRoles },
  {
    key: 'password',
    // A function, because the list of fields is built once while the answer differs from one
    // opening to the next.
    label: () => (isNew() ? 'Password / PIN' : 'New password (blank = keep)'),
    kind: 'password',
  },
  { key: 'email', label: 'E-mail / phone (optional)' },
  { key: 'off', label: 'Account blocked (cannot log in)', kind: 'checkbox', width: 'full' },
  { key: 'maxDisc', label: 'Highest discount % (blank = no limit)', kind: 'number', part: 'limits', when: isLimited },
  {
    key: 'backDays',
    label: 'Old dates allowed (days back, if not allowed above)',
    kind: 'number',
    part: 'limits',
    when: isLimited,
  },
]
const userForm = form('user', userFields)

/**
 * An Admin title is kept apart from the role: “Company Owner” gives role “Admin” and title
 * “Company Owner”, while “Viewer” gives role “Viewer” and an empty title. The preset is spread
 * over the draft too, so boxes ticked by hand before choosing a role are replaced; those ticked
 * afterwards stay.
 */
const setRole = action('setRole', {}, (name: string) => {
  const title = ROLE_ADMIN_TITLES.includes(name) ? name : ''
  Object.assign(userForm.draft(), { role: title ? 'Admin' : name, title, ...rolePreset(name) })
})

/**
 * Without a module the level goes to the whole column, which is how the buttons in the table head
 * call it.
 */
const setLevel = action('setLevel', {}, (level: Level, module?: string) => {
  const modules = module ? [module] : PERM_MODULES.map(({ key }) => key)
  for (const key of modules) userForm.draft().perms[key] = level
})

/**
 * Rights are numbers, and the tick is drawn only for exactly 1, so a key that is absent shows as
 * denied.
 */
const setRight = action('setRight', {}, (key: Right, on: boolean) => {
  userForm.draft().rights[key] = on ? 1 : 0
})

const setCompany = action('setCompany', {}, (id: string, on: boolean) => {
  const draft = userForm.draft()
  // Assigns a new array instead of changing the old one, so that anything else holding the old
  // list keeps it as it was.
  draft.cos = on ? [...draft.cos, id] : draft.cos.filter(other => other !== id)
})

const saveAsRole = (typed: string) => {
  const name = typed.trim()
  // An answer of nothing but spaces saves no role.
  if (!name) return
  const draft = userForm.draft()
  // The clone cuts the role loose from the draft. setLevel and setRight write into the draft's own
  // objects, so without it further clicks in the open dialog would alter the stored role as well.
  storeRole(CO(), structuredClone({ name, perms: draft.perms, rights: draft.rights }))
  Object.assign(draft, { role: name, title: '' })
  // Asked after the role is stored, since the comparison is with its new boxes. The user in the
  // dialog is left out because his draft already has them.
  const others = otherwiseTicked(name).filter(({ id }) => id !== draft.id)
  if (!others.length) return toast(`Role “${name}” saved – pick it for other users too`, 'ok')
  const names = others.map(({ name }) => name).join(', ')
  toast(`Role “${name}” saved. Older rights stay with ${names} – pick the role again for them`)
}

const roleSaveAs = action('roleSaveAs', ROLES_ADMIN, () => {
  askText('Save these boxes as a role', 'Name of the role (e.g. Branch supervisor)', 'Save role', { act: saveAsRole })
})

const roleDel = action('roleDel', ROLES_ADMIN, async (name: string) => {
  // Counts stored users, not the draft. With none, the role is deleted without a question.
  const users = ST.meta.users.filter(({ role }) => role === name).length
  const question = `${users} user(s) have this role. They keep their boxes but the role name goes. Delete?`
  if (users && !(await askConfirm(question))) return
  deleteRole(CO(), name)
  const draft = userForm.draft()
  // The dialog stays open, and its draft would otherwise go on naming a role that is gone. The
  // boxes are left as they are.
  if (draft.role === name) draft.role = NO_ROLE
  toast('Role deleted', 'ok')
})

/**
 * The selected option is found through roleName, not through the role itself, because a titled
 * Admin has the role “Admin” but must show up as, say, “Company Owner”.
 */
function drawRoles(draft: Draft): Html {
  const current = roleName(draft)
  return html`
    <label>Role (fills the boxes below)
      <select id="user-role" ${onChange(setRole, VALUE)}>
        ${roleOptions(draft).map(
          ({ title, roles }) => html`
            <optgroup label="${title}">
              ${roles.map(name => html`<option value="${name}" ${name === current && 'selected'}>${roleTitle(name)}</option>`)}
            </optgroup>`,
        )}
      </select>
    </label>`
}

/**
 * The radio buttons of a row share one name, so a module has one level at a time. The columns
 * follow the order of LEVELS.
 */
const drawLevels = ({ perms }: Draft) => html`
  <div class="tbl">
    <table class="choices">
      <thead>
        <tr><th class="muted">tap a column title to set all</th>${LEVELS.map(([level, name]) => html`<th><button title="Set all" ${onClick(setLevel, level)}>${name}</button></th>`)}</tr>
      </thead>
      <tbody>
        ${PERM_MODULES.map(
          ({ key, name }) => html`
            <tr>
              <td>${name}</td>
              ${LEVELS.map(
                ([level, label]) => html`
                  <td><input type="radio" id="level-${key}-${level}" name="level-${key}" aria-label="${name}: ${label}"
                    ${perms[key] === level && 'checked'} ${onChange(setLevel, level, key)}></td>`,
              )}
            </tr>`,
        )}
      </tbody>
    </table>
  </div>`

const drawTick = (id: string, label: Called, on: boolean, change: Html) =>
  html`<label class="tick"><input type="checkbox" id="${id}" ${on && 'checked'} ${change}> ${label}</label>`

/** What the user may see and do. */
function userPerms(draft: Draft): Html {
  // Returning here also leaves out the limits, the companies and the buttons for roles, as none of
  // them restricts an Admin.
  if (draft.role === 'Admin')
    return html`<p>Admin can do everything – all modules, all rights, every company, users and settings.</p>`
  return html`
    <div class="halves">
      <section>
        <h3>Screens</h3>
        ${drawLevels(draft)}
      </section>
      <section class="stack">
        <div class="ticks">
          <h3>Allowed actions <span class="muted small">untick to deny</span></h3>
          ${RIGHT_KEYS.map(key =>
            drawTick(`right-${key}`, RIGHTS[key], draft.rights[key] === 1, onChange(setRight, key, CHECKED)),
          )}
        </div>
        ${userForm.draw('limits')}
        <div class="ticks">
          <h3>Companies this user can open</h3>
          ${ST.meta.companies.map(({ id, name }) =>
            drawTick(`company-${id}`, typed(name), draft.cos.includes(id), onChange(setCompany, id, CHECKED)),
          )}
        </div>
      </section>
    </div>
    <div class="row">
      <button class="btn" ${onClick(roleSaveAs)}>Save these boxes as a role…</button>
      ${customRole(draft.role) && html`<button class="btn quiet" ${onClick(roleDel, draft.role)}>Delete role “${draft.role}”</button>`}
    </div>`
}

const drawRequest = ({ name, note }: Draft) => html`
  <p class="note"><span><b dir="auto">${typed(name)}</b> asked for an account${note && html`: “<span dir="auto">${typed(note)}</span>”`}. Choose the role, screens and companies, then press Save to approve. The password they chose stays.</span></p>`

/**
 * The first form drawing leaves out the fields of the part “limits”; userPerms draws those below
 * the rights. The note is looked up by the displayed role name, title included, and is absent
 * where ROLE_DESC has no entry.
 */
function drawUser(): Html {
  const draft = userForm.draft()
  const role = roleName(draft)
  return html`
    <div class="stack">
      ${draft.pending && drawRequest(draft)}
      ${userForm.draw()}
      ${ROLE_DESC[role] && html`<p class="note"><b>${roleTitle(role)}</b> <span>${ROLE_DESC[role]}</span></p>`}
      ${userPerms(draft)}
      <details id="user-help">
        <summary>${icon('chevron-down')} How permissions work <span class="muted small"> – view, create, edit, delete, approve, reject, print, export, import, post, reverse, configure, manage users</span></summary>
        <div class="tbl"><table>
          ${RIGHT_GROUPS.map(([name, text]) => html`<tr><td><b>${name}</b></td><td>${text}</td></tr>`)}
        </table></div>
        <p class="muted small">Salary, bank details and pay runs need the Payroll module; the server removes salary and bank fields for everyone else and refuses pay-run or timesheet approval without the Approve right.</p>
      </details>
    </div>`
}

let edited: User

const saveUser = action('saveUser', ADMIN, async () => {
  // Taken before the wait, because the draft may have moved on by the time the toast is shown.
  const { name } = userForm.draft()
  // The password travels as an argument of its own, so it does not end up among the plain fields
  // of the user.
  const { password, ...changes } = userForm.changes()
  await finish(storeUser(CO(), edited, changes, password))
  toast(`User ${name.trim()} saved`, 'ok')
})

/** Opens the dialog for a user, stored or not, with what is proposed to change of him. */
export function editUser(user: User, proposed: Partial<User> = {}) {
  edited = user
  // The proposal is laid over the draft after the start instead of being part of it, so that it
  // counts as a change when saving. The password begins empty, which on an existing user means
  // that the old one is kept.
  Object.assign(userForm.start({ ...userDraft(user), password: '' }), proposed)
  // The title asks isNew, which reads the draft, so this has to come after the start.
  openModal(isNew() ? 'New user' : html`Edit user · ${typed(user.name)}`, drawUser, {
    key: 'user',
    wide: true,
    footer: mainButton('Save user', onClick(saveUser)),
  })
}
