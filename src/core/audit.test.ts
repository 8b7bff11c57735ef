/*
 * Checks the audit log from the hash of a single text up to a chain of lines from two computers.
 * Every test gets a fresh store and a new company. Setting `devId` between calls makes the next
 * line come from another computer, and `auditVerify` then walks the list.
 */
import { createHash } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { type AuditEntry, audit, auditHash, auditVerify } from './audit'
import { type Company, newCompany } from './company'
import { choose, put, remove } from './records/records'
import { freshState } from './sample/sample'
import { chooseMeta, openStore } from './store'
import { _hex, sha256Bytes } from './values/sha256'

let company: Company
beforeEach(() => {
  openStore(freshState())
  company = newCompany({})
})

const line = (at: number) => company.audit[at] as AuditEntry

test('hashes are those of the platform, whatever the length', () => {
  // SHA-256 pads a text by at least nine bytes to blocks of 64, so 55 bytes still fit into one
  // block and 56 need a second.
  for (const text of ['', 'abc', 'أهلاً', ...[55, 56, 63, 64, 65, 1000].map(length => 'x'.repeat(length))])
    expect(_hex(sha256Bytes(text))).toBe(createHash('sha256').update(text).digest('hex').toUpperCase())
})

test('each computer chains its own lines, and what was changed or taken out shows', () => {
  for (const [i, devId] of ['AAAA11112222', 'BBBB33334444', 'AAAA11112222', 'BBBB33334444', 'AAAA11112222'].entries()) {
    chooseMeta({ devId })
    audit(company, 'Saved', `TI-${i}`)
  }
  expect(company.audit.map(({ dv }) => dv)).toEqual(['1111-2222', '3333-4444', '1111-2222', '3333-4444', '1111-2222'])
  expect([line(0).p, line(1).p, line(2).p, line(4).p]).toEqual(['', '', line(0).h, line(2).h])
  expect(auditVerify(company)).toEqual({ total: 5, checked: 5, bad: [] })

  const before = line(2)
  put(company, 'audit', { ...before, detail: 'TI-9' })
  expect(auditVerify(company).bad).toEqual([2, 4])
  put(company, 'audit', before)
  remove(company, 'audit', before.id)
  expect(auditVerify(company).bad).toEqual([3])
})

test('a line says little, the log keeps the newest 5,000, and writes nothing while it is off', () => {
  const old = Array.from({ length: 5000 }, (_, i) => ({ id: `au${i}`, t: '', user: '', action: '', detail: '' }))
  company = newCompany({ audit: old })
  audit(company, 'Saved', 'x'.repeat(200))
  expect([company.audit.length, line(0).id, line(4999).detail.length]).toEqual([5000, 'au1', 140])
  expect(line(4999)).toMatchObject({ user: '—', p: '', h: auditHash(line(4999)) })
  choose(company, { features: { audit: false } })
  audit(company, 'Saved')
  // A line written now would stand last, with an empty detail.
  expect(line(4999).detail).not.toBe('')
})
