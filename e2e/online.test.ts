import type { BrowserContext, Page } from 'playwright'
import { afterAll, expect, test } from 'vitest'
import { startServer } from '../src/online/server/testing'
import { newBrowser } from './program'
import { openScreen } from './screens'

const server = await startServer()
afterAll(() => server.stop())

const LINK = { url: 'https://firm.test', key: 'anon', cid: 'firm', on: true }

const offline = new Set<BrowserContext>()

/** A browser that works with the company server, while there is a network. */
async function online(context: BrowserContext, token: string): Promise<Page> {
  await context.route(`${LINK.url}/**`, async route => {
    if (offline.has(context)) return route.abort()
    const fn = route.request().url().split('/').at(-1) ?? ''
    const { status, body } = await server.rpc(fn, route.request().postDataJSON())
    await route.fulfill({ status, body, headers: { 'access-control-allow-origin': '*' } })
  })
  await context.addInitScript(
    ([link, token]) => {
      localStorage.setItem('ql-cloud', link as string)
      sessionStorage.setItem('ql-tok', token as string)
    },
    [JSON.stringify(LINK), token],
  )
  const page = await context.newPage()
  await page.goto('/')
  await page.getByText('Synced with company server').waitFor()
  return page
}

async function rename(page: Page, from: string, to: string) {
  await openScreen(page, 'Customer List')
  await page.locator('tr[data-rid]').filter({ hasText: from }).getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Name', { exact: true }).fill(to)
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click()
}

test('two browsers work with one company; what both changed offline, a user decides', async () => {
  const { body } = await server.rpc('ql_setup', {
    p_company: 'firm',
    p_secret: 'a long secret of the firm',
    p_name: 'Firm',
    p_uid: 'u1',
    p_admin: 'Amina',
    p_pw: 'correct horse',
  })
  const { token } = JSON.parse(body)
  const begun = await newBrowser()
  const page = await begun.newPage()
  await page.goto('/')
  await page.locator('#nav').waitFor()
  await expect.poll(() => page.evaluate(() => localStorage.getItem('quarlo-erp-t'))).toBeTruthy()
  const storageState = await begun.storageState({ indexedDB: true })
  const [one, other] = [await newBrowser({ storageState }), await newBrowser({ storageState })]
  const here = await online(one, token)
  const there = await online(other, token)

  await openScreen(here, 'Customer List')
  const first = (await here.locator('tr[data-rid] td[dir=auto]').first().textContent())?.trim() ?? ''
  await rename(here, first, 'Changed here')
  await openScreen(there, 'Customer List')
  await there.bringToFront()
  await there.getByText('Changed here').first().waitFor()

  offline.add(other)
  await rename(there, 'Changed here', 'Offline name')
  await there.getByText('Offline – working on this device').waitFor()
  await rename(here, 'Changed here', 'Online name')
  await expect.poll(async () => (await server.rpc('ql_pull', { p_token: token })).body).toContain('Online name')
  offline.delete(other)
  await there.evaluate(() => dispatchEvent(new Event('online')))
  await there.getByText('1 sync conflict(s) to check').waitFor()
  await openScreen(there, 'Settings')
  await there.getByRole('tab', { name: 'Backup & data' }).click()
  await there.getByRole('button', { name: 'Check', exact: true }).click()
  await there.getByRole('button', { name: 'Use mine' }).click()
  await there.getByText('No conflicts. Everything is in step').waitFor()
  await openScreen(here, 'Customer List')
  await here.getByText('Offline name').first().waitFor()
  expect(await here.getByText('Online name').count()).toBe(0)
})
