/*
 * Tests the imports from a workbook to the company's books and back again. Most cases build a
 * small company, make a real xlsx file, read and check it through `read`, and take it over through
 * `bring`, whose answer is the log id that a rollback needs. Results are compared with typed
 * entries, with earlier states of the books or with worked pay figures. The remaining cases look
 * at refusals, access, templates and what the log keeps. Dates count from a fixed today, 1 July
 * 2026.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { refusal, signInAs } from '../../core/access/access'
import { withoutSecrets } from '../../core/access/secrets'
import { newUser } from '../../core/access/users'
import type { Company } from '../../core/company'
import { type Cell, xlsxBlob } from '../../core/output/sheets'
import { allBy, byId, put } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { chooseMeta } from '../../core/store'
import { p2 } from '../../core/values/dates'
import { tsDay, writeDays } from '../../payroll/attendance/days'
import { tsStatus } from '../../payroll/attendance/months'
import { storeEmployee } from '../../payroll/employees'
import { calcPay } from '../../payroll/pay/calc'
import { approveRun, ensureRun, payRun, runOf, typeFigure } from '../../payroll/pay/runs'
import { firm, worked } from '../../payroll/sheet/testing'
import { cellParse } from '../../payroll/timesheet/cells'
import { eraseSubject } from '../../privacy/erasing'
import { applyImport } from './applying'
import { IMPK, type KindKey, toImport, toTake } from './catalogue'
import type { ImportMode } from './kinds/kind'
import { checkRows, matched, readImport } from './reading'
import { dataSheet, helpSheet } from './template'
import { demandRollback, rollBack } from './undoing'

// Leaving without a date is stored as of today, so today has to stand still. The function returned
// here runs after each test and gives the real clock back.
beforeEach(() => {
  vi.setSystemTime('2026-07-01')
  return () => vi.useRealTimers()
})

/**
 * Goes as far as the checked rows and leaves applying to `bring`, so tests of messages can stop
 * here.
 */
async function read(company: Company, key: KindKey, file: Blob, mode: ImportMode = 'both') {
  const found = await readImport(company, key, new File([file], `${key}.xlsx`))
  const rows = await checkRows(company, key, found, matched(IMPK[key].fields(company), found.heads), mode)
  return { found, rows }
}

const fileOf = (...rows: Cell[][]) => xlsxBlob([['Data', rows]])

/** Takes a file with such rows over. Answers the id of its line in the log. */
async function bring(company: Company, key: KindKey, ...rows: Cell[][]): Promise<string> {
  // The checked rows are applied together with `found`, the file they were read from.
  const { found, rows: checked } = await read(company, key, await fileOf(...rows))
  return applyImport(company, key, found, checked).id
}

/** All that the company holds, apart from the notes of what was done. */
const books = ({ audit, hrImports, ...rest }: Company) => JSON.parse(JSON.stringify(rest))

const NAMES = ['محمد الحربي', 'Ali Khan', 'فاطمة الزهراء', 'Priya Nair']
/**
 * Codes run from N-0 to N-299, and the position also sets name, salary, hours and bonus, so people
 * differ from one another in a predictable way.
 */
const CODES = Array.from({ length: 300 }, (_, at) => `N-${at}`)
const DAYS = Array.from({ length: 30 }, (_, at) => `2026-06-${p2(at + 1)}`)
/** What somebody did on a day. */
const cellOn = (at: number, day: number) => ['8', '10', 'A', 'H', 'W', 'P'][(at * 7 + day * 5) % 6] ?? ''

