/*
 * Checks the second and third tax through `docTotals`, as documents get them, rather than by
 * calling the charge itself. `install` may run only once here: each run adds both taxes to a
 * shared list again.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Settings } from '../core/settings/settings'
import { type DocContent, docTotals } from '../core/trade/documents'
import { install } from './extrataxes'

install()

const totals = (doc: Partial<DocContent>, settings: Partial<Settings> = {}) =>
  docTotals(newCompany({ settings }), {
    type: 'TI',
    date: '2026-01-01',
    lines: [{ qty: 1, price: 1000, tax: 5 }],
    ...doc,
  })

const both = { tax2on: true, tax2r: 2, tax3on: true, tax3r: '1' }

// With 5% VAT, 1000 comes to 1050, of which 2% is 21 and 1% is 10.5. Charged on each other, the
// third would be more than 10.5. Amounts are rounded to the currency's coins: 2% of 1.111 dinars
// gives 0.022.
test.each<[string, Partial<DocContent>, Partial<Settings>, number[], number]>([
  ['on the total with VAT, not on each other', both, {}, [21, 10.5], 1081.5],
  ['on the amount before tax', both, { tax2base: 'sub', tax3base: 'sub' }, [20, 10], 1080],
  ['as the document has it', { ...both, tax2base: 'total' }, { tax2base: 'sub' }, [21, 10.5], 1081.5],
  [
    'only where the document carries them',
    { tax2r: 2, tax3on: true, tax3r: 0 },
    { tax2Use: true, tax2r: 2, tax3r: 2 },
    [],
    1050,
  ],
  ['in fils', { ...both, cur: 'KWD', lines: [{ qty: 1, price: 1.111 }] }, {}, [0.022, 0.011], 1.144],
  ['in yen', { ...both, cur: 'JPY', lines: [{ qty: 1, price: 1111 }] }, {}, [22, 11], 1144],
])('extra taxes are charged %s', (_, doc, settings, amounts, total) => {
  const found = totals(doc, settings)
  expect([found.extra.map(({ amount }) => amount), found.total]).toEqual([amounts, total])
})

test('they keep their name and their own row', () => {
  const { extra, byRate, tax } = totals({ ...both, tax3n: 'Green fee' }, { tax2n: 'Municipality fee', tax3n: 'Other' })
  expect(extra.map(({ key, name }) => [key, name])).toEqual([
    ['T2', 'Municipality fee'],
    ['T3', 'Green fee'],
  ])
  // The tax is 50 + 21 + 10.5. The extra rows have a net of 0.
  expect([tax, byRate['T2|2'], byRate['T3|1']]).toEqual([81.5, { net: 0, tax: 21 }, { net: 0, tax: 10.5 }])
})
