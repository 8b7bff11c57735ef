import { SYS } from '../../books/ledgers'
import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { inCoins, isOwed, plain } from '../../core/money/money'
import { defaultTaxRate, rateOn } from '../../core/money/region'
import { byId, put, whole } from '../../core/records/records'
import { today } from '../../core/values/dates'
import { type Figure, gid, inPercent, num } from '../../core/values/values'
import { opsDoc } from '../../documents/once'
import { type Claim, type Contract, centreOf, claimed, mostOf } from './retention'

/** Work for a customer that is billed in stages. */
export interface ProgressContract extends Contract {
  customerId: string
  /** Percent, where that isn't the usual tax. */
  tax?: Figure
  /** The bill of quantities. */
  lines: readonly ContractLine[]
  claims: readonly ProgressClaim[]
  created: string
}

export interface ContractLine {
  id: string
  desc: string
  value: Figure
}

/** Work that was certified up to a day, and invoiced as far as it wasn't before. */
export interface ProgressClaim extends Claim {
  n: number
  /** Percent of each line that is done, by its id. */
  pct: Readonly<Record<string, number>>
  /** What all of that comes to. */
  cum: number
  /** What the claim bills of it. */
  gross: number
}

declare module '../../core/company' {
  interface Collections {
    progBills: ProgressContract
  }
}

collection('progBills', {
  one: 'Contract',
  many: 'Contracts',
  modules: 'sales',
  binds: true,
  dates: [],
  lacking: { lines: [], claims: [], releases: [] },
})

const {
  docOf: pbInvoice,
  billing,
  billed,
  held: pbHeld,
  release: pbRelease,
  install: retention,
} = claimed<ProgressContract>({
  of: 'progBills',
  key: 'pg',
  ledger: 'RET_REC',
  says: 'Retention held',
  none: 'No retention held',
  most: (_, __, claims) => Math.max(0, ...claims.map(({ cum }) => cum)),
})

export { billed as pbBilled, pbHeld, pbInvoice, pbRelease }

/** The last claim that counts: what was certified with a cancelled invoice can be certified anew. */
const lastClaim = (company: Company, contract: ProgressContract) => billing(company, contract).at(-1)

/** The value of all work that was certified. */
export const pbDone = (company: Company, contract: ProgressContract) => lastClaim(company, contract)?.cum ?? 0

/** How much of a line was certified, in percent. */
export const pbPct = (company: Company, contract: ProgressContract, lineId: string) =>
  lastClaim(company, contract)?.pct[lineId] ?? 0

export const newContract = (company: Company): ProgressContract => ({
  ...{ id: `pg${gid()}`, title: '', customerId: '', retPct: 5, tax: defaultTaxRate(company, today()), varPct: 0 },
  ...{ lines: [newLine()], value: 0, claims: [], releases: [], created: today() },
})

export const newLine = (): ContractLine => ({ id: `pl${gid()}`, desc: '', value: '' })

/** Certified work stays in the contract. */
function demandCertified(company: Company, before: ProgressContract, lines: readonly ContractLine[]) {
  for (const { id, desc, value } of before.lines) {
    const certified = inCoins(company, (num(value) * pbPct(company, before, id)) / 100)
    if (isOwed(company, certified - num(byId(lines, id)?.value)))
      throw new Refusal(`${desc}: certified work (${plain(company, certified)}) cannot be removed`)
  }
}

