import { currentUser, Refusal } from '../../core/access/access'
import { pwPolicy, pwVerify } from '../../core/access/passwords'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { CLOUD, newCid, type ServerLink } from '../../core/serverlink'
import { ST } from '../../core/store'
import { CS, cloudRPC, connect, type ServerError, setCloud, setTok } from '../link/link'
import { cloudSync } from '../sync/run'
import { meet } from '../sync/state'
import { cloudUsers, noteUsers } from './users'

export const SHORTEST_SECRET = 12

export interface Switching extends Required<Pick<ServerLink, 'url' | 'key' | 'cid'>> {
  secret: string
  password: string
}

/** The server knows people by their names: it would take only the first of these. */
function demandNames() {
  const names = ST.meta.users.map(({ name }) => name.trim().toLowerCase())
  const twice = ST.meta.users.find((_, at) => names.indexOf(names[at] ?? '') !== at)
  if (twice) throw new Refusal(`Two users are called ${twice.name}. Give one of them another name first.`)
}

async function demandSound({ url, key, secret, password }: Switching) {
  if (!/^https:\/\//i.test(url) || !key.trim())
    throw new Refusal('Fill the server URL (https://…) and key', { field: key.trim() ? 'url' : 'key' })
  if (secret.length < SHORTEST_SECRET)
    throw new Refusal(`The company secret must be ${SHORTEST_SECRET}+ characters`, { field: 'secret' })
  const weakness = pwPolicy(password)
  if (weakness) throw new Refusal(`Admin password: ${weakness}`, { field: 'password' })
  if (!(await pwVerify(password, currentUser()?.pw ?? '')))
    throw new Refusal('Enter your current Admin password (the one you log in with)', { field: 'password' })
  demandNames()
}

/**
 * Puts all companies on the company server, or gives the Admin his way back there. Answers whether the server has
 * everything by now, and whether it had been on before.
 */
export async function switchOn(company: Company, given: Switching) {
  await demandSound(given)
  const { secret, password, key } = given
  const admin = currentUser()
  const link = { url: given.url.trim().replace(/\/$/, ''), key: key.trim(), cid: given.cid.trim() || newCid() }
  const before = CLOUD()
  if (!(await connect({ ...before, ...link, on: false }))) throw new Refusal('Not allowed – nothing sent')
  const { token } = await cloudRPC<{ token: string }>(link, 'ql_setup', {
    p_company: link.cid,
    p_secret: secret,
    p_name: company.settings.name || link.cid,
    p_uid: admin?.id,
    p_admin: admin?.name,
    p_pw: password,
  }).catch(({ net, message }: ServerError) => {
    setCloud(before)
    throw new Refusal(net ? 'Could not reach the server' : `Server: ${message}`)
  })
  const { sync } = ST
  meet(link)
  // The server has never heard of them.
  if (ST.sync !== sync) noteUsers(ST.meta.users.flatMap(({ id }) => (id === admin?.id ? [] : id)))
  setTok(token)
  await cloudUsers({ ...link, on: true })
  // Not before the users are there: else the next run would begin by itself.
  setCloud({ ...before, ...link, on: true })
  const isDone = await cloudSync()
  audit(company, 'Cloud on', link.cid)
  return { isDone, why: CS.lastErr?.message ?? 'unknown error', wasOn: before?.on === true && before.cid === link.cid }
}
