/*
 * Answers two questions for the rest of the program: which tax and bookkeeping rules belong to a
 * country code, and what its standard rate was on a day. A code with an entry in the table of
 * checked countries gets those facts; another gets a minimal pack derived from COUNTRIES. packFor
 * builds a pack when a code is first asked for and keeps it in a map of the module, so callers
 * with the same code share one object and must not change it. standardRate goes through packFor
 * and searches the dated rates from the end, which works only while they stand in ascending order.
 */
import { today } from '../values/dates'
import { COUNTRIES, type Country } from './countries'

/** What is different from country to country, as far as the books and papers of a company follow from it. */
export interface CountryPack {
  /** Two-letter code. */
  iso: string
  /** Whether somebody checked the rules. Other countries have only what the table of countries says. */
  full: boolean
  /**
   * Written out for checked countries; a basic pack takes it from the table of countries.
   */
  name: string
  /** The day on which they were checked. */
  checked?: string
  /** Name of the sales tax. */
  tax: string
  /** What tax numbers are called. */
  regLabel: string
  /** The standard rate in percent, since which day, the oldest first. */
  std: readonly { from: string; rate: number }[]
  /** Rates that items have, in percent. */
  rates: readonly number[]
  /**
   * Text for people about what the bare numbers in `rates` leave out, such as India's change of
   * slabs or Pakistan's provincial taxes. Nothing here calculates with it.
   */
  rateNote?: string
  /** Tax categories that there are. */
  cats: readonly TaxCat[]
  /** How tax numbers are written. */
  reg?: { pattern: RegExp; check?: 'gstin' | 'gbvat'; hint: string; example?: string }
  /** The month in which the financial year starts. */
  fyStart: number
  /** How long records have to be kept. */
  retention: string
  /**
   * Plain text too: the 9% and the threshold of the Emirates stand only in this sentence, so no
   * figure can be derived from it.
   */
  corpTax?: string
  /** Said where there is no such tax. */
  noVat?: string
  /**
   * `covered` says how far the program itself goes, and often that is "NOT covered". So its
   * presence alone is no yes; the text has to be read. Dates inside `status` are words as well,
   * and nothing switches over when they pass.
   */
  einvoice: { std: string; status: string; covered?: string }
  /**
   * What the program does for the country beyond the e-invoicing text above. Left out where there
   * is nothing special to say.
   */
  covered?: readonly string[]
  /**
   * Required, unlike `covered`, so that every pack states its limits; an empty list, as for
   * Kuwait, is allowed. Basic packs use it to warn that their rules are not checked.
   */
  notCovered: readonly string[]
  /**
   * Pairs in a fixed order, the title first. Basic packs have none, so the list may be empty.
   */
  sources: readonly (readonly [title: string, address: string])[]
}

/** Tax categories with their names, and short ones for where there is little room. In the order of choices. */
export const TAX_CATS = {
  S: { name: 'Standard rate', short: 'Standard' },
  Z: { name: 'Zero-rated', short: 'Zero-rated' },
  E: { name: 'Exempt', short: 'Exempt' },
  O: { name: 'Out of scope', short: 'Out of scope' },
  AE: { name: 'Reverse charge', short: 'Reverse charge' },
} as const
/**
 * Follows from the keys above: a new category there becomes a valid code here, and a misspelt one
 * in a `cats` list of a pack doesn't compile.
 */
export type TaxCat = keyof typeof TAX_CATS

/** Categories whose lines bear no tax. */
export const bearsNoTax = (cat: string | undefined) => cat === 'Z' || cat === 'E' || cat === 'O'

/** Goes up whenever the rules below change. */
export const PACK_VERSION = '2026.11'
/**
 * One day for all checked countries: makePack puts it into each full pack, and basic ones go
 * without. Changing it therefore claims a new check of the whole table, not of a single entry.
 */
const CHECKED = '2026-11-06'

/**
 * Leaves out the three fields that makePack fills in. An entry of the table thus can't contradict
 * its own key or claim another day of checking.
 */
type Facts = Omit<CountryPack, 'iso' | 'full' | 'checked'>

/**
 * For countries that know reverse charge. Pakistan, Egypt and the basic packs spell out a shorter
 * list without AE. `as const` keeps the codes as literal types; as plain strings they wouldn't fit
 * TaxCat.
 */
const ALL_CATS = ['S', 'Z', 'E', 'AE', 'O'] as const
/**
 * Spread into countries without such a tax. The rate is an explicit 0 from an early day instead of
 * an empty list, so that standardRate finds an entry as it does elsewhere. O is the only category,
 * and bearsNoTax holds for it.
 */
