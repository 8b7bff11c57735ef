/*
 * Works out a month's social insurance in six Gulf states, with one function for each. It takes a
 * MonthPay, decides by nationality which lines are due, limits the wage where the scheme has a
 * limit, and lets share turn percentages into amounts. Rates that change with time are tables for
 * since, which needs them in ascending order of month. An empty list means nothing is due, and
 * amounts aren't rounded here.
 */
import type { Employee } from '../../core/staff'
import { daysBetween } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { fixedPay } from '../pay/components'
import { type MonthPay, type StatutoryLine, share, since } from './lines'

// Social insurance of the Gulf states. Percentages are the employee's and the employer's share; months are those from
// which something counts.

const GULF: readonly string[] = ['AE', 'SA', 'BH', 'OM', 'QA', 'KW']

/**
 * Without a nationality this is '', which matches no state, so the employee counts as one from
 * abroad.
 */
export const nationality = ({ nat }: Employee) => nat?.trim().toUpperCase() ?? ''

/** Other nationals of the Gulf states stay insured at home. */
const isNeighbour = (employee: Employee) => GULF.includes(nationality(employee))

const GPSSA = {
  old: { name: 'GPSSA pension (1999 law)', most: 50_000, emp: 5, er: 12.5 },
  new: { name: 'GPSSA pension (2023 law)', most: 70_000, emp: 11, er: 15 },
  newFrom: '2023-10-31',
  /** Below this wage the employer pays less under the new law. */
  low: { below: 20_000, er: 12.5 },
}

export function emirates({ employee, wage }: MonthPay): StatutoryLine[] {
  if (nationality(employee) !== 'AE') return []
  // Who has no ssJoin falls under the new law. ISO days compare correctly as text: '2023-10-30' is
  // still old.
  const isNew = !employee.ssJoin || employee.ssJoin >= GPSSA.newFrom
  const { name, most, emp, er } = isNew ? GPSSA.new : GPSSA.old
  // Only the employer's rate drops, and only under the new law: at 19,999 it is 12.5, at 20,000 it
  // is 15.
  const isLow = isNew && wage < GPSSA.low.below
  return [share('gpssa', name, Math.min(wage, most), emp, isLow ? GPSSA.low.er : er)]
}

const GOSI = {
  most: 45_000,
  /** For those who were insured before this day, annuities stay at the first rate. */
  newFrom: '2024-07-03',
  annuities: [
    ['', 9],
    ['2025-07', 9.5],
    ['2026-07', 10],
    ['2027-07', 10.5],
    ['2028-07', 11],
  ],
  unemployment: 0.75,
  hazards: 2,
} as const

export function saudiArabia({ employee, month }: MonthPay): StatutoryLine[] {
  const { ssWage, ssJoin, basic, housing } = employee
  // The first amount that isn't zero counts: the agreed wage, basic and housing, or fixed pay.
  // Basic 10,000 and housing 2,500 give 12,500, whatever the other allowances.
  const wage = Math.min(num(ssWage) || num(basic) + num(housing) || fixedPay(employee), GOSI.most)
  const hazards = share('gosi_oh', 'GOSI occupational hazards', wage, 0, GOSI.hazards)
  if (nationality(employee) !== 'SA') return [hazards]
  const isOld = Boolean(ssJoin && ssJoin < GOSI.newFrom)
  // An empty month reaches only the '' entry, so legacy annuities stay at 9, while '2026-07' gives
  // 10.
  const rate = since(GOSI.annuities, isOld ? '' : month)
  return [
    share('gosi_ann', `GOSI annuities (${isOld ? 'legacy' : 'new law'})`, wage, rate, rate),
    share('gosi_saned', 'GOSI SANED (unemployment)', wage, GOSI.unemployment, GOSI.unemployment),
    hazards,
  ]
}

