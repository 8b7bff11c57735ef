/*
 * Lays down as data how customers, suppliers and items stand in a spreadsheet, for reading as well
 * as writing. Each kind pairs its columns with computed figures, an example row and the defaults
 * of a new record; customers and suppliers come from one builder that takes the side. Columns give
 * the field kind and the other heads by which `placesOf` can find them, while `completed` and
 * `finish` add what a row brings about beyond its own cells. The cells of an example stand in the
 * order of the columns, so the two have to change together.
 */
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
import type { ImportField } from './kind'

/** A column of a spreadsheet, and the field that it fills. */
export interface SheetColumn<Row> extends ImportField {
  key: keyof Row & string
  /** What an empty cell means, where that isn't nothing. */
  empty?: (company: Company) => string | number
  access?: Access
}

/** How records of a kind are read from a spreadsheet, and written into one. */
export interface SheetKind<Row> {
  columns: readonly SheetColumn<Row>[]
  /** What sheets with such records are called. */
  sheets: RegExp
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

/**
 * `placesOf` prefers the earlier of the other heads, and some heads stand under two columns.
 * “Contact name” alone scores 893 + 50 = 943 for the required Name and 899 for Contact, so it
 * becomes the name. Next to “Customer name”, which scores 950, it goes to Contact.
 */
const PARTY_COLUMNS: SheetColumn<Party>[] = [
  {
    name: 'Code',
    key: 'code',
    also: [
      'Customer code',
      'Supplier code',
      'Account code',
      'Customer ID',
      'Vendor ID',
      'Contact ID',
      'Party ID',
      'Ref',
    ],
  },
  {
    name: 'Name',
    key: 'name',
    required: true,
    also: [
      ...['Customer name', 'Supplier name', 'Vendor name', 'Display name', 'Company name', 'Party name', 'Ledger name'],
      ...['Contact name', 'Company', 'Customer', 'Supplier', 'Vendor', 'Party', 'Particulars'],
    ],
  },
  { name: 'Group', key: 'group', also: ['Customer group', 'Supplier group', 'Category', 'Customer type'] },
  {
    name: 'Contact',
    key: 'contact',
    label: 'Contact person',
    also: ['Contact person', 'Contact name', 'Primary contact'],
  },
  {
    name: 'Phone',
    key: 'phone',
    also: [
      ...['Mobile', 'Telephone', 'Tel', 'Phone no', 'Phone number', 'Mobile no', 'Mobile phone', 'Contact no'],
      ...['Contact number', 'Main phone', 'Phone numbers'],
    ],
  },
  { name: 'Email', key: 'email', label: 'E-mail', also: ['Email address', 'Email ID', 'Mail', 'Main email'] },
  {
    name: 'TaxId',
    key: 'taxId',
    label: 'Tax number',
    also: [
      ...['TRN', 'Tax no', 'Tax number', 'VAT no', 'VAT number', 'GSTIN', 'GSTIN/UIN', 'NTN', 'VAT'],
      ...['GST identification number (GSTIN)', 'Tax registration number'],
    ],
  },
  {
    name: 'Region',
    key: 'region',
    label: 'City / state',
    also: ['City', 'Emirate', 'State', 'Area', 'Billing city', 'PO City', 'Place of supply'],
  },
  {
    name: 'Terms',
    key: 'terms',
    label: 'Credit days',
    also: ['Payment days', 'Credit days', 'Payment terms', 'Credit period', 'Due days'],
    kind: 'days',
  },
  { name: 'Discount', key: 'disc', label: 'Discount %', also: ['Default discount'], kind: 'number' },
  {
    name: 'Address',
    key: 'address',
    also: ['Billing address', 'Billing street', 'Bill to', 'Street', 'PO address line 1'],
    kind: 'lines',
  },
  {
    name: 'Ship',
    key: 'ship',
    label: 'Shipping address',
    also: ['Shipping address', 'Delivery address', 'Ship to'],
    kind: 'lines',
  },
  { name: 'Notes', key: 'notes', also: ['Note', 'Remarks'], kind: 'lines' },
  { name: 'CreditLimit', key: 'creditLimit', label: 'Credit limit', also: ['Limit'], kind: 'number', isPrice: true },
]
const ONLY_CUSTOMERS: readonly string[] = ['disc', 'ship', 'creditLimit']

/** A balance as it is today is the one that the books here begin with. */
const TODAY = ['Balance', 'Closing balance', 'Outstanding', 'Amount due', 'Balance total', 'Open balance']

/**
 * Above zero is the usual debt on both sides: what a customer owes, and what is owed to a
 * supplier. `above` tells `readLine` which way to turn a signed amount, so “500 Cr” becomes 500
 * for a supplier and stays -500 for a customer. `sided` lets a debit or credit mark in another
 * column decide. A bare 500 stays 500 for both.
 */
const openingOf = (side: Side): SheetColumn<Party> => ({
  name: 'OpeningBalance',
  key: 'openBal',
  label: side === 'c' ? 'Opening balance (they owe)' : 'Opening balance (we owe)',
  also: [...TODAY, side === 'c' ? 'Receivable' : 'Payable'],
  kind: 'number',
  isPrice: true,
  above: side === 'c' ? 'dr' : 'cr',
  sided: true,
})

/**
 * The opening balance comes after the filtered columns, so it is the last cell of either example.
 * A new column for customers alone has to be in `ONLY_CUSTOMERS` too, or the supplier's example no
 * longer lines up.
 */
const partySheet = (side: Side, example: Cell[]): SheetKind<Party> => ({
  columns: [...PARTY_COLUMNS.filter(({ key }) => side === 'c' || !ONLY_CUSTOMERS.includes(key)), openingOf(side)],
  sheets: side === 'c' ? /customer|client|debtor/i : /supplier|vendor|creditor/i,
  figures: [{ name: 'Balance', value: (company, { id }) => amountCell(company, partyBalance(company, side, id)) }],
  example,
  blank: company => ({ ...newParty(company, side), code: '', notes: 'Imported' }),
})

/**
 * One object for the cost column and for the figures that are worked out from the average cost, so
 * that they ask for the same right.
 */
const COST: Access = { right: 'cost' }

export type SheetName = 'customers' | 'suppliers' | 'items'

/**
 * Each name is also that of a collection, which gives the type of the rows, and a name without an
 * entry here doesn't compile. Item heads overlap as well: “SKU” scores 899 for Code and 897 for
 * Barcode, so it is read as the code, unless a “Code” head with 1000 has taken that field and
 * leaves it to the barcode.
 */
export const IMPORT_COLS: { [N in SheetName]: SheetKind<Collections[N]> } = {
  customers: partySheet('c', [
    ...['C-900', 'Sample Trading LLC', 'Retail', 'Amina', '+971 4 000 0000', 'amina@example.com', '100000000000003'],
    ...['Dubai', 30, 0, 'Shop 1, Example Street, Dubai', '', '', 5000, 0],
  ]),
  suppliers: partySheet('s', [
    ...['S-900', 'Sample Supplies LLC', 'Hardware', 'Yusuf', '+971 6 000 0000', 'yusuf@example.com', '', 'Sharjah', 30],
    ...['Warehouse 1, Example Road, Sharjah', '', 0],
  ]),
  items: {
    columns: [
      {
        name: 'Code',
        key: 'code',
        also: ['Item code', 'SKU', 'Product code', 'Item no', 'Part no', 'Part number', 'Internal reference'],
      },
      { name: 'Barcode', key: 'sku', also: ['Barcode / SKU', 'EAN', 'UPC', 'SKU'] },
      {
        name: 'Name',
        key: 'name',
        required: true,
        also: [
          'Item name',
          'Product name',
          'Item',
          'Product',
          'Stock item',
          'Product/Service',
          'Description',
          'Particulars',
        ],
      },
      {
        name: 'Category',
        key: 'category',
        also: ['Item group', 'Product group', 'Product category', 'Stock group', 'Group'],
      },
      { name: 'Unit', key: 'unit', also: ['UOM', 'Unit of measure', 'Units', 'Base unit'], empty: () => 'pcs' },
      {
        name: 'Price',
        key: 'price',
        label: 'Sale price',
        also: [
          ...[
            'Selling price',
            'Sale price',
            'Sales price',
            'Unit price',
            'Selling rate',
            'Sales unit price',
            'List price',
          ],
          ...['Rate', 'MRP'],
        ],
        kind: 'number',
        isPrice: true,
      },
      {
        name: 'Cost',
        key: 'cost',
        also: [
          ...['Cost price', 'Purchase price', 'Buying price', 'Purchase rate', 'Purchases unit price', 'Purchase cost'],
          ...['Standard rate', 'Average cost', 'Unit cost'],
        ],
        kind: 'number',
        isPrice: true,
        access: COST,
      },
      {
        name: 'Tax',
        key: 'tax',
        label: 'Tax %',
        also: ['Tax rate', 'Tax percentage', 'VAT', 'VAT rate', 'GST', 'GST rate', 'Sales tax rate', 'IGST rate'],
        kind: 'number',
        // A function, so the rate is looked up for the company and the day of the call and not
        // when the module loads. With a company rate of 5 an empty cell gives 5, while a written 0
        // stays 0.
        empty: company => defaultTaxRate(company, today()),
      },
      {
        name: 'Spec',
        key: 'spec',
        label: 'Specification',
        also: ['Specification', 'Description', 'Details'],
        kind: 'lines',
      },
      { name: 'Weight', key: 'weight', also: ['Weight kg', 'Weight per unit'], kind: 'number', empty: () => '' },
      {
        name: 'OpeningStock',
        key: 'openQty',
        label: 'Opening stock',
        also: [
          ...[
            'Opening qty',
            'Opening quantity',
            'Opening stock qty',
            'In stock',
            'Stock',
            'Stock on hand',
            'Qty on hand',
          ],
          ...['Quantity on hand', 'On hand', 'Closing quantity', 'Quantity', 'Qty'],
        ],
        kind: 'number',
      },
      {
        name: 'Reorder',
        key: 'reorder',
        label: 'Re-order level',
        also: ['Reorder level', 'Reorder point', 'Minimum stock', 'Min stock', 'Minimum stock quantity'],
        kind: 'number',
      },
      { name: 'TrackStock', key: 'track', label: 'Kept in stock', kind: 'yes' },
    ],
    sheets: /item|product|stock|inventory/i,
    figures: [
      { name: 'InStock', value: (company, { id, track }) => (track ? stockQty(company, id) : null) },
      { name: 'AvgCost', value: (company, { id }) => amountCell(company, avgCost(company, id)), access: COST },
      {
        name: 'StockValue',
        // Null tells an item that isn't kept in stock from one with none left, whose amount is 0.
        // Otherwise 10 pieces at an average cost of 6 give 60.
        value: (company, { id, track }) =>
          track ? amountCell(company, stockQty(company, id) * avgCost(company, id)) : null,
        access: COST,
      },
    ],
    example: [
      ...['P-900', '6290000000000', 'Sample item', 'General', 'pcs', 10, 6, 5, 'Size, colour, material', 0.5, 100, 10],
      'yes',
    ],
    // A new item starts as not kept in stock. `completed` turns that on where the row gives an
    // opening stock or a re-order level other than zero.
    blank: company => ({ ...newItem(company), code: '', track: false }),
    // Sets `track` only where the row gives at least one of the three fields, so a mere price list
    // leaves it alone; spreading `false` adds nothing. An item that has `track` set keeps it, and
    // an opening stock of 5 sets it where it was off. A given opening stock, even 0, is dated
    // today; without one the old date stays.
    completed: ({ openQty, reorder, track }, item) => ({
      ...((openQty ?? reorder ?? track) !== undefined && {
        track: item.track || Boolean(num(item.openQty) || num(item.reorder)),
      }),
      ...(openQty !== undefined && { openDate: today() }),
    }),
    finish: finishItem,
  } satisfies SheetKind<Item>,
}
