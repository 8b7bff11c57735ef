import { mkdir, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'
import { SETTINGS } from './folders'

/** Windows has no files of this kind, but names. */
const PLACE =
  process.platform === 'win32' ? `\\\\.\\pipe\\quarlo-${SETTINGS.replace(/\W/g, '-')}` : join(SETTINGS, 'window.sock')

/**
 * Whether this is the only program with these settings. If another is running already, it hears of the second start:
 * two would overwrite each other's changes.
 */
export async function isOnlyOne(startedAgain: () => void): Promise<boolean> {
  await mkdir(SETTINGS, { recursive: true, mode: 0o700 })
  if (await listen(startedAgain)) return true
  if (await call()) return false
  // Nobody answers: a program that was killed left it behind.
  await rm(PLACE, { force: true })
  return listen(startedAgain)
}

const listen = (startedAgain: () => void) =>
  new Promise<boolean>((done, failed) => {
    const server = createServer(caller => {
      caller.on('error', () => {}).end()
      startedAgain()
    })
    server.on('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? done(false) : failed(error)))
    server.listen(PLACE, () => done(true))
    server.unref()
  })

const call = () =>
  new Promise<boolean>(done => {
    const caller = connect(PLACE, () => caller.end())
    caller.on('error', () => done(false))
    caller.on('close', failed => done(!failed))
  })
