/*
 * Runs uploads from a workbook to the stored records: sheets are written to a real xlsx file, read
 * back into a plan, and in some tests applied to a small firm. Expectations look at the plan, at
 * what is told to the user, and at employees, days and pay runs afterwards. Most sheets come from
 * `own`, whose fixed layout explains the row numbers in the faults.
 */
import type { WriteSheet } from 'hucre'
import { expect, test } from 'vitest'
import { signInAs } from '../../../core/access/access'
import { newUser } from '../../../core/access/users'
import { type Cell, type Sheet, xlsxBlob } from '../../../core/output/sheets'
import { byId } from '../../../core/records/records'
import { chooseMeta } from '../../../core/store'
import { tsDay } from '../../attendance/days'
import { tsStatus } from '../../attendance/months'
import { approveRun, ensureRun, runOf, typeFigure } from '../../pay/runs'
import { firm, worked } from '../testing'
import { changesIn } from './changes'
import { countsOf, type UploadPlan } from './plan'
import { applyUpload, readUpload } from './upload'

const JUNE = '2026-06'

/** A firm's own salary sheet of June: its heads and its rows, with as many days as are given. */
function own(heads: readonly Cell[], ...rows: readonly Cell[][]): Sheet {
  const days = Array.from({ length: 30 }, (_, at) => at + 1)
  // The heads stand in row 3, so the first person is in row 4 and his first day follows right
  // after the last of `heads`.
  return ['Salaries', [['SALARY FOR', 'June', 2026], [], ['SPONSOR', 'EMPLOYEE NAME', ...heads, ...days], ...rows]]
}

/**
 * January is the month handed in. Sheets that name June must overrule it, while a plain list of
 * employees with a time sheet lands in January.
 */
const upload = async (company: ReturnType<typeof firm>, ...sheets: Sheet[]) =>
  readUpload(company, await xlsxBlob(sheets), '2026-01')
/** What can't be read, with its row. */
const faultsIn = ({ faults }: UploadPlan) => faults.map(({ row, name, why }) => `${row} ${name}: ${why}`)
const rowOf = (company: ReturnType<typeof firm>, id: string) => runOf(company, JUNE)?.rows.find(row => row.empId === id)

