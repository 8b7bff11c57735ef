/*
 * Checks the corporate tax computation on small made-up companies, then checks the report built on
 * it against the ledgers. The first tests give sales, expenses and settings and compare chosen
 * fields of the result, so the figures can be worked out by hand. The last one takes a mixed
 * company, adds up its journal independently and expects the report's totals and every line of its
 * expense schedule to agree. Settings are merged over the company's own, so a case names only what
 * it changes.
 */
import { expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import { journal } from '../books/journal'
import { GRP, ledgerInfo } from '../books/ledgers'
import { ledgerRows } from '../books/statements'
import { newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { CORPORATE_TAX } from '../reports/books/corporatetax'
import { buildReport, hasReport, report } from '../reports/reports'
import { type CorporateTaxSettings, corporateTax, ctRange } from './corporate'

/**
 * Builds a company with one invoice and one expense for each category, all on the same date. The
 * category serves as the expense's id too, which the keys of `spent` keep unique.
 */
function firm(sales: number, spent: Record<string, number>, ct: Partial<CorporateTaxSettings>, date = '2027-05-01') {
  const company = newCompany({
    docs: [{ id: 'd', type: 'INV', number: 'd', date, lines: [{ qty: 1, price: sales }] }],
    expenses: Object.entries(spent).map(([category, price]) => ({
      ...{ id: category, number: category, date, category },
      lines: [{ price }],
    })),
  })
  openStore(storeWith(company))
  choose(company, { ct: { ...company.settings.ct, ...ct } })
  return company
}

// Tax is 9% of what exceeds 375,000: a revenue of 3,000,001 leaves 2,625,001 above it, hence
// 236,250.09. In the case of added expenses, profit is 100,000 - 11,500 = 88,500; adding 5000, 500
// and 50 and taking off the exempt 700 gives 93,350. "Charity fine dinner" counts as a fine and
// not also as a donation.
test.each<[string, number, Record<string, number>, Partial<CorporateTaxSettings>, object]>([
  ['a loss', 1000, { Rent: 1500 }, { lossBF: 1000 }, { lossesUsed: 0, taxable: 0, tax: 0, lossesLeft: 1500 }],
  [
    'losses take three quarters of a profit at most',
    100_000,
    {},
    { lossBF: 200_000, sbr: false },
    { lossesUsed: 75_000, taxable: 25_000, final: 25_000, tax: 0, lossesLeft: 125_000 },
  ],
  ['relief up to 3 million', 3_000_000, {}, {}, { noRelief: undefined, taxable: 3_000_000, final: 0, tax: 0 }],
  ['none above', 3_000_001, {}, {}, { noRelief: 'Not available (revenue above AED 3m)', tax: 236_250.09 }],
  ['nor where revenue was higher before', 475_000, {}, { over3m: true }, { above: 100_000, tax: 9000 }],
  ['nor in a free zone', 375_000, {}, { qfzp: true }, { final: 375_000, above: 0, tax: 0 }],
  [
    'what can’t be deducted is added back once, whatever its name says',
    100_000,
    { 'Client ENTERTAINMENT': 10_000, 'Traffic fines': 300, 'Charity fine dinner': 200, Rent: 1000 },
    { other: 50, exempt: 700 },
    { profit: 88_500, added: { entertainment: 5000, fines: 500, donations: 0, other: 50 }, taxable: 93_350 },
  ],
  [
    'nothing of entertainment can be deducted where no share is given',
    1000,
    { Hospitality: 100 },
    { entPct: '' },
    { added: { entertainment: 100, fines: 0, donations: 0, other: 0 }, taxable: 1000 },
  ],
])('corporate tax: %s', (_, sales, spent, ct, expected) => {
  // Only the fields named in a case are compared; the rest of the result is free to differ.
  expect(corporateTax(firm(sales, spent, ct), { from: '2027-01-01', to: '2027-12-31' })).toMatchObject(expected)
})

test('Small Business Relief ends with 2029', () => {
  const company = firm(500_000, {}, {}, '2029-12-31')
  expect(corporateTax(company, { from: '2029-01-01', to: '2029-12-31' }).tax).toBe(0)
  // The same invoice lies in both periods, but this one ends in 2030 and gets no relief: 9% of the
  // 125,000 above 375,000 is 11,250.
  expect(corporateTax(company, { from: '2029-02-01', to: '2030-01-31' }).tax).toBe(11_250)
})

// With no month set, the year is the calendar year. A financial year from July puts 10 March 2025
// in the year begun in July 2024. In the last case the tax's own month 7 wins over 4, and -1 goes
// one year further back.
test.each([
  ['', '', 0, '2025-01-01', '2025-12-31'],
  ['', 7, 0, '2024-07-01', '2025-06-30'],
  ['7', 4, -1, '2023-07-01', '2024-06-30'],
])('the tax year begins in month %s, else with the financial year', (own, fyStart, later, from, to) => {
  const company = newCompany({})
  choose(company, { fyStart, ct: { ...company.settings.ct, fyStart: own } })
  expect(ctRange(company, '2025-03-10', later)).toEqual({ from, to })
})

test('each line of the return is what its ledgers say', () => {
  report(CORPORATE_TAX)
  const company = mixedCompany('AED')
  openStore(storeWith(company))
  // The two entertainment expenses and one fine fall within the period. The fine of 1000 is dated
  // before it and must not show up in any sum.
  put(company, 'expenses', [
    { id: 'a', number: 'a', date: '2025-05-06', category: 'Client entertainment', lines: [{ price: 33.33, tax: 5 }] },
    { id: 'b', number: 'b', date: '2025-07-01', category: 'Hospitality', lines: [{ price: 10 }] },
    { id: 'c', number: 'c', date: '2025-08-01', category: 'Parking fines', lines: [{ price: 7.77 }] },
    { id: 'd', number: 'd', date: '2024-12-31', category: 'Parking fines', lines: [{ price: 1000 }] },
  ])
  choose(company, { ct: { ...company.settings.ct, sbr: false, entPct: 40 } })
  const days = { from: '2025-04-01', to: '2025-12-31' }
  const { rows } = buildReport(company, 'ct', days)
  // Takes the first row whose trimmed label starts with the given words; without such a row the
  // result is NaN and the comparison fails.
  const amountOf = (name: string) =>
    Number(rows.find(({ cells }) => String(cells[0]).trim().startsWith(name))?.cells[1])

  /** What the entries of the period earned and cost, by the nature of their ledgers. */
  const sums = { I: 0, E: 0 }
  for (const { date, lines } of journal(company))
    for (const { a, dr, cr } of date >= days.from && date <= days.to ? lines : []) {
      const nature = GRP.get(ledgerInfo(company, a).group)?.nat
      // Credit less debit makes income positive and costs negative, so net profit is simply the
      // sum of both. Ledgers of any other nature are left out.
      if (nature === 'I' || nature === 'E') sums[nature] += cr - dr
    }
  expect(amountOf('Total revenue')).toBeCloseTo(sums.I, 2)
  expect(amountOf('Net profit')).toBeCloseTo(sums.I + sums.E, 2)

  const schedule = rows.slice(rows.findIndex(({ cells }) => cells[0] === 'EXPENSE SCHEDULE') + 1)
  let [spent, added] = [0, 0]
  for (const { cells, link } of schedule) {
    const [name, amount] = [String(cells[0]), Number(cells[1])]
    if (!link || !('rep' in link)) throw new Error(`${name} leads nowhere`)
    // The first row is left out, so that only the rows after it are summed.
    const moves = ledgerRows(company, link.acc ?? '', days.from, days.to).slice(1)
    expect(amount, name).toBeCloseTo(
      moves.reduce((sum, { dr, cr }) => sum + dr - cr, 0),
      5,
    )
    spent += amount
    // The percentage in a line's name is the share that can be deducted, and the remainder is
    // added back: at 40%, 60% of the amount. A name without a percentage would turn the sum into
    // NaN and fail the check below.
    added += amount * (1 - Number(/(\d+)%/.exec(name)?.[1]) / 100)
  }
  expect(spent).toBeCloseTo(-sums.E, 5)
  const addedBack = ['Client', 'Fines', 'Donations'].map(amountOf)
  // Entertainment comes to 33.33 + 10 = 43.33, of which 60% is 25.998, shown as 26.
  expect(addedBack).toEqual([26, 7.77, 0])
  expect(added).toBeCloseTo(26 + 7.77, 2)
  // A loss makes the taxable amount 0, not negative.
  expect(amountOf('E. TAXABLE')).toBeCloseTo(Math.max(0, amountOf('Net profit') + 26 + 7.77), 2)
  // The report depends on the country: once it is changed, the same company no longer has it.
  choose(company, { country: 'IN' })
  expect(hasReport(company, 'ct')).toBe(false)
})
