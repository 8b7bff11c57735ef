import { copyFileSync, cpSync, mkdirSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'

const ERRORS = ['EIO', 'EBUSY', 'EACCES', 'ENOSPC'] as const
/** A call may also be done, but nobody hears of it; or the program is killed then, or the drive of the data is gone. */
const ENDS = ['unanswered', 'killed', 'gone'] as const
type Fault = (typeof ERRORS | typeof ENDS)[number]

/** What changes nothing on the disk. */
const READS = ['stat', 'realpath', 'readdir', 'open', 'readFile', 'read', 'close']

const disk = vi.hoisted(() => ({
  calls: [] as string[],
  /** The call that fails, and how. */
  at: 0,
  fault: undefined as Fault | undefined,
  killed: undefined as (() => void) | undefined,
  /** Until an hourly copy is deleted, there is no room for the data file. */
  isFull: false,
  isDead: false,
  open: new Set<FileHandle>(),
  /** Folders in which a power cut may undo the last change of a name. */
  loose: new Set<string>(),
}))

async function call<Result>(name: string, path: string, run: () => Promise<Result>): Promise<Result> {
  if (disk.isDead) return new Promise(() => {})
  disk.calls.push(`${name} ${path}`)
  // The settings are on another drive.
  const isGone = disk.fault === 'gone' && disk.at > 0 && disk.calls.length > disk.at && !path.includes('.config')
  const noRoom = disk.isFull && name === 'writeFile' && path.includes('quarlo-data.json') && 'ENOSPC'
  const fault = ((disk.calls.length === disk.at || isGone) && disk.fault) || noRoom
  // Reading needs no room.
  if (!fault || (fault === 'ENOSPC' && READS.includes(name))) {
    if (name === 'rm' && path.includes('-hourly')) disk.isFull = false
    return run()
  }
  const writes = name === 'writeFile' || name === 'copyFile'
  if (name === 'close' || (!isGone && (writes || ENDS.includes(fault as never)))) await run()
  if (writes && !isGone) truncateSync(path, 20)
  if (fault === 'killed') {
    disk.isDead = true
    disk.killed?.()
    return new Promise(() => {})
  }
  const code = ENDS.includes(fault as never) ? 'EIO' : fault
  throw Object.assign(new Error(`${code}: ${name} ${path}`), { code, syscall: name })
}

vi.mock('node:fs/promises', async original => {
  const real = await original<typeof import('node:fs/promises')>()
  const watch =
    (name: string, run: (...args: string[]) => Promise<unknown>) =>
    (...args: string[]) =>
      call(name, args[name === 'copyFile' || name === 'rename' ? 1 : 0] as string, async () => {
        const result = await run(...args)
        if (name === 'rename') disk.loose.add(dirname(args[1] as string))
        if (name === 'mkdir' && result) disk.loose.add(dirname(result as string))
        return name === 'open' ? watchFile(result as FileHandle, args[0] as string) : result
      })
  return Object.fromEntries(
    Object.entries(real).map(([name, run]) => [name, typeof run === 'function' ? watch(name, run as never) : run]),
  )
})

function watchFile(file: FileHandle, path: string) {
  disk.open.add(file)
  return {
    read: (part: Buffer) => call('read', path, () => file.read(part)),
    sync: () => call('sync', path, async () => disk.loose.delete(path)),
    close() {
      disk.open.delete(file)
      return call('close', path, () => file.close())
    },
  }
}

/** What the user was told or asked, and the folder that he chooses. */
const user = vi.hoisted(() => ({ heard: [] as string[], folder: '', page: async () => {} }))
vi.mock('../dialogs/dialogs', () => ({
  async ask({ message }: { message: string }) {
    user.heard.push(message)
    return 0
  },
  tell: async (message: string, detail = '') => void user.heard.push(`${message}: ${detail}`),
  chooseFolder: async () => user.folder,
}))
vi.mock('../window/window', () => ({ leavePage: async () => true, loadPage: () => user.page() }))
vi.mock('./keystore', () => ({
  keyStoreName: async () => 'secret-service',
  keptSecret: async () => 'ab'.repeat(32),
  KeyStoreClosed: class extends Error {},
}))

const homes = mkdtempSync(join(tmpdir(), 'faults-'))
afterAll(() => rmSync(homes, { recursive: true }))
const home = join(homes, 'home')
process.env.HOME = home
user.folder = join(home, 'shared')

let minutes = 0
const now = performance.now.bind(performance)
vi.spyOn(performance, 'now').mockImplementation(() => now() + minutes * 60_000)
// Nobody waits for the disk here.
const later = setTimeout
vi.stubGlobal('setTimeout', (run: () => void, wait: number) => {
  if (wait < 1000) minutes += wait / 60_000
  return later(run, wait < 1000 ? 0 : wait)
})
vi.spyOn(console, 'error').mockImplementation(() => {})

/** Starts the program anew, on the disk as it is. */
async function start() {
  for (const file of disk.open) await file.close()
  disk.open.clear()
  disk.isDead = false
  vi.resetModules()
  const { save, newer, takeNewer } = await import('./saving')
  let number = 100
  const host = {
    ...(await import('../config')),
    ...(await import('./backups')),
    ...(await import('./datafile')),
    ...(await import('./datafolder')),
    ...(await import('./encryption')),
    ...(await import('./loading')),
    ...(await import('./restoring')),
    newer,
    takeNewer,
    save: (name: string) => save([++number], [[number, books(name)]]),
  }
  user.page = async () => void (await host.load().catch(() => {}))
  return host
}
type Host = Awaited<ReturnType<typeof start>>

const books = (name: string) => JSON.stringify({ meta: { companies: [{ id: 'a', name }] }, cos: { a: {} } })
const nameIn = (text: Buffer) => JSON.parse(text.toString()).meta.companies[0].name

interface Work {
  before?(host: Host): Promise<unknown>
  run(host: Host): Promise<unknown>
  /** Whose books are there afterwards; as before, if none are named. */
  name?: string
  /** What else has to be true when it was done, and only then. */
  isDone?(host: Host): Promise<boolean>
  /** It can be done once more with newer books. */
  again?: boolean
}

const WORKS: Record<string, Work> = {
  start: { run: host => host.load() },
  'start with damaged data': {
    async before(host) {
      await host.save('Bashir')
      await host.makeBackup()
      await host.save('Amal')
      await host.makeBackup('manual')
      truncateSync(await host.dataFile(), 20)
    },
    run: host => host.load(),
  },
  save: { run: host => host.save('Bashir'), name: 'Bashir' },
  'save in a folder that others use, too': {
    before: host => host.chooseDataFolder(),
    run: host => host.save('Bashir'),
    name: 'Bashir',
  },
  'save, and try again': {
    run: host =>
      host.save('Bashir').catch(() => {
        disk.at = 0
        return host.save('Bashir')
      }),
    name: 'Bashir',
  },
  'save on a full disk': {
    async before(host) {
      const copy = await host.makeBackup('hourly')
      for (const year of [2020, 2021]) copyFileSync(copy, copy.replace(/backup-\d+/, `backup-${year}`))
    },
    run(host) {
      disk.isFull = true
      return host.save('Bashir').finally(() => {
        disk.isFull = false
      })
    },
    name: 'Bashir',
  },
  'go on with what others saved': {
    async run(host) {
      writeFileSync(await host.dataFile(), `${books('Amal')}\n`)
      const take = async () => (await host.newer()).length > 0 && host.takeNewer().then(() => true)
      return take().catch(() => {
        disk.at = 0
        return take()
      })
    },
  },
  'change settings': {
    run: host => host.changeConfig({ inboxDir: 'inbox' }).then(() => true),
    isDone: async host => (await host.readConfig()).inboxDir === 'inbox',
  },
  encrypt: { run: host => host.encrypt(true), isDone: async host => (await host.encryption()).on },
  decrypt: {
    before: host => host.encrypt(true),
    run: host => host.encrypt(false),
    isDone: async host => !(await host.encryption()).on,
  },
  'back up': { run: host => host.makeBackup('manual') },
  'close after an hourly copy': {
    before: host => host.makeBackup('hourly'),
    run: host => host.backupAtEnd().then(() => true),
    isDone: async host => (await host.backupInfo()).list.length > 0,
  },
  restore: {
    async before(host) {
      await host.save('Bashir')
      await host.makeBackup()
      await host.save('Amal')
    },
    run: async host => host.restoreBackup((await host.backupInfo()).list[0]?.name ?? ''),
    name: 'Bashir',
  },
  'move to another folder': {
    run: host => host.chooseDataFolder(),
    isDone: async host => (await host.readConfig()).dataDir === user.folder,
    // What an interrupted one left there isn't taken for the books.
    again: true,
  },
}

test.each(Object.entries(WORKS))('whatever fails, the books are whole and the user knows: %s', async (key, work) => {
  const { before, run, name = 'Amal', isDone, again } = work
  const prepared = join(homes, key)
  rmSync(home, { recursive: true, force: true })
  mkdirSync(user.folder, { recursive: true })
  let host = await start()
  await host.load()
  await host.save('Amal')
  await host.changeConfig({ noInstall: true })
  await before?.(host)
  cpSync(home, prepared, { recursive: true, preserveTimestamps: true })

  /** Does the work with a fault, and answers the calls that it made. */
  async function suffer(fault?: Fault, at = 0) {
    rmSync(home, { recursive: true })
    cpSync(prepared, home, { recursive: true, preserveTimestamps: true })
    if (!key.startsWith('start')) await host.load()
    minutes += 2
    disk.loose.clear()
    user.heard = []
    const killed = new Promise<'killed'>(end => {
      disk.killed = () => end('killed')
    })
    Object.assign(disk, { calls: [], fault, at })
    const answer = await Promise.race([run(host).catch((error: Error) => error.message || 'failed'), killed])
    disk.at = 0
    const { loose } = disk
    const calls = [...disk.calls]
    const told = [answer, ...user.heard].join('\n')
    const done = typeof answer === 'string' ? answer.startsWith('/') : Boolean(answer)
    // The user was told that nobody knows.
    const isOpen = answer === 'killed' || told.includes('doesn’t confirm')
    const report = { fault: `${fault} at call ${at}: ${calls[at - 1]}`, told }
    expect(told).not.toContain('Somebody else')
    if (!isOpen) {
      // A folder that can't be opened is left to the drive, and a backup may fail beside other work.
      if (done && (fault === 'EIO' || fault === 'EBUSY'))
        expect({ ...report, loose: [...loose] }).toEqual({ ...report, loose: [] })
      if (isDone) expect({ ...report, done: await isDone(host) }).toEqual({ ...report, done })
    }
    if (answer === 'killed') host = await start()
    user.heard = []
    const found = nameIn(await host.load())
    // Nobody is asked what to do with books that are whole.
    const heard = key.startsWith('start') ? [] : user.heard
    const expected = isOpen ? expect.stringMatching(`^(Amal|${name})$`) : done ? name : 'Amal'
    expect({ ...report, found, heard }).toEqual({ ...report, found: expected, heard: [] })
    await host.save('Chand')
    if (again) await run(host)
    expect({ ...report, later: nameIn(await host.load()) }).toEqual({ ...report, later: 'Chand' })
    return calls
  }

  const calls = await suffer()
  for (const [before, call] of calls.entries()) {
    const name = call.split(' ')[0] as string
    // Most of them come again and again.
    if (READS.includes(name) && calls.indexOf(call) < before) continue
    await suffer(ERRORS[before % ERRORS.length], before + 1)
    // Until then there are only drafts.
    if (name === 'rename') for (const fault of ENDS) await suffer(fault, before + 1)
  }
})