test('only what differs is taken, and all else goes on following', async () => {
  const company = firm({
    ali: { basic: 3000, housing: 500 },
    bo: { basic: 2000 },
    cem: { payType: 'daily', dailyRate: 90, joinDate: '2026-06-02' },
    dan: { basic: 1000 },
  })
  worked(company, 'ali', '8 8', { note: 'roof', in: '08:00', out: '17:00' })
  ensureRun(company, JUNE)
  // Marks bo's gross as typed for June, so that it differs from his basic of 2000 for a reason
  // that isn't a raise.
  typeFigure(company, JUNE, 'bo', 'gross', 2500)
  const heads = ['REMARKS', 'HOUR RATE', 'SALARY AMOUNT', 'FINES', 'SALARY SETTLEMENT', 'DEDUCTION ADVANCES']
  const plan = await upload(
    company,
    own(
      heads,
      ['ALI', 'ali Khan', 'Active', '', 3700, '', '1,500', '', 8, 'A', 10, 27],
      // What was typed for June isn't his basic salary.
      ['BO', 'bo Khan', 'On Leave (7-6-26)', '', 2500, 0, '-'],
      ['CEM', 'cem Khan', '', 95, '', '', 'x1', '', 8],
      ['N 1', 'زيد', '', 12, '', '', '', '', 8, '8h'],
      ['Total', 'Total', '', '', 9999],
      ['N 1', 'زيد'],
    ),
  )
  // Five days: ali's 02 to 04, as his 8 on 01 is stored already, and one each for cem and the new
  // person. The one amount is ali's 1,500; the 0 and “-” of bo change nothing.
  expect(countsOf(plan)).toEqual({ added: 1, updated: 3, days: 5, amounts: 1 })
  // Row 9 comes before row 6 because all people are matched before the first of their cells is
  // read.
  expect(faultsIn(plan)).toEqual([
    '9 N 1 زيد: Appears twice – only the first is used',
    '6 CEM cem Khan: SALARY SETTLEMENT “x1” is no number',
    '7 N 1 زيد: “8h” on 02 is neither hours nor a code',
  ])
  // Both are warnings and not faults: these days are loaded, as the count above shows.
  expect(plan.warnings).toEqual([
    'CEM cem Khan: 1 days before joining or after leaving aren’t paid',
    'More than 24 hours in one day – please check: ALI ali Khan: 27 hours on 04',
  ])
  applyUpload(company, plan)
  // The sheet's 3700 is 200 above 3000 + 500, and the whole 200 goes to the basic salary.
  expect(byId(company.employees, 'ali')).toMatchObject({ basic: 3200, housing: 500 })
  expect(byId(company.employees, 'bo')).toMatchObject({ basic: 2000, status: 'leave', statusDate: '2026-06-07' })
  expect(byId(company.employees, 'cem')).toMatchObject({ payType: 'daily', dailyRate: 95 })
  expect(company.employees.at(-1)).toMatchObject({ code: 'N 1', name: 'زيد', payType: 'hourly', hourlyRate: 12 })
  const days = ['01', '02', '03', '04'].map(day => tsDay(company, 'ali', `${JUNE}-${day}`))
  expect(days[0]).toMatchObject({ h: 8, note: 'roof', in: '08:00' })
  // An absence clears the hours but leaves the note of that day. 10 hours split into 8 and 2, and
  // 27 into 8 and 19.
  expect(days.slice(1).map(day => [day?.s, day?.h, day?.ot, day?.note])).toEqual([
    ['A', 0, 0, 'roof'],
    ['P', 8, 2, undefined],
    ['P', 8, 19, undefined],
  ])
  expect(runOf(company, JUNE)?.rows).toHaveLength(5)
  // ali's gross isn't marked as typed, since it follows from his new basic salary; bo keeps the
  // mark that he had before the upload.
  expect([rowOf(company, 'ali')?.ed, rowOf(company, 'bo')?.ed]).toEqual([{ ded: true }, { gross: true }])
  expect(rowOf(company, 'ali')).toMatchObject({ gross: 3700, ded: 1500, absDays: 1 })
})

test('people who share a code, closed months and final salaries are named, not mixed up', async () => {
  // “A1” and “a 1” count as the same code, so only the name can tell these two apart.
  const company = firm({ ali: { code: 'A1', basic: 10 }, bo: { code: 'a 1', basic: 10 } })
  ensureRun(company, JUNE)
  approveRun(company, JUNE)
  tsStatus(company, JUNE, 'submitted')
  const plan = await upload(company, own(['FINES'], ['A1', 'Somebody', 5], ['A1', 'bo Khan', 5, 8]))
  // The fines of 5 are dropped because the run is approved, and bo's 8 hours because the timesheet
  // is submitted.
  expect(plan.warnings).toEqual([
    'The salaries of Jun 2026 are approved: their amounts stay as they are',
    '1 days of Jun 2026 are not loaded: the timesheet is submitted – waiting for approval',
  ])
  expect(plan.rows.map(({ empId, amounts, days }) => [empId, amounts, days])).toEqual([
    [undefined, {}, {}],
    ['bo', {}, {}],
  ])
  // The same row without bo's beside it isn't taken for a new person: it is refused, as it could
  // mean either employee.
  const [alone] = [await upload(company, own(['FINES'], ['A1', 'Somebody', 5]))]
  expect([alone.rows, faultsIn(alone)]).toEqual([[], ['4 A1 Somebody: Not loaded: several employees have this code']])
})

