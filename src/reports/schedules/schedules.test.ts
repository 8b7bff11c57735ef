/*
 * Checks when schedules fall due, which days they tell of, how missed reports are caught up and
 * how cells are written in a CSV file. The clock stands at noon on 2 July 2026 because addSchedule
 * dates a schedule by today; later days are passed in. Each test has a new company in its own
 * store.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { META_LOCAL, openStore, storeWith } from '../../core/store'
import { csvCell } from '../csv'
import { install } from '../trade/profit'
import {
  addSchedule,
  deleteSchedule,
  type ScheduleChoice,
  schedList,
  schedNext,
  schedPeriod,
  schedRun,
} from './schedules'

install()

let company: Company
beforeEach(() => {
  company = newCompany({})
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 6, 2, 12) })
  openStore(storeWith(company))
  return () => vi.useRealTimers()
})

/**
 * addSchedule drops from and to, as each run works out its own days; only party stays in the
 * filter.
 */
const add = (every: ScheduleChoice['every'], per: ScheduleChoice['per']) =>
  addSchedule(company, 'pl', { every, per, fmt: 'pdf' }, { from: '2026-01-01', to: '2026-07-02', party: 'cu1' })

test.each([
  // 2 July 2026 is a Thursday.
  ['daily', '2026-07-02'],
  ['weekly', '2026-07-06'],
  ['monthly', '2026-08-01'],
] as const)('made on a Thursday, the 2nd, one that comes %s is due on %s', (every, due) => {
  // For weekly, six days on is Wednesday 8 July, whose week starts on Monday the 6th.
  expect(schedNext(add(every, 'lm'))).toBe(due)
  // 1 June 2026 is both a Monday and the 1st, and the day of making counts, so each rhythm is due
  // at once.
  expect(schedNext({ every, created: '2026-06-01' })).toBe('2026-06-01')
})

test.each([
  ['yd', '2026-07-01', '2026-06-30', '2026-06-30'],
  ['lw', '2026-07-01', '2026-06-22', '2026-06-28'],
  ['lw', '2026-07-05', '2026-06-22', '2026-06-28'],
  ['lm', '2026-03-31', '2026-02-01', '2026-02-28'],
  ['mtd', '2026-07-15', '2026-07-01', '2026-07-14'],
  ['mtd', '2026-07-01', '2026-07-01', '2026-07-01'],
  ['ytd', '2026-03-15', '2025-04-01', '2026-03-15'],
] as const)('%s, prepared on %s, tells of %s to %s', (per, on, from, to) => {
  // The year of the books starts in April, so 15 March 2026 still belongs to the one from
  // 2025-04-01.
  choose(company, { fyStart: 4 })
  expect(schedPeriod(company, per, on)).toEqual({ from, to })
})

test('what was missed is prepared later, with one reminder a time, and what was chosen for it stays', () => {
  const { id } = add('daily', 'yd')
  // From 2 July to 9 October are 100 days: the first run makes 60, up to 30 August, and the next
  // takes the 40 from 31 August.
  expect(schedRun(company, '2026-10-09')).toBe(60)
  expect(schedRun(company, '2026-10-09')).toBe(40)
  expect(schedRun(company, '2026-10-09')).toBe(0)
  const [schedule] = schedList(company)
  expect(schedule).toMatchObject({ last: '2026-10-09', filter: { party: 'cu1' } })
  expect(schedule?.ready).toHaveLength(12)
  expect(schedule?.ready[0]).toEqual({ on: '2026-10-09', from: '2026-10-08', to: '2026-10-08' })
  expect(company.tasks.map(({ title, due, sched }) => [title, due, sched])).toEqual([
    ['Report ready: Profit & loss (monthly) (01 Jul 2026 – 01 Jul 2026)', '2026-07-02', id],
    ['Report ready: Profit & loss (monthly) (30 Aug 2026 – 30 Aug 2026)', '2026-08-31', id],
  ])
  deleteSchedule(company, id)
  expect(schedList(company)).toEqual([])
  expect(META_LOCAL).toContain('repSched')
})

// Text that starts with = or @ gets an apostrophe before it, while -5 reads as a number and stays
// as it is. A quote inside is doubled.
test.each([
  ['=1+1', undefined, `"'=1+1"`],
  ['-5', undefined, '-5'],
  ['@home "Sur"', undefined, `"'@home ""Sur"""`],
  ['Nuts; bolts', undefined, '"Nuts; bolts"'],
  [-1234.565, 'money', '-1234.57'],
  [3.6725, 'rate', '3.6725'],
  [undefined, 'money', ''],
] as const)('%s of kind %s is %s in a CSV file', (cell, kind, text) =>
  expect(csvCell(company, { kind }, cell)).toBe(text),
)
