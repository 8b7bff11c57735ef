import '../automation/subscriptions/subscriptions'
import '../leads/leads'
import type { Access } from '../core/access/access'
import { withoutSecrets } from '../core/access/secrets'
import type { Company } from '../core/company'
import { inText, kindOf, type Name, TABLES } from '../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { allBy, byId } from '../core/records/records'
import { partiesOf, partyList, type Side, T } from '../core/trade/doctypes'
import type { Lead } from '../leads/leads'

/** Says that somebody wants advertising. */
export interface Consent {
  /** The way that it comes: "E-mail marketing". */
  ch: string
  given: string
  /** How he said so. */
  src: string
  /** Who wrote it down. */
  by: string
  /** Since when he wants it no longer. */
  withdrawn?: string
}

/** Somebody whose data the company keeps, as far as that is the same for all. */
export interface Person {
  readonly id: string
  readonly name: string
  readonly consent?: readonly Consent[]
  /** He wants no advertising. */
  readonly noMarketing?: boolean
  /** The day on which all of his data was erased, or only what the law doesn't ask for. */
  readonly erased?: string
  readonly erasedPartly?: string
  /** The last day on which the law asks for the rest. */
  readonly keepUntil?: string
}

declare module '../core/trade/parties' {
  interface Party extends Person {}
}
declare module '../core/staff' {
  interface Employee extends Person {}
}
declare module '../leads/leads' {
  interface Lead extends Person {}
}

export interface PersonKind {
  list: Name
  /** The module whose users may take out and erase what is kept of him. */
  view: string
  /** Fields of his record that any erasure empties, and those that go once nothing has to be kept. */
  personal: readonly string[]
  legal: readonly string[]
  /** Can be asked whether he wants advertising. */
  buys?: true
  /** Whether he still works here, or became a customer: then nothing of his is too old. */
  isHere?(person: AnyRecord): boolean
  /** The last day on which somebody had to do with him, where no business tells that. */
  lastSeen?(person: AnyRecord): string
  /** Why his data should go, after so many years. */
  why(years: number): string
}

const REACHED = ['contact', 'phone', 'email', 'address', 'street', 'city', 'notes']
const noBusiness = (years: number) => `No business for ${years}+ years – the legal keeping period is over`

/** The kinds of people whose data is kept, under the keys that requests name them by. */
export const DSR_KIND: Record<string, PersonKind> = {
  c: {
    list: 'customers',
    view: 'cust',
    buys: true,
    why: noBusiness,
    personal: [...REACHED, 'ship', 'ship2', 'ship3', 'endpoint'],
    legal: ['taxId', 'licence', 'licenceAuthority', 'portal'],
  },
  s: {
    list: 'suppliers',
    view: 'supp',
    why: noBusiness,
    personal: [...REACHED, 'iban', 'bank'],
    legal: ['taxId', 'licence', 'endpoint', 'portal'],
  },
  e: {
    list: 'employees',
    view: 'payroll',
    personal: [
      ...['phone', 'phone2', 'email', 'notes', 'passportNo', 'passportExpiry', 'emiratesId', 'eidExpiry', 'visaExpiry'],
      ...['lcExpiry', 'iban', 'ibanX', 'bank', 'routing', 'molId', 'wpNo', 'cardNo', 'c3Id', 'pin', 'pinSent'],
    ],
    legal: ['nationality', 'sponsor'],
    isHere: ({ status }) => status !== 'left',
    why: years => `Left; payroll records older than ${years} years`,
  },
  l: {
    list: 'leads',
    view: 'crm',
    buys: true,
    personal: ['company', 'phone', 'email', 'need', 'log'],
    legal: [],
    isHere: ({ custId }) => Boolean(custId),
    lastSeen: person => {
      const { updated, created, next, consent = [] } = person as unknown as Lead
      return [updated, created, next, ...consent.map(({ given }) => given)].sort().at(-1) ?? ''
    },
    why: years => `Lead not active for ${years}+ years`,
  },
}

export const kindLabel = (kind: string) => {
  const list = DSR_KIND[kind]?.list
  return list ? kindOf(list).one : ''
}

/** What takes his data out, or erases it. */
export const personAccess = (kind: string): Access => ({ edit: 'set', view: DSR_KIND[kind]?.view })

export const subjOf = (company: Company, kind: string, id: string): (AnyRecord & Person) | undefined => {
  const list = DSR_KIND[kind]?.list
  return list && (byId(recordsOf(company, list), id) as (AnyRecord & Person) | undefined)
}

/** How records point at somebody: by his id, or by his ledger. */
export interface Marks {
  ids: ReadonlySet<unknown>
  kind: PersonKind
}

export const marksOf = (kind: PersonKind, id: string): Marks => ({
  ids: new Set([id, `${kindOf(kind.list).ledger ?? ''}${id}`]),
  kind,
})

