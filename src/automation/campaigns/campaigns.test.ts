import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Refusal } from '../../core/access/access'
import { type Company, newCompany } from '../../core/company'
import type { DesktopBridge, ProxyAnswer, ProxyRequest } from '../../core/host'
import { byId, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { Party } from '../../core/trade/parties'
import { addDays, today } from '../../core/values/dates'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { storeMade } from '../../documents/storing'
import { consentAdd, consentWithdraw } from '../../privacy/consent'
import { type Campaign, EVERYBODY, mailLinks, mktAudience, mktUnsub, newCampaign, sendCampaign } from './campaigns'
import { type MailConnection, mailSend } from './mail'

const mail: MailConnection = { kind: 'brevo', key: 'k', domain: '', from: 'us@firm.test', fromName: '' }

let company: Company
let asked: ProxyRequest[]
/**
 * Gets the number of requests so far, starting at 1. An Error it returns is thrown, as if the
 * request itself had failed.
 */
let answer: (count: number) => number | Error

beforeEach(() => {
  // sendSome waits 120 ms after each e-mail, so 60 of them would take over 7 seconds of real time.
  vi.useFakeTimers()
  asked = []
  answer = () => 201
  globalThis.desktop = {
    async http(request: ProxyRequest): Promise<ProxyAnswer> {
      asked.push(request)
      const status = answer(asked.length)
      if (status instanceof Error) throw status
      return { status, headers: {}, text: '<html>' }
    },
  } as unknown as DesktopBridge
})
afterEach(() => {
  vi.useRealTimers()
  globalThis.desktop = undefined as never
})

function open(customers: Partial<Party>[]) {
  company = newCompany({
    settings: { name: 'Our Firm', address: 'Deira\nDubai' },
    customers: customers.map((given, at) => ({ id: `c${at}`, name: `C${at}`, email: `c${at}@x.test`, ...given })),
  })
  // sendCampaign goes on only while this very company object is in the store, so without this
  // nothing would be sent.
  openStore(storeWith(company))
}

const many = (count: number) => Array.from({ length: count }, () => ({}))
const names = (filter = {}) => mktAudience(company, { ...EVERYBODY, ...filter }).map(({ name }) => name)

async function send(id: string, saved = async () => {}) {
  const sending = sendCampaign(company, id, mail, saved)
  // Gives a rejection a handler while the timers run; otherwise it would be reported as unhandled
  // before the caller awaits it. The promise returned is still the original, so the caller sees
  // the failure.
  sending.catch(() => {})
  await vi.runAllTimersAsync()
  return sending
}
function begin(subject = 'Offer') {
  // The audience is fixed here as a list of ids. Refusals that come later are caught when sendSome
  // looks again.
  const campaign = newCampaign(subject, 'Dear {name}', mktAudience(company, EVERYBODY), 'brevo')
  put(company, 'campaigns', campaign)
  return campaign.id
}
/**
 * Reads the body as the first service gets it; the others have another shape.
 */
const addressees = () => asked.map(({ body = '' }) => JSON.parse(body).to[0].email)

// The twin has refused nothing himself, but shares his address, apart from capitals, with somebody
// who has. "a@b" fails for want of a dot after the @.
test('whoever refused is in no audience, wherever he said so', () => {
  open([
    { name: 'Fine' },
    { name: 'Stopped', email: 'STOP@x.test' },
    { name: 'Opted out', optOut: true },
    { name: 'No marketing', noMarketing: true, email: 'twin@x.test' },
    { name: 'His twin', email: 'Twin@x.test' },
    { name: 'Withdrew' },
    { name: 'Agreed again' },
    { name: 'Wants no calls' },
    { name: 'Wrong address', email: 'a@b' },
    { name: 'No address', email: '' },
  ])
  expect(mktUnsub(company, 'stop@X.test; Other@x.test, nobody')).toBe(2)
  // The same two addresses are counted again, but the address is the id, so the list stays at two.
  expect(mktUnsub(company, 'stop@x.test other@x.test')).toBe(2)
  expect(company.unsub.map(({ id }) => id)).toEqual(['stop@x.test', 'other@x.test'])
  for (const id of ['c5', 'c6']) {
    consentAdd(company, 'c', id, 'E-mail marketing', 'form')
    consentWithdraw(company, 'c', id, 'E-mail marketing')
  }
  // The last word counts: c6 withdrew like c5 but agreed again. For c7 only phone calls were
  // withdrawn, which doesn't touch e-mail.
  consentAdd(company, 'c', 'c6', 'E-mail marketing', 'phone')
  consentAdd(company, 'c', 'c7', 'Phone calls', 'form')
  consentWithdraw(company, 'c', 'c7', 'Phone calls')
  expect(names()).toEqual(['Fine', 'Agreed again', 'Wants no calls'])
})

test('what they bought, and when, chooses customers', () => {
  open([
    { name: 'Today' },
    { name: 'Long ago', group: 'A' },
    { name: 'Never', notes: 'Fond of tea' },
    { name: 'Cancelled' },
  ])
  // Sells to the customer at this position, dated so many days back.
  const sell = (at: number, days: number) => {
    const date = addDays(today(), -days)
    const lines = [{ desc: 'Pen', qty: 1, price: 5 }]
    const content = { ...partySnap(date, company.customers[at] as Party), lines }
    return storeMade(company, { ...makeDocument(company, 'TI', content), date })
  }
  sell(0, 0)
  sell(1, 40)
  put(company, 'docs', { ...sell(3, 0), status: 'cancelled' })
  // The first day counts as well, so a sale 40 days ago is within 40 days but not within 39. 0 is
  // a real limit and means today only. The cancelled sale doesn't count, which leaves that
  // customer idle.
  expect([
    names({ bought: 0 }),
    names({ bought: 40 }),
    names({ idle: 39 }),
    names({ q: 'TEA' }),
    names({ group: 'A' }),
  ]).toEqual([['Today'], ['Today', 'Long ago'], ['Long ago', 'Never', 'Cancelled'], ['Never'], ['Long ago']])
})

test('a campaign counts on after the program ended, and nobody gets it twice', async () => {
  open(many(60))
  const id = begin()
  // The program ends while the second part is on its way: what was saved last is there again.
  let [kept, saves] = ['', 0]
  // Saves come before each part of 25. The second one holds 25 sent, 25 taken and counted as
  // failed beforehand, and 10 left; the third throws before `kept` is replaced.
  await send(id, async () => {
    if (++saves === 3) throw new Refusal('The disk is full')
    kept = JSON.stringify(byId(company.campaigns, id))
  }).catch(() => {})
  put(company, 'campaigns', JSON.parse(kept))
  expect(byId(company.campaigns, id)).toMatchObject({ n: 60, sent: 25, failed: 25, left: { length: 10 } })

  put(company, 'customers', { ...(company.customers[59] as Party), noMarketing: true })
  // Of the last ten, c59 has refused meanwhile: n falls to 59 and sent rises from 25 to 34. The 25
  // of the interrupted part stay failed and aren't asked again.
  expect(await send(id)).toMatchObject({ n: 59, sent: 34, failed: 25, left: [] })
  expect(new Set(addressees()).size).toBe(addressees().length)
  expect(addressees()).not.toContain('c59@x.test')
})

test('where two computers send a campaign, nobody gets it twice', async () => {
  open(many(60))
  const id = begin()
  const elsewhere = (taken: number) => {
    const campaign = byId(company.campaigns, id) as Campaign
    const left = campaign.left.slice(taken)
    put(company, 'campaigns', { ...campaign, left, sent: campaign.sent + taken, run: 'elsewhere' })
  }
  answer = count => {
    // During the first part 35 are left. The other computer takes 20 of them, so this one sends 25
    // + 15 = 40, and both together reach 60.
    if (count === 10) elsewhere(20)
    return 201
  }
  expect(await send(id)).toMatchObject({ sent: 60, failed: 0, left: [] })
  expect(addressees()).toHaveLength(40)

  // The other one was first to take the next ones.
  const again = begin()
  // The run is overwritten while saving, so sendSome no longer finds its own and refuses before
  // any e-mail leaves.
  await expect(
    send(again, async () => put(company, 'campaigns', { ...byId(company.campaigns, again), run: 'x' } as Campaign)),
  ).rejects.toThrow('Another computer')
  expect(asked).toHaveLength(40)
})

test('what a service refuses counts as failed, and what its limit stops can follow', async () => {
  open(many(30))
  answer = () => 401
  expect(await send(begin())).toMatchObject({ sent: 0, failed: 30, err: 'Email service answered 401' })
  // The count goes on from the 30 requests above. Numbers 31 to 40 give five sent and five failed;
  // the 41st meets the limit, so 15 of this part go back to the 5 not yet taken, making 20.
  answer = count => (count > 40 ? 429 : count % 2 ? 200 : new Error('took too long'))
  const id = begin()
  expect(await send(id)).toMatchObject({ sent: 5, failed: 5, left: { length: 20 } })
  answer = () => 202
  expect(await send(id)).toMatchObject({ n: 30, sent: 25, failed: 5, left: [] })
  await expect(send(begin(), async () => Promise.reject(new Refusal('The disk is full')))).rejects.toThrow('disk')
  // When the save fails, the campaign is put back as it was, so nobody counts as failed.
  expect(company.campaigns.at(-1)).toMatchObject({ sent: 0, failed: 0, left: { length: 30 } })
})

test('each service gets an e-mail as it asks for it', async () => {
  // The contact looks like a placeholder but is the customer's own text, so it has to arrive as it
  // stands and not be filled in again.
  open([{ name: '<Big> & Co', contact: '{my_company}' }])
  await send(begin('For {company}'))
  const { url, headers, body = '' } = asked[0] as ProxyRequest
  expect([url, headers?.['api-key']]).toEqual(['https://api.brevo.com/v3/smtp/email', 'k'])
  const { sender, to, subject, htmlContent } = JSON.parse(body)
  expect({ sender, to, subject }).toEqual({
    sender: { email: 'us@firm.test', name: 'Our Firm' },
    to: [{ email: 'c0@x.test', name: '{my_company}' }],
    subject: 'For <Big> & Co',
  })
  expect(htmlContent).toContain('Dear {my_company}')
  expect(htmlContent).toContain('Our Firm · Deira, Dubai<br>You get this because')

  const to1 = { email: 'a@x.test', name: 'A' }
  await mailSend(company, { ...mail, kind: 'sendgrid' }, to1, 'Hi', '<p>')
  // The slashes in the domain have to be encoded to stay within one part of the path, and the name
  // needs quotes, since a bare comma would separate two addresses.
  await mailSend(
    company,
    { ...mail, kind: 'mailgun', domain: 'mg.x/../y', fromName: 'Us & Co., L.L.C' },
    to1,
    'Hi',
    '<p>',
  )
  expect(asked[1]?.headers?.Authorization).toBe('Bearer k')
  expect(JSON.parse(asked[1]?.body ?? '').content).toEqual([{ type: 'text/html', value: '<p>' }])
  expect(asked[2]?.url).toBe('https://api.mailgun.net/v3/mg.x%2F..%2Fy/messages')
  // This service gets form fields instead of JSON.
  expect(Object.fromEntries(new URLSearchParams(asked[2]?.body))).toEqual({
    ...{ from: '"Us & Co., L.L.C" <us@firm.test>', to: 'a@x.test', subject: 'Hi', html: '<p>' },
  })
  await expect(mailSend(company, {}, to1, 'Hi', '')).rejects.toThrow('No email service connected')
})

test('without a service, the mail program gets 40 customers at a time, who don’t see each other', () => {
  open(many(95))
  const links = mailLinks(
    company,
    'A & B from {my_company}',
    'Dear {name} of {company}',
    mktAudience(company, EVERYBODY),
  )
  const read = links.map(link => new URL(link).searchParams)
  // 95 customers make three links: 40, 40 and 15.
  expect(read.map(params => params.get('bcc')?.split(',').length)).toEqual([40, 40, 15])
  // One text serves the whole group, so {name} becomes "customer" and {company} nothing. Unless
  // encoded, the & would cut the subject short.
  expect([read[0]?.get('subject'), read[0]?.get('body')]).toEqual(['A & B from Our Firm', 'Dear customer of '])
})
