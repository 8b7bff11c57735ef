/*
 * Follows what other programs do on the company server, from making a key to the books on each
 * computer. A program is played by server.call with a key, a computer by a device inside at, and
 * what one computer has reaches another through synced. The tests share one server, but each
 * founds a company of its own, so none builds on the records of another. The install of apidocs
 * has to run first, as it adds the steps that complete, number and hold such documents while
 * syncing.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { approve } from '../../approvals/requests'
import { addRule, blankRule } from '../../approvals/rules'
import { signInAs } from '../../core/access/access'
import { newUser, putUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { storeWith } from '../../core/store'
import { T } from '../../core/trade/doctypes'
import { custBalance } from '../../core/trade/parties'
import { today } from '../../core/values/dates'
import { cloudSignin } from '../link/link'
import { startServer } from '../server/testing'
import { open } from '../sync/office.testing'
import { callsFor, cloudSync } from '../sync/run'
import { syncState, watchChanges } from '../sync/state'
import { another, at, connectTo, foundBy, synced } from '../sync/testing'
import { cloudUserSave, cloudUsers } from '../users/users'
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

/**
 * Asked for anew at each use, so that it runs within the device that at has set up.
 */
const call = () => callsFor('')

test('a key opens what it is for, and only its beginning is kept', async () => {
  const one = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal' }] })), 'keys')
  await synced(one)
  const { key, secret, keys, hooks } = await at(one, async () => {
    await expect(newKey(call(), open(), ' ', ['read:customers'])).rejects.toThrow('Name the key')
    await expect(newKey(call(), open(), 'Shop', [])).rejects.toThrow('at least one permission')
    const key = await newKey(call(), open(), 'Shop', ['read:customers'])
    const secret = await newHook(call(), open(), ' https://shop.example.com/in ', ['customers.created'])
    // Exactly two entries: the two refused tries before them left none.
    expect(open().audit.map(({ action }) => action)).toEqual(['API key made', 'Webhook added'])
    const [keys, hooks] = [await call()('ql_api_key_list', {}), await call()('ql_hook_list', {})]
    return { key, secret, keys, hooks }
  })
  expect(key).toMatch(/^ql_live_[0-9a-f]{40}$/)
  expect(secret).toMatch(/^[0-9a-f]{32}$/)
  // The kept beginning has 14 characters: ql_live_ and the first six of the 40 hex digits, enough
  // to tell keys apart in a list.
  expect([keys, hooks]).toMatchObject([
    [{ name: 'Shop', prefix: key.slice(0, 14), last_used: null, revoked: false }],
    [{ url: 'https://shop.example.com/in', events: ['customers.created'], fails: 0 }],
  ])
  // Key and secret are handed out once, when they are made. Neither the server's lists nor the
  // store of this computer may contain them.
  for (const hidden of [key, secret]) expect(JSON.stringify([keys, hooks, one.store])).not.toContain(hidden)

  const read = (p_table: string) => server.call('ql_api_v1_list', { p_key: key, p_table })
  expect((await read('customers')).records).toEqual([{ id: 'c1', name: 'Amal' }])
  for (const table of ['items', 'employees']) await expect(read(table)).rejects.toThrow('may not read')
  // The right to read a table doesn't include writing to it, so even customers are refused here.
  const p_record = { name: 'Mine' }
  await expect(server.call('ql_api_v1_save', { p_key: key, p_table: 'customers', p_record })).rejects.toThrow(
    'may not write',
  )
})

test('an order of another program is whole on every computer, and changes no closed month', async () => {
  const one = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal' }] })), 'orders')
  await synced(one)
  const key = await at(one, () => newKey(call(), open(), 'Shop', ['write:docs']))
  // The record is spread last, so a test can replace the type and the empty lines.
  const save = (record: object) =>
    server.call('ql_api_v1_save', { p_key: key, p_table: 'docs', p_record: { type: 'SO', lines: [], ...record } })
  const date = '2026-05-04'
  // Leaves out the name, due date, status, number, quantity, tax and unit, all of which the
  // computers have to add.
  await save({ id: 'o1', date, partyId: 'c1', lines: [{ desc: 'Pen', price: 3 }] })
  await save({ id: 'o2', date, partyId: 'nobody', number: 'WEB-7' })
  const other = another(one)
  // The second turn of the other computer fetches what the first one has written in between.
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
  // The new date is open, but the stored order is from May. Moving it would change a closed month,
  // so this is refused too.
  await expect(save({ id: 'o2', date: '2026-06-01' })).rejects.toThrow('The books are closed')
  await expect(save({ date: '' })).rejects.toThrow('needs its type and its date')
  await save({ date: '2026-06-01' })
})

