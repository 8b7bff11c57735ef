import type { User } from '../../core/access/users'
import { TABLES } from '../../core/kinds/collections'
import { type View, viewOf } from './reading'
import { type Grant, grantsFor, settingsFor } from './writing'

// What the company server lets a user read and write. It follows from his modules and rights, as the screens do. The
// server has no rules of its own for lists: an Admin's computer sends it these, and sends them again when they change.

/** What the server keeps of a user besides his name and role. */
export interface ServerRights {
  reads: {
    /** His companies; none means all. */
    cos: readonly string[]
    lists: Readonly<Record<string, View>>
  }
  writes: {
    lists: Readonly<Record<string, readonly Grant[]>>
    /** By their names; "*" are all. */
    settings: readonly string[]
  }
}

/** Nothing for an Admin, who has no limits. */
export function rightsOf(user: User): ServerRights | undefined {
  if (user.role === 'Admin') return
  const lists = TABLES.map(name => [name, viewOf(user, name)] as const).filter(([, view]) => view)
  return {
    reads: {
      cos: user.cos ?? [],
      lists: { ...Object.fromEntries(lists), settings: {}, 'meta:companies': {}, 'meta:cfg': {} },
    },
    writes: {
      lists: Object.fromEntries(TABLES.map(name => [name, grantsFor(user, name)])),
      settings: settingsFor(user),
    },
  }
}

const fits = ({ where = {}, ops }: Grant, value?: unknown) =>
  String(ops) !== 'delete' &&
  Object.entries(where).every(([field, values]) => !value || values.includes((value as Record<string, unknown>)[field]))

/**
 * Whether the server may take a record from a user. It looks at what changes in it, too: this only keeps a computer from
 * sending what would be refused in any case. `c` names the list as the server does: "co:co1:docs".
 */
export function mayWrite(user: User | undefined, c: string, id = '', value?: unknown): boolean {
  if (!user) return false
  const [, company = '', list = ''] = c.split(':')
  const rights = rightsOf(user)
  if (!rights || c === 'meta:audit') return true
  const { reads, writes } = rights
  if (!list || (reads.cos.length && !reads.cos.includes(company))) return false
  if (list === 'audit') return true
  if (list === 'settings') return writes.settings.some(name => name === '*' || name === id)
  return writes.lists[list]?.some(grant => fits(grant, value)) ?? false
}
