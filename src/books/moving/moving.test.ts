/*
 * Puts small files through the whole import, from bytes to booked balances, and looks at what the
 * company holds afterwards. `opened` gives a test a company of its own, `bring` reads a file and
 * imports it, and `said` does the same but returns the messages by row. Files brought into one
 * company build on each other, so their order matters, and undoing goes from the newest back.
 * Balances are compared rather than records where a sum may be split between an opening balance
 * and open documents.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { type Cell, xlsxBlob } from '../../core/output/sheets'
import { byId, choose, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { nextNumber } from '../../core/trade/numbering'
import { custBalance, type Party, suppBalance } from '../../core/trade/parties'
import type { Payment } from '../../core/trade/payments'
import { binDocument, restoreDocument } from '../../documents/changes/binning'
import { undoImport } from '../../imports/undoing'
import { eraseSubject } from '../../privacy/erasing'
import { balances } from '../balances'
import { ledgerInfo } from '../ledgers'
import { vatFigures } from '../taxreturn'
import { migGroup } from './groups'
import { migGo, migRead, newMoving } from './moving'
import type { MigTarget } from './targets'

beforeEach(() => {
  // Without fake timers this changes only the date, so reading workbooks still runs as usual. The
  // function that is returned puts the real clock back after each test.
  vi.setSystemTime('2026-04-01')
  return () => vi.useRealTimers()
})

function opened(content: Parameters<typeof newCompany>[0] = {}): Company {
  const company = newCompany(content)
  openStore(storeWith(company))
  return company
}

/**
 * Text stands for a CSV file, a list of named sheets for a workbook. Only the type is called so
 * here: `new File` in `bring` is still the platform's own class, since types and values have
 * separate names.
 */
type File = readonly [target: MigTarget, name: string, content: string | readonly (readonly [string, Cell[][]])[]]

/** Brings a file along as somebody does who changes nothing in the wizard. */
async function bring(company: Company, [target, name, content]: File, more: Parameters<typeof newMoving>[0] = {}) {
  const blob = typeof content === 'string' ? new Blob([content]) : await xlsxBlob(content)
  return migGo(company, await migRead(company, newMoving({ target, ...more }), new File([blob], name)))
}

/** The balance sheet by account group, in whole coins. */
function sheetOf(company: Company) {
  const sums = new Map<string, number>()
  for (const [id, balance] of balances(company)) {
    // `OPEN_EQ` is kept apart from its group, so that a difference there shows under its own name.
    // The expected sheets don't have it, so it must come to zero, as their other groups do
    // together: 1250 - 4000 + 12000 + 750 + 40000 + 2400 - 900 - 51500 is 0.
    const { group } = ledgerInfo(company, id)
    sums.set(id === 'OPEN_EQ' ? id : group, (sums.get(id === 'OPEN_EQ' ? id : group) ?? 0) + balance)
  }
  return Object.fromEntries(
    [...sums].map(([group, sum]) => [group, Math.round(sum * 100) / 100]).filter(([, sum]) => sum),
  )
}

/**
 * An import and its undo may leave traces in the audit trail and the import log, so these stay out
 * of the comparison. The trip through JSON makes a copy that later imports can't change, and drops
 * fields that are undefined.
 */
const books = ({ audit, importLog, ...rest }: Company) => JSON.parse(JSON.stringify(rest))

/** As sheets keep it. */
const day = (date: string) => Date.parse(date) / 86_400_000 + 25_569

/** A report with its title above and its sum below. */
const ledgerList: File = [
  'ledgers',
  'List of Accounts.xlsx',
  [
    [
      'List of Ledgers',
      [
        ['Falcon Trading LLC'],
        ['List of Ledgers'],
        ['1-Apr-2025 to 31-Mar-2026'],
        [],
        ['Name', 'Under', 'Opening Balance', 'GSTIN/UIN'],
        ['Al Noor Trading', 'Sundry Debtors', '1,500.00 Dr', '100000000000003'],
        ['Total Tools LLC', 'Sundry Debtors', '250.00 Cr', ''],
        ['Gulf Steel', 'Sundry Creditors', '4,000.00 Cr', ''],
        ['Emirates NBD 1234', 'Bank Accounts', '12,000.00 Dr', ''],
        ['Petty cash', 'Cash-in-Hand', '750.00 Dr', ''],
        ['Delivery van', 'Fixed Assets', '40,000.00 Dr', ''],
        ['Stock-in-hand', 'Stock-in-Hand', '2,400.00 Dr', ''],
        ['VAT payable', 'Duties & Taxes', '900.00 Cr', ''],
        ['Partner A', 'Capital Account', '51,500.00 Cr', ''],
        ['Grand Total', '', '', ''],
      ],
    ],
  ],
]

