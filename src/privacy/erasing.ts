import { Refusal } from '../core/access/access'
import { despiteLocks } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { inText, type Name, TABLES } from '../core/kinds/collections'
import { isDate } from '../core/kinds/fields'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { isOwed } from '../core/money/money'
import { allBy, put, whole } from '../core/records/records'
import { bookedOn } from '../core/trade/claims'
import { live } from '../core/trade/documents'
import { custBalance, suppBalance } from '../core/trade/parties'
import { addMonths, today } from '../core/values/dates'
import { literally } from '../core/values/values'
import { forgetBefore } from '../imports/log'
import { empBalance } from '../payroll/pay/calc'
import { runsWith } from '../payroll/pay/final'
import { forgetPerson } from '../people/imports/log'
import { docPos, isIndian, stateIn } from '../tax/gst'
import { DSR_KIND, isOfAnother, kindLabel, marksOf, type Person, type PersonKind, pointsAt, subjOf } from './people'
import { retentionYears } from './settings'

/** What has to be known before somebody's data is erased. */
export interface ErasureCheck {
  /** Years for which the law wants what the books follow from. */
  yrs: number
  /** The last day on which there was such a thing, and the last one on which it has to be kept. */
  last: string
  keepUntil: string
  keep: boolean
  /** One side still owes the other something. */
  owes: boolean
  full: boolean
}

/** The days of what the law wants to see. */
function bookedDays(company: Company, kind: string, id: string): string[] {
  const { docs, payments, expenses, payruns, empTx, claims } = company
  if (kind === 'e')
    return [
      ...runsWith(payruns, id).map(({ month }) => `${month}-28`),
      ...allBy(empTx, 'empId', id).map(({ date }) => date),
      ...allBy(claims, 'empId', id).map(claim => bookedOn(claim) ?? claim.created),
    ]
  const own = allBy(docs, 'partyId', id)
  const spent = allBy(expenses, 'supplierId', id)
  return [
    // What waits for approval may still come into the books.
    ...own.filter(doc => live(doc) || doc.appr === 'pending'),
    ...own.flatMap(doc => allBy(payments, 'docId', doc.id)),
    ...allBy(payments, 'partyId', id),
    ...spent,
    ...spent.flatMap(expense => allBy(payments, 'expId', expense.id)),
  ].map(({ date }) => date)
}

const BALANCES: Record<string, (company: Company, id: string) => number> = {
  c: custBalance,
  s: suppBalance,
  e: empBalance,
}

export function eraseCheck(company: Company, kind: string, id: string): ErasureCheck | undefined {
  if (!subjOf(company, kind, id)) return
  const yrs = retentionYears(company)
  const last = bookedDays(company, kind, id).sort().at(-1)?.slice(0, 10) ?? ''
  const keepUntil = last && addMonths(last, 12 * yrs)
  const keep = keepUntil >= today()
  const owes = isOwed(company, Math.abs(BALANCES[kind]?.(company, id) ?? 0))
  return { yrs, last, keepUntil, keep, owes, full: !keep && !owes }
}

const emptied = (record: AnyRecord, fields: readonly string[]) =>
  Object.fromEntries(
    fields.filter(field => record[field]).map(field => [field, typeof record[field] === 'string' ? '' : undefined]),
  )

/** He wants no advertising, whatever he said before. */
const withoutConsent = ({ consent }: Person) => ({
  ...(consent && { consent: consent.map(given => ({ ...given, withdrawn: given.withdrawn || today() })) }),
  noMarketing: true,
})

/** Erases what nobody has to keep of somebody. Answers whether that was all, and what he was called. */
export function eraseSubject(company: Company, kind: string, id: string, reason = '') {
  const person = subjOf(company, kind, id)
  const check = eraseCheck(company, kind, id)
  const kindOfPerson = DSR_KIND[kind]
  if (!person || !check || !kindOfPerson) throw new Refusal('Not found')
  const { full, keepUntil, owes } = check
  if (owes) throw new Refusal('There is still an open balance – settle it first')
  whole(company, () => {
    if (kind === 'e') forgetPerson(company, id)
    else forgetBefore(company, id)
    if (full) despiteLocks(() => eraseAll(company, kind, person, kindOfPerson))
    else
      put(company, kindOfPerson.list, {
        ...person,
        ...emptied(person, kindOfPerson.personal),
        ...withoutConsent(person),
        erasedPartly: today(),
        keepUntil,
      } as never)
    const what = full ? 'fully' : `partly (records kept until ${keepUntil})`
    audit(company, 'Personal data erased', [`${kindLabel(kind)} ${what}`, reason].filter(Boolean).join(' · '))
  })
  return { full, keepUntil, before: person.name }
}