// Two companies get the same facts, one through files and one through the functions behind typing,
// and their net pay has to agree. After that the files are undone one by one.
test('300 people, their salaries, a month of days and pay items come in as if typed, and leave nothing behind', async () => {
  const company = firm({ old: { basic: 3000 } })
  // The June draft is there before the files are, so it has to follow what they bring.
  ensureRun(company, '2026-06')
  // `books` goes through JSON, so each state is a copy that later changes can't reach, and keys
  // holding undefined make no difference.
  const states = [books(company)]
  // The order matters: salaries, days and pay items find people by the codes that the first file
  // brings. The heads and the forms of dates vary on purpose of the test, such as 'Emp no' beside
  // 'Code' and 'June 2026' beside '2026-06'.
  const files: [KindKey, ...Cell[][]][] = [
    [
      'emp',
      ['Employee code *', 'الاسم', 'Name', 'Joining date', 'Basic salary'],
      ...CODES.map((code, at) => [code, '', `${NAMES[at % 4]} ${at}`, '01/03/2026', 2000]),
    ],
    ['sal', ['Emp no', 'Effective month', 'Basic'], ...CODES.map((code, at) => [code, 'June 2026', 2400 + at])],
    [
      'att',
      ['Code', 'Day', 'Hours'],
      ...CODES.flatMap((code, at) => DAYS.map((date, day) => [code, new Date(date), cellOn(at, day)])),
    ],
    ['var', ['Code', 'Month', 'Item', 'Amount'], ...CODES.map((code, at) => [code, '2026-06', 'Bonus', at])],
  ]
  const ids: string[] = []
  for (const [key, ...rows] of files) {
    ids.push(await bring(company, key, ...rows))
    // The head row isn't counted: 300 people give 300 done, and their 30 days each give 9000.
    expect(byId(company.hrImports, ids.at(-1))).toMatchObject({ done: rows.length - 1, failed: [] })
    states.push(books(company))
  }

  const other = firm({ old: { basic: 3000 } })
  ensureRun(other, '2026-06')
  for (const [at, code] of CODES.entries()) {
    const person = byId(company.employees, allBy(company.employees, 'code', code)[0]?.id)
    if (!person) throw new Error(`${code} is missing`)
    // The salary history is left out so that the other company builds its own from the two calls
    // below. The id stays, because net pay is compared by empId.
    const { salHist, ...fresh } = person
    const employee = storeEmployee(other, { ...fresh, basic: 2000 })
    // Person 7 starts with 2000 and gets 2407 from June, just as the first two files say.
    storeEmployee(other, employee, { basic: 2400 + at }, { month: '2026-06', note: '' })
    // The same words that stood in the file go through cellParse here. For person 1 on the first
    // day, (7 + 0) % 6 is 1, which gives '10'; a day later 12 % 6 is 0, which gives '8'.
    writeDays(
      other,
      DAYS.map((date, day) => ({ empId: person.id, date, day: cellParse(other, cellOn(at, day)) })),
    )
    typeFigure(other, '2026-06', person.id, 'bonus', at)
  }
  const netOf = (firm: Company) => runOf(firm, '2026-06')?.rows.map(({ empId, net }) => [empId, net])
  expect(netOf(company)).toEqual(netOf(other))
  // The 300 and the one called old. Without this check two missing runs would compare as equal,
  // since both sides would be undefined.
  expect(netOf(company)).toHaveLength(301)

  // Goes from the last file to the first, since later ones build on the people of the first.
  // Popping drops the state after an import, which leaves the state before it as the one to get
  // back to.
  for (const id of ids.reverse()) {
    states.pop()
    rollBack(company, id)
    expect(books(company)).toEqual(states.at(-1))
  }
})

/** Ann, Ben who left in May, and two with one code. Everything up to May is final. */
function shop() {
  // 'X 1' and 'x1' count as one code, as case and spaces don't matter when codes are compared. Ben
  // left in May, so the payroll of June is without him.
  const company = firm({
    ann: { basic: 3000, dept: 'Sales' },
    ben: { basic: 3000, status: 'left', leaveDate: '2026-05-10' },
    cat: { code: 'X 1' },
    dan: { code: 'x1' },
  })
  ensureRun(company, '2026-05')
  worked(company, 'ann', '8')
  // May has to be approved last, after Ann's days are in. The tests lean on this: salaries can't
  // start in May, and its pay items are refused.
  approveRun(company, '2026-05')
  return company
}

