import { Refusal } from '../../core/access/access'
import { SECRETS } from '../../core/access/secrets'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { marks } from '../../core/kinds/collections'
import { byId, put } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { _hex, sha256Bytes } from '../../core/values/sha256'
import { gid } from '../../core/values/values'

declare module '../../core/trade/documents' {
  interface DocContent {
    /** What its password comes to. A copy says the same, so it has the same password. */
    pw?: { salt: string; h: string }
  }
}

marks('docs', 'pw')

const SEPARATOR = '|quarlo|'

export const docPwHash = (password: string, salt: string) =>
  _hex(sha256Bytes(salt + SEPARATOR + password)).toLowerCase()

/** The passwords that were typed since the program started, as documents hold them. */
const opened = new Set<string>()

/** Another user doesn't know them. */
export const forgetPasswords = () => opened.clear()

/** Whether nobody has typed the password of a document yet. Then nothing of it leaves the program. */
export const isLocked = ({ pw }: Pick<Doc, 'pw'>) => pw !== undefined && !opened.has(pw.h)

/** Opens a document, unless the password is another one. */
export function unlock(company: Company, { number, pw }: Doc, password: string) {
  if (pw && docPwHash(password, pw.salt) !== pw.h) {
    audit(company, 'Document password wrong', number)
    throw new Refusal('Wrong password', { field: 'password' })
  }
  if (pw) opened.add(pw.h)
}

/** Gives a document a password, or takes it away with an empty one. */
export function setDocPassword(company: Company, id: string, password: string, by = '') {
  const doc = byId(company.docs, id)
  if (!doc) return
  if (password && password.length < 4) throw new Refusal('At least 4 characters', { field: 'password' })
  const { pw: _, ...open } = doc
  const salt = gid() + gid()
  const pw = { salt, h: docPwHash(password, salt) }
  if (password) opened.add(pw.h)
  put(company, 'docs', password ? { ...doc, pw } : open)
  audit(company, `Document password ${password ? 'set' : 'removed'}${by}`, doc.number)
}

export function install() {
  for (const list of ['docs', 'bin']) SECRETS.push({ at: `cos.*.${list}.pw`, inBackups: true })
}
