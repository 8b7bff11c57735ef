import { isDone, qlHttp, qlJSON } from '../../cloud/http'
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { marks } from '../../core/kinds/collections'
import { byId, put } from '../../core/records/records'
import { type Doc, live } from '../../core/trade/documents'
import { _hex, sha256Bytes } from '../../core/values/sha256'
import { peppolCheck } from './checks'
import { peppolXML, withUuid } from './document'
import { ASP_DEFAULTS, type Asp, type AspStatus, aspAnswer, aspReq, aspUrl } from './provider'

/** How far a document has come on its way to the tax authority. */
export interface EinvoiceState {
  /** "error": it wasn't sent. Nothing while it was only saved as a file. */
  status?: AspStatus | 'error'
  /** What the provider calls it. */
  id?: string
  msg?: string
  /** ISO time of the last change. */
  at?: string
  /** The provider. */
  via?: string
  /** ISO time when it was last saved as a file. */
  exported?: string
  /** The file that went out, in short. */
  sum?: string
  /** Whether the document says something else by now. */
  changed?: boolean
}

declare module '../../core/trade/documents' {
  interface Doc {
    einv?: EinvoiceState
  }
}

marks('docs', 'einv')

/** Notes what became of a document, whatever else changed in it meanwhile. */
export function noteState(company: Company, id: string, state: EinvoiceState) {
  const doc = byId(company.docs, id)
  if (doc)
    put(company, 'docs', { ...doc, einv: { ...(doc.einv?.exported && { exported: doc.einv.exported }), ...state } })
}

/** Whether the provider has it, so that nobody sends it again. Without an id, nobody would ever hear its answer. */
export const isWithProvider = ({ einv }: Doc) =>
  einv?.status === 'accepted' || Boolean(einv?.status === 'sent' && einv.id)

const sumOf = (file: string) => _hex(sha256Bytes(file)).slice(0, 24)

/** What the provider has stays as it was, whatever somebody makes of the document here. */
export function noteChange(company: Company, doc: Doc, previous?: Doc) {
  if (!previous || !isWithProvider(doc)) return
  const file = peppolXML(company, doc)
  // The customer may have another address by now: that is no change of the document.
  if (file === peppolXML(company, previous)) return
  doc.einv = { ...doc.einv, changed: sumOf(file) !== doc.einv?.sum }
}

const now = () => new Date().toISOString()

/** The documents that are being sent. */
const leaving = new Set<string>()

/**
 * Sends a document, and answers what became of it. `saved` settles when everything is stored: whatever happens after
 * that, the document goes out under the same identifier again.
 */
export async function sendInvoice(company: Company, id: string, asp: Asp, saved: () => Promise<unknown>) {
  const doc = byId(company.docs, id)
  if (!doc) return
  const { number } = doc
  if (leaving.has(id) || isWithProvider(doc)) throw new Refusal(`${number} was sent already`)
  if (!live(doc)) throw new Refusal(`${number} doesn’t count in the books`)
  const problems = peppolCheck(company, doc)
  if (problems.length) {
    noteState(company, id, { status: 'error', msg: problems.join(' · '), at: now() })
    throw new Refusal(`Fix first: ${problems[0]}`)
  }
  if (!asp.url) throw new Refusal('Enter your ASP address first (e-Invoicing → Service provider)')

  leaving.add(id)
  try {
    const state = await deliver(company, id, asp, saved)
    noteState(company, id, state)
    audit(company, 'e-Invoice', `${number} → ${state.status}`)
    return { number, ...state }
  } catch (error) {
    noteState(company, id, { status: 'error', msg: (error as Error).message, at: now() })
    throw error
  } finally {
    leaving.delete(id)
  }
}

async function deliver(company: Company, id: string, asp: Asp, saved: () => Promise<unknown>) {
  // If the program ends before the answer, this is what it knows.
  noteState(company, id, { status: 'error', msg: 'No answer came. Send it again: it can’t arrive twice.', at: now() })
  const doc = withUuid(company, id) as Doc
  await saved()
  const url = aspUrl(asp, asp.send || ASP_DEFAULTS.send)
  const file = peppolXML(company, doc)
  const answer = await qlHttp(aspReq(asp, 'POST', url, file))
  const { id: theirs, status, msg } = aspAnswer(answer.text)
  const known = { at: now(), via: asp.name || 'ASP' }
  if (isDone(answer)) return { status, msg, id: theirs, sum: sumOf(file), ...known }
  const isRefused = answer.status === 400 || answer.status === 422
  return {
    status: isRefused ? ('rejected' as const) : ('error' as const),
    msg: msg || `Service answered ${answer.status}`,
    ...known,
  }
}

/** Who doesn't answer so many times in a row isn't there: each time takes as long as the host is patient. */
const SILENT = 3

/** Asks what became of the documents that are still on their way. Answers how many have a result now. */
export async function collectAnswers(company: Company, asp: Asp): Promise<number> {
  const waiting = company.docs.filter(({ einv }) => einv?.status === 'sent' && einv.id)
  let [heard, silent] = [0, 0]
  for (const { id, einv } of waiting) {
    if (silent === SILENT) break
    const url = aspUrl(asp, asp.status || ASP_DEFAULTS.status, einv?.id)
    // A provider that doesn't answer now is asked another time.
    const answer = await qlHttp(aspReq(asp, 'GET', url)).catch(console.warn)
    silent = answer ? 0 : silent + 1
    const { status, msg } = aspAnswer(answer?.text ?? '')
    const state = byId(company.docs, id)?.einv
    if (!answer || !isDone(answer) || status === 'sent' || state?.id !== einv?.id) continue
    noteState(company, id, { ...state, status, msg, at: now() })
    heard++
  }
  return heard
}

/** The e-invoices that suppliers have sent, as files. */
export async function receivedFiles(asp: Asp): Promise<string[]> {
  const answer = qlJSON(await qlHttp(aspReq(asp, 'GET', aspUrl(asp, asp.inbox || ASP_DEFAULTS.inbox))))
  const { items, documents } = Object(answer)
  const list = [answer, items, documents].find(Array.isArray) ?? []
  return list
    .map(entry => (typeof entry === 'string' ? entry : entry?.xml || entry?.content))
    .filter(text => text && typeof text === 'string')
}
