/*
 * Checks signing in, being shut out and changing one's password on a drawn page, with real events
 * where the way the user acts matters. Handlers are installed once, and each test starts with a
 * new store, three users who share a password and the Admin signed in. Since password checks and
 * logging out take time, the tests poll for the result instead of expecting it at once.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { hashPw, pwVerify } from '../../core/access/passwords'
import { LOGIN_FAILS } from '../../core/access/signin'
import { newUser, type User } from '../../core/access/users'
import { emptyCo } from '../../core/company'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore, ST } from '../../core/store'
import { openDialogs } from '../../core/ui/dialogs'
import { listen, render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { run } from '../../core/ui/testing'
import { install } from '../../modules'
import { startScreen } from '../menu/menu.view'

const PASSWORD = 'blue camel 7'
const user = (id: string, role: string): User => ({ ...newUser(role), id, name: id, pw: hashPw(PASSWORD) })
const element = (selector: string) => document.querySelector<HTMLInputElement>(selector)

function enter(selector: string, value: string, event: string) {
  const field = element(selector) as HTMLInputElement
  field.value = value
  // A value set from code fires no event, so the handlers would not hear of it without this.
  field.dispatchEvent(new Event(event, { bubbles: true }))
}

async function logIn(id: string) {
  enter('#lgU', id, 'change')
  enter('#lgP', PASSWORD, 'input')
  element('#signIn .btn.pri')?.click()
  // The card disappears only after the password has been checked.
  await expect.poll(() => element('#signIn')).toBe(null)
}

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  openStore(freshState())
  chooseMeta({ login: true, users: [user('boss', 'Admin'), user('huda', 'Sales'), user('ola', 'Employee')] })
  signInAs('boss')
  S.view = 'set'
  render()
})

test('nobody meets what the user before him left on the screen', async () => {
  await run('userModal', 'huda')
  enter('#user-name', 'Half a name', 'input')
  await run('logout')
  // Logging out empties the whole screen state and puts the cursor in the password field.
  expect([S, openDialogs().length, element('#nav'), document.activeElement?.id]).toEqual([{}, 0, null, 'lgP'])

  await logIn('huda')
  expect([S.view, element('#nav')?.textContent?.includes('Settings')]).toEqual([startScreen(), false])

  // Somebody deletes a user on another computer who has a dialog open.
  await run('myPwModal')
  // Takes Huda out of the list while her dialog is open, after which the render must close it and
  // show the sign-in card.
  chooseMeta({ users: [user('boss', 'Admin')] })
  render()
  expect([element('dialog'), element('#signIn') !== null]).toEqual([null, true])
  await logIn('boss')
  expect(element('dialog')).toBe(null)
})

test('one password is checked once, however often somebody presses Enter, and the page tells that it is', async () => {
  await run('logout')
  enter('#lgU', 'huda', 'change')
  const box = element('#lgP') as HTMLInputElement
  box.value = 'red falcon 9'
  // The loop runs once per letter, so Enter is pressed three times without waiting in between.
  for (const _ of 'two') box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  const button = () => element('#signIn .btn.pri')?.getAttribute('aria-busy')
  expect(button()).toBe('true')
  // Types something else while the first password is still being checked. It must survive, because
  // login empties the field only if it still holds what was checked.
  box.value = 'blue camel'
  await expect.poll(() => button()).toBe(null)
  // Three presses count as one failed try.
  expect([LOGIN_FAILS.get('huda')?.n, box.value, element('#lgU')?.value]).toEqual([1, 'blue camel', 'huda'])
  expect(element('#signIn [role="status"]')?.textContent).toBe('Wrong password')
})

test('whoever was shut out while he worked needs his password again, whoever lost a company gets another', async () => {
  const { companies, current } = ST.meta
  // What is given in more overrides the usual Huda, and the render lets the page react as it would
  // to a change from elsewhere.
  const change = (more: Partial<User>) => {
    chooseMeta({ users: [user('boss', 'Admin'), { ...user('huda', 'Sales'), ...more }] })
    render()
  }
  // The company needs its data in the store as well as its entry in the list, since it is going to
  // be opened.
  ST.cos.two = emptyCo('Second')
  chooseMeta({ companies: [...companies, { id: 'two', name: 'Second' }] })
  signInAs('huda')
  S.picked = { list: 'customers', id: 'cu1' }
  // The open company is no longer among hers, so the other one opens and the customer picked in
  // the old one is forgotten.
  change({ cos: ['two'] })
  expect([ST.meta.current, S.picked, element('#wsSel')?.textContent?.trim()]).toEqual(['two', undefined, 'Second'])
  // No company has this id, so there is nothing left to open for her.
  change({ cos: ['gone'] })
  expect(element('#noScreens')).not.toBe(null)
  // One render while she is switched off signs her out. Switching her on again in the next line
  // does not bring her back in.
  change({ off: true, cos: [current] })
  change({ off: false })
  expect([element('#nav'), element('#signIn') !== null]).toEqual([null, true])
})

test('a user gives himself another password', async () => {
  await run('myPwModal')
  enter('#myPw-current', PASSWORD, 'input')
  for (const field of ['#myPw-password', '#myPw-again']) enter(field, 'red falcon 9', 'input')
  await run('myPw')
  // The first user in the list is the Admin, who is the one signed in.
  expect([await pwVerify('red falcon 9', ST.meta.users[0]?.pw ?? ''), element('dialog')]).toEqual([true, null])
})

test('a user without screens is told so, and can log out', async () => {
  signInAs('ola')
  render()
  expect(element('#main')?.textContent).toContain('There are no screens for you yet')
  element('#noScreens .btn')?.click()
  // Logging out first waits for unfinished work to be kept, so the card comes later than the
  // click.
  await expect.poll(() => element('#signIn')).not.toBe(null)
})

test('a typed password stays in its field and never in the markup', async () => {
  await run('userModal', 'huda')
  enter('#user-password', 'red falcon 9', 'input')
  await run('setRole', 'Viewer')
  expect(element('#user-password')?.value).toBe('red falcon 9')
  // Neither the typed text nor anything that looks like a stored hash may be in the markup.
  expect(document.body.innerHTML).not.toMatch(/red falcon|pbkdf2|[0-9a-f]{64}/)
  await run('logout')
  enter('#lgP', 'red falcon 9', 'input')
  // Fails, since this is not the password of any of the three users, and must leave the field
  // empty.
  await run('login')
  expect([element('#lgP')?.value, document.body.innerHTML.includes('red falcon')]).toEqual(['', false])
})
