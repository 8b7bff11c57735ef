import { Refusal } from '../../core/access/access'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { _unb64 } from '../../core/values/base64'
import type { LayoutSet } from '../../printing/designed/layout'
import { cloudRPC, keep } from '../link/link'

/** Where the browser keeps the server of operators who work on a computer without a company server. */
const KEPT = 'ql-dev-srv'

interface OperatorServer extends ServerLink {
  /** Kept for operators alone: no company works with it here. */
  apart?: true
}

export function devServer(): OperatorServer | undefined {
  const own = CLOUD()
  if (own?.on) return own
  try {
    const { url, key } = JSON.parse(localStorage.getItem(KEPT) ?? '')
    return { url, key, apart: true }
  } catch {
    // There is none.
  }
}

export const EXAMPLE = 'https://abcdefgh.supabase.co'

/** The role that a key is made for, where it is a token that tells. */
function roleIn(key: string): string | undefined {
  try {
    const payload = key.split('.')[1]?.replaceAll('-', '+').replaceAll('_', '/') ?? ''
    return JSON.parse(new TextDecoder().decode(_unb64(payload))).role
  } catch {
    // It is another kind of key.
  }
}

/** A server as it can be kept, from what somebody typed. */
export function readServer(address: string, typed: string): { url: string; key: string } {
  const url = address.trim().replace(/\/+$/, '')
  const key = typed.trim()
  if (!/^https:\/\/[\w.-]+$/i.test(url)) throw new Refusal(`Server address must look like ${EXAMPLE}`, { field: 'url' })
  if (!key) throw new Refusal('Paste the anon public key', { field: 'key' })
  if (/^sb_secret_/i.test(key) || roleIn(key) === 'service_role')
    throw new Refusal('That is the SECRET key – never use it here. Use the anon public key.', { field: 'key' })
  return { url, key }
}

export const keepServer = (server?: { url: string; key: string }) =>
  keep(() => localStorage, KEPT, server && JSON.stringify(server))

interface Session {
  tok: string
  name: string
  /** When it ends, in ms. */
  exp: number
  /** No other server gets its token. */
  server: OperatorServer
}

let session: Session | undefined

/** The signed-in operator. */
export const devSession = () => (session && session.exp > Date.now() ? session : undefined)

export const endSession = () => {
  session = undefined
}

/** The server lets operators work for half an hour. */
const MINUTES = 29

export async function devSignin(name: string, password: string, code: string) {
  const server = devServer()
  if (!server) throw new Refusal('needs the Quarlo server')
  if (!name.trim() || !password || !/^\d{6}$/.test(code.replace(/\s/g, '')))
    throw new Refusal('Name, password and the 6-digit code are all needed')
  const answer = await cloudRPC<{ token: string; name: string }>(server, 'ql_dev_signin', {
    p_name: name,
    p_pw: password,
    p_code: code,
  })
  session = { tok: answer.token, name: answer.name, exp: Date.now() + MINUTES * 60_000, server }
}

/** Calls a function of the company server in the name of the signed-in operator. */
export async function devRPC<Answer>(fn: string, args: object = {}): Promise<Answer> {
  const open = devSession()
  if (!open) throw new Refusal('developer session expired - sign in again')
  try {
    return await cloudRPC<Answer>(open.server, fn, { ...args, p_token: open.tok })
  } catch (error) {
    if (/developer (session expired|blocked)/.test((error as Error).message)) endSession()
    throw error
  }
}

/** Ends the session here at once, and on the server if it can be reached. */
export async function devSignout() {
  const done = devSession() && devRPC('ql_dev_signout').catch(() => {})
  endSession()
  await done
}

/** A company on the server: names and counts, and nothing that it holds. */
export interface CompanyRow {
  id: string
  name: string
  created: string
  users: number
  records: number
  last: string | null
  /** Until when its Admin allows support to read its records. */
  support: string | null
  suspended: boolean
  note: string
  layouts: LayoutSet | null
}

export const devCompanies = () => devRPC<CompanyRow[]>('ql_dev_companies')
