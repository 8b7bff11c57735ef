/*
 * Checks which dates are closed to whom, and which reason is told when several rules hold. The
 * clock stands still on 10 January 2025, because two of the rules count from today. Tests without
 * a sign-in meet only the rules that bind everybody.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../company'
import { freshState } from '../sample/sample'
import { chooseMeta, openStore } from '../store'
import { signInAs } from './access'
import { despiteLimits, locked, lockMsg } from './lock'
import { rolePreset } from './roles'
import type { User } from './users'

const sales: User = { id: 'u1', name: 'Huda', role: 'Sales', pw: '', perms: {}, rights: {}, cos: [] }
/**
 * The Sales preset replaces the empty boxes above, and the fields given replace the preset's
 * whole: `rights: { backdate: 1 }` leaves no other right of his own.
 */
const signIn = (user: Partial<User>) => {
  chooseMeta({ login: true, users: [{ ...sales, ...rolePreset('Sales'), ...user }] })
  signInAs('u1')
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2025, 0, 10, 9) })
  openStore(freshState())
})
afterEach(() => {
  signInAs('')
  vi.useRealTimers()
})

test('the lock date closes its own day, unless the switch is off', () => {
  const company = newCompany({ settings: { lockDate: '2024-12-31' } })
  const open = newCompany({ settings: { lockDate: '2024-12-31', features: { lock: false } } })
  expect([locked(company, '2024-12-31'), locked(company, '2025-01-01')]).toEqual([true, false])
  // A record without a date is never locked.
  expect([locked(company, ''), locked(company, undefined), locked(open, '2024-12-31')]).toEqual([false, false, false])
})

test('a closed period is closed for everybody, also without the switch for the lock date', () => {
  const company = newCompany({
    settings: { closedTo: '2024-11-30', lockDate: '2024-12-31', features: { lock: false } },
  })
  expect([locked(company, '2024-11-30'), locked(company, '2024-12-01')]).toEqual([true, false])
  expect(lockMsg(company, '2024-11-05')).toBe(
    '05 Nov 2024 is in a closed period (closed up to 30 Nov 2024). Reopen it in Accounting → Period close.',
  )
  // With 0 days back, his own limit would refuse both dates. `despiteLimits` skips that personal
  // rule, so only the closed period still stops the first.
  signIn({ backDays: 0 })
  expect(['2024-11-30', '2024-12-01'].map(day => despiteLimits(() => locked(company, day)))).toEqual([true, false])
})

test('users without the right to old dates go back as far as they may', () => {
  const company = newCompany({ settings: { lockDate: '2024-12-31' } })
  // Missing or empty means three days, so 10 January gives the 7th; 0 means today only, and digits
  // in a text count as a number.
  const cases: [days: User['backDays'], earliest: string, before: string][] = [
    [undefined, '2025-01-07', '2025-01-06'],
    ['', '2025-01-07', '2025-01-06'],
    [0, '2025-01-10', '2025-01-09'],
    ['1', '2025-01-09', '2025-01-08'],
  ]
  for (const [backDays, earliest, before] of cases) {
    signIn({ backDays })
    expect([backDays, locked(company, earliest), locked(company, before)]).toEqual([backDays, false, true])
  }
  // The user of the last case is still signed in, with one day back.
  expect(lockMsg(company, '2025-01-08')).toBe(
    'Your user can only enter or change dates from 09 Jan 2025. Ask an Admin.',
  )
  // Both the lock date and his own limit refuse this day; the lock date stands earlier in the
  // list, so its text is told.
  expect(lockMsg(company, '2024-12-31')).toMatch('Books are locked up to 31 Dec 2024. Change the lock date')
  signIn({ rights: { backdate: 1 } })
  expect(locked(company, '2025-01-01')).toBe(false)
})

test('locked every night, earlier days are the Admin’s alone', () => {
  const company = newCompany({})
  // The right to old dates rules out his own limit, so only the nightly lock can refuse here.
  signIn({ rights: { backdate: 1 } })
  chooseMeta({ dailyLock: true })
  expect([locked(company, '2025-01-10'), lockMsg(company, '2025-01-09')]).toEqual([
    false,
    'Entries before today are locked after midnight. Ask the Admin.',
  ])
  signIn({ role: 'Admin' })
  expect(locked(company, '2025-01-09')).toBe(false)
})
