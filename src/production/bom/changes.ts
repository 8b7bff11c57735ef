import { currentUser, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, stays } from '../../core/kinds/collections'
import { loadSteps } from '../../core/normalize'
import { byId, choose, grouped, put, whole } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { firstSettings } from '../../core/settings/settings'
import type { Item } from '../../core/stock/items'
import { today } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'
import { itemFinishers, itemFollowed } from '../../inventory/items/items'
import { demandNoLoop } from '../../inventory/items/parts'
import { OWN_FIELDS } from '../../inventory/items/variants'
import { demandThere, type Recipe } from './bom'
import { byOf, readBy } from './byproducts'
import { differences, nextVersion, recipeOf, versionOf } from './versions'

/** How an item is to be made once somebody else agrees. */
export interface BomChangeRequest extends Recipe {
  /** "ECO-0001" */
  no: string
  /** Who wants it: his name and id, or nothing where nobody was signed in. Older files know only the name. */
  user: string
  userId?: string
  /** ISO time. */
  at: string
}

/** What became of one. */
export interface BomChangeLogEntry {
  id: string
  no: string
  /** The id of its item. */
  item: string
  /** Who wanted it, and who decided. */
  by: string
  ok: string
  at: string
  res: 'approved' | 'rejected'
}

declare module '../../core/stock/items' {
  interface Item {
    bomPending?: BomChangeRequest
  }
}
declare module '../../core/company' {
  interface Collections {
    ecoLog: BomChangeLogEntry
  }
}
declare module '../../core/settings/settings' {
  interface Settings {
    /** Changes of bills of materials have to be approved. */
    ecoOn: boolean
  }
}
firstSettings({ ecoOn: false })

collection('ecoLog', {
  one: 'Engineering change',
  many: 'Engineering changes',
  modules: 'stock',
  unbooked: true,
  apart: true,
  dates: [],
})

/** The items with a change that waits. */
export const waitingChanges = recordsThat('items', ({ bomPending }) => bomPending)

/** Numbers go on from all that was decided and all that waits. */
function nextNumber(company: Company): string {
  const known = [...company.ecoLog, ...waitingChanges(company).flatMap(({ bomPending }) => bomPending ?? [])]
  const last = known.reduce((last, { no }) => Math.max(last, num(no.slice(4))), 0)
  return `ECO-${String(last + 1).padStart(4, '0')}`
}

/** Whatever changes how an item is made passes here: it waits for an approval, or becomes the next version. */
function finish(company: Company, item: Item, previous?: Item) {
  const { bomWhy: note = '' } = item
  delete item.bomWhy
  if (!previous) return
  const [before, now] = [recipeOf(previous), recipeOf(item)]
  const changed = differences(before, now)
  if (company.settings.ecoOn && (changed.bom || changed.by) && (before.bom.length || before.route.length)) {
    const { name = '', id } = currentUser() ?? {}
    const lot = num(now.lot) === num(before.lot) ? undefined : now.lot
    const no = nextNumber(company)
    item.bomPending = { ...now, lot, note, no, user: name, userId: id, at: new Date().toISOString() }
    const { bom, route, byProducts } = previous
    Object.assign(item, { bom, route, byProducts, lot: before.lot })
  } else if (changed.bom && before.bom.length) Object.assign(item, nextVersion(previous, note))
  else if (note) item.bomNote = note
}

function follow(company: Company, item: Item, previous: Item): string | undefined {
  const { name, bomPending: wanted, bomNote } = item
  if (wanted && wanted.no !== previous.bomPending?.no) {
    audit(company, 'ECO raised', `${name} ${wanted.no}`)
    return `${wanted.no}: the BOM change waits for approval (Production → Engineering changes)`
  }
  if (versionOf(item) !== versionOf(previous))
    audit(company, 'BOM version', [`${name} v${versionOf(item)}`, bomNote].filter(Boolean).join(' · '))
}

/** Whether the signed-in user wants a change himself: somebody else has to agree to it. */
export function isMine({ user, userId }: BomChangeRequest): boolean {
  const me = currentUser()
  return me !== undefined && (userId ? userId === me.id : user === me.name)
}

/** Makes an item as somebody wanted it. Answers it, or nothing where nothing waits any more. */
export function ecoApprove(company: Company, itemId: string): Item | undefined {
  const item = byId(company.items, itemId)
  const wanted = item?.bomPending
  if (!wanted) return
  if (isMine(wanted)) throw new Refusal('Someone else must approve a change you raised')
  const { no, user, note, bom, route, by = [], lot = item.lot } = wanted
  const { name: approver } = currentUser() ?? {}
  const why = [note, `${no} approved${approver ? ` by ${approver}` : ''}`].filter(Boolean).join(' · ')
  // Others may have changed since.
  demandThere(company, wanted, no)
  const byProducts = readBy(company, item, by)
  const next = { ...item, ...nextVersion(item, why, user), bom: [...bom], route: [...route], byProducts, lot }
  demandNoLoop(company, next)
  decide(company, next, wanted, 'approved', ` → v${next.bomV}`)
  return next
}

/** Drops a change. Its item stays as it is. */
export function ecoReject(company: Company, itemId: string) {
  const item = byId(company.items, itemId)
  if (item?.bomPending) decide(company, item, item.bomPending, 'rejected')
}

function decide(
  company: Company,
  { bomPending: _, ...item }: Item,
  { no, user }: BomChangeRequest,
  res: BomChangeLogEntry['res'],
  told = '',
) {
  const ok = currentUser()?.name ?? ''
  whole(company, () => {
    put(company, 'items', item)
    put(company, 'ecoLog', { id: `eco${gid()}`, no, item: item.id, by: user, ok, at: today(), res })
    audit(company, `ECO ${res}`, `${item.name} ${no}${told}`)
  })
}

/** Items that come out beside this one, or that a change of it names. */
const naming = grouped((item: Item) =>
  [...byOf(item), ...(item.bomPending?.bom ?? []), ...(item.bomPending?.by ?? [])].map(({ itemId }) => itemId),
)
stays('items', ({ items }, { id, name }) => {
  const [user] = naming(items, id)
  return (
    user && `${name} is in the bill of materials of ${user.name}, or in a change that waits. Take it out there first.`
  )
})

/** Older files hold the decisions in the settings. */
function readLog(company: Company) {
  const { ecoLog: old = [] } = company.settings as { ecoLog?: Omit<BomChangeLogEntry, 'id'>[] }
  if (!old.length) return
  put(
    company,
    'ecoLog',
    old.map(entry => ({ ...entry, id: entry.no })),
  )
  choose(company, { ecoLog: undefined } as object)
}

export function install() {
  OWN_FIELDS.push('bomV', 'bomNote', 'bomHist', 'bomPending')
  itemFinishers.push(finish)
  itemFollowed.push(follow)
  loadSteps.push(readLog)
}
