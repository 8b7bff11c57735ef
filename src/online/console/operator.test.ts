/*
 * Checks how an operator signs in, how the session ends and how layouts reach a company's
 * computers, against one server started for these tests. The tests also change its database
 * directly, to make codes reusable and to drop sessions. Server, operator and the module's single
 * session are shared, and each test that needs a session signs in for itself through signIn. The
 * second test has the server from keepServer, the third from the company computer it runs on.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { newCompany } from '../../core/company'
import { storeWith } from '../../core/store'
import { layFor, savedLayouts, wholeLayout } from '../../printing/designed/layout'
import { startServer } from '../server/testing'
import { waitingChanges, watchChanges } from '../sync/state'
import { another, at, connectTo, foundBy, synced, URL } from '../sync/testing'
import { saveLayout } from './layouts'
import { devCompanies, devServer, devSession, devSignin, devSignout, keepServer, readServer } from './operator'

const server = await startServer()
connectTo(server)
afterAll(() => server.stop())
afterEach(() => void vi.useRealTimers())

await server.db.query(`select ql.add_operator('Dev', 'a very long password')`)

async function signIn() {
  // Two sign-ins within the same 30 seconds compute the same code, so the mark of the used one is
  // reset first.
  await server.db.query('update ql.operators set mfa_used = 0')
  const { rows } = await server.db.query<{ code: string }>(
    'select ql.totp(mfa, floor(extract(epoch from clock_timestamp()) / 30)::bigint) as code from ql.operators',
  )
  // One operator exists, so the first row is his. The code is typed in two groups, like 123 456,
  // since devSignin ignores spaces when it counts the digits.
  const code = rows[0]?.code ?? ''
  await devSignin('Dev', 'a very long password', `${code.slice(0, 3)} ${code.slice(3)}`)
}

/**
 * Each character stands three times so that one of them ends a three-byte group, whatever the
 * length of the role. There a question mark is encoded as a slash, which becomes an underscore
 * here, and roleIn has to turn it back to read the role.
 */
const token = (role: string) => `a.${btoa(JSON.stringify({ role, s: '~~~>>>???' })).replaceAll('/', '_')}.c`

test.each([
  ['https://firm.test//', ' key ', { url: 'https://firm.test', key: 'key' }],
  ['https://firm.test', token('anon'), { url: 'https://firm.test', key: token('anon') }],
  ['http://firm.test', 'key', 'must look like'],
  ['https://firm.test:81', 'key', 'must look like'],
  ['https://firm.test/rest', 'key', 'must look like'],
  ['https://firm.test', ' ', 'Paste'],
  ['https://firm.test', 'SB_Secret_1', 'SECRET'],
  ['https://firm.test', token('service_role'), 'SECRET'],
])('of the server %s with the key %s', (url, key, read) => {
  if (typeof read === 'string') expect(() => readServer(url, key)).toThrow(read)
  else expect(readServer(url, key)).toEqual(read)
})

test('an operator works for 29 minutes, and only where he signed in', async () => {
  await expect(signIn()).rejects.toThrow('needs the Quarlo server')
  keepServer({ url: URL, key: 'anon' })
  await expect(devSignin('Dev', 'x', '12 34')).rejects.toThrow('6-digit')
  await signIn()
  await devCompanies()
  // Only Date is faked, so timers that the calls may need go on. A session ends at exactly 29
  // minutes, as devSession wants the end to be later than now.
  vi.useFakeTimers({ now: Date.now() + 29 * 60_000, toFake: ['Date'] })
  await expect(devCompanies()).rejects.toThrow('session expired')
  vi.useRealTimers()
  // Back in real time the session here still counts, so this refusal comes from the server, and
  // devRPC forgets the session because of its text.
  await server.db.query('delete from ql.operator_sessions')
  await expect(devCompanies()).rejects.toThrow('session expired')
  expect(devSession()).toBeUndefined()
  keepServer()
  expect(devServer()).toBeUndefined()
})

test('layouts count once the server has them, for all computers of a company that it knows', async () => {
  watchChanges()
  const here = await foundBy(storeWith(newCompany({})), 'firm')
  const there = another(here)
  const bill = wholeLayout({ title: 'Bill' })
  await synced(here)
  await at(here, signIn)
  await at({ ...here, cid: 'other' }, async () => {
    await expect(saveLayout('*', bill)).rejects.toThrow('this company is not on the server')
    expect(savedLayouts()).toEqual({})
  })
  // What the other computer doesn't know yet stays.
  await at(there, () => saveLayout('QT', wholeLayout({ title: 'Offer' })))
  // Saving the bill gives TI its title, and saving nothing takes that away again. QT keeps its
  // offer both times, because saveLayout starts from the layouts the server has.
  for (const layout of [bill, undefined]) {
    await at(here, () => saveLayout('*', layout))
    for (const device of [here, there]) {
      await synced(device)
      expect(await at(device, () => ['TI', 'QT'].map(type => layFor(type)?.title))).toEqual([layout?.title, 'Offer'])
      // Layouts are set quietly on each computer, so none of them has a change to send.
      expect(await at(device, () => waitingChanges())).toHaveLength(0)
    }
  }
  await devSignout()
  await expect(saveLayout('*', bill)).rejects.toThrow('session expired')
})
