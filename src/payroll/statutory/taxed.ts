import type { Company } from '../../core/company'
import { num } from '../../core/values/values'
import { fixedPay } from '../pay/components'
import { nationality } from './gulf'
import { MORE, type MonthPay, type Scale, type StatutoryLine, share, since, slabTax, tax } from './lines'

// Countries that also tax salaries: India, the United Kingdom, Pakistan and Egypt.

const EPF = { most: 15_000, emp: 12, er: 12, admin: 1 }
const ESI = { most: 21_000, emp: 0.75, er: 3.25 }

/** How India taxes the income of a year. Who earns no more than `free` pays nothing. */
interface IndianTax {
  name: string
  scale: Scale
  /** Taken off the income of everybody. */
  standard: number
  free: number
  /** On top of the tax, in percent, from an income on. */
  surcharge: Scale
}

const INDIA: Record<'old' | 'new', IndianTax> = {
  old: {
    name: 'Income tax (TDS, old regime)',
    scale: [
      [250_000, 0],
      [500_000, 5],
      [1_000_000, 20],
      [MORE, 30],
    ],
    standard: 50_000,
    free: 500_000,
    surcharge: [
      [5_000_000, 0],
      [10_000_000, 10],
      [20_000_000, 15],
      [50_000_000, 25],
      [MORE, 37],
    ],
  },
  new: {
    name: 'Income tax (TDS, new regime)',
    scale: [
      [400_000, 0],
      [800_000, 5],
      [1_200_000, 10],
      [1_600_000, 15],
      [2_000_000, 20],
      [2_400_000, 25],
      [MORE, 30],
    ],
    standard: 75_000,
    free: 1_200_000,
    surcharge: [
      [5_000_000, 0],
      [10_000_000, 10],
      [20_000_000, 15],
      [MORE, 25],
    ],
  },
}
/** Health and education, in percent of the tax. */
const CESS = 4

/** The percentage of the step that an income lies in. */
const stepOf = (income: number, scale: Scale) => scale.find(([upTo]) => income <= upTo)?.[1] ?? 0

function indianTax({ employee, earned }: MonthPay): StatutoryLine {
  const isOld = employee.taxRegime === 'old'
  const { name, scale, standard, free, surcharge } = INDIA[isOld ? 'old' : 'new']
  const income = Math.max(0, 12 * earned - standard - (isOld ? num(employee.itDed) : 0))
  const byScale = slabTax(income, scale)
  // Just above the limit of the new regime, nobody pays more than what he earns above it.
  const due = income <= free ? 0 : isOld ? byScale : Math.min(byScale, income - free)
  return tax('tds', name, income, (due * (1 + stepOf(income, surcharge) / 100) * (1 + CESS / 100)) / 12)
}

export function india(pay: MonthPay): StatutoryLine[] {
  const { employee, earned } = pay
  const wage = num(employee.ssWage) || num(employee.basic) || fixedPay(employee)
  const capped = Math.min(wage, EPF.most)
  return [
    ...(employee.pf === false
      ? []
      : [
          share('epf', 'EPF (12% + 12%)', employee.pfFull ? wage : capped, EPF.emp, EPF.er),
          share('epf_admin', 'EPF admin + EDLI', capped, 0, EPF.admin),
        ]),
    ...(employee.esi !== false && earned > 0 && earned <= ESI.most
      ? [share('esi', 'ESI', earned, ESI.emp, ESI.er)]
      : []),
    ...(employee.taxOff ? [] : [indianTax(pay)]),
  ]
}

const PAYE = {
  usual: '1257L',
  /** Codes that tax all of a salary at one rate. */
  flat: { NT: 0, BR: 20, D0: 40, D1: 45 } as Readonly<Record<string, number>>,
  /** For a year. */
  scale: [
    [37_700, 20],
    [125_140, 40],
    [MORE, 45],
  ] satisfies Scale,
}
const NI = {
  from: 1048,
  upper: 4189,
  emp: 8,
  above: 2,
  er: [
    ['', { from: 758, rate: 13.8 }],
    ['2025-04', { from: 417, rate: 15 }],
  ],
} as const

export const taxCode = (code = '') => code.toUpperCase().replace(/\s/g, '') || PAYE.usual
export const isTaxCode = (code: string) => /^(\d{1,4}[LMNT]|BR|D0|D1|0T|NT)$/.test(code)

/** The months of a tax year before this one, and the number of this one: it begins in April. */
function taxYear(month: string) {
  const [year = 0, number = 0] = month.split('-').map(Number)
  return { first: `${number < 4 ? year - 1 : year}-04`, at: ((number + 8) % 12) + 1 }
}

/** What somebody earned in the tax year before a month, and what was withheld of it. */
function yearToDate(company: Company, empId: string, month: string) {
  const { first } = taxYear(month)
  const rows = company.payruns
    .filter(run => run.status !== 'draft' && run.month >= first && run.month < month)
    .flatMap(({ rows }) => rows.find(row => row.empId === empId) ?? [])
  const withheld = rows.flatMap(({ stat = [] }) => stat.filter(({ k }) => k === 'uk_paye'))
  return {
    earned: rows.reduce((sum, { taxed, earned }) => sum + num(taxed ?? earned), 0),
    withheld: withheld.reduce((sum, { emp }) => sum + emp, 0),
  }
}