const SIO = {
  most: 4000,
  emp: 8,
  er: [
    ['', 15],
    ['2024-01', 16],
    ['2025-01', 17],
    ['2026-01', 18],
    ['2027-01', 19],
    ['2028-01', 20],
  ],
  abroad: { emp: 1, er: 3 },
  /** What the employer pays in for the end of service of those from abroad. */
  endOfService: { from: '2024-03', first: 4.2, years: 3, later: 8.4 },
} as const

export function bahrain({ employee, month, wage }: MonthPay): StatutoryLine[] {
  if (nationality(employee) === 'BH') {
    const name = 'SIO pension, unemployment & work injury'
    return [share('sio', name, Math.min(wage, SIO.most), SIO.emp, since(SIO.er, month))]
  }
  // isNeighbour holds for Bahrainis too, so their own branch must come first.
  if (isNeighbour(employee)) return []
  const { from, first, years, later } = SIO.endOfService
  const joined = employee.joinDate || employee.ssJoin
  // Service runs to the first of the month. From 2022-06-01 to 2025-05-01 it is 1,065 days or 2.92
  // years, hence 4.2%; by 2025-07-01 it is 3.08 years, hence 8.4%. Without any day it is 0, which
  // gives the first rate.
  const served = joined ? daysBetween(joined, `${month}-01`) / 365.25 : 0
  const rate = served < years ? first : later
  return [
    share('sio_x', 'SIO work injury & unemployment (expatriate)', wage, SIO.abroad.emp, SIO.abroad.er),
    ...(month >= from ? [share('sio_eos', `SIO end-of-service (expatriate, ${rate}%)`, wage, 0, rate)] : []),
  ]
}

/**
 * The 13 / 31 in sick is the part of July 2026 from the 19th on: a wage of 4,000 costs 16.77 that
 * month instead of 40.
 */
const SPF = {
  most: 3000,
  pension: { emp: 7.5, er: 11 },
  injury: 1,
  jobSecurity: 0.5,
  maternity: 1,
  /** It began on 19 July 2026. */
  sick: [
    ['', 0],
    ['2026-07', 13 / 31],
    ['2026-08', 1],
  ],
} as const

export function oman({ employee, month, wage }: MonthPay): StatutoryLine[] {
  const isOmani = nationality(employee) === 'OM'
  if (!isOmani && isNeighbour(employee)) return []
  const who = isOmani ? '' : ' (non-Omani)'
  const forAll = [
    share('spf_mat', `SPF maternity${who}`, wage, 0, SPF.maternity),
    share('spf_sick', `SPF sick & other leave${who}`, wage, 0, since(SPF.sick, month)),
  ]
  if (!isOmani) return forAll
  // The limit holds for pension and injury only. Of a wage of 4,000 they take 3,000 as base, job
  // security and the lines for all the full 4,000.
  const insured = Math.min(wage, SPF.most)
  return [
    share('spf_pen', 'SPF old age, disability & death', insured, SPF.pension.emp, SPF.pension.er),
    share('spf_inj', 'SPF work injury', insured, 0, SPF.injury),
    share('spf_job', 'SPF job security', wage, SPF.jobSecurity, SPF.jobSecurity),
    ...forAll,
  ]
}

const GRSIA = { most: 100_000, emp: 7, er: 14 }

export const qatar = ({ employee, wage }: MonthPay): StatutoryLine[] =>
  nationality(employee) === 'QA'
    ? [share('grsia', 'GRSIA social insurance', Math.min(wage, GRSIA.most), GRSIA.emp, GRSIA.er)]
    : []

const PIFSS = { most: 2750, emp: 8, er: 11.5, remuneration: { most: 1500, emp: 2.5 } }

export function kuwait({ employee, wage }: MonthPay): StatutoryLine[] {
  if (nationality(employee) !== 'KW') return []
  const { most, emp, er, remuneration } = PIFSS
  // Each line has its own limit: a wage of 3,000 counts as 2,750 for the first and 1,500 for the
  // second.
  return [
    share('pifss', 'PIFSS social security', Math.min(wage, most), emp, er),
    share('pifss_fr', 'PIFSS financial remuneration', Math.min(wage, remuneration.most), remuneration.emp, 0),
  ]
}
