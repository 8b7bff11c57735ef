import type { Access } from '../core/access/access'
import type { Collections, Company } from '../core/company'
import { defaultTaxRate } from '../core/money/region'
import { amountCell, type Cell, type SheetRow } from '../core/output/sheets'
import { avgCost } from '../core/stock/costing'
import type { Item } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import type { Side } from '../core/trade/doctypes'
import { type Party, partyBalance } from '../core/trade/parties'
import { today } from '../core/values/dates'
import { num } from '../core/values/values'
import { finishItem, newItem } from '../inventory/items/items'
import { newParty } from '../parties/parties'

/** A column of a spreadsheet, and the field that it fills. */
export interface SheetColumn<Row> {
  name: string
  key: keyof Row & string
  kind?: 'number' | 'yes' | 'lines'
  /** A number that is written as an amount. */
  isPrice?: true
  /** Other heads that mean the same, whatever stands between their letters. */
  also?: readonly string[]
  /** What an empty cell means, where that isn't nothing. */
  empty?: (company: Company) => string | number
  access?: Access
}

/** How records of a kind are read from a spreadsheet, and written into one. */
export interface SheetKind<Row> {
  columns: readonly SheetColumn<Row>[]
  /** What follows from other records: written, but not read. */
  figures: readonly { name: string; value: (company: Company, row: Row) => SheetRow[number]; access?: Access }[]
  /** A row as somebody may fill it in. */
  example: readonly Cell[]
  /** What a new record has where the file says nothing. */
  blank: (company: Company) => Row
  /** What follows for a record from what a row changes. */
  completed?: (changes: Partial<Row>, record: Row) => Partial<Row>
  /** Completes a record right before it is stored. */
  finish?: (company: Company, record: Row) => void
}

const PARTY_COLUMNS: SheetColumn<Party>[] = [
  { name: 'Code', key: 'code', also: ['Customer code', 'Supplier code', 'Account code'] },
  {
    name: 'Name',
    key: 'name',
    also: ['Customer name', 'Supplier name', 'Company name', 'Party name', 'Company', 'Customer', 'Supplier'],
  },
  { name: 'Group', key: 'group', also: ['Customer group', 'Supplier group', 'Category'] },
  { name: 'Contact', key: 'contact', also: ['Contact person', 'Contact name'] },
  {
    name: 'Phone',
    key: 'phone',
    also: ['Mobile', 'Telephone', 'Tel', 'Phone no', 'Phone number', 'Mobile no', 'Contact no', 'Contact number'],
  },
  { name: 'Email', key: 'email', also: ['Email address', 'Mail'] },
  { name: 'TaxId', key: 'taxId', also: ['TRN', 'Tax no', 'Tax number', 'VAT no', 'VAT number', 'GSTIN', 'NTN'] },
  { name: 'Region', key: 'region', also: ['City', 'Emirate', 'State', 'Area'] },
  { name: 'Terms', key: 'terms', also: ['Payment days', 'Credit days', 'Payment terms'], kind: 'number' },
  { name: 'Discount', key: 'disc', also: ['Default discount'], kind: 'number' },
  { name: 'Address', key: 'address', also: ['Billing address'], kind: 'lines' },
  { name: 'Ship', key: 'ship', also: ['Shipping address', 'Delivery address', 'Ship to'], kind: 'lines' },
  { name: 'Notes', key: 'notes', also: ['Note', 'Remarks'], kind: 'lines' },
]
const ONLY_CUSTOMERS: readonly string[] = ['disc', 'ship']

const partySheet = (side: Side, example: Cell[]): SheetKind<Party> => ({
  columns: PARTY_COLUMNS.filter(({ key }) => side === 'c' || !ONLY_CUSTOMERS.includes(key)),
  figures: [{ name: 'Balance', value: (company, { id }) => amountCell(company, partyBalance(company, side, id)) }],
  example,
  blank: company => ({ ...newParty(company, side), code: '' }),
})

const COST: Access = { right: 'cost' }

export type SheetName = 'customers' | 'suppliers' | 'items'

export const IMPORT_COLS: { [N in SheetName]: SheetKind<Collections[N]> } = {
  customers: partySheet('c', [
    ...['C-900', 'Sample Trading LLC', 'Retail', 'Amina', '+971 4 000 0000', 'amina@example.com', '100000000000003'],
    ...['Dubai', 30, 0, 'Shop 1, Example Street, Dubai', '', ''],
  ]),
  suppliers: partySheet('s', [
    ...['S-900', 'Sample Supplies LLC', 'Hardware', 'Yusuf', '+971 6 000 0000', 'yusuf@example.com', '', 'Sharjah', 30],
    ...['Warehouse 1, Example Road, Sharjah', ''],
  ]),
  items: {
    columns: [
      { name: 'Code', key: 'code', also: ['Item code', 'Product code', 'Item no', 'Part no', 'Part number'] },
      { name: 'Barcode', key: 'sku', also: ['SKU', 'Barcode / SKU', 'EAN', 'UPC'] },
      { name: 'Name', key: 'name', also: ['Item name', 'Product name', 'Item', 'Product', 'Description'] },
      { name: 'Category', key: 'category', also: ['Item group', 'Product group', 'Group'] },
      { name: 'Unit', key: 'unit', also: ['UOM', 'Unit of measure'], empty: () => 'pcs' },
      {
        name: 'Price',
        key: 'price',
        also: ['Selling price', 'Sale price', 'Sales price', 'Unit price', 'Selling rate', 'Rate'],
        kind: 'number',
        isPrice: true,
      },
      {
        name: 'Cost',
        key: 'cost',
        also: ['Cost price', 'Purchase price', 'Buying price', 'Purchase rate'],
        kind: 'number',
        isPrice: true,
        access: COST,
      },
      {
        name: 'Tax',
        key: 'tax',
        also: ['Tax rate', 'VAT', 'VAT rate', 'GST', 'GST rate'],
        kind: 'number',
        empty: company => defaultTaxRate(company, today()),
      },
      { name: 'Spec', key: 'spec', also: ['Specification', 'Description', 'Details'], kind: 'lines' },
      { name: 'Weight', key: 'weight', also: ['Weight kg', 'Weight per unit'], kind: 'number', empty: () => '' },
      {
        name: 'OpeningStock',
        key: 'openQty',
        also: ['Opening qty', 'Opening quantity', 'Opening stock qty'],
        kind: 'number',
      },
      { name: 'Reorder', key: 'reorder', also: ['Reorder level', 'Minimum stock', 'Min stock'], kind: 'number' },
      { name: 'TrackStock', key: 'track', kind: 'yes' },
    ],
    figures: [
      { name: 'InStock', value: (company, { id, track }) => (track ? stockQty(company, id) : null) },
      { name: 'AvgCost', value: (company, { id }) => amountCell(company, avgCost(company, id)), access: COST },
      {
        name: 'StockValue',
        value: (company, { id, track }) =>
          track ? amountCell(company, stockQty(company, id) * avgCost(company, id)) : null,
        access: COST,
      },
    ],
    example: [
      ...['P-900', '6290000000000', 'Sample item', 'General', 'pcs', 10, 6, 5, 'Size, colour, material', 0.5, 100, 10],
      'yes',
    ],
    blank: company => ({ ...newItem(company), code: '', track: false }),
    completed: ({ openQty, track }, item) => ({
      ...((openQty ?? track) !== undefined && { track: item.track || num(item.openQty) > 0 }),
      ...(openQty !== undefined && { openDate: today() }),
    }),
    finish: finishItem,
  } satisfies SheetKind<Item>,
}