test('late hours of the month before are paid to new people, too', async () => {
  const company = firm({})
  // The columns 30 and 31 before day 1 are late days of May. Nadir's first hours are on 31 May,
  // the next on 1 June.
  applyUpload(company, await upload(company, own(['HOUR RATE', 30, 31], ['N1', 'Nadir', 10, '', 8, 8])))
  const [nadir] = company.employees
  // He joins on the first day that has hours, not on the first of June, and both days are paid: 16
  // hours at 10 make 160.
  expect([nadir?.joinDate, rowOf(company, nadir?.id ?? '')?.gross]).toEqual(['2026-05-31', 160])
})

test('whoever works on salaries alone changes no names, and adds nobody', async () => {
  const company = firm({ ali: { basic: 3000 } })
  // This user may edit payroll but just view HR, so one upload shows both sides of the split.
  chooseMeta({ login: true, users: [{ ...newUser('Payroll'), id: 'p', perms: { payroll: 'edit', hr: 'view' } }] })
  signInAs('p')
  const heads = ['REMARKS', 'FINES']
  const plan = await upload(company, own(heads, ['ALI', 'Ali', 'Left', 5, 8], ['B2', 'Bo', '', 5]))
  // Signed out before the expectations, so that one that fails doesn't leave this user signed in.
  signInAs('')
  // The fine is taken, while the shorter name, “Left” and the 8 hours are not.
  expect(plan.rows).toEqual([{ empId: 'ali', code: 'ALI', name: 'Ali', fields: {}, days: {}, amounts: { fine: 5 } }])
  expect([...plan.warnings, ...faultsIn(plan)]).toEqual([
    '1 days of Jun 2026 are not loaded: you can only view timesheets',
    '5 B2 Bo: Not loaded: You can only view HR management (staff, attendance, leave). Ask an Admin for edit rights.',
  ])
})

test('the formula of a firm’s own sheet counts once the user says so', async () => {
  const company = firm({ ali: { basic: 3000 } })
  const heads = [
    ...[
      'SPONSOR',
      'EMPLOYEE NAME',
      'SALARY AMOUNT',
      'FINES',
      'ROOM RENT',
      'BONUS (+)',
      'DEDUCTION ADVANCES',
      'ADVANCE',
    ],
    ...['SALARY AFTER DEDUCTIONS', 'NET SALARY'],
  ]
  // Cell keys count from 0, so “2,8” is I3, the salary after deductions, and “2,9” is J3, the net
  // salary. J3 refers to I3, which has to be followed to reach the columns that really count.
  const first: WriteSheet = {
    name: 'June',
    rows: [['JUNE', 2026], heads, ['ALI', 'ali Khan', 3000, 50, 200, 70]],
    cells: new Map([
      ['2,8', { formula: 'N(C3)-N(D3)-N(E3)-N(G3)', formulaResult: 2750 }],
      ['2,9', { formula: 'N(H3)+I3', formulaResult: 2750 }],
    ]),
  }
  const plan = await readUpload(company, await xlsxBlob([], first), JUNE)
  // Columns that this sheet lacks, such as gas charges, keep the company's own signs. BONUS is in
  // the sheet but not in its formula, so it is missing from the text.
  expect(plan.notes).toEqual([
    'Formula read from the sheet: NET SALARY = SALARY AMOUNT + OVERTIME PAY − FINES − GAS CHARGES − UNIFORM − ROOM RENT − SALARY SETTLEMENT − DEDUCTION ADVANCES + ADVANCE',
    'New columns added: Room Rent',
  ])
  // Reading alone must not touch the settings; the formula arrives with `applyUpload`.
  expect(company.settings.payroll).not.toHaveProperty('msSign')
  applyUpload(company, plan)
  // 3000 − 50 − 200 = 2750: the bonus of 70 is stored but not paid, as the formula leaves it out,
  // and the new room rent is taken off.
  expect(rowOf(company, 'ali')).toMatchObject({ bonus: 70, heads: { room_rent: 200 }, net: 2750 })
})

