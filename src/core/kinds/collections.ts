import type { Access } from '../access/access'
import type { Collections, Company } from '../company'
import type { Settings } from '../settings/settings'

export type Name = keyof Collections

/** What the program has to know of a kind of records besides its fields. */
export interface Kind {
  /** What one of them is called, and many. */
  one: string
  many: string
  /** The modules whose users may write it, with blanks between them. For its buttons the first one counts. */
  modules: string
  /** What the audit log says when one is saved, where that isn't "Customer saved". */
  saved?: string
  /** Only its own module shows, changes and deletes it. */
  apart?: true
  /** Stays when all data of a company is cleared: nobody can undo what it says. */
  lasting?: true
  /** Money, stock or work done: what such a record points at can't be deleted. A function answers the part that counts. */
  binds?: true | ((record: never) => unknown)
  /** Nothing in the books follows from it. Where that isn't said, each change costs a look at the closed months. */
  unbooked?: true
  /** It can be deleted while others point at it: they keep what they say of it. */
  loose?: true
  /** What was chosen in the settings, where the company gets along without the record. */
  without?(company: Company, id: string): Partial<Settings>

  /** What every company has from the start. */
  first?: readonly object[]
  /** What records lack that older versions stored. */
  lacking?: Readonly<Record<string, unknown>>

  /** The fields that point at such a record, wherever they are. */
  refs?: readonly string[]
  /** What stands before its id where a ledger is named. */
  ledger?: string
  /** What a record is called that has neither a name nor a number. */
  called?(company: Company, record: never): string
  /** Also tell a record from others with its name. */
  tell?: readonly string[]
  /** What else finds a record where one is chosen, though nobody reads it there. */
  found?(record: never): readonly unknown[]
  /** What fields are called where neither their names nor their editor say it well. */
  labels?: Readonly<Record<string, string>>

  /** The fields with its dates: while one is locked, the record stays. Where none are named, all count that are called so. */
  dates?: readonly string[] | ((record: never) => readonly string[])
  /** What the general form leaves alone: states, numbers, links, files. */
  fixed?: readonly string[]
  /** What it takes to know of one record, besides what its kind asks for, where that isn't the same for all of them. */
  knows?(record: never): Access
  /** Whether a record only tells how things were: then the search passes it by. */
  past?(company: Company, record: never): boolean
  /** Only some users see these; `h_*` are all that begin so. */
  guarded?: readonly { fields: readonly string[]; access: Access }[]
}

/** The same, with the fields that its records really have. */
interface KindOf<Row extends { id: string }, Field extends string = keyof Row & string> extends Kind {
  first?: readonly Row[]
  binds?: true | ((record: Readonly<Row>) => unknown)
  lacking?: Partial<Row>
  called?(company: Company, record: Readonly<Row>): string
  tell?: readonly Field[]
  found?(record: Readonly<Row>): readonly unknown[]
  dates?: readonly Field[] | ((record: Readonly<Row>) => readonly string[])
  fixed?: readonly Field[]
  knows?(record: Readonly<Row>): Access
  past?(company: Company, record: Readonly<Row>): boolean
}

/** The names of all lists, in no order that anything may depend on. */
export const TABLES: Name[] = []

const kinds = new Map<Name, Kind>()

/**
 * Gives every company a list of such records. It stands beside their rules, and runs when the program starts: a company
 * that was loaded before wouldn't get its list.
 */
export function collection<N extends Name>(name: N, kind: KindOf<Collections[N]>) {
  if (kinds.has(name)) throw new Error(`There are two collections "${name}"`)
  TABLES.push(name)
  kinds.set(name, kind)
}

export function kindOf(name: Name): Kind {
  const kind = kinds.get(name)
  if (!kind) throw new Error(`Nobody described the collection "${name}"`)
  return kind
}

const marked = new Map<Name, Set<string>>()

/**
 * Names fields that only mark a record: they may change though its day is locked, for no figure follows from them. Also
 * for fields that other modules add.
 */
export function marks<N extends Name>(name: N, ...fields: (keyof Collections[N] & string)[]) {
  marked.set(name, new Set([...(marked.get(name) ?? []), ...fields]))
}

export const isMark = (name: Name, field: string) => marked.get(name)?.has(field) ?? false

type Stays<Row> = (company: Company, record: Row) => string | undefined
const reasons = new Map<Name, Stays<never>[]>()

/** Tells why a record has to stay, for as long as there is a reason. Also for records of other modules. */
export const stays = <N extends Name>(name: N, why: Stays<Readonly<Collections[N]>>) =>
  reasons.set(name, [...(reasons.get(name) ?? []), why])

export function whyStays(company: Company, name: Name, record: { readonly id: string }): string | undefined {
  for (const why of reasons.get(name) ?? []) {
    const reason = why(company, record as never)
    if (reason) return reason
  }
}

/** The first of the modules that write a kind of records decides over its buttons. */
export const writing = (name: Name): Access => ({ edit: kindOf(name).modules.split(' ')[0] })

export const reading = (name: Name): Access => ({ view: kindOf(name).modules.split(' ') })

/** What it takes to know of one record of a kind. */
export const knowing = (name: Name, record: { readonly id: string }): Access =>
  kindOf(name).knows?.(record as never) ?? {}

/** The names of all kinds for which something holds. */
export const kindsWith = (holds: (kind: Kind) => unknown): Name[] => TABLES.filter(name => holds(kindOf(name)))

/** A name as it stands in the middle of a sentence: "customer", but "POS shift". */
export const inText = (name: string) => name.replace(/^[A-Z](?![A-Z])/, letter => letter.toLowerCase())
