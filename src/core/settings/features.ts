import type { Company } from '../company'
import { ST } from '../store'

export const APP_NAME = 'Quarlo ERP'

/** A part of the program that a company can switch off. Its data stays. */
export interface Feature {
  key: string
  label: string
  /** Off until the company chooses it. */
  off?: boolean
}

/** The switches in the order of Settings. */
export const FEATURES: { title: string; features: Feature[] }[] = [
  {
    title: 'Selling',
    features: [
      { key: 'pos', label: 'POS counter billing' },
      { key: 'sp', label: 'Salespersons & commission' },
      { key: 'pricelist', label: 'Price lists / price levels' },
      { key: 'credit', label: 'Customer credit limits' },
      { key: 'multicur', label: 'Multi-currency documents' },
      { key: 'peppol', label: 'Peppol PINT-AE e-invoice (UAE)' },
      { key: 'subs', label: 'Subscriptions (plans, automatic invoices, MRR)' },
    ],
  },
  {
    title: 'Buying & spending',
    features: [
      { key: 'purch', label: 'Purchases (orders, bills, returns)' },
      { key: 'proc', label: 'Procurement (requisitions, supplier quotes, goods received, landed cost)' },
      { key: 'exp', label: 'Expenses' },
      { key: 'pay', label: 'Payments screen' },
      { key: 'petty', label: 'Petty cash (funds, vouchers, top-up)' },
    ],
  },
  {
    title: 'Stock',
    features: [
      { key: 'stock', label: 'Stock / inventory' },
      { key: 'wh', label: 'Godowns / warehouses' },
      { key: 'batch', label: 'Batches & expiry dates' },
      { key: 'bom', label: 'Assemblies (bill of materials)' },
    ],
  },
  {
    title: 'People',
    features: [
      { key: 'hr', label: 'Employees & payroll' },
      { key: 'ts', label: 'Timesheets & attendance' },
      { key: 'wps', label: 'UAE WPS salary file' },
    ],
  },
  {
    title: 'Accounts',
    features: [
      { key: 'acct', label: 'Full accounting (ledgers, vouchers, balance sheet)' },
      { key: 'cc', label: 'Cost centres / projects' },
      { key: 'budget', label: 'Budgets' },
      { key: 'pdc', label: 'Post-dated cheques' },
      { key: 'recon', label: 'Bank reconciliation' },
      { key: 'lock', label: 'Transaction lock date' },
    ],
  },
  {
    title: 'System',
    features: [
      { key: 'auto', label: 'Templates & automatic schedules' },
      { key: 'login', label: 'User login & permissions' },
      { key: 'audit', label: 'Audit log (who changed what)' },
      { key: 'approve', label: 'Approval before posting (users other than Admin)', off: true },
    ],
  },
  { title: 'More tools', features: [{ key: 'barcode', label: 'Barcode labels for items' }] },
  {
    title: 'ERP',
    features: [
      { key: 'stockcount', label: 'Physical stock count' },
      { key: 'sections', label: 'Headings & subtotals in documents' },
    ],
  },
]

/** Whether a switch is on. Signing in protects all companies at once, so `login` belongs to the whole store. */
export function F({ settings }: Company, key: string): boolean {
  if (key === 'login') return Boolean(ST?.meta.login)
  const chosen = settings.features[key]
  if (chosen !== undefined) return Boolean(chosen)
  for (const { features } of FEATURES) for (const feature of features) if (feature.key === key) return !feature.off
  return false
}
