import type { ProxyRequest } from '../../core/host'

/** The accredited service provider through whom e-invoices travel, as its technical guide tells to reach it. */
export interface AspSettings {
  name: string
  url: string
  /** The header that carries the key. */
  header: string
  key: string
  send: string
  /** "{id}" stands for the provider's id of a document. */
  status: string
  inbox: string
}

export const ASP_DEFAULTS = { header: 'Authorization', send: '/invoices', status: '/invoices/{id}', inbox: '/inbox' }

export type Asp = Partial<AspSettings>

/** What a path leads to. */
export const aspUrl = ({ url = '' }: Asp, path: string, id = '') =>
  `${url.replace(/\/+$/, '')}/${path.replace(/^\/+/, '').replace('{id}', () => encodeURIComponent(id))}`

export function aspReq(asp: Asp, method: 'GET' | 'POST', url: string, body?: string): ProxyRequest {
  const { header = ASP_DEFAULTS.header, key } = asp
  const isBearer = header.toLowerCase() === 'authorization'
  return {
    url,
    method,
    body,
    headers: {
      'Content-Type': 'application/xml',
      Accept: 'application/json',
      ...(key && { [header]: isBearer ? `Bearer ${key}` : key }),
    },
  }
}

export type AspStatus = 'sent' | 'accepted' | 'rejected'

/** Words for a result, and before them those for work that goes on. Providers write them in ways of their own. */
const REJECTED =
  /reject|invalid|fail|error|un(success|accept|deliver|clear)|not[ _-]?(success|accept|valid|deliver|clear)/
const UNDER_WAY = /not[ _-]?yet|ing(?![a-z])|queue|(in|under|for)[ _-]?(validation|delivery|process)/
const ACCEPTED = /accept|valid|deliver|success|cleared/

function statusOf(word: string): AspStatus {
  if (REJECTED.test(word)) return 'rejected'
  return !UNDER_WAY.test(word) && ACCEPTED.test(word) ? 'accepted' : 'sent'
}

type Said = Record<string, unknown>

/** The first of some fields that says anything. */
const said = (answer: Said, ...keys: string[]) => String(keys.map(key => answer[key]).find(Boolean) ?? '')

const errorsIn = ({ errors }: Said) =>
  Array.isArray(errors) ? errors.map(error => String(error?.message ?? error)).join('; ') : ''

/** What a provider answered, in any of the usual forms. */
export function aspAnswer(text: string): { id: string; status: AspStatus; msg: string } {
  let answer: Said
  try {
    answer = Object(JSON.parse(text || '{}'))
  } catch {
    return { id: '', status: 'sent', msg: text.slice(0, 200) }
  }
  return {
    id: said(answer, 'id', 'uuid', 'documentId', 'reference'),
    status: statusOf(said(answer, 'status', 'state', 'result').toLowerCase()),
    msg: said(answer, 'message', 'reason') || errorsIn(answer),
  }
}
