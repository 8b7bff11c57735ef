/*
 * Gathers documents, expenses, payments and stock adjustments of a period into one list by date.
 * Each source is turned into rows with the same five cells, which is what allows them to be joined
 * and sorted together. A new source has to keep to that order of cells, with the date first.
 */
import type { Company } from '../../core/company'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { hasPrices, typeName } from '../../core/trade/doctypes'
import { live } from '../../core/trade/documents'
import { baseTotalOf } from '../../core/trade/figures'
import { purposeOf } from '../../core/trade/payments'
import { datedIn, spendingIn } from '../../core/trade/turnover'
import { inOrder, num } from '../../core/values/values'
import { moneyMoved } from '../../finance/payments/payments'
import type { ReportFilter } from '../filter'
import { amounts, codes, dates, type Report, type ReportRow, texts, words } from '../report'
import { report } from '../reports'

/** All that was done on each day. */
function dayBook(company: Company, filter: ReportFilter): Report {
  const { from, to } = filter
  const documents = datedIn(company.docs, from, to)
    .filter(doc => hasPrices(doc) && live(doc))
    .map((doc): ReportRow => {
      const { id, date, number, type, partyName } = doc
      const cells = [date, number, typeName(company, type), partyName, baseTotalOf(company, doc)]
      return { cells, link: { of: 'docs', id } }
    })
  // `of` comes with each entry instead of being fixed, as spending isn't kept in one collection
  // only. The link then opens the right kind of record.
  const expenses = spendingIn(company, from, to).map(
    ({ of, id, date, number, category, payee, total }): ReportRow => ({
      cells: [date, number, `Expense · ${category}`, payee, total],
      link: { of, id },
    }),
  )
  // The sign of the amount only chooses the wording: −250 becomes "Payment made" with 250.
  const payments = moneyMoved(company, filter).map(({ payment, amount }): ReportRow => {
    const { number, party } = purposeOf(company, payment)
    const entry = amount > 0 ? 'Payment received' : 'Payment made'
    return {
      cells: [payment.date, number, entry, party, Math.abs(amount)],
      link: { of: 'payments', id: payment.id },
    }
  })
  // A plus sign is put before quantities above zero, to tell additions from removals. The amount
  // stays undefined, since no value is worked out for an adjustment.
  const adjustments = datedIn(company.stockAdj, from, to).map(({ id, date, qty, itemId }): ReportRow => {
    const entry = `Stock adjustment (${num(qty) > 0 ? '+' : ''}${qfmt(company, qty)})`
    return {
      cells: [date, 'ADJ', entry, byId(company.items, itemId)?.name, undefined],
      link: { of: 'stockAdj', id },
    }
  })
  // Sorting is stable, so entries of the same day stay in the order in which the lists are joined:
  // documents, expenses, payments, adjustments.
  return {
    title: 'Day Book',
    cols: [...dates('Date'), ...codes('Ref'), ...words('Entry'), ...texts('Party / item'), ...amounts('Amount')],
    rows: [...documents, ...expenses, ...payments, ...adjustments].sort((a, b) =>
      inOrder(String(a.cells[0]), String(b.cells[0])),
    ),
  }
}

export function install() {
  report({
    key: 'day',
    group: 'Accounts',
    title: 'Day book (documents)',
    description: 'Documents, expenses, payments and stock, day by day',
    build: dayBook,
  })
}
