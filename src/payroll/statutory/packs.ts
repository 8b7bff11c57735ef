/*
 * Links a country's code to the rule that works out its contributions and taxes, and to the texts
 * that explain the rule to a user. The rules come from the gulf and taxed modules and share one
 * signature, so a caller can pick a pack by code and pass it a MonthPay without knowing the
 * country. Notes state rates and limits as plain text that isn't derived from the rules' tables. A
 * change of law therefore has to be made twice: in the rule and in the words here.
 */
import { bahrain, emirates, kuwait, oman, qatar, saudiArabia } from './gulf'
import type { MonthPay, StatutoryLine } from './lines'
import { egypt, india, pakistan, unitedKingdom } from './taxed'

/** What a country takes of salaries: its rules, and what a user should know of them. */
export interface PayrollPack {
  /**
   * A label of country and schemes for people to read. Look packs up by their key in
   * PAYROLL_PACKS, never by this.
   */
  name: string
  /**
   * Gets one employee and one month. The list can be empty, as emirates returns for anyone whose
   * nationality isn't AE, and it can hold lines of zero, as oman gives for sick leave before July
   * 2026. The Gulf rules leave amounts unrounded: 13/31 percent of 4,000 is 16.774..., while the
   * tests see 16.77 from statutory, so rounding comes after the rule.
   */
  rule: (pay: MonthPay) => StatutoryLine[]
  /**
   * The last note of each pack says what isn't covered, so a rule that learns a new case needs
   * that note changed too. Pakistan's notes speak of a minimum wage and a percentage 'below':
   * these aren't part of the pack but settings of the company's payroll, minWage and ssPct in the
   * tests.
   */
  notes: readonly string[]
  /**
   * The title comes first, then the address. Both levels are readonly, which lets the constant
   * pairs that summary returns fit in beside the literal ones.
   */
  sources: readonly (readonly [title: string, address: string])[]
}

/** The day on which the rules were last checked. */
export const PAYROLL_CHECKED = '2026-11-12'

/**
 * Takes the country as it is spelled in the address, like 'united-arab-emirates', not its code.
 * The Gulf packs use the default page; India, Egypt and Pakistan ask for the one on personal
 * income. Without 'as const' the result would be a string[], which doesn't fit the pairs that
 * sources expects.
 */
const summary = (country: string, page = 'other-taxes') =>
  ['PwC tax summary', `https://taxsummaries.pwc.com/${country}/individual/${page}`] as const

/**
 * Keys are country codes in capitals. The type doesn't list them, so the compiler can't tell that
 * a country such as FR has no pack; a lookup gives undefined there, and the tests expect no lines
 * for it. The tests also expect the Emirates' contributions for a company whose country is empty,
 * so AE has to stay. A new country needs its rule imported and an entry here, and also an entry in
 * OF_COUNTRY if its employees have choices of their own, as those of IN, PK and GB do.
 */
