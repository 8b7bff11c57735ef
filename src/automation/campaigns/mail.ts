import { isDone, qlHttp } from '../../cloud/http'
import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import type { ProxyRequest } from '../../core/host'
import type { Party } from '../../core/trade/parties'
import { html } from '../../core/values/html'

/** The service that delivers e-mails for this computer, and who they are from. */
export interface MailConnection {
  kind: '' | keyof typeof SERVICES
  key: string
  /** From which the service sends, where it asks for that. */
  domain: string
  from: string
  fromName: string
}

export interface Address {
  email: string
  name: string
}

interface Mail {
  to: Address
  from: Address
  subject: string
  body: string
}

const JSON_TYPE = { 'Content-Type': 'application/json' }

/** A name as it stands before an address: "Gulf Trading Co., L.L.C" would be two addresses. */
const inHeader = (name: string) => (/[^\p{L}\p{N} ]/u.test(name) ? `"${name.replace(/["\\]/g, '\\$&')}"` : name)

/** How each service is asked to deliver one e-mail. */
const SERVICES = {
  brevo: ({ key }: MailConnection, { to, from, subject, body }: Mail): ProxyRequest => ({
    url: 'https://api.brevo.com/v3/smtp/email',
    headers: { 'api-key': key, ...JSON_TYPE, accept: 'application/json' },
    body: JSON.stringify({ sender: from, to: [to], subject, htmlContent: body }),
  }),
  sendgrid: ({ key }: MailConnection, { to, from, subject, body }: Mail): ProxyRequest => ({
    url: 'https://api.sendgrid.com/v3/mail/send',
    headers: { Authorization: `Bearer ${key}`, ...JSON_TYPE },
    body: JSON.stringify({
      personalizations: [{ to: [to] }],
      from,
      subject,
      content: [{ type: 'text/html', value: body }],
    }),
  }),
  mailgun: ({ key, domain }: MailConnection, { to, from, subject, body }: Mail): ProxyRequest => ({
    url: `https://api.mailgun.net/v3/${encodeURIComponent(domain)}/messages`,
    headers: { Authorization: `Basic ${btoa(`api:${key}`)}`, 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({
      from: from.name ? `${inHeader(from.name)} <${from.email}>` : from.email,
      to: to.email,
      subject,
      html: body,
    }).toString(),
  }),
}

export const SERVICE_NAMES = { brevo: 'Brevo', sendgrid: 'SendGrid', mailgun: 'Mailgun' } as const

/** What the service didn't take. Whatever else goes wrong, the e-mail may have left. */
export class NotTaken extends Refusal {
  /** It takes no more for now: this one can go later. */
  readonly isLimit: boolean

  constructor(status: number) {
    super(`Email service answered ${status}`)
    this.isLimit = status === 429
  }
}

/** Asks the service to deliver one e-mail. */
export async function mailSend(
  company: Company,
  mail: Partial<MailConnection>,
  to: Address,
  subject: string,
  body: string,
) {
  if (!mail.kind) throw new Refusal('No email service connected')
  const given = { key: '', domain: '', from: '', fromName: '', ...mail, kind: mail.kind }
  const from = { email: given.from, name: given.fromName || company.settings.name }
  const request = SERVICES[mail.kind](given, { to, from, subject, body })
  const answer = await qlHttp({ method: 'POST', ...request })
  if (!isDone(answer)) throw new NotTaken(answer.status)
}

/** A text with what it says of whoever gets it, and of what it is about. */
export function mktFill({ settings }: Company, text: string, party: Partial<Party>, what?: string): string {
  const values: Record<string, string | undefined> = {
    name: party.contact || party.name || '',
    company: party.name ?? '',
    my_company: settings.name,
    what,
  }
  return text.replace(/\{(\w+)\}/g, (token, key) => values[key] ?? token)
}

const inLines = (text: string) => text.split(/\r?\n/).map((line, at) => html`${at > 0 && html`<br>`}${line}`)

/** The body of an e-mail: its text, and who sent it. Customers are told how to get no more. */
export function mktHTML({ settings }: Company, text: string, isCustomer: boolean): string {
  const { name, address } = settings
  const sender = [name, address.split(/\r?\n/).filter(Boolean).join(', ')].filter(Boolean).join(' · ')
  const way = html`<br>You get this because you are our customer. To stop these emails reply with “UNSUBSCRIBE”.`
  return html`<div style="font: 14px sans-serif">${inLines(text)}<hr style="border: 0; border-top: 1px solid #ddd; margin: 24px 0 8px"><p style="font-size: 11px; color: #777">${sender}${isCustomer && way}</p></div>`
    .text
}
