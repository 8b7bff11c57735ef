import type { Company } from '../company'
import { ST } from '../store'
import { clock, lastChange, lastChoice, lookAtDay, noteFor, noting, type Reads, snapshot, tell, watch } from './noticed'

// Values worked out from records are kept until something changes that they follow from. Nobody names the lists and the
// settings: noticed.ts notes which of them are read while a value is made. A value is asked for again and again, so it
// first looks whether anything has changed at all since it was last found right (`at`), then whether one of its parts
// has, and only then is it made anew. Values of thousands of records (`derivedFrom`, `derivedById`) share one note of
// what was read for them. It can't tell which of them a changed list touches: they look at their own records for that.
// No record stands for a setting, so a change of one that was read drops all of them.

export const same = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((value, i) => value === other[i])

/** Makes a value for whoever asked for it: he follows from the same. */
function made<Of, Value>(reads: Reads, make: (company: Company, of: Of) => Value, company: Company, of: Of): Value {
  const outer = noteFor(reads)
  try {
    return make(company, of)
  } finally {
    noteFor(outer)
    tell(reads)
  }
}

/**
 * Keeps a value of a whole company, and makes it anew when a list or a setting has changed that it was made from, or the
 * day that it asked `thisDay` for. It may follow from nothing else, such as what is on the screen. `before` is the last
 * value, for those that only take up what is new; there is none after a change of a setting or a day that it follows from.
 */
export function derived<Value>(make: (company: Company, before?: Value) => Value) {
  const known = new WeakMap<Company, { value: Value; reads: Reads; at: number }>()
  return (company: Company): Value => {
    lookAtDay()
    const kept = known.get(company)
    if (kept && (kept.at === clock || kept.at >= lastChange(kept.reads))) {
      kept.at = clock
      tell(kept.reads)
      return kept.value
    }
    watch(company)
    const before = kept && kept.at >= lastChoice(kept.reads) ? kept : undefined
    // What is taken over from before still follows from the same.
    const reads: Reads = { parts: new Set(before?.reads.parts) }
    const value = made(reads, make, company, before?.value)
    known.set(company, { value, reads, at: clock })
    return value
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
  reads: Reads
  /** When a part changed last that any of them follows from, when a setting did, and when somebody looked. */
  since: number
  chosen: number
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
    watch(company)
    const known = (typeof key === 'string' ? new Map() : new WeakMap()) as Values<Value>['known']
    const values = { known, reads: { parts: new Set<never>() }, since: 0, chosen: 0, seen: -1 }
    companies.set(company, values)
    return values
  }
  return (company: Company, key: Key): Value => {
    lookAtDay()
    const values = companies.get(company) ?? begin(company, key)
    const { known, reads } = values
    if (values.seen !== clock) {
      values.since = lastChange(reads)
      values.chosen = lastChoice(reads)
      values.seen = clock
    }
    const kept = known.get(key)
    if (kept && kept.at >= values.since) {
      tell(reads)
      return kept.value
    }
    const now = made(reads, sources, company, key)
    if (kept && kept.at >= values.chosen && same(kept.sources, now)) {
      kept.at = clock
      return kept.value
    }
    const value = made(reads, make, company, key)
    known.set(key, { value, sources: now, at: clock })
    return value
  }
}

/**
 * Keeps a value for each id until a change touches it, and asks for nothing else: for values that follow from thousands
 * of records. `touched` looks through the `differences` between the company before and now, in all lists that a value
 * follows from, and names the ids.
 */
export function derivedById<Value>(
  touched: (company: Company, before: Company) => Iterable<string | undefined>,
  make: (company: Company, id: string) => Value,
) {
  interface Values {
    known: Map<string, Value>
    /** What `touched` read, and the settings that values were made from. */
    reads: Reads
    /** All that values were made from. */
    making: Reads
    before: Company
    at: number
  }
  const companies = new WeakMap<Company, Values>()
  function begin(company: Company) {
    watch(company)
    const reads: Reads = { parts: new Set() }
    const values: Values = { known: new Map(), reads, making: { parts: new Set() }, before: snapshot(company), at: -1 }
    companies.set(company, values)
    return values
  }
  return (company: Company, id: string): Value => {
    lookAtDay()
    const values = companies.get(company) ?? begin(company)
    const { known, reads, making } = values
    if (values.at !== clock) {
      noting(reads, () => {
        for (const id of touched(company, values.before)) if (id) known.delete(id)
      })
      if (values.at < lastChoice(reads)) known.clear()
      values.before = snapshot(company)
      values.at = clock
    }
    const kept = known.get(id)
    if (kept !== undefined) {
      tell(reads)
      return kept
    }
    try {
      const value = noting(making, () => make(company, id))
      known.set(id, value)
      return value
    } finally {
      // Of the lists, those count that `touched` goes through.
      for (const part of making.parts) if (part.setting !== undefined) reads.parts.add(part)
      tell(reads)
    }
  }
}

/**
 * For values that a screen keeps of thousands of records by itself, such as what can be sought in them: `note` runs what
 * makes them. `touched` names the records whose values may be others since it was asked last, or nothing if these may be
 * any. `touches` goes through the `differences` of the lists that it knows. A change of others is noticed by itself, and
 * so is one of settings.
 */
export function keeper<Row>(company: Company, touches: (company: Company, before: Company) => Iterable<Row>) {
  // Some follow from other companies, too, and from what belongs to none.
  for (const owner of [ST, ...Object.values(ST.cos)]) watch(owner)
  const reads: Reads = { parts: new Set() }
  let [at, before] = [clock, snapshot(company)]
  return {
    note: <Value>(make: () => Value) => noting(reads, make),
    touched(): Row[] | undefined {
      lookAtDay()
      if (at === clock) return []
      const known: Reads = { parts: new Set() }
      const rows = noting(known, () => [...touches(company, before)])
      const isOther = [...reads.parts].some(
        part => part.since > at && (part.setting !== undefined || !known.parts.has(part)),
      )
      ;[at, before] = [clock, snapshot(company)]
      return isOther ? undefined : rows
    },
  }
}
