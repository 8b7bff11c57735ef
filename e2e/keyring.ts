import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** What a program finds on a computer without a key store. */
export const NO_KEYRING = { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' }

/** Signs a user in to a desktop with a GNOME Keyring. Answers what his programs need to find it. */
export async function startKeyring(home: string) {
  const runtime = join(home, 'run')
  mkdirSync(runtime, { recursive: true, mode: 0o700 })
  const env = { ...process.env, HOME: home, XDG_RUNTIME_DIR: runtime, XDG_DATA_HOME: join(home, 'keys') }
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    env,
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  // The keyring ends with it.
  onTestFinished(() => void bus.kill())
  const [address] = await once(bus.stdout, 'data')
  const keyring = { DBUS_SESSION_BUS_ADDRESS: `${address}`.trim() }
  execFileSync('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    env: { ...env, ...keyring },
    input: 'password',
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  return keyring
}
