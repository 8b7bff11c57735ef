/*
 * Checks what typing into the salary sheet does to stored employees and pay runs, and what the two
 * payment files then contain. The tests that need a company build their own, so none depends on
 * another. Most make the June run first, type something, and then look the row up again to see the
 * recalculated figures.
 */
import { expect, test } from 'vitest'
import { byId } from '../../core/records/records'
import { storeEntry } from '../pay/entries'
import { approveRun, ensureRun, runOf, typeFigure } from '../pay/runs'
import { salaryAt } from '../pay/salaries'
import { sameCodes, sheetRows } from './columns'
import { cardSalaryFile, exchangeHouseFile } from './payfiles'
import { firm, worked } from './testing'
import { amountTyped, typeAdvances, typedDay, typeRate, typeText } from './typing'

const JUNE = '2026-06'
/**
 * Looks the run up anew at each call, so an expectation sees the row as it stands after the last
 * change.
 */
const rowOf = (company: ReturnType<typeof firm>, id: string, month = JUNE) =>
  runOf(company, month)?.rows.find(row => row.empId === id)

// A number is the amount expected; a text is the reason expected in the refusal, which also quotes
// what was typed.
test.each([
  ['1,250.50', 1250.5],
  ['', 0],
  ['12a', 'numbers only'],
  ['-5', 'it cannot be negative'],
])('an amount typed as “%s”', (typed, expected) => {
  if (typeof expected === 'number') expect(amountTyped(typed)).toBe(expected)
  else expect(() => amountTyped(typed)).toThrow(`“${typed}” not saved – ${expected}`)
})

test('a day is typed in hours or as a code, and keeps what else is known of it', () => {
  const company = firm({})
  const before = { s: 'P', h: 8, ot: 0, in: '08:00', out: '17:00', proj: 'P1', note: 'roof' }
  // 10 hours become 8 plus 2 of overtime, and times, project and note stay. A code such as “a”
  // keeps the note alone, because times and project belong to a day that was worked.
  expect(typedDay(company, '10', before)).toEqual({ ...before, ot: 2 })
  expect(typedDay(company, 'a', before)).toEqual({ s: 'A', h: 0, ot: 0, note: 'roof' })
  // Arabic digits with their own decimal sign are read as 7.5, and a blank gives no day at all.
  expect([
    typedDay(company, '٧٫٥')?.h,
    typedDay(company, 'h')?.h,
    typedDay(company, 'P')?.h,
    typedDay(company, ' '),
  ]).toEqual([...[7.5, 4, 8, undefined]])
  expect(() => typedDay(company, '25')).toThrow('More than 24 hours in a day')
  expect(() => typedDay(company, '8h')).toThrow('Type a code (P, A, H,')
})

test('a new rate counts from its month on, or from the next that isn’t final', () => {
  const company = firm({ ali: { basic: 3000 }, bo: { payType: 'daily', dailyRate: 90 } })
  worked(company, 'ali', '8 8')
  ensureRun(company, JUNE)
  // This typed gross has to vanish when the rate changes, or it would hide the new pay: 16 hours ×
  // 12 = 192. The typed fine of 5 stays, still marked as edited.
  typeFigure(company, JUNE, 'ali', 'gross', 2000)
  typeFigure(company, JUNE, 'ali', 'fine', 5)
  expect(typeRate(company, JUNE, 'ali', 12)).toEqual({ from: JUNE, isNew: true })
  expect(rowOf(company, 'ali')).toMatchObject({ gross: 192, fine: 5, ed: { fine: true } })
  const ali = byId(company.employees, 'ali')
  expect(ali && salaryAt(ali, '2026-05').payType).toBe('monthly')
  // With June approved, the next rate can't count there and moves on to July. It also isn't a new
  // way of being paid, since bo already has a daily rate: June stays at 90 and July gets 100.
  approveRun(company, JUNE)
  ensureRun(company, '2026-07')
  expect(typeRate(company, JUNE, 'bo', 100)).toEqual({ from: '2026-07', isNew: false })
  const bo = byId(company.employees, 'bo')
  expect([JUNE, '2026-07'].map(month => bo && salaryAt(bo, month).dailyRate)).toEqual([90, 100])
})

