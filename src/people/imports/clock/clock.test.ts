/*
 * Follows a time clock's file from its text to the timesheet: reading punches, pairing them into
 * shifts, finding the employee, and planning the days that would change. Planning writes nothing,
 * so the tests store the planned days themselves and plan again to see what is left. The punches
 * lie in June 2026, and the clock of the machine is set to the day after that month.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { choose } from '../../../core/records/records'
import { tsDay, writeDays } from '../../../payroll/attendance/days'
import { tsStatus } from '../../../payroll/attendance/months'
import { firm, worked } from '../../../payroll/sheet/testing'
import { linkClock, planClock } from './clock'
import { type Punch, readPunches } from './punches'

beforeEach(() => {
  vi.setSystemTime('2026-07-01')
  // Vitest runs a function returned from beforeEach after the test, which brings the real time
  // back.
  return () => vi.useRealTimers()
})

// Each case has a name, the text of the file, the times expected on 2 March and the rows that
// could not be read. Rows are counted from 1 with the heads included, so the 31 February below is
// row 3. Seconds are dropped, and 02/03 is read with the day first.
test.each([
  [
    'a log without heads',
    '  7\t2026-03-02 8:01:45\t1\t0\n 7\tbroken\n\n  7\t2026-03-02 17:30:00\t1\t0',
    '08:01 17:30',
    [2],
  ],
  [
    'date and time apart',
    'Emp Code;Punch Date;Punch Time\n7;02/03/2026;08:01\n7;02/03/2026;5:30 PM',
    '08:01 17:30',
    [],
  ],
  ['both in one column', 'Name,User ID,Check Time\nAnn,7,2026-03-02 08:01:45 AM\nAnn,7,31/02/2026 08:01', '08:01', [3]],
])('reads %s', async (_, text, times, unread) => {
  const found = await readPunches(new Blob([text]))
  expect(found.punches).toEqual(times.split(' ').map(time => ({ id: '7', date: '2026-03-02', time })))
  expect(found.unread.map(({ row }) => row)).toEqual(unread)
})

/** "01 08:00 17:00, 02 08:00": days of June. */
const punched = (text: string, id = 'ann'): Punch[] =>
  text.split(', ').flatMap(day => {
    // The first word is the day; each time after it becomes a punch of its own.
    const [date, ...times] = day.split(' ')
    return times.map(time => ({ id, date: `2026-06-${date}`, time }))
  })

// An hour is taken off for the break, so 08:00 to 17:00 gives 8, and what follows the plus is
// overtime. From 20:00 to 08:00 are 12 hours, within the 12.5 of a turn, and the chain ends in a
// single punch: these are nights. From 17:00 to 07:00 are 14 hours, too long for a turn, so those
// punches stay with their days.
test.each([
  ['a break of an hour is no overtime', '01 08:00 17:00', '01 08:00-17:00 8'],
  ['the first and the last punch count', '01 13:02 07:58 18:20 12:01', '01 07:58-18:20 8+1.25'],
  ['who forgot to go, or pressed twice, was there all day', '01 08:00 08:02', '01 08:00- 8'],
  ['a night is one day', '01 22:00, 02 06:00', '01 22:00-06:00 7'],
  [
    'nights follow each other, the first of them from the month before',
    '01 06:00 22:00, 02 06:00 22:00, 03 06:00',
    '01 22:00-06:00 7 | 02 22:00-06:00 7',
  ],
  [
    'a night with breaks ends with its last punch',
    '01 22:00, 02 02:00 02:30 06:00 22:00, 03 02:00 02:30 06:00',
    '01 22:00-06:00 7 | 02 22:00-06:00 7',
  ],
  [
    'nights can be as long as the days between them',
    '01 20:00, 02 08:00 20:00, 03 08:00 20:00, 04 08:00',
    '01 20:00-08:00 8+3 | 02 20:00-08:00 8+3 | 03 20:00-08:00 8+3',
  ],
  [
    'who forgot his first punch and his last one worked by day',
    '01 17:00, 02 07:00 17:00, 03 07:00',
    '01 17:00- 8 | 02 07:00-17:00 8+1 | 03 07:00- 8',
  ],
  ['an evening before a usual day is no night', '01 18:00, 02 07:00 17:00', '01 18:00- 8 | 02 07:00-17:00 8+1'],
  [
    'nobody is paid for 16 hours without a look',
    '01 06:00 22:00, 02 07:00 11:00',
    '01 06:00-22:00 ! | 02 07:00-11:00 4',
  ],
])('%s', (_, punches, days) => {
  const plan = planClock(firm({ ann: {} }), punched(punches))
  const told = plan.days.map(({ date, out = '', day, why, ...shift }) => {
    // A day with a reason to stay as it is shows a mark instead of its hours.
    const hours = why ? '!' : `${day.h}${day.ot ? `+${day.ot}` : ''}`
    return `${date.slice(8)} ${shift.in}-${out} ${hours}`
  })
  expect(told.join(' | ')).toBe(days)
})

