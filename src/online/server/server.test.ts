/*
 * Tests the functions of the company server as their callers use them: computers of a company, a
 * party with a link, other programs with a key, and the provider. SQL on the database stands in
 * where time must pass or stored rows are looked at. All tests share one server, so each founds a
 * company under its own name and gets the tokens of its Admin and of Bilal, who has narrow rights.
 * Records go in with put, where `base` names the version that a change follows, and come back with
 * pull, which answers what came after a given number.
 */
import { createHash, createHmac } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServer } from './testing'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.stop())

const SECRET = 'a long secret of the firm'
const PASSWORD = 'correct horse'

const call = (fn: string, args?: Record<string, unknown>) => server.call(fn, args)
/**
 * The code is left out unless one is given, because a sign-in without it has an answer of its own
 * when a second factor is on.
 */
const signIn = (p_company: string, p_name: string, p_pw = PASSWORD, p_code?: string) =>
  call('ql_signin', { p_company, p_name, p_pw, ...(p_code !== undefined && { p_code }) })

/** A company with its Admin, and somebody who reads and writes customers of one of its firms. */
async function found(p_company: string) {
  const admin = { p_uid: 'u1', p_admin: 'Amina', p_pw: PASSWORD }
  const { token } = await call('ql_setup', { p_company, p_secret: SECRET, p_name: 'Firm', ...admin })
  // Bilal reads customers of firm "a" without their portal, and writes them freely. Suppliers are
  // named with no grant: the server knows the list and refuses, while a list that it doesn't know
  // is put off.
  const can = {
    reads: { cos: ['a'], lists: { customers: { hide: ['portal'] } } },
    writes: { lists: { customers: [{}], suppliers: [] }, settings: [] },
  }
  const p_user = { uid: 'u2', name: 'Bilal', role: 'Sales', can }
  await call('ql_user_save', { p_token: token, p_user, p_pw: PASSWORD })
  return { token, p_user, bilal: (await signIn(p_company, 'Bilal')).token }
}

/**
 * A `base` of null stands for a new record. To change a stored one, the tests spread this row and
 * set `base` to the version they know.
 */
const customer = (id: string, more = {}) => ({ c: 'co:a:customers', id, v: { id, name: id, ...more }, base: null })
const put = (p_token: string, ...p_rows: object[]) => call('ql_put', { p_token, p_rows })
const pull = (p_token: string, p_after = 0, more = {}) => call('ql_pull', { p_token, p_after, ...more })

/** The code that an authenticator app shows, some periods of 30 seconds from now. */
function appCode(secret: string, later = 0) {
  // Each letter of the secret is worth five bits: C has index 2 and gives 00010.
  const bits = [...secret].map(letter =>
    'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(letter).toString(2).padStart(5, '0'),
  )
  // Only whole groups of eight bits become bytes: 8 letters are 40 bits and so 5 bytes. Bits left
  // at the end are dropped.
  const key = Buffer.from((bits.join('').match(/.{8}/g) ?? []).map(byte => Number.parseInt(byte, 2)))
  // The number of the period is hashed as eight bytes, the highest first. A `later` of -1 gives
  // the code that was shown before the present one.
  const period = Buffer.alloc(8)
  period.writeBigInt64BE(BigInt(Math.floor(Date.now() / 30_000) + later))
  const hash = createHmac('sha1', key).update(period).digest()
  // The low four bits of the last of the 20 bytes choose where to read. That is 15 at most, so the
  // four bytes read end at index 18 and stay inside the hash.
  const at = (hash[19] ?? 0) & 15
  // The mask takes off the highest bit, the remainder leaves six digits at most, and zeros fill
  // the front: 7 becomes 000007.
  return String((hash.readUInt32BE(at) & 0x7fffffff) % 1_000_000).padStart(6, '0')
}

test('what one device puts, another one pulls in the order of the server; what both changed, neither overwrites', async () => {
  const { token, bilal } = await found('sync')
  expect(await put(token, customer('one'), customer('two'))).toMatchObject({
    ok: [
      { id: 'one', ver: 1 },
      { id: 'two', ver: 1 },
    ],
    prev: 0,
    max: 2,
  })
  // The version goes up to 2, but `ord` stays 1: a changed record keeps its place. Its number for
  // pulling is new, 3, so whoever has read up to 2 gets just this record.
  expect((await put(bilal, { ...customer('one', { name: 'Uno' }), base: 1 })).ok).toEqual([
    { c: 'co:a:customers', id: 'one', ver: 2, ord: 1 },
  ])
  expect(await pull(token, 2)).toMatchObject({
    rows: [{ id: 'one', ver: 2, seq: 3, ord: 1, by: 'Bilal' }],
    more: false,
  })
  // The answer to the first call was lost.
  expect(await put(bilal, { ...customer('one', { name: 'Uno' }), base: 1 })).toMatchObject({ ok: [{ ver: 2 }], max: 3 })

  // The repeated call above passed because the same content was stored already. This one follows
  // version 1 with another name, so the answer is a conflict with the stored record, and the
  // Admin's computer can show both.
  const late = { ...customer('one', { name: 'Ein' }), base: 1, step: 's' }
  expect(await put(token, late, { ...customer('three'), step: 's' })).toMatchObject({
    ok: [],
    conflict: [{ id: 'one', ver: 2, v: { name: 'Uno' }, by: 'Bilal' }],
  })
  // Still nothing after 3: the record "three" had no conflict of its own, but it shares the step
  // of the late one and wasn't stored either.
  expect((await pull(token, 3)).rows).toEqual([])
})

