import type { Access } from '../access/access'
import type { Collections, Company } from '../company'
import { num } from '../values'

export type Name = keyof Collections

/** What the program has to know of a kind of records besides its fields. */
export interface Kind {
  /** What one of them is called, and many. */
  one: string
  many: string
  /** The modules whose users may write it, with blanks between them. For its buttons the first one counts. */
  modules: string
  /** The actions behind Edit and Delete, with what they take before the id. Without them there is the record form. */
  edit?: readonly [action: string, ...args: string[]]
  del?: readonly [action: string, ...args: string[]]
  /** Only its own module shows, changes and deletes it. */
  apart?: true
  /** Money, stock or work done: what such a record points at can't be deleted. */
  binds?: true
  /** Why a record has to stay. */
  stays?(company: Company, record: { id: string }): string | undefined

  /** The fields that point at such a record, wherever they are. */
  refs?: readonly string[]
  /** What stands before its id where a ledger is named. */
  ledger?: string
  /** Also tell a record from others with its name. */
  tell?: readonly string[]
  /** What fields are called whose names are too short for people. */
  labels?: Readonly<Record<string, string>>

  /** The dates that the lock tests. Where they aren't named, all fields count that are called so. */
  dates?: readonly string[]
  /** What the record form leaves alone: states, numbers, links, files. */
  fixed?: readonly string[]
  /** Only some users see these. */
  guarded?: readonly { fields: readonly string[]; access: Access }[]
}

/** The same, with the fields that its records really have. */
interface KindOf<Row extends { id: string }, Field extends string = keyof Row & string> extends Kind {
  stays?(company: Company, record: Row): string | undefined
  tell?: readonly Field[]
  dates?: readonly Field[]
  fixed?: readonly Field[]
}

/** The names of all lists, in module order. */
export const TABLES: Name[] = []

const kinds = new Map<Name, Kind>()

/** Gives every company a list of such records. Each module adds its own. */
export function collection<N extends Name>(name: N, kind: KindOf<Collections[N]>) {
  TABLES.push(name)
  kinds.set(name, kind)
}

export function kindOf(name: Name): Kind {
  const kind = kinds.get(name)
  if (!kind) throw new Error(`Nobody described the collection "${name}"`)
  return kind
}

/** The names of all kinds for which something holds. */
export const kindsWith = (holds: (kind: Kind) => unknown): Name[] => TABLES.filter(name => holds(kindOf(name)))

/** A name as it stands in the middle of a sentence: "customer", but "POS shift". */
export const inText = (name: string) => name.replace(/^[A-Z](?![A-Z])/, letter => letter.toLowerCase())

/** What only users of the payroll see of an employee. */
export const EMP_PAY_FIELDS: readonly string[] = [
  ...['basic', 'housing', 'transport', 'otherAllow', 'dailyRate', 'hourlyRate', 'otRate', 'fine', 'installment'],
  ...['openBal', 'iban', 'routing', 'cardNo', 'payChannel'],
]

const PARTY_LABELS = {
  taxId: 'Tax no.',
  terms: 'Payment days',
  disc: 'Default discount %',
  openBal: 'Opening balance',
  creditLimit: 'Credit limit',
  priceList: 'Price list',
  payTerm: 'Payment term',
  vatTreat: 'VAT treatment',
  ship: 'Shipping address 1',
  ship2: 'Shipping address 2',
  ship3: 'Shipping address 3',
  endpoint: 'Peppol endpoint',
  licence: 'Trade licence no.',
}

