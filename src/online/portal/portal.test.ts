/*
 * Checks party pages from the figures to the open link: snapshots against the books, then links
 * that are made, published, opened, answered and closed. The first two tests call ppSnap on a
 * company in memory; the others get two simulated computers from firm(), act on one through at()
 * and let synced() carry the changes. The sync steps pushed in beforeAll make synced() also close
 * and renew pages and read what customers sent. The tests share one server, so every firm needs
 * its own name on it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { balances } from '../../books/balances'
import { newCompany } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { byId, put } from '../../core/records/records'
import { sampleCo } from '../../core/sample/sample'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { openStore, storeWith } from '../../core/store'
import { partyList } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { addDays, today } from '../../core/values/dates'
import { gid } from '../../core/values/values'
import { makeDocument } from '../../documents/making'
import { aged } from '../../finance/payments/dues'
import { startServer } from '../server/testing'
import { useMine } from '../sync/conflicts'
import { open } from '../sync/office.testing'
import { callsTo, syncedSteps } from '../sync/run'
import { syncState, watchChanges } from '../sync/state'
import { another, at, connectTo, type Device, foundBy, synced } from '../sync/testing'
import { readInbox } from './inbox'
import { closePages, endLink, makeLink, ppPublish, renewPages } from './links'
import { ppSnap } from './snapshot'

let server: Awaited<ReturnType<typeof startServer>>
/**
 * Goes into the name of each firm (party0, party1 and so on), so that tests sharing the server
 * don't meet each other's data.
 */
let firms = 0
beforeAll(async () => {
  server = await startServer()
  connectTo(server)
  watchChanges()
  // The same steps in the same order as install() in portal.view.ts pushes. Without them a
  // synced() would neither publish a page nor file an answer.
  syncedSteps.push(closePages, renewPages, readInbox)
})
afterAll(() => server.stop())

/**
 * The id doubles as the name, which is why the tasks below can be expected to speak of c1.
 */
const customer = (id: string, fields = {}): Party => ({ id, name: id, ...fields })
/**
 * One line of quantity 1 with 5% tax, so the usual price of 100 gives a total of 105. The given
 * fields are spread last and win over the status and currency set here.
 */
const doc = (type: string, id: string, fields = {}, price = 100): Doc => ({
  ...makeDocument(newCompany({}), type, { partyId: 'c1', lines: [{ desc: id, qty: 1, price, tax: 5 }] }),
  id,
  number: id,
  status: 'sent',
  cur: '',
  ...fields,
})

test('a party reads what the books, its statement and the ageing say', () => {
  const company = sampleCo()
  openStore(storeWith(company))
  const ledgers = balances(company)
  for (const side of ['c', 's'] as const) {
    const ages = new Map(aged(company, side, today()).map(({ party, ages }) => [party?.id, ages]))
    for (const party of company[partyList(side)]) {
      const { balance, overdue, open, stmt } = ppSnap(company, side, party)
      // Ledgers are keyed by the side in capitals and the id, such as C:c1. A party without an
      // entry counts as 0.
      const ledger = ledgers.get(`${side.toUpperCase()}:${party.id}`) ?? 0
      // The ledgers hold what the firm owes with the opposite sign: a supplier at -500 there has a
      // balance of 500 on his page.
      expect(balance).toBeCloseTo(side === 'c' ? ledger : -ledger, 2)
      // The last column of a statement row is the running balance, so the last row must end on the
      // very figure at the top of the page. A party with an empty statement would fail here.
      expect(stmt.at(-1)?.[5]).toBe(balance)
      // The first amount of the ageing is what isn't late yet; only the later ones add up to the
      // overdue sum.
      const late = (ages.get(party.id) ?? []).slice(1).reduce((sum, amount) => sum + amount, 0)
      expect(overdue).toBeCloseTo(late, 2)
      expect(open.every(({ balance }) => balance > 0)).toBe(true)
    }
  }
})

