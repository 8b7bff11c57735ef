/*
 * Turns the balances of ledgers into two tables: where they stand on a day, split by side, and how
 * they got from an opening to a closing balance over a period. Both start from figures by ledger
 * id, drop ledgers with nothing to show, and take names and groups from ledgerInfo. install
 * registers them under the keys tb and gl.
 */
import { GROUPS, GRP, ledgerInfo } from '../../books/ledgers'
import { bothSides, ledgerMoves, yearBalances } from '../../books/statements'
import type { Company } from '../../core/company'
import { halfCoin } from '../../core/money/money'
import { fdate } from '../../core/values/dates'
import { groupBy, inOrder } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import { amounts, ledgerNames, type Report, type ReportRow, toLedger, totals } from '../report'
import { OF_LEDGERS, report } from '../reports'

/** A balance on its own side. */
const sides = (balance: number) => (balance > 0 ? [balance, undefined] : [undefined, -balance])

function trialBalance(company: Company, { to }: ReportFilter): Report {
  const all = yearBalances(company, to)
  // What would be shown as 0 counts in totals all the same: they would differ without it.
  const ledgers = [...all]
    .filter(([, balance]) => Math.abs(balance) >= halfCoin(company))
    .map(([id, balance]) => ({ ...ledgerInfo(company, id), balance }))
  const grouped = groupBy(ledgers, ({ group }) => group)
  // Goes by GROUPS rather than by what was found, so that the sections keep a fixed order. A group
  // with no ledgers to show gets no heading either.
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
  const [debits, credits] = bothSides(all)
  // Sums of fractions may miss each other by a hair, so a difference below half a coin still
  // counts as even.
  const isEven = Math.abs(debits - credits) < halfCoin(company)
  return {
    title: `Trial Balance as of ${fdate(company, to)}`,
    cols: [...ledgerNames(company, 'Ledger'), ...amounts('Debit', 'Credit')],
    rows,
    foot: ['Total', debits, credits],
    note: isEven ? 'Debits equal credits ✓' : 'Debits and credits differ – check Suspense.',
  }
}

function ledgerSummary(company: Company, { from, to }: ReportFilter): Report {
  const ledgers = [...ledgerMoves(company, from, to)]
    .filter(([, { opening, dr, cr }]) => dr || cr || Math.abs(opening) >= halfCoin(company))
    .map(([id, moves]) => ({ ...ledgerInfo(company, id), ...moves }))
    .map(ledger => ({ ...ledger, group: GRP.get(ledger.group)?.n ?? '' }))
    .sort((a, b) => inOrder(a.group, b.group) || compare(a.name, b.name))
  // Debit is positive: an opening of -100 with debits of 30 and credits of 50 closes at -120.
  const rows = ledgers.map(({ id, name, group, opening, dr, cr }) => ({
    cells: [name, group, opening, dr, cr, opening + dr - cr],
    link: toLedger(id),
  }))
  // Just cells 3 and 4, the debits and credits, are added up; the signed balances around them get
  // no total.
  return {
    title: 'Ledger Summary',
    cols: [
      ...ledgerNames(company, 'Ledger', 'Group'),
      ...amounts('Opening (Dr+)', 'Debits', 'Credits', 'Closing (Dr+)'),
    ],
    rows,
    foot: totals(rows, [3, 4]),
  }
}

/**
 * One collator serves the whole sort. It is set only once the module has loaded, so ledgerSummary
 * can't run before that.
 */
const { compare } = new Intl.Collator()

export function install() {
  report({
    key: 'tb',
    group: 'Accounts',
    title: 'Trial balance',
    description: 'Debit & credit of every ledger',
    feature: 'acct',
    ...OF_LEDGERS,
    right: 'cost',
    asOf: true,
    build: trialBalance,
  })
  report({
    key: 'gl',
    group: 'Accounts',
    title: 'Ledger summary (general ledger)',
    description: 'Opening, movements and closing of every ledger',
    feature: 'acct',
    ...OF_LEDGERS,
    right: 'cost',
    build: ledgerSummary,
  })
}
