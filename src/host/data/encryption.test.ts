/*
 * Tries encryption on real files in a temporary home folder, first without a keyring and then with
 * a started one. The tests share one data file, its settings and the process environment, and
 * build on each other. The first needs that no keyring runs yet, the second starts one and leaves
 * the file plain again, and the third writes over that file behind the program's back.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { keyringOf, startKeyring } from '../../../e2e/keyring'

const home = mkdtempSync(join(tmpdir(), 'encryption-'))
afterAll(() => rmSync(home, { recursive: true }))
// Static imports would run before this line, so the modules under test are imported dynamically,
// once HOME points to the temporary folder.
process.env.HOME = home
const { changeConfig, readConfig } = await import('../config')
const { dataFile, readData, writeData } = await import('./datafile')
const { encrypt, encryption, openSecret, sealSecret } = await import('./encryption')
const { Damaged, draftOf } = await import('../files')
const { SETTINGS } = await import('../folders')
const { ForeignKey, seal, unseal } = await import('./sealing')

const path = await dataFile()
/**
 * Each repetition takes six bytes in UTF-8, so the text has some 300,000 bytes, and offset 5000
 * below falls inside the cipher text.
 */
const text = JSON.stringify({ meta: { companies: [] }, cos: { amal: 'أمل'.repeat(50_000) } })
await writeData(Buffer.from(text))

test('without a keyring nothing is encrypted', async () => {
  Object.assign(process.env, keyringOf(home))
  expect(await encryption()).toEqual({
    on: false,
    sealed: false,
    available: false,
    backend: 'basic_text',
    custom: false,
  })
  await expect(encrypt(true)).rejects.toThrow('This computer has no protected key store')
  expect(await sealSecret('rose')).toBe('')
  expect([await readConfig(), readFileSync(path, 'utf8') === text]).toEqual([{}, true])
})

test('the data file is encrypted and plain again, and only its own key opens it', async () => {
  await startKeyring(home)
  // Keys of services are sealed whether or not the data file is.
  const sealed = await sealSecret('rose')
  expect([sealed.includes('rose'), await openSecret(sealed), (await encryption()).on]).toEqual([false, 'rose', false])
  expect(await encrypt(true)).toEqual({ on: true, sealed: true })
  const content = readFileSync(path)
  const { iv, tag, ...rest } = JSON.parse(content.toString())
  // With ct blanked the cipher text stays out of the comparison, while an unexpected further field
  // would still fail it.
  expect({ ...rest, ct: '' }).toEqual({ qlenc: 1, alg: 'aes-256-gcm', ct: '' })
  expect([iv, tag].map(part => Buffer.from(part, 'base64').length)).toEqual([12, 16])
  expect((await readData()).equals(Buffer.from(text))).toBe(true)

  // The copy of the settings knows what was chosen last.
  writeFileSync(join(SETTINGS, 'config.json'), '{"encOn"')
  expect(await readConfig()).toMatchObject({ encOn: true, encKey: expect.any(String) })

  // A file that can't be written leaves the setting as it was.
  mkdirSync(draftOf(path))
  // A folder stands where the draft belongs, so writing fails after encrypt has already stored
  // encOn as false, and its catch branch has to bring back true.
  await expect(encrypt(false)).rejects.toThrow()
  rmSync(draftOf(path), { recursive: true })
  expect(await encryption()).toMatchObject({ on: true, sealed: true, available: true })

  expect(await encrypt(false)).toEqual({ on: false, sealed: false })
  expect(readFileSync(path, 'utf8') === text).toBe(true)
  expect((await unseal(content)).equals(Buffer.from(text))).toBe(true)

  const changed = Buffer.from(content)
  // 65 and 66 are the letters A and B, both valid in base64: the JSON still parses, and only
  // decryption can notice the change.
  changed[5000] = changed[5000] === 65 ? 66 : 65
  await expect(unseal(changed)).rejects.toThrow(ForeignKey)
  // Cut off, the JSON has no end. That counts as damage and not as a wrong key, and loading treats
  // the two differently.
  await expect(unseal(content.subarray(0, 5000))).rejects.toThrow(Damaged)
  const { encKey } = await readConfig()
  for (const other of [undefined, (await seal(Buffer.from('other'))).toString('base64')]) {
    await changeConfig({ encKey: other })
    await expect(unseal(content)).rejects.toThrow(ForeignKey)
  }
  // The right key goes back, so that the refusal below comes from the new keyring alone.
  await changeConfig({ encKey })

  // The user's keyring was made anew: the next start couldn't open what is encrypted now.
  const anew = join(home, 'anew')
  await startKeyring(anew)
  Object.assign(process.env, keyringOf(anew))
  await expect(encrypt(true)).rejects.toThrow(ForeignKey)
  expect(await encryption()).toMatchObject({ on: false, sealed: false })
})

test('what somebody else wrote is not taken for the window’s own data', async () => {
  // Only the first name is replaced, and by one of six bytes too, so the length of the file
  // doesn't give the change away.
  writeFileSync(path, text.replace('أمل', 'بشر'))
  await expect(encrypt(false)).rejects.toThrow('Somebody else has changed the data')
})
