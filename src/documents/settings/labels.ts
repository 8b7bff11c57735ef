import type { Company } from '../../core/company'
import { firstSettings } from '../../core/settings/settings'

declare module '../../core/settings/settings' {
  interface Settings {
    /** The company's own words in place of `DEF_LABELS`. */
    labels: Record<string, string>
  }
}
firstSettings({ labels: {} })

/** Words on printed documents, in the order in which they are offered for change. */
export const DEF_LABELS: Record<string, string> = {
  billTo: 'Bill To',
  shipTo: 'Ship To',
  supplier: 'Supplier',
  number: 'No.',
  date: 'Date',
  due: 'Due Date',
  ref: 'Reference',
  sp: 'Salesperson',
  terms2: 'Payment Terms',
  shipDate: 'Shipping Date',
  no: '#',
  item: 'Item / Description',
  qty: 'Qty',
  unit: 'Unit',
  price: 'Unit Price',
  disc: 'Disc %',
  tax: 'Tax %',
  amount: 'Amount',
  weight: 'Weight (kg)',
  meas: 'L × W × H',
  subtotal: 'Subtotal',
  discount: 'Discount',
  shipping: 'Shipping',
  taxTotal: 'Tax',
  rounding: 'Rounding',
  total: 'Total',
  paid: 'Paid',
  balance: 'Balance Due',
  deposit: 'Deposit required',
  notes: 'Notes',
  terms: 'Terms & Conditions',
  signature: 'Authorised Signature',
  chop: 'Company Stamp',
  scan: 'Scan to pay',
  words: 'Amount in words',
  totalWeight: 'Total Weight',
  totalQty: 'Total Qty',
  trn: 'TRN',
}

/** A word on printed documents, as the company wants it. */
export const L = ({ settings }: Company, key: string): string | undefined => settings.labels[key] || DEF_LABELS[key]
