/*
 * Draws the settings form for country, currency, number and date formats and tax defaults, and
 * stores what the user changes in it. The form saves through saveRegion, which works out the
 * currency that a change leads to and lets mayCount ask for consent if amounts already exist. Only
 * after a yes does anything reach changeSettings. The option lists are functions, so they can
 * follow the settings as they stand when asked. install hangs the finished card on the region tab.
 */
import { listed, said } from '../../core/language/language'
import { COUNTRIES } from '../../core/money/countries'
import { CURRENCIES } from '../../core/money/money'
import { inEmirates } from '../../core/money/region'
import { changeSettings } from '../../core/settings/changesettings'
import type { Settings } from '../../core/settings/settings'
import { hasPrices } from '../../core/trade/doctypes'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { named } from '../../core/ui/forms/options'
import { CO, SET } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { SET_CARDS, settingsForm } from '../settings.view'

// Countries are in the user's language already.
const countries = () => COUNTRIES.map(({ iso, n, code, sym }) => [iso, typed(`${said(n)} — ${code} (${sym})`)] as const)
/**
 * At most two entries of a currency's list are shown. With three entries the first two are
 * followed by “…”, with exactly two the mark is left out.
 */
const currencies = () =>
  CURRENCIES.map(({ code, sym, c }) => {
    const users = listed(c.slice(0, 2)) + (c.length > 2 ? '…' : '')
    return [code, typed(`${code} · ${sym} · ${users}`)] as const
  })

/** The books keep their figures when they get another currency: nobody knows at what rate they should change. */
async function mayCount(currency: string): Promise<boolean> {
  const { docs, expenses, payments, settings } = CO()
  const before = settings.currency
  // There is nothing to ask when the currency stays as it is, or when the company has no document
  // that passes hasPrices, no expenses and no payments. One of these is enough to bring up the
  // question.
  if (currency === before || !(docs.some(hasPrices) || expenses.length || payments.length)) return true
  const question = `This company already has amounts in ${before}. They will count one to one in ${currency}: ${before} 100 becomes ${currency} 100.`
  return askConfirm(question, `Change to ${currency}`)
}

/** Answers whether the user agreed. */
export async function saveRegion(changes: Partial<Settings>): Promise<boolean> {
  const company = CO()
  const country = COUNTRIES.find(({ iso }) => iso === changes.country)
  // The currency of a chosen country goes before one given in the same changes. With neither, this
  // is undefined and the save goes on without a question.
  const currency = country?.code ?? changes.currency
  // This has to come before the settings are written, so that a refusal leaves both country and
  // currency untouched.
  if (currency && !(await mayCount(currency))) return false
  // When only the country was picked, changes holds no currency. The settings test still expects
  // KWD and 3 decimals after picking KW, so these have to come along with this call.
  changeSettings(company, changes)
  if (!country) return true
  // Read after the change, so that the message names the tax and rate that now apply.
  const { taxLabel, taxRate } = company.settings
  toast(`${country.n}: ${currency}, ${taxLabel} ${taxRate}%`, 'ok')
  return true
}

const region = settingsForm(
  'region',
  [
    { key: 'country', label: 'Country', options: countries, width: 'wide' },
    { key: 'currency', label: 'Base currency', options: currencies },
    { key: 'currencySymbol', label: 'Symbol shown on documents' },
    {
      key: 'symPos',
      label: 'Symbol position',
      options: () => [
        ['before', 'Before amount (AED 100)'],
        ['after', 'After amount (100 AED)'],
      ],
    },
    { key: 'decimals', label: 'Decimal places', kind: 'number', options: () => named(['0', '1', '2', '3', '4']) },
    {
      key: 'numFmt',
      label: 'Number format',
      // The last format is offered to a company in the Emirates, and also to one that has it
      // stored already. Without the second condition, such a company would not find its present
      // choice in the list.
      options: () => [
        ['en-US', '1,234,567.89'],
        ['en-IN', '12,34,567.89 (Indian / Pakistani)'],
        ['de-DE', '1.234.567,89'],
        ['fr-FR', '1 234 567,89'],
        ...(inEmirates(CO()) || SET().numFmt === 'en-AE' ? [['en-AE', '1,234,567.89 (UAE)'] as const] : []),
      ],
    },
    {
      key: 'dateFmt',
      label: 'Date format',
      options: () => [
        ['dd MMM yyyy', '31 Oct 2026'],
        ['dd/mm/yyyy', '31/10/2026'],
        ['mm/dd/yyyy', '10/31/2026'],
        ['yyyy-mm-dd', '2026-10-31'],
      ],
    },
    { key: 'taxLabel', label: 'Tax name (VAT, GST…)' },
    { key: 'taxRate', label: 'Default tax %', kind: 'number' },
    { key: 'trnLabel', label: 'Tax number label (TRN, NTN, GSTIN…)' },
    { key: 'dueDays', label: 'Default days until due', kind: 'number' },
    {
      key: 'fyStart',
      label: 'Financial year starts in month',
      kind: 'number',
      width: 'wide',
      beside: () => html`(reports “This year” follow it)`,
      changed: settings => {
        // Rounded first and then held between 1 and 12: 7.6 becomes 8, 0 becomes 1 and 15 becomes
        // 12.
        settings.fyStart = Math.min(12, Math.max(1, Math.round(num(settings.fyStart))))
      },
    },
    { key: 'taxInclusive', label: 'Prices include tax by default', kind: 'checkbox', width: 'full' },
    { key: 'bilingual', label: 'English + Arabic document titles', kind: 'checkbox', width: 'full' },
  ],
  saveRegion,
)

const drawRegion = () => html`
  <p class="muted">Pick your country and the currency, tax name and tax rate fill in by themselves. You can still change each one. Every document can also use a different currency with its own exchange rate.</p>
  ${region()}
  ${
    SET().country === 'AE' &&
    html`<p class="note">UAE tip: a valid tax invoice shows the words “<b>Tax Invoice</b>”, your 15-digit TRN, a unique sequential number, the date, item details, the 5% VAT amount and the total. Use the Tax Invoice type, put your TRN in Company, and the customer TRN on each customer.</p>`
  }`

export function install() {
  // Each call adds another card, so install should run once.
  SET_CARDS.push({ tab: 'region', draw: drawRegion })
}
