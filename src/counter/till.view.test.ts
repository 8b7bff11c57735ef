/*
 * Checks that a sale begun at the counter stays with its company when another one opens, and is
 * parked when the user signs out.
 */
import { beforeAll, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import { openDialogs } from '../core/ui/dialogs'
import { openCompany } from '../core/ui/state'
import { run } from '../core/ui/testing'
import { install } from '../modules'
import { till } from './till.view'

// Parking at sign-in and sign-out hangs on hooks that `install` adds, so it must run first.
beforeAll(install)

test('a sale waits at its counter, whoever signs in and whichever company opens', async () => {
  openStore(storeWith(newCompany({ items: [{ id: 'pen', name: 'Pen', price: 2 }] })))
  const shop = ST.meta.current
  ST.cos.other = newCompany({})
  chooseMeta({ login: true, users: [{ ...newUser('Admin'), id: 'a', name: 'Amal' }] })
  signInAs('a')
  await run('posAdd', 'pen', 3)
  await run('switchCo', 'other')
  expect([openDialogs(), till().cart]).toEqual([[], []])
  openCompany(shop)
  expect(till().cart).toHaveLength(1)
  await run('logout')
  signInAs('a')
  // The cart is empty because its sale was moved to `held`, from where `posResume` fetches it by
  // its index, 0.
  expect([openDialogs(), till().cart]).toEqual([[], []])
  await run('posResume', 0)
  expect(till()).toMatchObject({ cart: [{ name: 'Pen', qty: 3 }], held: [] })
})
