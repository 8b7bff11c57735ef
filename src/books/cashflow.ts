import type { Company } from '../core/company'
import { journal, usedLedgers } from './journal'
import { GRP, ledgerInfo, SYS } from './ledgers'

export const ACTIVITIES = ['Operating', 'Investing', 'Financing'] as const
type Activity = (typeof ACTIVITIES)[number]

/** What moved money, in words; the others are called as their group. */
const MOVED: Record<string, string> = {
  debtors: 'Received from customers',
  creditors: 'Paid to suppliers',
  emp: 'Paid to employees',
  duties: 'Tax paid / refunded',
  indexp: 'Expenses paid',
  direxp: 'Expenses paid',
  purch: 'Expenses paid',
  curliab: 'Expenses payable settled',
  capital: 'Owner capital / drawings',
  loans: 'Loans',
  fixed: 'Fixed assets',
}

const ACTIVITY: Record<string, Activity> = {
  fixed: 'Investing',
  deposits: 'Investing',
  capital: 'Financing',
  loans: 'Financing',
  reserves: 'Financing',
}

export interface CashFlow {
  label: string
  activity: Activity
  /** Below zero money went out. */
  amount: number
  /** Where the other side was booked. */
  ledgers: ReadonlySet<string>
}

export interface CashFlows {
  opening: number
  flows: CashFlow[]
  closing: number
}

/** Where the money of a period came from and went to. Money is what the balance sheet has as cash and at banks. */
export function cashFlows(company: Company, from: string, to: string): CashFlows {
  const flows = new Map<string, CashFlow & { ledgers: Set<string> }>()
  function flowOf(ledger: string) {
    const group = SYS[ledger]?.moves ?? ledgerInfo(company, ledger).group
    if (group === 'cash' || group === 'bank') return
    const label = MOVED[group] ?? GRP.get(group)?.n ?? ''
    const flow = flows.get(label) ?? { label, activity: ACTIVITY[group] ?? 'Operating', amount: 0, ledgers: new Set() }
    flows.set(label, flow)
    return flow
  }
  /** What each ledger belongs to; nothing for those of money. */
  const flowBy = new Map([...usedLedgers(company).keys()].map(id => [id, flowOf(id)]))

  let [opening, closing] = [0, 0]
  for (const { date, lines } of journal(company)) {
    if (date > to) break
    const moved = lines.reduce((sum, { a, dr, cr }) => (flowBy.get(a) ? sum : sum + dr - cr), 0)
    closing += moved
    if (date < from) opening += moved
    // Else it went from one account to another, or no money moved.
    else if (Math.abs(moved) > 1e-6)
      for (const { a, dr, cr } of lines) {
        const flow = flowBy.get(a)
        flow?.ledgers.add(a)
        if (flow) flow.amount += cr - dr
      }
  }
  return { opening, flows: [...flows.values()].filter(({ ledgers }) => ledgers.size), closing }
}