test('it reads nothing that is still being written, waits for an approval or has a password', () => {
  // A due date must lie before today to count as late, so yesterday is the nearest one that does.
  const yesterday = addDays(today(), -1)
  // Three decimals and a price of four make the rounding visible: the line comes to 1.2345 × 1.05
  // = 1.296225, shown as 1.296, while the document's balance is 1.297. Line amounts therefore
  // needn't add up to the total.
  const company = newCompany({
    settings: { currency: 'KWD', decimals: 3 },
    customers: [customer('c1')],
    docs: [
      doc('TI', 'fils', { due: yesterday }, 1.2345),
      doc('TI', 'locked', { pw: { salt: 's', h: 'h' } }),
      doc('TI', 'pending', { appr: 'pending' }),
      doc('TI', 'draft', { draftOnly: true, status: 'draft' }),
      doc('TI', 'cancelled', { status: 'cancelled' }),
      doc('SO', 'writing', { status: 'draft' }),
      doc('DN', 'delivery'),
      doc('QT', 'offer'),
      doc('QT', 'late offer', { due: yesterday }),
      doc('QT', 'taken', { status: 'accepted' }),
      doc('QT', 'done', { status: 'converted' }),
      doc('QT', 'others', { partyId: 'c2' }),
    ],
  })
  const { open, docs, quotes, balance, overdue } = ppSnap(company, 'c', customer('c1'))
  // A matched array must have the same length, so this also proves that the pending, draft and
  // cancelled invoices are absent. The locked one is still owed and therefore listed, but without
  // its lines.
  expect(open).toMatchObject([
    { id: 'fils', balance: 1.297, overdue: true, lines: [{ desc: 'fils', price: 1.2345, amount: 1.296 }] },
    { id: 'locked', balance: 105, overdue: false, lines: [] },
  ])
  // 1.297 + 105 = 106.297, of which only the invoice due yesterday is late.
  expect([balance, overdue]).toEqual([106.297, 1.297])
  // The locked invoice is missing here, unlike in the open list. A delivery note carries no
  // prices, so its line shows zeros although it was made with a price of 100.
  expect(docs).toMatchObject([{ id: 'fils' }, { id: 'delivery', total: 0, lines: [{ qty: 1, price: 0, amount: 0 }] }])
  // The late and the accepted offer stay visible but can't be accepted; the converted one and that
  // of another customer don't appear.
  expect(quotes.map(({ id, canAccept }) => [id, canAccept])).toEqual([
    ['offer', true],
    ['late offer', false],
    ['taken', false],
  ])
})

/**
 * Looks up the server link at each call instead of once, so that one constant serves whichever
 * device at() has made current.
 */
const call = ((fn, args) => callsTo(CLOUD() as ServerLink)(fn, args)) as ReturnType<typeof callsTo>
/**
 * Reads the company that is open at the moment, so it belongs inside at(). Without a link it gives
 * an empty string.
 */
const token = (id = 'c1') => byId(open().customers, id)?.portal?.t ?? ''
/**
 * Asks the server with nothing but the token, past the devices, so it shows what is published and
 * not what a computer knows.
 */
const openPage = (p_t: string) => server.call('ql_party_open', { p_t })
/**
 * Part of the server's message; toThrow is content with a part. Replaced, ended and expired links
 * and those of deleted customers all answer with it.
 */
const GONE = 'no longer works'

/** Two computers of a firm with a customer, who has a link. */
async function firm(company = newCompany({ customers: [customer('c1')], docs: [doc('TI', 'd1'), doc('QT', 'q1')] })) {
  const one = await foundBy(storeWith(company), `party${firms++}`)
  const other = another(one)
  await synced(one)
  await synced(other)
  // Made only after both have synced: the page opens at once, but the other computer doesn't know
  // the link until its next sync. Several tests rely on that gap.
  const link = await at(one, async () => {
    await makeLink(call, open(), 'c', 'c1')
    return token()
  })
  return { one, other, link }
}

/** The calls of a function during some work. */
async function callsOf(fn: string, work: () => Promise<unknown>) {
  const { rpc } = server
  let count = 0
  // Counts by name and passes the call on, so the work still has its real effect on the server.
  server.rpc = (called, args) => {
    if (called === fn) count++
    return rpc(called, args)
  }
  await work()
  server.rpc = rpc
  return count
}

