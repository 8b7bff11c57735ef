/*
 * Checks the statutory lines of all countries through statutory itself, not by calling single
 * rules, so the choice of the country, the agreed wage, rounding and the switches are tested along
 * with the rates. A large table gives country, month, person and expected shares; linesOf builds a
 * company and an employee from each row. Separate tests cover what a row can't show well: British
 * tax that depends on earlier pay runs, the form of tax codes, and switching everything off.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { Employee, PayRun, PayrollSettings } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { newEmployee } from '../employees'
import { statutory, statutorySums } from './statutory'
import { isTaxCode, taxCode } from './taxed'

/**
 * Fields of the employee stand directly in a row, beside three that belong elsewhere. linesOf
 * takes those three out and lays the rest over a new employee.
 */
interface Case extends Partial<Employee> {
  /** What he earned; his basic salary if nothing is said. */
  earned?: number
  /**
   * Laid over the default payroll settings, so a row names only what differs.
   */
  payroll?: Partial<PayrollSettings>
  payruns?: PayRun[]
}

function linesOf(country: string, month: string, { earned, payroll, payruns = [], ...person }: Case) {
  // This first company only lends its default settings. The second one spreads them, so that
  // setting the country doesn't lose the others.
  const { settings } = newCompany({})
  const company = newCompany({
    payruns,
    settings: { ...settings, country, payroll: { ...settings.payroll, ...payroll } },
  })
  openStore(storeWith(company))
  // The id is the empId in the pay runs further down; with another one, earlier tax wouldn't be
  // found. The person comes last so that a row overrides the defaults.
  const employee: Employee = { ...newEmployee(company), id: 'ali', ...person }
  // An earned of 0 stays 0 and doesn't fall back to the basic salary. A row with neither passes 0
  // too, yet the Saudi one with only otherAllow gets its lines, because that rule works on the
  // employee's pay and not on what he earned.
  return statutory(company, employee, month, earned ?? Number(person.basic ?? 0))
}

/** Each line as its key with the shares of employee and employer. */
type Shares = Record<string, [emp: number, er: number]>

