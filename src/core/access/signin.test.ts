/*
 * Signs users in and out against a fresh store and reads the outcome from the returned message,
 * the current user, LOGIN_FAILS and the audit lines. The clock is faked, so pauses pass at once
 * and times can be compared exactly. Several tests start a sign-in without awaiting it and change
 * the store meanwhile, which exercises the checks that signIn repeats after the password was
 * verified.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyCo } from '../company'
import { freshState } from '../sample/sample'
import { chooseMeta, openStore, ST } from '../store'
import { currentUser, Refusal, signInAs } from './access'
import { hashPw } from './passwords'
import { LOGIN_FAILS, signIn, signOut, switchLogin, verifyPassword } from './signin'
import { newUser, type User } from './users'

const PASSWORD = 'blue camel 7'
const huda = (more: Partial<User> = {}): User => ({
  ...newUser('Sales'),
  id: 'huda',
  name: 'Huda',
  pw: hashPw(PASSWORD),
  ...more,
})
const company = () => ST.cos[ST.meta.current] ?? emptyCo('')
const stored = () => ST.meta.users[0]
/**
 * Gives the message of a refusal, but undefined both for a success and for a silent return;
 * currentUser() tells those two apart.
 */
const tryWith = (password: string) => signIn(company(), 'huda', password).catch((error: Error) => error.message)

beforeEach(() => {
  // Pauses are measured with performance.now(), so faking Date alone would not move them. Other
  // timers stay real.
  vi.useFakeTimers({ now: new Date(2026, 0, 10, 9), toFake: ['Date', 'performance'] })
  openStore(freshState())
  chooseMeta({ login: true, users: [huda(), { ...newUser('Admin'), id: 'boss', name: 'Nadia' }] })
})
afterEach(() => {
  signInAs('')
  // The map belongs to the module, not to the store, so openStore leaves it as it is and counts
  // would reach the next test.
  LOGIN_FAILS.clear()
  vi.useRealTimers()
})

test('five wrong passwords make a user wait, also when all are tried at once', async () => {
  // All seven pass the first demandTry, as nothing has failed yet. The second one, after
  // verifying, stops whoever comes after the fifth failure, even with the right password.
  const guesses = ['a', 'b', 'c', 'd', 'e', 'f', PASSWORD].map(tryWith)
  const answers = await Promise.all(guesses)
  expect(answers.filter(answer => answer === 'Wrong password')).toHaveLength(5)
  expect([answers[5], currentUser()]).toEqual(['Too many wrong tries. Wait 60 seconds.', undefined])
  // 60,000 - 58,500 leaves 1,500 ms, which is rounded up to 2 seconds.
  vi.advanceTimersByTime(58_500)
  expect(await tryWith(PASSWORD)).toBe('Too many wrong tries. Wait 2 seconds.')
  vi.advanceTimersByTime(1_500)
  // The pause set the count back to 0, so four more failures stay below five, and the right
  // password then removes the entry.
  for (const guess of ['a', 'b', 'c', 'd']) expect(await tryWith(guess)).toBe('Wrong password')
  await tryWith(PASSWORD)
  expect([currentUser()?.name, LOGIN_FAILS.size]).toEqual(['Huda', 0])
  expect(
    company()
      .audit.slice(-2)
      .map(({ user, action, detail }) => [user, action, detail]),
  ).toEqual([
    ['—', 'Wrong password', 'Huda'],
    ['Huda', 'Logged in', 'Huda'],
  ])
})

test('signing in renews an old hash, and marks a weak password', async () => {
  await tryWith(PASSWORD)
  expect(stored()).toMatchObject({ pw: expect.stringMatching(/^pbkdf2\$600000\$/), mustChange: false })
  expect(stored()?.last).toBe(new Date().toISOString())
  // Signing out also clears the way for the next try: signIn returns without a word while somebody
  // is signed in.
  signOut(company())
  expect(company().audit.at(-1)).toMatchObject({ user: 'Huda', action: 'Logged out' })
  chooseMeta({ users: [huda({ pw: hashPw('1234') })] })
  await tryWith('1234')
  expect([currentUser()?.name, stored()?.mustChange]).toEqual(['Huda', true])
})

test('who comes in and who does not', async () => {
  chooseMeta({ users: [huda({ off: true })] })
  expect(await tryWith(PASSWORD)).toBe('This user is blocked. Ask an Admin.')
  await signIn(company(), 'gone', PASSWORD)
  chooseMeta({ users: [huda()] })
  // An Admin blocks her on another computer while her password is checked.
  const trying = tryWith(PASSWORD)
  chooseMeta({ users: [huda({ off: true })] })
  expect(await trying).toBe('This user is blocked. Ask an Admin.')
  chooseMeta({ users: [huda()] })
  const late = tryWith(PASSWORD)
  chooseMeta({ users: [] })
  expect([await late, currentUser()]).toEqual([undefined, undefined])
  chooseMeta({ users: [huda()] })
  // Passwords other than these two go on to the inner check, which the sign-ins after this still
  // need.
  verifyPassword.wrap(inner => async (user, password) => {
    if (password === 'offline') return 'offline'
    if (password === 'code') throw new Refusal('Wrong code')
    return inner(user, password)
  })
  // An error thrown by the check leaves signIn before countFailure, so a wrong code uses up no
  // try.
  expect([await tryWith('code'), LOGIN_FAILS.size, currentUser()]).toEqual(['Wrong code', 0, undefined])
  await tryWith('offline')
  expect(currentUser()?.name).toBe('Huda')
})

test('the line of a sign-in stands in a company that the user may open', async () => {
  ST.cos.two = emptyCo('Second')
  // She may not open the current company, so firstCompany passes over it and finds "two".
  chooseMeta({ companies: [...ST.meta.companies, { id: 'two', name: 'Second' }], users: [huda({ cos: ['two'] })] })
  await tryWith(PASSWORD)
  expect([company().audit.length, ST.cos.two.audit.length]).toEqual([0, 1])
})

test('only an Admin decides that nobody has to sign in', () => {
  signInAs('huda')
  expect(() => switchLogin(company(), false)).toThrow('Only an Admin can switch login off')
  signInAs('boss')
  switchLogin(company(), false)
  expect([ST.meta.login, currentUser()]).toEqual([false, undefined])
  // With nobody signed in, switching login on signs in the first active Admin, hence Nadia in the
  // second line.
  signInAs('')
  switchLogin(company(), true)
  expect(company().audit.map(({ user, action }) => [user, action])).toEqual([
    ['Nadia', 'Login off'],
    ['Nadia', 'Login on'],
  ])
  chooseMeta({ login: false, users: [huda()] })
  expect(() => switchLogin(company(), true)).toThrow('Create an Admin first')
})
