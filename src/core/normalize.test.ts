/*
 * Feeds stored data of all kinds to normalize and looks at the company that comes out: gaps are
 * filled, old settings converted, and unusable records set aside instead of dropped. Several tests
 * load the result a second time, because loading must change nothing once the data is in order.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type Company, emptyCo } from './company'
import { loadSteps, normalize } from './normalize'
import { put } from './records/records'
import { avgCost } from './stock/costing'
import type { Store } from './store'
import { docTotals } from './trade/documents'

/** What a data file holds: it needn't be what the program would write today. */
const load = (company: object, meta: object = {}) => {
  // The trip through JSON drops undefined values as a real file would. It also makes a copy, so
  // loading a company again leaves the one it is compared with untouched.
  const store: Store = JSON.parse(
    JSON.stringify({ v: 3, meta: { companies: [{ id: 'co' }], ...meta }, cos: { co: company } }),
  )
  // Works on the store in place, which is why the company is read from it afterwards.
  normalize(store)
  return { ...store, company: store.cos.co as Company }
}

afterEach(() => {
  // Empties the shared array itself; steps left in it would run in the tests that follow.
  loadSteps.length = 0
  vi.restoreAllMocks()
})

test('a company that holds only its name gets everything else, and loading it again changes nothing', () => {
  const { company, meta } = load({ settings: { name: 'Amal' } })
  const fresh = emptyCo('Amal')
  expect(company).toEqual({ ...fresh, settings: { ...fresh.settings, qr: { ...fresh.settings.qr, custom: '' } } })
  expect([meta.current, meta.login, meta.users]).toEqual(['co', false, []])
  expect(load(company).company).toEqual(company)
})

test('what the company chose stays', () => {
  const TI = { prefix: 'A', next: 9, pad: 1, reset: 'none' }
  // An empty text is a choice and stays, while the null for QT counts as missing and gets the
  // default. With `_aed` set the currency stays as well; the next test leaves it out, and there
  // "Rs" turns into AED.
  const stored = { notes: '', numbering: { TI, QT: null }, titles: { TI: 'BILL' }, payroll: { fine: 5 }, _aed: 1 }
  const { settings } = load({ settings: { ...stored, currency: 'PKR' }, later: [1] }).company
  expect(settings).toMatchObject({ notes: '', currency: 'PKR', titles: { TI: 'BILL', QT: 'QUOTATION' } })
  expect(settings.numbering).toMatchObject({ TI, QT: { prefix: 'QT-{YYYY}-' } })
  expect(settings.payroll).toMatchObject({ fine: 5, dayBasis: 30 })
})

test('settings of older versions are taken over', () => {
  const cols = { disc: 0, tax: 1 }
  const { company } = load({
    settings: { currency: 'Rs', cols, docOpt: { TI: { colDisc: true } } },
    docs: [{ id: 'own', cur: 'PKR', rate: 2 }, { id: 'foreign', cur: 'EUR', rate: 4 }, { id: 'none' }],
  })
  // The old `cols` held for all documents. Its tax of 1 reaches TI, but its disc of 0 doesn't
  // override the true that TI has itself.
  expect(company.settings.docOpt).toMatchObject({ TI: { colDisc: true, colTax: true }, QT: { colDisc: false } })
  expect(company.settings).toMatchObject({ country: 'AE', currency: 'AED', currencySymbol: 'AED', _aed: 1 })
  expect(company.settings).not.toHaveProperty('cols')
  expect(company.docs.map(({ cur, rate }) => [cur, rate])).toEqual([
    ['AED', 1],
    ['EUR', 4],
    ['AED', 1],
  ])
})

test.each([
  ['AE', 5, false],
  ['SA', 15, false],
  ['SA', 12, true],
])('a company in %s that used to tax with %d percent typed it itself: %s', (country, taxRate, taxRateManual) => {
  const { settings } = load({ settings: { country, currency: 'SAR', taxRate, _aed: 1 } }).company
  // 15 is the present standard rate of SA, whereas 12 appears nowhere in its pack.
  expect(settings).toMatchObject({ taxRate, taxRateManual })
})

test('odd records stop neither the loading nor the figures, and nothing is lost', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const broken = { id: 'b', lines: 'none' }
  const lines = [null, { itemId: 'pen', qty: 2, price: 50 }]
  const items = [
    { id: 'pen', name: 'Pen', cost: 3 },
    { id: 'set', kit: [null] },
    { id: 'old', kit: 'pen x 2' },
  ]
  const { company } = load({ docs: [null, broken, 'x', { id: 'd', type: 'TI', lines }], items, recurring: [{}] })
  // Only the last document is readable: 2 × 50 = 100, and its null line adds nothing.
  expect(company.docs.map(doc => docTotals(company, doc).total)).toEqual([100])
  expect(avgCost(company, 'pen')).toBe(3)
  // Set aside as they were and in their order, the null too.
  expect(company.unreadable).toEqual({ docs: [null, broken, 'x'] })
  expect(company.recurring).toMatchObject([{ kind: 'doc', every: 1, log: [] }])
  expect(warn.mock.lastCall).toContainEqual(broken)
  expect(load(company).company).toEqual(company)
})

test('phones and numbers are texts, whatever a spreadsheet made of them', () => {
  const customers = [{ id: 'c', name: 'Amal', phone: 971501234567 }]
  const { company } = load({ customers, docs: [{ id: 'd', number: 17, partyPhone: 971501234567 }] })
  expect(company.customers[0]?.phone).toBe('971501234567')
  expect(company.docs[0]).toMatchObject({ number: '17', partyPhone: '971501234567', partyName: '' })
})

test('of two records with one id, neither is lost', () => {
  const { company } = load({ customers: [{ id: 'cu', name: 'Amal' }, { id: 'cu', name: 'Badr' }, { name: 'Dana' }] })
  put(
    company,
    'customers',
    company.customers.map(party => ({ ...party, group: 'Retail' })),
  )
  // Three names after writing all of them back show that no record took the place of another.
  expect(company.customers.map(({ name }) => name)).toEqual(['Amal', 'Badr', 'Dana'])
  expect(load(company).company).toEqual(company)
})

test('a step that fails stops no other', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  loadSteps.push(
    () => {
      throw new Error('no')
    },
    company => put(company, 'ledgers', { id: 'L:1', name: 'Desk', group: 'fixed', opening: 0, note: '' }),
  )
  // The ledger comes from the second step, so that one ran although the first threw.
  expect(load({}).company.ledgers).toHaveLength(1)
})

test('a store whose open company is gone opens another', () => {
  // "gone" is listed but has no data, and "co" has data without being listed; the data decides.
  expect(load({}, { companies: [null, { id: 'gone' }], current: 'gone' }).meta.current).toBe('co')
})
