/*
 * Checks that `withoutSecrets` leaves out what `SECRETS` lists, keeps in a backup what is needed
 * there, and doesn't touch the object it is given.
 */
import { expect, test } from 'vitest'
import { SECRETS, withoutSecrets } from './secrets'

test('secrets stay in the program, apart from those that a backup needs', () => {
  SECRETS.push({ at: 'cos.*.settings.link.key', inBackups: false })
  const link = { url: 'https://example.com', key: 'K' }
  const store = { meta: { users: [{ id: 'u1', pw: 'hash' }] }, cos: { co1: { settings: { name: 'A', link } } } }
  const open = { name: 'A', link: { url: link.url } }

  expect(withoutSecrets(store, '')).toEqual({ meta: { users: [{ id: 'u1' }] }, cos: { co1: { settings: open } } })
  expect(withoutSecrets(store, '', true)).toEqual({ meta: store.meta, cos: { co1: { settings: open } } })
  // The second argument tells where the value stands in the store, so that paths from the top also
  // fit a part of it.
  expect(withoutSecrets(store.cos.co1.settings, 'cos.*.settings')).toEqual(open)
  expect(store.cos.co1.settings.link.key).toBe('K')
})
