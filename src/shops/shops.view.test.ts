/*
 * Drives the shop actions through `run`, with a fake desktop bridge in place of the network.
 * Requests are recorded in `asked` and stay pending until a test calls `answer`, so it can change
 * company or screen while a run is waiting. Store, screen and bridge are set up anew before each
 * test; the stub and the signed-in user are cleared after it.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { CONN, connSet } from '../cloud/connections.view'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import type { ProxyRequest } from '../core/host'
import { choose } from '../core/records/records'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import { live } from '../core/trade/documents'
import { listen, render, trigger } from '../core/ui/page'
import { CO, forgetScreen, openCompany, S } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { today } from '../core/values/dates'
import { newDoc } from '../documents/editor/draft.view'
import { install } from '../modules'

beforeAll(() => {
  install()
  listen()
})

/**
 * Each request replaces this function, so only the latest one can be answered. Wait until `asked`
 * has grown before calling it.
 */
let answer: (text: string) => void
let asked: ProxyRequest[]

beforeEach(() => {
  openStore(storeWith(newCompany({ settings: { shopDoc: 'TI' } })))
  forgetScreen([])
  asked = []
  vi.stubGlobal('desktop', {
    // A readable prefix stands for the encryption, so a test can see whether a stored key went
    // through `seal`.
    seal: async (text: string) => `sealed ${text}`,
    unseal: async (text: string) => text.slice('sealed '.length),
    http: (request: ProxyRequest) => {
      asked.push(request)
      return new Promise(done => {
        answer = text => done({ status: 200, headers: {}, text })
      })
    },
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  signInAs('')
})

/**
 * Two cups at 10.50 make 21, so the lines agree with the total.
 */
const ORDER = {
  ...{ id: 1, name: '#1', created_at: `${today()}T00:00:00Z`, email: 'amal@example.com', total_price: '21' },
  line_items: [{ title: 'Cup', quantity: 2, price: '10.50' }],
}

test('orders stay with their company, need its approval, and leave alone what the user is writing', async () => {
  await connSet('shop', { kind: 'shopify', url: 'cups.myshopify.com', token: 'shpat_1' })
  const company = CO()
  choose(company, { features: { ...company.settings.features, approve: true } })
  const other = newCompany({})
  ST.cos.other = other
  const seller = { ...newUser('Sales'), id: 'u1', name: 'Sara' }
  chooseMeta({ login: true, users: [seller], companies: [...ST.meta.companies, { id: 'other', name: 'Other' }] })
  signInAs('u1')
  // Not awaited here, because the run can't finish before `answer` is called further down.
  const fetching = run('shopPull')
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  expect(asked[0]?.headers).toMatchObject({ 'X-Shopify-Access-Token': 'shpat_1' })
  // Company and draft change between request and answer. The order must still land in the company
  // where the run began.
  openCompany('other')
  await newDoc('QT')
  const { draft, view } = S
  answer(JSON.stringify({ orders: [ORDER] }))
  await fetching
  expect([other.docs, S.draft, S.view]).toEqual([[], draft, view])
  expect(company.docs).toMatchObject([{ ref: '#1', apprBy: 'Sara' }])
  expect(company.docs.some(live)).toBe(false)
})

test('whoever has no shop is led to where it is connected; the keys of one shop go to no other', async () => {
  localStorage.clear()
  S.view = 'shop'
  await run('shopPull')
  expect(said()).toBe('Connect the store first')
  const fill = (id: string, value: string) => {
    render()
    const field = document.querySelector(`#shop-${id}`) as HTMLInputElement
    field.value = value
    trigger(id === 'kind' ? 'change' : 'input', field)
  }
  fill('url', ' cups.myshopify.com ')
  fill('token', 'shpat_1')
  await run('shopSave')
  expect(CONN().shop).toEqual({ kind: 'shopify', url: 'cups.myshopify.com', token: 'sealed shpat_1' })
  expect(texts('#shop-connection .small')).toEqual(['kept – type to replace it'])
  // Nothing was typed since the last save, so the stored key is unsealed and sealed again. It must
  // come out the same, not sealed twice.
  await run('shopSave')
  expect(CONN().shop?.token).toBe('sealed shpat_1')
  // With another address the stored key no longer counts, and the refusal comes before anything is
  // stored.
  fill('url', 'else.myshopify.com')
  await run('shopSave')
  expect(said()).toBe('Type the key of this store')
  expect(CONN().shop?.url).toBe('cups.myshopify.com')
})