const NO_TAX = { std: [{ from: '2000-01-01', rate: 0 }], rates: [0], cats: ['O'] } as const

/** The countries whose rules were checked. */
const COUNTRY_PACKS: Record<string, Facts> = {
  AE: {
    name: 'United Arab Emirates',
    tax: 'VAT',
    regLabel: 'TRN',
    std: [{ from: '2018-01-01', rate: 5 }],
    rates: [0, 5],
    cats: ALL_CATS,
    reg: { pattern: /^\d{15}$/, hint: '15 digits (Tax Registration Number)', example: '100123456700003' },
    fyStart: 1,
    retention: 'VAT records: at least 5 years (longer for real estate). Corporate Tax records: 7 years.',
    corpTax:
      'Corporate Tax 9% above AED 375,000 taxable income (Federal Decree-Law 47 of 2022); Small Business Relief for revenue up to AED 3 million, for tax periods ending on or before 31 Dec 2029 (extended by Ministerial Decision 131 of 2026).',
    einvoice: {
      std: 'PINT-AE (Peppol, UBL 2.1) through an Accredited Service Provider',
      status:
        'Pilot and voluntary from 1 Jul 2026. Revenue ≥ AED 50 m: appoint an ASP (deadline extended to 30 Oct 2026), mandatory 1 Jan 2027. Others: ASP by 31 Mar 2027, mandatory 1 Jul 2027. Government: 1 Oct 2027.',
      covered:
        'Quarlo makes PINT-AE XML with basic checks. Sending through an ASP and FTA reporting are NOT done by Quarlo.',
    },
    notCovered: [
      'Sending e-invoices to an Accredited Service Provider / FTA',
      'Filing the VAT or Corporate Tax return with the FTA (EmaraTax) – Quarlo prepares the figures',
      'Designated-zone and profit-margin VAT schemes are not calculated automatically',
    ],
    sources: [
      ['Federal Tax Authority – VAT', 'https://tax.gov.ae/en/taxes/vat.aspx'],
      ['Federal Tax Authority – Corporate Tax', 'https://tax.gov.ae/en/taxes/corporate.tax.aspx'],
      ['Ministry of Finance – e-invoicing', 'https://mof.gov.ae/einvoicing/'],
      [
        'The UAE Government portal – VAT',
        'https://u.ae/en/information-and-services/finance-and-investment/taxation/vat',
      ],
    ],
  },
  SA: {
    name: 'Saudi Arabia',
    tax: 'VAT',
    regLabel: 'VAT No.',
    std: [
      { from: '2018-01-01', rate: 5 },
      { from: '2020-07-01', rate: 15 },
    ],
    rates: [0, 15],
    cats: ALL_CATS,
    reg: { pattern: /^3\d{13}3$/, hint: '15 digits, starts and ends with 3', example: '310123456700003' },
    fyStart: 1,
    retention: 'Check ZATCA rules (generally 6 years; longer for capital assets).',
    einvoice: {
      std: 'ZATCA FATOORA (Phase 2 integration with cryptographic stamp and QR)',
      status: 'Phase 2 integration rolled out in waves by revenue.',
      covered:
        'NOT covered: Quarlo does not connect to FATOORA or create the cryptographic stamp. Use a ZATCA-approved solution for e-invoices.',
    },
    notCovered: ['ZATCA FATOORA Phase 2 integration and cryptographic stamp', 'Zakat calculation'],
    sources: [
      ['Zakat, Tax and Customs Authority', 'https://zatca.gov.sa'],
      ['ZATCA – e-invoicing', 'https://zatca.gov.sa/en/E-Invoicing/Pages/default.aspx'],
    ],
  },
  BH: {
    name: 'Bahrain',
    tax: 'VAT',
    regLabel: 'VAT No.',
    std: [
      { from: '2019-01-01', rate: 5 },
      { from: '2022-01-01', rate: 10 },
    ],
    rates: [0, 10],
    cats: ALL_CATS,
    reg: { pattern: /^\d{15}$/, hint: 'VAT account number (check the format on your NBR certificate)' },
    fyStart: 1,
    retention: 'Check NBR rules.',
    einvoice: { std: '—', status: 'No national e-invoicing mandate recorded in this pack.' },
    notCovered: ['Filing with the National Bureau for Revenue'],
    sources: [['National Bureau for Revenue', 'https://www.nbr.gov.bh']],
  },
  OM: {
    name: 'Oman',
    tax: 'VAT',
    regLabel: 'VATIN',
    std: [{ from: '2021-04-16', rate: 5 }],
    rates: [0, 5],
    cats: ALL_CATS,
    reg: {
      pattern: /^OM\d{10}$/,
      hint: 'OM followed by 10 digits (check your Tax Authority certificate)',
      example: 'OM1100012345',
    },
    fyStart: 1,
    retention: 'Check Oman Tax Authority rules.',
    einvoice: {
      std: 'Fawtara (planned)',
      status: 'Oman has announced e-invoicing (Fawtara); dates are not covered by this pack.',
      covered: 'NOT covered.',
    },
    notCovered: ['Fawtara e-invoicing', 'Filing with the Oman Tax Authority'],
    sources: [['Oman Tax Authority', 'https://tms.taxoman.gov.om']],
  },
  QA: {
    name: 'Qatar',
    tax: 'Tax',
    regLabel: 'Tax No.',
    ...NO_TAX,
    fyStart: 1,
    noVat: 'Qatar has no VAT (checked Nov 2026). Excise tax exists on some goods.',
    retention: 'Check General Tax Authority rules.',
    einvoice: { std: '—', status: 'No VAT. A draft e-invoicing law was reported in 2026.' },
    notCovered: ['Excise tax returns'],
    sources: [['General Tax Authority', 'https://gta.gov.qa']],
  },
  KW: {
    name: 'Kuwait',
    tax: 'Tax',
    regLabel: 'Tax No.',
    ...NO_TAX,
    fyStart: 1,
    noVat: 'Kuwait has no VAT; the 2026–2030 fiscal plan does not include it (checked Nov 2026).',
    retention: 'Check Ministry of Finance rules.',
    einvoice: { std: '—', status: 'No VAT.' },
    notCovered: [],
    sources: [['Ministry of Finance', 'https://www.mof.gov.kw']],
  },
  IN: {
    name: 'India',
    tax: 'GST',
    regLabel: 'GSTIN',
    std: [{ from: '2017-07-01', rate: 18 }],
    rates: [0, 5, 18, 40],
    rateNote:
      'From 22 Sep 2025 the main GST slabs are 5% and 18%, with 40% for demerit goods (old 12% and 28% mostly removed). Set the correct rate on each item.',
    cats: ALL_CATS,
    reg: {
      pattern: /^\d{2}[A-Z]{5}\d{4}[A-Z][1-9A-Z]Z[0-9A-Z]$/,
      check: 'gstin',
      hint: '15 characters: state code + PAN + entity + Z + check character',
      example: '27AAPFU0939F1ZV',
    },
    fyStart: 4,
    retention: 'GST: 72 months from the due date of the annual return.',
    einvoice: {
      std: 'IRN e-invoice through the Invoice Registration Portal',
      status: 'Required above the turnover limit set by CBIC.',
      covered: 'NOT covered: no IRN / IRP connection.',
    },
    covered: [
      'CGST / SGST / UTGST / IGST split by place of supply (tax engine)',
      'Salary TDS, EPF and ESI (payroll pack)',
    ],
    notCovered: ['IRN e-invoices and e-way bills', 'GSTR returns filing', 'TDS on supplier payments and TCS'],
    sources: [
      ['Central Board of Indirect Taxes and Customs', 'https://cbic-gst.gov.in'],
      ['Goods and Services Tax portal', 'https://www.gst.gov.in'],
    ],
  },
  PK: {
    name: 'Pakistan',
    tax: 'Sales Tax',
    regLabel: 'NTN / STRN',
    std: [{ from: '2023-02-14', rate: 18 }],
    rates: [0, 18],
    rateNote:
      'Federal sales tax on goods 18%. Sales tax on services is provincial (e.g. Punjab 16%, Sindh, KP 15%); sales to unregistered buyers may carry extra tax.',
    cats: ['S', 'Z', 'E', 'O'],
    reg: {
      pattern: /^(\d{7}-?\d|\d{13})$/,
      hint: 'NTN 7 digits + check digit, or 13-digit STRN',
      example: '1234567-8',
    },
    fyStart: 7,
    retention: 'Check FBR rules (generally 6 years).',
    einvoice: {
      std: 'FBR e-invoicing (POS / digital invoicing)',
      status: 'FBR is rolling out e-invoicing for registered persons.',
      covered: 'NOT covered: no FBR integration.',
    },
    notCovered: ['FBR / PRA / SRB integration', 'Provincial services sales tax returns', 'Withholding tax statements'],
    sources: [
      ['Federal Board of Revenue', 'https://www.fbr.gov.pk'],
      ['Punjab Revenue Authority', 'https://pra.punjab.gov.pk'],
    ],
  },
  GB: {
    name: 'United Kingdom',
    tax: 'VAT',
    regLabel: 'VAT No.',
    std: [{ from: '2011-01-04', rate: 20 }],
    rates: [0, 5, 20],
    cats: ALL_CATS,
    reg: {
      pattern: /^GB(\d{9}|\d{12}|GD\d{3}|HA\d{3})$/,
      check: 'gbvat',
      hint: 'GB + 9 digits',
      example: 'GB980780684',
    },
    fyStart: 4,
    retention: 'Companies: 6 years.',
    einvoice: {
      std: 'Making Tax Digital (VAT)',
      status: 'VAT returns must be filed with MTD-compatible software.',
      covered: 'NOT covered: Quarlo does not file to HMRC (MTD).',
    },
    notCovered: ['Making Tax Digital VAT return filing', 'Flat-rate and margin schemes'],
    sources: [['HM Revenue & Customs – VAT rates', 'https://www.gov.uk/vat-rates']],
  },
  EG: {
    name: 'Egypt',
    tax: 'VAT',
    regLabel: 'Tax Reg. No.',
    std: [{ from: '2017-07-01', rate: 14 }],
    rates: [0, 5, 14],
    cats: ['S', 'Z', 'E', 'O'],
    reg: { pattern: /^\d{9}$/, hint: '9 digits', example: '123456789' },
    fyStart: 1,
    retention: 'Check ETA rules.',
    einvoice: {
      std: 'ETA e-invoice and e-receipt',
      status: 'Mandatory for registered taxpayers.',
      covered: 'NOT covered: no ETA integration.',
    },
    notCovered: ['ETA e-invoice / e-receipt submission'],
    sources: [['Egyptian Tax Authority', 'https://www.eta.gov.eg']],
  },
}

