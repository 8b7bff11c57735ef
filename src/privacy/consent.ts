/*
 * Records and withdraws a person's consent to advertising, channel by channel. Both ways go
 * through change, which looks the person up, merges the fields that the callback works out and
 * writes an audit entry in the same step.
 */
import { currentUser, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { put, whole } from '../core/records/records'
import { today } from '../core/values/dates'
import { DSR_KIND, kindLabel, type Person, subjOf } from './people'

function change(
  company: Company,
  kind: string,
  id: string,
  action: string,
  ch: string,
  changes: (p: Person) => object,
) {
  const person = subjOf(company, kind, id)
  const list = DSR_KIND[kind]?.list
  if (!person || !list) throw new Refusal('Record not found')
  whole(company, () => {
    put(company, list, { ...person, ...changes(person) } as never)
    audit(company, action, `${kindLabel(kind)} · ${ch}`)
  })
}

/** Writes down that somebody wants advertising. */
export const consentAdd = (company: Company, kind: string, id: string, ch: string, src: string) =>
  change(company, kind, id, 'Consent recorded', ch, ({ consent = [] }) => ({
    consent: [...consent, { ch, given: today(), src: src.trim(), by: currentUser()?.name ?? '' }],
    noMarketing: false,
  }))

/**
 * Ends all open consents for this channel but keeps them in the list. Those withdrawn earlier keep
 * their date, and noMarketing stays as it is.
 */
export const consentWithdraw = (company: Company, kind: string, id: string, ch: string) =>
  change(company, kind, id, 'Consent withdrawn', ch, ({ consent = [] }) => ({
    consent: consent.map(given => (given.ch === ch && !given.withdrawn ? { ...given, withdrawn: today() } : given)),
  }))
