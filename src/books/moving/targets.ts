/*
 * Holds the choices for bringing data along from another program: what can be imported, and which
 * programs it may come from, each with a name and instructions. The keys of both tables become
 * types, so a new row widens its type by itself. The column heads of a chosen file are boiled down
 * to one text, and the first matching pattern names the source.
 */
import { migNorm } from '../../imports/cells'
import type { ImportKind } from '../../imports/kind'
import { listKind } from '../../imports/lists'
import { openbill, openinv } from './documents'
import { items, ledgers, openbal } from './ledgers'

/** What can be brought along from another program, in the order in which it goes well. */
export const MIG_T = {
  customers: listKind('customers', 'Customers'),
  suppliers: listKind('suppliers', 'Suppliers'),
  items,
  ledgers,
  openbal,
  openinv,
  openbill,
} satisfies Record<string, ImportKind>

export type MigTarget = keyof typeof MIG_T

/** Where it comes from: its name, and how to get the file there. */
export const MIG_SRC = {
  auto: [
    'Find out automatically',
    'Choose the file – the source and the columns are found automatically; you can change every match.',
  ],
  tally: [
    'TallyPrime',
    'TallyPrime: Display → List of Accounts / Ledgers → Export (Excel). Use “Chart of accounts” to bring ledgers with their groups and opening balances; outstanding bills from Display → Statements of Accounts → Outstandings → Export.',
  ],
  quickbooks: [
    'QuickBooks',
    'QuickBooks: Reports → Customer / Vendor / Item list → Export to Excel; open invoices from “Open invoices” report.',
  ],
  zoho: ['Zoho Books', 'Zoho Books: Settings → Export data → Contacts / Items / Invoices (CSV).'],
  xero: ['Xero', 'Xero: Contacts → Export; Products and services → Export; Business → Invoices → Export.'],
  vyapar: ['Vyapar', 'Vyapar: Utilities → Export to Excel (parties, items).'],
  odoo: ['Odoo / ERPNext', 'Odoo / ERPNext: list view → Export (choose the fields), or Data Import Tool → download.'],
  ql: ['Quarlo template / other Excel', 'Any Excel / CSV: first row = column names. Match the columns below.'],
} as const

export type MigSource = keyof typeof MIG_SRC

/** What heads tell of the program that wrote them. The first that fits counts. */
const SIGNS: readonly (readonly [MigSource, RegExp])[] = [
  ['tally', /under.*openingbalance|openingbalance.*under/],
  ['xero', /\*|contactname/],
  ['zoho', /displayname|emailid|gstidentification/],
  ['quickbooks', /qtyonhand|openbalance|billingstreet/],
  ['vyapar', /phoneno|partyname/],
  ['odoo', /internalreference|listprice/],
]

/**
 * The answer is a guess from the heads alone. It is never 'auto', since no sign carries that key.
 */
export function migDetect(heads: readonly string[]): MigSource {
  // The star is put back in front of the normalised head because one sign looks for it. Joining
  // all heads lets a pattern span two columns, as “under” and “openingbalance” do in either order.
  const text = heads.map(head => (head.includes('*') ? '*' : '') + migNorm(head)).join('|')
  // No heads give an empty text, which fits no sign, so the result is 'ql'.
  return SIGNS.find(([, sign]) => sign.test(text))?.[0] ?? 'ql'
}
