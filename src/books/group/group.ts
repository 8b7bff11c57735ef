import { can, coAllowed, demand, isAdmin, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { fxRateAvg, fxRateOn } from '../../core/money/rates'
import { byId, put, whole } from '../../core/records/records'
import { chooseMeta, ST } from '../../core/store'
import { partiesOf, partyList, type Side } from '../../core/trade/doctypes'
import type { DocContent } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import type { Period } from '../../core/values/periods'

/** Companies of one owner that are also seen as one. Each keeps its own books. */
export interface GroupConfig {
  name: string
  /** The company whose currency and rates count. */
  parent: string
  /** That currency. */
  cur: string
  /** Ids of companies. */
  members: string[]
  /** Whether an invoice to one of them makes the matching bill there. */
  mirror: boolean
}

declare module '../../core/store' {
  interface StoreMeta {
    readonly group?: Readonly<GroupConfig>
  }
}
declare module '../../core/trade/parties' {
  interface Party {
    /** The company of the group that it stands for. */
    icCo?: string
  }
}

/** Without its parent, a group has no currency and no rates. */
export const GRP_CFG = () => (ST.meta.group && ST.cos[ST.meta.group.parent] ? ST.meta.group : undefined)

/** Those that are still there. */
export const grpMembers = (): string[] => (GRP_CFG()?.members ?? []).filter(id => ST.cos[id])

export const companyOf = (id: string) => ST.cos[id] as Company
export const idOf = (company: Company) => Object.keys(ST.cos).find(id => ST.cos[id] === company) ?? ''
export const coName = (id: string) => ST.cos[id]?.settings.name || id

/** Whether the group counts others of its companies at the exchange rates of this one. */
export const givesRates = (company: Company) =>
  GRP_CFG()?.parent === idOf(company) &&
  grpMembers().some(id => companyOf(id).settings.currency !== company.settings.currency)

/** Whoever sees the group sees all of its books. */
export const grpAccess = () =>
  grpMembers().length > 1 && (isAdmin() || (can('books', 'view') && grpMembers().every(coAllowed)))

/** The company of the group that a party stands for. */
export const icOf = ({ icCo }: Partial<Party> = {}): string | undefined =>
  icCo && grpMembers().includes(icCo) ? icCo : undefined

/** The same for the party of a document. */
export const icOfDoc = (company: Company, { type, partyId }: Pick<DocContent, 'type' | 'partyId'>) =>
  icOf(byId(company[partiesOf(type)], partyId))

export const ADMIN_GROUP = 'Only the Admin can set up the group'

export function saveGroup(company: Company, { name, parent, members, mirror }: Omit<GroupConfig, 'cur'>) {
  demand({ admin: ADMIN_GROUP })
  const head = ST.cos[parent]
  if (!head) throw new Refusal('Choose the parent company')
  const all = [...new Set(members.includes(parent) ? members : [parent, ...members])].filter(id => ST.cos[id])
  const group = { name: name.trim() || 'Group', parent, cur: head.settings.currency, members: all, mirror }
  chooseMeta({ group })
  audit(company, 'Group saved', `${group.name} · ${all.length} companies`)
}

/** Says which company of the group a party stands for, or that it is none of them. */
export function linkParty(companyId: string, side: Side, partyId: string, icCo: string) {
  demand({ edit: 'books' })
  if (!grpAccess()) throw new Refusal('You need access to every company of the group.')
  const company = companyOf(companyId)
  const name = partyList(side)
  const party = grpMembers().includes(companyId) && byId<Party>(company[name], partyId)
  if (!party || icCo === companyId || (icCo && !grpMembers().includes(icCo))) throw new Refusal('Record not found')
  whole(company, () => {
    const { icCo: _, ...rest } = party
    put(company, name, icCo ? { ...rest, icCo } : rest)
    const kind = side.toUpperCase()
    audit(company, 'Intercompany link', `${coName(companyId)} ${kind} → ${icCo ? coName(icCo) : 'none'}`)
  })
}

/** What one unit of a currency was worth in that of the group on a day; nothing where the parent doesn't know it. */
export function grpRateOn(currency: string, date: string): number | undefined {
  const group = GRP_CFG()
  if (!group || currency === group.cur) return 1
  return fxRateOn(companyOf(group.parent), currency, date)?.rate
}

/** The mean of what it was worth in a period. */
export function grpRateAvg(currency: string, period: Period): number | undefined {
  const group = GRP_CFG()
  return !group || currency === group.cur ? 1 : fxRateAvg(companyOf(group.parent), currency, period)
}
