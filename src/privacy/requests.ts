import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { byId, put, whole } from '../core/records/records'
import { addDays, fdate, today } from '../core/values/dates'
import { gid } from '../core/values/values'
import { eraseSubject } from './erasing'
import { DSR_KIND, subjOf } from './people'
import { dsrDays } from './settings'

/** What somebody wants to happen with his data. */
export const DSR_T = {
  access: 'Access – copy of their data',
  correct: 'Correction',
  export: 'Export (portable file)',
  erase: 'Erasure (delete)',
  object: 'Objection / stop marketing',
} as const

export interface PrivacyRequest {
  id: string
  /** A key of `DSR_KIND` and the id of his record; empty where there is none. */
  kind: string
  subjectId: string
  name: string
  type: keyof typeof DSR_T
  received: string
  /** How somebody made sure that it was he who asked. */
  verify: string
  details: string
  /** The last day for the answer. */
  due: string
  status: 'open' | 'done'
  closed: string
  hist: { date: string; ev: string }[]
}

declare module '../core/company' {
  interface Collections {
    dsr: PrivacyRequest
  }
}

collection('dsr', {
  one: 'Privacy request',
  many: 'Privacy requests',
  modules: 'set',
  unbooked: true,
  dates: [],
  fixed: ['kind', 'status'],
  labels: { subjectId: 'Person / company', verify: 'Identity checked how?' },
  lacking: { kind: '', name: '', received: '', due: '', status: 'open', hist: [] },
})

export const newRequest = (): PrivacyRequest => ({
  id: `ds${gid()}`,
  kind: '',
  subjectId: '',
  name: '',
  type: 'access',
  received: today(),
  verify: '',
  details: '',
  due: '',
  status: 'open',
  closed: '',
  hist: [],
})

/** The kind of people to whom a record belongs. */
export const kindOfPerson = (company: Company, id: string) =>
  Object.keys(DSR_KIND).find(kind => subjOf(company, kind, id)) ?? ''

/** Writes down what somebody asked for, or what was wrong with that. */
export function dsrNew(company: Company, draft: PrivacyRequest) {
  const { id, subjectId, received, type } = draft
  const stored = byId(company.dsr, id)
  const kind = kindOfPerson(company, subjectId) || (stored?.subjectId === subjectId ? stored.kind : '')
  const name = draft.name.trim() || subjOf(company, kind, subjectId)?.name || ''
  const isDated = !draft.due || (stored && stored.received !== received)
  const due = isDated ? addDays(received || today(), dsrDays(company)) : draft.due
  whole(company, () => {
    put(company, 'dsr', { ...draft, kind, name, due })
    audit(company, `Privacy request ${stored ? 'changed' : 'received'}`, `${DSR_T[type]} · ${name}`)
  })
}

export const isLate = ({ status, due }: PrivacyRequest) => status === 'open' && due < today()

/** Notes what was done about a request. */
export function noteOn(company: Company, id: string, ev: string, changes: Partial<PrivacyRequest> = {}) {
  const request = stored(company, 'dsr', id)
  put(company, 'dsr', { ...request, ...changes, hist: [...request.hist, { date: today(), ev }] })
}

export const dsrClose = (company: Company, id: string) =>
  byId(company.dsr, id)?.status === 'done'
    ? noteOn(company, id, 'Reopened', { status: 'open', closed: '' })
    : noteOn(company, id, 'Closed', { status: 'done', closed: today() })

/** Erases whoever asked for it, and closes his request. Answers how far that went. */
export function dsrErase(company: Company, id: string): string {
  const { kind = '', subjectId = '', type = 'erase' } = byId(company.dsr, id) ?? {}
  return whole(company, () => {
    const { full, keepUntil } = eraseSubject(company, kind, subjectId, DSR_T[type])
    const done = full ? 'Erased fully' : `Erased partly – legal records kept until ${fdate(company, keepUntil)}`
    noteOn(company, id, done, { status: 'done', closed: today() })
    return done
  })
}
