/*
 * Checks the salary workbook in both directions: which cells `masterBook` gives formulas, and what
 * `readUpload` makes of the file when it comes back. Most of it rests on one firm from `busy`,
 * whose employees each bring a different case of pay, absence or typed figures. The books are
 * turned into real xlsx files and read again, so writing and reading are tested together.
 */
import { afterEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { readFormulas, readSheets, xlsxBlob } from '../../core/output/sheets'
import { choose } from '../../core/records/records'
import { chooseMeta } from '../../core/store'
import { saveFormula } from '../pay/changeformula'
import { ensureRun, runOf, typeFigure } from '../pay/runs'
import { sheetRows } from './columns'
import { firm, worked } from './testing'
import { countsOf } from './upload/plan'
import { readUpload } from './upload/upload'
import { letters, masterBook } from './workbook'

const JUNE = '2026-06'
// Signing in outlasts a test, and the rights of the user in the last one would otherwise carry
// over.
afterEach(() => signInAs(''))

/**
 * The days come before `ensureRun`, so that the run can be calculated from them, and the typed
 * figures come after it, because they go into rows of the run.
 */
function busy() {
  const company = firm(
    {
      ali: { basic: 3000, housing: 333.33, installment: 100, openBal: -250 },
      bo: { payType: 'hourly', hourlyRate: 7.335 },
      cem: { payType: 'hourly', hourlyRate: 9 },
      dan: {
        payType: 'daily',
        dailyRate: 90,
        status: 'leave',
        statusDate: '2026-06-02',
        trade: '',
        designation: 'Mason',
      },
      eva: { payType: 'hourly', hourlyRate: 12, otMode: 'paid' },
    },
    { fineMode: 'ladder' },
  )
  worked(company, 'ali', '8 A U 8')
  worked(company, 'bo', '8 8+1.5 A')
  worked(company, 'cem', '8 H 8+2')
  worked(company, 'eva', '8+2 8')
  ensureRun(company, JUNE)
  typeFigure(company, JUNE, 'ali', 'gross', 3500)
  typeFigure(company, JUNE, 'eva', 'h:gas', 12.5)
  return company
}

const bookOf = (company: ReturnType<typeof firm>, blank = false) => {
  const { first, others } = masterBook(company, JUNE, sheetRows(company, JUNE), blank)
  return xlsxBlob(others, first)
}

test('the workbook calculates where that gives the program’s figures, and holds them elsewhere', async () => {
  const [[, rows] = ['', []]] = await readFormulas(await bookOf(busy()))
  // WORKING HOURS, SALARY AMOUNT, ABSENT DAYS, FINES and NET SALARY.
  const formulas = rows.slice(3, 8).map(row => [6, 8, 9, 10, 17].map(column => Boolean(row[column])))
  expect(formulas).toEqual([
    // Unpaid leave is absence, too, and a typed salary is no product.
    [true, false, false, true, true],
    [true, true, true, true, true],
    // Hours of half days stand behind their code.
    [false, true, true, true, true],
    [true, false, true, true, true],
    // His overtime is paid apart.
    [true, false, true, true, true],
  ])
  expect(rows[4]?.slice(6, 9)).toEqual(['SUM(AB5:BF5)', null, 'ROUND(G5*H5,2)'])
  expect([rows[0]?.[8], rows[4]?.[16]]).toEqual([
    'DATEVALUE("1-"&E1&"-"&G1)',
    'N(I5)-N(K5)-N(L5)-N(M5)-N(N5)-N(O5)+N(BH5)+N(BI5)',
  ])
})

// The month passed in is January, so a plan for June shows that the file's own month counts. The
// blank book leaves most cells empty, and these must not be read as figures to be cleared.
test('a workbook that comes back as it was changes nothing', async () => {
  const company = busy()
  saveFormula(company, { 'h:gas': '+', bonus: '0', 'h:uniform': '0' })
  for (const blank of [false, true]) {
    const plan = await readUpload(company, await bookOf(company, blank), '2026-01')
    expect([plan.month, countsOf(plan), plan.notes, [...plan.warnings, ...plan.faults]]).toEqual([
      JUNE,
      { added: 0, updated: 0, days: 0, amounts: 0 },
      [],
      [],
    ])
    expect(plan).not.toHaveProperty('signs')
  }
})

test('what the law takes has a column, and is no column of the firm’s own when it comes back', async () => {
  const company = firm({ ali: { basic: 20_000, pf: true } })
  choose(company, { country: 'IN' })
  ensureRun(company, JUNE)
  const book = await bookOf(company)
  const [[, rows] = ['', []]] = await readFormulas(book)
  const [[, values] = ['', []]] = await readSheets(book)
  const at = values[2]?.indexOf('SOCIAL SECURITY & TAX') ?? -1
  expect(Number(values[3]?.[at])).toBe(runOf(company, JUNE)?.rows[0]?.statEmp)
  expect(rows[3]?.[at + 2]).toContain(`-N(${letters(at)}4)`)
  expect(await readUpload(company, book, JUNE)).toMatchObject({ notes: [], warnings: [] })
})

test('an empty workbook that somebody fills in says nothing about the formula', async () => {
  const company = firm({})
  const { first, others } = masterBook(company, JUNE, [], true)
  first.cells?.set('5,1', { value: 'A1' }).set('5,2', { value: 'Ali' }).set('5,10', { value: 5 })
  const plan = await readUpload(company, await xlsxBlob(others, first), JUNE)
  expect([countsOf(plan), plan.notes, plan.signs]).toEqual([
    { added: 1, updated: 0, days: 0, amounts: 1 },
    [],
    undefined,
  ])
})

test('who may not see salaries gets none, and changes none', async () => {
  const company = busy()
  // Made before logins are switched on, so this book has all salaries. It is used below to see
  // what the HR user can bring in with it.
  const whole = await bookOf(company)
  chooseMeta({
    login: true,
    users: [
      { ...newUser('Admin'), id: 'a' },
      { ...newUser('HR'), id: 'h', perms: { hr: 'edit', ts: 'edit', payroll: 'none' } },
    ],
  })
  signInAs('h')
  const [[, rows] = ['', []], employees] = await readSheets(await bookOf(company))
  expect(rows[2]?.slice(0, 20).filter(Boolean)).toEqual([
    ...['SPONSOR', 'EMPLOYEE NAME', 'REMARKS', 'W SITE', 'TRADE', 'WORKING HOURS', 'ABSENT DAYS'],
  ])
  // Looks for the amounts themselves and for headings of pay and bank columns, in the Employees
  // sheet as well.
  expect(JSON.stringify([rows.slice(3), employees])).not.toMatch(/3000|3500|7\.335|Basic|IBAN|Bank/)
  const other = firm({ ali: { basic: 1 }, bo: {} })
  chooseMeta({
    login: true,
    users: [{ ...newUser('HR'), id: 'h', perms: { hr: 'edit', ts: 'edit', payroll: 'none' } }],
  })
  // This firm knows only ali and bo, so the first two rows are theirs. The file has 3000 as ali's
  // basic pay where the firm has 1, and still no field and no amount may come through.
  const plan = await readUpload(other, whole, JUNE)
  expect(plan.rows.map(({ fields, amounts }) => [fields, amounts]).slice(0, 2)).toEqual([
    [{}, {}],
    [{}, {}],
  ])
})
