/*
 * Adds the screen side of the corporate tax report: buttons to move between tax years and a dialog
 * for the tax settings. The dialog is filled from the stored settings when it opens, edited as a
 * form, and written back to the company by its save action. Registration spreads the shared report
 * definition and adds the buttons to it.
 */
import { choose } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { forgetTyped } from '../../core/ui/forms/choose'
import { type Field, form } from '../../core/ui/forms/form'
import { CO, SET } from '../../core/ui/state'
import { MONTHS, today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { type CorporateTaxSettings, ctFyStart, ctRange } from '../../tax/corporate'
import { limit } from '../open.view'
import { report } from '../reports'
import { CORPORATE_TAX } from './corporatetax'

const fields: Field<CorporateTaxSettings>[] = [
  {
    key: 'fyStart',
    label: 'Tax year starts in (set once)',
    // Months are stored as text from '1' to '12', counted from one, while the index of the list
    // starts at zero. July is therefore '7'.
    options: () => MONTHS.map((month, at) => [String(at + 1), month]),
    about: () => 'e.g. July → 1 Jul to 30 Jun',
  },
  {
    key: 'sbr',
    label: 'Elect Small Business Relief when eligible (revenue ≤ AED 3,000,000)',
    kind: 'checkbox',
    width: 'full',
  },
  { key: 'over3m', label: 'Revenue was above AED 3m in an earlier tax period', kind: 'checkbox', width: 'full' },
  { key: 'qfzp', label: 'Qualifying Free Zone Person', kind: 'checkbox', width: 'full' },
  { key: 'exempt', label: 'Exempt income (dividends, qualifying gains)', kind: 'money', width: 'wide' },
  { key: 'lossBF', label: 'Tax losses brought forward', kind: 'money' },
  { key: 'other', label: 'Other add-backs (non-deductible)', kind: 'money' },
  {
    key: 'entPct',
    label: 'Entertainment deductible %',
    kind: 'number',
    // Both ends are allowed: 0 makes entertainment wholly non-deductible, 100 wholly deductible.
    // Returning undefined means that nothing is wrong.
    missing: ({ entPct }) => (num(entPct) >= 0 && num(entPct) <= 100 ? undefined : 'Enter a share from 0 to 100%'),
  },
  { key: 'entCats', label: 'Expense words treated as client entertainment', width: 'full' },
  { key: 'penCats', label: 'Words for fines & penalties (not deductible)', width: 'full' },
  { key: 'donCats', label: 'Words for donations (not deductible)', width: 'full' },
]
const settings = form('ct', fields)

/**
 * The clone cuts the stored settings loose from the form, so later typing in the form cannot
 * change the company's record behind its back.
 */
const ctSave = action('ctSave', { edit: 'books' }, () => {
  choose(CO(), { ct: structuredClone(settings.read()) })
  closeModal(true)
})

/**
 * The form has to be started before the dialog draws it. The start month is replaced by the one
 * that ctFyStart works out, turned into text because the options of that field are text.
 */
const ctModal = action('ctModal', { edit: 'books' }, () => {
  settings.start({ ...SET().ct, fyStart: String(ctFyStart(CO())) })
  openModal('Corporate Tax settings', () => settings.draw(), {
    wide: true,
    color: '#0f766e',
    footer: mainButton('Save', onClick(ctSave)),
  })
})

/** Shows the tax return for this tax year, or one so many years later. */
const ctYear = action('ctYear', { view: 'rep' }, (later: number) => {
  // Typed values of the report's fields are dropped before the new range is set, so that an
  // earlier entry does not stand against it.
  forgetTyped('rep-')
  limit(ctRange(CO(), today(), later))
})

export function install() {
  report({
    ...CORPORATE_TAX,
    // The number passed on is an offset in years from the tax year of today: 0 is the current one,
    // -1 the one before. It does not count from the year on screen, so pressing twice does not go
    // back two years.
    actions: () => [
      { label: 'This tax year', on: onClick(ctYear, 0) },
      { label: 'Last tax year', on: onClick(ctYear, -1) },
      { label: '⚙ CT settings', on: onClick(ctModal) },
    ],
  })
}
