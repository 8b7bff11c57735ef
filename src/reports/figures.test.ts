/*
 * Builds a year of trading for one company in each of three currencies, then checks that reports,
 * ledger balances and the figures of the books agree. The installs run first, because the reports
 * are asked for by key. A company is filled step by step, since credits and settlements need the
 * documents and payments put there before them. The checks then read single figures out of
 * finished reports by column and row label, first for two periods and then for open balances over
 * all time.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import { accBalance, balances, bankLines, ledgerBal } from '../books/balances'
import { bsFigures, plFigures } from '../books/statements'
import type { Company } from '../core/company'
import { choose, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { applyCredit, creditable, hasCredit } from '../core/trade/crediting'
import { custBalance, suppBalance } from '../core/trade/parties'
import { payOk } from '../core/trade/payments'
import { turnover } from '../core/trade/turnover'
import { num } from '../core/values/values'
import { payItems } from '../finance/payments/allocating'
import { openItems } from '../finance/payments/openitems'
import { newEntry } from '../finance/payments/payments'
import { landable, landSave } from '../purchasing/landing'
import { install as installTaxes } from '../tax/extrataxes'
import { GST_PARTS, install as gst, isIndian, TAX_LEDGERS } from '../tax/gst'
import { install as cash } from './books/cash'
import { install as tax } from './books/taxreturn'
import { install as taxSummary } from './books/taxsummary'
import type { ReportFilter } from './filter'
import type { Report } from './report'
import { buildReport } from './reports'
import { install as stock } from './stock/stock'
import { install as ageing } from './trade/ageing'
import { install as partyBalances } from './trade/balances'
import { install as expenses } from './trade/expenses'
import { install as items } from './trade/items'
import { install as payments } from './trade/payments'
import { install as profit } from './trade/profit'
import { install as purchases } from './trade/purchases'
import { install as registers } from './trade/registers'
import { install as sales } from './trade/sales'
import { install as statements } from './trade/statements'

const installs = [
  installTaxes,
  gst,
  cash,
  tax,
  taxSummary,
  stock,
  ageing,
  partyBalances,
  expenses,
  items,
  payments,
  profit,
]
beforeAll(() => {
  for (const install of [...installs, purchases, registers, sales, statements]) install()
})

/** A year in which cheques bounced, credit notes were taken off invoices, advances were used later, and freight came on top. */
function tradingYear(currency: 'AED' | 'KWD' | 'INR'): Company {
  const company = mixedCompany(currency)
  openStore(storeWith(company))
  if (currency === 'INR') {
    choose(company, { country: 'IN', taxId: '27AAPFU0939F1ZV' })
    // Positions 0, 3, 6 and so on get the other `pos`, the rest stay as they are, so both kinds of
    // document occur in one company.
    put(
      company,
      'docs',
      company.docs.map((doc, at) => (at % 3 ? doc : { ...doc, pos: '29' })),
    )
  }
  // The filter makes its own list before the first `put`, so replacing notes doesn't disturb the
  // loop.
  for (const note of company.docs.filter(doc => hasCredit(company, doc))) {
    // Since the invoice, the currency has become dearer.
    const dearer = { ...note, rate: num(note.rate) * 1.1 }
    put(company, 'docs', dearer)
    // Only the first creditable invoice is used. A note without one stays unapplied, which the
    // balances must bear as well.
    const [invoice] = creditable(company, dearer)
    if (invoice) applyCredit(company, dearer, invoice)
  }
  // This payment names no document. It has to be stored before `payItems`, which settles the first
  // open item from the customer's account.
  put(company, 'payments', { id: 'early', partyId: 'cu0', ptype: 'c', date: '2025-02-03', amount: 9000 })
  const party = { side: 'c', partyId: 'cu0' } as const
  payItems(company, party, openItems(company, 'c', 'cu0').slice(0, 1), newEntry(company, 0), { fromAccount: true })
  // At most nine bills get freight. The amount has three decimals, which dinars can hold but
  // dirhams and rupees can't, so rounding is put to the test too.
  for (const { id: billId } of landable(company).slice(0, 9))
    landSave(company, { billId, amount: 12.345, basis: 'value', ledger: 'PURCH', note: '' })
  const cheque = company.payments.find(payment => payment.chqDate && payOk(payment))
  // A copy with the new status replaces the cheque under the same id. Without a suitable cheque
  // nothing bounces.
  if (cheque) put(company, 'payments', { ...cheque, status: 'bounced' })
  return company
}

/** Until the last cheque was cashed. */
const ALL = { from: '2025-01-01', to: '2027-12-31' }
/**
 * Starts and ends within a month, with trade before and after it, so opening balances and cut-off
 * dates matter.
 */
const SUMMER = { from: '2025-05-11', to: '2025-08-20' }

/**
 * An unknown label gives -1, and the figure read with it becomes NaN. That fails the comparison
 * instead of passing as zero.
 */
const column = ({ cols }: Report, label: string) => cols.findIndex(column => column.label === label)
const total = (report: Report, label: string) => Number(report.foot?.[column(report, label)])
/**
 * Takes the first row in which some cell equals the text exactly, so leading spaces count and '4'
 * doesn't match the number 4.
 */
const cell = (report: Report, row: string, label: string) =>
  Number(report.rows.find(({ cells }) => cells.some(cell => cell === row))?.cells[column(report, label)])

