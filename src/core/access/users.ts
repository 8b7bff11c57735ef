import { audit } from '../audit'
import type { Company } from '../company'
import { runEach } from '../records/lists'
import { byId } from '../records/records'
import { chooseMeta, ST } from '../store'
import { today } from '../values/dates'
import { type Figure, gid, num } from '../values/values'
import { currentUser, hasRight, levelOf, Refusal, signInAs } from './access'
import { pwHash, pwPolicy, pwVerify } from './passwords'
import { type Levels, PERM_MODULES, RIGHT_KEYS, rolePreset, type UserRights } from './roles'

/** Somebody who signs in, for all companies of the store. */
export interface User {
  id: string
  name: string
  role: string
  /** What an Admin is called. */
  title?: string
  email?: string
  /** Whether the account is blocked. */
  off?: boolean
  /** Whether he asked for the account himself, and waits for an Admin. */
  pending?: boolean
  /** What he told the Admin, and the ISO time of it. */
  note?: string
  asked?: string
  /** Hash of the password. */
  pw: string
  perms?: Levels
  rights?: UserRights
  /** The companies that the user may open; none means all. */
  cos?: readonly string[]
  /** Highest discount on a line in percent, as typed; none means no limit. */
  maxDisc?: Figure
  /** How many days back the user may enter dates without the right to old ones. */
  backDays?: Figure
  /** Whether the password is too weak. */
  mustChange?: boolean
  /** ISO time of the last sign-in. */
  last?: string
  created?: string
}

/** A user whose boxes are being ticked: they hold what counts now, and name each company. */
export type UserDraft = User & Required<Pick<User, 'perms' | 'rights' | 'cos'>>

/**
 * Hear of a user who was made or changed, or got another password: this is the only time that it is known. Whoever
 * changes his own typed the old one, too.
 */
export const userSaved: ((user: User, password: string, old?: string) => void)[] = []
export const userDeleted: ((user: User) => void)[] = []

export const activeAdmins = () => ST.meta.users.filter(({ role, off }) => role === 'Admin' && !off)

export const newUser = (role: string): User => ({
  id: `u${gid()}`,
  name: '',
  role,
  ...rolePreset(role),
  pw: '',
  cos: [],
  created: today(),
})

export const userDraft = (user: User): UserDraft => ({
  ...user,
  perms: { ...user.perms, ...Object.fromEntries(PERM_MODULES.map(({ key }) => [key, levelOf(user, key)])) },
  rights: Object.fromEntries(RIGHT_KEYS.map(key => [key, hasRight(user, key) ? 1 : 0])),
  cos: ST.meta.companies.map(({ id }) => id).filter(id => !user.cos?.length || user.cos.includes(id)),
  backDays: user.backDays ?? 3,
})

/** Takes the place of the user with the same id, or makes a new one. */
export function putUser(user: User) {
  const { users } = ST.meta
  const known = byId(users, user.id)
  chooseMeta({ users: known ? users.map(other => (other === known ? user : other)) : [...users, user] })
}

function keep(company: Company, user: User, action: string, password: string, old?: string) {
  putUser(user)
  audit(company, action, user.name)
  runEach(userSaved, user, password, old)
}

function demandPassword(password: string) {
  const weakness = pwPolicy(password)
  if (weakness) throw new Refusal(weakness, { field: 'password' })
}

function demandSound({ id, name, role, off, cos }: UserDraft, password: string) {
  if (!name.trim()) throw new Refusal('Name is required', { field: 'name' })
  if (password) demandPassword(password)
  else if (!byId(ST.meta.users, id)) throw new Refusal('Set a password or PIN', { field: 'password' })
  const admin = role === 'Admin'
  if (!admin && !cos.length) throw new Refusal('Tick at least one company')
  const others = activeAdmins().filter(other => other.id !== id)
  if (ST.meta.login && !others.length && (!admin || off)) throw new Refusal('Keep at least one active Admin')
}

/** What the boxes come to: an Admin has no limits, and whoever may open every company also gets the next one. */
function limits({ role, cos, maxDisc }: UserDraft): Partial<User> {
  if (role === 'Admin') return { ...rolePreset(role), cos: [], maxDisc: undefined }
  const every = ST.meta.companies.every(({ id }) => cos.includes(id))
  return { cos: every ? [] : cos, maxDisc: num(maxDisc) ? maxDisc : '' }
}

/** Saves what was changed of a user, who may be new. Without a new password, the old one stays. */
export async function storeUser(company: Company, user: User, changes: Partial<UserDraft>, password = '') {
  const changed = () => ({ ...userDraft(byId(ST.meta.users, user.id) ?? user), ...changes })
  demandSound(changed(), password)
  const pw = password && (await pwHash(password))
  // Hashing takes a while: others may have changed this user, or another Admin, in the meantime.
  const draft = changed()
  demandSound(draft, password)
  const { name, email } = draft
  const stored = { ...draft, ...limits(draft), name: name.trim(), email: email?.trim(), pw: pw || draft.pw }
  if (!draft.pending || draft.off) return keep(company, stored, 'User saved', password)
  keep(company, { ...stored, pending: false, note: '', asked: '' }, 'User saved', password)
  audit(company, 'Account approved', `${stored.name} · ${stored.role}`)
}

export function demandDeletable({ id, role }: User) {
  if (id === currentUser()?.id) throw new Refusal('You cannot delete yourself')
  if (ST.meta.login && role === 'Admin' && activeAdmins().length < 2)
    throw new Refusal('Keep at least one Admin while login is on')
}

export function deleteUser(company: Company, id: string) {
  const user = byId(ST.meta.users, id)
  if (!user) return
  demandDeletable(user)
  chooseMeta({ users: ST.meta.users.filter(other => other !== user) })
  audit(company, 'User deleted', user.name)
  runEach(userDeleted, user)
}

export interface NewPassword {
  password: string
  again: string
}

export type FirstAdmin = NewPassword & { name: string }

function demandNoAdmin() {
  if (activeAdmins().length) throw new Refusal('There is already an Admin')
}

export function demandFirstAdmin({ name, password, again }: FirstAdmin) {
  demandNoAdmin()
  if (!name.trim()) throw new Refusal('Enter a name', { field: 'name' })
  demandPassword(password)
  if (password !== again) throw new Refusal('The two passwords are different', { field: 'again' })
}

/** Makes the first Admin and signs him in: from now on, everybody has to. */
export async function createAdmin(company: Company, admin: FirstAdmin) {
  demandFirstAdmin(admin)
  const { name, password } = admin
  const user = { ...newUser('Admin'), name: name.trim(), pw: await pwHash(password) }
  demandNoAdmin()
  signInAs(user.id)
  chooseMeta({ login: true })
  keep(company, user, 'Admin created', password)
}

/** Gives the signed-in user another password. */
export async function changePassword(
  company: Company,
  { current, password, again }: NewPassword & { current: string },
) {
  const { pw = '' } = currentUser() ?? {}
  if (!(await pwVerify(current, pw))) throw new Refusal('Current password is wrong', { field: 'current' })
  if (password !== again) throw new Refusal('The new passwords are different', { field: 'again' })
  demandPassword(password)
  const hash = await pwHash(password)
  const user = currentUser()
  if (user?.pw !== pw) throw new Refusal('Current password is wrong', { field: 'current' })
  keep(company, { ...user, pw: hash, mustChange: false }, 'Password changed', password, current)
}
