import type { Company } from '../../core/company'
import { curDec, moneyRound } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { p2 } from '../../core/values/dates'
import { groupBy } from '../../core/values/values'
import { type AccountGroup, GROUPS, type LedgerInfo } from '../ledgers'
import { yearBalances } from '../statements'
import { everyLedger } from '../years'

/** What ledgers are by nature, under the digits that their codes begin with. */
const NATURES = {
  A: 'Assets',
  L: 'Liabilities',
  Q: 'Equity (capital & reserves)',
  I: 'Income',
  E: 'Expenses',
}

export interface ChartLedger extends LedgerInfo {
  code: string
  /** What kind of record it comes with. */
  kind: string
  balance: number
}

export interface ChartGroup extends AccountGroup {
  code: string
  ledgers: ChartLedger[]
  balance: number
}

export interface ChartNature {
  code: string
  name: string
  groups: ChartGroup[]
  balance: number
}

const KINDS: Partial<Record<string, string>> = {
  'A:': 'Cash / bank',
  'C:': 'Customer',
  'S:': 'Supplier',
  'E:': 'Employee',
  'X:': 'Expense category',
}

const natureOf = ({ id, nat }: AccountGroup) => (id === 'capital' || id === 'reserves' ? 'Q' : nat)
const two = (at: number) => p2(at + 1)

/** Every ledger under its group and nature, with its balance at the end of a day: debit above zero. */
export const chart = derivedFor((company: Company, day: string): readonly ChartNature[] => {
  const decimals = curDec(company)
  const all = yearBalances(company, day)
  const grouped = groupBy(everyLedger(company), ({ group }) => group)
  // Parts of coins count in sums: without them, both sides of the books would differ.
  const sum = (ledgers: readonly LedgerInfo[]) =>
    moneyRound(
      ledgers.reduce((total, { id }) => total + (all.get(id) ?? 0), 0),
      decimals,
    )

  function groupAt(group: AccountGroup, code: string): ChartGroup {
    const ledgers = (grouped.get(group.id) ?? []).map((ledger, at) => {
      const own = byId(company.ledgers, ledger.id)
      return {
        ...ledger,
        code: own?.code || `${code}-${String(at + 1).padStart(3, '0')}`,
        kind: own ? 'Own ledger' : (KINDS[ledger.id.slice(0, 2)] ?? 'System'),
        balance: moneyRound(all.get(ledger.id) ?? 0, decimals),
      }
    })
    return { ...group, code, ledgers, balance: sum(ledgers) }
  }

  return Object.entries(NATURES).map(([nature, name], at) => {
    const groups = GROUPS.filter(group => natureOf(group) === nature).map((group, place) =>
      groupAt(group, `${at + 1}-${two(place)}`),
    )
    return { code: String(at + 1), name, groups, balance: sum(groups.flatMap(({ ledgers }) => ledgers)) }
  })
})
