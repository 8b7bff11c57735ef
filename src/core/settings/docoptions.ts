/*
 * Holds the options for printed documents and reports, and works out which of them apply in a
 * company. What the company stored in its settings comes first; behind it stand the defaults here,
 * for documents by type and for reports the same for all. Nothing is written back, so a changed
 * default also reaches companies that never chose that option.
 */
import type { Company } from '../company'

/** What printed documents show, in the order of the checklist in Settings: key and label. */
export const DOC_OPTS: { title: string; options: [key: string, label: string][] }[] = [
  {
    title: 'Header',
    options: [
      ['logo', 'Company logo'],
      ['coAddr', 'Company address'],
      ['coContact', 'Phone / email / website'],
      ['coTrn', 'Company tax number'],
      ['coFields', 'Company custom fields'],
      ['bilingual', 'Arabic title (English + Arabic)'],
      ['headerText', 'Line above header'],
    ],
  },
  {
    title: 'Details',
    options: [
      ['fDue', 'Due / valid-until date'],
      ['fRef', 'Reference / PO no.'],
      ['fPayTerm', 'Payment terms'],
      ['fShipDate', 'Shipping / delivery date'],
      ['fShipTerm', 'Shipping term'],
      ['fSp', 'Salesperson'],
      ['fCur', 'Currency line'],
      ['fExtra', 'Extra document fields'],
      ['fCc', 'Cost centre / project'],
      ['fShipTo', 'Ship-to address'],
      ['fPartyTax', 'Customer / supplier tax number'],
      ['fPartyContact', 'Customer phone & email'],
    ],
  },
  {
    title: 'Columns',
    options: [
      ['colNo', 'Line number'],
      ['colCode', 'Item code'],
      ['colPhoto', 'Item photo'],
      ['colSpec', 'Specification'],
      ['colUnit', 'Unit'],
      ['colMeas', 'Size (L × W × H)'],
      ['colWeight', 'Weight'],
      ['colBatch', 'Batch / expiry'],
      ['colWh', 'Godown'],
      ['colPrice', 'Unit price'],
      ['colDisc', 'Discount %'],
      ['colTax', 'Tax %'],
      ['colTaxAmt', 'Tax amount'],
      ['colAmount', 'Line amount'],
    ],
  },
  {
    title: 'Totals',
    options: [
      ['tSub', 'Subtotal'],
      ['tDisc', 'Discount'],
      ['tTax', 'Tax total'],
      ['tTaxSum', 'Tax summary by rate'],
      ['tShip', 'Shipping'],
      ['tRound', 'Rounding'],
      ['tTotal', 'Grand total'],
      ['tBase', 'Total in AED (foreign currency)'],
      ['tDeposit', 'Deposit required'],
      ['tPaid', 'Paid & balance'],
      ['tWords', 'Amount in words'],
    ],
  },
  {
    title: 'Footer',
    options: [
      ['notes', 'Notes'],
      ['terms', 'Terms & conditions'],
      ['bank', 'Bank details'],
      ['qr', 'Payment QR / link'],
      ['sign', 'Signature box'],
      ['chop', 'Company stamp (chop)'],
      ['stamp', 'Stamp (PAID, COPY…)'],
      ['watermark', 'Watermark'],
      ['footer', 'Footer text'],
      ['pageNo', 'Page numbers in PDF'],
    ],
  },
  {
    title: 'New document defaults',
    options: [
      ['dTaxInc', 'Prices include tax'],
      ['dRound', 'Round total'],
      ['dQR', 'Show QR'],
      ['dSign', 'Show signature'],
    ],
  },
]

/** Off unless a type of documents has them on. */
const DOC_OPT_OFF = new Set(
  'colCode colPhoto colBatch colWh colTaxAmt colWeight dTaxInc dRound fCc tTaxSum bank'.split(' '),
)

/**
 * Exceptions to `DOC_OPT_OFF`, by type of document. A key that isn't off there is shown anyway, so
 * listing it here would change nothing.
 */
const DOC_OPT_TYPE_ON: Record<string, readonly string[]> = {
  TI: ['tTaxSum', 'bank', 'colTaxAmt'],
  INV: ['bank'],
  PI: ['bank'],
  DBN: ['bank'],
  CN: ['tTaxSum'],
  PL: ['colWeight', 'colBatch'],
  WL: ['colWeight'],
  DN: ['colBatch', 'colWh'],
  PS: ['colWh'],
  PB: ['colTaxAmt'],
}

/** Whether documents of a type show something. */
export function docOpt({ settings }: Company, type: string, key: string): boolean {
  // Undefined means that nobody chose. A stored `false` is a choice and must win over the
  // defaults: with `bank` set to false for TI, bank details stay hidden although TI has them on.
  const chosen = settings.docOpt[type]?.[key]
  if (chosen !== undefined) return Boolean(chosen)
  // Without a choice, INV shows `bank` because its type lists it, and QT doesn't, because it is
  // off in general. A key in neither list, such as `headerText`, is shown, so a new option appears
  // on all documents unless it is added to `DOC_OPT_OFF`.
  return DOC_OPT_TYPE_ON[type]?.includes(key) || !DOC_OPT_OFF.has(key)
}

/** A colour, layout or paper that documents of one type have for themselves. */
export const docLook = ({ settings }: Company, type: string, key: string): string => settings.docLook[type]?.[key] ?? ''

/** How a report is shown. */
export interface ReportOptions {
  chart: boolean
  /** Whether rows that are all zero are shown. */
  zero: boolean
  totals: boolean
  /** Positions of hidden columns. */
  hide: readonly number[]
  /** Whether its PDF is in landscape. */
  land: boolean
}

/**
 * Every report starts from these, whatever its key. The object and its empty `hide` list are
 * shared by all calls, so they mustn't be changed in place.
 */
const REPORT_OPTIONS: ReportOptions = { chart: true, zero: true, totals: true, hide: [], land: false }

/**
 * Stored options lie over the defaults one by one: `{ land: true }` turns the page and leaves the
 * rest. A stored `hide` replaces the whole list instead of adding to it.
 */
export const repOpt = ({ settings }: Company, report: string): ReportOptions => ({
  ...REPORT_OPTIONS,
  ...settings.repOpt[report],
})
