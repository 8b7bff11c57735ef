/*
 * Plays random work on three devices that share a company, with calls that fail and changes made
 * while a sync is under way. Once the disturbances end, the devices sync until they agree, and
 * each id ever noted must still be found somewhere. Then the conflicts are decided device by
 * device, and the books must agree again. `ST` is shared by the whole program, so a device's data
 * is read and changed inside `at`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { balances } from '../../books/balances'
import { journal } from '../../books/journal'
import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { TABLES } from '../../core/kinds/collections'
import { byId } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { stockSummary } from '../../core/stock/costing'
import { ST, storeWith } from '../../core/store'
import { canon } from '../../core/values/canon'
import { startServer } from '../server/testing'
import { keepTheirs, useMine } from './conflicts'
import { dupNumbers } from './duplicates'
import { idsOf, open, shop, worker } from './office.testing'
import { syncState, waitingChanges, watchChanges } from './state'
import { another, at, connectTo, type Device, foundBy, type Network, restart, synced } from './testing'

// A day's work in three shops with one company. `node scripts/longsync.mjs 10000` makes it a long one.

const STEPS = Number(process.env.STEPS ?? 300)
/** Another one is another day. */
const SEED = Number(process.env.SEED ?? 0)

let server: Awaited<ReturnType<typeof startServer>>
let network: Network
beforeAll(async () => {
  server = await startServer()
  network = connectTo(server)
  watchChanges()
})
afterAll(() => server.stop())

/** All that a company is, and what its books make of it. */
function told(company: Company) {
  const lists = TABLES.filter(name => name !== 'audit').map(name => [name, company[name]])
  return {
    ...Object.fromEntries(lists),
    settings: { ...company.settings },
    journal: journal(company),
    balances: Object.fromEntries(balances(company)),
    stock: stockSummary(company),
  }
}

/** Syncs until nobody has anything new for the others. */
async function settle(devices: readonly Device[]) {
  // One round isn't enough: what the last device sends reaches the first only in the next one, and
  // merging or bringing records back makes new changes that have to be sent in turn.
  for (let round = 0; round < 4; round++) for (const device of devices) expect(await synced(device)).toBe(true)
}

async function demandSame(devices: readonly Device[]) {
  const all: ReturnType<typeof told>[] = []
  for (const device of devices) {
    all.push(
      await at(device, () => {
        expect(waitingChanges()).toEqual([])
        expect(open().payments.filter(({ docId }) => docId && !byId(open().docs, docId))).toEqual([])
        // The way through text gives a plain copy that shares nothing with the store of the
        // device.
        return JSON.parse(canon(told(open())))
      }),
    )
  }
  const [first, ...others] = all
  // Compared part by part, so that a failure names the list or report that differs.
  for (const other of others)
    for (const part in first) expect(other[part as never], part).toEqual(first?.[part as never])
}

/** Nobody can have it his way where others have gone on with theirs. */
function decide(id: string, isMine: boolean) {
  try {
    ;(isMine ? useMine : keepTheirs)(id)
  } catch (error) {
    // A refusal is an expected answer, for instance when others have added something to a record
    // that was deleted here. Anything else is a real failure.
    if (!(error instanceof Refusal)) throw error
    keepTheirs(id)
  }
}

test('three shops that are offline now and then end with the same books, and nothing is lost', async () => {
  const draw = chance()
  for (let at = 0; at < SEED; at++) draw(0, 1)
  const gone = new Set<string>()
  const work = worker(draw, gone)
  const first = await foundBy(storeWith(shop()), 'shops')
  await synced(first)
  const devices = [first, another(first), another(first)]
  await settle(devices)

  const made = new Set<string>()
  const note = () => {
    for (const id of idsOf(open())) made.add(id)
  }
  network.next = () => ([undefined, undefined, undefined, 'call', 'answer'] as const)[draw(0, 4)]
  // Runs while a sync is under way, and does some work in one of four cases: a record may change
  // between being sent and being confirmed.
  network.during = () => {
    if (draw(0, 3)) return
    work()
    note()
  }
  // Steps are counted inside the turn, up to 12 at a time, so a run may go up to 11 beyond
  // `STEPS`.
  for (let step = 0; step < STEPS; ) {
    const device = devices[draw(0, 2)] as Device
    await at(device, () => {
      for (let left = draw(1, 12); left; left--) {
        work()
        step++
      }
      note()
    })
    if (!draw(0, 9)) restart(device)
    // Two turns of three end with a sync. Its result isn't checked, as it may well fail here.
    if (draw(0, 2)) await synced(device)
  }
  // Has to come before `settle`, which expects every sync to succeed.
  network.next = undefined
  network.during = undefined
  await settle(devices)
  await demandSame(devices)

  // Whoever was overruled still has what he did, until he decides.
  let conflicts = 0
  const known = new Set<string>()
  for (const device of devices)
    await at(device, () => {
      for (const id of idsOf(open())) known.add(id)
      // A record that was overruled may live on in the conflict of one device alone, so these rows
      // count as known.
      for (const { rows } of syncState().conflicts) for (const { id } of rows) known.add(id)
      conflicts += syncState().conflicts.length
    })
  expect([...made].filter(id => !known.has(id) && !gone.has(id))).toEqual([])
  // Without a single conflict the run would prove nothing about them.
  expect(conflicts).toBeGreaterThan(0)

  for (const device of devices) {
    await at(device, () => {
      for (const { id } of syncState().conflicts) decide(id, draw(0, 1) > 0)
    })
    await settle(devices)
  }
  await demandSame(devices)
  await at(first, () => {
    const numbers = open().docs.map(({ type, number }) => `${type} ${number}`)
    // Each document after the first with its number makes one pair: three with TI-1 are 3
    // documents less 1 number, so 2 pairs.
    expect(dupNumbers()).toHaveLength(numbers.length - new Set(numbers).size)
    expect(Object.keys(ST.cos)).toHaveLength(1)
  })
})
