/*
 * Checks who gets the developer tools by three signs that must agree: the button in the menu, the
 * call that reaches the desktop, and the last answer given to `allowTools`. Without sign-in they
 * are there; with it, only the Admin has them, while Sales and a user not yet signed in are
 * refused.
 */
import { expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import type { DesktopBridge } from '../../core/host'
import { freshState } from '../../core/sample/sample'
import { chooseMeta, openStore } from '../../core/store'
import { A } from '../../core/ui/actions'
import { render } from '../../core/ui/page'
import { texts } from '../../core/ui/testing'
import { install } from '../../modules'

test('while users sign in, the tools for developers are for Admins who did', () => {
  const allowTools = vi.fn<DesktopBridge['allowTools']>(async () => {})
  const look = vi.fn<DesktopBridge['look']>(async () => {})
  vi.stubGlobal('desktop', { allowTools, look } satisfies Partial<DesktopBridge>)
  install()
  openStore(freshState())
  /** Whether they are in the menu, open by it, and stay open however the browser opened them. */
  function tools() {
    render()
    // Only `look` is cleared, as its calls are counted anew; of `allowTools` the latest value
    // counts.
    look.mockClear()
    try {
      // Called directly, so a hidden button alone wouldn't pass.
      A.look?.('developerTools' as never)
    } catch {
      // Refused.
    }
    return [
      texts('#menuBar button:not([hidden])').includes('Toggle developer tools'),
      look.mock.calls.length > 0,
      allowTools.mock.lastCall?.[0],
    ]
  }
  expect(tools()).toEqual([true, true, true])
  chooseMeta({ login: true, users: ['Admin', 'Sales'].map(role => ({ ...newUser(role), id: role, name: role })) })
  for (const [user, allowed] of [
    ['', false],
    ['Admin', true],
    ['Sales', false],
  ] as const) {
    signInAs(user)
    expect([user, ...tools()]).toEqual([user, allowed, allowed, allowed])
  }
})
