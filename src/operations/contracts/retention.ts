import { credit, debit, type JournalSource } from '../../books/entries'
import { journalSources } from '../../books/journal'
import { partyLedger } from '../../books/trade'
import { demand, Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { stays, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { inCoins, isOwed, plain } from '../../core/money/money'
import { differences } from '../../core/records/lists'
import { byId, changeGuards, grouped, put, whole } from '../../core/records/records'
import { isQuiet } from '../../core/saving/cycle'
import { type Doc, live } from '../../core/trade/documents'
import { lineNet } from '../../core/trade/figures'
import { type Held, heldBack } from '../../core/trade/held'
import { today } from '../../core/values/dates'
import { type Figure, gid, groupBy, inOrder, num } from '../../core/values/values'
import { billedOn } from '../../documents/billing'
import { opsId } from '../../documents/once'

// Work under a contract is billed step by step. Of each claim, a part is held back until the work is accepted.

export interface Claim {
  id: string
  date: string
  note: string
  /** Retention: what is held back of it, before tax. */
  ret: number
}

export interface Release {
  id: string
  date: string
  amount: number
}

/** What contracts have in common, whoever does the work. */
export interface Contract {
  id: string
  title: string
  /** Percent of each claim that is held back. */
  retPct: Figure
  /** Percent by which the work may come to more than its value. */
  varPct?: Figure
  value: Figure
  /** The project that it belongs to: what is billed has its cost centre. */
  projectId?: string
  claims: readonly Claim[]
  releases: readonly Release[]
}

/** The most that claims may come to. Half a coin is no reason to refuse one. */
export const mostOf = (company: Company, { value, varPct }: Pick<Contract, 'value' | 'varPct'>) =>
  inCoins(company, num(value) * (1 + num(varPct) / 100))

/** The cost centre of what is billed for a contract. */
export const centreOf = ({ projects }: Company, { projectId }: Contract) => byId(projects, projectId)?.cc ?? ''

interface Claimed<Row extends Contract> {
  of: 'subcons' | 'progBills'
  /** Begins the keys of the documents that bill the claims. */
  key: string
  /** Where retention is booked, and what entries call it when it begins. */
  ledger: string
  says: string
  /** What the user is told when there is nothing to release. */
  none: string
  /** What all claims together may bill: no more work than was done, or may be done. */
  most: (company: Company, contract: Row, claims: Row['claims']) => number
}

/** What can be asked of a kind of contracts, and done with it. */
export function claimed<Row extends Contract>({ of, key, ledger, says, none, most }: Claimed<Row>) {
  const all = (company: Company) => company[of] as unknown as readonly Row[]
  const docOf = (company: Company, { id }: Claim) => billedOn(company, key + id)
  /** The claims that bill something: work that was on a cancelled, rejected or deleted document can be claimed again. */
  const billing = (company: Company, { claims }: Row): Row['claims'][number][] =>
    claims.filter(claim => docOf(company, claim))
  /** What their documents come to, before tax: somebody may have corrected one. */
  function billed(company: Company, { claims }: Row, upto?: string) {
    let total = 0
    for (const claim of claims) {
      const doc = docOf(company, claim)
      if (!doc || (upto && doc.date > upto)) continue
      for (const line of doc.lines) if (line.bills?.includes(key + claim.id)) total += lineNet(company, doc, line)
    }
    return inCoins(company, total)
  }

  /** What was held back and released, by document. A release frees the oldest claims, as far as they were there. */
  function moves(company: Company, { claims, releases }: Row): (Held & { doc: Doc })[] {
    const held = claims
      .flatMap(claim => {
        const doc = docOf(company, claim)
        return doc && live(doc) && claim.ret > 0 ? { doc, docId: doc.id, date: doc.date, amount: claim.ret } : []
      })
      .sort((a, b) => inOrder(a.date, b.date))
    const left = new Map(held.map(({ docId, amount }) => [docId, amount]))
    const released = releases
      .toSorted((a, b) => inOrder(a.date, b.date))
      .flatMap(({ date, amount }) => {
        let rest = amount
        return held.flatMap(({ doc, docId }) => {
          const part = doc.date > date ? 0 : Math.min(left.get(docId) ?? 0, rest)
          left.set(docId, inCoins(company, (left.get(docId) ?? 0) - part))
          rest = inCoins(company, rest - part)
          return part ? { doc, docId, date, amount: -part } : []
        })
      })
    return [...held, ...released]
  }

  /** Retention that is held now, or was on a day. */
  const held = (company: Company, contract: Row, upto?: string) =>
    inCoins(
      company,
      moves(company, contract).reduce((sum, { date, amount }) => (upto && date > upto ? sum : sum + amount), 0),
    )

  /** All that was held back of claims that count, released or not. */
  const withheld = (company: Company, contract: Row) =>
    moves(company, contract).reduce((sum, { amount }) => sum + Math.max(amount, 0), 0)

  /** Lets go of retention, all of it where no amount is given. Answers how much. */
  function release(company: Company, id: string, date = today(), given?: Figure): number {
    demand(writing(of))
    demandOpen(company, date)
    const contract = stored(company, of, id) as unknown as Row
    const free = Math.min(held(company, contract), held(company, contract, date))
    if (!isOwed(company, free)) throw new Refusal(none)
    const amount = given === undefined || given === '' ? free : inCoins(company, num(given))
    if (amount <= 0 || isOwed(company, amount - free))
      throw new Refusal(`Release between 0 and ${plain(company, free)}`, { field: 'amount' })
    const releases = [...contract.releases, { id: `pr${gid()}`, date, amount }]
    whole(company, () => {
      put(company, of, { ...contract, releases } as never)
      audit(company, 'Retention released', `${contract.title} · ${plain(company, amount)}`)
    })
    return amount
  }

  const entries: JournalSource = (company, post) => {
    for (const contract of all(company)) {
      const { title } = contract
      const found = moves(company, contract)
      const linesOf = ({ doc, amount }: (typeof found)[number]) => {
        // What we hold back of a bill, we still have.
        const worth = of === 'subcons' ? -amount : amount
        return [debit(ledger, worth), credit(partyLedger(company, doc), worth)]
      }
      for (const move of found.filter(({ amount }) => amount > 0))
        post({
          ...{ date: move.date, ref: move.doc.number, type: 'Retention', narr: `${says} · ${title}` },
          lines: linesOf(move),
        })
      const released = found.filter(({ amount }) => amount < 0)
      for (const [date, parts] of groupBy(released, ({ date }) => date))
        post({
          ...{ date, ref: title, type: 'Retention', narr: `Retention released · ${title}` },
          lines: parts.flatMap(linesOf),
        })
    }
  }

  const docs = ({ claims }: Pick<Row, 'claims'>) => claims.map(({ id }) => opsId(key + id))
  const withDoc = grouped((contract: Row) => docs(contract))

  /** A document that comes back may bill what was claimed again meanwhile, and so may a corrected one. */
  function billOnce(company: Company, before: Company) {
    if (isQuiet()) return
    for (const { id } of differences(before.docs, company.docs)) {
      for (const contract of withDoc(all(company), id)) {
        const over = (each: Company) => billed(each, contract) - most(each, contract, billing(each, contract))
        if (isOwed(company, over(company)) && over(company) > over(before))
          throw new Refusal(
            `With ${byId(company.docs, id)?.number}, more would be billed than the work of “${contract.title}” comes to`,
          )
      }
    }
  }

  return {
    docOf,
    billing,
    billed,
    held,
    withheld,
    release,
    install() {
      stays(of, (_, { claims }) => (claims.length ? 'A contract with claims has to stay' : undefined))
      heldBack.push({
        of,
        docs: contract => docs(contract as unknown as Row),
        held: (company, contract) => moves(company, contract as unknown as Row),
      })
      journalSources.push(entries)
      changeGuards.push(billOnce)
    },
  }
}
