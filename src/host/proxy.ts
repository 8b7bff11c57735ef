import { lookup } from 'node:dns'
import type { IncomingMessage } from 'node:http'
import { Agent, request } from 'node:https'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import type { ProxyAnswer, ProxyRequest } from '../core/host'
import { changeConfig, readConfig } from './config'
import { ask } from './dialogs/dialogs'
import { inTurn } from './files'

declare module './config' {
  interface DesktopConfig {
    /** The hosts that the user allowed the window to call. */
    approvedHosts?: string[]
  }
}

const REFUSED = 'This address is not allowed'

/** Networks that don't lead into the internet: this computer, and the firm's own. */
const LOCAL = new BlockList()
for (const [network, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  LOCAL.addSubnet(network, bits)
  // The same addresses as IPv6 writes them, and as networks without IPv4 reach them.
  for (const prefix of ['::', '::ffff:', '64:ff9b::']) LOCAL.addSubnet(prefix + network, 96 + bits, 'ipv6')
}
LOCAL.addSubnet('fc00::', 7, 'ipv6')
LOCAL.addSubnet('fe80::', 10, 'ipv6')

const isLocalAddress = (address: string) => LOCAL.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')

/** Whether an address as it is written leads to this computer or its network. */
function isLocal({ hostname }: URL): boolean {
  const host = hostname.replace(/^\[|\]$/g, '')
  return isIP(host) ? isLocalAddress(host) : /^localhost|\.(local|internal)\.?$/.test(host)
}

/** The mail services that the program can send with. */
const MAIL = ['api.brevo.com', 'api.sendgrid.com', 'api.mailgun.net', 'api.eu.mailgun.net']

/** Whether the window may call an address: a service that the program works with, or a host that the user allowed. */
export function isAllowed(url: URL, approved: readonly string[]): boolean {
  const { protocol, hostname, pathname } = url
  if (protocol !== 'https:' || isLocal(url)) return false
  return (
    approved.includes(hostname) ||
    MAIL.includes(hostname) ||
    (hostname.endsWith('.myshopify.com') && pathname.startsWith('/admin/api/')) ||
    pathname.includes('/wp-json/wc/v3/')
  )
}

/** Finds the addresses of a name that is neither this computer's nor its network's, whatever it looks like. */
const findPublic: LookupFunction = (name, options, found) =>
  lookup(name, { ...options, all: true }, (error, addresses = []) => {
    const refused = addresses.some(({ address }) => isLocalAddress(address)) ? new Error(REFUSED) : null
    const [first] = addresses
    if (error || refused || options.all) found(error ?? refused, addresses)
    else found(null, first?.address ?? '', first?.family)
  })

/** A server far away needs longer than Node.js gives each of its addresses. */
const internet = new Agent({ lookup: findPublic, autoSelectFamilyAttemptTimeout: 4000 })

export async function http(asked: ProxyRequest): Promise<ProxyAnswer> {
  const { approvedHosts = [] } = await readConfig()
  if (!URL.canParse(asked.url) || !isAllowed(new URL(asked.url), approvedHosts)) throw new Error(REFUSED)
  return call(asked)
}

const METHODS = ['GET', 'POST', 'PUT']
/** How long a server may keep silent, in ms, and how much of a call a slow line carries in one. */
const PATIENCE = 20_000
const SLOW = 50
/** The longest call and the longest answer, in bytes: a document may have ten files. */
const LONGEST = 40_000_000

/** Calls an address, wherever it leads; the agent finds the way and may refuse. */
export async function call(
  { url, method = '', headers = {}, body = '' }: ProxyRequest,
  agent = internet,
): Promise<ProxyAnswer> {
  const sent = Object.entries(headers)
  if (sent.length > 12 || sent.some(([, value]) => value.length > 2000)) throw new Error('The headers are too large')
  if (body.length > LONGEST) throw new Error('This is too large to send')
  const late = new AbortController()
  const { signal } = late
  const timer = setTimeout(() => late.abort(), PATIENCE + body.length / SLOW)
  const calling = request(url, {
    agent,
    signal,
    method: METHODS.includes(method) ? method : 'GET',
    // Another host's name would lead a shared server to that host.
    headers: {
      'user-agent': 'Quarlo ERP',
      ...Object.fromEntries(sent.filter(([name]) => /^(?!host$)[a-z\d-]+$/i.test(name))),
    },
  })
  try {
    calling.end(calling.method === 'GET' ? undefined : body)
    const answered = new Promise<IncomingMessage>((done, failed) => {
      calling.on('response', done).on('error', failed)
      // Without an error, too: a server may want to speak another protocol.
      calling.on('close', () => failed(new Error('The server gave no answer')))
    })
    return await read(await answered, () => timer.refresh())
  } catch (error) {
    if (signal.aborted) throw new Error(`${new URL(url).host} didn’t answer in time`)
    // A server with several addresses fails at each of them.
    throw error instanceof AggregateError ? error.errors[0] : error
  } finally {
    clearTimeout(timer)
    calling.destroy()
  }
}

async function read(answer: IncomingMessage, goesOn: () => void): Promise<ProxyAnswer> {
  const { statusCode: status = 0, headers } = answer
  if ([301, 302, 303, 307, 308].includes(status)) throw new Error(`The server sends elsewhere: ${headers.location}`)
  const parts: Buffer[] = []
  let size = 0
  for await (const part of answer) {
    goesOn()
    size += part.length
    if (size > LONGEST) throw new Error('answer too large')
    parts.push(part)
  }
  const { link, 'content-type': type } = headers
  return {
    status,
    headers: { ...(link && { link: String(link) }), ...(type && { 'content-type': type }) },
    text: new TextDecoder().decode(Buffer.concat(parts)),
  }
}

/** What is sent to a host, and whose address that should be. */
const SENT = {
  invoices: [
    'send and receive invoices with',
    'Only allow the address your e-invoicing service provider (ASP) gave you.',
  ],
  company: ['keep the data of your company on', 'Only allow the address of your company’s own project.'],
  console: ['sign you in as developer on', 'Only allow the address of the server that you look after.'],
  staff: ['send the attendance and pay of your employees to', 'Only allow the address of your company’s own project.'],
} as const

export async function allowHost(address: string, what: keyof typeof SENT = 'invoices'): Promise<boolean> {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (url?.protocol !== 'https:') throw new Error('Use an https:// address')
  if (isLocal(url)) throw new Error(REFUSED)
  const { hostname } = url
  if ((await readConfig()).approvedHosts?.includes(hostname)) return true
  const [does, detail] = SENT[what]
  const answer = await ask({
    title: 'Allow a connection',
    message: `Allow Quarlo ERP to ${does} ${hostname}?`,
    detail,
    buttons: ['Allow', 'Cancel'],
    usual: 1,
  })
  if (answer !== 0) return false
  await inTurn(async () => {
    const { approvedHosts = [] } = await readConfig()
    await changeConfig({ approvedHosts: [...new Set([...approvedHosts, hostname])] })
  })
  return true
}