/** Asked for every line of reports. */
const known = new Map<string, CountryPack>()

/** The rules of a country; those of the first one where nobody knows it. */
export function packFor(iso: string): CountryPack {
  // Kept under the code that was asked for, even if that code is unknown and the pack describes
  // another country. The next request for it then needs no search through COUNTRIES.
  const pack = known.get(iso) ?? makePack(iso)
  // After a hit this puts the same object back, which changes nothing.
  known.set(iso, pack)
  return pack
}

/**
 * Makes a new object each time and knows nothing of the map; go through packFor to get the shared
 * one.
 */
function makePack(iso: string): CountryPack {
  // Without hasOwn, a code such as "constructor" would find something that every object inherits
  // and pass for a checked country. An unknown code gives false here and falls through to the
  // basic pack.
  const facts = Object.hasOwn(COUNTRY_PACKS, iso) && COUNTRY_PACKS[iso]
  // The facts come last but overwrite none of the three fields before them, because Facts has no
  // such keys.
  if (facts) return { iso, full: true, checked: CHECKED, ...facts }
  // An unknown code takes the first country as a whole, its `iso` included: the pack for "unheard
  // of" doesn't carry that code. COUNTRIES must have at least one entry, or taking it apart
  // throws. `n`, `tax` and `rate` are pulled out since they are used on their own below.
  const { n, tax, rate, ...country } = (COUNTRIES.find(country => country.iso === iso) ?? COUNTRIES[0]) as Country
  // There is no `reg`, so regCheck accepts whatever is typed for such a country. The Set drops a
  // duplicate: a rate of 15 gives [0, 15], but a rate of 0 gives just [0]. The one known rate has
  // no history, so it holds for earlier days too.
  return {
    iso: country.iso,
    full: false,
    name: n,
    tax,
    regLabel: country.iso === 'BD' ? 'BIN' : 'Tax No.',
    std: [{ from: '2000-01-01', rate }],
    rates: [...new Set([0, rate])],
    cats: ['S', 'Z', 'E', 'O'],
    fyStart: 1,
    retention: 'Not checked – ask your accountant.',
    einvoice: { std: '—', status: 'Not checked.' },
    notCovered: [
      'This country has only a basic pack: tax rate and rules are NOT checked – confirm them with your accountant',
    ],
    sources: [],
  }
}

/** The standard rate of a country on a day, in percent. Before the first one that is known, that one. */
export function standardRate(iso: string, day: string): number {
  // For an unknown code these are the rates of the first country's basic pack.
  const { std } = packFor(iso)
  // ISO days sort as text, so comparing strings is enough. For SA, 2020-06-30 finds only the entry
  // of 2018 and gives 5; 2020-07-01 equals the start of the second and gives 15, as the first day
  // counts. 2017-06-01 finds none and falls back on the oldest, 5. An empty day means today, and
  // an empty list would give 0.
  return (std.findLast(({ from }) => from <= (day || today())) ?? std[0])?.rate ?? 0
}
