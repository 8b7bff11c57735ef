/*
 * Drives the portal link window and the window for API keys through their named actions and reads
 * the result from the drawn page, with a real test server behind it. Both tests use the one device
 * set up in beforeAll, so users and login changed by the first are still there in the second. Open
 * windows are closed before each test, because the helpers look at the last dialog only.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { chooseMeta, storeWith } from '../../core/store'
import { closeAllModals } from '../../core/ui/dialogs'
import { render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { run, said, texts } from '../../core/ui/testing'
import { install } from '../../modules'
import { setTok } from '../link/link'
import { startServer } from '../server/testing'
import { at, connectTo, type Device, foundBy } from '../sync/testing'

let server: Awaited<ReturnType<typeof startServer>>
let device: Device
beforeAll(async () => {
  // Registers the actions and dialog buttons, so it has to come before the first run().
  install()
  server = await startServer()
  connectTo(server)
  // The phone is written in its local form; the WhatsApp link below must carry 971501234567.
  const store = storeWith(newCompany({ customers: [{ id: 'c1', name: 'Amal', phone: '050 123 4567' }] }))
  device = await foundBy(store, 'windows')
})
afterAll(() => server.stop())
beforeEach(() => closeAllModals())

/**
 * Reads the visible buttons of the topmost window only, as a window may lie over the form that
 * opened it.
 */
const buttons = () => texts('dialog:last-of-type footer button:not([hidden])')
const field = (id: string) => (document.getElementById(id) as HTMLInputElement | null)?.value ?? ''

test('a link is made from the customer’s form, by whoever may read what it shows', () =>
  at(device, async () => {
    await run('custModal', 'c1')
    expect(buttons()).toContain('Portal link')
    await run('ppModal', 'c', 'c1')
    // Sets the field of the form that ppOn reads; 0 days is why the server reports no end below.
    await run('ppSet', 'days', '0')
    await run('ppOn', 'c', 'c1')
    expect(said()).toBe('Portal link ready')
    // The token closes the address as 48 hexadecimal digits. Without a match it is empty, and
    // opening the page fails the test.
    const [, link = ''] = /&t=([0-9a-f]{48})$/.exec(field('ppLink')) ?? []
    expect(await server.call('ql_party_open', { p_t: link })).toMatchObject({ snap: { party: 'Amal' }, expires: null })
    expect(document.querySelector<HTMLAnchorElement>('dialog a')?.href).toContain('https://wa.me/971501234567?text=')
    await run('ppOff', 'c', 'c1')
    expect(buttons()).toEqual(['Close', 'Make link'])

    closeAllModals()
    // This user may edit customers but has no other right, so the form opens for him without the
    // portal button.
    const clerk = { ...newUser('Viewer'), id: 'u2', name: 'Clerk', perms: { cust: 'edit' as const } }
    chooseMeta({ users: [clerk] })
    signInAs('u2')
    await run('custModal', 'c1')
    expect(buttons()).toEqual(['Cancel', 'Save'])
  }))

test('a key and a secret are shown once; without the server, nobody makes one', () =>
  at(device, async () => {
    chooseMeta({ users: [{ ...newUser('Admin'), id: 'u1', name: 'Amina' }] })
    Object.assign(S, { view: 'set', setTab: 'data' })
    render()
    await run('apiModal')
    await run('apiNewKey')
    expect(said()).toBe('Name the key (e.g. “Shopify”)')
    await run('apiKeySet', 'name', 'Shop')
    await run('apiScope', 'read:items', true)
    await run('apiNewKey')
    // Has to be read now: the secret of the web hook takes over the same field further down.
    const key = field('apiSecret')
    expect(await server.call('ql_api_v1_list', { p_key: key, p_table: 'items' })).toMatchObject({ records: [] })
    await run('apiHookSet', 'url', 'https://example.com/in')
    await run('apiHookSet', 'events', 'docs.created')
    await run('apiHookAdd')
    expect(field('apiSecret')).toMatch(/^[0-9a-f]{32}$/)
    expect(document.body.innerHTML).not.toContain(key)
    await run('apiLog')
    // The list identifies a key by its first 14 characters and its scopes, never by the whole key.
    expect(texts('dialog:last-of-type td').slice(1)).toEqual([`${key.slice(0, 14)}…`, 'read:items'])

    // Without a login token the window must refuse, even for the Admin.
    setTok(null)
    await run('apiModal')
    expect(said()).toBe('Only the Admin, with the web portal switched on and logged in online')
  }))