test('a list of employees comes with a time sheet, and starts no salaries by itself', async () => {
  const company = firm({ ali: { basic: 3000, payChannel: 'c3' } })
  const heads = ['Code (staff no.)', 'Employee name', 'Basic', 'Paid via', 'Joining date', 'IBAN']
  const plan = await upload(
    company,
    ['Employees', [heads, ['ali', 'ali Khan', '3,500', 'C3 card', '', ''], ['B2', 'Bo', '', 'Lulu', '7/5/24', 'AE1']]],
    [
      'Timesheet',
      [
        ['Code', 'Employee name', '01 M', '02 T', 'Fines'],
        ['B2', 'Bo', 8, 'h', ''],
        ['X', 'ali Khan', 8],
      ],
    ],
  )
  // Bo stands in both sheets and is counted once. The row with code X isn't given to ali in spite
  // of his name, since a code that nobody has is refused.
  expect([countsOf(plan), plan.warnings, faultsIn(plan)]).toEqual([
    { added: 1, updated: 1, days: 2, amounts: 0 },
    [],
    ['3 X ali Khan: Not loaded: no employee has this code'],
  ])
  applyUpload(company, plan)
  const bo = company.employees.at(-1)
  // “7/5/24” is read with the day first. The sheet gives no pay type, so the usual one is filled
  // in.
  expect(bo).toMatchObject({ code: 'B2', payChannel: 'lulu', joinDate: '2024-05-07', payType: 'monthly', iban: 'AE1' })
  // A lower-case “h” is accepted as a code and brings 4 hours.
  expect(tsDay(company, bo?.id ?? '', '2026-01-02')).toMatchObject({ s: 'H', h: 4 })
  // This kind of plan doesn't ask for a month's salaries to begin, so there is still no pay run
  // after it.
  expect([byId(company.employees, 'ali')?.basic, company.payruns.length]).toEqual([3500, 0])
})

test('a list names what it can’t read, and takes no sums for people', async () => {
  const company = firm({ ali: { basic: 3000 } })
  const heads = ['Code', 'Employee name', 'Basic', 'Joining date', 'Pay type', 'Remarks / status', 'Blood group']
  const plan = await upload(company, [
    'Staff',
    [
      heads,
      ['X1', 'Bo', 2000, '31/02/2020', 'weekly', 'Resigned', 'A+'],
      ['X1', 'Cem', '2OOO', '5/1/2020', 'monthly'],
      ['X2', 'Ali Khan', -5],
      ['X3', ''],
      ['ALI', 'Ali Khan'],
      ['', 'ali khan', 4000],
      ['', 'TOTAL', 250_000],
      ['Grand', '', 250_000],
      ['', 'Grand Total', 250_000],
    ],
  ])
  // Faults about people come first, then those of cells, and bo's three follow the order of the
  // known columns and not that of the sheet. The rows of totals cause no fault and add nobody.
  expect([...faultsIn(plan), ...plan.warnings]).toEqual([
    '3 X1 Cem: New, with the same code as Bo in row 2',
    '4 X2 Ali Khan: New, although there is ALI ali Khan already',
    '5 X3: Not loaded: there is no name',
    '7 ali khan: Appears twice – only the first is used',
    '2 X1 Bo: Remarks / status “Resigned” is none of Active, On leave, Cancelled and Left',
    '2 X1 Bo: Pay type “weekly” is none of hourly, daily, monthly',
    '2 X1 Bo: Joining date “31/02/2020” is no date',
    '3 X1 Cem: Basic “2OOO” is no number',
    '4 X2 Ali Khan: Basic can’t be below zero',
    'Columns of “Staff” that aren’t read: Blood group',
  ])
  // Both rows called Ali Khan are kept: X2 is somebody new, ALI the employee there is. The
  // nameless X3 and the repeated “ali khan” are gone.
  expect(plan.rows.map(({ name }) => name)).toEqual(['Bo', 'Cem', 'Ali Khan', 'Ali Khan'])
  // “Name” isn't enough, as the title has to begin with “Employee name”; the sheet is then given
  // up with a warning and not guessed at.
  const unknown = await upload(company, [
    'Staff',
    [
      ['Emp No', 'Name'],
      [1, 'Bo'],
    ],
  ])
  expect([unknown.rows, unknown.warnings]).toEqual([
    [],
    ['“Staff” has no column “Employee name” in its first row: nobody is read there'],
  ])
})

