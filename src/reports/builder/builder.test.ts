/*
 * Checks the report builder against the ordinary reports, then its sorting, averages and saving on
 * a company small enough to reckon by hand, and last who may see which data. Queries run through
 * `ask`, which fills in whatever a test leaves out from `FIRST`. The store and the signed-in user
 * are shared state, so each test opens its own company before it asks.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { refusal, signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { taxIn, turnover } from '../../core/trade/turnover'
import { newExpense } from '../../finance/expenses/expenses'
import { newEmployee } from '../../payroll/employees'
import { install as entries } from '../books/entries'
import { buildReport } from '../reports'
import { install as headcount } from '../staff/headcount'
import { install as stock } from '../stock/stock'
import { install as expenses } from '../trade/expenses'
import { install as items } from '../trade/items'
import { install as payments } from '../trade/payments'
import { install as purchases } from '../trade/purchases'
import { FIRST, type PivotResult, queryAccess, type ReportQuery, rbRun, saveOwn, withData } from './builder'
import { RB_DATA } from './sources'

// `buildReport` finds reports by key, so those compared below have to be registered first.
beforeAll(() => {
  for (const install of [entries, headcount, stock, expenses, items, payments, purchases]) install()
})

const ask = (company: Company, query: Partial<ReportQuery>) => rbRun(company, { ...FIRST, ...query })
/**
 * The totals cover the rows that are shown, so this is the whole figure only while `top` is empty.
 */
const whole = ({ tot }: PivotResult) => tot.reduce((sum, one) => sum + one, 0)

test.each(['AED', 'KWD'] as const)('in %s, the figures are those of the reports with the same lines', currency => {
  const company = mixedCompany(currency)
  openStore(storeWith(company))
  // The first expense lies outside the second period below and the other one in both, so a query
  // that ignored its dates would be found out.
  for (const [at, date] of ['2025-03-01', '2025-06-01'].entries()) {
    const lines = [{ desc: 'Rent', qty: 1, price: 100 + at, tax: 5 }]
    put(company, 'expenses', { ...newExpense(company), id: `e${at}`, date, payee: 'Owner', category: 'Rent', lines })
  }
  for (const period of [
    { from: '2025-01-01', to: '2027-12-31' },
    { from: '2025-05-11', to: '2025-08-20' },
  ]) {
    // Finds the total by its heading. A heading that isn't there gives `NaN`, which fails the
    // comparison below instead of passing unnoticed.
    const total = (key: string, label: string) => {
      const { cols, foot } = buildReport(company, key, period)
      return Number(foot?.[cols.findIndex(column => column.label === label)])
    }
    const { sales, purchases } = turnover(company, period)
    const taxes = (docs: typeof sales) => docs.reduce((sum, doc) => sum + taxIn(company, doc), 0)
    // The builder counts payments without their sign, so money in and money out are added here.
    // Debits equal credits, which is why the net of the ledger is 0.
    const expected: [data: string, measure: string, figure: number][] = [
      ['sales', 'net', total('itemsales', 'Sales (excl. tax)')],
      ['sales', 'qty', total('itemsales', 'Qty sold')],
      ['sales', 'tax', taxes(sales)],
      ['purch', 'net', total('purch', 'Net')],
      ['purch', 'tax', taxes(purchases)],
      ['exp', 'net', total('explist', 'Net')],
      ['exp', 'total', total('explist', 'Total')],
      ['pay', 'amount', total('payrep', 'Amount') + total('paymade', 'Amount')],
      ['gl', 'debit', total('journal', 'Debit')],
      ['gl', 'net', 0],
    ]
    for (const [data, measure, figure] of expected) {
      // Two zeros would agree without proving anything, so a figure has to be there. `net` is let
      // off for the sake of the ledger, where 0 is right.
      expect(Math.abs(figure) > 0 || measure === 'net', `${data} ${measure}`).toBe(true)
      // However the records are grouped, each falls into one row, so the total may not change. The
      // empty key puts everything into a single row.
      for (const rows of ['', ...Object.keys(RB_DATA[data]?.dims ?? {})])
        expect(whole(ask(company, { ...period, data, measure, rows })), `${data} ${measure} by ${rows}`).toBeCloseTo(
          figure,
          4,
        )
    }
  }
  // Stock is asked for without dates, because its records are the items as they stand now. The
  // value is taken from the foot by its place, so a new column before it in the stock report moves
  // it.
  const worth = buildReport(company, 'stock', { from: '2025-01-01', to: '2199-12-31' }).foot
  expect(whole(ask(company, { data: 'stock', measure: 'value', rows: 'item' }))).toBeCloseTo(Number(worth?.[9]), 4)
})

/**
 * Five lines in four documents, without tax: Amal comes to 300 − 100 = 200, Badr to 500 + 100 =
 * 600 and Cyma to 50.
 */
function small() {
  const sale = (number: string, type: string, date: string, partyName: string, ...prices: number[]) => ({
    ...{ id: number, number, type, date, partyId: '', partyName, status: 'sent' },
    lines: prices.map(price => ({ desc: `At ${price}`, qty: 1, price, tax: 0 })),
  })
  const company = newCompany({
    docs: [
      sale('1', 'TI', '2026-02-01', 'Amal', 300),
      sale('2', 'CN', '2026-02-03', 'Amal', 100),
      sale('3', 'TI', '2026-01-09', 'Badr', 500, 100),
      sale('4', 'TI', '2025-12-09', 'Cyma', 50),
    ],
  })
  openStore(storeWith(company))
  return company
}

