import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** What tells a user's programs where his key store is. */
export const keyringOf = (home: string) => ({ DBUS_SESSION_BUS_ADDRESS: `unix:path=${join(home, 'run', 'bus')}` })

/** Starts a GNOME Keyring and unlocks it, as signing in to the desktop does. Answers how to end it. */
export async function startKeyring(home: string) {
  const run = join(home, 'run')
  mkdirSync(run, { recursive: true, mode: 0o700 })
  const env = {
    ...process.env,
    HOME: home,
    XDG_RUNTIME_DIR: run,
    XDG_DATA_HOME: join(home, 'keys'),
    ...keyringOf(home),
  }
  const bus = spawn(
    'dbus-daemon',
    ['--session', '--nofork', '--print-address', `--address=${env.DBUS_SESSION_BUS_ADDRESS}`],
    { env, stdio: ['ignore', 'pipe', 'ignore'] },
  )
  const ended = once(bus, 'exit')
  // The keyring ends with it.
  const end = async () => {
    bus.kill()
    await ended
  }
  onTestFinished(end)
  await once(bus.stdout, 'data')
  execFileSync('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    env,
    input: 'password',
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  return end
}
