import { audit } from '../audit'
import type { Company } from '../company'
import { chooseMeta, ST } from '../store'
import { Refusal } from './access'
import { builtInRole, type CustomRole, customRole, PERM_MODULES, RIGHT_KEYS, rolePreset } from './roles'
import { type User, userDraft } from './users'

const LONGEST = 39

/** Keeps ticked boxes as a role, for other users too. */
export function storeRole(company: Company, role: CustomRole) {
  const { name } = role
  if (name.length > LONGEST) throw new Refusal('Keep the name under 40 characters')
  if (builtInRole(name)) throw new Refusal(`“${name}” is a built-in role – choose another name`)
  const known = ST.meta.customRoles ?? []
  const customRoles = customRole(name) ? known.map(other => (other.name === name ? role : other)) : [...known, role]
  chooseMeta({ customRoles })
  audit(company, 'Role saved', name)
}

/** Users of a role whose boxes aren't those that it fills now: they keep them. */
export function otherwiseTicked(name: string): User[] {
  const { perms = {}, rights = {} } = rolePreset(name) ?? {}
  return ST.meta.users.filter(user => {
    const own = userDraft(user)
    const isSame =
      PERM_MODULES.every(({ key }) => own.perms[key] === (perms[key] ?? 'none')) &&
      RIGHT_KEYS.every(key => own.rights[key] === (rights[key] ?? 0))
    return user.role === name && !isSame
  })
}

/** What users get whose role is deleted. They keep their boxes. */
export const NO_ROLE = 'Custom role'

export function deleteRole(company: Company, name: string) {
  // The boxes also hold what came from the role only.
  const users = ST.meta.users.map(user => {
    if (user.role !== name) return user
    const { perms, rights } = userDraft(user)
    return { ...user, role: NO_ROLE, perms, rights }
  })
  chooseMeta({ users, customRoles: ST.meta.customRoles?.filter(role => role.name !== name) })
  audit(company, 'Role deleted', name)
}
