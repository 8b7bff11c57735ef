/*
 * Runs backup and restore against a fake desktop host that keeps saved files in memory, so that a
 * file made by download can go straight back into restore. The tests follow that round trip plain
 * and encrypted, then saves and safety copies that fail, then who may do what, and last the texts
 * of the cards. Before each test the store is fresh, the Admin u0 is signed in and the data tab of
 * the settings is drawn.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import type { BackupInfo, DesktopBridge } from '../../core/host'
import { put } from '../../core/records/records'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore, ST } from '../../core/store'
import { A } from '../../core/ui/actions'
import { closeAllModals, openDialogs } from '../../core/ui/dialogs'
import { render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said } from '../../core/ui/testing'
import { install } from '../../modules'
import { ageText } from './copies.view'

const text = (css: string) => document.querySelector(css)?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
const title = () => openDialogs().at(-1)?.title

const HOUR = 3_600_000
const copy = (name: string, time = 0) => ({ name: `backup-2026-01-31-09-05-07${name}.json`, size: 46_123_456, time })
const info: BackupInfo = {
  dir: '/data/backups',
  list: ['', '-hourly', '-daily', '-manual', '-before-restore', '-before-encryption-change'].map(tag => copy(tag)),
  mirror: '',
  mirrorOk: 0,
  mirrorErr: '',
  last: Date.now() - 95 * 60_000,
  sealed: true,
  shared: true,
}

/** A host that takes the files it gets. */
const files = new Map<string, Uint8Array<ArrayBuffer>>()
/**
 * The paths and names that these methods answer stand for success. Tests swap in an empty string
 * for one call to play a save that didn't happen.
 */
const host = {
  dataPath: async () => '/data/quarlo-data.json',
  backupInfo: async () => info,
  encryption: async () => ({ on: false, sealed: false, available: false, backend: 'basic_text', custom: false }),
  safetyCopy: vi.fn(async (_restored: string) => '/data/backups/safe.json'),
  saveFile: vi.fn(async (name: string, bytes: Uint8Array) => {
    files.set(name, new Uint8Array(bytes))
    return name
  }),
  restoreBackup: vi.fn(async () => true),
} satisfies Partial<DesktopBridge>

beforeAll(install)
beforeEach(() => {
  // The host is shared by all tests, so its calls are forgotten here: some tests check exact
  // calls, or that there were none.
  vi.clearAllMocks()
  vi.stubGlobal('desktop', host)
  closeAllModals()
  openStore(freshState())
  const users = ['Admin', 'Sales'].map((role, i) => ({ ...newUser(role), id: `u${i}`, name: role }))
  chooseMeta({ login: true, users, devId: '0123456789AB' })
  signInAs('u0')
  S.view = 'set'
  S.setTab = 'data'
  render()
})
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * Fills in the backup dialog as a user would. If nothing was saved, the file that comes back is
 * empty and has no name. The map is cleared each time, so an earlier file can't be taken for the
 * new one.
 */
async function download(password = '', again = password) {
  await run('backup')
  await run('backupPwSet', 'password', password)
  await run('backupPwSet', 'again', again)
  await run('backupGo')
  const [name, bytes] = [...files].at(-1) ?? []
  files.clear()
  return new File(bytes ? [bytes] : [], name ?? '')
}

/** Chooses a file, and answers the question that follows. */
async function restore(file: File, yes = true) {
  // Not awaited yet: the action goes on only after the question is answered below, so waiting here
  // would never end.
  const restoring = run('restore', [file])
  await expect.poll(() => title()).toBe('Please confirm')
  render()
  const question = text('dialog .in')
  await run('closeModal', yes)
  await restoring
  return question
}

test('what was backed up comes back, and what came later is kept apart before', async () => {
  const customers = CO().customers.length
  const file = await download()
  expect(file.name).toMatch(/^quarlo-backup-\d{4}-\d\d-\d\d\.json$/)
  expect([said(), CO().audit.at(-1)?.detail]).toEqual(['Backup downloaded', 'plain'])

  put(CO(), 'customers', { id: 'later', name: 'Later' })
  // The device gets another id after the backup, to show that a restore keeps the id of the device
  // it runs on and not the one in the file.
  chooseMeta({ devId: 'BA9876543210' })
  expect(await restore(file, false)).toMatch(/^Replace ALL .* 1 company, \d+ records and 2 user/)
  expect([host.safetyCopy.mock.calls.length, CO().customers.length]).toEqual([0, customers + 1])
  // It says whose work is replaced, and its own file stays beside the safety copy.
  expect(await restore(file)).toContain('everybody’s work is replaced')
  // Only the restore that was agreed to made a safety copy, and the later customer is gone.
  expect([host.safetyCopy.mock.calls, CO().customers.length]).toEqual([[[file.name]], customers])
  // The entry about the download isn't in the log any more: the file was written before that entry
  // was.
  expect([ST.meta.devId, CO().audit.map(({ action }) => action)]).toEqual(['BA9876543210', ['Backup restored']])
})

