import { Refusal } from '../../core/access/access'
import { quietly } from '../../core/saving/cycle'
import { CLOUD } from '../../core/serverlink'
import { chooseMeta } from '../../core/store'
import type { DocLayout } from '../../printing/designed/layout'
import { devCompanies, devRPC, devSession } from './operator'

/**
 * Gives a type of documents another layout, or the usual one again, on all computers of this company. Here it counts once
 * the server has it. Layouts that were saved elsewhere meanwhile stay.
 */
export async function saveLayout(type: string, layout?: DocLayout) {
  const { on, url, cid } = CLOUD() ?? {}
  const companies = await devCompanies()
  const company = on && url === devSession()?.server.url && companies.find(({ id }) => id === cid)
  if (!company) throw new Refusal('this company is not on the server')
  const { [type]: _, ...others } = company.layouts ?? {}
  const all = layout ? { ...others, [type]: layout } : others
  const layouts = Object.keys(all).length ? all : undefined
  await devRPC('ql_dev_company_set', { p_company: cid, p_data: { layouts: layouts ?? null } })
  quietly(() => chooseMeta({ layouts }))
}
