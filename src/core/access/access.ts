import { byId } from '../records/records'
import { ST } from '../store'
import { type Level, PERM_MODULES, RIGHTS, type Right, rolePreset } from './roles'
import type { User } from './users'

interface RefusalOptions extends ErrorOptions {
  /** What has to be filled in first, or otherwise: the user is led there. */
  field?: string
}

/** Why something isn't done, in words for the user. */
export class Refusal extends Error {
  readonly field?: string

  constructor(reason?: string, options: RefusalOptions = {}) {
    super(reason, options)
    this.field = options.field
  }
}

/** Who may do something: whoever meets everything that is named. */
export interface Access {
  right?: Right
  /** Only for Admins; the text tells everybody else. */
  admin?: string
  /** Takes all data of all companies out of the program: only for those who may see all of it. */
  all?: true
  /** The module that has to be open for changes, or several of which one is enough. */
  edit?: string | readonly string[]
  view?: string | readonly string[]
  /** What the user knows it as, where that isn't the module's name. */
  called?: string
  /** Also works before anybody signed in. */
  signedOut?: true
}

let userId = ''

/** The signed-in user, as he is stored now. While nobody has to sign in, there is none. */
export function currentUser(): User | undefined {
  const user = userId && ST.meta.login ? byId(ST.meta.users, userId) : undefined
  return user?.off ? undefined : user
}

export const signInAs = (id: string) => {
  userId = id
}

/** Who does something, as its record tells later. */
export const myName = () => currentUser()?.name ?? 'Admin'

let isAlone = false

/** Does what nobody asked for, whoever is signed in: an invoice that a schedule makes in time is nobody's. It can't wait. */
export function byItself<Result>(work: () => Result): Result {
  const before = isAlone
  isAlone = true
  try {
    return work()
  } finally {
    isAlone = before
  }
}

/** Whether nobody asked for what is being done. */
export const isByItself = () => isAlone

/** Who causes what is being done, whichever way it comes. What the program does by itself has nobody. */
export const maker = () => (isAlone ? undefined : currentUser())

/** Whether somebody has to sign in before anything else. Nobody has to until the data is read. */
export const signedOut = () => Boolean(ST?.meta.login) && ST.meta.users.length > 0 && !currentUser()

/** The user whom the checks ask about: nobody where everything is allowed. */
const limited = () => {
  const user = currentUser()
  return user?.role === 'Admin' ? undefined : user
}

export const isAdmin = () => !limited()

/** A user's own level, or that of the older module that his record names instead. */
export function levelOf({ perms }: User, module: string): Level {
  const like = PERM_MODULES.find(({ key }) => key === module)?.like
  return perms?.[module] ?? perms?.[like ?? ''] ?? 'none'
}

/** A user's own rights count before those of his role. */
export function hasRight(user: User, key: Right): boolean {
  const chosen = user.rights?.[key] ?? rolePreset(user.role)?.rights[key]
  // Older users and roles don't know of printing: whoever may export, may print.
  return chosen === undefined ? key === 'print' && hasRight(user, 'export') : Boolean(chosen)
}

/** Modules without a level of their own, and those that answer for them: one is enough, none means everybody. */
export const STAND_INS: Record<string, readonly string[]> = {}

/** Whether a module is open for a user; nobody has no limits. */
export function isOpenFor(user: User | undefined, module: string, level: Level): boolean {
  if (!user || user.role === 'Admin') return true
  const others = STAND_INS[module]
  if (others) return !others.length || others.some(other => isOpenFor(user, other, level))
  const own = levelOf(user, module)
  return level === 'edit' ? own === 'edit' : own !== 'none'
}

export const can = (module: string, level: Level) => isOpenFor(limited(), module, level)

export function right(key: Right): boolean {
  const user = limited()
  return !user || hasRight(user, key)
}

export function coAllowed(companyId: string): boolean {
  const companies = limited()?.cos
  return !companies?.length || companies.includes(companyId)
}

/** Whether nothing in any company is hidden from the user. */
const seesAll = () => !limited()?.cos?.length && right('cost') && PERM_MODULES.every(({ key }) => can(key, 'view'))

const moduleName = (key: string | undefined) => PERM_MODULES.find(module => module.key === key)?.name ?? key

/** Whether nothing is refused: the user is an Admin, or nobody has to sign in. */
export const mayAll = () => isAdmin() && !signedOut()

/** Why the user may not go on, or nothing when he may. */
export function refusal(access: Access): string | undefined {
  const { right: needed, admin, all, edit, view, called, signedOut: free } = access
  if (!free && signedOut()) return 'Log in first'
  if (needed && !right(needed)) return `Not allowed for your user: ${RIGHTS[needed].toLowerCase()}. Ask an Admin.`
  if (admin && !isAdmin()) return admin
  if (all && !seesAll())
    return 'All companies, salaries and passwords are in there: only for Admins and users who may see everything'
  const views = [view ?? []].flat()
  if (views.length && !views.some(module => can(module, 'view')))
    return `You do not have access to ${called ?? moduleName(views[0])}`
  const edits = [edit ?? []].flat()
  if (edits.length && !edits.some(module => can(module, 'edit')))
    return `You can only view ${moduleName(edits[0])}. Ask an Admin for edit rights.`
}

/** For whoever meets all of them. */
export const allOf = (...needed: readonly Access[]): Access => needed.find(access => refusal(access)) ?? {}

/** Stops whoever may not go on. */
export function demand(access: Access) {
  const reason = refusal(access)
  if (reason) throw new Refusal(reason)
}
