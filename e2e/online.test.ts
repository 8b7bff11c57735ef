/*
 * Lets several browsers work with one company server that runs inside the test. Requests to its
 * address never reach a network: connect hands them to server.rpc, or aborts them while the
 * browser is in the offline set. The first test starts two browsers from the same stored data and
 * makes them disagree about a name. The second goes through the forms instead, from an empty
 * program to a second user who sells offline, signs in with a second factor and is blocked at
 * last.
 */
import type { BrowserContext, Locator, Page } from 'playwright'
import { afterAll, expect, test } from 'vitest'
import { startServer } from '../src/online/server/testing'
import { firstBrowser, newBrowser } from './program'
import { openScreen } from './screens'

/**
 * Both tests share this server, so each uses a company code of its own.
 */
const server = await startServer()
afterAll(() => server.stop())

/**
 * What the program keeps about its server. The address need not exist, since connect answers for
 * it.
 */
const LINK = { url: 'https://firm.test', key: 'anon', cid: 'firm', on: true }

/**
 * Looked up at each request, so adding or deleting a browser takes effect at once, without new
 * routes.
 */
const offline = new Set<BrowserContext>()

/** Lets a browser reach the company server, while there is a network. */
const connect = (context: BrowserContext) =>
  context.route(`${LINK.url}/**`, async route => {
    if (offline.has(context)) return route.abort()
    // The last part of the path names the database function, and the posted JSON holds its
    // arguments.
    const fn = route.request().url().split('/').at(-1) ?? ''
    const { status, body } = await server.rpc(fn, route.request().postDataJSON())
    // The page comes from another origin, so without this header the browser would withhold the
    // answer from it.
    await route.fulfill({ status, body, headers: { 'access-control-allow-origin': '*' } })
  })

/** A browser that works with the company server. */
async function online(context: BrowserContext, token: string): Promise<Page> {
  await connect(context)
  // Runs before the page's own scripts at each load, so the program finds the link and the token
  // when it starts.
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
  // The data must be stored before it is copied, or the two browsers would begin without a common
  // company.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('quarlo-erp-t'))).toBeTruthy()
  // IndexedDB is left out of a storage state unless it is asked for.
  const storageState = await begun.storageState({ indexedDB: true })
  const [one, other] = [await newBrowser({ storageState }), await newBrowser({ storageState })]
  const here = await online(one, token)
  const there = await online(other, token)

  await openScreen(here, 'Customer List')
  // Takes whatever customer stands first, so the test doesn't depend on a name in the sample data.
  const first = (await here.locator('tr[data-rid] td[dir=auto]').first().textContent())?.trim() ?? ''
  await rename(here, first, 'Changed here')
  await openScreen(there, 'Customer List')
  await there.bringToFront()
  await there.getByText('Changed here').first().waitFor()

  // Cut off before the rename, so that the change can't reach the server yet.
  offline.add(other)
  await rename(there, 'Changed here', 'Offline name')
  await there.getByText('Offline – working on this device').waitFor()
  await rename(here, 'Changed here', 'Online name')
  // The server must hold the online name before the other browser returns. Otherwise the offline
  // name could arrive first, and the conflict would not show up there.
  await expect.poll(async () => (await server.rpc('ql_pull', { p_token: token })).body).toContain('Online name')
  offline.delete(other)
  // Aborted requests don't change what the browser thinks of its network, so the event that tells
  // of its return is sent by hand.
  await there.evaluate(() => dispatchEvent(new Event('online')))
  await there.getByText('1 sync conflict(s) to check').waitFor()
  await openScreen(there, 'Settings')
  await there.getByRole('tab', { name: 'Backup & data' }).click()
  await there.getByRole('button', { name: 'Check', exact: true }).click()
  await there.getByRole('button', { name: 'Use mine' }).click()
  await there.getByText('No conflicts. Everything is in step').waitFor()
  await openScreen(here, 'Customer List')
  await here.getByText('Offline name').first().waitFor()
  // The choice must reach the first browser too and replace the name given there.
  expect(await here.getByText('Online name').count()).toBe(0)
})

/**
 * Labels must match in full, so 'Password' doesn't also find 'Password again'. Taking a locator
 * keeps the search inside one dialog.
 */