// Many rows come in pairs around a limit. For the Emirates, 20,000 costs the employer 15%, but
// 19,999 costs 12.5%, which is 2,499.875 and rounds to 2,499.88. For India, 106,250 a month makes
// 1,275,000 a year, less 75,000 exactly 12 lakh, so no tax; 110,000 ends 45,000 above that, and
// 3,900 a month is those 45,000 plus 4%, over twelve months.
test.each<[string, string, Case, Shares]>([
  ['AE', '2026-06', { nat: 'AE', ssJoin: '2023-10-31', basic: 25_000 }, { gpssa: [2750, 3750] }],
  ['AE', '2026-06', { nat: 'AE', basic: 20_000 }, { gpssa: [2200, 3000] }],
  ['AE', '2026-06', { nat: 'AE', basic: 19_999 }, { gpssa: [2199.89, 2499.88] }],
  ['AE', '2026-06', { nat: 'ae', basic: 80_000 }, { gpssa: [7700, 10_500] }],
  ['AE', '2026-06', { nat: 'AE', ssJoin: '2023-10-30', basic: 60_000 }, { gpssa: [2500, 6250] }],
  ['AE', '2026-06', { nat: 'IN', basic: 25_000 }, {}],
  ['', '2026-06', { nat: 'AE', ssWage: 10_000, basic: 25_000 }, { gpssa: [1100, 1250] }],

  [
    'SA',
    '2026-07',
    { nat: 'SA', basic: 10_000, housing: 2500, transport: 900 },
    { gosi_ann: [1250, 1250], gosi_saned: [93.75, 93.75], gosi_oh: [0, 250] },
  ],
  [
    'SA',
    '2026-06',
    { nat: 'SA', basic: 50_000 },
    { gosi_ann: [4275, 4275], gosi_saned: [337.5, 337.5], gosi_oh: [0, 900] },
  ],
  [
    'SA',
    '2028-07',
    { nat: 'SA', ssJoin: '2024-07-02', otherAllow: 1000 },
    { gosi_ann: [90, 90], gosi_saned: [7.5, 7.5], gosi_oh: [0, 20] },
  ],
  ['SA', '2026-07', { nat: 'AE', basic: 5000 }, { gosi_oh: [0, 100] }],

  ['BH', '2026-06', { nat: 'BH', basic: 5000 }, { sio: [320, 720] }],
  ['BH', '2029-06', { nat: 'BH', basic: 1000 }, { sio: [80, 200] }],
  ['BH', '2023-12', { nat: 'BH', basic: 1000 }, { sio: [80, 150] }],
  ['BH', '2025-05', { joinDate: '2022-06-01', basic: 1000 }, { sio_x: [10, 30], sio_eos: [0, 42] }],
  ['BH', '2025-07', { joinDate: '2022-06-01', basic: 1000 }, { sio_x: [10, 30], sio_eos: [0, 84] }],
  ['BH', '2024-02', { joinDate: '2022-06-01', basic: 1000 }, { sio_x: [10, 30] }],
  ['BH', '2026-06', { nat: 'SA', basic: 1000 }, {}],

  [
    'OM',
    '2026-07',
    { nat: 'OM', basic: 4000 },
    { spf_pen: [225, 330], spf_inj: [0, 30], spf_job: [20, 20], spf_mat: [0, 40], spf_sick: [0, 16.77] },
  ],
  ['OM', '2026-06', { nat: 'IN', basic: 1000 }, { spf_mat: [0, 10] }],
  ['OM', '2026-08', { nat: 'IN', basic: 1000 }, { spf_mat: [0, 10], spf_sick: [0, 10] }],
  ['OM', '2026-08', { nat: 'KW', basic: 1000 }, {}],

  ['QA', '2026-06', { nat: 'QA', basic: 120_000 }, { grsia: [7000, 14_000] }],
  ['QA', '2026-06', { basic: 5000 }, {}],
  ['KW', '2026-06', { nat: 'KW', basic: 3000 }, { pifss: [220, 316.25], pifss_fr: [37.5, 0] }],

  ['IN', '2026-06', { basic: 20_000, earned: 21_000 }, { epf: [1800, 1800], epf_admin: [0, 150], esi: [157.5, 682.5] }],
  ['IN', '2026-06', { basic: 20_000, earned: 21_001, pfFull: true }, { epf: [2400, 2400], epf_admin: [0, 150] }],
  ['IN', '2026-06', { pf: false, earned: 106_250 }, {}],
  ['IN', '2026-06', { pf: false, earned: 110_000 }, { tds: [3900, 0] }],
  ['IN', '2026-06', { pf: false, earned: 200_000 }, { tds: [24_375, 0] }],
  // 5,325,000 a year: 1,177,500 by the scale, 10% surcharge and 4% cess.
  ['IN', '2026-06', { pf: false, earned: 450_000 }, { tds: [112_255, 0] }],
  ['IN', '2026-06', { pf: false, earned: 45_000, taxRegime: 'old' }, {}],
  ['IN', '2026-06', { pf: false, earned: 50_000, taxRegime: 'old' }, { tds: [1950, 0] }],
  ['IN', '2026-06', { pf: false, earned: 50_000, taxRegime: 'old', itDed: 50_000 }, {}],
  ['IN', '2026-06', { pf: false, earned: 200_000, taxOff: true }, {}],

  ['PK', '2026-06', { earned: 200_000 }, { pk_tax: [13_500, 0], eobi: [400, 2000] }],
  ['PK', '2026-07', { earned: 200_000, eobi: false }, { pk_tax: [13_000, 0] }],
  ['PK', '2024-05', { earned: 200_000, eobi: false }, { pk_tax: [13_500, 0] }],
  [
    'PK',
    '2026-06',
    { earned: 50_000, payroll: { minWage: 37_000, ssPct: 6 } },
    { eobi: [370, 1850], pessi: [0, 3000] },
  ],
  ['PK', '2026-06', { earned: 1_000_000, eobi: false }, { pk_tax: [307_107.5, 0] }],
  ['PK', '2026-07', { earned: 1_000_000, eobi: false }, { pk_tax: [264_500, 0] }],

  ['EG', '2026-06', { earned: 10_000 }, { eg_si: [1100, 1875], eg_tax: [592.5, 0], eg_martyr: [5, 0] }],
  ['EG', '2026-06', { earned: 2000 }, { eg_si: [297, 506.25], eg_martyr: [1, 0] }],
  ['EG', '2026-06', { earned: 60_000 }, { eg_si: [1837, 3131.25], eg_tax: [12_353.13, 0], eg_martyr: [30, 0] }],
  ['EG', '2025-12', { earned: 60_000, taxOff: true }, { eg_si: [1595, 2718.75] }],
  // 100,000 a year: 1,500 + 2,250 + 6,000.
  ['EG', '2026-06', { nat: 'IN', earned: 10_000 }, { eg_tax: [812.5, 0], eg_martyr: [5, 0] }],

  ['GB', '2026-04', { earned: 3000 }, { uk_paye: [390.2, 0], uk_ni: [156.16, 387.45] }],
  ['GB', '2026-04', { earned: 6000 }, { uk_paye: [1352.07, 0], uk_ni: [287.5, 837.45] }],
  ['GB', '2025-03', { earned: 1048, taxOff: true }, { uk_ni: [0, 40.02] }],
  ['GB', '2025-04', { earned: 1048, taxOff: true }, { uk_ni: [0, 94.65] }],
  ['GB', '2026-04', { earned: 1000, niOff: true, taxCode: 'BR' }, { uk_paye: [200, 0] }],
  ['GB', '2026-04', { earned: 1000, niOff: true, taxCode: 'NT' }, {}],
  ['FR', '2026-06', { nat: 'FR', basic: 5000 }, {}],
])('%s %s %j', (country, month, person, expected) => {
  const lines = linesOf(country, month, person)
  // Compares by key, so the order of lines doesn't matter, but a missing line differs from one of
  // zeros. Oman in June 2026 expects no spf_sick although oman returns it with 0 for both, so
  // statutory has to drop such lines.
  expect(Object.fromEntries(lines.map(({ k, emp, er }) => [k, [emp, er]]))).toEqual(expected)
})

