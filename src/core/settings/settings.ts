import { PACK_VERSION } from '../money/packs'
import { T } from '../trade/doctypes'
import { type NumberingSeries, newSeries } from '../trade/numbering'
import { given } from '../values/given'
import { type Figure, freeze, PALETTE } from '../values/values'
import type { ReportOptions } from './docoptions'

/** What a company has chosen of what the core itself knows. */
interface CoreSettings {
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

  numbering: Record<string, NumberingSeries>
  /** The last numbers of records that are counted anew each year, by what they begin with. */
  lastNumbers: Readonly<Record<string, string>>
  /** Printed titles by type of document. */
  titles: Record<string, string>
  /** The company's own names for types of documents. */
  typeNames: Record<string, string>
  customFields: { label: string; value: string }[]

  expCats: string[]
  /** Whether goods leave the stock with the invoice or with the delivery note. */
  stockOn: 'invoice' | 'delivery'
  allowNeg: boolean
  costMethod: 'avg' | 'fifo'

  qr: { type: string; paypal: string; custom: string; show: string }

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

/** What a company has chosen. Other folders add theirs, each with `firstSettings`. */
export interface Settings extends CoreSettings {}

const first: Partial<Settings> = {}

/**
 * Gives companies what they have in some settings until they choose something else. It stands beside the interface, and
 * runs when the program starts: companies that are there already would go without.
 */
export function firstSettings(settings: Partial<Settings>) {
  const known = Object.keys(settings).find(name => name in first)
  if (known) throw new Error(`There are two settings "${known}"`)
  Object.assign(first, freeze(settings))
}

const DEF_EXP_CATS = [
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
].map(given)

const coreSettings = (name?: string): CoreSettings => ({
  name: name || 'My Company',
  address: '',
  phone: '',
  email: '',
  website: '',
  taxId: '',
  logo: '',
  signature: '',
  chop: '',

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
  ].map(given),
  shipTerms: ['Ex-Works', 'FOB', 'CIF', 'DAP', 'Door delivery', 'Pick-up by customer'].map(given),
  dueDays: 15,

  color: PALETTE[0],
  paper: 'A4',
  orient: 'portrait',
  layout: 1,

  lastNumbers: {},
  numbering: Object.fromEntries(
    [...Object.keys(T), 'EXP', 'JV', 'PAY', 'RCV', 'CON'].map(key => [key, newSeries(key)]),
  ),
  titles: Object.fromEntries(Object.entries(T).map(([key, { n }]) => [key, n.toUpperCase()])),
  typeNames: {},
  customFields: [],

  expCats: DEF_EXP_CATS,
  stockOn: 'invoice',
  allowNeg: true,
  costMethod: 'avg',

  qr: { type: 'none', paypal: '', custom: 'Pay {amount} for {number}', show: 'qr' },

  features: {},
  docOpt: {},
  docLook: {},
  repOpt: {},

  lockDate: '',
  closedTo: '',
  costCentres: [given('Head office')],
  priceLists: [],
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

export const defaultSettings = (name?: string) => ({ ...first, ...coreSettings(name) }) as Settings
