/*
 * Runs the timesheet through its actions and grids against a new company for each test, and checks
 * the stored days, the pay and what the user is told. The set-up gives three people: Ali and Omar,
 * employed since 2025, and Bilal, who joins on 2026-11-03, so that the second of November is
 * before his time. At the start only Ali has a day marked. Places in the grid count from 0, and
 * columns 0 and 1 are name and ID, so column 2 is the first day of the month.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import type { Employee, TimesheetDay } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { grids } from '../../core/ui/grid/grid'
import { listen, render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { tsDay, tsRec } from '../attendance/days'
import { tsPer, tsStatus } from '../attendance/months'
import { newEmployee } from '../employees'
import { ensureRun, runOf } from '../pay/runs'

beforeAll(() => {
  install()
  listen()
})

/**
 * Carries times, note and cost centre besides the hours, so that a change which drops one of them
 * shows.
 */
const WHOLE: TimesheetDay = { s: 'P', h: 8, ot: 0, in: '08:00', out: '17:00', note: 'Late bus', proj: 'Head office' }

beforeEach(async () => {
  const company = newCompany({})
  openStore(storeWith(company))
  const hired = (id: string, joinDate: string) => ({
    ...newEmployee(company),
    id,
    joinDate,
    name: id,
    code: id,
    ...({ payType: 'daily', dailyRate: 100 } as const),
  })
  put(company, 'employees', [hired('Ali', '2025-01-01'), hired('Bilal', '2026-11-03'), hired('Omar', '2025-01-01')])
  put(company, 'timesheets', { id: 'Ali_2026-11', empId: 'Ali', month: '2026-11', days: { '02': WHOLE } })
  closeAllModals()
  // S is shared by the tests, so month and mode are set anew for each.
  Object.assign(S, { tsMonth: '2026-11', tsMode: undefined })
  await run('goToStaff', 'ts')
})

const grid = () => grids.get('xl') as NonNullable<ReturnType<typeof grids.get>>
/**
 * Undefined where nothing is stored, which tells an unmarked day from one with zero hours.
 */
const day = (empId: string, date = '2026-11-02') => tsDay(CO(), empId, date)

test('undo gives a day back whole: its note, its times and its cost centre', async () => {
  ensureRun(CO(), '2026-11')
  const pay = () => runOf(CO(), '2026-11')?.rows[0]?.gross
  // One present day at a daily rate of 100.
  expect(pay()).toBe(100)
  await run('xlSetText', 'Ali', '2026-11-02', 'A')
  // An A takes the times and the cost centre away but keeps the note, and the pay follows without
  // another ensureRun.
  expect([day('Ali'), pay()]).toEqual([{ s: 'A', h: 0, ot: 0, note: 'Late bus' }, 0])
  await run('xlUndo')
  expect([day('Ali'), pay(), said()]).toEqual([WHOLE, 100, 'Undone: edit Ali 02 Nov 2026'])
  await run('xlRedo')
  await run('xlUndo')
  // The redone step counts once, so this second undo finds nothing.
  await run('xlUndo')
  expect([day('Ali'), said()]).toEqual([WHOLE, 'Nothing to undo'])
})

test('what was copied in a spreadsheet is taken as far as it means something', () => {
  grid().go({ row: 0, column: 3 })
  // Three rows of two cells, from 2 November on. X is refused; the other five are taken, Omar's
  // empty one among them.
  grid().paste('8\tP\r\nX\t10\r\n\tHO+3\r\n')
  render()
  expect(texts('.toast')).toEqual([
    expect.stringMatching(/^1 cell not pasted – Bilal .*: “X” is not/),
    '5 cells pasted',
  ])
  // 10 becomes 8 hours and 2 of overtime.
  expect([day('Bilal'), day('Bilal', '2026-11-03')]).toEqual([undefined, { s: 'P', h: 8, ot: 2 }])
  expect(day('Omar', '2026-11-03')).toEqual({ s: 'HO', h: 0, ot: 3 })
  // Behind the days and what somebody does stand the remarks.
  grid().go({ row: 2, column: 34 })
  grid().paste('Left early')
  expect(tsRec(CO(), 'Omar', '2026-11')?.note).toBe('Left early')
})

test('whoever types a day before somebody joined hears that it isn’t paid', async () => {
  ensureRun(CO(), '2026-11')
  await run('xlSetText', 'Bilal', '2026-11-02', '8')
  // The hours are kept though the day isn't paid, hence the gross of 0 below.
  expect([day('Bilal')?.h, said()]).toEqual([8, 'Bilal joined on 03 Nov 2026: 02 Nov 2026 isn’t paid'])
  expect(runOf(CO(), '2026-11')?.rows.find(({ empId }) => empId === 'Bilal')?.gross).toBe(0)
})

