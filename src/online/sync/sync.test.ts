/*
 * Runs the sync from end to end: several simulated computers work against one server, and each
 * test checks what the open company, the waiting changes and the conflicts look like afterwards.
 * `firm` gives a test its own company on two computers that are level; `at` makes changes or
 * checks on one of them, and `synced` runs the sync there. The order of those runs is part of each
 * scenario: whoever syncs first has his version on the server, and whoever comes second meets it.
 * The hooks of `network` are shared by all tests, so a test that sets one puts it back to
 * undefined.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newRule } from '../../automation/rules/rules'
import { autoRun } from '../../automation/rules/run'
import { byItself, signInAs } from '../../core/access/access'
import { rolePreset } from '../../core/access/roles'
import type { User } from '../../core/access/users'
import { audit, auditVerify } from '../../core/audit'
import { newCompany } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { choose, put, remove, whole } from '../../core/records/records'
import { CLOUD } from '../../core/serverlink'
import { ST, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { today } from '../../core/values/dates'
import { binDocument } from '../../documents/changes/binning'
import { makeDocument } from '../../documents/making'
import { CS, cloudRPC, cloudSignin } from '../link/link'
import { rightsOf } from '../rights/rights'
import { startServer } from '../server/testing'
import { useMine } from './conflicts'
import { open } from './office.testing'
import { cloudSync } from './run'
import { syncState, waitingChanges, watchChanges } from './state'
import { ADMIN, another, at, connectTo, type Device, foundBy, type Network, restart, synced } from './testing'

let server: Awaited<ReturnType<typeof startServer>>
let network: Network
/**
 * Counted up by `firm`, so that tests which share the one server get firm0, firm1 and so on and
 * don't meet each other's records.
 */
let firms = 0
beforeAll(async () => {
  server = await startServer()
  network = connectTo(server)
  // Once for all tests: it adds listeners to global lists, and a second call would note every
  // change twice. Without it, what `put` and `choose` do here would never be noted as waiting.
  watchChanges()
})
afterAll(() => server.stop())

/** Two computers of a firm that hold the same. */
async function firm(company = newCompany({})) {
  const one = await foundBy(storeWith(company), `firm${firms++}`)
  const other = another(one)
  // `other` can receive only what `one` has sent, so this run has to come first.
  await synced(one)
  await synced(other)
  return { one, other }
}
/**
 * The name is the id unless `fields` says otherwise, so lists of names in the checks can be read
 * as ids.
 */
const customer = (id: string, fields = {}): Party => ({ id, name: id, ...fields })
const names = () => open().customers.map(({ name }) => name)

test('what is on one computer comes to the others, and what changes there comes back, also after a restart', async () => {
  const { one, other } = await firm(newCompany({ customers: [customer('c1'), customer('c2')] }))
  await at(other, () => {
    expect(names()).toEqual(['c1', 'c2'])
    // Three records change in one go, so they share a step and have to reach the server in the
    // same call. The setting below is noted without a step, as a record of its own.
    whole(open(), () => {
      put(open(), 'customers', customer('c1', { name: 'Changed' }))
      put(open(), 'customers', customer('c3'))
      remove(open(), 'customers', 'c2')
    })
    choose(open(), { dueDays: 40 })
  })
  // What waits is noted in the store itself, beside the versions of the server. The next run can
  // send these changes only if those notes outlast the restart.
  restart(other)
  await synced(other)
  await synced(one)
  await at(one, () => {
    expect(names()).toEqual(['Changed', 'c3'])
    expect(open().settings.dueDays).toBe(40)
    // What was received must not be noted as a change made here, or the two computers would send
    // the same records back and forth.
    expect(waitingChanges()).toEqual([])
  })
})

test('a long company arrives as it is, without what new ones begin with', async () => {
  // With 250 rows to a call, 1100 customers take at least five calls. They belong to no common
  // step, so `calls` may cut between any two of them.
  const many = Array.from({ length: 1100 }, (_, i) => customer(`c${i}`))
  const { one } = await firm(newCompany({ customers: many, accounts: [{ id: 'acBank', name: 'Bank' }] as never }))
  // What changed last comes on the last page.
  await at(one, () => {
    put(open(), 'accounts', { ...open().accounts[0], opening: 70 } as never)
    choose(open(), { expCats: ['Rent'], dueDays: 40 })
  })
  await synced(one)
  const other = another(one)
  await synced(other)
  await at(other, () => {
    // `toMatchObject` lets objects have further fields, but arrays must have the same length: one
    // account too many, such as one that new companies begin with, would fail here.
    expect(open()).toMatchObject({
      accounts: [{ id: 'acBank', opening: 70 }],
      settings: { expCats: ['Rent'], dueDays: 40 },
    })
    expect([syncState().conflicts, waitingChanges()]).toEqual([[], []])
  })
})

