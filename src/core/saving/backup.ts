/*
 * Turns the store into a backup file, with or without encryption, and checks, counts and opens
 * such files. `backupFile` and `openBackup` hand a job to `work`, which has `doBackupJob` done in
 * a worker or, where there is none, on the spot. Before a new file is handed out, it is read back
 * and has to pass `checkBackup`. `openBackup` only decrypts: parsing and checking the text is left
 * to the caller.
 */
import { Refusal } from '../access/access'
import { demandCrypto, PW_ROUNDS } from '../access/passwords'
import { withoutSecrets } from '../access/secrets'
import { apart } from '../apart'
import { META_LOCAL, type Store } from '../store'
import { _b64, _unb64 } from '../values/base64'
import { snapshot, storeParts } from './text'
import { isNewer, NEWER } from './version'

declare module '../store' {
  interface StoreMeta {
    /** ISO time of the last backup that somebody took away. */
    readonly lastBackup?: string
  }
}
META_LOCAL.push('lastBackup')

/** A backup with a password, as its file holds it. Bytes are base64. */
export interface EncryptedBackup {
  quarloEncryptedBackup: 1
  alg: string
  /** How often the password is hashed. */
  rounds: number
  salt: string
  iv: string
  /** ISO time. */
  made: string
  data: string
}

/**
 * `Object` makes this work for `null` and plain values, too. Only the mark is looked at, not
 * whether the other fields are there.
 */
export const isEncrypted = (data: unknown): data is EncryptedBackup => Boolean(Object(data).quarloEncryptedBackup)

/**
 * The rounds come from the caller: `PW_ROUNDS` for a new backup, the file's own count for an
 * existing one. So files stay readable when the constant changes.
 */
async function keyOf(password: string, salt: Uint8Array<ArrayBuffer>, iterations: number) {
  demandCrypto()
  const typed = await crypto.subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, ['deriveKey'])
  const way = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations }
  return crypto.subtle.deriveKey(way, typed, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
}

export async function encryptBackup(text: string, password: string): Promise<string> {
  // Both are drawn anew for each backup. AES-GCM must not use the same key and iv twice, and a new
  // salt gives the same password another key.
  const [salt, iv] = [16, 12].map(length => crypto.getRandomValues(new Uint8Array(length))) as [Bytes, Bytes]
  const key = await keyOf(password, salt, PW_ROUNDS)
  // The result is 16 bytes longer than the text, because the tag that proves it unchanged is
  // appended.
  const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text))
  return JSON.stringify({
    quarloEncryptedBackup: 1,
    alg: 'AES-256-GCM/PBKDF2-SHA256',
    rounds: PW_ROUNDS,
    salt: _b64(salt),
    iv: _b64(iv),
    made: new Date().toISOString(),
    data: _b64(new Uint8Array(data)),
  } satisfies EncryptedBackup)
}

type Bytes = Uint8Array<ArrayBuffer>

export async function decryptBackup({ rounds, salt, iv, data }: EncryptedBackup, password: string): Promise<string> {
  // Stands outside the `try`, so that its own error reaches the user and isn't turned into the one
  // about a wrong password.
  demandCrypto()
  try {
    const key = await keyOf(password, _unb64(salt), rounds)
    const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: _unb64(iv) }, key, _unb64(data))
    return new TextDecoder().decode(text)
  } catch {
    // AES-GCM can't tell a wrong password from changed bytes, so one message covers both.
    throw new Refusal('Wrong backup password (or the file is damaged)')
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Why a backup can't be restored; empty when it can. */
export function checkBackup(data: unknown): string {
  // Has to come first: a newer backup may be built differently, and `{ meta: { v: 4 } }` would
  // otherwise be called no backup at all.
  if (isNewer(data)) return NEWER
  const { meta, cos } = Object(data)
  if (!isRecord(meta) || !isRecord(cos) || !Array.isArray(meta.companies) || !meta.companies.length)
    return 'This file is not a Quarlo ERP backup'
  // `Object` turns an entry of `null` into an empty object, so it is reported as a missing company
  // instead of throwing.
  for (const { id, name } of meta.companies.map(Object)) {
    const company = cos[id]
    if (!isRecord(company) || !isRecord(company.settings)) return `Company “${name || id}” is missing in the backup`
    // Lists, objects and `null` pass, while a text or number in their place is damage: `docs: 'x'`
    // is reported as `docs`. The records inside a list aren't looked at.
    const damaged = Object.keys(company).find(part => company[part] != null && typeof company[part] !== 'object')
    if (damaged) return `Damaged part in the backup: ${damaged}`
  }
  return ''
}

/**
 * Only lists directly in a company count, so its settings add nothing.
 */
export const backupStats = ({ meta, cos }: Store) => ({
  companies: meta.companies.length,
  records: Object.values(cos)
    .flatMap(company => Object.values(company))
    .reduce((count, list) => count + (Array.isArray(list) ? list.length : 0), 0),
  users: meta.users?.length ?? 0,
})

export type BackupJob = { write: readonly string[]; password: string } | { open: EncryptedBackup; password: string }

/** Encrypting a large store takes seconds, in which the page would stand still. Node has no page. */
async function work<Result>(job: BackupJob): Promise<Result> {
  if (!globalThis.Worker) return (await doBackupJob(job)) as Result
  return apart(new Worker(new URL('./backup.worker.ts', import.meta.url), { type: 'module' }), job)
}

/**
 * The parts are joined here and not in `backupFile`, so the worker does that, too.
 */
export const doBackupJob = (job: BackupJob): Promise<Uint8Array<ArrayBuffer> | string> =>
  'write' in job ? writeBackup(job.write.join(''), job.password) : decryptBackup(job.open, job.password)

/** What a file couldn't give back isn't handed out as a backup. */
async function writeBackup(plain: string, password: string): Promise<Uint8Array<ArrayBuffer>> {
  // An empty password means a plain file.
  const text = password ? await encryptBackup(plain, password) : plain
  const bytes = new TextEncoder().encode(text)
  // Empty only if the file can be read and passes the check. An error while reading becomes a text
  // through `String` and so counts as a problem as well.
  const problem = await readBackup(bytes, password).then(checkBackup, String)
  if (problem) throw new Refusal('Backup check failed – nothing saved')
  return bytes
}

/**
 * With a password this derives the key a second time, from the salt and rounds in the file, just
 * as a later opening will.
 */
async function readBackup(bytes: Uint8Array, password: string): Promise<unknown> {
  const data = JSON.parse(new TextDecoder().decode(bytes))
  return password ? JSON.parse(await decryptBackup(data, password)) : data
}

/** A backup of the store as it is now, encrypted if there is a password. */
export async function backupFile(store: Store, password: string): Promise<Uint8Array<ArrayBuffer>> {
  // `withoutSecrets` and `snapshot` run before the first wait, so the backup starts from the store
  // as it is at the call.
  return work({ write: await storeParts(snapshot(withoutSecrets(store, '', true))), password })
}

/** The text of an encrypted backup. */
export const openBackup = (backup: EncryptedBackup, password: string) => work<string>({ open: backup, password })
