/*
 * Checks how the journal, the ledger balances and the statements follow from a company's records.
 * Each test puts small made-up records into a new company and compares the outcome with figures
 * that can be worked out by hand. The table of cases looks at the entries that single records
 * make. The tests after it change records, applied credit notes, periods or settings, and look at
 * what the books say then.
 */
import { expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { choose, put, remove } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import type { Doc, DocLine } from '../core/trade/documents'
import { custBalance } from '../core/trade/parties'
import { docBalance } from '../core/trade/payments'
import { r2 } from '../core/values/values'
import { accBalance, balances, bankLines, ledgerBal, srcRec } from './balances'
import { journal, journalSources } from './journal'
import { allLedgers, ledgerInfo } from './ledgers'
import { bsFigures, ledgerRows, plFigures } from './statements'

/**
 * Nearly all records share this day, so entries can leave it out and a date in an expected line
 * means that the journal chose another one.
 */
const date = '2026-05-10'
/**
 * The opening stock is worth 100 × 4 = 400, and ten sold pens cost 40.
 */
const pen = { id: 'pen', name: 'Pen', track: true, cost: 4, openQty: 100 }
/**
 * The id is the type, so a payment can name its document as TI or CN, and a second document of the
 * same type needs an id of its own. The usual line is 10 × 6 = 60 plus 5% tax, 63 in all, which is
 * also what the payment below pays. Lines given in the last argument replace the usual one
 * altogether.
 */
const doc = (type: string, partyId: string, line: Partial<DocLine>, more: Partial<Doc> = {}): Doc => ({
  id: type,
  type,
  number: `${type}-1`,
  date,
  partyId,
  partyName: 'Amal',
  lines: [{ itemId: 'pen', qty: 10, price: 6, tax: 5, ...line }],
  ...more,
})
/**
 * Only these two exist. Any other id in a document or payment stands for a party that is gone.
 */
const people = { customers: [{ id: 'cu', name: 'Amal' }], suppliers: [{ id: 'su', name: 'Badr' }] }

/** All entries but the openings: type, reference, date where it isn't the usual one, and the lines. */
const entries = (company: Company) =>
  journal(company)
    .filter(({ type }) => type !== 'Opening')
    .map(entry => {
      // One signed number for each line: debits are positive, credits negative. Rounding to four
      // places hides the remainders of floating point, and Number drops the zeros at the end, so
      // 2.7000 reads 2.7.
      const lines = entry.lines.map(({ a, dr, cr }) => `${a} ${Number((dr - cr).toFixed(4))}`)
      return [entry.type, entry.ref, ...(entry.date === date ? [] : [entry.date]), ...lines].join(', ')
    })

const paid = { id: 'p', date, amount: 63 }
const adjusted = { id: 'a', date, itemId: 'pen' }
/**
 * No account is named, so the salary is expected to come out of acCash.
 */
const staff = { id: 'x', empId: 'em', date, amount: 90, accountId: '', note: '' }
const voucher = {
  id: 'v',
  type: 'JV' as const,
  number: 'JV-1',
  date,
  narr: 'Rent',
  cc: '',
  lines: [
    { acc: 'X:Rent', dr: 70, cr: 0 },
    { acc: 'AP_EXP', dr: 0, cr: 70 },
  ],
}

// In dollars, goods of 60 and freight of 5 double to 120 and 10, the tax of 3 to 6, and the
// customer owes 136; the cost of 40 is not converted. The discount of 10 on the bill of 100 is
// spread over both lines, 54 and 36, with tax on the first only. Returned goods leave the stock at
// their cost of 40, and the other 20 of the price go to PURCH. In the payroll, 5 + 10 + 1 make the
// 16 held back.
test.each<[string, Partial<Company>, string[]]>([
  [
    'a sale in dollars with freight, and what the goods cost',
    { docs: [doc('TI', 'cu', {}, { cur: 'USD', rate: 2, shipping: 5 })] },
    ['Tax Invoice, TI-1, C:cu 136, SALES -120, SHIP_INC -10, VAT_OUT -6', 'Cost of sales, TI-1, COGS 40, STOCK -40'],
  ],
  [
    'a credit note to somebody who is no customer any more',
    { docs: [doc('CN', 'gone', {})] },
    ['Credit Note, CN-1, CASH_CUST -63, SALES 60, VAT_OUT 3', 'Cost of sales, CN-1, COGS -40, STOCK 40'],
  ],
  [
    'a bill: what is in stock, and what isn’t',
    {
      docs: [
        doc(
          'PB',
          'su',
          {},
          {
            lines: [
              { itemId: 'pen', qty: 10, price: 6, tax: 5 },
              { qty: 1, price: 40 },
            ],
            discount: 10,
          },
        ),
      ],
    },
    ['Purchase Bill, PB-1, STOCK 54, PURCH 36, VAT_IN 2.7, S:su -92.7'],
  ],
  [
    'a bill without a supplier for goods that went straight to the customer, with reverse charge',
    { docs: [doc('PB', '', { taxCat: 'AE' }, { dropShip: true })] },
    ['Purchase Bill, PB-1, PURCH 60, VAT_IN 3, VAT_OUT -3, SUSP -60'],
  ],
  [
    'goods go back at what they cost',
    { docs: [doc('PR', 'su', {})] },
    ['Purchase Return, PR-1, STOCK -40, PURCH -20, VAT_IN -3, S:su 63'],
  ],
  ['no document that doesn’t count', { docs: [doc('QT', 'cu', {}), doc('TI', 'cu', {}, { status: 'cancelled' })] }, []],
  [
    'a cheque, on its own date',
    { docs: [doc('QT', 'cu', {})], payments: [{ ...paid, docId: 'QT', chqNo: '7', chqDate: '2026-06-01' }] },
    ['Receipt, QT-1, 2026-06-01, A:acCash 63, C:cu -63'],
  ],
  [
    'no payment that bounced, moved no money or paid what is gone',
    {
      payments: [
        { ...paid, partyId: 'cu', status: 'bounced' },
        { ...paid, id: 'q', partyId: 'cu', cnApp: 'CN' },
        { ...paid, id: 'r', docId: 'gone' },
      ],
    },
    [],
  ],
  [
    'money on account',
    { payments: [{ ...paid, partyId: 'su', ptype: 's', accountId: 'acBank' }] },
    ['Payment, ADV, A:acBank -63, S:su 63'],
  ],
  [
    'an expense and its payment',
    {
      expenses: [{ id: 'e', number: 'EXP-1', date, category: '', lines: [{ price: 60, tax: 5 }] }],
      payments: [{ ...paid, expId: 'e' }],
    },
    ['Payment, EXP-1, A:acCash -63, AP_EXP 63', 'Expense, EXP-1, X:Other 60, VAT_IN 3, AP_EXP -63'],
  ],
  [
    'stock that was found, and stock that was lost',
    {
      stockAdj: [
        { ...adjusted, qty: 5, cost: 4 },
        { ...adjusted, id: 'b', qty: -2, cost: 99 },
        { ...adjusted, id: 'c', qty: 9, kind: 'transfer' },
      ],
    },
    ['Stock journal, ADJ, STOCK 20, STOCK_ADJ -20', 'Stock journal, ADJ, STOCK -8, STOCK_ADJ 8'],
  ],
  [
    'salaries at the end of their month, but no drafts',
    {
      payruns: [
        { id: 'pr', month: '2024-02', status: 'paid', rows: [{ empId: 'em', earned: 900, fine: 5, ded: 10, hDed: 1 }] },
        { id: 'draft', month: '2024-02', status: 'draft', rows: [{ empId: 'em', earned: 900 }] },
      ],
      empTx: [
        { ...staff, type: 'salary' },
        { ...staff, id: 'y', type: 'gratuity' },
      ],
    },
    [
      'Payroll, pr, 2024-02-29, X:Salaries & wages 900, E:em -900',
      'Payroll, pr, 2024-02-29, E:em 16, PAY_FINES -16',
      'Salary paid, EMP, E:em 90, A:acCash -90',
      'Gratuity, EMP, X:End of service gratuity 90, GRAT_DUE -90',
    ],
  ],
  [
    'a voucher that is taken back by itself, and none that is only a note',
    {
      vouchers: [
        { ...voucher, revDate: '2026-05-11' },
        { ...voucher, id: 'memo', memo: true },
      ],
    },
    ['Journal, JV-1, X:Rent 70, AP_EXP -70', 'Reversal, JV-1-R, 2026-05-11, X:Rent -70, AP_EXP 70'],
  ],
])('%s', (_, records, expected) => {
  // The records of a case are added to the shared people and the pen. The whole list is compared
  // in its order, so an entry too many fails as well, and an empty list means that nothing may be
  // booked.
  expect(entries(newCompany({ ...people, items: [pen], ...records }))).toEqual(expected)
})

test('the books follow each change', () => {
  const company = newCompany({ ...people, items: [pen], docs: [doc('TI', 'cu', {}), doc('INV', 'cu', {})] })
  const before = journal(company)
  // The very same array, not just an equal one: the journal is kept as long as no record changes.
  expect(journal(company)).toBe(before)
  put(company, 'items', { ...pen, cost: 5 })
  // A new cost counts for past sales too. Twenty pens at 5 make 100, and the opening 100 pens are
  // now worth 500, which leaves 400.
  expect([ledgerBal(company, 'STOCK'), ledgerBal(company, 'COGS')]).toEqual([400, 100])
  put(company, 'customers', { id: 'cu', name: 'Amal', openBal: -50 })
  put(company, 'docs', doc('INV', 'cu', { price: 7 }))
  // The second invoice is now 70 plus 3.5 tax. The opening balance of -50 lowers what the customer
  // owes and stands in the opening equity as 50, against the 500 of the opening stock.
  expect([ledgerBal(company, 'C:cu'), ledgerBal(company, 'OPEN_EQ')]).toEqual([63 + 73.5 - 50, 50 - 500])
  choose(company, { stockOn: 'delivery' })
  // There is no delivery note here, so once stock moves on delivery, the invoices alone cost
  // nothing.
  expect(ledgerBal(company, 'COGS')).toBe(0)
})

test('a credit note pays for an invoice only as long as both count, for the same customer', () => {
  // Without an item no stock is moved, and only the customer and the exchange rates matter.
  const invoice = doc('TI', 'cu', { itemId: '' }, { cur: 'USD', rate: 3.7 })
  const note = doc('CN', 'cu', { itemId: '' }, { cur: 'USD', rate: 3.6 })
  // The credit is applied from both sides: one record pays the invoice with the note, the other
  // settles the note with the invoice.
  const applied = [
    { ...paid, docId: 'TI', cnApp: 'CN' },
    { ...paid, id: 'q', docId: 'CN', cnApp: 'TI' },
  ]
  const company = newCompany({ ...people, docs: [invoice, note], payments: applied })
  // The first figure is in the currency of the invoice, the other two in that of the company. That
  // is why 63 and 233.1 = 63 × 3.7 mean the same debt further down.
  const owed = () => [docBalance(company, invoice), custBalance(company, 'cu'), ledgerBal(company, 'C:cu')].map(r2)
  // The invoice is worth 233.1 and the note 63 × 3.6 = 226.8. The 6.3 between them are an exchange
  // loss, and nobody owes anything.
  expect([...owed(), ledgerBal(company, 'FX')]).toEqual([0, 0, 0, expect.closeTo(6.3, 9)])
  // The two payment records stay in the company. Only the note changes, and that alone has to
  // bring the debt back.
  put(company, 'docs', { ...note, status: 'cancelled' })
  expect(owed()).toEqual([63, 233.1, 233.1])
  // Starts from the first note again, which isn't cancelled, so the other customer is the only
  // reason left why it doesn't pay.
  put(company, 'docs', { ...note, partyId: 'other' })
  expect(owed()).toEqual([63, 233.1, 233.1])
  remove(company, 'docs', 'CN')
  expect(owed()).toEqual([63, 233.1, 233.1])
})

test('ledgers are named and grouped after their records, even when these are gone', () => {
  const capital = { id: 'L:cap', name: 'Capital', group: 'capital', opening: 0, note: '' }
  // One ledger belongs to a group that doesn't exist, and is expected among the current
  // liabilities.
  const company = newCompany({
    ...people,
    ledgers: [capital, { ...capital, id: 'L:odd', name: 'Odd', group: 'unknown' }],
    settings: { directCats: ['Freight: sea'], expCats: ['Rent', 'Freight: sea'] },
  })
  // The first value is dropped, which leaves the name and the group. This relies on the order in
  // which ledgerInfo sets its properties.
  const info = (id: string) => Object.values(ledgerInfo(company, id)).slice(1).join(' | ')
  const ids = [
    'A:acCash',
    'A:x',
    'C:cu',
    'S:x',
    'E:x',
    'X:Rent',
    'X:Freight: sea',
    'L:cap',
    'L:x',
    'L:odd',
    'SALES',
    'FOO',
  ]
  // The category with a colon in its name has to keep all that follows the first prefix. It is in
  // both lists of categories, and the direct one wins.
  expect(ids.map(info)).toEqual([
    ...['Cash in hand | cash', '(account) | bank', 'Amal | debtors', '(supplier) | creditors', '(employee) | emp'],
    ...['Rent | indexp', 'Freight: sea | direxp', 'Capital | capital', '(ledger) | curliab', 'Odd | curliab'],
    ...['Sales | sales', 'FOO | curliab'],
  ])
  // Every plain object inherits something called constructor, so a careless lookup by id would
  // find a function here instead of nothing.
  expect(info('constructor')).toBe('constructor | curliab')
  const offered = allLedgers(company).filter(({ group }) => ['cash', 'direxp', 'capital'].includes(group))
  // The freight category stands in two settings but is offered once.
  expect(offered.map(({ name }) => name)).toEqual([
    ...['Cash in hand', 'Capital', 'Opening balance equity', 'Cost of goods sold', 'Freight: sea'],
  ])
  // Expected exactly once although the categories of this company don't name it.
  expect(allLedgers(company).filter(({ id }) => id === 'X:Salaries & wages')).toHaveLength(1)
})

test('balances and statements of a period', () => {
  // One piece without tax, so the total of a sale is its price.
  const sale = (id: string, day: string, price: number, cc: string) =>
    doc('TI', 'cu', { itemId: '', qty: 1, price, tax: 0 }, { id, number: id, date: day, cc })
  const company = newCompany({
    ...people,
    accounts: [{ id: 'bank', name: 'Bank', type: 'bank', number: '', opening: 20 }],
    docs: [sale('a', '2026-01-31', 100, 'North'), sale('b', '2026-02-01', 30, 'South')],
    payments: [{ ...paid, docId: 'a', date: '2026-02-01' }],
    vouchers: [{ ...voucher, date: '2026-02-03', cc: 'North' }],
    payruns: [{ id: 'pr', month: '2026-02', status: 'paid', rows: [{ empId: 'em', earned: 9 }] }],
  })
  // The sale of January is the opening balance of 100. Then 30 come in and 63 are paid: 130, then
  // 67.
  expect(ledgerRows(company, 'C:cu', '2026-02-01', '2026-02-28')).toMatchObject([
    { date: '2026-02-01', ref: '', type: 'Opening balance', particulars: '', dr: 0, cr: 0, balance: 100 },
    {
      date: '2026-02-01',
      ref: 'b',
      type: 'Tax Invoice',
      particulars: 'Amal → Sales',
      dr: 30,
      cr: 0,
      balance: 130,
      src: { k: 'doc', id: 'b' },
    },
    {
      date: '2026-02-01',
      ref: 'a',
      type: 'Receipt',
      particulars: 'Amal → Bank',
      dr: 0,
      cr: 63,
      balance: 67,
      src: { k: 'pay', id: 'p' },
    },
  ])
  // A period in which nothing happens still has the row with its opening balance.
  expect(ledgerRows(company, 'C:cu', '2026-03-01', '2026-03-31')).toMatchObject([{ balance: 67 }])
  // Only what moved on that day counts, so the customer has 30 - 63 = -33, and neither the January
  // sale nor the opening 20 of the bank is in it.
  expect(balances(company, '2026-02-01', '2026-02-01')).toEqual(
    new Map(Object.entries({ 'C:cu': -33, SALES: -30, 'A:bank': 63 })),
  )
  // Sales of 100 less rent of 70. The sale of the South and the salary, which has no cost centre,
  // stay out.
  expect(plFigures(company, '', '', 'North')).toMatchObject({ gross: 100, net: 30, g: { sales: [{ amount: 100 }] } })
  // The bank holds 20 + 63 and the customer owes 67, together 150. Against that stand rent of 70,
  // salary of 9 and opening equity of 20, which make 99, and the profit of 130 - 70 - 9 = 51.
  expect(bsFigures(company, '2026-02-28')).toMatchObject({ assets: 150, liab: 99, pl: 51, diff: 0 })
  const penny = newCompany({ customers: [{ id: 'cu', name: 'Amal', openBal: 0.004 }] })
  // An amount this small makes no row in any group, but the totals still hold it and agree.
  expect(bsFigures(penny)).toEqual(expect.objectContaining({ g: {}, assets: 0.004, diff: 0 }))
  // The last argument leaves out the entries of one record, here the pay run that the whole
  // balance comes from.
  expect([ledgerBal(company, 'E:em'), ledgerBal(company, 'E:em', '', 'pr')]).toEqual([-9, 0])
  expect([accBalance(company, 'bank', '2026-01-31'), accBalance(company, 'bank')]).toEqual([20, 83])
  const lines = bankLines(company, 'bank', '1900-01-01', '2026-02-01')
  // The opening balance is a line of its own and has no record behind it.
  expect(lines.map(({ amt, src }) => [amt, srcRec(company, src)?.id])).toEqual([
    [20, undefined],
    [63, 'p'],
  ])
})

test('a new module counts something in the settings, and the books stay as they are', () => {
  firstSettings({ leadsNext: 1 } as object)
  // Reads one setting and gives back nothing, so it adds no entries, and its calls tell how often
  // the journal is built.
  const source = vi.fn(({ settings }: Company) => void settings.currency)
  journalSources.push(source)
  const company = newCompany({ docs: [doc('TI', 'cu', {})] })
  journal(company)
  choose(company, { leadsNext: 2 } as object)
  journal(company)
  // Changing the counter must not build the journal again, whereas the currency, which the source
  // reads, must.
  expect(source).toHaveBeenCalledTimes(1)
  choose(company, { currency: 'SAR' })
  journal(company)
  expect(source).toHaveBeenCalledTimes(2)
  // The list is shared by the whole module, so a source left in it would run for each journal
  // built afterwards.
  journalSources.pop()
})
