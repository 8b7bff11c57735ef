import { type Access, allOf, coAllowed, refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { derivedById } from '../../core/records/derived'
import { byId, put, whole } from '../../core/records/records'
import { inSteps } from '../../core/saving/steps'
import { ST } from '../../core/store'
import { partyList, type Side } from '../../core/trade/doctypes'
import { type Party, touchedParties } from '../../core/trade/parties'
import { canon, h53 } from '../../core/values/canon'
import { addDays, today } from '../../core/values/dates'
import { type Figure, num } from '../../core/values/values'
import type { ServerError } from '../link/link'
import { newSecret, ppHash } from '../link/tokens'
import { type Call, keepState, syncState } from '../sync/state'
import { ppSnap } from './snapshot'

/** The link to a party's own page. What is on that page is noted apart: it changes all the time. */
export interface PartyPortalLink {
  on: boolean
  /** Its secret part: the server knows only a hash of it. */
  t: string
  /** The last day on which it opens; empty for no end. */
  exp: string
}

declare module '../../core/trade/parties' {
  interface Party {
    portal?: PartyPortalLink
  }
}

/** What this computer last put on a party's page. */
interface Page {
  /** The hash of the link, and of the account. */
  readonly link: string
  readonly h: string
  /** ISO time; none where the server has no such link any more, or refused the account. */
  readonly at?: string
}

declare module '../../core/store' {
  interface SyncState {
    /** By the kind of the party, its company and its id: "C co1:cu5". */
    readonly pages?: Readonly<Record<string, Page>>
  }
}

const SIDES = ['c', 's'] as const

/** Whoever has the link reads all documents of the party: only who may read them himself gives them away. */
export const sharing = (side: Side): Access =>
  allOf(writing(partyList(side)), { view: side === 'c' ? 'sales' : 'purch', right: 'export' })

export const isLive = ({ portal }: Party) => Boolean(portal?.on && portal.t && !(portal.exp && portal.exp < today()))

/** What the server calls a party. */
function nameOf(company: Company, side: Side, id: string) {
  const companyId = Object.keys(ST.cos).find(id => ST.cos[id] === company)
  return { p_kind: side.toUpperCase(), p_pid: `${companyId}:${id}` }
}

const keyOf = ({ p_kind, p_pid }: ReturnType<typeof nameOf>) => `${p_kind} ${p_pid}`

/** The party behind such a name. */
export function partyBehind(kind: string, pid: string) {
  const [companyId = ''] = pid.split(':', 1)
  const company = ST.cos[companyId]
  const id = pid.slice(companyId.length + 1)
  return { companyId, company, id, party: byId(company?.[partyList(kind === 'S' ? 's' : 'c')] ?? [], id) }
}

/** What this computer last put on a party's page. */
export const pageOf = (company: Company, side: Side, id: string) =>
  syncState().pages?.[keyOf(nameOf(company, side, id))]

function keepPage(key: string, page?: Page) {
  const { [key]: _, ...pages } = syncState().pages ?? {}
  keepState({ pages: page ? { ...pages, [key]: page } : pages })
}

/** Hashes of what stands on the pages: after a change, only those of the parties that it touched are worked out. */
const hashes = (side: Side) =>
  derivedById(touchedParties, (company, id) => {
    const party = byId(company[partyList(side)], id)
    return party ? h53(canon(ppSnap(company, side, party))) : ''
  })
const hashOf = { c: hashes('c'), s: hashes('s') }

/**
 * Puts the account of a party on its page. Only whoever makes a link opens a page (`isNew`): a computer that hasn't heard
 * yet that it was switched off would bring it back. Answers whether the link opens.
 */
async function publish(
  call: Call,
  company: Company,
  side: Side,
  party: Party,
  { t, exp }: PartyPortalLink,
  isNew = false,
) {
  const name = nameOf(company, side, party.id)
  const page = { link: ppHash(t), h: hashOf[side](company, party.id) }
  const isThere = await call<boolean>('ql_party_publish', {
    ...name,
    p_link_hash: page.link,
    p_snap: ppSnap(company, side, party),
    p_expires: exp ? `${exp}T23:59:59Z` : null,
    p_known: !isNew,
  }).catch((error: ServerError) => {
    // What the server refuses, it refuses until something changes.
    if (!error.net && !error.auth) keepPage(keyOf(name), page)
    throw error
  })
  keepPage(keyOf(name), { ...page, ...(isThere && { at: new Date().toISOString() }) })
  return isThere
}

/** Changes the link of a party, as it is by now. */
const keepLink = (company: Company, side: Side, id: string, portal: PartyPortalLink, what: string) =>
  whole(company, () => {
    const party = stored(company, partyList(side), id)
    put(company, partyList(side), { ...party, portal })
    audit(company, what, party.name)
  })

const DAYS = 90

/** Makes the link of a party. One that has run out opens again; `isOther` draws another one, and the old one ends. */
export async function makeLink(
  call: Call,
  company: Company,
  side: Side,
  id: string,
  days: Figure = DAYS,
  isOther = false,
) {
  const party = stored(company, partyList(side), id)
  const valid = days === '' ? DAYS : num(days)
  const portal = {
    on: true,
    t: (!isOther && party.portal?.t) || newSecret(24),
    exp: valid > 0 ? addDays(today(), valid) : '',
  }
  await publish(call, company, side, party, portal, true)
  keepLink(company, side, id, portal, isOther ? 'Portal link replaced' : 'Portal link shared')
}

/** Switches the link of a party off, for good: the next one is another one. */
export async function endLink(call: Call, company: Company, side: Side, id: string) {
  await call('ql_party_revoke', nameOf(company, side, id))
  keepPage(keyOf(nameOf(company, side, id)))
  keepLink(company, side, id, { on: false, t: '', exp: '' }, 'Portal link switched off')
}

/** Puts the account on a party's page at once. Answers whether its link opens. */
export async function ppPublish(call: Call, company: Company, side: Side, id: string) {
  const party = stored(company, partyList(side), id)
  return party.portal !== undefined && isLive(party) && (await publish(call, company, side, party, party.portal))
}

/** How many pages a sync brings up to date. The others follow with the next one. */
const MOST = 20

/** Brings the pages up to date on which something is another than before. */
export async function renewPages(call: Call) {
  let changed = 0
  for (const side of SIDES.filter(side => !refusal(sharing(side))))
    for (const [companyId, company] of Object.entries(ST.cos)) {
      if (!coAllowed(companyId)) continue
      for await (const party of inSteps(company[partyList(side)].filter(isLive))) {
        const { portal } = party
        const page = pageOf(company, side, party.id)
        if (!portal || (page?.link === ppHash(portal.t) && page.h === hashOf[side](company, party.id))) continue
        if (changed++ === MOST) return
        await publish(call, company, side, party, portal).catch(goOn)
      }
    }
}

/** What is wrong with one page doesn't keep the others waiting. */
function goOn(error: ServerError) {
  if (error.net || error.auth) throw error
  console.warn('Party page:', error.message)
}

/** Closes pages that this computer had put there and nobody has a link to any more: their party was deleted, for one. */
export async function closePages(call: Call) {
  for (const [key, { link }] of Object.entries(syncState().pages ?? {})) {
    const [kind = '', pid = ''] = [key[0], key.slice(2)]
    const { companyId, party } = partyBehind(kind, pid)
    const isUsed = party && isLive(party) && ppHash(party.portal?.t ?? '') === link
    if (isUsed || !coAllowed(companyId) || refusal(sharing(kind === 'S' ? 's' : 'c'))) continue
    await call('ql_party_revoke', { p_kind: kind, p_pid: pid, p_link_hash: link })
    keepPage(key)
  }
}