/** Stores a contract as somebody filled it in. */
export function pbSave(company: Company, draft: ProgressContract): ProgressContract {
  demand(writing('progBills'))
  const title = draft.title.trim()
  if (!title) throw new Refusal('Give the contract a name', { field: 'title' })
  if (!byId(company.customers, draft.customerId)) throw new Refusal('Choose a customer', { field: 'customerId' })
  if (num(draft.retPct) < 0 || num(draft.retPct) > 100) throw new Refusal('Retention: 0 to 100 %', { field: 'retPct' })
  const lines = draft.lines
    .map(({ id, desc, value }) => ({ id, desc: desc.trim(), value: inCoins(company, num(value)) }))
    .filter(({ desc, value }) => desc && value > 0)
  if (!lines.length) throw new Refusal('Add at least one bill-of-quantities line with a value', { field: 'desc' })
  const value = inCoins(
    company,
    lines.reduce((sum, line) => sum + line.value, 0),
  )
  const before = byId(company.progBills, draft.id)
  const { claims = [], releases = [] } = before ?? {}
  // Left empty, it is the usual one.
  const tax = draft.tax === '' ? undefined : draft.tax
  const contract = { ...draft, title, tax, lines, value, claims, releases }
  if (before && claims.length) {
    if (before.customerId !== draft.customerId)
      throw new Refusal('A contract with claims keeps its customer', { field: 'customerId' })
    demandCertified(company, before, lines)
    if (isOwed(company, pbDone(company, before) - mostOf(company, contract)))
      throw new Refusal('The contract value is lower than what is already certified')
  }
  whole(company, () => {
    put(company, 'progBills', contract)
    audit(company, 'Contract saved', `${title} · ${plain(company, value)}`)
  })
  return contract
}

/** What somebody certifies: how much of each line is done by now, in percent. */
export interface Certificate {
  pct: Readonly<Record<string, Figure>>
  date: string
  note: string
}

/** What a certificate comes to. */
export function pbCalc(company: Company, contract: ProgressContract, given: Certificate['pct']) {
  const pct = Object.fromEntries(
    contract.lines.map(({ id }) => [id, inPercent(given[id] ?? pbPct(company, contract, id))]),
  )
  const cum = inCoins(
    company,
    contract.lines.reduce((sum, { id, value }) => sum + (num(value) * (pct[id] ?? 0)) / 100, 0),
  )
  const before = billed(company, contract)
  const gross = inCoins(company, cum - before)
  return { pct, cum, before, gross, ret: inCoins(company, (gross * num(contract.retPct)) / 100) }
}

/** Certifies the work done, and makes the invoice for what wasn't billed of it yet. */
export function pbClaim(company: Company, id: string, { pct: given, date, note }: Certificate): ProgressClaim {
  demand(writing('progBills'))
  const contract = stored(company, 'progBills', id)
  const { title, customerId, value, retPct, tax, lines, claims } = contract
  const { before, ...work } = pbCalc(company, contract, given)
  for (const { id, desc } of lines) {
    const certified = pbPct(company, contract, id)
    if ((work.pct[id] ?? 0) < certified - 1e-9)
      throw new Refusal(`${desc}: % complete cannot go down (${certified}% certified before)`)
  }
  const { cum, gross, ret } = work
  if (!isOwed(company, gross)) throw new Refusal('Nothing more to claim – raise the % complete')
  const claim = { id: `pc${gid()}`, n: claims.length + 1, date: date || today(), note: note.trim(), ...work }
  const share = ((cum / num(value)) * 100).toFixed(1)
  const what = `${title} – progress claim ${claim.n}: work done to date ${plain(company, cum)} (${share}%)`
  const desc = `${what} less previous claims ${plain(company, before)}${claim.note && ` · ${claim.note}`}`
  whole(company, () => {
    put(company, 'progBills', { ...contract, claims: [...claims, claim] })
    opsDoc(company, 'TI', `pg${claim.id}`, {
      ...{ partyId: customerId, date: claim.date, cc: centreOf(company, contract) },
      lines: [{ desc, qty: 1, price: gross, tax: rateOn(company, tax, claim.date) }],
      notes: `Retention ${num(retPct)}% held: ${plain(company, ret)} (payable at the end of the contract)`,
    })
    audit(company, 'Progress claim', `${title} #${claim.n} · ${plain(company, gross)}`)
  })
  return claim
}

export function install() {
  SYS.RET_REC = { name: 'Retention receivable (customers)', group: 'debtors' }
  retention()
}