/** Whether a record of business with a party is about the other one that has its id, among the suppliers for one. */
function isOnOtherSide({ type, ptype }: { type?: string; ptype?: Side }, { list }: PersonKind): boolean {
  const side = ptype ? partyList(ptype) : type && T[type] && partiesOf(type)
  return Boolean(side) && list !== 'employees' && side !== list
}

/** Whether an object itself points there, whatever lies inside it. */
export const pointsAt = (value: object, { ids, kind }: Marks) =>
  Object.values(value).some(field => ids.has(field)) && !isOnOtherSide(value, kind)

/** The fields that name people of some kinds. */
const refsOf = (kinds: readonly PersonKind[]) => kinds.flatMap(({ list }) => kindOf(list).refs ?? [])

/** Whether an object is about somebody else of these kinds. */
export function isOfAnother(value: unknown, marks: Marks, kinds = Object.values(DSR_KIND)): boolean {
  if (typeof value !== 'object' || !value || pointsAt(value, marks)) return false
  return refsOf(kinds).some(field => (value as Record<string, unknown>)[field])
}

/** Who of the staff did something is nobody else's data. */
const STAFF = ['by', 'byId', 'modifiedBy', 'approval', 'apprBy', 'apprOk']

/** All of what points at somebody, without what it says of others like him: whose it was before, or who else offered. */
function whole(value: unknown, marks: Marks): unknown {
  if (typeof value !== 'object' || !value) return value
  const isHis = (inner: unknown) => !isOfAnother(inner, marks, [marks.kind])
  if (Array.isArray(value)) return value.filter(isHis).map(entry => whole(entry, marks))
  const fields = Object.entries(value).filter(([key, inner]) => !STAFF.includes(key) && isHis(inner))
  return Object.fromEntries(fields.map(([key, inner]) => [key, whole(inner, marks)]))
}

/** What of a value is somebody's, with as much around it as says what it is. */
function partOf(value: unknown, marks: Marks): unknown {
  if (typeof value !== 'object' || !value) return
  if (Array.isArray(value)) {
    const parts = value.flatMap(entry => partOf(entry, marks) ?? [])
    return parts.length ? parts : undefined
  }
  if (pointsAt(value, marks)) return whole(value, marks)
  const fields = Object.entries(value)
  const parts = fields.flatMap(([key, inner]) => {
    const part = partOf(inner, marks)
    return part === undefined ? [] : [[key, part] as const]
  })
  if (!parts.length) return
  const around = isOfAnother(value, marks) ? [] : fields.filter(([, inner]) => typeof inner !== 'object')
  return Object.fromEntries([...around.filter(([key]) => !STAFF.includes(key)), ...parts])
}

/** What the company sells, and its own notes, are nobody else's. */
const ITS_OWN: readonly Name[] = ['items', 'audit', 'dsr', 'savedReps']

/** All that the company keeps of somebody, and nothing that it keeps of others. */
export function subjectData(company: Company, kind: string, id: string): Record<string, unknown> | undefined {
  const person = subjOf(company, kind, id)
  const kindOfPerson = DSR_KIND[kind]
  if (!person || !kindOfPerson) return
  const { list: own } = kindOfPerson
  const marks = marksOf(kindOfPerson, id)
  const told = new Set<Name>([own, ...ITS_OWN])
  const from = (list: Name, pointed = marks): unknown[] => {
    told.add(list)
    return recordsOf(company, list).flatMap(record => {
      const part = !ITS_OWN.includes(record.tb as Name) && partOf(record, pointed)
      return part ? withoutSecrets([part], `cos.*.${list}`) : []
    })
  }

  const record = whole(withoutSecrets(person, `cos.*.${own}`), marks) as Person
  const data: Record<string, unknown> = { kind: kindLabel(kind), record }
  if (kind === 'e') {
    const runs = from('payruns') as { month: string; rows: object[] }[]
    data.payroll = runs.flatMap(({ month, rows }) => rows.map(row => ({ month, row })))
    data.timesheets = from('timesheets')
    data.transactions = from('empTx')
  } else {
    const paid = [...allBy(company.docs, 'partyId', id), ...allBy(company.expenses, 'supplierId', id)]
    data.documents = from('docs')
    data.payments = from('payments', { ...marks, ids: new Set([...marks.ids, ...paid.map(({ id }) => id)]) })
    if (kind === 's') data.expenses = from('expenses')
    if (kind === 'c') Object.assign(data, { subscriptions: from('subs'), leads: from('leads') })
  }
  data.consent = record.consent ?? []
  const others = TABLES.filter(list => !told.has(list))
  data.other = Object.fromEntries(
    others.flatMap(list => {
      const found = from(list)
      return found.length ? [[inText(kindOf(list).many), found]] : []
    }),
  )
  return data
}