// Each kind has its heads, then rows paired with what is told about them. An empty text means
// nothing to tell, and '(w)' marks a row that has warnings but no errors.
test.each<[KindKey, Cell[], [Cell[], string][]]>([
  [
    'emp',
    ['Code', 'Name', 'Basic salary', 'Joining date', 'Status'],
    [
      [['N-1', '', 5], 'Name is required for a new employee'],
      [['N-2', 'New', 'lots'], 'Basic salary: this is not a number'],
      [['N-3', 'New', '-5'], 'Basic salary cannot be negative'],
      [['N-4', 'New', 5, '31/02/2026'], 'Joining date: “31/02/2026” is not a date (use YYYY-MM-DD)'],
      [['N-5', 'New', 5, 12], 'Joining date: “12” is not a date (use YYYY-MM-DD)'],
      [['N-6', 'New', 5, '', 'asleep'], 'Status: “asleep” is not one of Active, On leave, Visa cancelled, Left'],
      [['N-7', 'New'], ''],
      [['n -7', 'Newer'], 'Code n -7 is in the file twice (row 8)'],
      [['', 'Nobody'], 'Employee code is required'],
      [['X1', 'Cat'], 'Two or more employees have code X1 – fix the codes first'],
      [
        ['ANN', 'ann Khan', 9999],
        '(w) Salary fields are not changed here (Basic salary) – use the “Salary changes” template · No change',
      ],
      [['N-8', 'Ann KHAN'], '(w) An employee with this name already exists (ANN) – check it is not the same person'],
    ],
  ],
  [
    'att',
    ['Code', 'Date', 'Code or hours', 'Overtime hours', 'Time in', 'Time out'],
    [
      [['ANN', '2026-06-02', 'XX'], '“XX” is not an attendance code. Codes: P, A, H, L, S, U, HO, W'],
      [['ANN', '2026-06-03', 25], 'More than 24 hours in a day'],
      [['ANN', '2026-06-04', 'A', 2], 'Overtime only on a worked day, holiday or weekly off'],
      [['ANN', '2026-06-05'], 'Give a code / hours, overtime hours or a time in'],
      [['ANN', '2026-06-06', 8], ''],
      [['ann', '2026-06-06', 9], 'Same employee and date twice in the file (row 6)'],
      [['GUS', '2026-06-06', 9], 'No employee with code GUS'],
      [['BEN', '2026-06-06', 9], '(w) 06 Jun 2026 isn’t paid: it is before joining or after leaving'],
      [['ANN', '2026-06-07', '', '', '08:00', '25:00'], 'Time out: “25:00” is not a time (use HH:MM, e.g. 08:15)'],
      [['ANN'], '(w) Not filled in'],
    ],
  ],
  [
    'sal',
    ['Code', 'From month', 'Basic salary'],
    [
      [
        ['ANN', '2026-05', 4000],
        'The pay run of 2026-05 is already final – the new salary can start from 2026-06 at the earliest',
      ],
      [['ANN', '2026-06', 3000], '(w) Same as the current salary'],
      [['ANN', '13/2026', 4000], 'From month: “13/2026” is not a month (use YYYY-MM)'],
    ],
  ],
  [
    'bank',
    ['Code', 'IBAN'],
    [
      [['ANN', 'AE07 0331 2345'], 'A UAE IBAN has 23 characters (AE + 21)'],
      [['ann', '12345678'], 'IBAN “12345678” is not valid · Code ann is in the file twice (row 2)'],
    ],
  ],
  [
    'comp',
    ['Component name', 'Earning or deduction', 'How it is worked out', 'Value'],
    [
      [['Food', 'Earning', '% of basic', 120], 'A percentage cannot be over 100'],
      [['Food', 'Earning', 'Typed each month'], 'Name twice in the file (row 2)'],
    ],
  ],
  [
    'var',
    ['Code', 'Month', 'Item', 'Amount'],
    [
      [['ANN', '2026-05', 'Bonus', 5], 'Pay run of 2026-05 is approved – use “Back to draft” first'],
      [['BEN', '2026-06', 'Bonus', 5], 'ben Khan is not on the payroll of 2026-06'],
      [
        ['ANN', '2026-06', 'Tip', 5],
        'Item “Tip” not known. Use one of: Bonus, Fine, Other deduction, Advance given, Advance recovered, Gas charges, Uniform',
      ],
      [['ANN', '2026-06', 'bonus', '-'], 'Amount is required'],
    ],
  ],
])('%s: what can’t be taken over is named with its row', async (key, heads, cases) => {
  const { rows } = await read(shop(), key, await fileOf(heads, ...cases.map(([cells]) => cells)))
  // Warnings show up only where there are no errors, so a row expected to fail says nothing about
  // its warnings.
  const told = rows.map(({ row, errs, warns }) => [
    row,
    errs.join(' · ') || (warns.length ? `(w) ${warns.join(' · ')}` : ''),
  ])
  // Heads take row 1, so the first case is row 2. N-7 is the seventh case and thus row 8, the
  // number that the message about its double names.
  expect(told).toEqual(cases.map(([, why], at) => [at + 2, why]))
})

