import { rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'
import { hashOf, makeFolder } from './files'
import { SETTINGS } from './folders'

/** Windows has no files of this kind, but names that all its users share. */
const PLACE =
  process.platform === 'win32' ? `\\\\.\\pipe\\quarlo-${hashOf(Buffer.from(SETTINGS))}` : join(SETTINGS, 'window.sock')

/**
 * Whether this is the only program with these settings. If another is running already, it hears of the second start:
 * two would overwrite each other's changes.
 */
export async function isOnlyOne(startedAgain: () => Promise<unknown>): Promise<boolean> {
  await makeFolder(SETTINGS, 0o700)
  while (!(await listen(startedAgain))) {
    // Where nobody listens, a program that was killed left it behind.
    if (await call().catch(() => rm(PLACE, { force: true }))) return false
  }
  return true
}

const listen = (startedAgain: () => Promise<unknown>) =>
  new Promise<boolean>((done, failed) => {
    const server = createServer(caller => {
      caller.on('error', () => {})
      // Without its window, this program is about to end: the other one waits for that, and starts.
      startedAgain().then(
        () => caller.end('here'),
        () => {},
      )
    })
    server.on('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? done(false) : failed(error)))
    server.listen(PLACE, () => done(true))
    server.unref()
    process.on('exit', () => server.close())
  })

/** Answers whether the other program shows its window. */
const call = () =>
  new Promise<boolean>((done, failed) => {
    let here = false
    const caller = connect(PLACE)
    caller.on('data', () => {
      here = true
    })
    caller.on('error', failed)
    caller.on('close', () => done(here))
  })
