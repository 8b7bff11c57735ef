import type { Company } from '../company'
import type { Settings } from '../settings/settings'
import { ST } from '../store'

// Values worked out from records are kept until something changes that they follow from. Nobody names the lists: a
// company notices which of them are read while a value is made.

/** A list of a company, or its settings. */
interface Part {
  now: unknown
  /** When it changed last. */
  since: number
  /** Who read it last. */
  by?: Reads
}

/** What was read for one value or several. */
interface Reads {
  parts: Set<Part>
  /** Who heard of them last, and of how many: thousands of values of one kind tell the same. */
  to?: Reads
  told?: number
}

/** Goes on with each change of a company. */
let clock = 0

/** Notes what is read for the value that is being made. */
let reading: Reads | undefined

const watched = new WeakMap<Company, Record<string, Part>>()

/** From now on, a company notices which parts of it are read. */
function watch(company: Company): Record<string, Part> {
  const known = watched.get(company)
  if (known) return known
  const parts: Record<string, Part> = {}
  for (const [name, now] of Object.entries(company)) {
    const part: Part = { now, since: clock }
    parts[name] = part
    Object.defineProperty(company, name, {
      get() {
        if (reading && part.by !== reading) {
          reading.parts.add(part)
          part.by = reading
        }
        return part.now
      },
      set(next) {
        if (name !== 'settings' || !sameChoices(part.now as object, next)) part.since = ++clock
        part.now = next
      },
    })
  }
  watched.set(company, parts)
  return parts
}

/**
 * Settings that no figure of stored records follows from: how far the company's numbers have come, which moves on with
 * every document, what papers say and look like, and what new documents begin with.
 */
const APART: Partial<Record<keyof Settings, 0>> = {
  privStatuses: 0,
  pdfSec: 0,
  secAck: 0,
  secDevices: 0,
  dsrDays: 0,
  dataRegion: 0,
  subprocs: 0,
  copyCfg: 0,
  wmStyle: 0,
  blankLines: 0,
  chargeTax: 0,
  ebColW: 0,
  ebColOrder: 0,
  logo2: 0,
  ebColor: 0,
  name2: 0,
  fax: 0,
  regNo: 0,
  ebRegLabel: 0,
  ebRefLabel: 0,
  ebNumLabel: 0,
  numBarcode: 0,
  ebShowPaid: 0,
  ebQtyTotal: 0,
  ebNotesH: 0,
  ebSignL: 0,
  ebSignR: 0,
  lineInfo2: 0,
  lineInfo3: 0,
  lineDateRef: 0,
  ebLineRefLabel: 0,
  numbering: 0,
  docOpt: 0,
  docLook: 0,
  color: 0,
  layout: 0,
  paper: 0,
  orient: 0,
  headerMode: 0,
  blankHeight: 0,
  letterhead: 0,
  headerText: 0,
  notes: 0,
  terms: 0,
  footer: 0,
  bankDetails: 0,
  noteLib: 0,
  qr: 0,
  mailSubject: 0,
  mailBody: 0,
  payTerms: 0,
  shipTerms: 0,
  priceLists: 0,
  titles: 0,
  labels: 0,
  customFields: 0,
  lockDate: 0,
  closedTo: 0,
  closeItems: 0,
  costCentres: 0,
  budgets: 0,
  pcNext: 0,
  fxRates: 0,
  apprRules: 0,
  address: 0,
  phone: 0,
  email: 0,
  website: 0,
  logo: 0,
  signature: 0,
  chop: 0,
  einvCheck: 0,
  einvFrom: 0,
  bilingualFull: 0,
  docFolders: 0,
  typeOff: 0,
  depositRate: 0,
  binDays: 0,
  lblCfg: 0,
  reserveWarn: 0,
}

/** Whether the same figures follow from two versions of settings. */
export const sameChoices = (one: object, other: object) =>
  same(Object.values({ ...one, ...APART }), Object.values({ ...other, ...APART }))

export const same = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((value, i) => value === other[i])

/** Whoever makes a value from others follows from the same parts. */
function tell(reads: Reads) {
  const { parts, to, told } = reads
  if (!reading || (to === reading && told === parts.size)) return
  for (const part of parts) reading.parts.add(part)
  reads.to = reading
  reads.told = parts.size
}

function lastChange({ parts }: Reads): number {
  let last = 0
  for (const { since } of parts) last = Math.max(last, since)
  return last
}

/**
 * Keeps a value of a whole company, and makes it anew when a list has changed that it was made from. It may follow from
 * nothing else: not from the day, nor from what is on the screen. `before` is the last value, for those that only take
 * up what is new; there is none after a change of settings.
 */
export function derived<Value>(make: (company: Company, before?: Value) => Value) {
  const known = new WeakMap<Company, { value: Value; reads: Reads; at: number }>()
  return (company: Company): Value => {
    const kept = known.get(company)
    if (kept && (kept.at === clock || kept.at >= lastChange(kept.reads))) {
      kept.at = clock
      tell(kept.reads)
      return kept.value
    }
    const { settings } = watch(company) as { settings: Part }
    const before = kept && kept.at >= settings.since ? kept : undefined
    const outer = reading
    // What is taken over from before still follows from the same.
    const reads: Reads = { parts: new Set(before?.reads.parts) }
    reading = reads
    try {
      const value = make(company, before?.value)
      known.set(company, { value, reads, at: clock })
      return value
    } finally {
      reading = outer
      tell(reads)
    }
  }
}

