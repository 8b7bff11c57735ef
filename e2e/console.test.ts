/*
 * Connects the program in a browser to a company server that the test starts itself, and works in
 * one page as both the provider and the firm's Admin. Requests to the firm's address are caught
 * and handed to that server, so its real functions and database answer. The provider first changes
 * a layout, which needs no leave, and can open the support view only after the Admin has allowed
 * it.
 */
import { expect, test } from 'vitest'
import { startServer } from '../src/online/server/testing'
import { newBrowser } from './program'
import { openScreen } from './screens'

/**
 * No host needs to answer at this address, as the route below takes every request to it. `cid`
 * must be the company that `ql_setup` creates.
 */
const LINK = { url: 'https://firm.test', key: 'anon', cid: 'firm', on: true }

test('the provider designs the invoices of a firm, and reads its records only while an Admin lets him', async () => {
  const server = await startServer()
  const { token } = await server.call('ql_setup', {
    p_company: LINK.cid,
    p_secret: 'a long secret of the firm',
    p_name: 'Firm',
    p_uid: 'u1',
    p_admin: 'Amina',
    p_pw: 'correct horse',
  })
  await server.db.query(`select ql.add_operator('Dev', 'a very long password')`)
  const browser = await newBrowser()
  await browser.route(`${LINK.url}/**`, async route => {
    // The last part of the address is the name of the server's function. The page comes from
    // another origin, so without the header the browser would withhold the answer from it.
    const fn = route.request().url().split('/').at(-1) ?? ''
    const { status, body } = await server.rpc(fn, route.request().postDataJSON())
    await route.fulfill({ status, body, headers: { 'access-control-allow-origin': '*' } })
  })
  // The function runs in the page and can't see the test's variables, so both values go in as an
  // argument. It runs before the program's own scripts, which thus find the link and the session
  // at their start.
  await browser.addInitScript(
    ([link, token]) => {
      localStorage.setItem('ql-cloud', link as string)
      sessionStorage.setItem('ql-tok', token as string)
    },
    [JSON.stringify(LINK), token],
  )
  const page = await browser.newPage()
  await page.goto('/')
  await page.getByText('Synced with company server').waitFor()

  await page.keyboard.press('Control+Alt+D')
  await page.getByLabel('Developer name').fill('Dev')
  await page.getByLabel('Password').fill('a very long password')
  // The code belongs to a step of 30 seconds: second 59 falls in step 1, second 60 in step 2. It
  // is worked out by the database with its own clock, right before it is typed.
  const { rows } = await server.db.query<{ code: string }>(
    'select ql.totp(mfa, floor(extract(epoch from clock_timestamp()) / 30)::bigint) as code from ql.operators',
  )
  await page.getByLabel('6-digit code').fill(rows[0]?.code ?? '')
  await page.keyboard.press('Enter')
  expect(await page.getByRole('button', { name: 'Support view' }).isDisabled()).toBe(true)

  await page.getByRole('tab', { name: 'Document layouts' }).click()
  await page.getByText('Title & labels').first().click()
  await page.getByLabel('Title (blank = standard)').fill('Our bill')
  await page.locator('.pv').getByText('Our bill').waitFor()
  await page.getByText('Advanced CSS').first().click()
  // The second closing brace has no opening one, so the layout is refused until the text is
  // corrected.
  await page.getByLabel('Advanced CSS').fill('td { color: red } }')
  await page.getByRole('button', { name: 'Save for this company' }).click()
  await page.getByText('without its partner').waitFor()
  await page.getByLabel('Advanced CSS').fill('td { color: red }')
  await page.getByRole('button', { name: 'Save for this company' }).click()
  await page.getByText('Layout saved – Tax Invoice now print with it').waitFor()
  await page.locator('dialog footer').getByText('Close').click()
  const invoice = page.locator('tr[data-rid]').filter({ hasText: 'Tax Invoice' }).first()
  await invoice.getByRole('button', { name: 'View' }).click()
  await page.locator('.pv').getByText('Our bill').waitFor()
  await page.keyboard.press('Escape')

  await openScreen(page, 'Settings')
  await page.getByRole('tab', { name: 'Users & permissions' }).click()
  await page.getByLabel('Why?').fill('Invoices')
  await page.getByRole('button', { name: 'Allow support access' }).click()
  await page.getByRole('button', { name: 'End now' }).waitFor()
  // The provider is still signed in on this page, so no password is asked for again.
  await page.keyboard.press('Control+Alt+D')
  await page.getByRole('tab', { name: 'Companies' }).click()
  await page.getByRole('button', { name: 'Support view' }).click()
  await page.getByText('This read was logged on the server').waitFor()
  await server.stop()
})
