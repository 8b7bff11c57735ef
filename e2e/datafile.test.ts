import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newHome, start } from './desktop'

test('what was changed right before closing is in the data file', async () => {
  const { home, dataFile, write } = newHome()
  const companies = ['Amal', 'Bashir'].map(name => ({ id: name, name }))
  const cos = Object.fromEntries(companies.map(({ name }) => [name, { settings: { name } }]))
  write(dataFile, JSON.stringify({ v: 3, meta: { v: 3, companies, current: 'Amal' }, cos }))
  const { page, end } = await start(home)
  await page.locator('#wsSel').selectOption('Bashir')
  expect(await end()).toBe(0)
  expect(JSON.parse(readFileSync(dataFile, 'utf8')).meta.current).toBe('Bashir')
})
