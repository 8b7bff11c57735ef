/*
 * Runs the life of a company against a real store: changing its settings, adding, clearing and
 * deleting it, and numbering its documents. Each test starts from the sample state with nobody
 * signed in, and `enter` signs a user in where rights matter. Many checks go through `refused`,
 * which turns a thrown error into its message. Settings and lists are replaced, not altered, so
 * what a test took out beforehand still shows the old state.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { coAllowed, signInAs } from './access/access'
import { newUser } from './access/users'
import { addCompany, clearCompany, clearedRecords, deleteCompany } from './companies'
import type { Company } from './company'
import { TABLES } from './kinds/collections'
import { freshState } from './sample/sample'
import { changeSettings, settingSteps, switchFeature } from './settings/changesettings'
import { chooseMeta, openStore, ST } from './store'
import { changedSeries, nextNumber } from './trade/numbering'

let first: string
let company: Company
const names = () => ST.meta.companies.map(({ name }) => name)
/**
 * Answers undefined when the act goes through, so a missing refusal fails the comparison.
 */
const refused = (act: () => unknown) => {
  try {
    act()
  } catch (error) {
    return (error as Error).message
  }
}
/**
 * Replaces all users with this one; `more` narrows or widens what the role allows.
 */
const enter = (role: string, more = {}) => {
  chooseMeta({ login: true, users: [{ ...newUser(role), id: 'u', name: role, ...more }] })
  signInAs('u')
}

beforeEach(() => {
  openStore(freshState())
  first = ST.meta.current
  company = ST.cos[first] as Company
})
afterEach(() => signInAs(''))

test('a company’s name stands in the company box, too, and is never empty', () => {
  changeSettings(company, { name: ' Gulf Tools ' })
  expect([company.settings.name, names()]).toEqual(['Gulf Tools', ['Gulf Tools']])
  expect(refused(() => changeSettings(company, { name: ' ' }))).toBe('Type the company name')
})

test.each([
  [{ country: 'KW' }, { currency: 'KWD', decimals: 3, trnLabel: 'Tax No.', taxRate: 0, bilingual: true }],
  [{ country: 'IN' }, { currencySymbol: '₹', decimals: 2, taxLabel: 'GST', numFmt: 'en-IN', bilingual: false }],
  [{ country: 'PK' }, { taxLabel: 'Sales Tax', trnLabel: 'NTN / STRN', fyStart: 7, taxRateManual: false }],
  [{ taxRate: 7 }, { taxRateManual: true }],
  [{ currency: 'JPY' }, { country: 'AE', currencySymbol: '¥', decimals: 0, taxRate: 5 }],
  [{ currency: 'OMR', decimals: 2 }, { decimals: 2 }],
  [{ country: 'AE' }, { currencySymbol: 'AED', trnLabel: 'TRN' }],
])('%o brings %o', (changes, brought) => {
  changeSettings(company, changes)
  // Where both name a field, `brought` wins. A currency alone leaves country and tax as they were:
  // JPY brings its sign and 0 decimals, but AE and 5 % stay. Decimals given along with a currency
  // are kept.
  expect(company.settings).toMatchObject({ ...changes, ...brought })
})

test('what can’t be changes nothing, and only some may change settings', () => {
  const { settings } = company
  settingSteps.push(() => {
    throw new Error('closed')
  })
  expect(refused(() => changeSettings(company, { lockDate: '' }))).toBe('closed')
  // The list of steps is shared by the whole module: left in, this one would make later changes of
  // settings throw as well.
  settingSteps.pop()
  enter('Accountant')
  for (const act of [
    () => changeSettings(company, { name: 'Mine' }),
    () => switchFeature(company, 'pos', false),
    () => addCompany(company, 'Mine'),
    () => clearCompany(company),
  ])
    expect(refused(act)).toBe('You can only view Settings. Ask an Admin for edit rights.')
  // Compares the object itself, so even an equal copy put in its place would fail.
  expect(company.settings).toBe(settings)
})

test('whoever may open some companies opens the one that he makes, and deletes no other', () => {
  chooseMeta({ companies: [...ST.meta.companies, { id: 'two', name: 'Second' }] })
  // The rights to delete and to edit settings are given, so what refuses below is the list `cos`:
  // `two` isn't in it, and `first` is the only company that this user may open, though the store
  // lists two.
  enter('Sales', { cos: [first], perms: { set: 'edit' }, rights: { del: 1 } })
  expect(refused(() => deleteCompany(company, 'two'))).toBe('Your user cannot open this company')
  expect(refused(() => deleteCompany(company, first))).toBe('Keep at least one company')
  changeSettings(company, { country: 'KW' })
  const made = addCompany(company, ' Gulf Tools ')
  expect([coAllowed(made), coAllowed('two')]).toEqual([true, false])
  expect(ST.cos[made]?.settings).toMatchObject({ name: 'Gulf Tools', currency: 'KWD', decimals: 3, numFmt: 'en-US' })
  deleteCompany(company, made)
  expect([names(), ST.cos[made]]).toEqual([[company.settings.name, 'Second'], undefined])
  // Another country than that of the open company, so its own defaults apply instead of the KWD
  // settings.
  expect(ST.cos[addCompany(company, 'Mumbai', 'IN')]?.settings).toMatchObject({
    currency: 'INR',
    taxRate: 18,
    fyStart: 4,
  })
})

test('a cleared company can go on at once, and its log tells of it', () => {
  const { audit, settings, docs, customers } = company
  expect(clearedRecords(company)).toContain(`${customers.length} customers`)
  expect(clearedRecords(company)).toContain(`${docs.length} documents`)
  clearCompany(company)
  const left = TABLES.filter(name => company[name].length)
  // Accounts stay with an opening of 0, and the log is a lasting list. The clearing adds its own
  // line to it, which is why only lines after the old length are looked at.
  expect(left.sort()).toEqual(['accounts', 'audit', 'warehouses'])
  expect(company.audit.slice(audit.length).map(({ action }) => action)).toEqual(['Company data cleared'])
  expect(company.accounts.map(({ opening }) => opening)).toEqual(company.accounts.map(() => 0))
  expect(nextNumber(company, 'TI', '2026-05-01')).toBe('TI-2026-0001')
  expect(company.settings).toEqual({ ...settings, numbering: expect.anything() })
  expect(clearedRecords(company)).toBe('')
})

test('a series does at once what the user chose', () => {
  // Changes add up, as each starts from the numbering that the last one left: 40 is still the next
  // number after both changes of `pad`. Asking for a number doesn't use it up.
  const next = (change: Parameters<typeof changedSeries>[2]) => {
    const numbering = { ...company.settings.numbering, INV: changedSeries(company, 'INV', change) }
    changeSettings(company, { numbering })
    // Only the first four digits are replaced, which are the year; the counter stays, and the test
    // holds in any year.
    return nextNumber(company, 'INV').replace(/\d{4}/, 'year')
  }
  const shown = [{ next: 7 }, { next: -5 }, { next: 2.6 }, { reset: 'yearly' }, { next: 40 }, { pad: 2 }, { pad: 1e9 }]
  expect(shown.map(change => next(change as never))).toEqual([
    ...['INV-year-0007', 'INV-year-0001', 'INV-year-0003', 'INV-year-0001', 'INV-year-0040', 'INV-year-40'],
    'INV-year-000000000000040',
  ])
  expect(next({ reset: 'none', suffix: '/A' })).toBe('INV-year-000000000000040/A')
})
