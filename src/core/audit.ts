import { currentUser } from './access/access'
import type { Company } from './company'
import { collection } from './kinds/collections'
import { put, remove } from './records/records'
import { F } from './settings/features'
import { chooseMeta, META_LOCAL, ST } from './store'
import { _hex, sha256Bytes } from './values/sha256'
import { gid } from './values/values'

declare module './store' {
  interface StoreMeta {
    /** Twelve hexadecimal digits that tell this computer from others. */
    readonly devId?: string
  }
}
META_LOCAL.push('devId')

/** Who did what, and when. */
export interface AuditEntry {
  id: string
  /** ISO time. */
  t: string
  user: string
  action: string
  detail: string
  /** The computer that wrote the line. */
  dv?: string
  /** Hash of the line that the same computer wrote before. */
  p?: string
  /** Hash of the line itself, so that a change from outside shows. */
  h?: string
}

collection('audit', {
  one: 'Audit line',
  many: 'Audit lines',
  modules: 'set',
  unbooked: true,
  apart: true,
  lasting: true,
})

/** Lines that a company keeps. */
const MOST = 5000

/** The computer's code: "QL-" and its twelve digits in groups of four. */
export function devCode(): string {
  if (!ST.meta.devId) chooseMeta({ devId: _hex(crypto.getRandomValues(new Uint8Array(6))) })
  return `QL-${ST.meta.devId?.match(/.{4}/g)?.join('-')}`
}

export const auditHash = ({ p = '', t, user, action, detail, dv = '' }: AuditEntry): string =>
  _hex(sha256Bytes([p, t, user, action, detail, dv].join('|'))).slice(0, 24)

/** Writes down what somebody did. */
export function audit(company: Company, action: string, detail: string | number = '') {
  if (!F(company, 'audit')) return
  const line: AuditEntry = {
    id: `au${gid()}`,
    t: new Date().toISOString(),
    user: currentUser()?.name ?? '—',
    action,
    detail: String(detail || '').slice(0, 140),
  }
  put(company, 'audit', chained(company, line))
  const surplus = company.audit.slice(0, -MOST)
  if (surplus.length)
    remove(
      company,
      'audit',
      surplus.map(({ id }) => id),
    )
}

/** A line that can't be hashed is better than none. */
function chained({ audit }: Company, line: AuditEntry): AuditEntry {
  try {
    const dv = devCode().slice(-9)
    const linked = { ...line, dv, p: audit.findLast(({ dv: other, h }) => other === dv && h)?.h ?? '' }
    return { ...linked, h: auditHash(linked) }
  } catch (error) {
    console.warn('Audit line without its hash:', error)
    return line
  }
}

const hashes = new WeakMap<AuditEntry, string>()

/** Of thousands of lines, most were looked at before. */
function hashOf(line: AuditEntry): string {
  const hash = hashes.get(line) ?? auditHash(line)
  hashes.set(line, hash)
  return hash
}

/** Looks for lines that were changed or taken out; `bad` are their positions. */
export function auditVerify({ audit }: Company) {
  const last = new Map<string | undefined, string>()
  const bad: number[] = []
  let checked = 0
  for (const [at, line] of audit.entries()) {
    if (!line.h) continue
    checked++
    const whole = hashOf(line) === line.h
    if (!whole || (last.has(line.dv) && last.get(line.dv) !== line.p)) bad.push(at)
    if (whole) last.set(line.dv, line.h)
  }
  return { total: audit.length, checked, bad }
}
