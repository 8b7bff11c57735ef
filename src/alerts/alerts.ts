import { Refusal, refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { aheadOfAll } from '../core/records/ahead'
import { derivedFor } from '../core/records/derived'
import { thisDay } from '../core/records/noticed'
import { put, remove, whole } from '../core/records/records'
import { addDays, today } from '../core/values/dates'
import { gid, r2 } from '../core/values/values'
import type { IntelAlert } from './alert'
import { demandAlerts } from './demand'
import { intelDuplicates } from './duplicates'
import { intelExpenses } from './expenses'
import { riskAlerts } from './risk'
import { intelUnusual } from './unusual'

/** An alert that somebody has looked at: it isn't raised again. */
export interface CheckedAlert {
  id: string
  /** `keyOf` the alert. */
  key: string
}

declare module '../core/company' {
  interface Collections {
    intelDismissed: CheckedAlert
  }
}

collection('intelDismissed', {
  one: 'Checked alert',
  many: 'Checked alerts',
  modules: 'rep books acc pay sales purch exp hr cust stock items',
  unbooked: true,
  apart: true,
  dates: [],
})

/** How many of them a company keeps. */
const MOST = 500

/** What tells an alert from all others. With another amount, it is another one. */
export const keyOf = ({ kind, what, link, amt, month }: IntelAlert) =>
  [kind, what, 'id' in link ? link.id : '', amt === undefined ? (month ?? '') : r2(amt)].join('|')

const RULES: readonly ((company: Company, day: string) => readonly IntelAlert[])[] = [
  intelDuplicates,
  intelExpenses,
  (company, day) => intelUnusual(company, addDays(day, -90), day),
  riskAlerts,
  demandAlerts,
]

const SEVERITIES = ['high', 'medium', 'low'] as const

/** All that is worth a second look on a day, the worst first. What was checked is left out. */
export const intelAll = derivedFor((company: Company, day: string): readonly IntelAlert[] => {
  const checked = new Set(company.intelDismissed.map(({ key }) => key))
  const found = RULES.flatMap(rule => rule(company, day)).filter(alert => !checked.has(keyOf(alert)))
  return SEVERITIES.flatMap(severity => found.filter(({ sev }) => sev === severity))
})

/** What of today the user may know of. */
export const myAlerts = (company: Company) => intelAll(company, today()).filter(({ view }) => !refusal({ view }))

export const findAlert = (company: Company, key: string) => myAlerts(company).find(alert => keyOf(alert) === key)

/** Lets an alert rest, for everybody. */
export function checkAlert(company: Company, key: string) {
  const alert = findAlert(company, key)
  if (!alert) throw new Refusal('This alert is no longer there')
  whole(company, () => {
    put(company, 'intelDismissed', { id: `al${gid()}`, key })
    const old = company.intelDismissed.slice(0, -MOST)
    remove(
      company,
      'intelDismissed',
      old.map(({ id }) => id),
    )
    audit(company, 'Alert marked as checked', `${alert.kind} · ${alert.what}`)
  })
}

export function install() {
  aheadOfAll(...RULES.map(rule => (company: Company) => rule(company, thisDay())))
}
