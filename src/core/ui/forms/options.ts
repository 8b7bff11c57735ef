// What fields and filters offer: values with their names.

/** Names that are their own values. */
export const named = (names: readonly string[]) => names.map(name => [name, name] as const)

export const orNone = (names: readonly string[] = []) => [['', '—'] as const, ...named(names)]

/** Records, where there are only a few. Of many, one is sought in a box of its own. */
export const choicesOf = (records: readonly { id: string; name: string }[]) =>
  records.map(({ id, name }) => [id, name] as const)

/** What records say in a field, each text once and in order: the sites of employees, for one. */
export const textsIn = <Row>(records: readonly Row[], field: keyof Row): string[] =>
  [...new Set(records.flatMap(record => String(record[field] ?? '').trim() || []))].sort()
