import type { Company } from '../company'
import { PACK_VERSION } from '../money/packs'
import { T } from '../trade/doctypes'
import { type NumberingSeries, newSeries } from '../trade/numbering'
import { type Figure, PALETTE } from '../values/values'
import type { ReportOptions } from './docoptions'

/** How salaries are worked out. */
export interface PayrollSettings {
  /** Days by which a month's salary is divided: those of the month itself, or a number. */
  dayBasis: number | 'month'
  otMult: number
  otHolidayMult: number
  /** For each day of absence. */
  fine: number
  absentDeduct: boolean
  /** Days of the week, Sunday 0. */
  weekOff: number[]
  leavePerYear: number
  hoursPerDay: number
  /** What half a day is paid of a whole one. */
  halfDayFactor: number
}

/** What a company has chosen. Each module adds its own. */
export interface Settings {
  name: string
  address: string
  phone: string
  email: string
  website: string
  /** Tax registration number. */
  taxId: string
  /** Images. */
  logo: string
  signature: string
  chop: string
  letterhead: string
  /** What stands on top of printed pages: the company's details, its letterhead, or room for pre-printed paper. */
  headerMode: 'default' | 'letterhead' | 'blank'
  /** Height of that room in mm. */
  blankHeight: number
  headerText: string

  country: string
  /** The currency of the books. */
  currency: string
  currencySymbol: string
  symPos: 'before' | 'after'
  decimals: Figure
  /** Language tag whose separators numbers are written with. */
  numFmt: string
  dateFmt: string
  taxLabel: string
  /** The standard rate of the country today, or what somebody typed in its place. */
  taxRate: number
  /** Somebody typed it: it holds for every day. */
  taxRateManual?: boolean
  /** Whether the prices of new documents include the tax. */
  taxInclusive: boolean
  /** Whether tax is rounded once for each document, for each line, or not at all. */
  taxRound?: 'invoice' | 'line' | 'none'
  trnLabel: string
  /** The month in which the financial year starts. */
  fyStart?: Figure
  /** The version of the country's rules that the company took over last. */
  packVer?: string
  bilingual: boolean

  terms: string
  notes: string
  footer: string
  bankDetails: string
  noteLib: { name: string; text: string }[]
  payTerms: string[]
  shipTerms: string[]
  /** Days from a document's date to its due date. */
  dueDays: number

  color: string
  paper: string
  orient: 'portrait' | 'landscape'
  layout: number

  /** Empty rows below the goods, for what is written by hand. */
  blankLines: Figure
  /** How copies are marked: what each says, in which colour, in which corner, and how many millimetres lower. */
  copyCfg: { labels: Record<string, string>; colors: Record<string, string>; side: 'left' | 'right'; shift: Figure }
  /** How watermarks look. Size and strength in percent. */
  wmStyle: { color: 'gray' | 'red' | 'blue'; dir: 'slant' | 'flat'; size: Figure; opacity: Figure }
  /** Whether insurance and packaging are taxed. */
  chargeTax: { ins: boolean; pack: boolean }

  numbering: Record<string, NumberingSeries>
  /** Printed titles by type of document. */
  titles: Record<string, string>
  /** The company's own names for types of documents. */
  typeNames?: Record<string, string>
  /** The company's own words in place of `DEF_LABELS`. */
  labels: Record<string, string>
  customFields: { label: string; value: string }[]
  docFields: string[]
  /** The company's own states of documents. */
  privStatuses: string[]

  expCats: string[]
  /** Whether goods leave the stock with the invoice or with the delivery note. */
  stockOn: 'invoice' | 'delivery'
  allowNeg: boolean
  costMethod?: 'avg' | 'fifo'

  qr: { type: string; paypal: string; custom: string; show: string }
  mailSubject: string
  mailBody: string

  /** Switches and options that the company changed. */
  features: Record<string, boolean>
  docOpt: Record<string, Record<string, unknown>>
  docLook: Record<string, Record<string, string>>
  repOpt: Record<string, Partial<ReportOptions>>

  lockDate: string
  /** The last day of the closed months; empty while none is closed. */
  closedTo: string
  costCentres: string[]
  priceLists: PriceList[]
  apprRules: ApprovalRule[]

  tradeLicence: string
  licenceAuthority: string
  endpoint: string
  street: string
  city: string
  emirate: string
  wpsEmployerId: string
  wpsBankCode: string

  payroll: PayrollSettings
  pos: {
    type: string
    cashAcc: string
    cardAcc: string
    autoPrint: boolean
    photos: boolean
    footer: string
    askCustomer: boolean
    paper: string
  }
  /** The letters that do something together with Ctrl; an empty text means none. */
  ebKeys?: Record<string, string>
  /** The column by which lists begin to be sorted, and whether upwards (1). */
  ebSort?: Record<string, { sort: string; dir: 1 | -1 }>
  /** Set once the company works with the defaults of the Emirates. */
  _aed?: 1
}