/**
 * Each firm has its files in the order they are brought, and the balances expected by group,
 * debits above zero. In the first, 1200 bolts at 1.5 and 2 drills at 300 make the stock of 2400,
 * and the invoices of 1100 and 400 only split up the 1500 that Al Noor Trading owes. In the
 * second, 100 pipes at 5 and 3 at 50 make 650. In the third, invoices of 1250 and 999.50 make
 * debtors of 2249.50, and 1000 of drawings against 12000.50 of retained earnings leaves -11000.50.
 */
const FIRMS: Record<string, [files: File[], sheet: Record<string, number>]> = {
  'a ledger list with Dr and Cr in its cells': [
    [
      [
        'items',
        'Stock.xlsx',
        [
          [
            'Stock Summary',
            [
              ['Falcon Trading LLC'],
              ['Particulars', 'Stock Group', 'Closing Quantity', 'Standard Rate', 'Units'],
              ['Bolt M8', 'Fixings', 1200, 1.5, 'pcs'],
              ['Drill', 'Tools', '2 Nos', 300, 'Nos'],
              ['Grand Total', '', 1202, '', ''],
            ],
          ],
        ],
      ],
      ledgerList,
      [
        'openinv',
        'Bills Receivable.xlsx',
        [
          [
            'Bills Receivable',
            [
              ['Date', 'Ref. No.', 'Party’s Name', 'Pending Amount', 'Due on'],
              [day('2026-02-03'), 'S/101', 'Al Noor Trading', '1,100.00 Dr', day('2026-03-05')],
              [day('2026-03-01'), 'S/140', 'AL-NOOR TRADING', '400.00 Dr', day('2026-03-31')],
            ],
          ],
        ],
      ],
    ],
    // The old list has the stock as a ledger. Here it is what the items are worth.
    {
      debtors: 1250,
      creditors: -4000,
      bank: 12000,
      cash: 750,
      fixed: 40000,
      stock: 2400,
      duties: -900,
      capital: -51500,
    },
  ],
  'lists in several sheets, and invoices under their customers': [
    [
      [
        'customers',
        'Lists.xlsx',
        [
          [
            'Customers',
            [
              ['Customer', 'Phone Numbers', 'Terms', 'Open Balance'],
              ['Amal LLC', '050 1', 'Net 30', 2100],
              ['Badr Co', '', 'Due on receipt', -60],
            ],
          ],
          [
            'Vendors',
            [
              ['Vendor', 'Phone Numbers', 'Balance'],
              ['Steel House', '06 1', 1001.5],
            ],
          ],
          ['Notes', [['Exported by Sara']]],
        ],
      ],
      [
        'suppliers',
        'Lists.xlsx',
        [
          [
            'Customers',
            [
              ['Customer', 'Open Balance'],
              ['Amal LLC', 2100],
            ],
          ],
          [
            'Vendors',
            [
              ['Vendor', 'Phone Numbers', 'Balance'],
              ['Steel House', '06 1', 1001.5],
            ],
          ],
        ],
      ],
      [
        'items',
        'Products.xlsx',
        [
          [
            'Product list',
            [
              ['Product/Service', 'SKU', 'Sales price', 'Cost', 'Qty On Hand'],
              ['Pipe 1/2', 'P-12', 9, 5, 100],
              ['Pipe 12', 'P-120', 90, 50, 3],
            ],
          ],
        ],
      ],
      [
        'ledgers',
        'Accounts.xlsx',
        [
          [
            'Account List',
            [
              ['Account', 'Type', 'Balance Total'],
              ['Main account', 'Bank', 5000],
              ['Accounts Receivable (A/R)', 'Accounts receivable (A/R)', 2040],
              ['Inventory Asset', 'Other Current Assets', 650],
              ['Accounts Payable', 'Accounts payable (A/P)', -1001.5],
              ['Prepaid rent', 'Other Current Assets', 300],
              ['Owner’s equity', 'Equity', -6988.5],
              ['TOTAL', '', 0],
            ],
          ],
        ],
      ],
      [
        'openinv',
        'Open Invoices.xlsx',
        [
          [
            'Open Invoices',
            [
              ['Open Invoices'],
              ['As of March 31, 2026'],
              ['', 'Date', 'Transaction type', 'Num', 'Due date', 'Amount', 'Open balance'],
              ['Amal LLC'],
              ['', '03/25/2026', 'Invoice', '2024118', '04/24/2026', 2500, 2000],
              ['', '03/05/2026', 'Invoice', '2024119', '04/04/2026', 100, 100],
              ['Total for Amal LLC', '', '', '', '', 2600, 2100],
              ['Badr Co'],
              ['', '03/09/2026', 'Credit Memo', 'C-7', '', -60, -60],
              ['Total for Badr Co', '', '', '', '', -60, -60],
              ['TOTAL', '', '', '', '', 2540, 2040],
            ],
          ],
        ],
      ],
    ],
    { debtors: 2040, creditors: -1001.5, bank: 5000, stock: 650, advances: 300, capital: -6988.5 },
  ],
  'texts with commas before decimals, and a trial balance': [
    [
      [
        'customers',
        'Contacts.csv',
        '*ContactName;EmailAddress;TaxNumber;POAddressLine1;POCity\nنور للتجارة;a@nour.ae;;Street 1;Dubai\nCasa Bella;;;;Sharjah\n',
      ],
      ['suppliers', 'Suppliers.csv', '*ContactName;EmailAddress\nFerro SpA;x@ferro.it\nLegno Srl;\n'],
      [
        'ledgers',
        'Chart.csv',
        '*Code;*Name;*Type\n090;Business account;Bank\n710;Office equipment;Fixed Asset\n880;Drawings;Equity\n960;Retained Earnings;Equity\n',
      ],
      [
        'openinv',
        'Invoices.csv',
        '*ContactName;*InvoiceNumber;*InvoiceDate;*DueDate;Total;InvoiceAmountDue\nنور للتجارة;INV-7;03/02/2026;05/03/2026;1.250;1.250\nCasa Bella;INV-9;28/02/2026;30/03/2026;1.500,50;999,50\n',
      ],
      [
        'openbill',
        'Bills.csv',
        '*ContactName;*InvoiceNumber;*InvoiceDate;*DueDate;InvoiceAmountDue\nFerro SpA;1001;01/03/2026;31/03/2026;2.000,00\nLegno Srl;1001;02/03/2026;01/04/2026;500,25\n',
      ],
      [
        'openbal',
        'Trial Balance.csv',
        'Trial Balance\nFalcon\nAccount;Debit;Credit\nBusiness account;3.250,75;\nOffice equipment;8.000,00;\nAccounts Receivable;2.249,50;\nAccounts Payable;;2.500,25\nRounding off;0,50;\nDrawings;1.000;\nRetained Earnings;;12.000,50\nTotal;14.500,75;14.500,75\n',
      ],
    ],
    { debtors: 2249.5, creditors: -2500.25, bank: 3250.75, fixed: 8000, capital: -11000.5, indexp: 0.5 },
  ],
}

