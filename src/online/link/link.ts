import { isDone, qlHttp } from '../../cloud/http'
import { Refusal } from '../../core/access/access'
import { tell } from '../../core/saving/state'
import type { ServerLink } from '../../core/serverlink'
import { _b64, _unb64 } from '../../core/values/base64'

/** Why a call failed, in words for the user. */
export class ServerError extends Refusal {
  /** The server can't be reached: everybody goes on with what this computer has. */
  net = false
  /** The token is good for nothing any more: its user has to sign in again. */
  auth = false
  /** It was heard, and can't be done: the same call fails again. */
  refused = false
}

/** Calls without an answer are as usual as power cuts. */
const offline = () => Object.assign(new ServerError('company server not reachable'), { net: true })

/** What the program itself refuses to send is no matter of the network. */
const OWN_REFUSAL = /not allowed|too large/

/** The server's database takes neither of these. */
const clean = (_: string, value: unknown) =>
  typeof value === 'string' ? value.replace(/\0|\p{Surrogate}/gu, '') : value

/** Calls a function of the company server. */
export async function cloudRPC<Answer>({ url = '', key = '' }: ServerLink, fn: string, args: object = {}) {
  const answer = await qlHttp({
    url: `${url.replace(/\/$/, '')}/rest/v1/rpc/${fn}`,
    method: 'POST',
    headers: { 'Content-Type': 'application/json', apikey: key, Authorization: `Bearer ${key}` },
    body: JSON.stringify(args, clean),
  }).catch(({ message }) => {
    throw OWN_REFUSAL.test(message) ? Object.assign(new ServerError(message), { refused: true }) : offline()
  })
  if (!isDone(answer)) {
    const said = messageIn(answer.text)
    const auth = /session expired|user blocked/.test(said)
    throw Object.assign(new ServerError(said.slice(0, 160)), { auth, refused: !auth })
  }
  const found = answer.text ? JSON.parse(answer.text) : null
  if (found?.error) throw new ServerError(found.error)
  return found as Answer
}

function messageIn(text: string): string {
  try {
    return String(JSON.parse(text).message || text)
  } catch {
    return text
  }
}

/** Keeps the connection on this computer; without one, there is none any more. */
export const setCloud = (link?: ServerLink) => keep(() => localStorage, 'ql-cloud', link && JSON.stringify(link))

/** Connects this computer with a server, if its user agrees that the program calls it. Answers whether he did. */
export async function connect(link: ServerLink): Promise<boolean> {
  const isAllowed = (await globalThis.desktop?.allowHost(link.url ?? '', 'company')) ?? true
  if (isAllowed) setCloud(link)
  return isAllowed
}

/** Writes a text into a storage of the browser, or takes it out. */
export function keep(storage: () => Storage, key: string, text: string | undefined | null) {
  try {
    if (text) storage().setItem(key, text)
    else storage().removeItem(key)
  } catch {
    // Then it is as long there as the page.
  }
}

function kept(key: string): string | null {
  try {
    return sessionStorage.getItem(key)
  } catch {
    return null
  }
}

/** The signed-in user on the server, for as long as this window is open. */
export const CS = {
  token: kept('ql-tok'),
  /** Changes with what the user may read. */
  view: kept('ql-view') ?? '',
  /** Whether a sync is under way. */
  busy: false,
  /** What was typed while the server couldn't be reached: it signs the user in there later. */
  pw: null as string | null,
  lastErr: null as Error | null,
}

export function setTok(token: string | null, view = '') {
  Object.assign(CS, { token, view })
  keep(() => sessionStorage, 'ql-tok', token)
  keep(() => sessionStorage, 'ql-view', view)
}

/** Who signed in last in this window, and when: loading it again asks nobody for his password. */
export const keepSession = (userId?: string) =>
  keep(() => sessionStorage, 'ql-sess', userId && `${userId}|${Date.now()}`)

const HALF_A_DAY = 12 * 3_600_000

export function keptSession(): string | undefined {
  const [id, time] = kept('ql-sess')?.split('|') ?? []
  return Date.now() - Number(time) < HALF_A_DAY ? id : undefined
}

export interface SignedIn {
  token: string
  uid: string
  view: string
}

/** Asks for the code that somebody's phone shows; nothing when he changes his mind. */
export type AskCode = (name: string) => Promise<string | undefined>

const MOST_CODES = 5

/** Signs somebody in. Where the server asks for a code as well, that has to be typed: not while nobody waits for it. */
export async function cloudSignin(
  link: ServerLink,
  name: string,
  password: string,
  askCode?: AskCode,
): Promise<SignedIn> {
  const given = { p_company: link.cid, p_name: name, p_pw: password }
  const signIn = (args: object) => cloudRPC<SignedIn & { mfa?: true }>(link, 'ql_signin', args)
  let answer = await signIn(given)
  for (let tries = 1; !answer.token; tries++) {
    if (!askCode) throw Object.assign(new ServerError('two-factor code needed – sign in again'), { auth: true })
    const code = await askCode(name)
    if (code === undefined) throw new ServerError('sign-in cancelled')
    try {
      answer = await signIn({ ...given, p_code: code })
    } catch (error) {
      const { message } = error as ServerError
      if (tries === MOST_CODES || !message.includes('two-factor')) throw error
      tell(message, 'bad')
    }
  }
  return answer
}

/** A link that brings the connection to another computer, and nobody's password. */
export const linkTo = (address: string, { url, key, cid }: ServerLink) =>
  `${address}#qlc=${encodeURIComponent(_b64(new TextEncoder().encode(JSON.stringify({ url, key, cid }))))}`

/** The connection in the address of a link that somebody got to join, if it holds a good one. */
export function linkIn(hash: string): ServerLink | undefined {
  const [, value] = /qlc=([^&]*)/.exec(hash) ?? []
  if (!value) return
  try {
    const bytes = _unb64(decodeURIComponent(value))
    const { url, key, cid } = JSON.parse(new TextDecoder().decode(bytes))
    if (/^https:\/\//i.test(url)) return { url: String(url), key: String(key ?? ''), cid: String(cid ?? ''), on: true }
  } catch {
    // Somebody copied half of it.
  }
}