/** The same for a value that also follows from a day or a choice. Only that for the last ones is kept. */
export function derivedFor<Args extends readonly unknown[], Value>(make: (company: Company, ...args: Args) => Value) {
  let last: { args: Args; value: (company: Company) => Value } | undefined
  return (company: Company, ...args: Args): Value => {
    if (!last || !same(last.args, args)) last = { args, value: derived(company => make(company, ...args)) }
    return last.value(company)
  }
}

interface Kept<Value> {
  value: Value
  sources: readonly unknown[]
  at: number
}

/** The values of one kind that are kept for a company. */
interface Values<Value> {
  known: { get(key: unknown): Kept<Value> | undefined; set(key: unknown, kept: Kept<Value>): unknown }
  settings: Part
  reads: Reads
  /** When a part changed last that any of them follows from, and when somebody looked. */
  since: number
  seen: number
}

/**
 * Keeps a value for each record or id until one of its sources is another: the records that it follows from besides. So
 * a change costs little, however much a company holds. A record that isn't named makes figures go stale.
 */
export function derivedFrom<Key extends string | object, Value>(
  sources: (company: Company, key: Key) => readonly unknown[],
  make: (company: Company, key: Key) => Value,
) {
  const companies = new WeakMap<Company, Values<Value>>()
  function begin(company: Company, key: Key) {
    const { settings } = watch(company) as { settings: Part }
    const known = (typeof key === 'string' ? new Map() : new WeakMap()) as Values<Value>['known']
    const values = { known, settings, reads: { parts: new Set([settings]) }, since: 0, seen: -1 }
    companies.set(company, values)
    return values
  }
  return (company: Company, key: Key): Value => {
    const values = companies.get(company) ?? begin(company, key)
    const { known, settings, reads } = values
    if (values.seen !== clock) {
      values.since = lastChange(reads)
      values.seen = clock
    }
    const kept = known.get(key)
    if (kept && kept.at >= values.since) {
      tell(reads)
      return kept.value
    }
    const outer = reading
    reading = reads
    try {
      const now = sources(company, key)
      if (kept && kept.at >= settings.since && same(kept.sources, now)) {
        kept.at = clock
        return kept.value
      }
      const value = make(company, key)
      known.set(key, { value, sources: now, at: clock })
      return value
    } finally {
      reading = outer
      tell(reads)
    }
  }
}

function noting<Value>(reads: Reads | undefined, make: () => Value): Value {
  const outer = reading
  reading = reads
  try {
    return make()
  } finally {
    reading = outer
  }
}

/** What a company held at some time. Whoever takes it down follows from none of it. */
export const snapshot = (company: Company): Company => noting(undefined, () => ({ ...company }))

/**
 * Keeps a value for each id until a change touches it, and asks for nothing else: for values that follow from thousands
 * of records. `touched` looks through the `differences` between the company before and now, in all lists that a value
 * follows from, and names the ids.
 */
export function derivedById<Value>(
  touched: (company: Company, before: Company) => Iterable<string | undefined>,
  make: (company: Company, id: string) => Value,
) {
  interface Known {
    values: Map<string, Value>
    before: Company
    settings: Company['settings']
  }
  const known = derived((company, last?: Known): Known => {
    const values = last?.values ?? new Map<string, Value>()
    for (const id of touched(company, last?.before ?? company)) if (id) values.delete(id)
    return { values, before: snapshot(company), settings: company.settings }
  })
  return (company: Company, id: string): Value => {
    const { values } = known(company)
    const kept = values.get(id)
    if (kept !== undefined) return kept
    const value = make(company, id)
    values.set(id, value)
    return value
  }
}

/**
 * For values that a screen keeps of thousands of records by itself, such as what can be sought in them: `note` runs what
 * makes them. `touched` names the records whose values may be others since it was asked last, or nothing if these may be
 * any. `touches` goes through the `differences` of the lists that it knows. A change of others is noticed by itself.
 */
export function keeper<Row>(company: Company, touches: (company: Company, before: Company) => Iterable<Row>) {
  // Some follow from other companies, too.
  for (const other of Object.values(ST.cos)) watch(other)
  const reads: Reads = { parts: new Set() }
  let [at, before] = [clock, snapshot(company)]
  return {
    note: <Value>(make: () => Value) => noting(reads, make),
    touched(): Row[] | undefined {
      if (at === clock) return []
      const known: Reads = { parts: new Set() }
      const rows = noting(known, () => [...touches(company, before)])
      const isKnown = (part: Part) => part.since <= at || known.parts.has(part)
      const found = [...reads.parts].every(isKnown) ? rows : undefined
      ;[at, before] = [clock, snapshot(company)]
      return found
    },
  }
}