test.each(Object.entries(FIRMS))('a firm arrives without a column matched by hand: %s', async (_, [files, sheet]) => {
  const company = opened()
  const states = [books(company)]
  const ids: [string, number][] = []
  for (const file of files) {
    const { batch, rows } = await bring(company, file)
    ids.push([batch?.id ?? '', rows.length])
    states.push(books(company))
  }
  expect(sheetOf(company)).toEqual(sheet)
  // Opening invoices and bills have dates in this year, but they must not show up as sales or
  // purchases of the tax period.
  expect(vatFigures(company, { from: '2026-01-01', to: '2026-12-31' })).toMatchObject({
    stdSales: 0,
    zeroSales: 0,
    purNet: 0,
  })
  // Newest first: dropping the state after an import leaves the one before it on top, which is
  // what its undo has to bring back. An empty list says that nothing had to stay.
  for (const [id] of ids.reverse()) {
    states.pop()
    expect(undoImport(company, id, '')).toEqual([])
    expect(books(company)).toEqual(states.at(-1))
  }
})

/**
 * The target also names the file, which is how the message about the order of undoing comes to say
 * “openinv.csv”.
 */
const csv = (target: MigTarget, ...rows: string[]): File => [target, `${target}.csv`, rows.join('\n')]
/**
 * This imports the file as well, so a second call on the same company meets what the first one
 * wrote. Rows count as in the file: the head is row 1 and the first record is row 2.
 */
