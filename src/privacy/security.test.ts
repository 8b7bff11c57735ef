/*
 * Tests security alerts, new devices, late breaches and the texts about data processing. The clock
 * stands still at noon on 2026-03-04, and log entries made by line fall on the day before, so
 * limits in hours and days can be checked exactly. Most tests open a store around a fresh company
 * first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import type { AuditEntry } from '../core/audit'
import { newCompany } from '../core/company'
import { choose, put } from '../core/records/records'
import { openStore, ST, storeWith } from '../core/store'
import { noteDevice, secAck, secAlerts } from './alerts'
import { breachLate, newIncident, storeIncident } from './incidents'
import { csvOf, privacyNotice, ropaDefault } from './processing'

// Replaces Date alone, so timers and promises go on as usual.
beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }).setSystemTime('2026-03-04T12:00:00'))
// Gives back the real clock and clears the user, so that no test inherits them from the one
// before.
afterEach(() => {
  vi.useRealTimers()
  signInAs('')
})

/**
 * The time has no zone and is therefore local, matching toTimeString in the alerts test. The id is
 * made of time and action, so two entries alike in both would share it.
 */
const line = (time: string, action: string, detail = 'Huda', user = 'Huda'): AuditEntry => ({
  id: `${time}${action}`,
  t: new Date(`2026-03-03T${time}:00`).toISOString(),
  user,
  action,
  detail,
})

// Columns are the name, the action logged, its times and the times of the alerts expected. From
// 10:00 to 10:14 is 14 minutes and gives an alert at the third try; from 10:00 to 10:16 is 16 and
// gives none. The night row expects the later alert first.
test.each<[string, string, string[], string[]]>([
  ['three within a quarter of an hour', 'Wrong password', ['10:00', '10:07', '10:14'], ['10:14']],
  ['three in a longer time', 'Wrong password', ['10:00', '10:10', '10:16'], []],
  ['six are one alert', 'Wrong password', ['10:00', '10:01', '10:02', '10:03', '10:04', '10:05'], ['10:02']],
  ['at night', 'Logged in', ['04:59', '05:00', '22:59', '23:00'], ['23:00', '04:59']],
  ['elsewhere', 'Signed in on a new device', ['12:00'], ['12:00']],
])('alerts: %s', (_, action, times, alerts) => {
  const company = newCompany({ audit: times.map(time => line(time, action)) })
  openStore(storeWith(company))
  expect(secAlerts(company).map(({ t }) => new Date(t).toTimeString().slice(0, 5))).toEqual(alerts)
  // Once acknowledged, the same entries must raise nothing more.
  secAck(company)
  expect(secAlerts(company)).toEqual([])
})

test('who tries passwords again after a review is noticed again', () => {
  const tried = (...times: string[]) => times.map(time => line(time, 'Wrong password'))
  const company = newCompany({ audit: tried('10:00', '10:01', '10:02') })
  openStore(storeWith(company))
  // Falls between the two groups of tries. The two at 10:06 and 10:07 are too few by themselves,
  // and the earlier three must not be added to them; the one at 10:08 makes three.
  choose(company, { secAck: new Date('2026-03-03T10:05:00').toISOString() })
  put(company, 'audit', tried('10:06', '10:07'))
  expect(secAlerts(company)).toEqual([])
  put(company, 'audit', tried('10:08'))
  expect(secAlerts(company)).toMatchObject([{ kind: 'Repeated wrong passwords', who: 'Huda' }])
})

test('a sign-in at another computer is noted, the first one of a user is not', () => {
  const company = newCompany({})
  openStore(storeWith(company))
  const news = () => company.audit.map(({ action, detail }) => `${action} ${detail}`)
  const user = { id: 'u1' } as never
  const at = (devId: string) => {
    // Swaps the device id within the shared ST and keeps the rest of meta.
    Object.assign(ST, { meta: { ...ST.meta, devId } })
    noteDevice(user)
  }
  // The first computer is silent, the second is noted, and going back to the first adds nothing,
  // which leaves one entry.
  for (const computer of ['aaaaaaaaaaaa', 'bbbbbbbbbbbb', 'aaaaaaaaaaaa']) at(computer)
  expect(news()).toEqual(['Signed in on a new device QL-bbbb-bbbb-bbbb'])
})

test('a breach is late from the third day on, unless it endangers nobody', () => {
  const breach = { ...newIncident(), personal: true, found: '2026-03-01', title: 'Laptop stolen' }
  expect(breachLate(breach)).toBe(true)
  // Each change alone is enough to make the breach not late; found on 2026-03-02 it is only two
  // days old.
  for (const other of [{ found: '2026-03-02' }, { risk: 'low' }, { personal: false }, { authority: '2026-03-02' }])
    expect(breachLate({ ...breach, ...(other as object) })).toBe(false)
  // A title of blanks counts as empty.
  expect(() => storeIncident(newCompany({}), { ...breach, title: ' ' })).toThrow('Describe what happened')
})

test('what is done with personal data, in a table and in words', () => {
  const company = newCompany({ settings: { name: 'Amal' } })
  openStore(storeWith(company))
  expect(ropaDefault(company).map(({ keep }) => keep)).toEqual([
    '7 years after the last entry',
    '7 years after leaving',
    '2 years without activity',
  ])
  const notice = privacyNotice(company)
  expect(notice).toMatch(/^Privacy notice – Amal\n\n.*\[your e-mail\]\./s)
  // No cloud link, reader, carrier or own provider exists here, so the whole line is left out.
  expect(notice).not.toContain('Service providers')
  expect(
    csvOf([
      ['A', 'B'],
      ['a "b"', 'c'],
    ]),
  ).toBe('\uFEFF"A","B"\r\n"a ""b""","c"')
})
