/*
 * Runs a small store through withoutSecrets as an export, as a backup and as a single part, then
 * checks that the store itself kept its key.
 */
import { expect, test } from 'vitest'
import { SECRETS, withoutSecrets } from './secrets'

test('secrets stay in the program, apart from those that a backup needs', () => {
  // With inBackups false, this key is missing from the backup below too, while pw and pin stay in
  // it.
  SECRETS.push({ at: 'cos.*.settings.link.key', inBackups: false })
  const link = { url: 'https://example.com', key: 'K' }
  const binRec = [{ tb: 'employees', rec: { id: 'e1', pin: '4711' } }]
  const store = { meta: { users: [{ id: 'u1', pw: 'hash' }] }, cos: { co1: { settings: { name: 'A', link }, binRec } } }
  const open = { name: 'A', link: { url: link.url } }

  const deleted = [{ tb: 'employees', rec: { id: 'e1' } }]
  expect(withoutSecrets(store, '')).toEqual({
    meta: { users: [{ id: 'u1' }] },
    cos: { co1: { settings: open, binRec: deleted } },
  })
  expect(withoutSecrets(store, '', true)).toEqual({ meta: store.meta, cos: { co1: { settings: open, binRec } } })
  // The place is cut off each way that begins with it, so "cos.*.settings.link.key" is walked as
  // link, then key.
  expect(withoutSecrets(store.cos.co1.settings, 'cos.*.settings')).toEqual(open)
  expect(store.cos.co1.settings.link.key).toBe('K')
})