test('a month is rejected only with a reason, which is asked for until there is one', async () => {
  tsStatus(CO(), '2026-11', 'submitted')
  await run('tsSt', 'rejected')
  // Without a reason the dialog stays open, as its heading shows below.
  await run('giveAnswer')
  render()
  expect([texts('dialog h2'), said()]).toEqual([['Reject timesheet 2026-11'], 'Write the reason'])
  await run('typeAnswer', 'Omar was absent')
  await run('giveAnswer')
  // The empty reason is that of the submission.
  expect(tsPer(CO(), '2026-11').hist.map(({ why }) => why)).toEqual(['', 'Omar was absent'])
})

test('somebody’s whole month is filled without weekly offs, in the sheet and in his own', async () => {
  const present = (id: string) =>
    Object.values(tsRec(CO(), id, '2026-11')?.days ?? {}).filter(({ s }) => s === 'P').length
  // By his name.
  grid().line({ row: 2, column: 0 })
  await run('xlFillSel', 'P')
  await run('editAttendance', 'Bilal', '2026-11')
  const own = grids.get('tsd') as ReturnType<typeof grid>
  own.line({ row: -1, column: 1 })
  own.fill('P')
  // November 2026 begins on a Sunday, the day off here, and has five of them: 30 − 5 = 25. Bilal
  // has the 28 days from the 3rd on, with four Sundays: 24.
  expect([present('Omar'), present('Bilal')]).toEqual([25, 24])
})

test('nobody who is on leave is marked present from that day on', async () => {
  const omar = CO().employees[2] as Employee
  put(CO(), 'employees', { ...omar, status: 'leave', statusDate: '2026-11-03' })
  await run('tsFill')
  // The leave starts on the 3rd, so only the two days before it are filled.
  expect(Object.keys(tsRec(CO(), 'Omar', '2026-11')?.days ?? {})).toEqual(['01', '02'])
  Object.assign(S, { tsMode: 'day', tsDate: '2026-11-03' })
  await run('tsAllPresent')
  // Ali's P shows that the action did run and passed over Omar alone.
  expect([day('Omar', '2026-11-03'), day('Ali', '2026-11-03')?.s]).toEqual([undefined, 'P'])
})

test('the attendance of somebody who wasn’t here in a month is his own, not another’s', async () => {
  put(CO(), 'employees', { ...(CO().employees[2] as Employee), status: 'left', leaveDate: '2026-10-31' })
  await run('editAttendance', 'Omar', '2026-11')
  const own = grids.get('tsd') as ReturnType<typeof grid>
  own.go({ row: 0, column: 1 })
  own.fill('A')
  // Ali is the first of the employees, so a sheet that fell back to the first one would have
  // marked him.
  expect([day('Omar', '2026-11-01')?.s, day('Ali', '2026-11-01')]).toEqual(['A', undefined])
})

test('a whole column is for those who were employed, and a month that was handed in says so', async () => {
  // The second day, by its head.
  grid().line({ row: -1, column: 3 })
  await run('xlFillSel', 'L')
  // Bilal joined a day later and is passed over.
  expect(['Ali', 'Bilal', 'Omar'].map(id => day(id)?.s)).toEqual(['L', undefined, 'L'])
  await run('tsFill')
  // From the 3rd to the 30th.
  expect(Object.keys(tsRec(CO(), 'Bilal', '2026-11')?.days ?? {})).toHaveLength(28)
  // The first is a Sunday and gets W. Ali's L was there before the filling and stays.
  expect([day('Omar', '2026-11-01')?.s, day('Ali')?.s]).toEqual(['W', 'L'])
  tsStatus(CO(), '2026-11', 'submitted')
  await run('xlFillSel', 'P')
  expect([day('Ali')?.s, said()]).toEqual(['L', expect.stringContaining('Reject it to correct.')])
  // Of two months, the open one is still written.
  Object.assign(S, { xlPer: 'range', xlFrom: '2026-11-30', xlTo: '2026-12-01' })
  render()
  grid().go({ row: 0, column: 2 })
  grid().go({ row: 0, column: 3 }, true)
  await run('xlFillSel', 'A')
  // Both days were chosen. The 30th keeps its P from tsFill because November is submitted, while
  // December takes the A.
  expect([day('Ali', '2026-11-30')?.s, day('Ali', '2026-12-01')?.s]).toEqual(['P', 'A'])
})
