import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServer } from './testing'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.stop())

const call = async (fn: string, args: Record<string, unknown>) => {
  const { status, body } = await server.rpc(fn, args)
  const answer = body ? JSON.parse(body) : null
  if (status >= 300) throw new Error(answer.message)
  if (answer?.error) throw new Error(answer.error)
  return answer
}

const found = (p_company: string) =>
  call('ql_setup', {
    p_company,
    p_secret: 'a long secret of the firm',
    p_name: 'Firm',
    p_uid: 'u1',
    p_admin: 'Amina',
    p_pw: 'correct horse',
  })

test('what one device puts, another one pulls, in the order of the server', async () => {
  const { token } = await found('co1')
  const put = await call('ql_put', {
    p_token: token,
    p_rows: [
      { c: 'co:a:customers', id: 'c1', v: { id: 'c1', name: 'One' }, base: null },
      { c: 'co:a:customers', id: 'c2', v: { id: 'c2', name: 'Two' }, base: null },
    ],
  })
  expect(put).toMatchObject({
    ok: [
      { id: 'c1', ver: 1 },
      { id: 'c2', ver: 1 },
    ],
    prev: 0,
    max: 2,
  })
  const other = await call('ql_signin', { p_company: 'co1', p_name: 'amina', p_pw: 'correct horse' })
  expect(await call('ql_pull', { p_token: other.token, p_after: 0 })).toMatchObject({
    rows: [{ id: 'c1', v: { name: 'One' }, seq: 1, ord: 1, by: 'Amina' }, { id: 'c2' }],
    more: false,
  })
  const stale = { c: 'co:a:customers', id: 'c1', v: { id: 'c1', name: 'Uno' }, base: null }
  expect(await call('ql_put', { p_token: other.token, p_rows: [stale] })).toMatchObject({
    conflict: [{ id: 'c1', ver: 1, v: { name: 'One' } }],
  })
})

test('the file runs again after an update, and keeps what is stored', async () => {
  await found('co2')
  await server.setUp()
  await expect(call('ql_signin', { p_company: 'co2', p_name: 'Amina', p_pw: 'correct horse' })).resolves.toBeTruthy()
})