test('another program writes nothing that no screen could show, and that closed months follow from', async () => {
  const pen = { id: 'i1', name: 'Pen', track: true, cost: 2, openQty: 5, price: 3 }
  const one = await foundBy(storeWith(newCompany({ items: [pen], settings: { closedTo: '2026-05-31' } })), 'sound')
  await synced(one)
  const key = await at(one, () => newKey(call(), open(), 'Shop', ['write:docs', 'write:items', 'write:customers']))
  const save = (p_table: string, p_record: object) => server.call('ql_api_v1_save', { p_key: key, p_table, p_record })
  const order = { type: 'SO', date: '2026-06-02', lines: [] }
  // Each row is a table, a record and a part of the refusal it must cause. June has no 31st. The
  // last three would change opening stock, cost or an opening balance, from which the closed
  // months are calculated.
  for (const [table, record, why] of [
    ['items', { price: 5 }, 'needs its name'],
    ['customers', { name: { first: 'Amal' } }, 'are texts'],
    ['docs', { ...order, type: 'SALE' }, 'no type'],
    ['docs', { ...order, date: '2026-06-31' }, 'out of range'],
    ['docs', { ...order, lines: [{ desc: 5 }] }, 'with texts'],
    ['docs', { ...order, cur: 'USD' }, 'needs its rate'],
    ['items', { id: 'i1', openQty: 500 }, 'books are closed'],
    ['items', { id: 'i1', cost: 4 }, 'books are closed'],
    ['customers', { name: 'Amal', openBal: 70 }, 'books are closed'],
  ] as const)
    await expect(save(table, record), why).rejects.toThrow(why)
  // A cost of 2 written as text equals the stored one, so it is no change to closed months, and
  // the new price gets through.
  await save('items', { ...pen, cost: '2', price: 4 })
  // A new item may have a cost, as it has no opening quantity that the cost would give a value to.
  await save('items', { name: 'Ink', cost: 4 })
  await save('docs', { ...order, cur: 'USD', rate: 3.67 })
  // Goes through every type the app knows, so a type added to T that the server doesn't accept
  // fails here.
  for (const type of Object.keys(T)) await save('docs', { ...order, type })

  // What an Admin deletes doesn't come back this way.
  const [cid] = Object.keys(one.store.cos)
  await server.db.query(`update ql.records set v = null where c = 'meta:companies' and id = $1`, [cid])
  await expect(save('docs', order)).rejects.toThrow('not known')
})

test('what another program sells waits for its approver like everything else, on every computer once', async () => {
  const one = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal' }] })), 'held')
  const steps = [{ who: ['role:Accountant'], mode: 'any' as const }]
  await at(one, () => addRule(open(), { ...blankRule(), name: 'Large', min: 100, steps }))
  await synced(one)
  const key = await at(one, () => newKey(call(), open(), 'Shop', ['write:docs']))
  const save = (id: string, price: number, more = {}) => {
    const p_record = { id, type: 'TI', date: today(), partyId: 'c1', lines: [{ desc: 'Pen', price }], ...more }
    return server.call('ql_api_v1_save', { p_key: key, p_table: 'docs', p_record })
  }
  await save('small', 99)
  // Exactly 100 reaches the rule's minimum, while 99 stays below it. isTaken would take a number
  // together with a creation time as a sign that the document was already dealt with, so a time
  // sent by the program must not keep it out of the queue.
  await save('large', 100, { number: 'WEB-1', pos: true, created: 1 })
  const other = another(one)
  // Two rounds, so that each computer also receives what the other did after its first turn.
  for (const device of [other, one, other, one]) await synced(device)
  const states = () => open().docs.map(({ id, appr }) => [id, appr])
  for (const device of [one, other])
    await at(device, () => {
      expect(states()).toEqual([
        ['small', undefined],
        ['large', 'pending'],
      ])
      // Only the small invoice counts towards the balance while the large one waits. Both
      // computers had the documents in hand, and still no conflict may come of it.
      expect([custBalance(open(), 'c1'), syncState().conflicts]).toEqual([99, []])
    })
  // Once a computer has taken the document over, the program can't write it again, not even with a
  // key that may write documents.
  await expect(save('small', 5000)).rejects.toThrow('Somebody has written this document')

  // Neither an approval nor another rule brings it back into the queue.
  await at(one, () => {
    approve(open(), 'd:large')
    // This rule has the same steps but not the minimum of 100. It comes after the document was
    // taken, and takeThem passes by whatever isTaken already accepts.
    addRule(open(), { ...blankRule(), name: 'All', steps })
  })
  for (const device of [one, other, one]) await synced(device)
  // The approved 100 joins the 99, which makes 199, and the second document no longer waits.
  await at(one, () => expect([custBalance(open(), 'c1'), states()[1]]).toEqual([199, ['large', undefined]]))
})

test('whoever sells takes it over, also without the right to change what is stored', async () => {
  const one = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal' }] })), 'few')
  await synced(one)
  const { key, sara } = await at(one, async () => {
    const sara = { ...newUser('Sales Executive'), id: 'u2', name: 'Sara' }
    putUser(sara)
    await cloudUserSave(sara.id, 'blue camel 7')
    const { token, view } = await cloudSignin(CLOUD() as ServerLink, sara.name, 'blue camel 7')
    // Sara works on a computer of her own with her own token and view, so the server judges her
    // writes by her rights and not by those of whoever founded the company.
    return { key: await newKey(call(), open(), 'Shop', ['write:docs']), sara: { ...another(one), token, view } }
  })
  // An order and an invoice, each without a number, so that both have to be taken over and
  // numbered.
  for (const type of ['SO', 'TI'])
    await server.call('ql_api_v1_save', {
      p_key: key,
      p_table: 'docs',
      p_record: { id: type, type, date: today(), partyId: 'c1', lines: [{ desc: 'Pen', price: 9 }] },
    })
  await at(sara, async () => {
    await cloudUsers()
    signInAs('u2')
    for (const _ of 'two') await cloudSync()
  })
  await synced(one)
  // A number that was refused would be gone.
  await at(one, () => expect(open().audit.filter(({ user }) => user === 'Sara')).toHaveLength(2))
})
