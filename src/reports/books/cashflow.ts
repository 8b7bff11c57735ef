/*
 * Lays out the movement of money over a period: what there was, what each activity brought or
 * took, and what is left. cashFlows works out the figures; only the net of each activity is added
 * up here.
 */
import { ACTIVITIES, cashFlows } from '../../books/cashflow'
import type { Company } from '../../core/company'
import type { ReportFilter } from '../filter'
import { amounts, type Report, type ReportRow, toLedger, words } from '../report'
import { OF_LEDGERS, report } from '../reports'

function cashFlow(company: Company, { from, to }: ReportFilter): Report {
  const { opening, flows, closing } = cashFlows(company, from, to)
  const total = (name: string, amount: number): ReportRow => ({ cells: [name, amount], bold: true })
  return {
    title: 'Cash Flow Statement',
    cols: [...words('Particulars'), ...amounts('Amount')],
    rows: [
      total('Opening cash & bank', opening),
      ...ACTIVITIES.flatMap((activity): ReportRow[] => {
        // Flows keep the order in which cashFlows gave them.
        const own = flows.filter(flow => flow.activity === activity)
        const net = own.reduce((sum, { amount }) => sum + amount, 0)
        // An activity without flows still gets its heading and a net of 0. A flow leads to a
        // ledger only if it has exactly one, as a line made of several has no single place to
        // open.
        return [
          { cells: [`${activity} activities`], bold: true },
          ...own.map(({ label, amount, ledgers: [ledger, another] }) => ({
            cells: [`   ${label}`, amount],
            link: ledger && !another ? toLedger(ledger) : undefined,
          })),
          total(`Net cash from ${activity.toLowerCase()} activities`, net),
        ]
      }),
      total('Closing cash & bank', closing),
    ],
  }
}

export function install() {
  report({
    view: ['acc', ...OF_LEDGERS.view],
    key: 'cf',
    group: 'Accounts',
    title: 'Cash flow statement',
    description: 'Where money came from and where it went',
    feature: 'acct',
    build: cashFlow,
  })
}
