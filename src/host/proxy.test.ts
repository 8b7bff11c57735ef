import { lookup } from 'node:dns'
import { mkdtempSync, rmSync } from 'node:fs'
import { Agent, createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
process.env.HOME = home
const { call, http, isAllowed } = await import('./proxy')

test('only known services and allowed hosts are called, and never this computer or its network', () => {
  const shopAt = (host: string) => `https://${host}/wp-json/wc/v3/`
  const allowed = [
    'https://asp.example/any/path',
    'https://api.eu.mailgun.net/v3/messages',
    'https://shop.myshopify.com/admin/api/2025-01/orders.json',
    'https://shop.example/blog/wp-json/wc/v3/products',
    ...['172.15.0.1', '172.32.0.1', '10.shop.example', '[2606:4700::1]', '[64:ff9b::808:808]'].map(shopAt),
  ]
  const refused = [
    'http://asp.example/',
    'https://other.example/any/path',
    'https://api.brevo.com.other.example/',
    'https://shop.myshopify.com/cart',
    'https://shop.example/?/wp-json/wc/v3/',
    'https://192.168.0.10/',
    ...['localhost', 'printer.local', 'shop.internal.', '10.1.2.3', '172.16.0.9', '172.31.255.1'].map(shopAt),
    ...['192.168.1.1', '169.254.1.1', '0.0.0.0', '127.1', '0x7f000001'].map(shopAt),
    ...['[::1]', '[::ffff:10.0.0.1]', '[64:ff9b::a00:1]', '[fe80::1]', '[fd00::1]'].map(shopAt),
  ]
  const passes = (address: string) => isAllowed(new URL(address), ['asp.example', '192.168.0.10'])
  expect([...allowed, ...refused].filter(passes)).toEqual(allowed)
})

const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQg23ambhj14gqoBM7t
/Rfy5Fh3CXzewEGZmZXlEA0Wko+hRANCAARSTbC7ZjyMDHm+ikmohlId7ATq2Pwd
UlBf6eKPbU8Ra8jkp5Zd7zqQc4FiN2M8v91L5rB8NxAO88fNMGUBgVro
-----END PRIVATE KEY-----`
const cert = `-----BEGIN CERTIFICATE-----
MIIBnjCCAUSgAwIBAgIUPN/MRfudWnQr9C2agqvvYlPnu68wCgYIKoZIzj0EAwIw
FzEVMBMGA1UEAwwMc2hvcC5leGFtcGxlMCAXDTI2MTIzMTEwMzIwMloYDzIxMjYx
MjA3MTAzMjAyWjAXMRUwEwYDVQQDDAxzaG9wLmV4YW1wbGUwWTATBgcqhkjOPQIB
BggqhkjOPQMBBwNCAARSTbC7ZjyMDHm+ikmohlId7ATq2PwdUlBf6eKPbU8Ra8jk
p5Zd7zqQc4FiN2M8v91L5rB8NxAO88fNMGUBgVroo2wwajAdBgNVHQ4EFgQUXjiK
451wYU+6zz+mr+S+tUs5dDswHwYDVR0jBBgwFoAUXjiK451wYU+6zz+mr+S+tUs5
dDswDwYDVR0TAQH/BAUwAwEB/zAXBgNVHREEEDAOggxzaG9wLmV4YW1wbGUwCgYI
KoZIzj0EAwIDSAAwRQIgFbefUmufRCPxfUZpZsPoQJ1U6qytBqA6fY5c6PxlaH8C
IQDR6FaH9h260ZMBWagvPTGZ5IXCiPWQCbDS0v+A9A3zVQ==
-----END CERTIFICATE-----`

let connections = 0
const server = createServer({ key, cert }, async (asked, answer) => {
  const { pathname, searchParams } = new URL(asked.url ?? '', 'https://shop.example')
  if (pathname === '/moved') return answer.writeHead(301, { location: 'https://other.example/' }).end()
  if (pathname === '/switch') return answer.writeHead(101, { connection: 'upgrade', upgrade: 'other' }).end()
  if (pathname === '/long') return answer.end(Buffer.alloc(Number(searchParams.get('size')), 'x'))
  if (pathname === '/torn') return answer.writeHead(200, { 'content-length': 9 }).write('half', () => answer.destroy())
  const body = (await asked.toArray()).join('')
  answer.writeHead(404, { link: '<next>; rel="next"', 'content-type': 'text/plain', 'x-other': '1' })
  answer.end(`\uFEFF${JSON.stringify({ method: asked.method, headers: asked.headers, body })}`)
}).on('connection', () => connections++)

/** Finds the shop on this computer. */
const agent = new Agent({ ca: cert, lookup: (_, options, found) => lookup('127.0.0.1', options, found) })
let shop: string

beforeAll(async () => {
  await new Promise<void>(ready => server.listen(0, '127.0.0.1', ready))
  shop = `https://shop.example:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.close()
  rmSync(home, { recursive: true })
})

test('a call arrives as it was sent, and its answer comes back', async () => {
  const headers = { Authorization: 'Bearer key', Host: 'other.example', X_Odd: '1' }
  const { status, headers: back, text } = await call({ url: shop, method: 'POST', headers, body: 'سعر' }, agent)
  expect([status, back]).toEqual([404, { link: '<next>; rel="next"', 'content-type': 'text/plain' }])
  const heard = JSON.parse(text)
  expect(heard).toMatchObject({ method: 'POST', body: 'سعر', headers: { authorization: 'Bearer key' } })
  expect(heard.headers.host).toBe(shop.slice(8))
  expect(heard.headers).not.toHaveProperty('x_odd')
  const other = await call({ url: shop, method: 'DELETE', body: 'x' }, agent)
  expect(JSON.parse(other.text)).toMatchObject({ method: 'GET', body: '' })
  expect((await call({ url: `${shop}/long?size=5000000` }, agent)).text).toHaveLength(5_000_000)
})

test.each([
  ['/moved', {}, 'The server sends elsewhere: https://other.example/'],
  ['/long?size=40000001', {}, 'answer too large'],
  ['/torn', {}, 'aborted'],
  ['/switch', {}, 'The server gave no answer'],
  ['/', { method: 'POST', body: 'x'.repeat(40_000_001) }, 'This is too large to send'],
  ['/', { headers: { a: 'x'.repeat(2001) } }, 'The headers are too large'],
  ['/', { headers: Object.fromEntries(Array.from('abcdefghijklm', name => [name, '1'])) }, 'The headers are too large'],
])('a call of %s fails (%#)', async (path, request, message) => {
  await expect(call({ url: shop + path, ...request }, agent)).rejects.toThrow(message)
})

test('a server that can’t be reached at any of its addresses says why', async () => {
  const both = ['127.0.0.1', '127.0.0.2'].map(address => ({ address, family: 4 }))
  const nowhere = new Agent({ lookup: (_, __, found) => found(null, both) })
  await expect(call({ url: 'https://shop.example:1' }, nowhere)).rejects.toThrow('ECONNREFUSED')
})

test('a name that leads to this computer isn’t followed', async () => {
  const before = connections
  const url = shop.replace('shop.example', 'localhost')
  await expect(call({ url })).rejects.toThrow('This address is not allowed')
  await expect(http({ url: `${url}/wp-json/wc/v3/` })).rejects.toThrow('This address is not allowed')
  expect(connections).toBe(before)
})