test('tax in the United Kingdom follows all that was earned since April, and gives back no more than it took', () => {
  const run = (month: string, status: PayRun['status'], earned: number, emp: number): PayRun => {
    const stat = [{ k: 'uk_paye', name: '', base: earned, emp, er: 0, kind: 'tax' as const }]
    // 500 of it wasn't taxed.
    const row = { empId: 'ali', earned: earned + 500, taxed: earned, ...statutorySums(stat) }
    // The tax must follow taxed, not earned. If the 3,500 earned in April counted, the first
    // result below would be 490.40 instead of 390.40.
    return { id: `PR-${month}`, month, status, rows: [row] }
  }
  // Only April may count. March lies before the start of the tax year, and the draft is of the
  // very month that is worked out.
  const payruns = [
    run('2026-03', 'paid', 9000, 3000),
    run('2026-04', 'paid', 3000, 390.2),
    run('2026-05', 'draft', 1, 1),
  ]
  const tax = (earned: number) => linesOf('GB', '2026-05', { earned, niOff: true, payruns })[0]
  // In two months 6,000 were taxable, of which 2,097 are free: 20% of 3,903 is 780.60, less the
  // 390.20 taken in April. The base stays the month's own 3,000.
  expect(tax(3000)).toMatchObject({ emp: 390.4, name: 'PAYE income tax (1257L, month 2)', base: 3000 })
  // 903 are taxed of the 3,000 that he earned in two months.
  expect(tax(0)?.emp).toBe(-209.6)
  // Under NT nothing is due for the whole year, so all that April took comes back, and none of
  // March's 3,000.
  expect(linesOf('GB', '2026-05', { earned: 0, niOff: true, taxCode: 'NT', payruns })[0]?.emp).toBe(-390.2)
})

// Spaces go, even within a code, and letters become capitals before a code is checked. The four
// refused ones are a K code, one with a leading S, one with five digits, and a letter without a
// number.
test('codes of the United Kingdom', () => {
  expect(taxCode(' 1257 l')).toBe('1257L')
  expect(['1257L', 'BR', '0T', 'D1', 'K475', 'S1257L', '12570L', 'L'].map(isTaxCode)).toEqual([
    ...[true, true, true, true, false, false, false, false],
  ])
})

// With 5,000 this person would otherwise have a gpssa line of 550 and 625, so an empty list proves
// the switch: first the employee's, then the company's.
test('nothing is taken where it is switched off', () => {
  const person = { nat: 'AE', basic: 5000 }
  expect(linesOf('AE', '2026-06', { ...person, statOff: true })).toEqual([])
  expect(linesOf('AE', '2026-06', { ...person, payroll: { statOff: true } })).toEqual([])
})
