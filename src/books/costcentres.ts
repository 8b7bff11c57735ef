import { demand } from '../core/access/access'
import type { Company } from '../core/company'
import { derived } from '../core/records/derived'
import { choose } from '../core/records/records'
import { offeredCentres } from '../core/trade/projects'
import type { JournalEntry } from './entries'
import { journal, usedLedgers } from './journal'
import { GRP, inProfit, type LedgerInfo, ledgerInfo } from './ledgers'

/** The names of all that entries are tagged with. */
const tagged = derived((company): ReadonlySet<string> => {
  const names = new Set<string>()
  for (const { cc } of journal(company)) if (cc) names.add(cc)
  return names
})

/** The cost centres that can be chosen, and those that only records still name. */
export const costCentres = (company: Company): string[] => [
  ...new Set([...offeredCentres(company), ...tagged(company)]),
]

export interface CentreProfit {
  /** Empty for what has no cost centre. */
  name: string
  income: number
  costs: number
}

/** What a ledger of income or costs moved for a cost centre, above zero either way. */
export interface CentreMove {
  ledger: LedgerInfo
  isIncome: boolean
  amount: number
}

/** What each cost centre earned and cost in a period, by ledger. What belongs to none stands under ''. */
export function centreMoves(company: Company, from: string, to: string): ReadonlyMap<string, readonly CentreMove[]> {
  const ledgers = new Map<string, LedgerInfo>()
  for (const id of usedLedgers(company).keys()) {
    const ledger = ledgerInfo(company, id)
    if (inProfit(ledger.group)) ledgers.set(id, ledger)
  }
  const centres = new Map<string, Map<string, CentreMove>>()
  for (const { date, cc = '', lines } of journal(company)) {
    if (date < from) continue
    if (date > to) break
    let moves = centres.get(cc)
    if (!moves) {
      moves = new Map()
      centres.set(cc, moves)
    }
    for (const { a, dr, cr } of lines) {
      const ledger = ledgers.get(a)
      if (!ledger) continue
      const move = moves.get(a) ?? { ledger, isIncome: GRP.get(ledger.group)?.nat === 'I', amount: 0 }
      move.amount += move.isIncome ? cr - dr : dr - cr
      moves.set(a, move)
    }
  }
  return new Map([...centres].map(([cc, moves]) => [cc, [...moves.values()]]))
}

/** A line in the books that earned or cost something for a cost centre. */
export interface CentreLine extends CentreMove, Pick<JournalEntry, 'date' | 'ref' | 'type' | 'src'> {
  id: string
}

/** All that a cost centre earned and cost, line by line. */
export const centreLines = (company: Company, centre: string): CentreLine[] =>
  journal(company).flatMap(({ cc, lines, date, ref, type, src }, entry) =>
    (cc === centre ? lines : []).flatMap(({ a, dr, cr }, at): CentreLine[] => {
      const ledger = ledgerInfo(company, a)
      if (!inProfit(ledger.group)) return []
      const isIncome = GRP.get(ledger.group)?.nat === 'I'
      return [{ id: `${entry}.${at}`, ledger, isIncome, amount: isIncome ? cr - dr : dr - cr, date, ref, type, src }]
    }),
  )

/** What each cost centre earned and cost in a period, after what belongs to none. */
export function centreProfits(company: Company, from: string, to: string): CentreProfit[] {
  const moves = centreMoves(company, from, to)
  return ['', ...costCentres(company)].map(name => {
    const sumOf = (isIncome: boolean) =>
      (moves.get(name) ?? []).reduce((sum, move) => (move.isIncome === isIncome ? sum + move.amount : sum), 0)
    return { name, income: sumOf(true), costs: sumOf(false) }
  })
}

/** The accountant's own list, also where he may not change the settings. */
export function setCostCentres(company: Company, costCentres: string[]) {
  demand({ edit: 'books' })
  choose(company, { costCentres })
}
