// What fields and filters offer: values with their names.

/** Names that are their own values. */
export const named = (names: readonly string[]) => names.map(name => [name, name] as const)

export const orNone = (names: readonly string[] = []) => [['', '—'] as const, ...named(names)]

/** Records, where there are only a few. Of many, one is sought in a box of its own. */
export const choicesOf = (records: readonly { id: string; name: string }[]) =>
  records.map(({ id, name }) => [id, name] as const)