test('a step that somebody may not make whole isn’t made at all', async () => {
  const { bilal } = await found('step')
  const theirs = { c: 'co:a:suppliers', id: 's', v: { id: 's' } }
  // Customer and supplier share a step, so the forbidden supplier holds back the customer too. The
  // customer "two" has no step and is judged alone. Only the row at fault is named as denied.
  const answer = await put(bilal, { ...customer('one'), step: 's' }, { ...theirs, step: 's' }, customer('two'))
  expect(answer).toMatchObject({ ok: [{ id: 'two' }], denied: [{ id: 's', why: 'your role may not change this' }] })
  // Lines of the log need no grant, but the firm still counts: Bilal may open "a" and not "b".
  const line = { c: 'co:b:audit', id: 'l', v: { id: 'l' } }
  expect(await put(bilal, line)).toMatchObject({ denied: [{ id: 'l', why: 'you may not open this company' }] })
  // A list that only a newer version of the program has.
  const newer = { c: 'co:a:newer', id: 'n', v: { id: 'n' } }
  expect(await put(bilal, newer)).toMatchObject({ denied: [], later: [{ c: newer.c, id: 'n' }] })
})

test('what somebody doesn’t see, he doesn’t wipe; with more rights, he gets it', async () => {
  const { token, bilal, p_user } = await found('part')
  await put(token, customer('one', { portal: { t: 'secret' } }))
  // The answer of the sign-in tells what was withheld from him. He gives it back after his rights
  // have grown, so that the server can find what he lacks.
  const { view } = await signIn('part', 'Bilal')
  expect((await pull(bilal)).rows).toMatchObject([{ v: { id: 'one', name: 'one' }, part: true }])
  expect(JSON.stringify(await pull(bilal))).not.toContain('secret')
  // Bilal sends the customer without a portal, since he never saw one. The server keeps the stored
  // portal instead of taking its absence for a deletion.
  await put(bilal, { ...customer('one', { name: 'New' }), base: 1 })
  // Here the Admin's row lacks the portal too, and `part` says that the record isn't complete. The
  // last check of this test finds the portal still there.
  await put(token, { ...customer('one', { name: 'Newer' }), base: 2, part: true }, customer('two'))

  // No firms in the list means all of them, and an empty view hides nothing.
  const can = { ...p_user.can, reads: { cos: [], lists: { customers: {} } } }
  await call('ql_user_save', { p_token: token, p_user: { ...p_user, can } })
  // His computer has to hear of it, or nobody there ever gets what came to it meanwhile.
  await expect(pull(bilal)).rejects.toThrow('session expired')
  const again = await signIn('part', 'Bilal')
  // With the old view given, only records come of which he now sees more. "two" has no portal, so
  // nothing of it was withheld, and it isn't in the answer although the pull starts at 0.
  expect((await pull(again.token, 0, { p_withheld: view })).rows.map(({ v }: { v: unknown }) => v)).toEqual([
    { id: 'one', name: 'Newer', portal: { t: 'secret' } },
  ])
})