export const PAYROLL_PACKS: Readonly<Record<string, PayrollPack>> = {
  AE: {
    name: 'UAE – GPSSA pension (UAE nationals)',
    rule: emirates,
    notes: [
      'Only UAE nationals (nationality AE). There is no salary tax.',
      'First insured on or after 31 October 2023: employee 11%, employer 15% of a salary of up to 70,000; employer 12.5% while the salary is below 20,000.',
      'Insured before: employee 5%, employer 12.5% of a salary of up to 50,000.',
      'Not covered: the Abu Dhabi pension fund, the government’s own share, and other GCC nationals, who follow the rules of their home country.',
    ],
    sources: [['GPSSA', 'https://gpssa.gov.ae'], summary('united-arab-emirates')],
  },
  SA: {
    name: 'Saudi Arabia – GOSI',
    rule: saudiArabia,
    notes: [
      'Worked out on basic salary and housing, up to 45,000 a month. There is no salary tax.',
      'Saudis: annuities 9% each for those insured before 3 July 2024. For others 9.5% each from July 2025, and half a point more each July up to 11% from July 2028.',
      'Saudis also pay 0.75% for unemployment (SANED), and so does the employer.',
      'Occupational hazards: the employer pays 2% for everybody, whatever the nationality.',
      'Not covered: other GCC nationals under the rules of their home country.',
    ],
    sources: [['GOSI', 'https://www.gosi.gov.sa'], summary('saudi-arabia')],
  },
  IN: {
    name: 'India – EPF, ESI and salary TDS (new regime)',
    rule: india,
    notes: [
      'EPF: 12% each on basic pay, up to ₹15,000 unless the employee contributes on all of it; the employer adds 1% for administration and EDLI.',
      'ESI: employee 0.75%, employer 3.25% while the month’s pay is ₹21,000 or less.',
      'Income tax is taken month by month: 12 times the month’s pay less ₹75,000, by the scale of the new regime; nothing up to ₹12 lakh a year. Who chose the old regime is taxed by its scale, after the deductions he declared.',
      'Not covered: professional tax of the states, labour welfare funds, Form 16 and the filing itself.',
    ],
    sources: [
      ['EPFO', 'https://www.epfindia.gov.in'],
      ['ESIC', 'https://www.esic.gov.in'],
      ['Income Tax Department', 'https://www.incometax.gov.in'],
      summary('india', 'taxes-on-personal-income'),
    ],
  },
  BH: {
    name: 'Bahrain – SIO social insurance',
    rule: bahrain,
    notes: [
      'Bahrainis: employee 8%, employer 18% in 2026 (a point more each year up to 20% in 2028) of a wage of up to 4,000.',
      'Others: employee 1%, employer 3% for work injury and unemployment.',
      'From March 2024 the employer also pays in for the end of service of those from abroad: 4.2% in the first three years, then 8.4%.',
      'Not covered: other GCC nationals, who follow the rules of their home country.',
    ],
    sources: [['Social Insurance Organization', 'https://www.sio.gov.bh'], summary('bahrain')],
  },
  OM: {
    name: 'Oman – Social Protection Fund (Royal Decree 52/2023)',
    rule: oman,
    notes: [
      'Omanis: old age, disability and death 7.5% and employer 11%, and employer 1% for work injury, of a wage of up to 3,000; job security 0.5% each of all of it.',
      'For everybody but other GCC nationals the employer pays 1% for maternity and, from 19 July 2026, 1% for sick and other leave.',
      'Not covered: the savings system for end of service, and other GCC nationals under the rules of their home country.',
    ],
    sources: [['Social Protection Fund', 'https://www.spf.gov.om'], summary('oman')],
  },
  QA: {
    name: 'Qatar – GRSIA social insurance (Law 1 of 2022)',
    rule: qatar,
    notes: [
      'Only Qatari nationals (nationality QA). There is no salary tax.',
      'Employee 7%, employer 14% of a wage of up to 100,000.',
      'Not covered: other GCC nationals, who follow the rules of their home country.',
    ],
    sources: [['GRSIA', 'https://www.grsia.gov.qa'], summary('qatar')],
  },
  KW: {
    name: 'Kuwait – PIFSS social security',
    rule: kuwait,
    notes: [
      'Only Kuwaiti nationals (nationality KW). There is no salary tax.',
      'Employee 8%, employer 11.5% of a wage of up to 2,750.',
      'The employee also pays 2.5% of up to 1,500 for the financial remuneration.',
      'Not covered: other GCC nationals, who follow the rules of their home country.',
    ],
    sources: [['PIFSS', 'https://www.pifss.gov.kw'], summary('kuwait')],
  },
  EG: {
    name: 'Egypt – social insurance (Law 148/2019) and salary tax (Law 7/2024)',
    rule: egypt,
    notes: [
      'Egyptians: employee 11%, employer 18.75% of a wage between 2,700 and 16,700 in 2026.',
      'Salary tax is taken month by month: 12 times the month’s pay less social insurance and 20,000, by a scale from 10% to 27.5%. The lowest steps fall away for incomes above 600,000.',
      'The martyrs and victims fund takes 0.05% of everybody’s pay.',
      'Not covered: foreigners insured under a treaty, and the filing itself.',
    ],
    sources: [
      ['National Organization for Social Insurance', 'https://www.nosi.gov.eg'],
      ['Egyptian Tax Authority', 'https://www.eta.gov.eg'],
      summary('egypt', 'taxes-on-personal-income'),
    ],
  },
  GB: {
    name: 'United Kingdom – PAYE income tax and Class 1 National Insurance (England, Wales, Northern Ireland)',
    rule: unitedKingdom,
    notes: [
      'Income tax follows the employee’s tax code and all he earned since April, so a month can also give some back.',
      'National Insurance, category A: employee 8% from 1,048 to 4,189 a month and 2% above; employer 15% above 417.',
      'Only codes like 1257L, BR, D0, D1, 0T and NT. Pay of earlier employers isn’t known here.',
      'Not covered: Scottish and Welsh codes, K codes, other categories, student loans, workplace pensions, the employment allowance, and the reports to HMRC.',
    ],
    sources: [
      ['GOV.UK – running payroll', 'https://www.gov.uk/running-payroll'],
      ['GOV.UK – income tax rates', 'https://www.gov.uk/income-tax-rates'],
    ],
  },
  PK: {
    name: 'Pakistan – salary income tax and EOBI',
    rule: pakistan,
    notes: [
      'Income tax is taken month by month: 12 times the month’s pay by the scale of the tax year, which begins in July. In 2025-26 incomes above Rs 10 million pay 9% more tax.',
      'EOBI: employee 1%, employer 5% of the minimum wage below.',
      'Provincial social security is paid by the employer, by the percentage below.',
      'Not covered: tax credits, the workers’ welfare fund, and the filing itself.',
    ],
    sources: [
      ['Federal Board of Revenue', 'https://www.fbr.gov.pk'],
      ['EOBI', 'https://www.eobi.gov.pk'],
      summary('pakistan', 'taxes-on-personal-income'),
    ],
  },
}
