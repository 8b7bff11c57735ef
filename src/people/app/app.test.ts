/*
 * Tests sending to the employee app against a small server in memory, which keeps a PIN and a name
 * under each code. Before each test the server, its budget of calls and a firm of three are made
 * anew. The tests change people, push, and compare the whole server with who should be on it, so a
 * code too many fails as well as one missing. The last two look at what an employee sees and at
 * who may change the settings.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import type { Company } from '../../core/company'
import { byId, put, remove } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { chooseMeta } from '../../core/store'
import { storeEntry } from '../../payroll/pay/entries'
import { approveAttendance, approveRun, ensureRun, payRun } from '../../payroll/pay/runs'
import { firm, worked } from '../../payroll/sheet/testing'
import { eaPush } from './app'
import { eaLink, eaSet } from './settings'
import { empSnapshot } from './snapshot'

// Promises and timers stay real, as only Date is faked.
vi.useFakeTimers({ now: new Date('2026-07-05T12:00'), toFake: ['Date'] })
/**
 * Sending needs at least 10 characters. This has 11, and the one refused further down has 9.
 */
const SECRET = 'ten letters'

/** Plays the company's server: who can sign in with which PIN, and what he sees then. */
let server: Map<string, { pin: string; name: string }>
/** How many calls it answers before it breaks down. */
let calls: number
vi.stubGlobal('fetch', async (url: string, { body }: { body: string }) => {
  // Each request uses up one call. With calls at 1, the first is served and all later ones get a
  // 500.
  if (calls-- <= 0) return new Response('out of order', { status: 500 })
  // One handler serves both procedures: a push brings rows and a removal brings codes, and the one
  // not sent is empty.
  const { p_rows = [], p_codes = [], p_secret } = JSON.parse(body)
  // The address is stored with a slash at its end, so this also fails if the path were joined with
  // two.
  if (p_secret !== SECRET || !url.startsWith('https://firm.test/rest/v1/rpc/ql_'))
    return new Response('', { status: 401 })
  // A row without a PIN leaves the one that the server has, since eaPush leaves out PINs it knows
  // to be there.
  for (const { code, pin = server.get(code)?.pin, data } of p_rows) server.set(code, { pin, name: data.name })
  for (const code of p_codes) server.delete(code)
  // A Response with status 204 must have null as its body; even an empty text would throw.
  return new Response(null, { status: 204 })
})

let company: Company
const change = (id: string, changes: Partial<Employee>) =>
  put(company, 'employees', { ...byId(company.employees, id), ...changes } as Employee)
/** Everybody signs in with his own code and PIN, and sees himself. */
const expectOwn = (...ids: string[]) =>
  expect(Object.fromEntries(server)).toEqual(
    Object.fromEntries(
      ids.map(id => {
        // Codes are stored in capitals on the server, however they were typed here.
        const { code = '', name, pin } = byId(company.employees, id) ?? {}
        return [code.toUpperCase(), { name, pin }]
      }),
    ),
  )

beforeEach(() => {
  // Signing out comes first, because the last test leaves a user signed in who may not change
  // these settings.
  signInAs('')
  ;[server, calls] = [new Map(), 100]
  company = firm({ ali: { basic: 3000 }, sam: { basic: 2000 }, omar: {} })
  eaSet(company, { url: 'https://firm.test/', key: 'public' })
})

test('codes and PINs follow who is here, and whose code it is', async () => {
  await eaPush(company, SECRET)
  expectOwn('ali', 'sam', 'omar')
  // Sam gets Ali's code: with his own PIN, and Ali's no longer fits.
  change('ali', { code: 'E-9' })
  // Sam's PIN was sent before, but under another code. The notes still give ALI to Ali, so the PIN
  // goes along again and replaces his.
  change('sam', { code: 'ali' })
  remove(company, 'employees', 'omar')
  await eaPush(company, SECRET)
  expectOwn('ali', 'sam')
  change('ali', { status: 'left' })
  // Ali's code E-9 is taken off though no row is sent for him; the count covers Sam alone.
  expect(await eaPush(company, SECRET)).toEqual({ count: 1, shared: [] })
  expectOwn('sam')
})

test('a code that two people have is sent for neither', async () => {
  // The space and the capital don't make it another code: both people come to OMAR and are left
  // out.
  change('sam', { code: ' Omar' })
  expect(await eaPush(company, SECRET)).toEqual({ count: 1, shared: ['OMAR: sam Khan, omar Khan'] })
  expectOwn('ali')
})

test('a failure half way is no success, and the next time sends what is missing', async () => {
  // This name alone fills a part, so Ali goes in the first call and the other two in a second one.
  change('ali', { name: 'A'.repeat(1_500_000) })
  calls = 1
  await expect(eaPush(company, SECRET)).rejects.toThrow('Could not reach the employee app server: out of order')
  // The first part stays on the server, but no time of update is noted.
  expect([server.size, company.settings.empApp.last]).toEqual([1, ''])
  calls = 100
  await eaPush(company, SECRET)
  expectOwn('ali', 'sam', 'omar')
  await expect(eaPush(company, 'nine char')).rejects.toThrow('Fill Supabase URL')
})

test('somebody sees his days at once, and his pay once it is final', () => {
  worked(company, 'ali', '8+2 A')
  storeEntry(company, 'ali', 'advance', { date: '2026-06-10', amount: 100, accountId: 'acBank', note: '' })
  ensureRun(company, '2026-06')
  // Takes a new snapshot at each call, so the same line shows the state before and after payment.
  const seen = () => empSnapshot(company, company.employees[0] as Employee)
  expect(seen().months).toMatchObject([{ ym: '2026-06', days: { '01': 'P10', '02': 'A' }, pay: null }])
  approveAttendance(company, '2026-06')
  approveRun(company, '2026-06')
  payRun(company, '2026-06', new Map([['ali', 800]]), {})
  // 3000 less 100 for the absent day and 100 for the advance is 2800. After 800 was paid, 2000
  // remains and the status is part.
  expect(seen()).toMatchObject({
    balance: 2000,
    months: [{ pay: { gross: 3000, absentDed: 100, advRec: 100, net: 2800, status: 'part', paid: 800 } }],
  })
  expect(seen().ledger.at(-1)?.slice(3)).toEqual([0, 800, 2000])
})

test('only who knows everybody’s pay says where it is sent', () => {
  expect(() => eaSet(company, { url: 'http://firm.test' })).toThrow('https://')
  eaSet(company, { appUrl: 'https://firm.test/staff/' })
  // All details stand behind the #, which browsers do not send to the web server. The key is the
  // public one; the secret is not in the link.
  expect(eaLink(company)).toMatch(
    /^https:\/\/firm\.test\/staff\/#c=co[0-9a-z]{8}&u=https%3A%2F%2Ffirm\.test%2F&k=public$/,
  )
  chooseMeta({ login: true, users: [{ ...newUser('HR Manager'), id: 'hr' }] })
  signInAs('hr')
  expect(() => eaSet(company, { url: 'https://other.test' })).toThrow('You do not have access to Payroll')
})
