import '../../leads/leads'
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { allBy, byId, put } from '../../core/records/records'
import { ST } from '../../core/store'
import { live } from '../../core/trade/documents'
import type { Party } from '../../core/trade/parties'
import { addDays, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { refuses } from '../../parties/advertising'
import { type MailConnection, mailSend, mktFill, mktHTML, NotTaken } from './mail'

/** One message to many customers. */
export interface Campaign {
  id: string
  /** ISO time. */
  at: string
  subject: string
  text: string
  /** How many customers it is for. */
  n: number
  sent: number
  failed: number
  /** The service, or "mail app". */
  via: string
  /** Why the last e-mail failed. */
  err?: string
  /** Ids of the customers who are still to get it. */
  left: readonly string[]
  /** The run that took the last ones: two computers may send it at once. */
  run?: string
}

declare module '../../core/company' {
  interface Collections {
    campaigns: Campaign
    /** Who gets no campaign, under his address in small letters. */
    unsub: { id: string }
  }
}

const OWN = { modules: 'sales', unbooked: true, apart: true, dates: [] } as const

collection('campaigns', {
  ...OWN,
  one: 'Email campaign',
  many: 'Email campaigns',
  lacking: { at: '', subject: '', via: '', text: '', n: 0, sent: 0, failed: 0, left: [] },
  called: (_, { subject }) => subject,
})
collection('unsub', { ...OWN, one: 'Unsubscribed address', many: 'Unsubscribed addresses', lasting: true })

/** Which customers a campaign is for. What is empty limits nothing. */
export interface Audience {
  group: string
  region: string
  /** Bought in the last … days. */
  bought: Figure
  /** Not bought for … days. */
  idle: Figure
  /** In their name or notes. */
  q: string
}

export const EVERYBODY: Audience = { group: '', region: '', bought: '', idle: '', q: '' }

const addressOf = ({ email = '' }: { email?: string }) => email.trim().toLowerCase()

/** The addresses that want nothing. Somebody may be there twice, and has refused once. */
const refusing = ({ unsub, customers, leads }: Company) =>
  new Set([
    ...unsub.map(({ id }) => id),
    ...[...customers, ...leads].filter(person => refuses(person, 'E-mail marketing')).map(addressOf),
  ])

/** Whether a customer bought something in the last days. */
function hasBought({ docs }: Company, { id }: Party, days: Figure): boolean {
  const first = addDays(today(), -num(days))
  return allBy(docs, 'partyId', id).some(doc => ['TI', 'INV'].includes(doc.type) && live(doc) && doc.date >= first)
}

const isChosen = (days: Figure) => String(days ?? '').trim() !== ''

/** The customers who can be reached and want to be. */
export function mktAudience(company: Company, { group, region, bought, idle, q }: Audience): Party[] {
  const refused = refusing(company)
  const sought = q.trim().toLowerCase()
  return company.customers.filter(
    customer =>
      /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(addressOf(customer)) &&
      !refused.has(addressOf(customer)) &&
      (!group || customer.group === group) &&
      (!region || customer.region === region) &&
      (!isChosen(bought) || hasBought(company, customer, bought)) &&
      (!isChosen(idle) || !hasBought(company, customer, idle)) &&
      `${customer.name} ${customer.notes ?? ''}`.toLowerCase().includes(sought),
  )
}

/** Writes addresses down that get no more campaigns. Answers how many the text names. */
export function mktUnsub(company: Company, text: string): number {
  const named = text
    .toLowerCase()
    .split(/[\s,;]+/)
    .filter(piece => piece.includes('@'))
  put(
    company,
    'unsub',
    [...new Set(named)].map(id => ({ id })),
  )
  return named.length
}

/** Stores a campaign before anybody gets it. */
export function newCampaign(subject: string, text: string, audience: readonly Party[], via: string) {
  if (!subject.trim() || !text.trim()) throw new Refusal('Write a subject and a message')
  if (!audience.length) throw new Refusal('Nobody in this group has an email address')
  const left = audience.map(({ id }) => id)
  const start = { at: new Date().toISOString(), n: left.length, sent: 0, failed: 0 }
  return { id: `cm${gid()}`, ...start, subject: subject.trim(), text, via, left } satisfies Campaign
}

/** The mail program takes no more addresses at once. */
const GROUP = 40

/** Links that open the user's own mail program, each for some of the customers. They don't see each other's addresses. */
export function mailLinks(company: Company, subject: string, text: string, audience: readonly Party[]): string[] {
  const [about, body] = [subject, text].map(part =>
    encodeURIComponent(mktFill(company, part, { contact: 'customer', name: '' })),
  )
  return Array.from({ length: Math.ceil(audience.length / GROUP) }, (_, at) => {
    const bcc = audience.slice(at * GROUP, (at + 1) * GROUP).map(({ email = '' }) => encodeURIComponent(email.trim()))
    return `mailto:?bcc=${bcc.join(',')}&subject=${about}&body=${body}`
  })
}

/** In ms. No service is asked for more than eight e-mails a second. */
const PAUSE = 120

/** After so many e-mails the campaign is saved again: a save writes the whole company. */
const BATCH = 25

const CUT_OFF = 'The program ended before the last ones were known to be sent'

/** The campaigns that are on their way. */
const leaving = new Set<string>()
export const isLeaving = ({ id }: Pick<Campaign, 'id'>) => leaving.has(id)

/**
 * Sends a campaign to all who are left, and answers how it stands then. `saved` settles when everything is stored,
 * wherever others could send it: whenever the program ends, nobody gets it twice, and the rest can follow.
 */
export async function sendCampaign(
  company: Company,
  id: string,
  mail: Partial<MailConnection>,
  saved: () => Promise<unknown>,
): Promise<Campaign | undefined> {
  if (!mail.kind) throw new Refusal('No email service connected')
  if (leaving.size) throw new Refusal('Another campaign is being sent')
  leaving.add(id)
  try {
    // A backup may have taken the company's place.
    while (Object.values(ST.cos).includes(company) && byId(company.campaigns, id)?.left.length)
      if (!(await sendSome(company, id, mail, saved))) break
  } finally {
    leaving.delete(id)
  }
  const done = byId(company.campaigns, id)
  if (done) audit(company, 'Email campaign', `${done.subject} · ${done.sent} sent`)
  return done
}

/** Sends it to the next ones. Answers whether the service takes more. */
async function sendSome(
  company: Company,
  id: string,
  mail: Partial<MailConnection>,
  saved: () => Promise<unknown>,
): Promise<boolean> {
  const before = byId(company.campaigns, id) as Campaign
  const [batch, later] = [before.left.slice(0, BATCH), before.left.slice(BATCH)]
  const run = gid()
  const isOurs = () => byId(company.campaigns, id)?.run === run
  put(company, 'campaigns', { ...before, left: later, failed: before.failed + batch.length, err: CUT_OFF, run })
  try {
    await saved()
  } catch (error) {
    if (isOurs()) put(company, 'campaigns', before)
    throw error
  }
  if (!isOurs()) throw new Refusal('Another computer is sending this campaign')

  // Somebody may have refused since it began.
  const reached = new Map(mktAudience(company, EVERYBODY).map(customer => [customer.id, customer]))
  let [gone, sent, failed, err] = [0, 0, 0, before.err]
  let refused: readonly string[] = []
  for (const [at, customerId] of batch.entries()) {
    const customer = reached.get(customerId)
    if (!customer) {
      gone++
      continue
    }
    try {
      await sendTo(company, customer, before, mail)
      sent++
    } catch (error) {
      err = (error as Error).message
      if (error instanceof NotTaken && error.isLimit) {
        refused = batch.slice(at)
        break
      }
      failed++
    }
    await new Promise(goOn => setTimeout(goOn, PAUSE))
  }
  // Another computer may have gone on with those who were left.
  const now = byId(company.campaigns, id)
  if (!now) return false
  put(company, 'campaigns', {
    ...now,
    n: now.n - gone,
    sent: now.sent + sent,
    failed: now.failed - batch.length + failed,
    err,
    left: [...refused, ...now.left],
  })
  return !refused.length
}

function sendTo(company: Company, customer: Party, { subject, text }: Campaign, mail: Partial<MailConnection>) {
  const { email = '', contact, name } = customer
  const body = mktHTML(company, mktFill(company, text, customer), true)
  return mailSend(
    company,
    mail,
    { email: email.trim(), name: contact || name },
    mktFill(company, subject, customer),
    body,
  )
}