test('nobody gets at a company without its password', async () => {
  const { token, bilal, p_user } = await found('mine')
  const other = await found('other')
  await put(token, customer('one'))
  expect((await pull(other.token)).rows).toEqual([])
  // The same list and id in another company is another record. There is no version 1 of it here,
  // so the row ends as a conflict and touches nobody's data.
  expect((await put(other.token, { ...customer('one', { name: 'Theirs' }), base: 1 })).conflict).toHaveLength(1)

  // Each try is a function, so that it starts only when its turn comes, and its source text tells
  // in a failure which one got through. Guessed tokens and names come first, then a second setup
  // with a wrong secret, then what Bilal may not do without being Admin.
  const tries = [
    () => pull('guessed'),
    () => pull(''),
    () => pull("' or true --"),
    () => signIn('mine', "Amina' or '1'='1", "x' or '1'='1"),
    () => signIn('other', 'Amina', 'x'),
    () =>
      call('ql_setup', {
        p_company: 'mine',
        p_secret: `${SECRET}?`,
        p_name: '',
        p_uid: 'x',
        p_admin: 'X',
        p_pw: PASSWORD,
      }),
    () => call('ql_user_save', { p_token: bilal, p_user: { ...p_user, role: 'Admin' }, p_pw: null }),
    () => call('ql_user_del', { p_token: bilal, p_uid: 'u1' }),
    () => call('ql_secret_change', { p_token: bilal, p_old: SECRET, p_new: 'another long secret' }),
    () => call('ql_api_key_list', { p_token: bilal }),
    () => call('ql_mfa_off', { p_token: bilal, p_code: '', p_uid: 'u1' }),
    () => call('ql_dev_companies', { p_token: bilal }),
  ]
  for (const attempt of tries) await expect(attempt(), String(attempt)).rejects.toThrow()

  // Somebody whose rights nobody has sent yet.
  await call('ql_user_save', { p_token: token, p_user: { uid: 'u3', name: 'New', role: 'Sales' }, p_pw: PASSWORD })
  // The sign-in works, but without rights there is nothing to read. The firm stored next makes
  // sure that the empty answer isn't due to an empty company.
  const fresh = (await signIn('mine', 'New')).token
  await put(token, { c: 'meta:companies', id: 'a', v: { id: 'a', name: 'A' }, base: null })
  expect((await pull(fresh)).rows).toEqual([])
  for (const c of ['meta:companies', 'meta:cfg', 'co:a:settings', 'co:a:docs', 'co:a:tasks', 'anything']) {
    const { ok, conflict, denied, later } = await put(fresh, { c, id: 'b', v: { id: 'b' }, base: null })
    // Whether a row is refused or put off depends on its list. Together it must be one in either
    // case, with nothing stored.
    expect([ok, conflict, [...denied, ...later].length], c).toEqual([[], [], 1])
  }

  // Texts stay texts.
  const name = `'; drop table ql.records; -- $$ \\ "`
  // The name holds a quote, a comment sign, dollar signs and a backslash, each of which has a
  // meaning in SQL. It must come back letter for letter.
  await put(bilal, customer('two', { name }))
  // The customer "one" has number 1 and the firm number 2, so the first row after 2 is the name
  // just sent. None of the refused rows used up a number.
  expect((await pull(token, 2)).rows[0].v.name).toBe(name)

  await call('ql_user_save', { p_token: token, p_user: { ...p_user, off: true } })
  await expect(pull(bilal)).rejects.toThrow('user blocked')
  await expect(signIn('mine', 'Bilal')).rejects.toThrow('user blocked')
  await call('ql_signout', { p_token: token })
  await expect(pull(token)).rejects.toThrow('session expired')
})

test('the address of the project opens no table, and none of the functions inside', async () => {
  // Runs one statement as `anon`, the role of callers who haven't signed in to the database. `set
  // local` ends with the transaction, so the next query of the test has its own rights again.
  const as = (sql: string) =>
    server.db.transaction(async tx => {
      await tx.exec('set local role anon')
      return tx.query(sql)
    })
  const { rows } = await server.db.query<{ name: string }>(
    `select format('%I.%I', schemaname, tablename) as name from pg_tables where schemaname in ('ql', 'public')`,
  )
  // Without this, an empty list of tables would let the loop below pass with nothing tried.
  expect(rows.length).toBeGreaterThan(10)
  for (const { name } of rows) await expect(as(`select * from ${name}`)).rejects.toThrow('permission denied')
  await expect(as(`select ql.new_session('mine', 'u1')`)).rejects.toThrow('permission denied')
  // Functions marked as security definer run with the rights of their owner. The query looks for
  // those with no setting fixed to them or outside the public schema, and must find none.
  const open = await server.db.query(
    `select proname from pg_proc where prosecdef and (proconfig is null or pronamespace <> 'public'::regnamespace)`,
  )
  expect(open.rows).toEqual([])
})

test('a password can’t be guessed, and a changed one ends what the old one began', async () => {
  const { token, p_user, bilal } = await found('guess')
  for (let i = 0; i < 5; i++) await expect(signIn('guess', 'Bilal', `wrong ${i}`)).rejects.toThrow('Wrong')
  // The sixth try has the right password and is refused all the same. The other spelling, in small
  // letters with a space behind, counts for the same user, so it gives no new tries.
  await expect(signIn('guess', 'bilal ')).rejects.toThrow('Too many wrong tries')
  expect((await call('ql_users', { p_token: token }))[1]).toMatchObject({ uid: 'u2', locked: true, needsPw: false })
  // Moves the wrong tries back by 16 minutes instead of waiting. The right password then opens
  // again.
  await server.db.query(`update ql.wrong set at = at - interval '16 minutes'`)
  await signIn('guess', 'Bilal')

  const own = { p_token: bilal, p_user: { uid: 'u2' }, p_pw: 'better horse' }
  await expect(call('ql_user_save', { ...own, p_old: 'x' })).rejects.toThrow('Current password is wrong')
  // A second session of the same user. Changing his password ends this one, but not the one in
  // which he changes it.
  const elsewhere = await signIn('guess', 'Bilal')
  await call('ql_user_save', { ...own, p_old: PASSWORD })
  await expect(pull(elsewhere.token)).rejects.toThrow('session expired')
  await pull(bilal)
  // An Admin sets a password without knowing the old one. That ends all sessions of the user, also
  // the one that survived his own change.
  await call('ql_user_save', { p_token: token, p_user, p_pw: 'best horse' })
  await expect(pull(bilal)).rejects.toThrow('session expired')

  // Ages the sessions of all companies on this server, not just of this one. The other tests don't
  // notice, as each founds its own company and signs in anew.
  await server.db.query(`update ql.sessions set used = used - interval '13 hours'`)
  await expect(pull(token)).rejects.toThrow('session expired')
  // Joins the three tables without a condition, so each of their rows is in the text that is
  // searched. Neither the token nor a password nor the secret may stand there as it was given.
  const { rows } = await server.db.query(`select * from ql.users, ql.sessions, ql.companies`)
  expect(JSON.stringify(rows)).not.toMatch(new RegExp(`${token}|${PASSWORD}|best horse|${SECRET}`))
})

