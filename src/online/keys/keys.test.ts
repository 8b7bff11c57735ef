import { afterAll, beforeAll, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { storeWith } from '../../core/store'
import { startServer } from '../server/testing'
import { open } from '../sync/office.testing'
import { callsFor } from '../sync/run'
import { watchChanges } from '../sync/state'
import { another, at, connectTo, foundBy, synced } from '../sync/testing'
import { install } from './apidocs'
import { newHook, newKey } from './keys'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
  connectTo(server)
  watchChanges()
  install()
})
afterAll(() => server.stop())

const call = () => callsFor('')

test('a key opens what it is for, and only its beginning is kept', async () => {
  const one = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal' }] })), 'keys')
  await synced(one)
  const { key, secret, keys, hooks } = await at(one, async () => {
    await expect(newKey(call(), open(), ' ', ['read:customers'])).rejects.toThrow('Name the key')
    await expect(newKey(call(), open(), 'Shop', [])).rejects.toThrow('at least one permission')
    const key = await newKey(call(), open(), 'Shop', ['read:customers'])
    const secret = await newHook(call(), open(), ' https://shop.example.com/in ', ['customers.created'])
    expect(open().audit.map(({ action }) => action)).toEqual(['API key made', 'Webhook added'])
    const [keys, hooks] = [await call()('ql_api_key_list', {}), await call()('ql_hook_list', {})]
    return { key, secret, keys, hooks }
  })
  expect(key).toMatch(/^ql_live_[0-9a-f]{40}$/)
  expect(secret).toMatch(/^[0-9a-f]{32}$/)
  expect([keys, hooks]).toMatchObject([
    [{ name: 'Shop', prefix: key.slice(0, 14), last_used: null, revoked: false }],
    [{ url: 'https://shop.example.com/in', events: ['customers.created'], fails: 0 }],
  ])
  for (const hidden of [key, secret]) expect(JSON.stringify([keys, hooks, one.store])).not.toContain(hidden)

  const read = (p_table: string) => server.call('ql_api_v1_list', { p_key: key, p_table })
  expect((await read('customers')).records).toEqual([{ id: 'c1', name: 'Amal' }])
  for (const table of ['items', 'employees']) await expect(read(table)).rejects.toThrow('may not read')
  const p_record = { name: 'Mine' }
  await expect(server.call('ql_api_v1_save', { p_key: key, p_table: 'customers', p_record })).rejects.toThrow(
    'may not write',
  )
})

test('an order of another program is whole on every computer, and changes no closed month', async () => {
  const one = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal' }] })), 'orders')
  await synced(one)
  const key = await at(one, () => newKey(call(), open(), 'Shop', ['write:docs']))
  const save = (record: object) =>
    server.call('ql_api_v1_save', { p_key: key, p_table: 'docs', p_record: { type: 'SO', lines: [], ...record } })
  const date = '2026-05-04'
  await save({ id: 'o1', date, partyId: 'c1', lines: [{ desc: 'Pen', price: 3 }] })
  await save({ id: 'o2', date, partyId: 'nobody', number: 'WEB-7' })
  const other = another(one)
  for (const device of [other, one, other]) await synced(device)
  for (const device of [one, other])
    await at(device, () =>
      expect(open().docs).toMatchObject([
        {
          ...{ partyName: 'Amal', due: date, status: '', number: 'SO-2026-0001' },
          lines: [{ desc: 'Pen', qty: 1, price: 3, tax: 0, unit: '' }],
        },
        { partyName: '(API)', number: 'WEB-7' },
      ]),
    )
  await at(one, () => choose(open(), { closedTo: '2026-05-31' }))
  await synced(one)
  await expect(save({ date })).rejects.toThrow('The books are closed')
  await expect(save({ id: 'o2', date: '2026-06-01' })).rejects.toThrow('The books are closed')
  await expect(save({ date: '' })).rejects.toThrow('needs its type and its date')
  await save({ date: '2026-06-01' })
})
