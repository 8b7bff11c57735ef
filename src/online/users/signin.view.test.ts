/*
 * Tests signing out after idle time, signing in while the server can't be reached, and approving
 * an account request. The modules are installed once for all tests, while the store and the
 * signed-in Admin are made anew before each. Actions are run by their names, and the results are
 * read from the store, the company's audit and the open dialog.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { currentUser, signInAs } from '../../core/access/access'
import { pwHash } from '../../core/access/passwords'
import { userSignedOut, verifyPassword } from '../../core/access/signin'
import { newUser } from '../../core/access/users'
import { JOBS } from '../../core/jobs'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore, ST } from '../../core/store'
import { CO } from '../../core/ui/state'
import { run } from '../../core/ui/testing'
import { install } from '../../modules'
import { CS, keepSession, keptSession, setCloud, setTok } from '../link/link'

// Once for all tests: `install` pushes to shared lists, and a second run would add its entries
// twice.
beforeAll(install)
beforeEach(() => {
  openStore(freshState())
  chooseMeta({ login: true, users: [{ ...newUser('Admin'), id: 'boss', name: 'Amina' }] })
  signInAs('boss')
  keepSession('boss')
})

const wait = () => new Promise(goOn => setTimeout(goOn, 20))
/**
 * Runs the idle job at once instead of waiting for its turn.
 */
const look = () => JOBS.find(({ key }) => key === 'idle')?.run()

test('whoever leaves the computer alone is signed out, and nothing of his stays open', async () => {
  await run('setIdle', '')
  expect(ST.meta.idleMin).toBe(30)
  let left = 0
  userSignedOut.push(() => left++)
  // After 20 ms none of these may sign out: undefined counts as 30 minutes, 0 as never, and 1 is
  // 60,000 ms.
  for (const idleMin of [undefined, 0, 1]) {
    chooseMeta({ idleMin })
    await wait()
    await look()
    expect(currentUser()?.id).toBe('boss')
  }
  // 0.0001 minutes are 6 ms, less than the 20 ms waited.
  chooseMeta({ idleMin: 0.0001 })
  await wait()
  await look()
  expect([currentUser(), left, keptSession(), CO().audit.at(-1)?.action]).toEqual([
    undefined,
    1,
    undefined,
    'Auto log-out',
  ])
})

test('whoever signs in without the server goes on in nobody else’s name there', async () => {
  globalThis.fetch = () => Promise.reject(new TypeError('fetch failed'))
  setCloud({ url: 'https://firm.test', key: 'anon', cid: 'firm', on: true })
  // A token left by somebody else must be gone after an offline sign-in, or Sara would act under
  // it.
  setTok('somebody else’s')
  const user = { ...newUser('Sales'), name: 'Sara', pw: await pwHash('blue camel 7') }
  expect([await verifyPassword(user, 'blue camel 7'), CS.token]).toEqual(['offline', null])
  setCloud()
})

test('an Admin gives those a role who asked for an account', async () => {
  // Without `perms`, so the boxes come from the role's preset.
  const asked = { id: 'u2', name: 'Nadia', role: 'Viewer', pw: 'x', off: true, pending: true, note: 'Driver' }
  chooseMeta({ users: [...ST.meta.users, asked] })
  await run('approveUser', 'u2')
  expect(document.querySelector('dialog .note')?.textContent).toContain('asked for an account: “Driver”')
  await run('setRole', 'Sales')
  await run('saveUser')
  expect(ST.meta.users[1]).toMatchObject({
    pending: false,
    off: false,
    role: 'Sales',
    pw: 'x',
    perms: { sales: 'edit' },
  })
  expect(CO().audit.at(-1)).toMatchObject({ action: 'Account approved', detail: 'Nadia · Sales' })
})
