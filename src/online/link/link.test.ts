/*
 * Tries out server calls, join links and the kept session without a network or a browser: fetch,
 * sessionStorage and the clock are replaced by fakes. `answering` sets what a call gets back, and
 * the hook after each test takes the replaced globals away, so that none reaches the next test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { cloudRPC, keepSession, keptSession, linkIn } from './link'

afterEach(() => vi.unstubAllGlobals())

const answering = (status: number, text: string) => {
  const fetch = vi.fn(async (_url: string, _request: RequestInit) => ({
    status,
    headers: new Headers(),
    text: async () => text,
  }))
  vi.stubGlobal('fetch', fetch)
  return fetch
}

// The NUL and the lone half of a surrogate pair are dropped, while the whole emoji stays. The
// slash at the end of the address must not be doubled.
test('a call goes to the function of the project, with texts that its database takes', async () => {
  const fetch = answering(200, '{"ok":1}')
  const link = { url: 'https://firm.test/', key: 'anon' }
  expect(await cloudRPC(link, 'ql_put', { p_rows: ['a\0b', '\ud83d\ude00 \ud83d'] })).toEqual({ ok: 1 })
  expect(fetch).toHaveBeenCalledWith(
    'https://firm.test/rest/v1/rpc/ql_put',
    expect.objectContaining({ method: 'POST', body: '{"p_rows":["ab","😀 "]}' }),
  )
  // An empty body has to give null, as parsing it as JSON would throw.
  answering(204, '')
  expect(await cloudRPC(link, 'ql_signout')).toBeNull()
})

// The wording decides about `auth`, not the status. Text that isn't JSON is taken as it is, 500
// characters are cut to 160, and an `error` field fails even with status 200.
test.each([
  [400, JSON.stringify({ message: 'x'.repeat(500) }), { message: 'x'.repeat(160), auth: false }],
  [400, '{"message":"session expired – sign in again"}', { auth: true }],
  [500, 'user blocked', { message: 'user blocked', auth: true }],
  [200, '{"error":"Wrong password"}', { message: 'Wrong password', net: false, auth: false }],
])('an answer with status %i and %.40s fails', async (status, text, error) => {
  answering(status, text)
  await expect(cloudRPC({}, 'ql_users')).rejects.toMatchObject(error)
})

test('a server that can’t be reached is no reason to stop working', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('fetch failed')))
  await expect(cloudRPC({}, 'ql_users')).rejects.toMatchObject({ message: 'company server not reachable', net: true })
})

const hashOf = (link: object) => `#a=1&qlc=${encodeURIComponent(btoa(JSON.stringify(link)))}&b=2`

test.each([
  [
    hashOf({ url: 'https://firm.test', key: 'k', cid: 'co1' }),
    { url: 'https://firm.test', key: 'k', cid: 'co1', on: true },
  ],
  [hashOf({ url: 'https://firm.test' }), { url: 'https://firm.test', key: '', cid: '', on: true }],
  [hashOf({ url: 'http://firm.test' }), undefined],
  ['#qlc=%%%', undefined],
  ['#other', undefined],
])('the address %s brings a connection only where it leads to a safe one', (hash, link) =>
  expect(linkIn(hash)).toEqual(link),
)

test('who signed in less than twelve hours ago is still there when his window is loaded again', () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
  // Has to come before `keepSession`, which stores the current time: 11 hours later the session
  // holds, and after 13 it is past the limit of 12.
  vi.useFakeTimers()
  keepSession('u1')
  vi.advanceTimersByTime(11 * 3_600_000)
  expect(keptSession()).toBe('u1')
  vi.advanceTimersByTime(2 * 3_600_000)
  expect(keptSession()).toBeUndefined()
  // The hook after each test restores globals, but not the clock.
  vi.useRealTimers()
  keepSession()
  expect([...kept]).toEqual([])
})
