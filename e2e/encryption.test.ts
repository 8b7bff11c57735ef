import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newHome, start } from './desktop'
import { NO_KEYRING, startKeyring } from './keyring'

test('an encrypted data file opens with the user’s keyring, and with nothing else', async () => {
  const { home, dataFile, write } = newHome()
  const companies = [{ id: 'amal', name: 'Amal Trading' }]
  write(dataFile, JSON.stringify({ v: 3, meta: { v: 3, companies, current: 'amal' }, cos: { amal: { settings: {} } } }))
  const keyring = await startKeyring(home)
  const shown = { hasText: 'Amal Trading' }

  const first = await start(home, keyring)
  await first.page.locator('#wsSel', shown).waitFor()
  expect(await first.page.evaluate(() => desktop?.encrypt(true))).toEqual({ on: true, sealed: true })
  await first.end()
  const sealed = readFileSync(dataFile, 'utf8')
  expect(sealed.slice(0, 37)).toBe('{"qlenc":1,"alg":"aes-256-gcm","iv":"')

  const without = await start(home, NO_KEYRING)
  await without.page.getByText('The key store of this computer').waitFor()
  await without.end()
  expect(readFileSync(dataFile, 'utf8')).toBe(sealed)

  const again = await start(home, keyring)
  await again.page.locator('#wsSel', shown).waitFor()
  expect(await again.page.evaluate(() => desktop?.encrypt(false))).toEqual({ on: false, sealed: false })
  await again.end()
  expect(JSON.parse(readFileSync(dataFile, 'utf8')).meta.companies).toMatchObject(companies)
})
