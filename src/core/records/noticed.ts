import type { Company } from '../company'
import type { Settings } from '../settings/settings'
import type { Store } from '../store'
import { today } from '../values/dates'

// Notices what is read while a value is made, so that nobody has to name what it follows from. A company that is watched
// has parts: each of its lists, and each of its settings. Whoever reads one is noted down with it (`reading`), and each
// part knows when it changed last, by a clock that goes on with every change. So a value that was made at some time is
// still right when none of the parts that were read for it has changed since.

/** A list of a company, or one of its settings. */
export interface Part {
  now: unknown
  /** When it changed last. */
  since: number
  /** Who read it last. */
  by?: Reads
  /** The name of a setting. What follows from one follows from it wherever it is asked for, so no record stands for it. */
  setting?: string
}

/** What was read for one value or several. */
export interface Reads {
  parts: Set<Part>
  /** Who heard of them last, and of how many: thousands of values of one kind tell the same. */
  to?: Reads
  told?: number
}

/** Goes on with each change of a company. */
export let clock = 0

/** Notes what is read for the value that is being made. */
let reading: Reads | undefined

function note(part: Part, reads: Reads) {
  reads.parts.add(part)
  part.by = reads
}

/** Notes what is read from now on for another value. Answers the one before: its turn comes again. */
export function noteFor(reads: Reads | undefined): Reads | undefined {
  const outer = reading
  reading = reads
  return outer
}

/** Makes something and notes what is read for it; without `reads`, nobody is to follow from it. */
export function noting<Value>(reads: Reads | undefined, make: () => Value): Value {
  const outer = noteFor(reads)
  try {
    return make()
  } finally {
    noteFor(outer)
  }
}

/** Whoever makes a value from others follows from the same parts. */
export function tell(reads: Reads) {
  const { parts, to, told } = reads
  if (!reading || (to === reading && told === parts.size)) return
  for (const part of parts) reading.parts.add(part)
  reads.to = reading
  reads.told = parts.size
}

/** What follows from it follows from it wherever it is asked for, like from a setting. */
const day: Part = { now: today(), since: 0, setting: '' }

let minute = 0

/** Notices that another day has begun, but not while a value is made: all of it follows from one day. */
export function lookAtDay() {
  if (reading) return
  const now = Math.floor(Date.now() / 60_000)
  if (now === minute) return
  minute = now
  renew(day, today())
}

/** Today, for whatever is kept: it is made anew on another day. */
export function thisDay(): string {
  lookAtDay()
  if (reading) note(day, reading)
  return day.now as string
}

/** When something changed last of what was read. */
export function lastChange({ parts }: Reads): number {
  let last = 0
  for (const { since } of parts) if (since > last) last = since
  return last
}

/** When a setting changed last of those that were read. */
export function lastChoice({ parts }: Reads): number {
  let last = 0
  for (const { since, setting } of parts) if (since > last && setting !== undefined) last = since
  return last
}

const watched = new WeakSet<object>()

/** From now on, a company notices which parts of it are read; the store does so with what belongs to no company. */
export function watch(owner: Company | Store) {
  if (watched.has(owner)) return
  watched.add(owner)
  for (const [name, now] of noting(undefined, () => Object.entries(owner)))
    Object.defineProperty(owner, name, name === 'settings' || name === 'meta' ? choices(now) : list(now))
}

function list(now: unknown): PropertyDescriptor {
  const part: Part = { now, since: clock }
  return {
    get() {
      if (reading && part.by !== reading) note(part, reading)
      return part.now
    },
    set(next) {
      part.now = next
      part.since = ++clock
    },
  }
}

const HELD = Symbol('held')

/** One version of settings. It looks like any other object, but each of its fields notes who reads it. */
interface Version {
  readonly [HELD]: { values: unknown[]; parts: Part[] }
}

/** How a field is read. All versions share these: if each had its own, every change would slow down what reads them. */
const fields = new Map<string, PropertyDescriptor & { at: number }>()

function fieldOf(name: string) {
  const known = fields.get(name)
  if (known) return known
  const at = fields.size
  const field = {
    at,
    enumerable: true,
    get(this: Version) {
      const { values, parts } = this[HELD]
      const part = parts[at] as Part
      if (reading && part.by !== reading) note(part, reading)
      return values[at]
    },
  }
  fields.set(name, field)
  return field
}

/** The settings of a company, or what belongs to none: each of their fields is a part. */
function choices(first: object): PropertyDescriptor {
  const parts: Part[] = []
  /** Which there are. Whoever asks for one that there isn't follows from this. */
  const names: Part = { now: namesOf(first), since: clock, setting: '' }
  const isVersion = (given: object): given is Version => (given as Version)[HELD]?.parts === parts

  function versionOf(settings: object): Version {
    const values: unknown[] = []
    const version = Object.defineProperty({}, HELD, { value: { values, parts } })
    for (const [name, value] of Object.entries(settings)) {
      const field = fieldOf(name)
      values[field.at] = value
      parts[field.at] ??= { now: value, since: clock, setting: name }
      Object.defineProperty(version, name, field)
    }
    return Object.freeze(version) as Version
  }

  let version = noting(undefined, () => versionOf(first))
  return {
    get() {
      if (reading && names.by !== reading) note(names, reading)
      return version
    },
    set(given: object) {
      // What comes back after a change that failed is what it was.
      version = isVersion(given) ? given : noting(undefined, () => versionOf(given))
      for (const [at, part] of parts.entries()) renew(part, version[HELD].values[at])
      renew(names, namesOf(given))
    },
  }
}

function renew(part: Part | undefined, now: unknown) {
  if (!part || part.now === now) return
  part.now = now
  part.since = ++clock
}

const namesOf = (settings: object) => Object.keys(settings).join()

/** Makes a value. The answer to it tells whether it may be another one with other settings. */
export function withSettings<Value>(
  make: () => Value,
): [value: Value, differs: (one: Settings, other: Settings) => boolean] {
  const reads: Reads = { parts: new Set() }
  const value = noting(reads, make)
  const asked = [...reads.parts].flatMap(({ setting }) => setting || []) as (keyof Settings)[]
  return [value, (one, other) => namesOf(one) !== namesOf(other) || asked.some(name => one[name] !== other[name])]
}

/** What a company held at some time. Whoever takes it down follows from none of it. */
export const snapshot = (company: Company): Company => noting(undefined, () => ({ ...company }))