/** What is due on the income of the tax year so far. */
function payeDue(code: string, income: number, at: number): number {
  const flat = PAYE.flat[code]
  if (flat !== undefined) return (income * flat) / 100
  const allowance = Number.parseInt(code, 10) || 0
  const free = allowance ? ((allowance * 10 + 9) * at) / 12 : 0
  const soFar = PAYE.scale.map(([upTo, rate]) => [(upTo * at) / 12, rate] as const)
  return slabTax(Math.floor(Math.max(0, income - free)), soFar)
}

export function unitedKingdom({ company, employee, month, earned }: MonthPay): StatutoryLine[] {
  const lines: StatutoryLine[] = []
  if (!employee.taxOff) {
    const code = taxCode(employee.taxCode)
    const { at } = taxYear(month)
    const before = yearToDate(company, employee.id, month)
    const due = payeDue(code, before.earned + earned, at) - before.withheld
    // Nobody gets back more than he paid this year.
    lines.push(tax('uk_paye', `PAYE income tax (${code}, month ${at})`, earned, Math.max(-before.withheld, due)))
  }
  if (!employee.niOff) {
    const { from, upper, emp, above, er } = NI
    const employer = since<{ from: number; rate: number }>(er, month)
    const own = Math.max(0, Math.min(earned, upper) - from) * emp + Math.max(0, earned - upper) * above
    lines.push({
      k: 'uk_ni',
      name: 'National Insurance (Class 1, A)',
      base: earned,
      kind: 'ss',
      emp: own / 100,
      er: (Math.max(0, earned - employer.from) * employer.rate) / 100,
    })
  }
  return lines
}

const PAKISTAN: readonly (readonly [from: string, { scale: Scale; surcharge?: { above: number; rate: number } }])[] = [
  [
    '2025-07',
    {
      scale: [
        [600_000, 0],
        [1_200_000, 1],
        [2_200_000, 11],
        [3_200_000, 23],
        [4_100_000, 30],
        [MORE, 35],
      ],
      surcharge: { above: 10_000_000, rate: 9 },
    },
  ],
  [
    '2026-07',
    {
      scale: [
        [600_000, 0],
        [1_200_000, 1],
        [2_200_000, 11],
        [3_200_000, 20],
        [4_100_000, 25],
        [5_600_000, 29],
        [7_000_000, 32],
        [MORE, 35],
      ],
    },
  ],
]
const EOBI = { emp: 1, er: 5 }
/** In rupees a month, until the company says otherwise. */
export const MIN_WAGE = 40_000

export function pakistan({ company, employee, month, earned }: MonthPay): StatutoryLine[] {
  const { minWage, ssPct } = company.settings.payroll
  const { scale, surcharge } = since(PAKISTAN, month)
  const income = 12 * earned
  const more = surcharge && income > surcharge.above ? surcharge.rate : 0
  return [
    ...(employee.taxOff
      ? []
      : [tax('pk_tax', 'Income tax on salary', income, (slabTax(income, scale) * (1 + more / 100)) / 12)]),
    ...(employee.eobi === false ? [] : [share('eobi', 'EOBI', num(minWage) || MIN_WAGE, EOBI.emp, EOBI.er)]),
    share('pessi', 'Provincial social security', earned, 0, num(ssPct)),
  ]
}

const EGYPT = {
  /** Wages are insured between these. */
  insured: [
    ['2025-01', { least: 2300, most: 14_500 }],
    ['2026-01', { least: 2700, most: 16_700 }],
  ],
  emp: 11,
  er: 18.75,
  free: 20_000,
  scale: [
    [40_000, 0],
    [55_000, 10],
    [70_000, 15],
    [200_000, 20],
    [400_000, 22.5],
    [1_200_000, 25],
    [MORE, 27.5],
  ],
  /** Above each of these incomes, one more of the lowest steps falls away. */
  without: [600_000, 700_000, 800_000, 900_000, 1_200_000],
  martyrs: 0.05,
} as const

export function egyptianTax(income: number): number {
  const dropped = EGYPT.without.filter(limit => income > limit).length
  return slabTax(income, EGYPT.scale.slice(dropped))
}

export function egypt({ employee, month, earned }: MonthPay): StatutoryLine[] {
  const isInsured = ['EG', ''].includes(nationality(employee))
  const { least, most } = since<{ least: number; most: number }>(EGYPT.insured, month)
  const wage = num(employee.ssWage) || earned || fixedPay(employee)
  const insurance = share('eg_si', 'Social insurance', Math.min(Math.max(wage, least), most), EGYPT.emp, EGYPT.er)
  const own = isInsured ? insurance.emp : 0
  const income = Math.floor(Math.max(0, 12 * earned - 12 * own - EGYPT.free) / 10) * 10
  return [
    ...(isInsured ? [insurance] : []),
    ...(employee.taxOff
      ? []
      : [
          tax('eg_tax', 'Salary tax', income, egyptianTax(income) / 12),
          share('eg_martyr', 'Martyrs & victims fund (0.05%)', earned, EGYPT.martyrs, 0),
        ]),
  ]
}