test('a number is asked for that fits nobody or several, and stays linked with whom the user chose', () => {
  const company = firm({ ann: { code: 'E-0012' }, ben: { code: 'S-12' }, cat: { code: 'E-7' } })
  // Answers the ids of everybody whom the number may mean. Digits are compared without leading
  // zeros, so 12 fits both E-0012 and S-12, while e-0012 fits one code as a whole. Nothing is left
  // of 000, so it fits nobody.
  const fits = (id: string) => planClock(company, punched('01 08:00 17:00', id)).ids[0]?.fits.map(({ id }) => id)
  expect([fits('12'), fits('e-0012'), fits('007'), fits('000'), fits('99')]).toEqual([
    ['ann', 'ben'],
    ['ann'],
    ['cat'],
    [],
    [],
  ])
  linkClock(company, '12', 'ben')
  linkClock(company, 'B9', 'ben')
  // The link now outranks the digits that ann shares. Ben keeps both numbers, and capitals make no
  // difference.
  expect([fits('12'), fits('b9')]).toEqual([['ben'], ['ben']])
  // Linking with cat takes 12 away from ben, but leaves him B9.
  linkClock(company, '12', 'cat')
  expect([fits('12'), fits('b9')]).toEqual([['cat'], ['ben']])
  // He came through one gate, and went through the other.
  const both = [...punched('01 08:00', 'B9'), ...punched('01 17:00', 'S-12')]
  // B9 leads to ben by link and S-12 by code. The punches are joined by person before shifts are
  // made, so two single punches become one full day.
  expect(planClock(company, both).days).toMatchObject([{ in: '08:00', out: '17:00', employee: { id: 'ben' } }])
})

test('what is typed is shown before it is replaced; closed days and months stay', () => {
  const company = firm({ ann: {} })
  worked(company, 'ann', 'L', { note: 'asked' })
  const punches = punched('01 08:00 17:00, 02 08:00 17:00')
  const plan = planClock(company, punches)
  // The first day shows what is typed already; the second has nothing before it.
  expect(plan.days.map(({ before }) => before?.s)).toEqual(['L', undefined])
  writeDays(
    company,
    plan.days.map(({ employee, date, day }) => ({ empId: employee.id, date, day })),
  )
  // The note outlives the import, because the new day is built on top of the old one.
  expect(tsDay(company, 'ann', '2026-06-01')).toMatchObject({ s: 'P', h: 8, ot: 0, note: 'asked', src: 'machine' })
  // Planned again, both days equal what is stored, so they count as known and nothing is left to
  // change.
  expect(planClock(company, punches)).toMatchObject({ days: [], known: 2 })

  // The 3rd falls into the closed period. The 4th lies after it, but is held by the submitted
  // month, so each day gives its own reason.
  choose(company, { closedTo: '2026-06-03' })
  tsStatus(company, '2026-06', 'submitted')
  const later = planClock(company, punched('03 08:00 17:00, 04 08:00 17:00')).days
  expect(later.map(({ why }) => why)).toEqual([
    expect.stringContaining('closed period'),
    expect.stringContaining('waiting for approval'),
  ])
})
