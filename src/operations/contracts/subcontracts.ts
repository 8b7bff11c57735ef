import { SYS } from '../../books/ledgers'
import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { storeRecord } from '../../core/kinds/storing'
import { inCoins, isOwed, plain } from '../../core/money/money'
import { rateOn } from '../../core/money/region'
import { byId, put, whole } from '../../core/records/records'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { opsDoc } from '../../documents/once'
import { type Claim, type Contract, centreOf, claimed, mostOf } from './retention'

/** Work that somebody else does for us. */
export interface Subcontract extends Contract {
  supplierId: string
  /** Percent, where that isn't the usual tax. */
  tax?: Figure
  claims: readonly SubcontractClaim[]
}

/** Progress of the work that was certified, and billed by a supplier bill. */
export interface SubcontractClaim extends Claim {
  /** Before tax. */
  amount: number
}

declare module '../../core/company' {
  interface Collections {
    subcons: Subcontract
  }
}
declare module '../../core/trade/parties' {
  interface Party {
    /** Until when a subcontractor's trade licence and his insurance hold. */
    licenceExp?: string
    insuranceExp?: string
  }
}

collection('subcons', {
  one: 'Subcontract',
  many: 'Subcontracts',
  modules: 'purch',
  binds: true,
  dates: [],
  lacking: { claims: [], releases: [] },
})

export const newSubcontract = (): Subcontract => ({
  ...{ id: `sc${gid()}`, title: '', supplierId: '', value: '', retPct: 10 },
  ...{ claims: [], releases: [] },
})

const {
  docOf: subconBill,
  billed: subconClaimed,
  held: subconHeld,
  withheld: subconWithheld,
  release: subconRelease,
  install: retention,
} = claimed<Subcontract>({
  of: 'subcons',
  key: 'sc',
  ledger: 'RET_PAY',
  says: 'Retention withheld',
  none: 'No retention to release',
  most: mostOf,
})

export { subconBill, subconClaimed, subconHeld, subconRelease, subconWithheld }

export const storeSubcontract = (company: Company, draft: Subcontract, changes: Partial<Subcontract>) =>
  storeRecord(company, 'subcons', draft, changes, contract => {
    const { title, supplierId, value, retPct, claims } = contract
    if (!title || num(value) <= 0) throw new Refusal('Work and value', { field: title ? 'value' : 'title' })
    if (!byId(company.suppliers, supplierId)) throw new Refusal('Choose the subcontractor', { field: 'supplierId' })
    if (num(retPct) < 0 || num(retPct) > 100) throw new Refusal('Retention: 0 to 100 %', { field: 'retPct' })
    const before = byId(company.subcons, contract.id)
    if (claims.length && before?.supplierId !== supplierId)
      throw new Refusal('A contract with claims keeps its subcontractor', { field: 'supplierId' })
    const already = subconClaimed(company, contract)
    if (isOwed(company, already - mostOf(company, contract)))
      throw new Refusal(`Work for ${plain(company, already)} was claimed already`, { field: 'value' })
  })

/** What somebody certifies of a subcontractor's work. */
export interface Certified {
  amount: Figure
  date: string
  note: string
}

/** Certifies progress, and makes the bill for it. */
export function subconClaim(company: Company, id: string, { amount: given, date, note }: Certified): SubcontractClaim {
  demand(writing('subcons'))
  const contract = stored(company, 'subcons', id)
  const { title, supplierId, retPct, value, tax, claims } = contract
  const amount = inCoins(company, num(given))
  if (amount <= 0) throw new Refusal('Enter the certified amount', { field: 'amount' })
  const already = subconClaimed(company, contract)
  if (isOwed(company, already + amount - mostOf(company, contract)))
    throw new Refusal(
      `Claims would exceed the contract value ${plain(company, value)} (already ${plain(company, already)})`,
      { field: 'amount' },
    )
  const ret = inCoins(company, (amount * num(retPct)) / 100)
  const claim = { id: `cl${gid()}`, date: date || today(), amount, note: note.trim(), ret }
  const desc = [`${title} – progress claim ${claims.length + 1}`, claim.note].filter(Boolean).join(' · ')
  whole(company, () => {
    put(company, 'subcons', { ...contract, claims: [...claims, claim] })
    opsDoc(company, 'PB', `sc${claim.id}`, {
      ...{ partyId: supplierId, date: claim.date, cc: centreOf(company, contract) },
      lines: [{ desc, qty: 1, price: amount, tax: rateOn(company, tax, claim.date) }],
      notes: `Retention ${num(retPct)}% withheld: ${plain(company, ret)}`,
    })
    audit(company, 'Subcontract claim', `${title} · ${plain(company, amount)} (retention ${plain(company, ret)})`)
  })
  return claim
}

export function install() {
  SYS.RET_PAY = { name: 'Retention payable (subcontractors)', group: 'curliab' }
  retention()
}
