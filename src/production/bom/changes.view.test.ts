/*
 * Takes one change of a bill of materials from request to approval by driving the registered
 * actions and reading the toasts and the drawn page. Ann raises it from the item dialog and again
 * from the BOM dialog, then Bob decides. The steps share one store and build on each other, so
 * their order matters.
 */
import { beforeAll, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { byId, choose } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { listen, render } from '../../core/ui/page'
import { CO, S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { bomSet } from './bom'

beforeAll(() => {
  install()
  listen()
})

test('both dialogs send a change on to somebody else, who sees what is new', async () => {
  const items = ['wood', 'dust', 'pallet'].map(id => ({ id, name: id, track: true }))
  openStore(storeWith(newCompany({ items })))
  const perms = { stock: 'edit', items: 'edit' } as const
  const users = ['Ann', 'Bob'].map(name => ({ ...newUser('Custom role'), id: name, name, perms }))
  chooseMeta({ login: true, users })
  signInAs('Ann')
  // A first recipe has none before it, so it only stores its note and the pallet stays at v1.
  bomSet(CO(), 'pallet', { bom: [{ itemId: 'wood', qty: 1 }], route: [], note: 'First' })
  choose(CO(), { ecoOn: true })
  S.view = 'mfg'
  S.listTabs = { mfg: 'eco' }
  render()

  await run('itemModal', 'pallet')
  await run('item-bomSet', 'l1', 'qty', '3')
  await run('saveItem')
  expect(said()).toMatch('ECO-0001: the BOM change waits')
  // An item holds one request, so ECO-0002 takes the place of ECO-0001. This dialog starts from
  // the recipe in use, with wood at 1, which is why Bob later sees only the by-product in bold.
  await run('bomEdit', 'pallet')
  await run('bom-byAdd')
  await run('bom-bySet', document.activeElement?.id.split('-')[2], 'itemId', 'dust')
  await run('bomSet', 'note', 'Sell the dust')
  await run('bomSave', 'pallet')
  expect(said()).toMatch('ECO-0002: the BOM change waits')

  const acts = () => texts('#main .card button:not([role])')
  // Ann raised the change, so Approve is missing. Her rights lack 'set', so the checkbox is
  // missing, too.
  expect([acts(), document.querySelector('#eco-on')]).toEqual([['Reject'], null])
  signInAs('Bob')
  render()
  expect([acts(), texts('#main td b')]).toEqual([['Approve', 'Reject'], ['By-product: dust × 1']])
  await run('ecoApprove', 'pallet')
  expect(said()).toBe('ECO-0002 approved – pallet is now v2')
  expect(byId(CO().items, 'pallet')).toMatchObject({ bomNote: 'Sell the dust · ECO-0002 approved by Bob' })
  // Bob has no 'set' right either: the switch has to stay on.
  await run('ecoToggle', false)
  expect(CO().settings.ecoOn).toBe(true)
  signInAs('')
})
