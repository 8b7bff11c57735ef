import type { Settings } from '../settings/settings'
import { COUNTRIES } from './countries'
import { coinDec, curSym } from './money'

/** What tax numbers are called, where that isn't "Tax No.". */
const TAX_NUMBERS: Record<string, string> = {
  ...{ AE: 'TRN', SA: 'VAT No.', OM: 'VATIN', BH: 'VAT No.' },
  ...{ PK: 'NTN', IN: 'GSTIN', GB: 'VAT No.', BD: 'BIN' },
}
const ARABIC_TITLES = ['AE', 'SA', 'OM', 'BH', 'QA', 'KW']
const NUMBER_FORMATS = { 'en-IN': 'IN PK', 'de-DE': 'DE IT ES NL TR BR ID', 'fr-FR': 'FR RU PL SE NO CZ' }

const numberFormat = (iso: string) =>
  Object.entries(NUMBER_FORMATS).find(([, countries]) => countries.split(' ').includes(iso))?.[0] ?? 'en-US'

const symbolOf = (currency: string, symbol = curSym(currency)) => (currency === 'AED' ? 'AED' : symbol)

/** What a company that works in a country begins with. */
export function countrySettings(iso: string): Partial<Settings> {
  const country = COUNTRIES.find(country => country.iso === iso)
  if (!country) return {}
  const { code, sym, tax, rate } = country
  return {
    currency: code,
    currencySymbol: symbolOf(code, sym),
    decimals: coinDec(code),
    taxLabel: tax,
    taxRate: rate,
    trnLabel: TAX_NUMBERS[iso] ?? 'Tax No.',
    bilingual: ARABIC_TITLES.includes(iso),
    numFmt: numberFormat(iso),
  }
}

/** How amounts in a currency are written. */
export const currencySettings = (currency: string): Partial<Settings> => ({
  currencySymbol: symbolOf(currency),
  decimals: coinDec(currency),
})