test('one total is taken back: first the advances of the month, then older ones', () => {
  const company = firm({ ali: { basic: 3000, openBal: -500 } })
  storeEntry(company, 'ali', 'advance', { date: '2026-06-03', amount: 200, accountId: 'acCash', note: '' })
  ensureRun(company, JUNE)
  // 300 covers the 200 advanced in June and leaves 100 for the older debt, so net is 3000 − 300.
  // The later 150 is less than 200, so the older part must go back to 0 or the 100 would still be
  // deducted.
  typeAdvances(company, JUNE, 'ali', 300)
  expect(rowOf(company, 'ali')).toMatchObject({ advThis: 200, advRec: 100, net: 2700 })
  typeAdvances(company, JUNE, 'ali', 150)
  expect(rowOf(company, 'ali')).toMatchObject({ advThis: 150, advRec: 0, net: 2850 })
})

test('remarks say who left when, and who is back', () => {
  const company = firm({ ali: { basic: 3000 } })
  ensureRun(company, JUNE)
  // Leaving on the 20th pays 20 of 30 days: 3000 × 20 / 30 = 2000. Going back to Active must empty
  // the leave date as well, which restores the full 3000.
  typeText(company, JUNE, 'ali', 'rem', 'Left (20-6-26)')
  expect([byId(company.employees, 'ali')?.leaveDate, rowOf(company, 'ali')?.gross]).toEqual(['2026-06-20', 2000])
  typeText(company, JUNE, 'ali', 'rem', 'Active')
  expect([byId(company.employees, 'ali')?.leaveDate, rowOf(company, 'ali')?.gross]).toEqual(['', 3000])
})

test('the files for cards and for the exchange house', () => {
  const company = firm({
    ali: { basic: 2500.5, code: 'A 01', payChannel: 'c3' },
    bo: { basic: 900, code: 'E-10', payChannel: 'lulu', molId: '12345678901234', iban: 'AE1' },
    cem: { basic: 900, code: 'a01', payChannel: 'c3', status: 'left', leaveDate: '2026-06-30' },
    dan: { basic: 900, code: '', payChannel: 'c3' },
    eva: { basic: 900, code: 'E-9' },
  })
  ensureRun(company, JUNE)
  const rows = sheetRows(company, JUNE)
  // E-9 comes before E-10 because numbers in codes are compared as numbers. Whoever has no code
  // follows, and whoever left comes last.
  expect(rows.map(({ id }) => id)).toEqual(['ali', 'eva', 'bo', 'dan', 'cem'])
  // Spaces and case don't count, so “A 01” and “a01” are the same code.
  expect([...sameCodes(company.employees)]).toEqual(['A01'])
  const of = (...ids: string[]) => rows.filter(({ id }) => ids.includes(id))
  // Cem shares this code but isn't among the rows handed over, so the file is made; with both of
  // them it is refused.
  const { name, sheets } = cardSalaryFile(company, JUNE, of('ali'))
  expect([name, sheets[0]?.rows.at(-1)]).toEqual(['C3-salary-JUNE-2026.xls', ['A01', '2500.5']])
  expect(() => cardSalaryFile(company, JUNE, of('ali', 'cem'))).toThrow(
    'A01 belongs to several people: ali Khan, cem Khan',
  )
  expect(() => cardSalaryFile(company, JUNE, of('dan'))).toThrow('Without a code')
  const { sheet } = exchangeHouseFile(company, JUNE, of('bo'))
  // Index 7 is row 8 of the spreadsheet and index 10 is column K, hence the sum over K8:K8 one row
  // further down.
  expect(sheet.rows?.[7]).toEqual([null, 1, 'bo Khan', null, 12345678901234, '', 'AE1', null, null, null, 900])
  expect(sheet.cells?.get('8,10')).toEqual({ formula: 'SUM(K8:K8)' })
})
