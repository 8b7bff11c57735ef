/*
 * Books goods used on a project and undoes such bookings. `projIssue` checks what was typed, has
 * `takeOut` work out the stock adjustments and stores them; `projReturn` deletes one of them by
 * its id. The `projId` on an adjustment ties it all together: it marks what may be returned, and
 * it picks the entries for the journal source that `install` adds.
 */
import { journalSources } from '../books/journal'
import { SYS } from '../books/ledgers'
import { goodsUsed } from '../books/stock'
import { Refusal } from '../core/access/access'
import { demandOpen } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { addRecords } from '../core/kinds/newrecords'
import { byId, remove, whole } from '../core/records/records'
import { ADJUSTMENTS } from '../core/stock/stock'
import type { Project } from '../core/trade/projects'
import { today } from '../core/values/dates'
import { type Figure, num } from '../core/values/values'
import { takeOut } from '../inventory/entries'

declare module '../core/stock/stock' {
  interface StockAdjustment {
    /** The project that it was used on. */
    projId?: string
  }
}

// The key has to equal the `kind` that `projIssue` hands to `takeOut`.
ADJUSTMENTS.proj = { name: 'Project', value: 'own' }

/** Takes goods out of stock for a project. Answers what the user is told where that has to be approved first. */
export function projIssue(
  company: Company,
  project: Project,
  itemId: string,
  given: Figure,
  day: string,
): string | undefined {
  const item = byId(company.items, itemId)
  const qty = num(given)
  // An empty day counts as today. The lock is checked for this same date, before anything is taken
  // out.
  const date = day || today()
  if (!item?.track) throw new Refusal('Pick a stock item', { field: 'itemId' })
  // Put as a negation so that NaN is refused too, which `qty <= 0` would let through.
  if (!(qty > 0)) throw new Refusal('Quantity must be above zero', { field: 'qty' })
  demandOpen(company, date)
  const { id: projId, cc, code: ref, name } = project
  const taken = takeOut(company, qty, { date, itemId, kind: 'proj', cc, projId, ref, reason: `Used on ${name}` })
  return whole(company, () => {
    audit(company, 'Stock used on project', name)
    return addRecords(company, { stockAdj: taken })
  })
}

/** Puts goods back into stock that weren't used on a project after all. */
export function projReturn(company: Company, id: string) {
  const entry = byId(company.stockAdj, id)
  // Other stock adjustments lie in the same collection. Without the test for `projId`, any of them
  // could be deleted from here by its id.
  if (!entry?.projId) throw new Refusal('This is no longer there')
  whole(company, () => {
    remove(company, 'stockAdj', id)
    audit(company, 'Stock back from project', `${entry.ref} · ${byId(company.items, entry.itemId)?.name}`)
  })
}

export function install() {
  // `goodsUsed` names this ledger by its key, so both have to change together.
  SYS.PROJ_MAT = { name: 'Materials used on projects', group: 'direxp' }
  journalSources.push(goodsUsed('PROJ_MAT', 'PRJ', ({ projId }) => Boolean(projId)))
}