const said = async (company: Company, file: File, more?: Parameters<typeof newMoving>[0]) =>
  (await bring(company, file, more)).rows.map(({ row, errs, warns }) => `${row}: ${[...errs, ...warns].join(' · ')}`)

test('a customer is known again by his name, in any script, and items that share a name by their codes', async () => {
  const company = opened({
    customers: [
      { id: 'a', name: 'Al Noor Trading', phone: '050', terms: 30 },
      { id: 'b', name: 'نور', code: 'OLD' },
    ],
    items: [
      { id: 'x', code: 'A', name: 'Bolt' },
      { id: 'y', code: 'B', name: 'Bolt' },
    ],
  })
  const people = csv(
    'customers',
    'Code,Name,Email',
    'C-1,AL-NOOR trading.,a@noor.ae',
    'C-2,نور,',
    'C-3,Total Tools LLC,',
  )
  await bring(company, people, { dup: 'update' })
  // The second run has to find all three customers, among them the one that the first run added,
  // so the list stays at three.
  await bring(company, people, { dup: 'update' })
  expect(company.customers).toMatchObject([
    { id: 'a', code: 'C-1', phone: '050', terms: 30, email: 'a@noor.ae' },
    { id: 'b', code: 'C-2' },
    { name: 'Total Tools LLC' },
  ])
  // Two branches with one name are two, though only one of them is known yet.
  await bring(company, csv('customers', 'Code,Name', 'N-1,Total Tools LLC', 'N-2,Total Tools LLC'), { dup: 'update' })
  // The first two customers are left out. One customer of that name was known before and exactly
  // two remain, so one row took over the record that had C-3 and the other added one.
  expect(company.customers.slice(2).map(({ code }) => code)).toEqual(['N-1', 'N-2'])
  const invoice = csv('openinv', 'Number,Customer,Date,Balance', '1,Total Tools LLC,2026-02-01,5')
  expect((await said(company, invoice))[0]).toContain('Several customers are called so – it goes to N-1')
  await bring(company, csv('items', 'Code,Name', 'A,Bolt', 'B,Bolt', 'C,Bolt'))
  expect(company.items.map(({ code }) => code)).toEqual(['A', 'B', 'C'])
})

