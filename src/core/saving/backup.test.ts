/*
 * Tests that backups can be opened, checked and restored. The encryption is checked against Node's
 * own crypto functions, so the file format is tested independently of the code that writes it. The
 * other tests cover the messages for broken files and which values stay with one computer.
 */
import { createDecipheriv, pbkdf2Sync } from 'node:crypto'
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { type Store, storeWith } from '../store'
import { backupFile, backupStats, checkBackup, decryptBackup, encryptBackup, openBackup } from './backup'
import { restored } from './restored'
import { NEWER } from './version'

test('an encrypted backup opens with its password alone, in other programs, too', async () => {
  const text = '{"name":"شركة الساحل"}'
  const backup = JSON.parse(await encryptBackup(text, 'correct horse'))
  expect(Object.keys(backup)).toEqual(['quarloEncryptedBackup', 'alg', 'rounds', 'salt', 'iv', 'made', 'data'])

  const [salt, iv, data] = [backup.salt, backup.iv, backup.data].map(part => Buffer.from(part, 'base64'))
  // The rounds are written out instead of read from the backup, so a changed default shows up
  // here.
  const key = pbkdf2Sync('correct horse', salt as Buffer, 600_000, 32, 'sha256')
  // Web Crypto puts the 16-byte tag behind the encrypted text, while Node wants it separately.
  // Hence the two cuts at -16.
  const decipher = createDecipheriv('aes-256-gcm', key, iv as Buffer).setAuthTag((data as Buffer).subarray(-16))
  expect(decipher.update((data as Buffer).subarray(0, -16), undefined, 'utf8') + decipher.final('utf8')).toBe(text)

  expect(await decryptBackup(backup, 'correct horse')).toBe(text)
  const wrong = 'Wrong backup password (or the file is damaged)'
  await expect(decryptBackup(backup, 'battery staple')).rejects.toThrow(wrong)
  // Four base64 characters are three bytes. Changing them breaks the tag, which looks the same as
  // a wrong password.
  await expect(decryptBackup({ ...backup, data: `AAAA${backup.data.slice(4)}` }, 'correct horse')).rejects.toThrow(
    wrong,
  )
})

/**
 * The second company has no name, so messages about it show its id.
 */
const meta = { companies: [{ id: 'a', name: 'Amal' }, { id: 'b' }] }
/**
 * An empty object and `null` are both allowed as parts of a company.
 */
const whole = { settings: {}, docs: [], unreadable: {}, older: null }

test.each([
  [{ meta, cos: { a: whole, b: whole } }, ''],
  [null, 'This file is not a Quarlo ERP backup'],
  [{ meta: { v: 4 } }, NEWER],
  [{ meta: { companies: [] }, cos: {} }, 'This file is not a Quarlo ERP backup'],
  [{ meta, cos: { b: whole } }, 'Company “Amal” is missing in the backup'],
  [{ meta, cos: { a: whole, b: { docs: [] } } }, 'Company “b” is missing in the backup'],
  [{ meta, cos: { a: whole, b: { ...whole, docs: 'x' } } }, 'Damaged part in the backup: docs'],
])('only a whole backup can be restored: %j', (data, problem) => expect(checkBackup(data)).toBe(problem))

test('a backup takes everything along but what belongs to one computer', async () => {
  const employees = [{ id: 'e1', name: 'Omar', pin: '4711' }] as never
  const store = storeWith(newCompany({ employees }))
  const here = { ...store, sync: { t: 1 } as never, meta: { ...store.meta, devId: 'HERE', aiKey: 'secret' } }
  const backup: Store = JSON.parse(new TextDecoder().decode(await backupFile(here, '')))
  // `sync` and `aiKey` are gone, while `devId` is still in the file; it is `restored` that leaves
  // it out.
  expect(backup).toEqual({ ...store, meta: { ...store.meta, devId: 'HERE' } })
  // One record is the employee; the other three come with `newCompany`.
  expect(backupStats(backup)).toEqual({ companies: 1, records: 4, users: 0 })

  const elsewhere = { ...store, meta: { ...store.meta, devId: 'THERE', aiKey: 'own' } }
  // The computer that restores keeps its own values. Where it has no `devId`, it doesn't take over
  // the one in the backup.
  expect(restored(backup, elsewhere).meta).toEqual(elsewhere.meta)
  expect(restored(backup, store).meta.devId).toBeUndefined()

  const locked = JSON.parse(new TextDecoder().decode(await backupFile(here, 'correct horse')))
  expect(JSON.parse(await openBackup(locked, 'correct horse'))).toEqual(backup)
})