/** What records say of a person besides his id. */
const NAMES = ['partyName', 'shipName', 'payee', 'buyer']
const DETAILS = [
  ...['partyAddr', 'partyEmail', 'partyPhone', 'partyTax', 'partyTrn'],
  ...['shipTo', 'addr', 'signedBy', 'contact'],
]
/** Nobody can look for him in a picture or a scan. */
const FILES = ['pdfs', 'files', 'photos', 'receipt', 'data', 'url']

/** Ledgers and lists go by these, also where they are called like him. */
const KEYS = /^(id|tb|type|number|category|cc|method|status|unit|acc|cur|folder|.*Id|.*date)$/i

/** What the company sells, and what has to tell that all this was done. */
const UNTOUCHED: readonly Name[] = ['items', 'audit', 'dsr', 'incidents']

/** Erases somebody wherever the company names him. No figure follows from that, so locked days don't mind. */
function eraseAll(company: Company, kind: string, person: AnyRecord & Person, kindOfPerson: PersonKind) {
  const { list: own, personal, legal } = kindOfPerson
  const { id } = person
  const name = `Erased ${inText(kindLabel(kind))} ${id.slice(-4)}`
  const fields = [...personal, ...legal]
  const marks = marksOf(kindOfPerson, id)
  const others = Object.values(DSR_KIND).flatMap(({ list }) => (list === own ? [] : list))
  const lists = TABLES.filter(list => !UNTOUCHED.includes(list))
  // A supplier may have the id of a customer.
  const recordsIn = (list: Name) =>
    recordsOf(company, list).filter(record => !(record.id === id && others.includes(list)))
  const his = lists.flatMap(list => recordsIn(list).filter(record => pointsAt(record, marks)))
  // What belongs to his records speaks of him, too: the note of a payment, or what a gift card was booked with.
  const traces = new Set([...marks.ids, ...his.flatMap(({ id, voucherId }) => [id, String(voucherId || id)])])
  const rename = renamer(name, person, fields, his)

  /** `about` tells whom the value is about: him, somebody else, or nobody by itself. */
  function clean(value: unknown, key: string, about?: 'him' | 'another'): unknown {
    if (typeof value === 'string') {
      if (about === 'another' || KEYS.test(key)) return value
      if (about === 'him' && [...DETAILS, ...FILES].includes(key)) return ''
      return about === 'him' && NAMES.includes(key) ? name : rename(value)
    }
    if (typeof value !== 'object' || !value) return value
    if (Array.isArray(value)) {
      if (about === 'him' && FILES.includes(key)) return []
      return value.map(entry => clean(entry, key, about))
    }
    const now = pointsAt(value, marks) ? 'him' : isOfAnother(value, marks) ? 'another' : about
    const cleaned = Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, clean(inner, key, now)]))
    // Also a copy of his own record, from when it waited for approval.
    return cleaned.id === id ? { ...cleaned, ...emptied(cleaned as AnyRecord, fields), name } : cleaned
  }

  for (const list of lists) {
    const found = recordsIn(list).filter(record => holds(record, traces))
    put(company, list, found.map(record => clean(keepState(company, list, record), '')) as never[])
  }
  const left = subjOf(company, kind, id) as Person
  const state = person.gstState || stateIn(String(person.taxId ?? ''))
  put(company, own, { ...left, ...withoutConsent(left), ...(state && { gstState: state }), erased: today() } as never)
}

/** In India the state of a document follows from its party's number, and its taxes from the state. */
function keepState(company: Company, list: Name, record: AnyRecord): AnyRecord {
  const pos = list === 'docs' && !record.pos && isIndian(company) && docPos(company, record as never)
  return pos ? { ...record, pos } : record
}

function holds(value: unknown, marks: ReadonlySet<unknown>): boolean {
  if (typeof value === 'string') return marks.has(value)
  return typeof value === 'object' && value !== null && Object.values(value).some(inner => holds(inner, marks))
}

/** Takes somebody out of texts: his name, and numbers and addresses that only he has. */
function renamer(name: string, person: AnyRecord, fields: readonly string[], his: readonly AnyRecord[]) {
  const texts = (record: AnyRecord, keys: readonly string[]) =>
    keys.flatMap(key => (typeof record[key] === 'string' ? record[key].trim() : []))
  const names = [...texts(person, ['name', 'contact']), ...his.flatMap(record => texts(record, ['partyName']))]
  const details = [...texts(person, fields), ...his.flatMap(record => texts(record, DETAILS))]
  const words = [
    ...names.filter(({ length }) => length > 2),
    // A date, a town or a bank may be anybody's.
    ...details.filter(text => !isDate(text) && /@|(\d\D*){7}/.test(text)),
  ]
  if (!words.length) return (text: string) => text
  const sought = [...new Set(words)].sort((a, b) => b.length - a.length).map(literally)
  const found = new RegExp(`(?<![\\p{L}\\p{N}])(${sought.join('|')})(?![\\p{L}\\p{N}])`, 'giu')
  const called = new Set(names.map(word => word.toLowerCase()))
  return (text: string) => text.replace(found, word => (called.has(word.toLowerCase()) ? name : ''))
}
