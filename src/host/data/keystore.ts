import { execFile } from 'node:child_process'
import { createRequire } from 'node:module'

/** The system's key store is there, but doesn't give the key: it may be locked. */
export class KeyStoreClosed extends Error {
  override message =
    'The key store of this computer, which keeps the key to your data, doesn’t open. Unlock it, then try again'
}

/** What keeps the key: "none" where nothing can, and "basic_text" on Linux without a keyring. */
export async function keyStoreName(): Promise<string> {
  const linux = process.platform === 'linux'
  try {
    await atKeyStore('find', 10_000)
    return linux ? 'secret-service' : 'os'
  } catch {
    return linux ? 'basic_text' : 'none'
  }
}

/** The secret that the system's key store keeps for this program and user, if there is one; `make` demands one. */
export async function keptSecret(make = false): Promise<string> {
  try {
    // The system may ask for a password first.
    return await atKeyStore(make ? 'make' : 'read', 60_000)
  } catch (error) {
    console.error('The key store failed:', error)
    throw new KeyStoreClosed()
  }
}

type Task = 'find' | 'read' | 'make'

/** Works in a process of its own: a key store may wait for ever, and its module may be missing or crash. */
function atKeyStore(task: Task, patience: number): Promise<string> {
  return new Promise((done, failed) => {
    const code = `(${work})(require)`
    const options = { timeout: patience, killSignal: 'SIGKILL', windowsHide: true } as const
    const args = ['--eval', code, createRequire(import.meta.url).resolve('@napi-rs/keyring'), task]
    execFile(process.execPath, args, options, (error, secret, reason) => {
      if (!error) return done(secret)
      failed(new Error(reason || (error.killed ? 'it doesn’t answer' : error.message)))
    })
  })
}

/** The process gets the text of this function: it knows nothing of this file. */
function work(require: NodeJS.Require) {
  const [, module = '', task] = process.argv
  try {
    const { Entry }: typeof import('@napi-rs/keyring') = require(module)
    // Without the choice, the key may land in a store that forgets it when the computer is switched off.
    const entry = new Entry('Quarlo ERP', 'data file', { linux: { store: 'secret-service' } })
    if (task === 'find') return
    if (task === 'make' && !entry.getPassword()) {
      entry.setPassword(require('node:crypto').randomBytes(32).toString('hex'))
    }
    process.stdout.write(entry.getPassword() ?? '')
  } catch (error) {
    process.stderr.write((error as Error).message)
    process.exitCode = 1
  }
}
