import type { Company } from '../company'
import type { Settings } from '../settings/settings'
import { today } from '../values/dates'
import { type Figure, num } from '../values/values'
import { COUNTRIES } from './countries'
import { coinDec, curSym } from './money'
import { PACK_VERSION, packFor, standardRate } from './packs'

/** The countries of the Gulf, which have one customs area. */
const GULF = ['AE', 'SA', 'OM', 'BH', 'QA', 'KW']

export const inGulf = ({ settings }: Company) => GULF.includes(settings.country)
export const inEmirates = ({ settings }: Company) => settings.country === 'AE'

/** What the company calls its tax: VAT, GST or sales tax. */
export const taxName = ({ settings }: Company) => settings.taxLabel || 'Tax'

/** What it calls tax numbers: TRN, NTN or GSTIN. */
export const taxNoName = ({ settings }: Company) => settings.trnLabel || 'Tax no.'

const NUMBER_FORMATS = { 'en-IN': 'IN PK', 'de-DE': 'DE IT ES NL TR BR ID', 'fr-FR': 'FR RU PL SE NO CZ' }

const numberFormat = (iso: string) =>
  Object.entries(NUMBER_FORMATS).find(([, countries]) => countries.split(' ').includes(iso))?.[0] ?? 'en-US'

const symbolOf = (currency: string, symbol = curSym(currency)) => (currency === 'AED' ? 'AED' : symbol)

/** What a company that works in a country begins with. */
export function packDefaults(iso: string): Partial<Settings> {
  const country = COUNTRIES.find(country => country.iso === iso)
  if (!country) return {}
  const { tax, regLabel, fyStart } = packFor(iso)
  return {
    currency: country.code,
    currencySymbol: symbolOf(country.code, country.sym),
    decimals: coinDec(country.code),
    taxLabel: tax,
    taxRate: standardRate(iso, today()),
    taxRateManual: false,
    trnLabel: regLabel,
    fyStart,
    packVer: PACK_VERSION,
    bilingual: GULF.includes(iso),
    numFmt: numberFormat(iso),
  }
}

/** The usual tax of a day, in percent: what somebody typed in Settings, or else what the country asks for that day. */
export const defaultTaxRate = ({ settings }: Company, day: string): number =>
  settings.taxRateManual ? num(settings.taxRate) : standardRate(settings.country, day)

/** A rate that somebody agreed on, as it is on a day: what is or once was the usual one changes with it. */
export function rateOn(company: Company, rate: Figure | undefined, day: string): Figure {
  const { taxRateManual, country } = company.settings
  const isUsual = !taxRateManual && packFor(country).std.some(usual => usual.rate === num(rate))
  return rate === undefined || isUsual ? defaultTaxRate(company, day) : rate
}

/** How amounts in a currency are written. */
export const currencySettings = (currency: string): Partial<Settings> => ({
  currencySymbol: symbolOf(currency),
  decimals: coinDec(currency),
})