test('cells say what their column, their neighbours and their sheet mean', async () => {
  const company = opened({ customers: [{ id: 'a', name: 'Amal' }] })
  // Counted from 0, this is the category cell beside Bolt and Nut: the empty cell of Nut belongs
  // to it and means Fixings, too.
  const merges = [{ startRow: 1, startCol: 0, endRow: 2, endCol: 0 }]
  const rows = [
    ['Category', 'Item', 'Price', 'Stock'],
    ['Fixings', 'Bolt', '1.250', '2.000'],
    [null, 'Nut', '1.250,00 AED', 3],
    ['', 'Glue', '12 USD', ''],
    ['TOTAL', '', '2.500,00', 5],
  ]
  const book = await xlsxBlob([], { name: 'Items', rows, merges })
  const moving = await migRead(company, newMoving({ target: 'items' }), new File([book], 'Items.xlsx'))
  const { rows: checked } = await migGo(company, moving)
  // “1.250” could be one and a quarter or 1250. “1.250,00 AED” below it can only have a comma
  // before the decimals, so the price reads as 1250, and “2.000” in stock as 2000.
  expect(company.items).toMatchObject([
    { category: 'Fixings', name: 'Bolt', price: 1250, openQty: 2000, track: true },
    { category: 'Fixings', name: 'Nut', price: 1250, openQty: 3 },
  ])
  // The last checked row is the one for Glue, as the row with TOTAL isn't among them. Money in
  // another currency is refused rather than taken for AED.
  expect(checked.at(-1)?.errs).toEqual(['Sale price is in USD, not in AED'])

  await bring(
    company,
    csv(
      'suppliers',
      'Vendor,Terms,Balance,Currency',
      'A,30 days,500 Cr,AED',
      'B,Net 15,(20.00),',
      'C,,70 Dr,',
      'D,,9,USD',
      'الإجمالي,,410,',
    ),
  )
  // With suppliers, above zero means that the company owes them: 500 Cr is 500, while (20.00) and
  // 70 Dr turn negative. The row in USD and the last one, whose Arabic word means the total, bring
  // nobody.
  expect(company.suppliers).toMatchObject([{ terms: 30, openBal: 500 }, { terms: 15, openBal: -20 }, { openBal: -70 }])
  expect(company.suppliers).toHaveLength(3)
})

test('a summary of the stock says what it cost', async () => {
  const company = opened()
  // The heads stand in two rows, and digits are grouped the Indian way: 4,37,500.00 is 437500, or
  // 1250 bags at 350.
  const summary = [
    ['Particulars', 'Closing Balance', '', ''],
    ['', 'Quantity', 'Rate', 'Value'],
    ['Cement', '1,250 Bag', '350.00', '4,37,500.00'],
    ['Sand', -2, '10.00', '-20.00'],
    ['Grand Total', '', '', '4,37,480.00'],
  ]
  await bring(company, ['items', 'StkSum.xlsx', [['Stock Summary', summary]]])
  expect(company.items).toMatchObject([
    { name: 'Cement', cost: 350, price: 0, openQty: 1250 },
    { name: 'Sand', openQty: -2, track: true },
  ])
})

test('open documents keep their numbers, currencies and sides, and the next invoice goes on as before', async () => {
  // Amal's balance of 70 isn't from an import, so invoices are warned about but leave it alone.
  // The lock date itself counts as closed, as row 5 shows.
  const company = opened({
    customers: [{ id: 'a', name: 'Amal', openBal: 70 }],
    suppliers: [
      { id: 's', name: 'Steel' },
      { id: 't', name: 'Tools' },
    ],
    settings: { lockDate: '2025-12-31', features: { lock: true } },
  })
  // Taken before the import, to show afterwards that a number such as 2024118 from the old books
  // doesn't move the company's own count.
  const next = nextNumber(company, 'TI')
  const invoices = csv(
    'openinv',
    'Invoice no,Customer,Date,Total,Balance,Currency,Exchange rate',
    '2024118,Amal,03/02/2026,1500,1000,,',
    '7,Amal,3-Feb-26,,100,USD,3.67',
    '8,Amal,2026-02-30,,1,,',
    '9,Amal,2025-12-31,,1,,',
    '10,Amal,2026-02-01,,0,,',
    'CN-4,Amal,2026-02-01,,-50,,',
    'CN-4,Amal,2026-02-01,,-50,,',
    '11,Omar,2026-02-01,,1,EUR,',
  )
  const twice = 'This party also has an opening balance of 70 – the amount would count twice'
  expect(await said(company, invoices)).toEqual([
    `2: ${twice}`,
    `3: ${twice}`,
    '4: Invoice date: date not understood (“2026-02-30”)',
    '5: 31 Dec 2025 is in a closed period',
    '6: Nothing due – row will be skipped',
    `7: ${twice}`,
    '8: Same as row 7 in the file – row will be skipped',
    '9: Customer “Omar” not found – import them first · No exchange rate for EUR on 01 Feb 2026 – add one first',
  ])
  expect(company.docs).toMatchObject([
    {
      type: 'TI',
      number: '2024118',
      date: '2026-02-03',
      lines: [{ desc: 'Opening balance – invoice 2024118 (total 1,500)' }],
    },
    { type: 'TI', number: '7', cur: 'USD', rate: 3.67 },
    { type: 'CN', number: 'CN-4' },
  ])
  // The 70 stays beside the documents: 70 + 1000 + 100 at 3.67 - 50 makes 1387.
  expect(custBalance(company, 'a')).toBe(70 + 1000 + 367 - 50)
  expect(nextNumber(company, 'TI')).toBe(next)

  const bills = csv('openbill', 'Bill no,Supplier,Date,Balance', '1001,Steel,2026-02-01,10', '1001,Tools,2026-02-01,20')
  await bring(company, bills)
  // The first three documents are the invoices. Both suppliers have a bill 1001, so the second
  // gets a suffix and keeps its own number in `ref`, by which the next import knows it.
  expect(company.docs.slice(3)).toMatchObject([{ number: '1001' }, { number: '1001-2', ref: '1001' }])
  // Read again, they are the same.
  const again = 'Number already exists for this party – row will be skipped'
  expect(await said(company, bills)).toEqual([`2: ${again}`, `3: ${again}`])
  expect([suppBalance(company, 's'), suppBalance(company, 't')]).toEqual([10, 20])
})