test('a customer sees what he owes, accepts his offer once and writes; the firm has it to do, on every computer once', async () => {
  const { one, other, link } = await firm()
  const { snap, expires } = await openPage(link)
  expect(snap).toMatchObject({ party: 'c1', balance: 105, quotes: [{ id: 'q1', canAccept: true }] })
  // makeLink got no number of days, which means 90, up to the end of the last day.
  expect(expires).toContain(`${addDays(today(), 90)}T23:59:59`)

  const send = (p_what: string, p_body: object) => server.call('ql_party_send', { p_t: link, p_what, p_body })
  await send('accept', { doc: 'q1' })
  // The server itself refuses the second acceptance, before any computer of the firm has read the
  // first.
  await expect(send('accept', { doc: 'q1' })).rejects.toThrow('no longer')
  // Nobody knows how it came there.
  await server.db.query(`insert into ql.party_messages (company, kind, pid, what, body)
    select company, kind, pid, 'accept', 'null' from ql.party_messages where body->>'doc' = 'q1'`)
  // Sent after the row with the empty body, so its task below shows that one unusable message
  // doesn't hold up those behind it.
  await send('message', { text: 'Please call me' })
  await synced(one)
  await synced(one)
  // The server didn't hear that they arrived.
  await server.db.query(`update ql.party_messages set given = null`)
  // The second computer is handed the same messages again. After the exchange there must still be
  // one task for each, and no conflict.
  await synced(other)
  for (const device of [one, other, one]) await synced(device)
  for (const device of [one, other])
    await at(device, () => {
      expect(open().tasks.map(({ title, pri, note, due }) => [title, pri, note, due])).toEqual([
        ['c1 accepted quotation q1', 'high', 'From the customer portal', today()],
        ['Message from c1', 'normal', 'Please call me', today()],
      ])
      expect(byId(open().docs, 'q1')).toMatchObject({ status: 'accepted', acceptedVia: 'portal' })
      expect(syncState().conflicts).toEqual([])
    })
})

test('nobody accepts a price that he hasn’t read', async () => {
  const { one, link } = await firm()
  const accept = (total?: number) =>
    server.call('ql_party_send', { p_t: link, p_what: 'accept', p_body: { doc: 'q1', total } })
  // The published offer totals 105, so an acceptance that names 90 is refused on the spot.
  await expect(accept(90)).rejects.toThrow('no longer')
  await accept(105)
  // The offer rises to 200 + 5% = 210 after the customer accepted 105, and before the firm has
  // read his answer.
  await at(one, () => put(open(), 'docs', doc('QT', 'q1', {}, 200)))
  await synced(one)
  // The acceptance no longer fits the offer, so the quotation stays as it was; it isn't lost
  // either, but becomes a task that names the accepted total.
  await at(one, () => {
    expect(byId(open().docs, 'q1')?.status).toBe('sent')
    expect(open().tasks[0]?.note).toContain('accepted a total of AED 105.00')
  })
})

test('a page follows the account, and costs no call while that stays the same', async () => {
  const { one, link } = await firm()
  // makeLink has already published this very state, so the sync has nothing to send.
  expect(await callsOf('ql_party_publish', () => synced(one))).toBe(0)
  await at(one, () => put(open(), 'docs', doc('TI', 'd2')))
  expect(await callsOf('ql_party_publish', () => synced(one))).toBe(1)
  expect((await openPage(link)).snap.balance).toBe(210)
  // One round publishes at most 20 pages, so 25 new links take two: 20, then 5. The unchanged page
  // of c1 adds no call.
  const many = Array.from({ length: 25 }, (_, n) => customer(`m${n}`, { portal: { on: true, t: `t${n}`, exp: '' } }))
  await at(one, () => put(open(), 'customers', many))
  expect(await callsOf('ql_party_publish', () => synced(one))).toBe(20)
  expect(await callsOf('ql_party_publish', () => synced(one))).toBe(5)
})