test('a row is told by the rules of what is typed', async () => {
  const company = shop()
  // Ann's days are there beforehand, so the cases can show what an import keeps of a day: the note
  // stays, and a time in alone leaves an absence an absence.
  worked(company, 'ann', 'A A 8', { note: 'asked' })
  // Typed overtime wins over what the hours would give: 10 hours with 3 overtime is 8 and 3. As a
  // share of a day, 0.34375 × 1440 is 495 minutes, so 08:15; until 17:00 that is 8.75 hours, of
  // which 7.75 count.
  const days: [Cell[], object][] = [
    [[1, 'P'], { s: 'P', h: 8, ot: 0, note: 'asked' }],
    [[2, '', '', '09:00'], { s: 'A', h: 0, ot: 0, in: '09:00' }],
    [[3, 10, 3], { s: 'P', h: 8, ot: 3 }],
    [[4, 'H'], { s: 'H', h: 4 }],
    [[5, '', '', 0.34375, '17:00'], { s: 'P', h: 7.75, in: '08:15', out: '17:00' }],
    [[6, '', 2], { s: 'P', h: 8, ot: 2 }],
  ]
  const rows = days.map(([[day, ...cells]]) => ['ann', `2026-06-0${day}`, ...cells])
  await bring(company, 'att', ['Code', 'Date', 'Code or hours', 'Overtime hours', 'Time in', 'Time out'], ...rows)
  // The cases have to stay in order from day 1, because the date is taken from their position.
  // Just the fields named are compared.
  for (const [at, [, day]] of days.entries()) expect(tsDay(company, 'ann', `2026-06-0${at + 1}`)).toMatchObject(day)

  const leave = ['ANN', '2026-06-14', '2026-06-20', 's']
  await bring(company, 'leave', ['Code', 'From', 'To', 'Leave code'], leave)
  // The 14th is a Sunday.
  const codes = [13, 14, 15, 20, 21].map(day => tsDay(company, 'ann', `2026-06-${day}`)?.s)
  // The 13th and 21st lie outside the leave. The 20th has the code, so the last day counts in, and
  // the small 's' of the file is stored as 'S'.
  expect(codes).toEqual([undefined, undefined, 'S', 'S', undefined])
})

test('two salaries of one person count from their months, and somebody who leaves is paid for his last one', async () => {
  const company = shop()
  const salaries = [
    ['ANN', '2026-06', 4000],
    ['ANN', '2026-08', 5000],
  ]
  await bring(company, 'sal', ['Code', 'From month', 'Basic salary'], ...salaries)
  // May still has the old 3000, July the 4000 that began in June, and August the 5000, although
  // August is yet to come on the fixed date.
  const paid = ['2026-05', '2026-07', '2026-08'].map(
    month => calcPay(company, company.employees[0] as Employee, month).gross,
  )
  expect(paid).toEqual([3000, 4000, 5000])
  // The file gives no leave date, so the fixed today is expected as one.
  await bring(company, 'emp', ['Code', 'Status'], ['ANN', 'Left'])
  expect(byId(company.employees, 'ann')).toMatchObject({ status: 'left', leaveDate: '2026-07-01' })
})

test('drafts follow components that come in, and their way back', async () => {
  const company = shop()
  ensureRun(company, '2026-06')
  // Looks the run up anew at each call, so the figure after an import or a rollback isn't an old
  // one.
  const net = () => runOf(company, '2026-06')?.rows[0]?.net
  const id = await bring(
    company,
    'comp',
    ['Name', 'Type', 'Method', 'Value'],
    ['Site money', 'Earning', '% of basic', 10],
  )
  // 3000 and 10% of it make 3300; the rollback takes the 300 off the draft again.
  expect(net()).toBe(3300)
  rollBack(company, id)
  expect(net()).toBe(3000)
})

test('a rollback tells what changed since, and stops before what is final', async () => {
  const company = shop()
  const people = await bring(company, 'emp', ['Code', 'Name'], ['N-1', 'Eve'], ['N-2', 'Fay'])
  // New employees stand at the end in the order of the file, so the last two are Eve and Fay.
  const [eve = '', fay = ''] = company.employees.slice(-2).map(({ id }) => id)
  const days = await bring(
    company,
    'att',
    ['Code', 'Date', 'Hours'],
    ['N-1', '2026-06-01', 8],
    ['ANN', '2026-06-01', 8],
  )
  const pay = await bring(company, 'var', ['Code', 'Month', 'Item', 'Amount'], ['ANN', '2026-06', 'Bonus', 100])
  // From here on things are changed by hand after the imports: a day of Ann's, her bonus and a
  // fine that no file brought.
  worked(company, 'ann', 'A')
  typeFigure(company, '2026-06', 'ann', 'bonus', 70)
  typeFigure(company, '2026-06', 'ann', 'fine', 20)

  // Eve has a day by now.
  expect(demandRollback(company, people).staying).toMatchObject([{ id: eve }])
  // Eve is kept because of her day, while Fay, who has nothing, goes. One person who stays doesn't
  // stop the rollback of the others.
  rollBack(company, people)
  expect([eve, fay].map(id => byId(company.employees, id)?.name)).toEqual(['Eve', undefined])
  // The one item is the bonus, imported as 100 and typed over with 70. The rollback takes it to 0
  // all the same.
  expect(demandRollback(company, pay)).toMatchObject({ items: 1, days: 0 })
  rollBack(company, pay)
  // What was typed since stays, and the rest follows from the days as they are.
  expect(runOf(company, '2026-06')?.rows[0]).toMatchObject({ bonus: 0, fine: 20, absentDed: 100, net: 2880 })

  // Of the two days brought in, Ann's was changed since and Eve's wasn't.
  expect(demandRollback(company, days)).toMatchObject({ days: 1, items: 0 })
  // A submitted timesheet blocks the rollback of days, as an approved run below blocks that of a
  // salary.
  tsStatus(company, '2026-06', 'submitted')
  expect(() => rollBack(company, days)).toThrow('Cannot roll back: timesheet 2026-06 is submitted')
  const salary = await bring(company, 'sal', ['Code', 'From month', 'Basic'], ['ANN', '2026-06', 4000])
  approveRun(company, '2026-06')
  expect(() => rollBack(company, salary)).toThrow('Cannot roll back: pay run 2026-06 is approved')
  // The run is still approved, yet the change to Ann is what gets told, so that is looked at
  // first.
  storeEmployee(company, byId(company.employees, 'ann') as Employee, { phone: '050' })
  expect(() => rollBack(company, salary)).toThrow('ann Khan was changed after the import')
})

