/*
 * Plays the provider behind a stubbed `desktop.http` and checks what the sending code makes of its
 * answers. A test sets `provider`, calls the code, then reads the requests from `asked` and the
 * outcome from the company's documents. Company, store and `asked` are new for each test. The
 * sending module, with its set of documents being sent, is shared, so a document that is never
 * answered stays blocked until the modules are reset.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import type { ProxyRequest } from '../../core/host'
import { byId, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { docFinishers, storeDocument } from '../../documents/storing'
import { aspAnswer, aspReq, aspUrl } from './provider'
import { collectAnswers, noteChange, receivedFiles, sendInvoice } from './sending'

const asp = { name: 'Delivery', url: 'https://asp.example/v1/', key: 'k' }
/**
 * With a customer who has an emirate, this is enough for `peppolCheck` to find no problem, so that
 * sending gets as far as the provider.
 */
const settings = {
  taxId: '100123456700003',
  tradeLicence: 'CN-1',
  licenceAuthority: 'DED',
  city: 'Dubai',
  emirate: 'Dubai',
}
/**
 * The id serves as the number too, which is why refusals read "A was sent already".
 */
const invoice = (id: string, more: Partial<Doc> = {}): Doc => ({
  id,
  type: 'TI',
  number: id,
  date: '2026-05-10',
  due: '2026-05-20',
  partyName: 'Amal',
  partyAddr: 'Road 1\nDubai',
  partyId: 'amal',
  lines: [{ desc: 'Pen', qty: 1, price: 10, tax: 5 }],
  ...more,
})

let company: Company
let asked: ProxyRequest[]
/** Plays the provider: answers a status and a text, or fails. */
let provider: (request: ProxyRequest) => Promise<[number, string]>
/**
 * Stands for storing that succeeds at once. One test replaces it for a single call to catch what
 * was stored at that moment.
 */
const saved = vi.fn(async () => {})

