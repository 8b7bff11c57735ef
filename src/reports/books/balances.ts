import { balances } from '../../books/balances'
import { GROUPS, ledgerInfo } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { fdate } from '../../core/dates'
import { curDec } from '../../core/money/money'
import { groupBy } from '../../core/values'
import type { ReportFilter } from '../filter'
import { amounts, type Report, type ReportRow, texts, toLedger, totals } from '../report'
import { report } from '../reports'

/** A balance on its own side. */
const sides = (balance: number) => (balance > 0 ? [balance, undefined] : [undefined, -balance])

function trialBalance(company: Company, { to }: ReportFilter): Report {
  // Less would be shown as 0.
  const least = 0.5 / 10 ** curDec(company)
  const ledgers = [...balances(company, undefined, to)]
    .filter(([, balance]) => Math.abs(balance) >= least)
    .map(([id, balance]) => ({ ...ledgerInfo(company, id), balance }))
  const grouped = groupBy(ledgers, ({ group }) => group)
  const rows = GROUPS.flatMap(({ id: group, n }): ReportRow[] => {
    const found = grouped.get(group) ?? []
    const head: ReportRow = { cells: [n.toUpperCase()], bold: true }
    return found.length
      ? [
          head,
          ...found.map(({ id, name, balance }) => ({ cells: [`   ${name}`, ...sides(balance)], link: toLedger(id) })),
        ]
      : []
  })
  const foot = totals(rows, [1, 2])
  const isEven = Math.abs(Number(foot[1]) - Number(foot[2])) < 0.05
  return {
    title: `Trial Balance as of ${fdate(company, to)}`,
    cols: [...texts('Ledger'), ...amounts('Debit', 'Credit')],
    rows,
    foot,
    note: isEven ? 'Debits equal credits ✓' : 'Debits and credits differ – check Suspense.',
  }
}

export function install() {
  report({
    key: 'tb',
    group: 'Accounts',
    title: 'Trial balance',
    description: 'Debit & credit of every ledger',
    feature: 'acct',
    right: 'cost',
    asOf: true,
    build: trialBalance,
  })
}
