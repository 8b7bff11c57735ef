/*
 * Checks the salary file for banks in the UAE: its lines and name, the split of net pay into two
 * parts, other currencies, and the problems it reports. The tests build their company through one
 * helper, which pairs people with rows by position. The clock is fixed, so that dates, times and
 * the file name can be compared as text.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { ibanFor, ibanOk } from '../../core/money/iban'
import { choose } from '../../core/records/records'
import type { Employee, PayRunRow } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { newEmployee } from '../employees'
import { wpsBuild } from './sif'

/**
 * Has no time zone, so it is read as local time; getHours in the builder then gives 9 wherever the
 * test runs.
 */
const NOW = new Date('2026-03-02T09:05:07')
const IBAN = ibanFor('033', '1234567890')

/**
 * The person and the row at one position share an id (e0, e1), by which the builder finds the
 * employee. Settings are spread last, so a test can replace the valid employer numbers.
 */
function file(people: Partial<Employee>[], rows: Partial<PayRunRow>[], settings = {}) {
  const blank = newEmployee(newCompany({}))
  const employees = people.map((person, at) => ({ ...blank, id: `e${at}`, ...person }))
  const company = newCompany({ employees })
  openStore(storeWith(company))
  choose(company, { wpsEmployerId: '9900000000123', wpsBankCode: '909910101', ...settings })
  const all = rows.map((row, at) => ({ empId: `e${at}`, earned: 0, ...row }))
  return wpsBuild(company, { month: '2026-02', rows: all }, NOW)
}

test('a salary file has a line for everybody who is paid, and one for all of them', () => {
  const [ali, sam] = ['10000000000001', '10000000000002'].map(molId => ({ molId, routing: '803310101', iban: IBAN }))
  const att = { U: 2 } as PayRunRow['att']
  const { text, fname, issues, total, count } = file(
    [{ ...ali }, { ...sam }, {}],
    // Overtime comes on top; an advance that is taken back lowers the fixed part; the third gets nothing.
    [{ net: 1300, gross: 1000, otPay: 300 }, { net: 900, gross: 1200, absentDed: 100, att }, { net: 0 }],
  )
  // First: min(1300, 1000) = 1000 fixed, 300 variable. Second: min(900, 1200 − 100) = 900 fixed,
  // nothing variable. Together 2200. Each line ends with a line break, hence the empty last piece.
  expect(text.split('\r\n')).toEqual([
    `EDR,10000000000001,803310101,${IBAN},2026-02-01,2026-02-28,28,1000.00,300.00,0`,
    `EDR,10000000000002,803310101,${IBAN},2026-02-01,2026-02-28,28,900.00,0.00,2`,
    'SCR,9900000000123,909910101,2026-03-02,0905,022026,2,2200.00,AED,',
    '',
  ])
  expect({ fname, issues, total, count }).toEqual({
    fname: '9900000000123260302090507.SIF',
    issues: [],
    total: 2200,
    count: 2,
  })
})

test('salaries in another currency keep it, with all of its coins, and are named', () => {
  // 354.839 − 16.667 = 338.172 is more than the net, so the whole 337.917 is fixed.
  const { text, issues, total } = file([{}], [{ net: 337.917, gross: 354.839, absentDed: 16.667 }], {
    currency: 'KWD',
    decimals: 3,
  })
  // Fields 7 and 8 are the two amounts in an employee's line, but total and currency in the
  // closing line.
  expect([text.split('\r\n').map(line => line.split(',').slice(7, 9)), issues[0], total]).toEqual([
    [['337.917', '0.000'], ['337.917', 'KWD'], []],
    { text: 'The UAE’s banks take salaries in AED, and these are in KWD' },
    337.917,
  ])
})

test('what the bank would refuse is named, and the file is made all the same', () => {
  const { fname, issues } = file([{ name: 'Ali', iban: 'AE12' }], [{ net: 50, gross: 1000, absentDed: 1000 }], {
    wpsEmployerId: '',
    wpsBankCode: '12',
  })
  expect(fname).toMatch(/^0{13}26/)
  expect(issues.map(({ text, field, empId }) => [text, field, empId])).toEqual([
    ['Employer MOHRE ID must be 13 digits (Settings → Payroll)', 'wpsEmployerId', undefined],
    ['Employer bank routing code must be 9 digits (Settings → Payroll)', 'wpsBankCode', undefined],
    ['Ali: MOHRE person ID must be 14 digits', 'molId', 'e0'],
    ['Ali: bank routing / agent ID must be 9 digits', 'routing', 'e0'],
    ['Ali: IBAN is not a valid 23-character UAE IBAN', 'iban', 'e0'],
  ])
  // Wrong check digits, one character too few, and another country.
  const wrong = [IBAN.replace(/^AE../, 'AE00'), IBAN.slice(0, -1), IBAN.replace('AE', 'SA')]
  expect([IBAN, ...wrong].map(ibanOk)).toEqual([true, false, false, false])
})