collection('customers', {
  one: 'Customer',
  many: 'Customers',
  modules: 'cust sales pos',
  edit: ['partyModal', 'c'],
  del: ['delParty', 'c'],
  refs: ['customerId', 'partyId'],
  ledger: 'C:',
  tell: ['code', 'phone', 'taxId'],
  labels: PARTY_LABELS,
  dates: [],
  fixed: ['priceList', 'vatTreat'],
})
collection('suppliers', {
  one: 'Supplier',
  many: 'Suppliers',
  modules: 'supp purch',
  edit: ['partyModal', 's'],
  del: ['delParty', 's'],
  refs: ['supplierId', 'partyId'],
  ledger: 'S:',
  tell: ['code', 'phone', 'taxId'],
  labels: PARTY_LABELS,
  dates: [],
  fixed: ['priceList', 'vatTreat'],
})
collection('items', {
  one: 'Item',
  many: 'Items',
  modules: 'items stock purch sales pos',
  edit: ['itemModal'],
  del: ['delItem'],
  refs: ['itemId'],
  tell: ['code', 'sku', 'spec', 'category'],
  labels: {
    sku: 'Barcode / SKU',
    tax: 'Tax %',
    mode: 'Price by',
    tiers: 'Volume prices',
    spec: 'Specification',
    track: 'Track stock',
    openQty: 'Opening stock',
    openDate: 'Opening stock date',
    openWh: 'Opening stock godown',
    reorder: 'Reorder level',
    bom: 'Kit components',
  },
  dates: [],
  fixed: ['photo', 'mode', 'kind'],
  guarded: [{ fields: ['cost'], access: { right: 'cost' } }],
})
collection('salespersons', {
  one: 'Salesperson',
  many: 'Salespersons',
  modules: 'sp sales',
  edit: ['spModal'],
  del: ['delSp'],
  refs: ['spId'],
  tell: ['phone'],
})
collection('docs', {
  one: 'Doc',
  many: 'Docs',
  modules: 'sales purch pos',
  apart: true,
  binds: true,
  refs: ['docId', 'billId'],
  tell: ['partyName'],
  dates: ['date'],
})
collection('payments', {
  one: 'Payment',
  many: 'Payments',
  modules: 'pay sales purch pos acc exp',
  apart: true,
  binds: true,
  dates: ['date'],
})
collection('templates', {
  one: 'Template',
  many: 'Templates',
  modules: 'auto sales purch',
  edit: ['editTemplate'],
  del: ['delTemplate'],
  fixed: ['type'],
})
collection('recurring', {
  one: 'Repeat document',
  many: 'Repeat documents',
  modules: 'auto sales purch',
  edit: ['recurEdit'],
  del: ['delRecur'],
  dates: [],
  fixed: ['kind', 'freq', 'count'],
})
collection('expenses', {
  one: 'Expense',
  many: 'Expenses',
  modules: 'exp acc',
  edit: ['expModal'],
  del: ['delExp'],
  binds: true,
  refs: ['expId'],
  tell: ['payee', 'desc'],
  dates: ['date'],
  fixed: ['number', 'receipt'],
})
collection('accounts', {
  one: 'Account',
  many: 'Accounts',
  modules: 'acc',
  edit: ['accModal'],
  del: ['delAcc'],
  refs: ['accountId'],
  ledger: 'A:',
  tell: ['number'],
  fixed: ['type'],
  stays({ accounts: [first, second], payments, empTx, bin }, { id, opening }) {
    if (!second) return 'Keep at least one account'
    if (num(opening)) return 'This account has an opening balance. Set it to 0 first.'
    // Restored, they would bring back money that is nowhere.
    if (bin.some(({ _payments }) => _payments.some(payment => 'accountId' in payment && payment.accountId === id)))
      return 'Documents in the recycle bin have payments in this account. Delete them for good first.'
    // Money that names no account counts in the first one, and would move to the next.
    const counts =
      payments.some(({ accountId, cnApp }) => !accountId && !cnApp) || empTx.some(tx => tx.accountId === '')
    if (id === first?.id && counts) return 'This account has payments. Move them first.'
  },
})
collection('stockAdj', {
  one: 'Stock adjustment',
  many: 'Stock adjustments',
  modules: 'stock',
  apart: true,
  binds: true,
  dates: ['date'],
})
collection('transfers', {
  one: 'Transfer',
  many: 'Transfers',
  modules: 'acc stock',
  apart: true,
  binds: true,
  dates: ['date'],
})
collection('bin', {
  one: 'Deleted doc',
  many: 'Deleted docs',
  modules: 'sales purch pos',
  apart: true,
  dates: ['date'],
})
collection('employees', {
  one: 'Employee',
  many: 'Employees',
  modules: 'hr',
  edit: ['empModal'],
  del: ['delEmp'],
  refs: ['empId', 'employeeId'],
  ledger: 'E:',
  tell: ['code', 'designation'],
  dates: [],
  fixed: ['payType', 'status', 'contract'],
  guarded: [{ fields: EMP_PAY_FIELDS, access: { view: 'payroll' } }],
})
collection('timesheets', { one: 'Timesheet', many: 'Timesheets', modules: 'hr', apart: true, binds: true })
collection('payruns', { one: 'Pay run', many: 'Pay runs', modules: 'hr', apart: true, binds: true })
collection('empTx', {
  one: 'Employee entry',
  many: 'Employee entries',
  modules: 'hr acc',
  apart: true,
  binds: true,
  dates: ['date'],
})
collection('vouchers', {
  one: 'Voucher',
  many: 'Vouchers',
  modules: 'books acc',
  apart: true,
  binds: true,
  dates: ['date', 'revDate'],
})
collection('ledgers', {
  one: 'Ledger',
  many: 'Ledgers',
  modules: 'books acc',
  edit: ['ledgerModal'],
  del: ['delLedger'],
  fixed: ['group'],
})
collection('warehouses', {
  one: 'Godown',
  many: 'Godowns',
  modules: 'stock',
  refs: ['wh', 'whId', 'openWh'],
  stays({ items }, { id }) {
    // What names no godown counts in it.
    if (id === 'wh1') return 'The first godown has to stay'
    if (items.some(({ openWh, openQty }) => openWh === id && num(openQty)))
      return 'Opening stock of items is in this godown. Change those first.'
  },
})
collection('posShifts', { one: 'POS shift', many: 'POS shifts', modules: 'pos', binds: true })
collection('audit', { one: 'Audit line', many: 'Audit lines', modules: 'set', apart: true })
collection('landCosts', {
  one: 'Landed cost',
  many: 'Landed costs',
  modules: 'purch stock',
  binds: true,
  dates: ['date'],
  fixed: ['billId', 'billNo', 'amount', 'basis', 'ledger'],
})
collection('binRec', {
  one: 'Deleted record',
  many: 'Deleted records',
  // Whoever deletes something puts it there.
  modules: 'set cust supp items sp stock exp acc books auto pos hr sales purch',
  apart: true,
})