/**
 * `fields` comes last and so can replace the number, too.
 */
const invoice = (id: string, fields = {}) => ({ ...makeDocument(newCompany({}), 'TI'), id, number: id, ...fields })

test('what was done together conflicts together, and whoever was overruled can have it his way', async () => {
  const payment = { id: 'p1', docId: 'd1', amount: 5, date: today(), method: 'Cash', accountId: 'acCash' }
  const { one, other } = await firm(newCompany({ docs: [invoice('d1')], payments: [payment] as never }))
  await at(one, () => put(open(), 'docs', { ...open().docs[0], notes: 'Late' } as Doc))
  await synced(one)
  // `other` hasn't received the note yet, so its change rests on the older version of d1. Binning
  // touches the document, its payment and the bin, all in one step.
  await at(other, () => binDocument(open(), 'd1'))
  await synced(other)
  await at(other, () => {
    // Nobody else touched p1, yet it is back and the bin is empty: the step was given up as a
    // whole because d1 was in conflict.
    expect(open()).toMatchObject({ docs: [{ notes: 'Late' }], payments: [{ id: 'p1' }], bin: [] })
    const [conflict] = syncState().conflicts
    expect(conflict?.by).toBe(ADMIN.name)
    useMine(conflict?.id ?? '')
    expect(syncState().conflicts).toEqual([])
  })
  // `useMine` changes only this computer. The binning reaches `one` after this run has sent it and
  // the next one has received it.
  await synced(other)
  await synced(one)
  await at(one, () => expect(open()).toMatchObject({ docs: [], payments: [], bin: [{ id: 'd1' }] }))
})

test('a record that others deleted returns where something new needs it', async () => {
  const { one, other } = await firm(newCompany({ customers: [customer('c1')], items: [{ id: 'i1', name: 'Pen' }] }))
  await at(one, () => {
    binRecord(open(), 'items', 'i1')
    binRecord(open(), 'customers', 'c1')
  })
  await synced(one)
  // The invoice is made before this computer hears of the deletions. They arrive with the pull of
  // its next run, which comes before the invoice is sent.
  await at(other, () =>
    put(open(), 'docs', invoice('d1', { partyId: 'c1', lines: [{ itemId: 'i1', qty: 1, price: 2 }] })),
  )
  for (const device of [other, one]) await synced(device)
  await at(one, () => expect(open()).toMatchObject({ items: [{ id: 'i1' }], customers: [{ id: 'c1' }], binRec: [] }))
})

test('no conflict follows from an answer that was lost, nor from what its user typed meanwhile', async () => {
  const { one, other } = await firm()
  await at(one, () => put(open(), 'customers', customer('c1')))
  let calls = 0
  // With nothing new to receive, the first call of the run is the pull and the second is `ql_put`.
  // The server thus has c1 while this computer still holds the change as waiting, with the hash of
  // what it sent.
  network.next = () => (++calls === 2 ? 'answer' : undefined)
  expect(await synced(one)).toBe(false)
  network.next = undefined
  await at(one, () => put(open(), 'customers', customer('c1', { phone: '1' })))
  calls = 0
  // The phone changes while `ql_put` is under way. `take` then finds another change than the one
  // it sent, and keeps it waiting with the sent value as `was`; that is why one more run follows.
  network.during = () => ++calls === 2 && put(open(), 'customers', customer('c1', { phone: '2' }))
  await synced(one)
  network.during = undefined
  await at(one, () => expect(open().customers).toMatchObject([{ phone: '2' }]))
  await synced(one)
  await synced(other)
  await at(other, () => expect(open().customers).toMatchObject([{ phone: '2' }]))
  await at(one, () => expect(syncState().conflicts).toEqual([]))
})

test('what another user of the computer changed waits for him, or for an Admin', async () => {
  const { one, other } = await firm()
  const users = ['Ben', 'Cem'].map(name => ({
    id: name,
    name,
    role: 'Sales',
    pw: '',
    perms: { cust: 'edit' as const },
  }))
  one.store.meta = { ...one.store.meta, users: [ADMIN, ...users] }
  await at(one, async () => {
    // A change is noted under whoever is signed in at that moment, so the user has to switch
    // before the second `put`.
    signInAs('Ben')
    put(open(), 'customers', customer('c1'))
    audit(open(), 'Customer saved', 'c1')
    signInAs('Cem')
    put(open(), 'customers', customer('c2'))
    audit(open(), 'Customer saved', 'c2')
    await cloudSync()
    // The second user's run sends c2 and both lines of the log, but not c1, which is noted as the
    // first user's.
    expect(waitingChanges().map(({ id }) => id)).toEqual(['c1'])
  })
  await synced(one)
  await synced(other)
  await at(other, () => {
    // c1 was typed first but reached the server in the later run, so its place is behind c2.
    expect(names()).toEqual(['c2', 'c1'])
    // Each line of the log follows the one before it, whoever wrote that.
    expect(auditVerify(open())).toMatchObject({ total: 2, checked: 2, bad: [] })
  })
})