test('who looks after people alone neither brings in nor reads what they earn', async () => {
  const company = shop()
  // Access depends on a user being signed in, so a login with one HR Manager is set up before
  // anything is read.
  chooseMeta({ login: true, users: [{ ...newUser('HR Manager'), id: 'u' }] })
  signInAs('u')
  const { rows } = await read(
    company,
    'emp',
    await fileOf(['Code', 'Name', 'Basic salary', 'IBAN'], ['N-1', 'Eve', 5000, 'x']),
  )
  expect(rows).toMatchObject([{ act: 'new', given: { code: 'N-1', name: 'Eve' } }])
  const keys = Object.keys(IMPK) as KindKey[]
  // The kinds about salaries, bank details, components and pay items are missing here, and the
  // same four remain for taking data out.
  expect(keys.filter(key => !refusal(toImport(key)))).toEqual(['emp', 'att', 'leave', 'org'])
  expect(keys.filter(key => !refusal(toTake(key)))).toEqual(['emp', 'att', 'leave', 'org'])
  // 3000 is the basic salary of Ann and Ben, so it would turn up in the rows if pay were written
  // out.
  expect(JSON.stringify(dataSheet(company, 'emp').rows)).not.toContain('3000')
  // The sign-in outlives the test, and the tests after it work with kinds that this user is
  // refused.
  signInAs('')
})

test('a template that comes back as it was changes nothing; one of another sort is refused', async () => {
  const company = shop()
  for (const key of Object.keys(IMPK) as KindKey[]) {
    // The help sheet stands before the data, so reading has to find the right sheet and not just
    // take the first.
    const file = await xlsxBlob([helpSheet(company, key)], dataSheet(company, key))
    const { found, rows } = await read(company, key, file)
    expect(found.tpl).toBe(`${key} v1`)
    // Two have the same code.
    const others = rows.filter(({ given }) => !/x ?1/i.test(String(given.code)))
    // The set folds equal outcomes together, so 'same' alone means that no row has an error or a
    // change. A template without rows would fail too, as its set would be empty.
    expect(new Set(others.map(({ errs, act }) => [...errs, act].join())), key).toEqual(new Set(['same']))
    if (key !== 'emp') await expect(read(company, 'emp', file)).rejects.toThrow('open that import instead')
  }
})

test('what is erased of somebody isn’t kept in the log, nor do PINs leave the program with it', async () => {
  const company = shop()
  // Neither the PIN nor the passport number is in the file that follows, so finding them in the
  // log shows that it keeps the employee as he was before.
  put(company, 'employees', { ...company.employees[0], pin: '1234', passportNo: 'K77' } as Employee)
  await bring(company, 'org', ['Code', 'Department'], ['ANN', 'Site'])
  const log = () => JSON.stringify(company.hrImports)
  // Has to hold first; otherwise the next check would pass on a log that had no PIN to take out.
  expect(log()).toContain('1234')
  expect(JSON.stringify(withoutSecrets(company.hrImports, 'cos.*.hrImports'))).not.toContain('1234')
  // His salary has to be kept, his papers haven't.
  payRun(company, '2026-05', new Map([['ann', 3000]]), {})
  expect(eraseSubject(company, 'e', 'ann').full).toBe(false)
  expect(log()).not.toContain('K77')
})
