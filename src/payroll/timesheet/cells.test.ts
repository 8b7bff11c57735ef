/*
 * Checks how a typed timesheet cell becomes a day and back into text, and how single fields change
 * a day. The tests share one company, prepared at module level with two extra codes and one
 * switched off, so the expected texts and refusals rest on that setup.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { TimesheetDay } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { addCode, attCodes, saveCodes } from '../attendance/codes'
import { cellParse, cellText, retyped } from './cells'
import { typeField } from './fields'

const company = newCompany({})
openStore(storeWith(company))
addCode(company, 'bt', 'Business trip', 'P')
addCode(company, 'rm', 'Ramadan day', 'P')
// S is switched off, so it is refused when typed and missing from the lists in the messages. RM
// gets 6 hours, which tells a code's own hours apart from the usual 8.
saveCodes(
  company,
  attCodes(company).map(entry => ({ ...entry, off: entry.code === 'S', hours: entry.code === 'RM' ? 6 : entry.hours })),
)

// A bare 10 is split at the usual 8 into 8+2, while 12+0 keeps 12 as normal hours because the plus
// was typed. W 2 loses its hours, as only codes of kind P or H hold them.
test.each([
  ['p', 'P', 8, 0, 'P'],
  ['10', 'P', 8, 2, '8+2'],
  ['8+4', 'P', 8, 4, '8+4'],
  ['12+0', 'P', 12, 0, '12'],
  ['7,5', 'P', 7.5, 0, '7.5'],
  [' p 6 ', 'P', 6, 0, '6'],
  ['0', 'P', 0, 0, '0'],
  ['h', 'H', 4, 0, 'H'],
  ['H 3', 'H', 3, 0, 'H'],
  ['L', 'L', 0, 0, 'L'],
  ['HO+3', 'HO', 0, 3, 'HO+3'],
  ['W 2', 'W', 0, 0, 'W'],
  ['BT', 'BT', 8, 0, 'BT'],
  ['bt 6 + 2', 'BT', 6, 2, 'BT 6+2'],
  ['RM', 'RM', 6, 0, 'RM 6'],
])('a cell in which “%s” is typed', (typed, s, h, ot, text) => {
  const day = cellParse(company, typed)
  expect([day, cellText(company, day)]).toEqual([{ s, h, ot }, text])
})

// 8h fits neither pattern, since letters must come before the number, so the general hint appears
// instead of the one for an unknown code.
test.each([
  ['L+2', 'Overtime only on a worked day, holiday or weekly off'],
  ['20+5', 'More than 24 hours in a day'],
  ['P 25', 'More than 24 hours in a day'],
  ['8h', 'Type a code (P, A, H, L, U, HO, W, BT, RM) or hours, e.g. 8 or 8+2'],
  ['X', '“X” is not an attendance code. Codes: P, A, H, L, U, HO, W, BT, RM'],
  ['S', 'The code S is switched off'],
])('“%s” is refused', (typed, reason) => {
  expect(() => cellParse(company, typed)).toThrow(reason)
})

test('a day typed again keeps its note, and its times while somebody was there', () => {
  const day: TimesheetDay = { s: 'P', h: 8, ot: 0, in: '08:00', out: '17:00', note: 'Late bus', proj: 'Marina' }
  const { in: begun, out, note } = day
  // The cost centre isn't carried over, unlike the note.
  expect(retyped(day, cellParse(company, '9'))).toEqual({ s: 'P', h: 8, ot: 1, in: begun, out, note })
  expect(retyped(day, cellParse(company, 'L'))).toEqual({ s: 'L', h: 0, ot: 0, note })
  // Nothing was changed, so nothing gets lost.
  expect(retyped(day, cellParse(company, 'p'))).toBe(day)
})

test('times make hours, and the beginning of a cost centre is enough', () => {
  // The day that one field gives is what the next field starts from, so the order of the pairs
  // matters.
  const typed = (before: TimesheetDay | undefined, ...fields: [Parameters<typeof typeField>[2], string][]) =>
    fields.reduce((day, [field, text]) => typeField(company, day, field, text), before)
  // From 8:00 to 18:10 less an hour's break is 9 h 10 min, expected as 9.25 hours: 8 and 1.25
  // overtime.
  expect(typed(undefined, ['in', '8'], ['out', '1810'])).toMatchObject({
    s: 'P',
    in: '08:00',
    out: '18:10',
    h: 8,
    ot: 1.25,
  })
  // The end lies before the beginning, so the shift runs past midnight: 8 hours less the break
  // make 7.
  expect(typed(undefined, ['in', '22:00'], ['out', '6'])).toMatchObject({ h: 7, ot: 0 })
  const away = typed(undefined, ['in', '8'], ['out', '17'], ['s', 'a'])
  expect(away).toMatchObject({ s: 'A', h: 0, in: undefined })
  expect(typed(away, ['proj', 'head'])).toMatchObject({ s: 'A', proj: 'Head office' })
  expect(typed(undefined, ['ot', '2'])).toMatchObject({ s: 'P', h: 8, ot: 2 })
  expect(() => typed(undefined, ['in', '25:00'])).toThrow('is no time')
  expect(() => typed(away, ['ot', '2'])).toThrow('Overtime only')
})