test('what was open is counted once, whichever file comes first, and when it is taken back', async () => {
  const people = csv('customers', 'Name,Balance', 'Amal,1000', 'Badr,500')
  const invoices = csv('openinv', 'Number,Customer,Date,Balance', '1,Amal,2026-02-01,600', '2,Badr,2026-02-01,500')
  const list = csv('ledgers', 'Name,Under,Opening balance', 'Amal,Sundry Debtors,1000', 'Badr,Sundry Debtors,500')
  // Amal ends up with 1000 either way. With balances first, the invoice of 600 leaves 400 of his
  // opening balance; with invoices first, the ledger list subtracts the 600 that it finds as a
  // document. Lists that come later must not change that.
  const orders: [File[], string][] = [
    [[people, invoices, list], 'balances first'],
    [[csv('customers', 'Name', 'Amal', 'Badr'), invoices, list, people], 'invoices first'],
  ]
  for (const [files, order] of orders) {
    const company = opened()
    const owed = () => company.customers.map(({ id }) => custBalance(company, id))
    for (const file of files) await bring(company, file, { dup: 'update' })
    expect([order, ...owed()]).toEqual([order, 1000, 500])
  }

  const company = opened()
  await bring(company, people)
  const { batch } = await bring(company, invoices)
  const [paid, open] = company.docs
  binDocument(company, open?.id ?? '')
  expect(() => undoImport(company, batch?.id ?? '', '')).toThrow('in the recycle bin')
  restoreDocument(company, open?.id ?? '')
  put(company, 'payments', { id: 'p', docId: paid?.id, date: '2026-03-01', amount: 100 } as Payment)
  // Amal's invoice was paid in part: it stays, and so does what is left of his balance.
  expect(undoImport(company, batch?.id ?? '', '')).toEqual(['1 (1 use)'])
  expect(byId(company.docs, open?.id)).toBeUndefined()
  // Of Amal's 1000, 400 are opening balance and 600 the invoice that stays, less 100 paid: 900.
  // Badr's invoice is gone, and its 500 is back in his opening balance.
  expect(company.customers.map(({ id }) => custBalance(company, id))).toEqual([900, 500])
})

test('imports that went on from each other are undone one after the other', async () => {
  const company = opened()
  await bring(company, csv('customers', 'Name,Balance', 'Amal,1000'))
  const ids: string[] = []
  for (const row of ['1,Amal,2026-02-01,600', '2,Amal,2026-03-01,400'])
    ids.push((await bring(company, csv('openinv', 'Number,Customer,Date,Balance', row))).batch?.id ?? '')
  const [first = '', second = ''] = ids
  // Both imports took from the same balance: the first brought it from 1000 to 400, the second
  // from 400 to 0. Undoing the first alone would give back a balance that the second has built on,
  // so it is refused.
  expect(() => undoImport(company, first, '')).toThrow('Undo the import of “openinv.csv” first')
  for (const id of [second, first]) {
    undoImport(company, id, '')
    expect(company.customers.map(({ id }) => custBalance(company, id))).toEqual([1000])
  }
})