test('with a second factor, a password isn’t enough; each code opens once', async () => {
  const { token, bilal } = await found('codes')
  const { uri, secret } = await call('ql_mfa_begin', { p_token: bilal })
  expect(uri).toBe(`otpauth://totp/Quarlo%20ERP:Bilal?secret=${secret}&issuer=Quarlo%20ERP`)
  await expect(call('ql_mfa_confirm', { p_token: bilal, p_code: '000000' })).rejects.toThrow('two-factor')
  // Confirms with the code of the period before. The present one stays unused and can serve for
  // the sign-in below, since each code opens once.
  const { codes } = await call('ql_mfa_confirm', { p_token: bilal, p_code: appCode(secret, -1) })
  expect(codes).toHaveLength(10)

  // The right password alone brings no token, only the word that a code is needed.
  expect(await signIn('codes', 'Bilal')).toEqual({ mfa: true })
  await expect(signIn('codes', 'Bilal', PASSWORD, appCode(secret, -1))).rejects.toThrow('two-factor')
  const code = appCode(secret)
  // The code is sent in two groups of three digits, as people type it, and the space doesn't
  // matter. The same code without the space is then used up as well.
  await signIn('codes', 'Bilal', PASSWORD, `${code.slice(0, 3)} ${code.slice(3)}`)
  await expect(signIn('codes', 'Bilal', PASSWORD, code)).rejects.toThrow('two-factor')
  // A code from the list that came with the confirmation serves in place of the app. It opens once
  // too, so 9 of the 10 are left.
  await signIn('codes', 'Bilal', PASSWORD, codes[3])
  await expect(signIn('codes', 'Bilal', PASSWORD, codes[3])).rejects.toThrow('two-factor')
  expect(await call('ql_mfa_status', { p_token: bilal })).toEqual({ on: true, codes_left: 9 })

  // The user himself needs a code to turn the factor off. An Admin does it for him without one,
  // which helps somebody who has lost his phone.
  await expect(call('ql_mfa_off', { p_token: bilal, p_code: '' })).rejects.toThrow('two-factor')
  await call('ql_mfa_off', { p_token: token, p_code: '', p_uid: 'u2' })
  expect(await signIn('codes', 'Bilal')).toHaveProperty('token')
})

test('whoever asks for an account waits for an Admin; the secret leads back in', async () => {
  const { token } = await found('ask')
  const ask = { p_company: 'ask', p_name: 'Chandra', p_pw: PASSWORD, p_note: 'Sales' }
  await call('ql_signup', ask)
  // Names are compared without regard to capitals, so "chandra" is taken as soon as "Chandra" has
  // asked.
  await expect(call('ql_signup', { ...ask, p_name: 'chandra' })).rejects.toThrow('already taken')
  await expect(signIn('ask', 'Chandra')).rejects.toThrow('waits for an Admin')
  const { uid, name, profile, pending } = (await call('ql_users', { p_token: token })).at(-1)
  expect({ pending, profile }).toMatchObject({ pending: true, profile: { note: 'Sales' } })
  // When an Admin saves the user, the waiting ends. No password is set here, and the one chosen
  // with the request goes on to work.
  await call('ql_user_save', { p_token: token, p_user: { uid, name, role: 'Viewer' }, p_pw: null })
  expect(await signIn('ask', 'Chandra')).toMatchObject({ uid })
  await expect(
    call('ql_user_save', { p_token: token, p_user: { uid: 'u1', name: 'Amina', role: 'Viewer' } }),
  ).rejects.toThrow('Keep at least one active Admin')

  // The company exists already, so the right secret decides: with it, setup gives the Admin a new
  // password. The same call with a wrong secret fails in the test about other companies.
  const again = {
    p_company: 'ask',
    p_secret: SECRET,
    p_name: 'Firm',
    p_uid: 'u1',
    p_admin: 'Amina',
    p_pw: 'new password',
  }
  await call('ql_setup', again)
  await signIn('ask', 'Amina', 'new password')
})

