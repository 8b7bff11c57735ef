import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { ST } from '../../core/store'
import { gid } from '../../core/values/values'
import { newSecret, ppHash } from '../link/tokens'
import type { Call } from '../sync/state'

/** The lists that other programs may read, and those that they may write, too. */
export const API_TABLES = ['customers', 'suppliers', 'items', 'docs', 'payments', 'expenses', 'accounts'] as const
export const API_WRITE: readonly string[] = ['customers', 'suppliers', 'items', 'docs']

export const HOOK_EVENTS = API_TABLES.flatMap(table =>
  ['created', 'updated', 'deleted'].map(what => `${table}.${what}`),
)

export interface ApiKey {
  id: number
  name: string
  /** How it begins: all that is left to see of it. */
  prefix: string
  scopes: readonly string[]
  last_used: string | null
  revoked: boolean
}

export interface Webhook {
  id: string
  url: string
  events: readonly string[]
  last_status: number | null
  fails: number
}

export interface ApiCall {
  id: number
  at: string
  prefix: string
  scope: string
}

const PREFIX = 14

const idOf = (company: Company) => Object.keys(ST.cos).find(id => ST.cos[id] === company)

/** Makes a key for another program. Answers it: the server keeps only its hash, and nobody else keeps it. */
export async function newKey(call: Call, company: Company, name: string, scopes: readonly string[]): Promise<string> {
  if (!name.trim()) throw new Refusal('Name the key (e.g. “Shopify”)', { field: 'name' })
  if (!scopes.length) throw new Refusal('Tick at least one permission')
  const key = `ql_live_${newSecret(20)}`
  await call('ql_api_key_add', {
    p_name: name.trim(),
    p_cid: idOf(company),
    p_scopes: scopes,
    p_key_hash: ppHash(key),
    p_prefix: key.slice(0, PREFIX),
  })
  audit(company, 'API key made', `${name.trim()} · ${scopes.join(', ')}`)
  return key
}

/** Adds an address that hears of changes. Answers the secret that its deliveries are signed with. */
export async function newHook(call: Call, company: Company, url: string, events: readonly string[]): Promise<string> {
  if (!events.length) throw new Refusal('Tick at least one event')
  const secret = newSecret(16)
  await call('ql_hook_save', {
    p_id: `wh${gid()}`,
    p_cid: idOf(company),
    p_url: url.trim(),
    p_events: events,
    p_secret: secret,
    p_active: true,
  })
  audit(company, 'Webhook added', url.trim())
  return secret
}
