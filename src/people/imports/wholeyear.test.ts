/*
 * Runs four imports on top of each other for 300 people, then rolls them back from last to first.
 * After each rollback the company's data must equal the snapshot taken before that import, and the
 * times taken are only logged.
 */
import { expect, test, vi } from 'vitest'
import type { Company } from '../../core/company'
import type { Cell } from '../../core/output/sheets'
import { p2 } from '../../core/values/dates'
import { ensureRun, runOf } from '../../payroll/pay/runs'
import { firm } from '../../payroll/sheet/testing'
import { applyImport } from './applying'
import { checked, type imported } from './testing'
import { rollBack } from './undoing'

const NAMES = ['محمد الحربي', 'Ali Khan', 'فاطمة الزهراء', 'Priya Nair']

/** All that the company holds, apart from the notes of what was done. */
const books = ({ audit, hrImports, ...rest }: Company) => JSON.parse(JSON.stringify(rest))

test('people, their salaries, a month of days and pay items come in, and leave nothing behind', async () => {
  vi.setSystemTime('2026-07-01')
  const company = firm({ old: { basic: 3000 } })
  ensureRun(company, '2026-06')
  // Starts with the state before any import, and each import adds one: four ids, five states in
  // the end.
  const states = [books(company)]
  const ids: string[] = []
  const bring = async (key: Parameters<typeof imported>[1], rows: Cell[][]) => {
    const found = await checked(company, key, rows)
    const start = performance.now()
    const entry = applyImport(company, key, found.read, found.rows)
    console.log(key, performance.now() - start, JSON.stringify(entry).length, entry.failed.slice(0, 3))
    ids.push(entry.id + '')
    states.push(books(company))
  }
  const codes = Array.from({ length: 300 }, (_, at) => `N-${at}`)
  await bring('emp', [
    ['Employee code *', 'Name', 'Joining date', 'Basic salary'],
    ...codes.map((code, at) => [code, `${NAMES[at % 4]} ${at}`, '01/03/2026', 2000]),
  ])
  await bring('sal', [['Code', 'From month', 'Basic'], ...codes.map((code, at) => [code, '2026-06', 2400 + at])])
  // 9000 rows. `day % 7` is 0 for the 1st, 8th, 15th, 22nd and 29th, which get 'A'; the others get
  // 10 hours.
  await bring('att', [
    ['Code', 'Date', 'Code or hours'],
    ...codes.flatMap(code =>
      Array.from({ length: 30 }, (_, day): Cell[] => [code, `2026-06-${p2(day + 1)}`, day % 7 ? 10 : 'A']),
    ),
  ])
  await bring('var', [['Code', 'Month', 'Item', 'Amount'], ...codes.map((code, at) => [code, '2026-06', 'Bonus', at])])
  expect(new Set(ids).size).toBe(4)
  // The 300 imported people and `old`, who was there before.
  expect(runOf(company, '2026-06')?.rows).toHaveLength(301)
  // Latest first, because each import builds on the ones before it: salaries, days and pay items
  // need the people.
  for (const id of ids.reverse()) {
    // Drops the state after this import, which leaves the one before it at the end.
    states.pop()
    const start = performance.now()
    rollBack(company, id)
    console.log('back', performance.now() - start)
    expect(books(company)).toEqual(states.at(-1))
  }
})