test('nobody approves his own entry, nor what nobody asked him about', async () => {
  const { token } = await found('approve')
  // All four may write documents, the bin and the queue, so a refusal there comes from the
  // approval itself. Expenses are for the maker alone, which the second half of the test needs.
  const lists = { docs: [{}], bin: [{}], apprQueue: [{}], expenses: [] as object[] }
  const people = ['maker', 'clerk', 'boss', 'deputy']
  const tokens = new Map<string, string>()
  for (const uid of people) {
    const writes = { lists: { ...lists, expenses: uid === 'maker' ? [{}] : [] }, settings: [] }
    const can = { reads: { cos: [], lists: { docs: {}, apprQueue: {} } }, writes }
    const p_user = { uid, name: uid, role: 'Sales', can }
    await call('ql_user_save', { p_token: token, p_user, p_pw: PASSWORD })
    tokens.set(uid, (await signIn('approve', uid)).token)
  }
  // One step that needs both approvers. `got` holds places in `who`: 0 is the boss, 1 the clerk.
  const steps = [{ who: ['user:boss', 'user:clerk'], mode: 'all' }]
  const sent = {
    at: '2027-01-01T00:00:00Z',
    byId: 'maker',
    steps,
    step: 0,
    got: [] as number[],
    state: 'pending',
    hist: [],
  }
  // A `step` of 1 lies behind the only step, so all have been asked.
  const passed = { ...sent, step: 1, state: 'approved' }
  const versions = new Map<string, number>()
  // Sends the rows as one step and keeps their versions. Answers the reason of the first refusal,
  // "later" if something was put off, or undefined if all was taken.
  const why = async (uid: string, ...rows: { c: string; id: string; v?: object }[]) => {
    const given = rows.map(row => ({ ...row, base: versions.get(row.c + row.id), step: 'one' }))
    const { ok, denied, later } = await put(tokens.get(uid) ?? '', ...given)
    for (const { c, id, ver } of ok) versions.set(c + id, ver)
    return later.length ? 'later' : denied[0]?.why
  }
  // `appr` repeats the state of the approval on the document itself. A pending approval without it
  // is refused, as the document would look as if it didn't wait.
  const doc = (approval: object, appr?: string, id = 'd') => {
    const v = { id, type: 'TI', approval, ...(appr && { appr }) }
    return { c: 'co:a:docs', id, v }
  }
  // The server has seen no request for this document yet, so one that arrives approved is put off.
  // The same goes for a request that the maker sends in the name of the boss.
  expect(await why('maker', doc(passed))).toBe('later')
  expect(await why('maker', doc({ ...sent, byId: 'boss' }, 'pending'))).toBe('later')
  expect(await why('maker', doc(sent))).toBe('it still needs approval')
  expect(await why('maker', doc(sent, 'pending'))).toBeUndefined()
  expect(await why('maker', doc(passed))).toBe('nobody approves his own entry')
  expect(await why('deputy', doc(passed))).toBe('you are not an approver for this step')
  // The boss may agree only for himself. He can neither close a step that waits for the clerk nor
  // enter place 1, which is the clerk's; place 0 is taken, and after that he has no more to say.
  expect(await why('boss', doc(passed))).toBe('there are more approvers to ask')
  expect(await why('boss', doc({ ...sent, got: [1] }, 'pending'))).toBe('there are more approvers to ask')
  expect(await why('boss', doc({ ...sent, got: [0] }, 'pending'))).toBeUndefined()
  expect(await why('boss', doc(passed))).toBe('you are not an approver for this step')
  // The clerk lets the deputy stand in for him. The deputy can't write this himself, but once the
  // clerk has, his word is the second of the two and closes the step.
  const away = { c: 'co:a:apprDeleg', id: 'clerk', v: { id: 'clerk', to: 'deputy', from: '2026-01-01', until: '' } }
  expect(await why('deputy', away)).toContain('only his own')
  expect(await why('clerk', away)).toBeUndefined()
  expect(await why('deputy', doc(passed))).toBeUndefined()
  // An approved document moves to the bin and back, each way in one step. It arrives in the other
  // list approved already, which here isn't taken for a new approval.
  expect(await why('clerk', { c: 'co:a:docs', id: 'd' }, { ...doc(passed), c: 'co:a:bin' })).toBeUndefined()
  expect(await why('clerk', doc(passed), { c: 'co:a:bin', id: 'd' })).toBeUndefined()

  // A schedule made it on the computer of the only Admin.
  tokens.set('u1', token)
  const nobodys = { ...sent, byId: '' }
  expect(await why('u1', doc(nobodys, 'pending', 'e'))).toBeUndefined()
  // The Admin isn't among the approvers of the step, yet he closes it alone. The request doesn't
  // name him as its maker, though it came from his computer.
  expect(await why('u1', doc({ ...nobodys, step: 1, state: 'approved' }, '', 'e'))).toBeUndefined()

  const expense = { id: 'x', amount: 100 }
  // A request carries the expense inside it, and the expense itself is stored only when the
  // request is approved.
  const request = (approval: object, rec: object = expense) => ({
    c: 'co:a:apprQueue',
    id: 'q',
    v: { id: 'q', recs: [{ arr: 'expenses', rec }], approval },
  })
  const rule = { ...sent, steps: [{ who: ['user:boss'], mode: 'any' }] }
  const released = { c: 'co:a:expenses', id: 'x', v: expense }
  const done = { ...rule, step: 1, state: 'approved' }
  // Asking needs the right to write what is asked for: the clerk has no grant for expenses, so he
  // can't send one through the queue.
  expect(await why('clerk', request({ ...rule, byId: 'clerk' }))).toBe('your role may not change this')
  expect(await why('maker', request(rule))).toBeUndefined()
  expect(await why('boss', request(rule, { ...expense, amount: 900 }))).toBe(
    'only the person who made it may change it',
  )
  // The boss has no grant for expenses either. He may store one only as it stands in the request,
  // so 900 in place of the agreed 100 is refused, and the approval in the same step with it.
  expect(await why('boss', request(done), { ...released, v: { ...expense, amount: 900 } })).toContain('your role')
  expect(await why('boss', request({ ...rule, state: 'rejected' }))).toBeUndefined()
  // A rejected request can't be turned into an approved one. The maker has to send it as pending
  // again, and then the boss can release it.
  expect(await why('maker', request(done))).toBe('it was rejected')
  expect(await why('maker', request(rule))).toBeUndefined()
  expect(await why('boss', request(done), released)).toBeUndefined()
})

