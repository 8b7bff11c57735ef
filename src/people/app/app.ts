import { isDone, qlHttp } from '../../cloud/http'
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { byId, choose, put, whole } from '../../core/records/records'
import { inSteps } from '../../core/saving/steps'
import type { Employee } from '../../core/staff'
import { groupBy } from '../../core/values/values'
import { activeEmps } from '../../payroll/employees'
import { appCode, type EmployeeAppSnapshot, empSnapshot } from './snapshot'

// Employees see their own days and pay on their phones, in an app that reads what is sent to the company's own server.

declare module '../../core/staff' {
  interface Employee {
    /** With his code and this, he sees himself in the app. */
    pin?: string
    /** The last one that the server took. */
    pinSent?: string
  }
}

/** Six digits that nobody can guess. */
export const pin6 = () => String(100_000 + ((crypto.getRandomValues(new Uint32Array(1))[0] ?? 0) % 900_000))

/** Gives a PIN to everybody who has none. Answers how many they are. */
export function eaPins(company: Company): number {
  const without = company.employees.filter(({ pin }) => !pin)
  put(
    company,
    'employees',
    without.map(employee => ({ ...employee, pin: pin6() })),
  )
  return without.length
}

interface Row {
  code: string
  data: EmployeeAppSnapshot
  pin?: string
}

/** The host sends no more at once, in letters. */
const MOST = 1_500_000

function* inParts(rows: Iterable<Row>): Generator<Row[]> {
  let [part, size]: [Row[], number] = [[], 0]
  for (const row of rows) {
    const { length } = JSON.stringify(row)
    if (part.length && size + length > MOST) {
      yield part
      ;[part, size] = [[], 0]
    }
    part.push(row)
    size += length
  }
  if (part.length) yield part
}

async function call(company: Company, procedure: string, secret: string, args: object) {
  const { url, key, cid } = company.settings.empApp
  const answer = await qlHttp({
    url: `${url.replace(/\/$/, '')}/rest/v1/rpc/${procedure}`,
    method: 'POST',
    headers: { 'Content-Type': 'application/json', apikey: key, Authorization: `Bearer ${key}` },
    body: JSON.stringify({ p_company: cid, p_secret: secret, ...args }),
  })
  if (!isDone(answer)) throw new Refusal(answer.text.slice(0, 160) || `Server answered ${answer.status}`)
}

/** Notes what the server took. Some may have another PIN by now, or be gone. */
function accept(company: Company, rows: readonly Row[], owners: ReadonlyMap<string, Employee>) {
  const { empApp } = company.settings
  const sent = rows.flatMap(({ code }) => owners.get(code) ?? [])
  const codes = { ...empApp.codes, ...Object.fromEntries(sent.map(employee => [appCode(employee), employee.id])) }
  const changed = sent.flatMap(({ id, pin }) => {
    const now = byId(company.employees, id)
    return now && now.pinSent !== pin ? { ...now, pinSent: pin } : []
  })
  whole(company, () => {
    put(company, 'employees', changed)
    choose(company, { empApp: { ...empApp, codes } })
  })
}

/** Takes codes off the server that nobody here has any more. */
async function removeOthers(company: Company, secret: string, kept: ReadonlySet<string>) {
  const gone = Object.keys(company.settings.empApp.codes).filter(code => !kept.has(code))
  if (!gone.length) return
  await call(company, 'ql_remove', secret, { p_codes: gone })
  const { empApp } = company.settings
  const codes = Object.fromEntries(Object.entries(empApp.codes).filter(([code]) => !gone.includes(code)))
  choose(company, { empApp: { ...empApp, codes } })
}

export interface Published {
  count: number
  /** Codes that several people have, with their names: nobody knows who would sign in with them. */
  shared: string[]
}

export const isReady = ({ settings }: Company, secret: string) =>
  Boolean(settings.empApp.url && settings.empApp.key && secret.length >= 10)

/** Sends everybody's days and pay to the server, and takes off it who is gone. What it took before a failure stays there. */
export async function eaPush(company: Company, secret: string): Promise<Published> {
  if (!isReady(company, secret))
    throw new Refusal('Fill Supabase URL, anon key and a company secret (10+ characters) first')
  eaPins(company)
  const held = groupBy(activeEmps(company), appCode)
  const owners = new Map(
    [...held].flatMap(([code, [first, ...more]]) => (first && !more.length ? [[code, first]] : [])),
  )
  const { codes } = company.settings.empApp
  const rows: Row[] = []
  for await (const [code, employee] of inSteps(owners)) {
    const { id, pin, pinSent } = employee
    const isKnown = pin === pinSent && codes[code] === id
    rows.push({ code, data: empSnapshot(company, employee), ...(!isKnown && { pin }) })
  }
  try {
    for (const part of inParts(rows)) {
      await call(company, 'ql_push', secret, { p_name: company.settings.name, p_rows: part })
      accept(company, part, owners)
    }
    await removeOthers(company, secret, new Set(held.keys()))
  } catch (error) {
    throw new Refusal(`Could not reach the employee app server: ${(error as Error).message}`)
  }
  whole(company, () => {
    choose(company, { empApp: { ...company.settings.empApp, last: new Date().toISOString() } })
    audit(company, 'Employee app updated', `${rows.length} employees`)
  })
  const shared = [...held].filter(([, people]) => people.length > 1)
  return {
    count: rows.length,
    shared: shared.map(([code, people]) => `${code}: ${people.map(({ name }) => name).join(', ')}`),
  }
}
