/*
 * Holds the changes a user can make to fixed assets: storing, selling, undoing a sale, impairing
 * and moving them. Each function first checks the right to write assets, then the dates and
 * amounts, and only then writes the record together with its audit line. Nothing is posted from
 * here, because the journal is worked out from the stored asset. The date checks keep one order:
 * purchase first, then impairments, then the sale.
 */
import { marksWithout } from '../../books/accounting/clearing'
import { demand, Refusal } from '../../core/access/access'
import { demandOpen, locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { usualBank } from '../../core/money/accounts'
import { inCoins, money } from '../../core/money/money'
import { byId, put, whole } from '../../core/records/records'
import { fdate, p2, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { assetSchedule, type FixedAsset } from './assets'

/**
 * Only a draft for the form: it gets its id here but joins the company's assets when storeAsset
 * puts it there. The code counts the present assets, so with three of them the number is 4.
 */
export const newAsset = (company: Company): FixedAsset => ({
  id: `fa${gid()}`,
  code: `FA-${p2(company.assets.length + 1)}`,
  name: '',
  cat: 'Computers & IT',
  date: today(),
  cost: '',
  payFrom: `A:${usualBank(company)?.id}`,
  method: 'slm',
  life: 5,
  rate: 20,
  salvage: 0,
  openDep: 0,
  loc: '',
  serial: '',
  warranty: '',
  notes: '',
})

/** Stores an asset, or what was changed of one: all of its depreciation follows. */
export function storeAsset(company: Company, draft: FixedAsset, changes: Partial<FixedAsset>) {
  demand(writing('assets'))
  // Later parts win: what is stored overrides the draft, and the changes override both. For a new
  // asset nothing is stored yet, so the draft supplies the rest.
  const filled = { ...draft, ...byId(company.assets, draft.id), ...changes }
  const name = filled.name.trim()
  // Rounded to the company's coins before the check, so a cost that rounds to nothing is refused
  // too.
  const cost = inCoins(company, num(filled.cost))
  if (!name || cost <= 0) throw new Refusal('Enter the name and cost', { field: name ? 'cost' : 'name' })
  const [before, salvage] = [num(filled.openDep), num(filled.salvage)]
  if (before > cost) throw new Refusal('More was depreciated before than the asset cost', { field: 'openDep' })
  if (before < 0 || salvage < 0) throw new Refusal('The amounts can’t be below zero')
  const date = filled.date || today()
  const { disposed, impair = [] } = filled
  // Dates are ISO text, so comparing them as strings follows the calendar. An asset sold on
  // 2026-03-10 can't get a purchase date of 2026-03-15.
  if ([disposed, ...impair].some(event => event && event.date < date))
    throw new Refusal('It was sold or impaired before this purchase date')
  // Without depreciation the salvage value equals the cost, which leaves nothing to write down.
  // For other methods this is false, and spreading false adds no fields.
  const free = filled.method === 'none' && { life: 0, rate: 0, salvage: cost }
  whole(company, () => {
    put(company, 'assets', { ...filled, name, cost, date, ...free })
    audit(company, 'Fixed asset saved', name)
  })
}

/** Changes an asset that is still there. */
function change(company: Company, asset: FixedAsset, changes: Partial<FixedAsset>, what: string, detail = '') {
  whole(company, () => {
    put(company, 'assets', { ...asset, ...changes })
    audit(company, what, asset.name + detail)
  })
}

/** An asset that the company still has. */
function inUse(company: Company, id: string): FixedAsset {
  demand(writing('assets'))
  const asset = stored(company, 'assets', id)
  if (asset.disposed) throw new Refusal('This asset is already sold')
  return asset
}

export interface Disposal {
  date: string
  amount: Figure
  accountId: string
}

/** Sells an asset, or writes it off for nothing. */
export function assetDispose(company: Company, id: string, { date: day, amount, accountId }: Disposal) {
  const asset = inUse(company, id)
  const date = day || today()
  demandOpen(company, date)
  if (date < asset.date) throw new Refusal('Date is before purchase')
  // A sale may fall on the day of an impairment but not before it, otherwise the loss would hit an
  // asset that is already gone.
  const loss = asset.impair?.find(loss => loss.date > date)
  if (loss) throw new Refusal(`Date is before its impairment on ${fdate(company, loss.date)}`)
  if (num(amount) < 0) throw new Refusal('The amount can’t be below zero', { field: 'amount' })
  // An amount left empty counts as zero, which makes this a write-off.
  const disposed = { date, amount: inCoins(company, num(amount)), accountId }
  change(company, asset, { disposed }, 'Asset disposed')
}

export function assetUndispose(company: Company, id: string) {
  demand(writing('assets'))
  // Taking `disposed` out here is what undoes the sale: the remaining fields are stored as the
  // asset. The helper inUse can't serve, since it refuses whatever is sold.
  const { disposed, ...asset } = stored(company, 'assets', id)
  if (!disposed) return
  demandOpen(company, disposed.date)
  // The sale's entry goes away, so the marks kept for its part 'sale' have to go with it.
  change(company, asset, marksWithout(asset, 'sale'), 'Asset sale undone')
}

export function assetImpair(company: Company, id: string, given: { date: string; amount: Figure; why: string }) {
  const asset = inUse(company, id)
  const date = given.date || today()
  if (locked(company, date)) throw new Refusal('This date is in a closed period')
  if (date < asset.date) throw new Refusal('The date is before the asset was bought')
  const amount = inCoins(company, num(given.amount))
  if (amount <= 0) throw new Refusal('Give the impairment amount', { field: 'loss' })
  // The limit is the book value on the day of the loss, not today's. With 400 left on that day,
  // 400 is accepted and 400.01 is refused.
  const { nbv } = assetSchedule(company, asset, date)
  if (amount > nbv) throw new Refusal(`The impairment cannot be more than the book value (${money(company, nbv)})`)
  const loss = { id: `im${gid()}`, date, amount, why: given.why.trim() }
  const impair = [...(asset.impair ?? []), loss]
  change(company, asset, { impair }, 'Asset impaired', ` · ${money(company, amount)}`)
}

/** Notes where an asset is from now on, and who keeps it: nothing in the books follows from it. */
export function assetMove(company: Company, id: string, given: { date: string; to: string; keeper: string }) {
  const asset = inUse(company, id)
  const [to, keeper] = [given.to.trim(), given.keeper.trim()]
  if (!to) throw new Refusal('Give the new location', { field: 'to' })
  const move = { date: given.date || today(), from: asset.loc, to, keeper }
  const moves = [...(asset.moves ?? []), move]
  // An empty keeper leaves the present one in place; the move itself still records that none was
  // given.
  change(company, asset, { moves, loc: to, ...(keeper && { keeper }) }, 'Asset moved', ` → ${to}`)
}