test('a party sees its own account and answers; its link ends when it should', async () => {
  const { token, bilal } = await found('party')
  // To publish, a computer sends only the hash of the link. The party opens its account with the
  // link itself, which the server hashes to compare.
  const sha = (text: string) => createHash('sha256').update(text).digest('hex')
  const quote = { number: 'QT-1', canAccept: true }
  const p_snap = {
    party: 'Zarqan',
    quotes: [
      { ...quote, id: 'd1' },
      { ...quote, id: 'late', until: '2026-01-31' },
    ],
  }
  const publish = (link: string, p_expires: string | null = null) =>
    call('ql_party_publish', { p_token: bilal, p_kind: 'C', p_pid: 'a:c1', p_link_hash: sha(link), p_snap, p_expires })
  await publish('link')
  expect(await call('ql_party_open', { p_t: 'link' })).toEqual({ snap: p_snap, expires: null })
  await call('ql_party_send', { p_t: 'link', p_what: 'message', p_body: { text: 'Hello' } })
  await call('ql_party_send', { p_t: 'link', p_what: 'accept', p_body: { doc: 'd1' } })
  // Three reasons for one answer: d1 has been accepted just before, d2 isn't in the published
  // account, and the third quote is past its last day.
  for (const doc of ['d1', 'd2', 'late'])
    await expect(call('ql_party_send', { p_t: 'link', p_what: 'accept', p_body: { doc } })).rejects.toThrow('no longer')
  // The party sent only the id of the quote. Its number comes from the published account, so the
  // answer can't name another one.
  const [message, accepted, ...more] = await call('ql_party_inbox', { p_token: token })
  expect([message, accepted, more]).toMatchObject([
    { kind: 'C', party_id: 'a:c1', what: 'message', body: { text: 'Hello' } },
    { what: 'accept', body: { doc: 'd1', number: 'QT-1' } },
    [],
  ])
  // What didn't arrive comes again, what was stored doesn't.
  expect(await call('ql_party_inbox', { p_token: token, p_done: [message.id] })).toEqual([])
  // Moves the time of handing out back by 6 minutes. The message was reported as done and stays
  // away, while the acceptance, which nobody confirmed, comes again.
  await server.db.query(`update ql.party_messages set given = given - interval '6 minutes'`)
  expect(await call('ql_party_inbox', { p_token: token })).toMatchObject([{ id: accepted.id }])

  // A party has one link at a time: publishing under a new one ends the old.
  await publish('new link')
  await expect(call('ql_party_open', { p_t: 'link' })).rejects.toThrow('no longer works')
  await publish('new link', '2026-12-31T23:59:59Z')
  await server.db.query(`update ql.party_links set expires = now() - interval '1 second'`)
  await expect(call('ql_party_open', { p_t: 'new link' })).rejects.toThrow('no longer works')
  // Sharing follows the grants: Bilal writes customers, so he may publish for kind "C", but he has
  // none for suppliers.
  await expect(call('ql_party_revoke', { p_token: bilal, p_kind: 'S', p_pid: 'a:s1' })).rejects.toThrow(
    'Your role may not share',
  )
})

