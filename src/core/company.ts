import type { AuditEntry } from './audit'
import { kindOf, TABLES } from './kinds/collections'
import type { RecordBinEntry } from './kinds/recordbin'
import type { CashAccount, MoneyTransfer } from './money/accounts'
import type { UserLedger, Voucher } from './money/ledgers'
import { defaultSettings, type Settings } from './settings/settings'
import type { Employee, PayRun, StaffTransaction, Timesheet } from './staff'
import type { Item } from './stock/items'
import type { LandedCost } from './stock/landed'
import type { StockAdjustment } from './stock/stock'
import type { Warehouse } from './stock/warehouses'
import type { ExpenseClaim } from './trade/claims'
import type { BinEntry, Doc, DocTemplate, RecurringRule } from './trade/documents'
import type { Expense } from './trade/expenses'
import type { Party } from './trade/parties'
import type { Payment } from './trade/payments'
import type { Project } from './trade/projects'
import type { Salesperson } from './trade/salespersons'
import { freeze } from './values/values'

// Locked days guard themselves in every company.
import './kinds/locked'
// Every company has these lists, whoever makes it.
import './audit'
import './kinds/recordbin'
import './money/accounts'
import './money/ledgers'
import './staff'
import './stock/items'
import './stock/landed'
import './stock/stock'
import './stock/warehouses'
import './trade/claims'
import './trade/documents'
import './trade/expenses'
import './trade/parties'
import './trade/payments'
import './trade/projects'
import './trade/salespersons'

/** The kinds of records that a company holds, each under the name of its list. Other folders add theirs. */
export interface Collections {
  customers: Party
  suppliers: Party
  items: Item
  salespersons: Salesperson
  docs: Doc
  payments: Payment
  templates: DocTemplate
  recurring: RecurringRule
  expenses: Expense
  claims: ExpenseClaim
  accounts: CashAccount
  stockAdj: StockAdjustment
  transfers: MoneyTransfer
  bin: BinEntry
  projects: Project
  employees: Employee
  timesheets: Timesheet
  payruns: PayRun
  empTx: StaffTransaction
  vouchers: Voucher
  ledgers: UserLedger
  warehouses: Warehouse
  audit: AuditEntry
  landCosts: LandedCost
  binRec: RecordBinEntry
}

type Lists = { readonly [Name in keyof Collections]: readonly Readonly<Collections[Name]>[] }

/** Always holds the newest lists and settings. These never change themselves: records.ts sets new ones. */
export type Company = Lists & {
  readonly settings: Readonly<Settings>
  /** Damaged records, by list: no figure could reckon with them, but nothing is thrown away. */
  readonly unreadable?: Readonly<Record<string, readonly unknown[]>>
}

/** A company with the given contents; for the rest it is new. */
export const newCompany = ({ settings, ...lists }: Partial<Lists> & { settings?: Partial<Settings> }): Company => {
  const first = Object.fromEntries(TABLES.map(name => [name, kindOf(name).first ?? []])) as unknown as Lists
  return {
    ...freeze(structuredClone({ ...first, ...lists })),
    settings: freeze({ ...defaultSettings(), ...structuredClone(settings) }),
  }
}

export const emptyCo = (name: string) => newCompany({ settings: defaultSettings(name) })
