import { firstCompany } from '../core/access/signin'
import type { User } from '../core/access/users'
import { type AuditEntry, audit, devCode } from '../core/audit'
import type { Company } from '../core/company'
import { choose, whole } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import { ST } from '../core/store'
import { groupBy, inOrder } from '../core/values/values'

declare module '../core/settings/settings' {
  interface Settings {
    /** ISO time up to which somebody has looked at the alerts. */
    secAck: string
    /** The computers at which each user has signed in, by his id. */
    secDevices: Readonly<Record<string, readonly string[]>>
  }
}
firstSettings({ secAck: '', secDevices: {} })

const SEC_ACTIONS =
  /^(Wrong password|Logged in|Logged out|Login |Password changed|User saved|User deleted|Backup restored|Backup downloaded|API key|Personal data|Signed in on a new device|Admin recovered)/

const NEW_DEVICE = 'Signed in on a new device'

/** Something in the audit log that nobody may have meant to do. */
export interface SecurityAlert {
  /** ISO time. */
  t: string
  kind: string
  who: string
  why: string
}

const DAY = 86_400_000
const since = ({ audit }: Company, days: number) => {
  const start = new Date(Date.now() - days * DAY).toISOString()
  return audit.filter(({ t }) => t >= start)
}

/** What concerns the safety of the data, the newest first. */
export const secEvents = (company: Company, days = 30): readonly AuditEntry[] =>
  since(company, days)
    .filter(({ action }) => SEC_ACTIONS.test(action))
    .sort((a, b) => inOrder(b.t, a.t))

const QUARTER = 900_000

/** The first three wrong passwords of a user within a quarter of an hour. */
function guessed([who, lines]: readonly [string, readonly AuditEntry[]]): SecurityAlert[] {
  const times = lines.map(({ t }) => t).sort(inOrder)
  const t = times.find((time, at) => at > 1 && Date.parse(time) - Date.parse(times[at - 2] ?? '') <= QUARTER)
  return t
    ? [{ t, kind: 'Repeated wrong passwords', who, why: `3 or more wrong passwords for ${who} within 15 minutes` }]
    : []
}

function oddSignIn({ t, user, action, detail }: AuditEntry): SecurityAlert[] {
  const time = new Date(t)
  const hour = time.getHours()
  if (action.startsWith('Logged in') && (hour < 5 || hour >= 23)) {
    const why = `${user} signed in at ${time.toTimeString().slice(0, 5)}`
    return [{ t, kind: 'Sign-in at an unusual hour', who: user, why }]
  }
  if (action !== NEW_DEVICE) return []
  return [{ t, kind: 'New device', who: user, why: `${user} signed in on a device not seen before (${detail})` }]
}

/** What an Admin should look at, the newest first, until somebody has. */
export function secAlerts(company: Company, days = 7): SecurityAlert[] {
  const seen = company.settings.secAck
  const lines = since(company, days).filter(({ t }) => t > seen)
  const wrong = groupBy(
    lines.filter(({ action }) => action === 'Wrong password'),
    ({ detail }) => detail,
  )
  return [...[...wrong].flatMap(guessed), ...lines.flatMap(oddSignIn)].sort((a, b) => inOrder(b.t, a.t))
}

export const secAck = (company: Company) =>
  whole(company, () => {
    choose(company, { secAck: new Date().toISOString() })
    audit(company, 'Security alerts reviewed')
  })

/** Remembers at which computers somebody signs in, and notes another one. */
export function noteDevice({ id }: User) {
  const company = ST.cos[firstCompany()]
  const code = devCode()
  const known = company?.settings.secDevices[id] ?? []
  if (!company || known.includes(code)) return
  whole(company, () => {
    choose(company, { secDevices: { ...company.settings.secDevices, [id]: [...known, code] } })
    if (known.length) audit(company, NEW_DEVICE, code)
  })
}
