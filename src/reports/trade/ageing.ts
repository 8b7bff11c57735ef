import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { isPayable, partyList, type Side, T } from '../../core/trade/doctypes'
import { live, rate } from '../../core/trade/documents'
import { expTotals, payForExp } from '../../core/trade/expenses'
import { totalsOf } from '../../core/trade/figures'
import { amountOf, type Payment, payFor } from '../../core/trade/payments'
import { fdate } from '../../core/values/dates'
import { groupBy } from '../../core/values/values'
import { AGES, agesOn } from '../../finance/payments/dues'
import type { ReportFilter } from '../filter'
import { amounts, type Report, texts, totals } from '../report'
import { report } from '../reports'

/** What somebody still had to pay on a day, in the company's currency. */
interface Due {
  partyId?: string
  name: string
  due?: string
  left: number
}

function duesOn(company: Company, side: Side, day: string): Due[] {
  const paidBy = (payments: readonly Payment[]) => amountOf(payments.filter(({ date }) => date <= day))
  const dues: Due[] = []
  for (const doc of company.docs) {
    if (doc.date > day || T[doc.type]?.party !== side || !isPayable(doc) || !live(doc)) continue
    const left = totalsOf(company, doc).total - paidBy(payFor(company, doc))
    if (isOwed(company, Math.abs(left), doc.cur))
      dues.push({ partyId: doc.partyId, name: doc.partyName ?? '', due: doc.due, left: left * rate(company, doc) })
  }
  if (side === 's')
    for (const expense of company.expenses) {
      if (expense.date > day) continue
      const left = expTotals(company, expense).total - paidBy(payForExp(company, expense))
      const { supplierId: partyId, payee, category, due } = expense
      if (isOwed(company, Math.abs(left))) dues.push({ partyId, name: payee || category, due, left })
    }
  return dues
}

function ageing(company: Company, side: Side, day: string): Report {
  const ageOf = agesOn(day)
  const parties = groupBy(duesOn(company, side, day), ({ partyId, name }) => partyId || name)
  const rows = [...parties.values()]
    .map(dues => {
      const sums = AGES.map(() => 0)
      for (const { due, left } of dues) {
        const age = ageOf(due || day)
        sums[age] = (sums[age] ?? 0) + left
      }
      const party = byId(company[partyList(side)], dues[0]?.partyId)
      const name = party?.name || dues[0]?.name || 'Walk-in customers'
      return {
        cells: [name, ...sums, sums.reduce((total, sum) => total + sum, 0)],
        link: party && (side === 'c' ? { rep: 'stmt', party: party.id } : { rep: 'sstmt', supp: party.id }),
      }
    })
    .sort((a, b) => Number(b.cells[6]) - Number(a.cells[6]))
  const foot = totals(rows, [1, 2, 3, 4, 5, 6])
  const isCustomer = side === 'c'
  return {
    title: `${isCustomer ? 'Receivable' : 'Payable'} Aging as of ${fdate(company, day)}`,
    cols: [
      ...texts(isCustomer ? 'Customer' : 'Supplier / payee'),
      ...amounts('Not due', '1–30 days', '31–60 days', '61–90 days', '90+ days', 'Total'),
    ],
    rows,
    foot,
    chart: rows.length
      ? {
          labels: ['Not due', '1–30', '31–60', '61–90', '90+'],
          series: [{ n: 'Amount', c: isCustomer ? '#e11d48' : '#7c3aed', v: foot.slice(1, 6).map(Number) }],
        }
      : undefined,
  }
}

export function install() {
  report({
    key: 'aging',
    group: 'Receivables',
    title: 'Receivable aging',
    description: 'How long invoices are unpaid',
    asOf: true,
    build: (company, { to }: ReportFilter) => ageing(company, 'c', to),
  })
  report({
    key: 'paging',
    group: 'Purchases & payables',
    title: 'Payable aging',
    description: 'How long bills are unpaid',
    asOf: true,
    build: (company, { to }: ReportFilter) => ageing(company, 's', to),
  })
}
