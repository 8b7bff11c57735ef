import { amountIn, balances, entriesOf } from '../../books/balances'
import { ledgerInfo } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import type { Period } from '../../core/values/periods'

/** What a ledger moved by in two periods. */
export interface FluxRow {
  /** Its id. */
  k: string
  name: string
  group: string
  /** In the first period, and in the second. */
  p: number
  c: number
  ch: number
  /** Of what it moved by in the first one; none where it didn't. */
  pct?: number
}

/** The ledgers that moved otherwise in the second period than in the first, the largest change first. */
export function fluxRows(company: Company, first: Period, second: Period, min = 0): FluxRow[] {
  const [before, now] = [first, second].map(({ from, to }) => balances(company, from, to))
  const movedIn = (period: typeof now, id: string) => inCoins(company, period?.get(id) ?? 0)
  return [...new Set([...(before?.keys() ?? []), ...(now?.keys() ?? [])])]
    .map(k => {
      const { name, group } = ledgerInfo(company, k)
      const [p, c] = [movedIn(before, k), movedIn(now, k)]
      const ch = inCoins(company, c - p)
      return { k, name, group, p, c, ch, pct: p ? (100 * ch) / Math.abs(p) : undefined }
    })
    .filter(({ ch }) => ch && Math.abs(ch) >= min)
    .sort((one, other) => Math.abs(other.ch) - Math.abs(one.ch))
}

/** The largest entries of a ledger in a period. */
export const fluxWhy = (company: Company, ledger: string, { from, to }: Period) =>
  entriesOf(company, ledger)
    .filter(({ date }) => from <= date && date <= to)
    .map(entry => ({ ...entry, amount: amountIn(entry, ledger) }))
    .sort((one, other) => Math.abs(other.amount) - Math.abs(one.amount))
    .slice(0, 5)