test('a link that was replaced, switched off or has run out gives nothing, whatever other computers know yet', async () => {
  const { one, other, link } = await firm()
  await synced(one)
  await synced(other)
  // The last argument asks for a new token although the old link still works.
  await at(one, () => makeLink(call, open(), 'c', 'c1', 30, true))
  /** Publishes what it knows, before it hears of the other link. */
  const late = (device: Device) =>
    at(device, async () => {
      // A new document changes the page, which gives renewPages a reason to publish.
      put(open(), 'docs', doc('TI', gid()))
      await renewPages(call)
    })
  await late(other)
  await expect(openPage(link)).rejects.toThrow(GONE)
  const second = await at(one, token)
  // Still 105 and not 210: what the other computer published under the old token didn't reach the
  // new link.
  expect((await openPage(second)).snap.balance).toBe(105)

  await synced(one)
  await synced(other)
  // This time the other computer does know the current token, yet its publishing must not open the
  // page again.
  await at(one, () => endLink(call, open(), 'c', 'c1'))
  await late(other)
  await expect(openPage(second)).rejects.toThrow(GONE)
  // A link that the server no longer accepts is reported as false, not as an error.
  await at(other, async () => expect(await ppPublish(call, open(), 'c', 'c1')).toBe(false))
  await synced(one)
  // The next one is another one.
  await at(one, () => makeLink(call, open(), 'c', 'c1', '0'))
  // After a link was switched off, the next has a fresh token even without asking for one. Its 0
  // days, given as text, mean no end.
  const third = await at(one, token)
  expect([third === second, (await openPage(third)).expires]).toEqual([false, null])

  // While a link is live, making it again keeps the token and changes only the end, so the address
  // the customer has goes on working.
  await at(one, () => makeLink(call, open(), 'c', 'c1', 30))
  expect(await at(one, token)).toBe(third)
  // Moves the end into the past on the server alone; the devices aren't told, so the refusal is
  // the server's own.
  await server.db.query(`update ql.party_links set expires = now() - interval '1 second'`)
  await expect(openPage(third)).rejects.toThrow(GONE)
})

test('the page of a customer who is deleted closes', async () => {
  const { one, link } = await firm(newCompany({ customers: [customer('c1')] }))
  // Nobody calls endLink here: the page closes through the steps of the next sync.
  await at(one, () => binRecord(open(), 'customers', 'c1'))
  await synced(one)
  await expect(openPage(link)).rejects.toThrow(GONE)
})

test('a link is in nobody’s way who writes about its customer', async () => {
  const { one, other } = await firm()
  // This computer hasn't heard of the link yet, so it writes the customer without one. The merge
  // must keep both the phone and the link, and without a conflict.
  await at(other, () => put(open(), 'customers', { ...customer('c1'), phone: '2' }))
  await synced(one)
  await synced(other)
  for (const device of [other, one]) await synced(device)
  for (const device of [one, other])
    await at(device, () => {
      expect(open().customers).toMatchObject([{ phone: '2', portal: { on: true } }])
      expect(syncState().conflicts).toEqual([])
    })

  // Whoever prefers what he wrote doesn't bring an old link back.
  await at(one, async () => {
    // Here both computers change the address, which is a real conflict, and one of them also
    // replaces the link.
    await makeLink(call, open(), 'c', 'c1', 90, true)
    put(open(), 'customers', { ...byId(open().customers, 'c1'), address: 'Here' } as Party)
  })
  await at(other, () => put(open(), 'customers', { ...byId(open().customers, 'c1'), address: 'There' } as Party))
  await synced(one)
  await synced(other)
  // Choosing this computer's version settles the address only; the token made on the other one
  // must survive and still open the page.
  await at(other, () => useMine(syncState().conflicts[0]?.id ?? ''))
  await synced(other)
  await synced(one)
  await at(one, () => expect(open().customers).toMatchObject([{ address: 'There' }]))
  expect((await openPage(await at(one, token))).snap.party).toBe('c1')
})