test('what the server can’t take keeps nothing else from it', async () => {
  const { one, other } = await firm()
  await at(one, () => {
    // Three separate changes, three steps. The call with all of them is refused and cut at 3 >> 1
    // = 1, then the half that still holds the long id is cut again, until that record stands
    // alone. It is one character over the limit of 300.
    for (const id of ['c1', 'x'.repeat(301), 'c2']) put(open(), 'customers', customer(id))
  })
  // `put` throws the first fault only after everything else was sent, so the run counts as failed
  // although c1 and c2 arrived.
  await expect(synced(one)).rejects.toThrow('must have 1 to 300 characters')
  await synced(other)
  await at(other, () => expect(names()).toEqual(['c1', 'c2']))
})

test('a server that was restored from an older copy gets back what it lost', async () => {
  const { one, other } = await firm(newCompany({ customers: [customer('c1')] }))
  // The number of the last change before c2: the server is taken back to it below.
  const seq = (await at(one, syncState)).after
  await at(one, () => put(open(), 'customers', customer('c2')))
  for (const device of [one, other]) await synced(device)
  await server.db.query('delete from ql.records where company = $1 and seq > $2', [one.cid, seq])
  await server.db.query('update ql.companies set seq = $2 where id = $1', [one.cid, seq])
  // The server now answers with a lower number than this computer has seen. `pull` therefore
  // forgets all versions, receives everything again and notes c2, which didn't come, as new.
  await synced(one)
  // `other` had c2 before the loss and would prove nothing. A third computer can have it only from
  // the server.
  const third = another(one)
  await synced(third)
  await at(third, () => expect(names()).toEqual(['c1', 'c2']))
  await at(one, () => expect(syncState().conflicts).toEqual([]))
})

test('what this version can’t read stays on the server, and here', async () => {
  const { one, other } = await firm()
  await at(one, async () => {
    // Goes straight to the server, past `put` and its notes; a `base` of null is what `put` sends
    // for a record without a known version.
    const row = (c: string, id: string, v: object) => ({ c: `co:${ST.meta.current}:${c}`, id, v, base: null })
    const p_rows = [row('docs', 'd1', { id: 'd1', lines: 'none' }), row('robots', 'r1', { id: 'r1' })]
    await cloudRPC(CLOUD() ?? {}, 'ql_put', { p_token: CS.token, p_rows })
  })
  // The second run shows that such records outlast a restart and aren't taken for deleted ones
  // afterwards.
  for (const device of [other, one]) {
    await synced(device)
    restart(device)
    await synced(device)
  }
  await at(other, () =>
    expect(open()).toMatchObject({ docs: [], unreadable: { docs: [{ id: 'd1' }] }, robots: [{ id: 'r1' }] }),
  )
})

test('none of hundreds of conflicts is dropped, but one about the same record takes the place of the earlier one', async () => {
  // More than the 250 rows of one call, so the conflicts come from several calls.
  const many = Array.from({ length: 301 }, (_, i) => customer(`c${i}`))
  const { one, other } = await firm(newCompany({ customers: many }))
  for (const phone of ['1', '2']) {
    for (const device of [one, other])
      await at(device, () => {
        for (const { id } of many) put(open(), 'customers', customer(id, { phone: `${phone} ${device === one}` }))
      })
    for (const device of [one, other, one]) await synced(device)
  }
  // Both rounds hit the same 301 records, so without replacement there would be 602.
  await at(other, () => expect(syncState().conflicts).toHaveLength(301))
})

test('what the program makes on two computers is there once, and nobody has to decide about it', async () => {
  const rule = { id: 'r1', name: 'Rent', next: '2026-01-01' } as never
  const { one, other } = await firm(newCompany({ recurring: [rule] }))
  for (const device of [one, other])
    await at(device, () =>
      byItself(() =>
        whole(open(), () => {
          // The id differs between the computers and shows whose step survived. Both steps move r1
          // on, so the later one collides there and its customer goes with it.
          put(open(), 'customers', customer(`made at ${device === one}`))
          put(open(), 'recurring', { ...open().recurring[0], next: '2026-02-01' } as never)
        }),
      ),
    )
  for (const device of [one, other, one]) await synced(device)
  await at(one, () => expect(names()).toEqual(['made at true']))
  await at(other, () => expect([names(), syncState().conflicts]).toEqual([['made at true'], []]))
})