test('other programs do what their key may, and hear of changes', async () => {
  const { token } = await found('api')
  await put(token, customer('one', { portal: { t: 'secret' } }))
  const key = `ql_live_${'ab'.repeat(20)}`
  // The server gets the hash of the key and its first 14 characters. Those are enough to name the
  // key when it is revoked.
  const p_key_hash = createHash('sha256').update(key).digest('hex')
  const p_scopes = ['read:customers', 'write:docs']
  await call('ql_api_key_add', {
    p_token: token,
    p_name: 'Shop',
    p_cid: 'a',
    p_scopes,
    p_key_hash,
    p_prefix: key.slice(0, 14),
  })
  // The right to read customers doesn't include the portal, which opens the account of a party.
  // The comparison is exact, so a further field would fail it.
  expect(await call('ql_api_v1_list', { p_key: key, p_table: 'customers' })).toEqual({
    records: [{ id: 'one', name: 'one' }],
    next: 1,
  })
  await expect(call('ql_api_v1_list', { p_key: key, p_table: 'employees' })).rejects.toThrow('may not read:employees')
  const p_record = { type: 'SO', date: '2026-03-02', partyId: 'one', lines: [], approval: { state: 'approved' } }
  const { id } = await call('ql_api_v1_save', { p_key: key, p_table: 'docs', p_record })
  // The customer has number 1, so the order is the one row after it. It carries where it came from
  // and the name of the key as its author.
  expect((await pull(token, 1)).rows).toMatchObject([{ v: { id, type: 'SO', src: 'api' }, by: 'API · Shop' }])

  // The order was stored too, but the events are asked for customers, and it doesn't appear among
  // them.
  expect(await call('ql_api_v1_events', { p_key: key, p_table: 'customers', p_after: 0 })).toEqual({
    events: [{ event: 'customers.created', record: { id: 'one', name: 'one' } }],
    next: 1,
  })

  // What pg_net offers in a hosted project.
  await server.db.exec(`create schema net;
    create table net.sent (id bigint generated always as identity, url text, body jsonb, headers jsonb);
    create table net._http_response (id bigint, status_code int);
    create function net.http_post(url text, body jsonb, headers jsonb) returns bigint language sql as
    $$ insert into net.sent (url, body, headers) values (url, body, headers) returning id $$`)
  const hook = { p_id: 'wh1', p_cid: 'a', p_events: ['customers.updated'], p_secret: 's'.repeat(32), p_active: true }
  // Refused are an unencrypted address and three that lead into the server's own network, by
  // number or by name.
  for (const p_url of ['http://example.com/', 'https://127.0.0.1/', 'https://db.internal/x', 'https://localhost/'])
    await expect(call('ql_hook_save', { p_token: token, ...hook, p_url })).rejects.toThrow('https://')
  await call('ql_hook_save', { p_token: token, ...hook, p_url: 'https://example.com/hook' })
  // Of these two changes one creates and one updates. The hook asks for updates, so only the
  // second is delivered.
  await put(token, customer('two'), { ...customer('one', { name: 'Uno' }), base: 1 })
  // Runs a delivery, then stores the given status as the answer to the newest message. The next
  // run is the one that reads it. Returns all messages sent so far, so the length shows whether
  // something was sent again.
  const deliver = async (status?: number) => {
    await server.db.query('select ql.deliver()')
    const { rows } = await server.db.query<{ id: number; body: unknown; headers: unknown }>('select * from net.sent')
    if (status) await server.db.query('insert into net._http_response values ($1, $2)', [rows.at(-1)?.id, status])
    return rows
  }
  const [sent] = await deliver(500)
  expect(sent?.body).toEqual({ events: [{ event: 'customers.updated', record: { id: 'one', name: 'Uno' } }] })
  const { rows } = await server.db.query<{ text: string }>('select body::text as text from net.sent')
  // The signature covers the text exactly as the database writes it. Turning the body into JSON
  // here could space it differently and give another hash.
  const signature = createHmac('sha256', hook.p_secret)
    .update(rows[0]?.text ?? '')
    .digest('hex')
  expect(sent?.headers).toMatchObject({ 'X-Quarlo-Signature': signature })
  // This run reads the 500 and counts a failure, but sends nothing yet. Only when the try lies 2
  // minutes back does the second message go out, and after its 200 there are no more.
  expect(await deliver()).toHaveLength(1)
  expect(await call('ql_hook_list', { p_token: token })).toMatchObject([{ id: 'wh1', last_status: 500, fails: 1 }])
  await server.db.query(`update ql.hooks set tried = tried - interval '2 minutes'`)
  expect(await deliver(200)).toHaveLength(2)
  await deliver()
  expect(await deliver()).toHaveLength(2)

  await call('ql_api_key_revoke', { p_token: token, p_prefix: key.slice(0, 14) })
  await expect(call('ql_api_v1_list', { p_key: key, p_table: 'customers' })).rejects.toThrow('not known')
  // Three calls got through: the list, the saved order and the events. The two that were refused
  // don't count.
  expect(await call('ql_api_log_list', { p_token: token, p_limit: 10 })).toHaveLength(3)
})

