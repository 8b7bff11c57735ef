/*
 * Checks that data is sealed on disk with a key that depends on the keyring, and what happens when
 * the keyring, the file or the key fails. Each test writes a plain store, starts a keyring for its
 * home and then the program with the environment of that keyring. Encryption is switched through
 * the desktop bridge in the page, while the test reads the files directly to see what really lies
 * there. Where the program is started twice, the first run is ended before the second begins on
 * the same home.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { asked, newHome, start } from './desktop'
import { keyringOf, startKeyring } from './keyring'
import { openScreen } from './screens'

const companies = [{ id: 'amal', name: 'Amal Trading' }]
const store = JSON.stringify({ v: 3, meta: { v: 3, companies, current: 'amal' }, cos: { amal: { settings: {} } } })

/**
 * The name of the company can only appear once the store has been read, so this also proves that a
 * sealed file was opened.
 */
const opened = (page: Page) => page.locator('#wsSel', { hasText: 'Amal Trading' }).waitFor()
const encrypt = (page: Page, on: boolean) => page.evaluate(on => desktop?.encrypt(on), on)

test('an encrypted data file opens again as soon as the keyring does', async () => {
  const { home, settings, dataFile, write } = newHome()
  write(dataFile, store)
  const endKeyring = await startKeyring(home)
  const first = await start(home, keyringOf(home))
  await opened(first.page)
  expect(await encrypt(first.page, true)).toEqual({ on: true, sealed: true })
  // So is what isn't saved yet.
  await first.page.evaluate(() => desktop?.keepUnsaved('Sana', 'Offer to Amal'))
  await first.end()
  const unsaved = readdirSync(settings).filter(name => name.startsWith('unsaved'))
  // Nine characters are just the opening mark of a sealed file. Comparing the whole list also
  // proves that there is exactly one such file.
  expect(unsaved.map(name => readFileSync(join(settings, name), 'utf8').slice(0, 9))).toEqual(['{"qlenc":'])
  const sealed = readFileSync(dataFile, 'utf8')
  // The first 37 characters end where the iv begins; what follows can't be known beforehand.
  expect(sealed.slice(0, 37)).toBe('{"qlenc":1,"alg":"aes-256-gcm","iv":"')

  await endKeyring()
  const { page, end } = await start(home, keyringOf(home))
  await page.getByText('The key store of this computer').waitFor()
  // While the keyring is away the program may only report it. Writing anything here would replace
  // data that can still be opened later.
  expect(readFileSync(dataFile, 'utf8')).toBe(sealed)
  await startKeyring(home)
  // The same run goes on with the keyring that has come back; no restart is needed.
  await page.getByRole('button', { name: 'Try again' }).click()
  await opened(page)
  expect(await page.evaluate(() => desktop?.keptUnsaved('Sana'))).toBe('Offer to Amal')
  expect(await encrypt(page, false)).toEqual({ on: false, sealed: false })
  await end()
  expect(JSON.parse(readFileSync(dataFile, 'utf8')).meta.companies).toMatchObject(companies)
})

test('a damaged file is replaced by a good copy, one with a foreign key is left alone', async () => {
  const { home, folder, settings, dataFile, write } = newHome()
  write(dataFile, store)
  await startKeyring(home)
  const { page, ended } = await start(home, keyringOf(home))
  const answer = async () => {
    // Whoever loads the page again meanwhile is asked only once.
    for (let time = 0; time < 2; time++) {
      await page.reload()
      await asked(page)
    }
    await page.keyboard.press('Enter')
  }
  await opened(page)
  await encrypt(page, true)
  // This backup is the good copy that replaces the damaged file below, so it has to be made before
  // the damage.
  await page.evaluate(() => desktop?.backupNow())

  const damaged = readFileSync(dataFile)
  // 65 and 66 are the letters A and B, so the byte changes whatever it was, and the length stays.
  // AES-GCM refuses to decrypt what has been altered.
  damaged[150] = damaged[150] === 65 ? 66 : 65
  writeFileSync(dataFile, damaged)
  await answer()
  await opened(page)
  expect(readFileSync(join(folder, 'quarlo-data.damaged.json')).equals(damaged)).toBe(true)
  const restored = readFileSync(dataFile, 'utf8')
  expect(restored.slice(0, 9)).toBe('{"qlenc":')

  const config = join(settings, 'config.json')
  // Only the key changes, and the data file stays intact. The same Enter that brought back a copy
  // before now ends the program with 1, and the file keeps every byte.
  writeFileSync(config, JSON.stringify({ ...JSON.parse(readFileSync(config, 'utf8')), encKey: 'e30=' }))
  await answer()
  expect(await ended).toBe(1)
  expect(readFileSync(dataFile, 'utf8')).toBe(restored)
})

test('the key of a service is sealed on this computer, and opens after a restart', async () => {
  const { home, settings, dataFile, write } = newHome()
  const seller = { taxId: '100123456700003', tradeLicence: 'CN-1', licenceAuthority: 'DED', city: 'Dubai' }
  const lines = [{ desc: 'Pen', qty: 1, price: 10, tax: 5 }]
  const doc = { id: 'd', type: 'TI', number: 'TI-1', date: '2026-05-10', due: '2026-05-20', partyId: 'c', lines }
  const company = {
    settings: seller,
    customers: [{ id: 'c', name: 'Sana', region: 'Dubai', city: 'Dubai' }],
    docs: [{ ...doc, partyName: 'Sana' }],
  }
  write(dataFile, JSON.stringify({ ...JSON.parse(store), cos: { amal: company } }))
  // The host is approved beforehand, so that no question comes up when the provider is saved.
  // Names under .invalid never resolve, so sending is bound to fail.
  write(join(settings, 'config.json'), JSON.stringify({ approvedHosts: ['asp.invalid'] }))
  await startKeyring(home)
  const first = await start(home, keyringOf(home))
  await openScreen(first.page, 'e-Invoicing (UAE)')
  await first.page.getByRole('tab', { name: 'Service provider' }).click()
  await first.page.getByLabel('API address').fill('https://asp.invalid')
  await first.page.getByLabel('API key').fill('rose')
  await first.page.getByRole('button', { name: 'Save provider' }).click()
  await first.page.getByText('Service provider saved on this computer').waitFor()
  await first.end()

  const { page } = await start(home, keyringOf(home))
  await opened(page)
  // The page keeps the key only in its sealed form; the bridge has to open it, here in the second
  // run.
  const kept = await page.evaluate(() => JSON.parse(localStorage.getItem('ql-conn') ?? '').asp.key)
  expect(kept.slice(0, 9)).toBe('{"qlenc":')
  expect(await page.evaluate(key => desktop?.unseal(key), kept)).toBe('rose')
  await openScreen(page, 'e-Invoicing (UAE)')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // There is no such server, and the invoice knows it.
  await page
    .locator('#einv tbody')
    .getByText(/Not sent.*asp\.invalid/)
    .waitFor()
  expect(readFileSync(dataFile, 'utf8')).not.toContain('rose')
})