test('what was withheld comes with whoever may read it, and nobody wipes it on the server', async () => {
  const employee = { id: 'e1', name: 'Omar', payType: 'monthly', basic: 3000, phone: '1' }
  const { one, other } = await firm(newCompany({ employees: [employee] as never }))
  const keeper: User = { id: 'u2', name: 'Tariq', role: 'Timekeeper', pw: '', ...rolePreset('Timekeeper') }
  const signedIn = await at(one, async () => {
    const link = CLOUD() ?? {}
    const p_user = { uid: keeper.id, name: keeper.name, role: keeper.role, can: rightsOf(keeper) }
    await cloudRPC(link, 'ql_user_save', { p_token: CS.token, p_user, p_pw: 'correct horse' })
    return cloudSignin(link, keeper.name, 'correct horse')
  })
  // Kept so that the Admin can come back to `shared` later without signing in again.
  const admin = { token: other.token, view: other.view }
  const shared: Device = { ...another(other), ...signedIn }
  await synced(shared)
  await at(shared, () => {
    expect(open().employees).toMatchObject([{ name: 'Omar' }])
    expect(open().employees[0]).not.toHaveProperty('basic')
  })
  // An Admin goes on there, before he has all of it.
  Object.assign(shared, admin)
  // The value changed here lacks `basic`, as the Timekeeper's view left it out. The run after it
  // first fetches what was withheld, and only then sends the new name.
  await at(shared, () => put(open(), 'employees', { ...open().employees[0], name: 'Omar Ali' } as never))
  await synced(shared)
  await synced(one)
  for (const device of [shared, one])
    await at(device, () => expect(open().employees).toMatchObject([{ ...employee, name: 'Omar Ali' }]))
  await at(shared, () => expect(syncState().conflicts).toEqual([]))

  // The keeper was there again, and the line broke.
  await at(one, () => put(open(), 'employees', { ...employee, id: 'e2' } as never))
  await synced(one)
  // The last view was an Admin's, which is empty. `pull` therefore marks all up to here as `whole`
  // and notes the new view before it asks for a page.
  Object.assign(shared, signedIn)
  let calls = 0
  network.next = () => (++calls === 2 ? 'call' : undefined)
  await synced(shared)
  network.next = undefined
  Object.assign(shared, admin)
  // Since both were noted before the line broke, this run knows to ask again for what was withheld
  // after `whole`, and e2 gets its `basic`.
  await synced(shared)
  await at(shared, () => expect(open().employees[1]).toMatchObject({ basic: 3000 }))
})

test('what waited for approval before the server heard of it is still there', async () => {
  const approval = {
    at: '2026-01-01T00:00:00Z',
    byId: 'Ben',
    steps: [
      { who: ['admin'], mode: 'any' },
      { who: ['admin'], mode: 'any' },
    ],
    step: 0,
    got: [],
    state: 'pending',
    hist: [],
  }
  // `step` counts from 0: d1 waits at the first of two steps, d2 already at the second, though its
  // `got` and `hist` are empty.
  const held = (id: string, more = {}) => invoice(id, { appr: 'pending', approval: { ...approval, ...more } })
  const { one, other } = await firm(newCompany({ docs: [held('d1'), held('d2', { step: 1 })] }))
  for (const device of [one, other]) await at(device, () => expect(open().docs).toHaveLength(2))
})

test('a reminder that two computers find at the same time leaves once', async () => {
  const rule = { ...newRule(), name: 'Late', n: 0, do: 'email' } as const
  const due = invoice('d1', {
    partyId: 'c1',
    partyName: 'c1',
    due: today(),
    status: 'sent',
    lines: [{ desc: 'Pen', qty: 1, price: 5 }],
  })
  const { one, other } = await firm(
    newCompany({ customers: [customer('c1', { email: 'c1@x.test' })], docs: [due], autoRules: [rule] }),
  )
  const { fetch } = globalThis
  let mails = 0
  // Counts the mails and answers them with 201; all other requests go on to the `fetch` that was
  // there before.
  globalThis.fetch = async (...call) => {
    if (!String(call[0]).includes('brevo')) return fetch(...call)
    mails++
    return new Response('', { status: 201 })
  }
  const run = () => autoRun(open(), { mail: { kind: 'brevo', key: 'k' }, saved: cloudSync })
  // `other` hasn't synced since the start and still sees the reminder as due. It can learn that
  // `one` was quicker only through the `cloudSync` handed to `autoRun`.
  for (const device of [one, other]) await at(device, run)
  // Put back before the checks, so that a failing one doesn't leave the counting `fetch` behind.
  globalThis.fetch = fetch
  expect(mails).toBe(1)
  for (const device of [one, other, one]) await synced(device)
  for (const device of [one, other])
    await at(device, () => {
      expect(open().outbox).toEqual([])
      expect(open().autoLog).toMatchObject([{ res: 'email sent to c1@x.test' }])
      expect(syncState().conflicts).toEqual([])
    })
})
