import { demand } from '../core/access/access'
import type { Company } from '../core/company'
import { derived } from '../core/records/derived'
import { choose } from '../core/records/records'
import { journal, usedLedgers } from './journal'
import { GRP, ledgerInfo } from './ledgers'

/** The names of all that entries are tagged with. */
const tagged = derived((company): ReadonlySet<string> => {
  const names = new Set<string>()
  for (const { cc } of journal(company)) if (cc) names.add(cc)
  return names
})

/** The company's cost centres, and those that only its records still name. */
export const costCentres = (company: Company): string[] => [
  ...new Set([...company.settings.costCentres, ...tagged(company)]),
]

export interface CentreProfit {
  /** Empty for what has no cost centre. */
  name: string
  income: number
  costs: number
}

/** What each cost centre earned and cost in a period, after what belongs to none. */
export function centreProfits(company: Company, from: string, to: string): CentreProfit[] {
  const natures = new Map<string, string | undefined>()
  for (const id of usedLedgers(company).keys()) natures.set(id, GRP.get(ledgerInfo(company, id).group)?.nat)
  const profits = new Map(['', ...costCentres(company)].map(name => [name, { name, income: 0, costs: 0 }]))
  for (const { date, cc = '', lines } of journal(company)) {
    const profit = profits.get(cc)
    if (!profit || date < from) continue
    if (date > to) break
    for (const { a, dr, cr } of lines) {
      const nature = natures.get(a)
      if (nature === 'I') profit.income += cr - dr
      if (nature === 'E') profit.costs += dr - cr
    }
  }
  return [...profits.values()]
}

/** The accountant's own list, also where he may not change the settings. */
export function setCostCentres(company: Company, costCentres: string[]) {
  demand({ edit: 'books' })
  choose(company, { costCentres })
}