test('an undo keeps what others use and what somebody changed since, and stops at closed periods', async () => {
  const company = opened({ customers: [{ id: 'a', name: 'Amal', phone: '1', region: 'Dubai' }] })
  const { batch } = await bring(company, csv('customers', 'Name,Phone,City', 'Amal,2,Ajman', 'Badr,3,', 'Celia,4,'), {
    dup: 'update',
  })
  const badr = company.customers[1]?.id
  const invoices = await bring(company, csv('openinv', 'Number,Customer,Date,Balance', '1,Badr,2026-02-01,5'))
  // Somebody edits Amal after the import. His phone, untouched since, goes back to 1, while the
  // new region and e-mail stay. Badr is kept by his invoice, and Celia, whom nothing uses, goes.
  put(company, 'customers', { ...(company.customers[0] as Party), region: 'Sharjah', email: 'a@a.ae' })
  expect(undoImport(company, batch?.id ?? '', '')).toEqual(['Badr (1 use)'])
  expect(company.customers).toEqual([
    { id: 'a', name: 'Amal', phone: '1', region: 'Sharjah', email: 'a@a.ae' },
    expect.objectContaining({ id: badr }),
  ])
  choose(company, { closedTo: '2026-02-28' })
  expect(() => undoImport(company, invoices.batch?.id ?? '', '')).toThrow('Cannot undo: 1 imported document(s)')
})

test('ledgers may have a column for each side, and lists of invoices have some that nobody owes', async () => {
  const company = opened()
  // The second row of heads splits “Opening Balance” into its sides. “Credit limit” has the word
  // credit in it, too, but its 5000 is no balance.
  const list = [
    ['Ledger', 'Parent', 'Credit limit', 'Opening Balance', ''],
    ['', '', '', 'Debit', 'Credit'],
    ['Ravi & Sons', 'Sundry Debtors', 5000, '1,20,000.00', ''],
    ['Mehta Steel', 'Sundry Creditors', '', '', '2,50,000.00'],
  ]
  await bring(company, ['ledgers', 'Ledgers.xlsx', [['Ledgers', list]]])
  const invoices = ['INV-1,Ravi & Sons,2026-02-01,100,Draft', 'INV-2,Ravi & Sons,2026-02-01,-50,Sent']
  await bring(company, csv('openinv', 'Number,Customer,Date,Balance,Invoice status', ...invoices))
  // The draft is skipped. The credit note of 50 raises the imported opening balance to 120050 and
  // takes 50 off again, so 120000 remains.
  expect(company.customers.map(({ id }) => custBalance(company, id))).toEqual([120_000])
  expect(company.suppliers.map(({ id }) => suppBalance(company, id))).toEqual([250_000])
})

test('what was erased of somebody isn’t kept for an undo', async () => {
  const company = opened({ customers: [{ id: 'a', name: 'Amal', phone: '050 1234567' }] })
  await bring(company, csv('customers', 'Name,Phone', 'Amal,050 7654321'), { dup: 'update' })
  // The update left the old phone number in the log for an undo. Both numbers begin with 050, so
  // neither may be left after erasing.
  eraseSubject(company, 'c', 'a')
  expect(JSON.stringify(company.importLog)).not.toMatch(/050/)
})

