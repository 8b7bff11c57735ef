import { currentUser, mayAll } from '../../core/access/access'
import type { User } from '../../core/access/users'
import { byId } from '../../core/records/records'
import { quietly } from '../../core/saving/cycle'
import { tell } from '../../core/saving/state'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { chooseMeta, ST } from '../../core/store'
import { canon, isSame } from '../../core/values/canon'
import { CS, cloudRPC, type ServerError, setTok } from '../link/link'
import { rightsOf, type ServerRights } from '../rights/rights'
import { keepState, meet, syncState } from '../sync/state'

// The company server knows who may sign in, with passwords of its own. This computer keeps all but those, and a hash for
// when the server can't be reached.

declare module '../../core/access/users' {
  interface User {
    /** Whether an Admin still has to give him a password for the company server. */
    needsPw?: boolean
    /** Whether the server lets him wait after wrong passwords. */
    locked?: boolean
  }
}

declare module '../../core/store' {
  interface SyncState {
    /** Users who were changed or deleted here, until the server knows; true for those who also got a password. */
    readonly users?: Readonly<Record<string, boolean>>
  }
}

/** A user as the server tells of him. */
interface ServerUser {
  uid: string
  name: string
  role: string
  off: boolean
  pending: boolean
  needsPw: boolean
  locked: boolean
  profile: Partial<User>
  /** Only Admins are told. */
  can?: ServerRights
}

/** What the server gets of a user. */
export function userPayload(user: User) {
  const { id: uid, name, role, off = false, pw: _, needsPw, locked, mustChange, last, ...profile } = user
  return { uid, name, role, off, profile, can: rightsOf(user) }
}

/** Passwords on their way to the server. They stand nowhere else. */
const typed = new Map<string, { password: string; old?: string }>()

const waiting = () => syncState().users ?? {}

function settle(id: string) {
  typed.delete(id)
  const { [id]: _, ...users } = waiting()
  keepState({ users })
}

/** Notes users of whom the server has to hear. */
export const noteUsers = (ids: readonly string[], withPassword = false) =>
  keepState({ users: { ...waiting(), ...Object.fromEntries(ids.map(id => [id, withPassword])) } })

/** Sends those who were changed here. What the server refuses comes back as it was, and the user is told why. */
async function sendUsers(link: ServerLink, token: string) {
  for (const [id, gotPassword] of Object.entries(waiting())) {
    const { password = null, old } = typed.get(id) ?? {}
    // Anybody may give himself another password; everything else is an Admin's.
    const isOwn = old !== undefined && id === currentUser()?.id
    if (!isOwn && !mayAll()) continue
    const user = byId(ST.meta.users, id)
    try {
      if (user)
        await cloudRPC(link, 'ql_user_save', {
          p_token: token,
          p_user: userPayload(user),
          p_pw: password,
          ...(isOwn && { p_old: old }),
        })
      else await cloudRPC(link, 'ql_user_del', { p_token: token, p_uid: id })
      if (user && gotPassword && !password)
        tell(`The company server doesn’t know the new password of ${user.name}. Set it again.`, 'bad')
    } catch (error) {
      const { net, auth, message } = error as ServerError
      if (net || auth) throw error
      tell(`Company server: ${message}`, 'bad')
    }
    settle(id)
  }
}

/** A user as this computer keeps him, with what only it knows. */
function asHere({ uid: id, profile, name, role, off, pending, needsPw, locked }: ServerUser): User {
  const { pw = '', mustChange, last } = byId(ST.meta.users, id) ?? {}
  const waits = pending || profile.pending
  return { ...profile, id, name, role, off, pending: waits, needsPw, locked, mustChange, last, pw }
}

/** Tells the server of those changed here, and takes over its users. Answers them, unless it can't be reached. */
export async function cloudUsers(link = CLOUD()): Promise<readonly ServerUser[] | undefined> {
  const { token } = CS
  if (!link?.on || !token) return
  try {
    await sendUsers(link, token)
    const found = await cloudRPC<ServerUser[]>(link, 'ql_users', { p_token: token })
    // Somebody else may have signed in meanwhile.
    if (!found?.length || token !== CS.token) return
    const changed = waiting()
    const users = [
      ...found.filter(({ uid }) => !(uid in changed)).map(asHere),
      ...ST.meta.users.filter(({ id }) => id in changed),
    ]
    if (!isSame(users, ST.meta.users)) quietly(() => chooseMeta({ users }))
    return found
  } catch (error) {
    if ((error as ServerError).auth && token === CS.token) setTok(null)
  }
}

/** A new version of the program may let users read and write more, or less: the server hears of it from an Admin. */
export async function renewRights() {
  const found = await cloudUsers()
  if (!found || !mayAll()) return
  const isOld = ({ uid, role, pending, can }: ServerUser) => {
    const user = byId(ST.meta.users, uid)
    return user && role !== 'Admin' && !pending && canon(can) !== canon(rightsOf(user))
  }
  const old = found.filter(isOld).map(({ uid }) => uid)
  if (!old.length) return
  noteUsers(old)
  await cloudUsers()
}

/**
 * Sends one user who was changed or deleted here, as soon as that can be: while the connection is off, that is when it is on
 * again. Answers whether there is nothing to wait for.
 */
export async function cloudUserSave(id: string, password = '', old?: string): Promise<boolean> {
  const link = CLOUD()
  if (link?.on) meet(link)
  if (!ST.sync) return true
  if (password && link?.on) typed.set(id, { password, old })
  noteUsers([id], password !== '' || waiting()[id])
  await cloudUsers()
  return !link?.on || !(id in waiting())
}
