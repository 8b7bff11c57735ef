/*
 * Sends a company with `DOCS` documents from one device, then downloads it to a second one whose
 * sync is broken off once. The second run has to complete what the first left behind.
 */
import { afterAll, expect, test } from 'vitest'
import { tradingCompany } from '../../../bench/company'
import { balances } from '../../books/balances'
import { storeWith } from '../../core/store'
import { startServer } from '../server/testing'
import { open } from './office.testing'
import { another, at, connectTo, foundBy, restart, synced } from './testing'

// `node scripts/longsync.mjs` downloads 50,000 documents.

const DOCS = Number(process.env.DOCS ?? 1500)

const server = await startServer()
const network = connectTo(server)
afterAll(() => server.stop())

test('a first download that is interrupted goes on where it was', async () => {
  const company = tradingCompany(DOCS)
  const first = await foundBy(storeWith(company), 'large')
  let start = performance.now()
  expect(await synced(first)).toBe(true)
  console.log(`${DOCS} documents: sent in ${Math.round(performance.now() - start)} ms`)

  const other = another(first)
  let calls = 0
  // Disturbs the second call only. That sync reports false, yet `had` must be above 0: what
  // arrived before the break stays. After the restart the count goes on from there, so nothing is
  // disturbed again.
  network.next = () => (++calls === 2 ? 'call' : undefined)
  start = performance.now()
  expect(await synced(other)).toBe(false)
  const had = await at(other, () => open().docs.length + open().items.length)
  restart(other)
  expect(await synced(other)).toBe(true)
  console.log(`received in ${Math.round(performance.now() - start)} ms`)
  expect(had).toBeGreaterThan(0)
  await at(other, () => {
    expect(open().docs).toHaveLength(DOCS)
    expect(balances(open())).toEqual(balances(company))
  })
})
