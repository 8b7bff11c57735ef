import { afterAll, beforeAll, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { put, remove, whole } from '../../core/records/records'
import { ST, storeWith } from '../../core/store'
import { startServer } from '../server/testing'
import { watchChanges } from './state'
import { another, at, connectTo, foundBy, type Network, restart, synced } from './testing'

let server: Awaited<ReturnType<typeof startServer>>
let network: Network
let firms = 0
beforeAll(async () => {
  server = await startServer()
  network = connectTo(server)
  watchChanges()
})
afterAll(() => server.stop())

/** Two computers of a firm that hold the same. */
async function firm(company = newCompany({})) {
  const one = await foundBy(storeWith(company), `firm${firms++}`)
  const other = another(one)
  await synced(one)
  await synced(other)
  return { one, other }
}
const open = () => Object.values(ST.cos)[0]!
const customer = (id: string, name = id) => ({ id, name }) as never

test('what is on one computer comes to the others, and what changes there comes back', async () => {
  const { one, other } = await firm(newCompany({ customers: [customer('c1'), customer('c2')] }))
  await at(other, () => {
    expect(open().customers.map(({ id }) => id)).toEqual(['c1', 'c2'])
    whole(open(), () => {
      put(open(), 'customers', customer('c1', 'Changed'))
      put(open(), 'customers', customer('c3'))
      remove(open(), 'customers', 'c2')
    })
  })
  restart(other)
  await synced(other)
  await synced(one)
  await at(one, () => expect(open().customers).toMatchObject([{ name: 'Changed' }, { id: 'c3' }]))
})
