import type { Company } from '../company'

/** Whose side something is on: a customer's or a supplier's. */
export type Side = 'c' | 's'

/** The list that holds the parties of a side. */
export const partyList = (side: Side) => (side === 's' ? 'suppliers' : 'customers')

export interface DocType {
  /** Name. `typeName` knows what the company calls it. */
  n: string
  /** Arabic title, printed under the English one. */
  ar: string
  /** Colour. */
  c: string
  /** Whom it is for: a customer or a supplier. */
  party: Side
  /** Whether it shows prices and amounts, or only lists goods. */
  prices: boolean
  /** How it counts in sales and in the customer's balance. */
  sale: -1 | 0 | 1
  /** How it counts in purchases and in the supplier's balance. */
  buy: -1 | 0 | 1
  /** Whether it is due some day, takes payments and has a balance. */
  pay: boolean
  /** Which way it moves stock in a company that moves stock on invoices. */
  stockInv: -1 | 0 | 1
  /** The same where stock moves on deliveries. */
  stockDel: -1 | 0 | 1
  /** Whether it lists weights. */
  wt: boolean
}

const type = (party: Side, n: string, ar: string, c: string, more: Partial<DocType> = {}): DocType => ({
  n,
  ar,
  c,
  party,
  prices: true,
  sale: 0,
  buy: 0,
  pay: false,
  stockInv: 0,
  stockDel: 0,
  wt: false,
  ...more,
})

/** What each kind of document is and does, in the order of the type lists. */
export const T: Record<string, DocType> = {
  QT: type('c', 'Quotation', 'عرض سعر', '#0369a1'),
  PI: type('c', 'Proforma Invoice', 'فاتورة مبدئية', '#7c3aed'),
  SO: type('c', 'Sales Order', 'أمر بيع', '#2563eb'),
  INV: type('c', 'Invoice', 'فاتورة', '#c2410c', { sale: 1, pay: true, stockInv: -1 }),
  TI: type('c', 'Tax Invoice', 'فاتورة ضريبية', '#dc2626', { sale: 1, pay: true, stockInv: -1 }),
  RC: type('c', 'Receipt', 'إيصال استلام', '#15803d'),
  DN: type('c', 'Delivery Note', 'إشعار تسليم', '#9333ea', { prices: false, stockDel: -1 }),
  PS: type('c', 'Packing Slip', 'قسيمة تعبئة', '#c026d3', { prices: false }),
  PL: type('c', 'Packing List', 'قائمة التعبئة', '#db2777', { prices: false, wt: true }),
  WL: type('c', 'Weight List', 'قائمة الأوزان', '#4d7c0f', { prices: false, wt: true }),
  CN: type('c', 'Credit Note', 'إشعار دائن', '#e11d48', { sale: -1, stockInv: 1, stockDel: 1 }),
  DBN: type('c', 'Debit Note', 'إشعار مدين', '#a16207', { sale: 1, pay: true }),
  PO: type('s', 'Purchase Order', 'أمر شراء', '#0f766e'),
  PB: type('s', 'Purchase Bill', 'فاتورة شراء', '#0f766e', { buy: 1, pay: true, stockInv: 1, stockDel: 1 }),
  PR: type('s', 'Purchase Return', 'مرتجع مشتريات', '#be123c', { buy: -1, stockInv: -1, stockDel: -1 }),
}

export const SALES_TYPES = Object.keys(T).filter(key => T[key]?.party === 'c')
export const BUY_TYPES = Object.keys(T).filter(key => T[key]?.party === 's')

/** A document, as far as its type tells what it is. */
interface Typed {
  type: string
}
/** Whether it is for a customer, not from a supplier. */
export const isSale = ({ type }: Typed) => T[type]?.party !== 's'
export const hasPrices = ({ type }: Typed) => T[type]?.prices === true
export const isPayable = ({ type }: Typed) => T[type]?.pay === true
/** Whether it gives money back: a credit note, or a purchase return. */
export const isNote = ({ type }: Typed) => T[type]?.sale === -1 || T[type]?.buy === -1

/** Whether it bills a customer, with tax or without. */
export const isInvoice = ({ type }: Typed) => type === 'TI' || type === 'INV'

/** The list that holds the parties of a type's documents. */
export const partiesOf = (type: string) => partyList(isSale({ type }) ? 'c' : 's')

/** What the company calls a kind of document. It is the user's text: escape it. */
export const typeName = ({ settings }: Company, key: string): string => settings.typeNames[key] || (T[key]?.n ?? key)

/** What people call a document: "Tax Invoice TI-12". */
export const docName = (company: Company, { type, number }: Typed & { number: string }) =>
  `${typeName(company, type)} ${number}`

/** Words that can be stamped on a printed document. */
export const STAMPS = [
  '',
  'PAID',
  'UNPAID',
  'OVERDUE',
  'REMINDER',
  'DRAFT',
  'COPY',
  'DUPLICATE',
  'URGENT',
  'APPROVED',
  'CONFIDENTIAL',
  'REVISED',
  'CANCELLED',
  'RECEIVED',
] as const

/** Green for what is done, blue for what only informs, red for the rest and for the user's own words. */
export function stampColor(stamp: string): string {
  if (['PAID', 'RECEIVED', 'APPROVED'].includes(stamp)) return '#15803d'
  return ['COPY', 'DUPLICATE', 'REVISED', 'CONFIDENTIAL'].includes(stamp) ? '#2563eb' : '#dc2626'
}

/** Colours that can mark a document in lists. */
export const HL = ['', '#fde047', '#86efac', '#93c5fd', '#f9a8d4', '#fdba74', '#c4b5fd'] as const
