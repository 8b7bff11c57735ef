import { Refusal } from '../../core/access/access'
import { quietly } from '../../core/saving/cycle'
import { CLOUD } from '../../core/serverlink'
import { chooseMeta } from '../../core/store'
import type { LayoutSet } from '../../printing/designed/layout'
import { devCompanies, devRPC, devSession } from './operator'

/** Gives the layouts to all computers of the company that this one belongs to. Here they count once the server has them. */
export async function laySaveAll(layouts: LayoutSet) {
  const { on, url, cid } = CLOUD() ?? {}
  const companies = await devCompanies()
  const isThere = on && url === devSession()?.server.url && companies.some(({ id }) => id === cid)
  if (!isThere) throw new Refusal('this company is not on the server')
  const isEmpty = !Object.keys(layouts).length
  await devRPC('ql_dev_company_set', { p_company: cid, p_data: { layouts: isEmpty ? null : layouts } })
  quietly(() => chooseMeta({ layouts: isEmpty ? undefined : layouts }))
}
