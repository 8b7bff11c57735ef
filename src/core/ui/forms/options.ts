import { said } from '../../language/language'
import { called, isGiven } from '../../values/given'
import type { Typed } from '../../values/html'

// What fields and filters offer: values with their names. Ours are texts; what somebody typed is `typed`.

/** What an option is called. */
export type Called = string | Typed

/** Names that are their own values. */
export const named = (names: readonly string[]) => names.map(name => [name, name] as const)

/** A name in a field: one that we gave is shown in the user's language until he types another. */
export const shownName = (name: string) => (isGiven(name) ? said(name) : name)

/** The same, where users typed them. */
export const typedNames = (names: readonly string[]) => names.map(name => [name, called(name)] as const)

export const orNone = (names: readonly string[] = []) => [['', '—'] as const, ...typedNames(names)]

/** Records, where there are only a few. Of many, one is sought in a box of its own. */
export const choicesOf = (records: readonly { id: string; name: string }[]) =>
  records.map(({ id, name }) => [id, called(name)] as const)

/** What records say in a field, each text once and in order: the sites of employees, for one. */
export const textsIn = <Row>(records: readonly Row[], field: keyof Row): string[] =>
  [...new Set(records.flatMap(record => String(record[field] ?? '').trim() || []))].sort()
