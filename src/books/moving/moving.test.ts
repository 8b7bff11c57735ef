import { beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { type Cell, xlsxBlob } from '../../core/output/sheets'
import { openStore, storeWith } from '../../core/store'
import { undoImport } from '../../imports/undoing'
import { balances } from '../balances'
import { ledgerInfo } from '../ledgers'
import { vatFigures } from '../taxreturn'
import { migGo, migRead, newMoving } from './moving'
import type { MigTarget } from './targets'

beforeEach(() => {
  vi.setSystemTime('2026-04-01')
  return () => vi.useRealTimers()
})

function opened(content: Parameters<typeof newCompany>[0] = {}): Company {
  const company = newCompany(content)
  openStore(storeWith(company))
  return company
}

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
    const { group } = ledgerInfo(company, id)
    sums.set(id === 'OPEN_EQ' ? id : group, (sums.get(id === 'OPEN_EQ' ? id : group) ?? 0) + balance)
  }
  return Object.fromEntries(
    [...sums].map(([group, sum]) => [group, Math.round(sum * 100) / 100]).filter(([, sum]) => sum),
  )
}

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
              ['Inventory Asset', 'Stock', 650],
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
              ['', 'Date', 'Transaction type', 'Num', 'Customer', 'Due date', 'Amount', 'Open balance'],
              ['Amal LLC'],
              ['', '03/25/2026', 'Invoice', '2024118', 'Amal LLC', '04/24/2026', 2500, 2000],
              ['', '03/05/2026', 'Invoice', '2024119', 'Amal LLC', '04/04/2026', 100, 100],
              ['Total for Amal LLC', '', '', '', '', '', 2600, 2100],
              ['Badr Co'],
              ['', '03/09/2026', 'Credit Memo', 'C-7', 'Badr Co', '', -60, -60],
              ['Total for Badr Co', '', '', '', '', '', -60, -60],
              ['TOTAL', '', '', '', '', '', 2540, 2040],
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
  expect(vatFigures(company, { from: '2026-01-01', to: '2026-12-31' })).toMatchObject({
    stdSales: 0,
    zeroSales: 0,
    purNet: 0,
  })
  for (const [id] of ids.reverse()) {
    states.pop()
    expect(undoImport(company, id, '')).toEqual([])
    expect(books(company)).toEqual(states.at(-1))
  }
})