// In each table Van comes to 900 and Rounding off to a credit of 4. An end balance goes before the
// initial one and the moves, which make 700 + 300 - 100. A balance column that equals its sides
// counts once, and one beside mere moves, as 900 beside 300 and 100, counts by itself. Two rows of
// one ledger add up: 1000 - 100.
test.each<[string, Cell[][]]>([
  [
    'heads in several rows',
    [
      ['Particulars', 'Falcon Trading LLC', ''],
      ['', 'Closing Balance', ''],
      ['', 'Debit', 'Credit'],
      ['Van', 900, ''],
      ['Rounding off', '', 4],
    ],
  ],
  [
    'how it began, and what moved it',
    [
      ['', 'Initial balance', '', 'March 2026', '', 'End balance', ''],
      ['Account', 'Debit', 'Credit', 'Debit', 'Credit', 'Debit', 'Credit'],
      ['Van', 700, '', 300, 100, 900, ''],
      ['Rounding off', '', '', '', 4, '', 4],
    ],
  ],
  [
    'the same balance twice',
    [
      ['Account', 'Debit', 'Credit', 'Balance'],
      ['Van', 900, '', 900],
      ['Rounding off', '', 4, '4 Cr'],
    ],
  ],
  [
    'what moved it, and what became of it',
    [
      ['Account', 'Debit', 'Credit', 'Closing balance'],
      ['Van', 300, 100, 900],
      ['Rounding off', '', 1, '4 Cr'],
    ],
  ],
  [
    'a ledger in two rows',
    [
      ['Account', 'Debit', 'Credit'],
      ['Van', 1000, ''],
      ['Rounding off', '', 4],
      ['Van', '', 100],
    ],
  ],
])('a trial balance brings each balance once: %s', async (_, rows) => {
  const company = opened({ ledgers: [{ id: 'L:van', name: 'Van', group: 'fixed', opening: 0, note: '' }] })
  await bring(company, [
    'openbal',
    'TrialBal.xlsx',
    [['Trial Balance', [['Falcon Trading LLC'], ...rows, ['Grand Total', 900, 4]]]],
  ])
  // Van is there and gets the balance itself. Rounding off is a ledger of the program, so a new
  // one beside it holds the opening balance, below zero for a credit.
  expect(company.ledgers.map(({ name, opening }) => [name, opening])).toEqual([
    ['Van', 900],
    ['Rounding off (opening)', -4],
  ])
})

test('the stock is worth the same, whichever of its lists comes first', async () => {
  const list = csv('ledgers', 'Account,Type,Balance', 'Stock-in-hand,Stock,20', 'Van,Fixed assets,5')
  const stock = csv('items', 'Name,Cost,Quantity', 'Bolt,2,4', 'Nut,4,3')
  // 8 for the bolts and 12 for the nuts make the same 20 that the list has for the stock. After
  // the list, the items set that ledger to 0; after the items, the row of the ledger is refused.
  // Counting both would give 40.
  for (const files of [
    [list, stock],
    [stock, list],
  ]) {
    const company = opened()
    const batches = []
    for (const file of files) batches.unshift((await bring(company, file)).batch?.id ?? '')
    expect(sheetOf(company)).toMatchObject({ stock: 20, fixed: 5 })
    for (const id of batches) expect(undoImport(company, id, '')).toEqual([])
    expect([company.items, company.ledgers]).toEqual([[], []])
  }
})

test('what all parties owe together becomes nobody’s balance', async () => {
  const company = opened({ items: [{ id: 'x', name: 'Bolt', track: true, openQty: 10, cost: 2 }] })
  const chart = csv(
    'ledgers',
    'Account,Type,Balance',
    'Accounts Receivable,Accounts receivable (A/R),900',
    'Stock-in-hand,Stock,20',
    'Rent,Current Assets,5',
  )
  // None of the rows can be taken: the first adds up all customers, the second repeats the 20 that
  // the item is worth, and “Current Assets” names no group. So the import fails as a whole, and
  // its message is caught here in place of rows.
  expect(await said(company, chart).catch(({ message }) => message)).toBe(
    'No row can be imported – fix the errors first',
  )
  expect([company.customers, company.ledgers]).toEqual([[], []])
})

// Some of these lie close together: loans that are an asset go to `advances`, secured ones to
// `loans`. “Current Assets” fits no single group and stays undefined, so that the ledger list
// reports it instead of guessing.
test.each([
  ['Sundry Debtors', 'debtors'],
  ['Bank OD A/c', 'bank'],
  ['Indirect Expenses (Admin)', 'indexp'],
  ['Direct Expense', 'direxp'],
  ['Other Income', 'indinc'],
  ['Cost of Goods Sold', 'direxp'],
  ['Loans & Advances (Asset)', 'advances'],
  ['Secured Loans', 'loans'],
  ['Credit Card', 'curliab'],
  ['Long Term Liabilities', 'loans'],
  ['Non-current Asset', 'fixed'],
  ['Current Assets', undefined],
])('the group %s is %s', (name, group) => {
  expect(migGroup(name)).toBe(group)
})