export interface PriceList {
  id: string
  name: string
  /** Percentage on top of normal prices, or off them. */
  pct: number
  /** Fixed prices by item. */
  items: Record<string, number>
}

/** What has to be approved before it counts, and by whom. */
export interface ApprovalRule {
  id: string
  name: string
  /** A key of `APPR_KINDS`. */
  kind: string
  /** The amount from which it holds, in the company's currency. */
  min: number
  /** The discount from which it holds, in percent; 0 where that doesn't matter. */
  disc: number
  /** Days after which a request is overdue; 0 means never. */
  esc: number
  /** Whether what an Admin enters passes. */
  exemptAdmin?: boolean
  /** One after another. */
  steps: ApprovalStep[]
  on?: boolean
}

export interface ApprovalStep {
  /** "admin", "role:" and the name of a role, or "user:" and an id. */
  who: string[]
  /** Whether one of them is enough. */
  mode: 'any' | 'all'
}

export const DEF_EXP_CATS = [
  'Rent',
  'Salaries & wages',
  'Electricity & water',
  'Fuel & transport',
  'Telephone & internet',
  'Office supplies',
  'Repairs & maintenance',
  'Marketing & ads',
  'Bank charges',
  'Government fees & visas',
  'Insurance',
  'Meals & entertainment',
  'Freight & courier',
  'Professional fees',
  'Other',
] as const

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

export const defaultSettings = (name?: string): Settings => ({
  name: name || 'My Company',
  address: '',
  phone: '',
  email: '',
  website: '',
  taxId: '',
  logo: '',
  signature: '',
  chop: '',
  letterhead: '',
  headerMode: 'default',
  blankHeight: 35,
  headerText: '',

  country: 'AE',
  currency: 'AED',
  currencySymbol: 'AED',
  symPos: 'before',
  decimals: 2,
  numFmt: 'en-US',
  dateFmt: 'dd MMM yyyy',
  taxLabel: 'VAT',
  taxRate: 5,
  taxInclusive: false,
  taxRound: 'invoice',
  trnLabel: 'TRN',
  fyStart: 1,
  packVer: PACK_VERSION,
  taxRateManual: false,
  bilingual: true,

  terms: 'Payment due within 15 days. Goods once sold are not returnable without receipt.',
  notes: 'Thank you for your business!',
  footer: '',
  bankDetails: '',
  noteLib: [
    {
      name: 'Warranty',
      text: 'All power tools carry a 12-month manufacturer warranty from the date of delivery.',
    },
  ],
  payTerms: [
    'Due on receipt',
    'Net 7 days',
    'Net 15 days',
    'Net 30 days',
    'Net 60 days',
    '50% advance, 50% on delivery',
    'Cash on delivery',
  ],
  shipTerms: ['Ex-Works', 'FOB', 'CIF', 'DAP', 'Door delivery', 'Pick-up by customer'],
  dueDays: 15,

  color: PALETTE[0],
  paper: 'A4',
  orient: 'portrait',
  layout: 1,
  blankLines: 0,
  copyCfg: { labels: {}, colors: {}, side: 'right', shift: 0 },
  wmStyle: { color: 'gray', dir: 'slant', size: 100, opacity: 6 },
  chargeTax: { ins: true, pack: true },

  numbering: Object.fromEntries(
    [...Object.keys(T), 'EXP', 'JV', 'PAY', 'RCV', 'CON'].map(key => [key, newSeries(key)]),
  ),
  titles: Object.fromEntries(Object.entries(T).map(([key, { n }]) => [key, n.toUpperCase()])),
  labels: {},
  customFields: [],
  docFields: [],
  privStatuses: ['PENDING', 'ON HOLD', 'DONE'],

  expCats: [...DEF_EXP_CATS],
  stockOn: 'invoice',
  allowNeg: true,

  qr: { type: 'none', paypal: '', custom: 'Pay {amount} for {number}', show: 'qr' },
  mailSubject: '{type} {number} from {company}',
  mailBody:
    'Dear {customer},\n\nPlease find attached {type} {number} dated {date} for {total}.\n\nThank you,\n{company}',

  features: {},
  docOpt: {},
  docLook: {},
  repOpt: {},

  lockDate: '',
  closedTo: '',
  costCentres: ['Head office'],
  priceLists: [],
  apprRules: [],

  tradeLicence: '',
  licenceAuthority: '',
  endpoint: '',
  street: '',
  city: '',
  emirate: 'Dubai',
  wpsEmployerId: '',
  wpsBankCode: '',

  payroll: {
    dayBasis: 30,
    otMult: 1.25,
    otHolidayMult: 1.5,
    fine: 0,
    absentDeduct: true,
    weekOff: [0],
    leavePerYear: 30,
    hoursPerDay: 8,
    halfDayFactor: 0.5,
  },
  pos: {
    type: 'TI',
    cashAcc: 'acCash',
    cardAcc: 'acBank',
    autoPrint: true,
    photos: true,
    footer: 'Thank you for shopping with us!',
    askCustomer: false,
    paper: '80',
  },
  _aed: 1,
})