test('the provider sees names and counts, and records only while an Admin allows it', async () => {
  const { token, bilal } = await found('support')
  await put(token, customer('one', { portal: { t: 'secret' } }))
  const { rows } = await server.db.query<{ uri: string }>(
    `select ql.add_operator('Dev', 'a very long password') as uri`,
  )
  // The operator's secret for the codes is taken from the address that an authenticator app would
  // read.
  const secret = new URL(rows[0]?.uri ?? '').searchParams.get('secret') ?? ''
  const enter = (p_pw: string, p_code: string) => call('ql_dev_signin', { p_name: 'dev', p_pw, p_code })
  // The password is right and the code isn't, yet the answer says no more than for a wrong
  // password.
  await expect(enter('a very long password', '123456')).rejects.toThrow('Wrong')
  const { token: dev } = await enter('a very long password', appCode(secret))
  const read = () => call('ql_dev_support_pull', { p_token: dev, p_company: 'support', p_after: 0 })
  await expect(read()).rejects.toThrow('has not allowed')
  // An Admin's token opens his company and none of the provider's functions.
  await expect(call('ql_dev_companies', { p_token: token })).rejects.toThrow('developer session expired')
  const companies = await call('ql_dev_companies', { p_token: dev })
  expect(companies.at(-1)).toMatchObject({ id: 'support', users: 2, records: 1, support: null, suspended: false })

  await call('ql_support_grant_add', { p_token: token, p_minutes: 30, p_reason: 'Layout' })
  // Even with leave to look, the provider gets the customer without the portal. The two pulls in
  // this part are the 2 reads that the Admin then sees on his grant.
  expect((await read()).rows).toMatchObject([{ c: 'co:a:customers', v: { id: 'one', name: 'one' } }])
  expect(JSON.stringify(await read())).not.toContain('secret')
  const [grant] = await call('ql_support_grant_list', { p_token: token })
  expect(grant).toMatchObject({ by: 'Amina', reason: 'Layout', reads: 2, active: true })
  await call('ql_support_grant_revoke', { p_token: token, p_grant: grant.id })
  await expect(read()).rejects.toThrow('has not allowed')

  const set = (p_data: object) => call('ql_dev_company_set', { p_token: dev, p_company: 'support', p_data })
  // What the provider sets for a company arrives there as a record of its own, with the next pull.
  await set({ layouts: { '*': {} } })
  expect((await pull(token, 1)).rows).toMatchObject([{ c: 'meta:cfg', id: 'layouts', v: { '*': {} } }])
  // Suspending ends the open sessions and bars new ones, the Admin's as well. Once it is lifted,
  // everybody has to sign in again.
  await set({ suspended: true, note: 'Unpaid' })
  await expect(pull(bilal)).rejects.toThrow('session expired')
  await expect(signIn('support', 'Amina')).rejects.toThrow('suspended')
  await set({ suspended: false })
  const { token: back } = await signIn('support', 'Amina')
  // Maintenance holds for all companies of the server. It has to be switched off again here, or
  // put would fail in the tests below.
  await call('ql_dev_platform', { p_token: dev, p_data: { maintenance: true, message: 'Until noon' } })
  await expect(put(back, customer('two'))).rejects.toThrow('Until noon')
  await call('ql_dev_platform', { p_token: dev, p_data: { maintenance: false, message: '' } })
  expect(await call('ql_dev_health', { p_token: dev })).toMatchObject({ maintenance: false, suspended: 0 })
  expect((await call('ql_dev_log_list', { p_token: dev, p_limit: 5 }))[0]).toMatchObject({ who: 'Dev' })
})

test('the file runs again after an update, and keeps what is stored', async () => {
  const { token } = await found('again')
  await put(token, customer('one'))
  // Runs the setup a second time on a filled database. The record is still there afterwards, and
  // so is the session that reads it.
  await server.setUp()
  expect((await pull(token)).rows).toHaveLength(1)
})

test('a page of 50,000 documents comes without reading the others', async () => {
  const { token } = await found('large')
  // Writes the rows straight into the table, numbered 1 to 50000, as sending them one by one would
  // take long. Analyzing gives the planner true figures to choose by.
  await server.db.exec(`insert into ql.records (company, c, id, v, ver, seq, ord, author, uid)
    select 'large', 'co:a:docs', n::text, jsonb_build_object('id', n), 1, n, n, '', '' from generate_series(1, 50000) n;
    analyze ql.records`)
  // After 49500 there are 500 left. They fit on one page, so nothing more is announced.
  const page = await pull(token, 49_500)
  expect([page.rows.length, page.more]).toEqual([500, false])
  const { rows } = await server.db.query<{ 'QUERY PLAN': string }>(
    `explain select * from ql.records where company = 'large' and seq > 20000 order by seq limit 1000`,
  )
  // The plan has to name the index on the number. A scan of the whole table would give the same
  // rows, but would read all 50000 for each page.
  expect(rows.map(row => row['QUERY PLAN']).join()).toMatch(/Index Scan using records_by_seq/)
})