test.each(['AED', 'KWD', 'INR'] as const)('in %s, all reports agree with the ledgers and with each other', currency => {
  const company = tradingYear(currency)
  const made = (key: string, filter: Partial<ReportFilter> = ALL) => buildReport(company, key, filter)
  // The first figure is the yardstick for the others and is also held against itself, which
  // catches NaN. Five digits allow a difference below 0.000005: 100.000004 passes for 100,
  // 100.00001 doesn't.
  const compare = (name: string, ...figures: number[]) => {
    for (const figure of figures) expect(figure, name).toBeCloseTo(figures[0] as number, 5)
  }

  for (const period of [ALL, SUMMER]) {
    const ledgers = balances(company, period.from, period.to)
    // Debits are positive and credits negative, hence the minus before income and output tax
    // below. A ledger without entries counts as 0.
    const ledger = (...ids: string[]) => ids.reduce((sum, id) => sum + (ledgers.get(id) ?? 0), 0)
    // The names on the left follow the order of the keys on the right; change both together.
    const [summary, customers, suppliers, taxes] = ['sales', 'bycust', 'purch', 'vat'].map(key =>
      made(key, period),
    ) as [Report, Report, Report, Report]
    compare(
      'sales',
      -ledger('SALES', 'SHIP_INC'),
      total(summary, 'Net sales'),
      total(customers, 'Net'),
      total(made('itemsales', period), 'Sales (excl. tax)'),
      cell(made('pl', period), 'Net revenue', 'Total'),
      cell(taxes, '4', 'Amount (excl. tax)'),
    )
    compare('gross sales', total(summary, 'Gross sales'), total(customers, 'Gross sales'))
    compare('output tax', -ledger(...TAX_LEDGERS.out), cell(taxes, '4', 'VAT amount'))
    compare('input tax', ledger(...TAX_LEDGERS.in), cell(taxes, '8', 'VAT amount'))
    // Output tax is a credit and input tax a debit, so the negated sum is what is due: -(-50 + 20)
    // = 30.
    compare(
      'tax',
      -ledger(...TAX_LEDGERS.out, ...TAX_LEDGERS.in),
      cell(taxes, '9', 'VAT amount'),
      total(made('taxsum', period), 'Tax'),
    )
    if (isIndian(company))
      for (const part of GST_PARTS)
        compare(part, -ledger(`OUT_${part}`, `IN_${part}`), total(made('taxsum', period), part))
    compare(
      'purchases',
      total(suppliers, 'Net'),
      cell(taxes, '5', 'Amount (excl. tax)') + cell(taxes, '7', 'Amount (excl. tax)'),
    )
    compare('cost of goods', ledger('COGS'), total(made('itemprofit', period), 'Cost'))
    compare('expenses', total(made('expcat', period), 'Total'), total(made('explist', period), 'Net'))
    compare(
      'purchases and expenses',
      total(suppliers, 'Net') + total(made('explist', period), 'Net'),
      total(made('purchreg', period), 'Net'),
    )
    // What is neither in stock nor was sold is a purchase, too.
    // Each question has one answer, whoever is asked.
    const profit = made('pl', period)
    // Bold rows are left out of the sum, as they repeat amounts of other rows. Last cells that
    // hold text count as 0.
    compare(
      'profit',
      plFigures(company, period.from, period.to).net,
      cell(profit, 'NET PROFIT / (LOSS)', 'Total'),
      profit.rows.reduce((sum, { cells, bold }) => (bold ? sum : sum + (Number(cells.at(-1)) || 0)), 0),
    )
    compare('cost of goods', ledger('COGS'), -cell(profit, 'Cost of goods sold', 'Total'))
    const { assets, liab, pl, tot } = bsFigures(company, period.to)
    // The first two figures agree exactly when assets less `liab` equals `pl`: with 500, 420 and
    // 80, and 300 of capital and reserves, both are 380.
    compare(
      'net worth',
      tot('capital') + tot('reserves') + pl,
      assets - liab + tot('capital') + tot('reserves'),
      cell(made('fin', period), 'NET WORTH (assets − liabilities)', 'Amount'),
    )
    // The row shows costs as negative and includes what was landed, so that is taken off again:
    // -130 with 30 landed leaves 100 in the ledger.
    compare(
      'non-stock purchases',
      ledger('PURCH'),
      cell(made('pl', period), '  Non-stock purchases', 'Total') * -1 - turnover(company, period).landed,
    )
    compare('stock', ledgerBal(company, 'STOCK', period.to), total(made('stock', period), 'Value'))
    for (const { id } of company.accounts)
      compare(id, accBalance(company, id, period.to), total(made('cash', { ...period, account: id }), 'Balance'))
  }

  const ledgers = balances(company)
  // Adds up ledgers by the beginning of their ids. `some` counts a ledger once, even if several
  // beginnings fit.
  const owed = (...starts: string[]) =>
    [...ledgers].reduce((sum, [id, balance]) => (starts.some(start => id.startsWith(start)) ? sum + balance : sum), 0)
  compare('receivable', owed('C:', 'CASH_CUST'), total(made('recv'), 'Balance'))
  compare('payable', -owed('S:', 'SUSP', 'AP_EXP'), total(made('payb'), 'You owe'))
  for (const { id } of company.customers)
    compare(
      id,
      ledgerBal(company, `C:${id}`),
      custBalance(company, id),
      total(made('stmt', { ...ALL, party: id }), 'Balance'),
    )
  for (const { id } of company.suppliers)
    compare(
      id,
      -ledgerBal(company, `S:${id}`),
      suppBalance(company, id),
      total(made('sstmt', { ...ALL, supp: id }), 'Balance'),
    )
  // Bank lines from other sources than payments are skipped. Money out is negative there, so the
  // sum is receipts less payments made.
  const moved = company.accounts
    .flatMap(({ id }) => bankLines(company, id, ALL.from, ALL.to))
    .reduce((sum, { src, amt }) => (src?.k === 'pay' ? sum + amt : sum), 0)
  compare('payments', moved, total(made('payrep'), 'Amount') - total(made('paymade'), 'Amount'))
})