test('the dates above its days tell the month of a sheet, whatever its title and its heads say', async () => {
  const company = firm({ ali: { payType: 'hourly', hourlyRate: 10 } })
  const days = Array.from({ length: 30 }, (_, at) => at + 1)
  const dates = days.map(day => new Date(`${JUNE}-${String(day).padStart(2, '0')}`))
  const plan = await upload(company, [
    'Salaries',
    [
      ['SALARY FOR', 'MAY', 2026],
      [null, null, ...dates],
      ['SPONSOR', 'EMPLOYEE NAME', ...days],
      ['ALI', 'ali Khan', 8],
    ],
  ])
  // The title says May and the caller January, yet the dates decide, and the first note tells the
  // user so.
  expect([plan.month, plan.rows[0]?.days, plan.notes[0]]).toEqual([
    JUNE,
    { '2026-06-01': '8' },
    expect.stringContaining('are for Jun 2026'),
  ])
})

test('formulas that nobody worked out are refused', async () => {
  const company = firm({ ali: { basic: 3000 } })
  const sheet = (formulaResult?: number): WriteSheet => ({
    name: 'Employees',
    rows: [
      ['Code', 'Employee name', 'Basic'],
      ['ALI', 'ali Khan'],
    ],
    cells: new Map([['1,2', { formula: '3000+200', formulaResult }]]),
  })
  // A formula without a stored result has no value to read, so the whole file is rejected instead
  // of passing for empty cells.
  await expect(readUpload(company, await xlsxBlob([], sheet()), JUNE)).rejects.toThrow(/have no results/)
  expect((await readUpload(company, await xlsxBlob([], sheet(3200)), JUNE)).rows[0]?.fields).toEqual({ basic: 3200 })
})

test('people who are uploaded get the overtime that the company pays', async () => {
  const company = firm({}, { hourlyOT: true })
  applyUpload(company, await upload(company, own(['HOUR RATE'], ['N1', 'Nadir', 10, 10])))
  // Ten hours at a rate of 10 are 8 plain ones for 80 and 2 of overtime at 12.5 for 25.
  expect(rowOf(company, company.employees[0]?.id ?? '')).toMatchObject({ gross: 80, otPay: 25 })
})

test('the preview tells what changes for whom', async () => {
  const company = firm({ ali: { basic: 3000, status: 'leave', statusDate: '2026-06-01' }, bo: { basic: 2000 } })
  worked(company, 'ali', '8 8')
  const heads = ['REMARKS', 'SALARY AMOUNT', 'FINES', 'PAID VIA']
  const plan = await upload(
    company,
    own(
      heads,
      ['ALI', 'ali Khan', 'Active', 3100, 50, 'Bank (WPS)', 'A', 8, 8, 8, 'a'],
      ['BO', 'bo Khan', 'Active', 2000, '', 'Cash'],
      ['N1', 'Nadir', '', 1500],
    ),
  )
  // Day 01 replaces a stored 8 and is listed by itself, while days that had nothing are summed up,
  // with “a” counted as “A”. Day 02 and ali's bank are the same as before and don't appear.
  expect(changesIn(company, plan).map(({ name, what, before, after }) => [name, what, before, after])).toEqual([
    ['ali Khan', 'Remarks / status', 'On Leave (1-6-26)', 'Active'],
    ['ali Khan', 'Basic', '3,000.00', '3,100.00'],
    ['ali Khan', 'FINES', '0.00', '50.00'],
    ['ali Khan', '01 Jun 2026', '8', 'A'],
    ['ali Khan', '3 new days', '', '2 × 8, 1 × A'],
    ['bo Khan', 'Paid via', 'Bank (WPS)', 'Cash'],
    ['Nadir', 'New employee', '', 'Pay type monthly · Basic 1,500.00'],
  ])
})