beforeEach(() => {
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal', region: 'Dubai' }], docs: [invoice('A')], settings })
  openStore(storeWith(company))
  asked = []
  vi.stubGlobal('desktop', {
    async http(request: ProxyRequest) {
      // Recorded before the answer is awaited, so that requests which fail or never get an answer
      // count as well.
      asked.push(request)
      const [status, text] = await provider(request)
      return { status, text, headers: {} }
    },
  })
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Looks the document up on each call, because `noteState` puts a new object in place of the old
 * one.
 */
const stateOf = (id = 'A') => byId(company.docs, id)?.einv
const uuids = () => asked.map(({ body }) => /<cbc:UUID>(.{36})</.exec(body ?? '')?.[1])
const send = () => sendInvoice(company, 'A', asp, saved)

// Two guards are at work: `leaving` while the request is out, and `isWithProvider` once there is a
// status "sent" with an id.
test('a second click sends nothing twice, neither meanwhile nor later', async () => {
  let answer = (_: [number, string]) => {}
  provider = () => new Promise(done => (answer = done))
  const first = send()
  await expect(send()).rejects.toThrow('A was sent already')
  // The request only goes out after `saved` has settled. Until then `answer` is still the empty
  // function, and calling it would leave `first` waiting forever.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  answer([202, '{"status":"queued","id":7}'])
  expect(await first).toMatchObject({ number: 'A', status: 'sent', id: '7', via: 'Delivery' })
  await expect(send()).rejects.toThrow('A was sent already')
  expect(asked).toHaveLength(1)
  expect(asked[0]).toMatchObject({ method: 'POST', url: 'https://asp.example/v1/invoices' })
})

// `noteChange` builds the file of the new and of the previous document with the customer as he is
// now, so his move to Sharjah makes no difference between them.
test('what is changed after it was sent no longer passes for what the provider has', async () => {
  provider = async () => [200, '{"status":"accepted","id":7}']
  await send()
  docFinishers.push(noteChange)
  const change = (more: Partial<Doc>) => storeDocument(company, { ...(byId(company.docs, 'A') as Doc), ...more }).einv
  put(company, 'customers', { id: 'amal', name: 'Amal', region: 'Sharjah' })
  expect(change({ status: 'sent' })).not.toHaveProperty('changed')
  // The sum was taken with Dubai in the file. He has to be back there before the last step can
  // arrive at the same sum.
  put(company, 'customers', { id: 'amal', name: 'Amal', region: 'Dubai' })
  const { lines } = invoice('A')
  expect(change({ lines: [{ desc: 'Pen', qty: 2, price: 10, tax: 5 }] })).toMatchObject({ id: '7', changed: true })
  await expect(send()).rejects.toThrow('A was sent already')
  // With quantity 1 again the file differs from the previous one, but its sum is that of the file
  // sent, so `changed` turns from true to false.
  expect(change({ lines })).toMatchObject({ status: 'accepted', changed: false })
  docFinishers.pop()
})

test('whatever goes wrong, the state says so, and another try carries the same identifier', async () => {
  // None of these outcomes counts as being with the provider, not even "sent" without an id. That
  // is what lets the next try go out.
  const tries: [() => Promise<[number, string]>, object][] = [
    [async () => [422, '{"errors":[{"message":"a"},"b"]}'], { status: 'rejected', msg: 'a; b' }],
    [async () => [503, '<h1>Busy</h1>'], { status: 'error', msg: '<h1>Busy</h1>' }],
    [async () => [500, ''], { status: 'error', msg: 'Service answered 500' }],
    // Half of an answer has no id to ask for later.
    [async () => [200, '{"id":"9","sta'], { status: 'sent', id: '', msg: '{"id":"9","sta' }],
    [async () => Promise.reject(new Error('The server didn’t answer in time')), { status: 'error' }],
  ]
  for (const [answer, state] of tries) {
    provider = answer
    // Only the last try throws; a refusal or a server error comes back as an ordinary state.
    await send().catch(() => {})
    expect(stateOf()).toMatchObject(state)
  }
  expect(stateOf()?.msg).toBe('The server didn’t answer in time')

  // The program ends before the answer: what it had saved by then is all that is left.
  let left: Company | undefined
  // By the time `saved` is called, the document has its identifier and the message that no answer
  // came. The clone keeps just that.
  saved.mockImplementationOnce(async () => {
    left = structuredClone({ ...company })
  })
  provider = () => new Promise(() => {})
  // Not awaited, since it never ends. It is the sixth request after the five tries above.
  send()
  await vi.waitFor(() => expect(asked).toHaveLength(6))
  company = newCompany({ docs: left?.docs, customers: left?.customers, settings })
  openStore(storeWith(company))
  expect(stateOf()).toMatchObject({ status: 'error', msg: expect.stringContaining('Send it again') })
  provider = async () => [200, '{"state":"CLEARED","uuid":"x1"}']
  // The old module still has A in `leaving`, as the sixth request never ended. A fresh one starts
  // with an empty set, as after a restart, and its fresh store has to be opened again.
  vi.resetModules()
  const [restarted, store] = await Promise.all([import('./sending'), import('../../core/store')])
  store.openStore(store.storeWith(company))
  expect(await restarted.sendInvoice(company, 'A', asp, saved)).toMatchObject({ status: 'accepted', id: 'x1' })
  // A set of one: all seven requests carried the identifier that the document still has.
  expect(new Set(uuids())).toEqual(new Set([byId(company.docs, 'A')?.uuid]))
})

test('nothing leaves that isn’t complete, or has nowhere to go', async () => {
  company = newCompany({ docs: [invoice('B')], settings })
  await expect(sendInvoice(company, 'B', asp, saved)).rejects.toThrow('Fix first: Buyer emirate is missing')
  // The state lists all problems, while the refusal names only the first.
  expect(stateOf('B')).toMatchObject({ status: 'error', msg: expect.stringContaining('Buyer emirate') })
  put(company, 'customers', { id: 'amal', name: 'Amal', region: 'Dubai' })
  put(company, 'docs', invoice('B', { opening: true }))
  await expect(sendInvoice(company, 'B', asp, saved)).rejects.toThrow('Fix first: It was taken over')
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal', region: 'Dubai' }], docs: [invoice('B')], settings })
  await expect(sendInvoice(company, 'B', {}, saved)).rejects.toThrow('Enter your ASP address first')
  // A missing address is refused before anything is noted, so the document has no state, unlike
  // after a failed check.
  expect([asked, stateOf('B')]).toEqual([[], undefined])
})

// A gets a result and B is still being validated. C's text says "error", but with a 404 it isn't
// taken for a result. D has no entry, so asking for it throws. Hence 1 is counted.
test('answers are collected one by one; who doesn’t answer is asked again', async () => {
  const sent = (id: string) => invoice(id, { einv: { status: 'sent', id: `${id}/1` } })
  company = newCompany({ docs: ['A', 'B', 'C', 'D'].map(sent), settings })
  const answers: Record<string, [number, string]> = {
    'A%2F1': [200, '{"status":"Not accepted","reason":"TRN"}'],
    'B%2F1': [200, '{"status":"validating"}'],
    'C%2F1': [404, '{"status":"error"}'],
  }
  provider = async ({ url }) => {
    const answer = answers[url.split('/').at(-1) ?? '']
    if (!answer) throw new Error('No connection')
    return answer
  }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await collectAnswers(company, asp)).toBe(1)
  expect(['A', 'B', 'C', 'D'].map(id => stateOf(id)?.status)).toEqual(['rejected', 'sent', 'sent', 'sent'])
  // The answer brought no id; the one from sending is kept.
  expect(stateOf('A')).toMatchObject({ id: 'A/1', msg: 'TRN' })

  // Nobody waits for hundreds of documents while there is no connection.
  company = newCompany({ docs: Array.from({ length: 50 }, (_, at) => sent(`N${at}`)), settings })
  asked = []
  // None of the 50 gets an answer, so asking stops after three in a row. The length is read after
  // the await, when the requests have been made.
  expect([await collectAnswers(company, asp), asked.length]).toEqual([0, 3])

  // Entries may be text or objects with `xml` or `content`; those without either are dropped.
  provider = async () => [200, '{"items":["<a/>",{"xml":"<b/>"},{"content":"<c/>"},{},null]}']
  expect(await receivedFiles(asp)).toEqual(['<a/>', '<b/>', '<c/>'])
  provider = async () => [200, '<html>']
  await expect(receivedFiles(asp)).rejects.toThrow('Not a JSON answer')
  provider = async () => [500, 'x'.repeat(999)]
  await expect(receivedFiles(asp)).rejects.toThrow(`Server answered 500: ${'x'.repeat(160)}`)
})

// Several refusals contain a good word, such as "unsuccessful" or "not accepted", and "not yet
// delivered" is no refusal at all. Words that say nothing, such as "200", leave the document on
// its way.
test('providers answer in words of their own', () => {
  const words = {
    rejected: ['Invalid', 'unsuccessful', 'not accepted', 'undelivered', 'NOT_DELIVERED', 'validation_error', 'failed'],
    sent: ['queued', 'pending', 'validating', 'in validation', 'not yet delivered', 'awaiting acceptance', '', '200'],
    accepted: ['CLEARED', 'valid', 'Accepted', 'delivered', 'success', 'accepted_with_warnings'],
  }
  for (const [status, said] of Object.entries(words))
    for (const state of said) expect([state, aspAnswer(JSON.stringify({ state })).status]).toEqual([state, status])
  expect(aspAnswer('Thank you')).toEqual({ id: '', status: 'sent', msg: 'Thank you' })
  expect(aspAnswer('null')).toEqual({ id: '', status: 'sent', msg: '' })
})

test('the key travels as the provider asks for it, to nobody else', () => {
  // A leading slash doesn't lead out of /v1, and the slash within the id is encoded, so that it
  // remains one part of the path.
  expect(aspUrl(asp, '/docs/{id}/state', 'A/1')).toBe('https://asp.example/v1/docs/A%2F1/state')
  expect(aspUrl({ url: 'https://asp.example' }, 'inbox')).toBe('https://asp.example/inbox')
  const headers = (header?: string) => aspReq({ ...asp, header }, 'GET', '').headers
  expect([headers(), headers('X-Api-Key')]).toMatchObject([{ Authorization: 'Bearer k' }, { 'X-Api-Key': 'k' }])
})