test('an encrypted backup asks for its password until it is right', async () => {
  // A refused password leaves the dialog open, so each attempt is closed before the next begins.
  await download('correct', 'correct horse')
  expect(said()).toBe('The two passwords are different')
  closeAllModals()
  await download('horse')
  expect(said()).toBe('Backup password: 8+ characters')
  closeAllModals()
  const file = await download('correct horse')
  expect(file.name).toMatch(/\.encrypted\.json$/)

  const restoring = run('restore', [file])
  await expect.poll(() => title()).toBe('Encrypted backup')
  // The wrong password doesn't end the restore: the same dialog stays, and the second try goes on
  // with the file already chosen.
  await run('unlockSet', 'password', 'battery staple')
  await run('restoreUnlock')
  expect([said(), title()]).toEqual(['Wrong backup password (or the file is damaged)', 'Encrypted backup'])
  await run('unlockSet', 'password', 'correct horse')
  await run('restoreUnlock')
  await expect.poll(() => title()).toBe('Please confirm')
  await run('closeModal', true)
  await restoring
  expect(said()).toMatch(/^Backup restored – \d+ records$/)
})

test('nothing counts as saved or restored that wasn’t', async () => {
  // An empty name means that no file was saved, so the time of the last backup must stay unset.
  host.saveFile.mockResolvedValueOnce('')
  await download()
  expect(ST.meta.lastBackup).toBeUndefined()

  const file = await download()
  const before = ST
  // Without a safety copy the restore has to stop before it replaces anything, even though the
  // user said yes.
  host.safetyCopy.mockResolvedValueOnce('')
  await restore(file)
  expect([said(), ST.cos]).toEqual([expect.stringContaining('Nothing was restored'), before.cos])
  await run('restore', [new File(['{'], 'a.json')])
  expect(said()).toBe('That file is not a valid backup')
})

test('only an Admin restores, and not while the company server is linked', async () => {
  localStorage.setItem('ql-cloud', '{"on":true}')
  await run('restore', [new File([], '')])
  expect(said()).toContain('This device syncs with the company server')
  await run('bkRestore', 'x')
  expect(said()).toContain('Switch web-portal sync off')
  localStorage.clear()
  signInAs('u1')
  // There are three levels: some actions are for Admins only, some also for users who may see
  // everything, and the last group needs just somebody signed in. Actions are called directly,
  // since they throw at once. A name that doesn't exist throws nothing, and so fails the test,
  // too.
  for (const key of ['restore', 'restoreUnlock', 'bkRestore', 'bkMirror', 'encSet'])
    expect(() => A[key]?.([] as never)).toThrow('Only')
  for (const key of ['backup', 'backupGo', 'openFolder', 'chooseFolder'])
    expect(() => A[key]?.()).toThrow('only for Admins and users who may see everything')
  signInAs('')
  for (const key of ['restore', 'backup', 'bkNow', 'chooseFolder'])
    expect(() => A[key]?.([] as never)).toThrow('Log in')
  expect(host.restoreBackup).not.toHaveBeenCalled()
})

test('the cards tell where the data and its copies are', async () => {
  // The host answers later, so the page is drawn again until its answer is there. The last copy is
  // 95 minutes old, which rounds to 2 hours.
  await vi.waitFor(() => {
    render()
    expect(text('#copies')).toContain('/data/backups Last copy 2 hours ago · 6 copies kept')
  })
  expect(text('#copies')).toContain('open only on this computer')
  expect(text('#dataFolder')).toContain('/data/quarlo-data.json')
  expect(text('#encryption')).toContain('Linux without a keyring')
  const kinds = [...document.querySelectorAll('#copies td:nth-child(2)')].map(({ textContent }) => textContent)
  const others = ['Made by hand', 'Before a restore', 'Before encryption change']
  // The kind is read from the end of the file name; a name with nothing after its time was made on
  // close.
  expect(kinds).toEqual(['On close', 'Hourly', 'Daily (start)', ...others])
  // For 0 the time itself is 0, which reads as never. One hour is still told in minutes, 1.6 hours
  // round to 2, and 49 hours are told in days.
  const ages = [0, 1, 1.6, 47, 49].map(hours => ageText(hours && Date.now() - hours * HOUR))
  expect(ages).toEqual(['never', '60 minutes ago', '2 hours ago', '47 hours ago', '2 days ago'])
})