async function fill(page: Page | Locator, fields: Record<string, string>) {
  for (const [label, text] of Object.entries(fields)) await page.getByLabel(label, { exact: true }).fill(text)
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * Makes a sale of one line with the fewest fields, and waits until its row is in the list, so that
 * callers may go on at once.
 */
async function sell(page: Page, customer: string, price: string) {
  await page.keyboard.press('Alt+n')
  await fill(page, { Name: customer, Price: price })
  await page.getByLabel('Description').first().fill('Bracket')
  await press(page, 'Save')
  await page.locator('tr[data-rid]').filter({ hasText: customer }).waitFor()
}

async function logIn(page: Page, password: string) {
  // Finds the user by the name shown and selects by the option's value, so no id has to be known
  // here.
  const sara = await page.locator('#lgU option').filter({ hasText: 'Sara' }).getAttribute('value')
  await page.locator('#lgU').selectOption(sara)
  await page.getByLabel('Password / PIN').fill(password)
  await press(page, 'Log in')
}

test('a firm begins with nothing, and its salesman works from another computer', async () => {
  const [office, road] = [await firstBrowser(), await firstBrowser()]
  // Only the route is set up. Unlike online(), no link or token is planted, since both must come
  // from the forms.
  await Promise.all([office, road].map(connect))
  const here = await office.newPage()
  await here.goto('/')
  await fill(here, {
    'Company name': 'Gulf Tools',
    'Your name (Admin)': 'Amina',
    Password: 'correct horse',
    'Password again': 'correct horse',
  })
  await press(here, 'Create company & Admin login')
  await here.locator('#nav').waitFor()
  await sell(here, 'Builder', '100')

  await openScreen(here, 'Settings')
  await here.getByRole('tab', { name: 'Backup & data' }).click()
  await press(here, 'Set up web portal')
  // The address is typed with a slash at its end, which the program has to cope with.
  await fill(here, {
    'Server URL': `${LINK.url}/`,
    'Server key (anon public)': 'anon',
    'Company code': 'tools',
    'Company secret (12+ characters)': 'a long secret of the firm',
    'Your Admin password (becomes your online password, 8+ characters)': 'correct horse',
  })
  await press(here, 'Upload my data & switch on')
  await here.getByText('Uploaded – web portal is ready').waitFor()
  // Read before the dialog is closed, as the field goes with it.
  const invitation = await here.locator('#portalLink').inputValue()
  await press(here, 'Cancel')
  await here.getByRole('tab', { name: 'Users & permissions' }).click()
  await press(here, '+ Add user')
  await fill(here.getByRole('dialog'), { Name: 'Sara', 'Password / PIN': 'blue camel 7' })
  await press(here, 'Save user')
  // Sara can sign in elsewhere only once the server knows her, so the database itself is asked.
  await expect.poll(async () => (await server.db.query(`select from ql.users where name = 'Sara'`)).rows.length).toBe(1)

  const there = await road.newPage()
  await there.goto(invitation)
  await there.getByRole('tab', { name: 'Connect to my company' }).click()
  await fill(there, { 'Your user name': 'Omar', 'Your password': 'red falcon 9' })
  await press(there, 'Create a new account')
  await press(there, 'OK')
  // A password typed for a new account must not be left in the field afterwards.
  expect(await there.getByLabel('Your password').inputValue()).toBe('')
  await fill(there, { 'Your user name': 'Sara', 'Your password': 'red falcon 9' })
  await press(there, 'Sign in')
  await there.getByText('Wrong user name or password').waitFor()
  await fill(there, { 'Your password': 'blue camel 7' })
  await there.keyboard.press('Enter')
  await there.getByText('Welcome Sara').waitFor()
  await there.getByText('Builder').first().waitFor()
  // Counted after her data has appeared. Earlier, the menu might be missing altogether and the
  // count would prove nothing.
  expect(await there.locator('#nav').getByText('Payroll').count()).toBe(0)

  offline.add(road)
  await sell(there, 'Mason', '70')
  await there.getByText('Offline – working on this device').waitFor()
  // Logging out and in without a network shows that her password can be checked on this device,
  // and that the unsent sale outlives it.
  await press(there, 'Log out')
  await logIn(there, 'blue camel 7')
  await there.getByText('Server not reachable – logged in on this device').waitFor()
  offline.delete(road)
  await there.evaluate(() => dispatchEvent(new Event('online')))
  await here.bringToFront()
  await openScreen(here, 'Documents')
  await here.getByText('Mason').first().waitFor()
  const rows = (page: Page) => page.locator('tr[data-rid]').allTextContents()
  // Both lists must agree in text and in order, not just hold the new sale.
  expect(await rows(there)).toEqual(await rows(here))

  // With a second factor, her password alone opens nothing. Her phone is lost, but she has kept the codes.
  await press(there, 'Change my password')
  await press(there, 'Two-factor sign-in…')
  await press(there, 'Turn on')
  // Works out the code in the database, as a phone would. The time is counted in steps of 30
  // seconds: second 65 falls in step 2.
  const { rows: codes } = await server.db.query<{ code: string }>(
    `select ql.totp(mfa_new, floor(extract(epoch from now()) / 30)::bigint) as code from ql.users where name = 'Sara'`,
  )
  await there.getByLabel('Code from the app').fill(codes[0]?.code ?? '')
  await there.getByRole('dialog').last().getByRole('button', { name: 'Turn on' }).click()
  const kept = await there.locator('.codes li').first().textContent()
  await press(there, 'I have saved them')
  // Runs once for each letter of the string, so Escape is pressed three times.
  for (const _ of 'two') await there.keyboard.press('Escape')
  await press(there, 'Log out')
  await logIn(there, 'blue camel 7')
  const code = there.getByLabel('Code', { exact: true })
  for (const wrong of ['1', '2', '3', '4']) {
    await code.fill(wrong)
    await there.keyboard.press('Enter')
    // The field is emptied when a code is refused, and the next one may be typed only then. If the
    // field can't be read, the wrong code is returned, so the poll goes on.
    await expect.poll(() => code.inputValue().catch(() => wrong)).toBe('')
  }
  // A kept code must still open the account after four wrong attempts.
  await code.fill(kept ?? '')
  await there.keyboard.press('Enter')
  await there.locator('#nav').waitFor()

  // Whoever is blocked works on until the server is asked, and gets in no more.
  await openScreen(here, 'Settings')
  await here.getByRole('tab', { name: 'Users & permissions' }).click()
  await here.locator('tr').filter({ hasText: 'Sara' }).getByRole('button', { name: 'Edit' }).click()
  await here.getByLabel('Account blocked').check()
  await press(here, 'Save user')
  await press(there, 'Log out')
  await logIn(there, 'blue camel 7')
  // The same password worked before, so the refusal comes from the block that was saved in the
  // office.
  await there.getByText('user blocked – ask an Admin').waitFor()
})
