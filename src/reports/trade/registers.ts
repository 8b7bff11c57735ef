/*
 * Brings purchases and expenses into one common shape and sums them up twice, by month and by
 * payee. boughtIn does the conversion for both reports, so a change there shows in each. The
 * register by month counts returns as entries too, while the one by payee leaves them out.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { T } from '../../core/trade/doctypes'
import { expBalance } from '../../core/trade/expenses'
import { openAmount } from '../../core/trade/figures'
import { purchNet, purchValue, spendingIn, taxIn, turnover } from '../../core/trade/turnover'
import { monthEnd, monthStart, monthText } from '../../core/values/dates'
import { groupBy } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import { amounts, numbers, type Report, type ReportRow, texts, totals, words } from '../report'
import { report } from '../reports'

/** Purchases, returns and expenses of a period, in the company's currency. */
function boughtIn(company: Company, { from, to }: ReportFilter) {
  const bills = turnover(company, { from, to }).purchases.map(doc => {
    // If the supplier isn't on record, the id is empty and the name on the document is used. The
    // empty id later decides how the entry is grouped and whether it has a link.
    const { id = '', name = doc.partyName ?? '' } = byId(company.suppliers, doc.partyId) ?? {}
    const [net, tax, total] = [purchNet(company, doc), taxIn(company, doc), purchValue(company, doc)]
    // The sign of the type tells bills from returns: 50 open on a return with -1 become -50. A
    // type without one gives 0 and isn't a bill.
    const buy = T[doc.type]?.buy ?? 0
    const unpaid = buy * openAmount(company, doc)
    return { date: doc.date, supplier: id, name, net, tax, total, unpaid, isBill: buy > 0 }
  })
  // The entries of spendingIn lack the supplier and the balance, so the expense is looked up by
  // its id. If there is none, nothing counts as unpaid.
  const expenses = spendingIn(company, from, to).map(({ id: spentBy, date, payee, category, net, tax, total }) => {
    // What an employee paid is owed to him, not to the shop.
    const expense = byId(company.expenses, spentBy)
    const { id = '', name = payee || category } = byId(company.suppliers, expense?.supplierId) ?? {}
    const unpaid = expense ? expBalance(company, expense) : 0
    return { date, supplier: id, name, net, tax, total, unpaid, isBill: true }
  })
  return [...bills, ...expenses]
}

function byMonth(company: Company, filter: ReportFilter): Report {
  // The first seven characters of a date are its year and month.
  const months = groupBy(boughtIn(company, filter), ({ date }) => date.slice(0, 7))
  // sort compares the pairs as text. They begin with the month and no month occurs twice, so the
  // order is by time.
  const rows = [...months].sort().map(([month, found]): ReportRow => {
    const net = found.reduce((sum, { net }) => sum + net, 0)
    const tax = found.reduce((sum, { tax }) => sum + tax, 0)
    const total = found.reduce((sum, { total }) => sum + total, 0)
    return {
      cells: [monthText(month), found.length, net, tax, total],
      link: { rep: 'purch', from: monthStart(month), to: monthEnd(month) },
    }
  })
  return {
    title: 'Purchase & Expense Register',
    cols: [...words('Month'), ...numbers('Entries'), ...amounts('Net', 'Tax (input)', 'Total')],
    rows,
    foot: totals(rows, [1, 2, 3, 4]),
  }
}

function byPayee(company: Company, filter: ReportFilter): Report {
  const bills = boughtIn(company, filter).filter(({ isBill }) => isBill)
  // The space in front keeps a payee's name apart from the ids: somebody called 'abc' isn't merged
  // with the supplier whose id is 'abc'.
  const payees = groupBy(bills, ({ supplier, name }) => supplier || ` ${name}`)
  const rows = [...payees.values()].map((found): ReportRow => {
    const [{ supplier, name } = { supplier: '', name: '' }] = found
    const total = found.reduce((sum, { total }) => sum + total, 0)
    const unpaid = found.reduce((sum, { unpaid }) => sum + unpaid, 0)
    return {
      cells: [name, found.length, total, unpaid],
      link: supplier ? { rep: 'sstmt', supp: supplier } : undefined,
    }
  })
  // Sorts by total, largest first. The footer adds up the same rows, so their order doesn't matter
  // to it.
  return {
    title: 'Spending by Supplier / Payee',
    cols: [...texts('Supplier / payee'), ...numbers('Bills'), ...amounts('Total', 'Unpaid')],
    rows: rows.sort((a, b) => Number(b.cells[2]) - Number(a.cells[2])),
    foot: totals(rows, [1, 2, 3]),
  }
}

export function install() {
  report({
    key: 'purchreg',
    group: 'Purchases & payables',
    title: 'Purchase register (monthly)',
    description: 'Purchases and expenses of each month, with tax',
    build: byMonth,
  })
  report({
    key: 'expsupp',
    group: 'Purchases & payables',
    title: 'Expenses by supplier / payee',
    description: 'Who gets how much, and what is unpaid',
    build: byPayee,
  })
}