test('rows, columns, averages and the first rows', () => {
  const company = small()
  const rows = (query: Partial<ReportQuery>) => ask(company, query).rows.map(({ k, t }) => [k, t])
  // Names are sorted by their total, the largest first; months, below, by time.
  expect(rows({})).toEqual([
    ['Badr', 600],
    ['Amal', 200],
    ['Cyma', 50],
  ])
  expect(rows({ rows: 'month' })).toEqual([
    ['2025-12', 50],
    ['2026-01', 600],
    ['2026-02', 200],
  ])
  // For months the first row means the latest one, although January has the larger total.
  expect(rows({ rows: 'month', top: 1 })).toEqual([['2026-02', 200]])
  // The filter looks for a part of the text and ignores case, so `AM` finds Amal.
  expect(rows({ from: '2026-01-01', fk: 'customer', fv: 'AM' })).toEqual([['Amal', 200]])
  // Badr's two lines average (500 + 100) / 2 = 300. The column for 2025 stays although he has
  // nothing there, and `n` still counts the five lines, not just those of the row shown.
  const top = ask(company, { top: 1, cols: 'year', agg: 'avg' })
  expect(top).toMatchObject({ cols: ['2025', '2026'], rows: [{ k: 'Badr', v: [0, 300], t: 300 }], tot: [0, 300], n: 5 })
  expect(ask(company, { agg: 'count' })).toMatchObject({ label: 'Sales (net) (count)', money: false, tot: [5] })
  // An opening balance gives the ledger an entry without a day of its own, which has to come
  // before the years as a row and as a column.
  put(company, 'accounts', { ...company.accounts[0], opening: 900 } as never)
  const booked = ask(company, { data: 'gl', measure: 'debit', rows: 'year', cols: 'year' })
  // The invoices credit 300 + 500 + 100 + 50 = 950. The credit note doesn't lower that, because it
  // is booked as a debit.
  expect(rows({ data: 'gl', measure: 'credit', rows: 'group', top: 1 })).toEqual([['Sales accounts', 950]])
  expect([booked.cols, booked.rows.map(({ k }) => k)]).toEqual(Array(2).fill(['Opening', '2025', '2026']))
  expect(ask(company, { data: 'exp', rows: 'payee' })).toMatchObject({ n: 0, rows: [], tot: [] })

  const { id } = saveOwn(company, { ...FIRST, name: 'Mine' })
  put(company, 'myReports', { ...company.myReports[0], pin: true } as never)
  // The name is trimmed before it is compared, so this replaces the first report and keeps its id
  // and its pin.
  saveOwn(company, { ...FIRST, name: ' Mine ', rows: 'item' })
  expect(company.myReports).toMatchObject([{ id, pin: true, name: 'Mine', rows: 'item' }])
  expect(() => saveOwn(company, FIRST)).toThrow('Give the report a name')
})

test('data is for those who may have the reports with the same lines', () => {
  const company = small()
  put(company, 'employees', { ...newEmployee(company), id: 'omar', name: 'Omar', basic: 1000 })
  const maySee = (access: object) => !refusal(access)
  // A function, because the answer changes with whoever is signed in when it is called.
  const staff = () => withData({ ...FIRST, data: 'staff', cols: 'month' }, maySee)
  // `customer` is no part of the staff data, so the first one, `department`, takes its place, and
  // columns and filter are cleared.
  expect(staff()).toMatchObject({ measure: 'gross', rows: 'department', cols: '', fk: '' })
  saveOwn(company, { ...staff(), name: 'Pay' })
  const user = {
    ...newUser('Custom'),
    id: 'u',
    name: 'u',
    perms: { rep: 'view', hr: 'view', payroll: 'none', stock: 'view' },
    rights: {},
  }
  chooseMeta({ login: true, users: [user as never] })
  signInAs('u')
  const may = (query: Partial<ReportQuery>) => maySee(queryAccess({ ...FIRST, ...query }))
  // Without payroll the salary measures are closed, and the first open one is the count of people.
  expect(staff()).toMatchObject({ measure: 'people' })
  // A filter on pay type is refused as well: the number of people left over would tell how they
  // are paid.
  expect([may(staff()), may({ ...staff(), measure: 'basic' }), may({ ...staff(), fk: 'payType' })]).toEqual([
    true,
    false,
    false,
  ])
  // The new query would be allowed, but the report it would replace shows pay, which this user may
  // not see.
  expect(() => saveOwn(company, { ...staff(), name: 'Pay' })).toThrow('You do not have access')
  const stocked = { data: 'stock', rows: 'item' }
  // Quantities come with the stock report, while their value takes a right to costs that this user
  // lacks.
  expect([
    may({ ...stocked, measure: 'qty' }),
    may({ ...stocked, measure: 'value' }),
    may({}),
    may({ data: 'gl' }),
  ]).toEqual([true, false, false, false])
  signInAs('')
})
