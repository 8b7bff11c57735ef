import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { byId, put, whole } from '../core/records/records'
import { daysIn, today } from '../core/values/dates'
import { type Figure, gid } from '../core/values/values'

export const INC_ST = { open: 'Open', contained: 'Contained', closed: 'Closed' } as const

/** Something that endangered the company's data. */
export interface SecurityIncident {
  id: string
  /** ISO time. */
  created: string
  title: string
  found: string
  status: keyof typeof INC_ST
  /** Data of people was affected: many laws ask to report that. */
  personal: boolean
  /** About how many. */
  people: Figure
  risk: 'low' | 'medium' | 'high'
  /** The days on which the authority and these people were told. */
  authority: string
  told: string
  actions: string
}

declare module '../core/company' {
  interface Collections {
    incidents: SecurityIncident
  }
}

collection('incidents', {
  one: 'Incident',
  many: 'Incidents',
  modules: 'set',
  unbooked: true,
  dates: [],
  labels: { authority: 'Authority told on', told: 'People told on' },
})

export const newIncident = (): SecurityIncident => ({
  id: `in${gid()}`,
  created: new Date().toISOString(),
  title: '',
  found: today(),
  status: 'open',
  personal: false,
  people: 0,
  risk: 'medium',
  authority: '',
  told: '',
  actions: '',
})

export function storeIncident(company: Company, incident: SecurityIncident) {
  const title = incident.title.trim()
  if (!title) throw new Refusal('Describe what happened', { field: 'title' })
  const isNew = !byId(company.incidents, incident.id)
  whole(company, () => {
    put(company, 'incidents', { ...incident, title })
    audit(company, `Security incident ${isNew ? 'recorded' : 'updated'}`, title)
  })
}

/** Days in which an authority is told of a breach, the first one counted. */
const DAYS_TO_TELL = 3

export const breachLate = ({ personal, risk, authority, found }: SecurityIncident) =>
  personal && risk !== 'low' && !authority && daysIn(found, today()) > DAYS_TO_TELL
