/*
 * Goes through signing in and out on a drawn page: it fills fields, clicks buttons, runs actions
 * and looks at the state and markup that follow. The handlers are installed once, while each test
 * gets a new store with three users who share one password, and begins with the Admin signed in on
 * the settings screen.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../core/access/access'
import { hashPw } from '../core/access/passwords'
import { newUser, type User } from '../core/access/users'
import { freshState } from '../core/sample/sample'
import { chooseMeta, openStore } from '../core/store'
import { A } from '../core/ui/actions'
import { openDialogs } from '../core/ui/dialogs'
import { listen, perform, render } from '../core/ui/page'
import { S } from '../core/ui/state'
import { install } from '../modules'
import { startScreen } from './menu.view'

const PASSWORD = 'blue camel 7'
const user = (id: string, role: string): User => ({ ...newUser(role), id, name: id, pw: hashPw(PASSWORD) })
/**
 * A key that is not in A does nothing instead of failing, so a misspelt name shows up only in the
 * expectations.
 */
const run = (key: string, ...args: unknown[]) => perform(() => A[key]?.(...(args as never[])))
const element = (selector: string) => document.querySelector<HTMLInputElement>(selector)

function enter(selector: string, value: string, event: string) {
  const field = element(selector) as HTMLInputElement
  field.value = value
  // Setting a value from code fires no event, so it is sent by hand. It bubbles to reach listeners
  // further up the page.
  field.dispatchEvent(new Event(event, { bubbles: true }))
}

async function logIn(id: string) {
  enter('#lgU', id, 'change')
  enter('#lgP', PASSWORD, 'input')
  element('#signIn .btn.pri')?.click()
  // The password check is asynchronous, so the card goes away some time after the click.
  await vi.waitFor(() => expect(element('#signIn')).toBe(null))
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
  expect([S, openDialogs().length, element('#nav')]).toEqual([{}, 0, null])

  await logIn('huda')
  expect([S.view, element('#nav')?.textContent?.includes('Settings')]).toEqual([startScreen(), false])

  // Somebody deletes a user on another computer who has a dialog open.
  await run('myPwModal')
  // Huda is no longer in the list while her dialog is open. The next render has to close it and
  // ask for a sign-in.
  chooseMeta({ users: [user('boss', 'Admin')] })
  render()
  expect([element('dialog'), element('#signIn') !== null]).toEqual([null, true])
  await logIn('boss')
  // The dialog that Huda left must not come back for the next user.
  expect(element('dialog')).toBe(null)
})

test('a user without screens is told so, and can log out', async () => {
  signInAs('ola')
  render()
  expect(element('#main')?.textContent).toContain('There are no screens for you yet')
  element('#noScreens .btn')?.click()
  expect(element('#signIn')).not.toBe(null)
})

test('a typed password stays in its field and never in the markup', async () => {
  await run('userModal', 'huda')
  enter('#user-password', 'red falcon 9', 'input')
  await run('setRole', 'Viewer')
  expect(element('#user-password')?.value).toBe('red falcon 9')
  // Besides the typed text, this rules out a stored hash, by its “pbkdf2” or by 64 hexadecimal
  // digits in a row.
  expect(document.body.innerHTML).not.toMatch(/red falcon|pbkdf2|[0-9a-f]{64}/)
  await run('logout')
  enter('#lgP', 'red falcon 9', 'input')
  // This is not the password of the users above, so the attempt fails and the field must be
  // emptied.
  await run('login')
  expect([element('#lgP')?.value, document.body.innerHTML.includes('red falcon')]).toEqual(['', false])
})
