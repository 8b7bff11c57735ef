import type { Levels, UserRights } from './roles'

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
  /** Hash of the password. */
  pw: string
  perms: Levels
  rights: UserRights
  /** The companies that the user may open; none means all. */
  cos: readonly string[]
  /** Highest discount on a line in percent, as typed; none means no limit. */
  maxDisc?: string
  /** How many days back the user may enter dates without the right to old ones. */
  backDays?: number | string
  /** Whether the password is too weak. */
  mustChange?: boolean
  /** ISO time of the last sign-in. */
  last?: string
  created?: string
}
