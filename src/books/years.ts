import { derived } from '../core/records/derived'
import { fyRange } from '../core/values/periods'
import { groupBy } from '../core/values/values'
import { bookMonths, usedLedgers } from './journal'
import { allLedgers, inGroups, inProfit, type LedgerInfo, ledgerInfo, RETAINED } from './ledgers'

// Income and expenses begin each financial year with nothing, and what was earned stands under reserves from then on. No
// entry says so, and no balance in the books: whoever shows ledgers puts it in between their years.

export interface NewYear {
  /** Its first day. */
  date: string
  /** What it changes in each ledger before anything else happens: debit above zero. */
  changes: ReadonlyMap<string, number>
}

/** The years after those in which something was earned or spent. */
export const newYears = derived((company): readonly NewYear[] => {
  /** Whether a ledger begins each year with nothing. */
  const yearly = new Map([...usedLedgers(company).keys()].map(id => [id, inProfit(ledgerInfo(company, id).group)]))
  const years = groupBy(bookMonths(company), ([month]) => fyRange(company, `${month}-01`, 1).from)
  return [...years].map(([date, months]) => {
    const changes = new Map<string, number>()
    let earned = 0
    for (const [, { ledgers }] of months)
      for (const [id, { dr, cr }] of ledgers) {
        if (!yearly.get(id)) continue
        changes.set(id, (changes.get(id) ?? 0) + cr - dr)
        earned += dr - cr
      }
    if (changes.size) changes.set(RETAINED, earned)
    return { date, changes }
  })
})

/** Every ledger that can be chosen or has a balance, such as that of a category which is gone. */
export const everyLedger = derived((company): readonly LedgerInfo[] => {
  const retained = newYears(company).some(({ changes }) => changes.size) ? [RETAINED] : []
  const offered = allLedgers(company).map(({ id }) => id)
  return inGroups(company, new Set([...offered, ...usedLedgers(company).keys(), ...retained]))
})
