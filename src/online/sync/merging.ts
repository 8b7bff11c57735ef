import { canon, isSame } from '../../core/values/canon'

type Fields = Readonly<Record<string, unknown>>

const isGroup = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Numbers that were given out on both sides: the later period counts, and in it the higher number. */
const isSeries = (value: unknown) => isGroup(value) && 'next' in value

function laterSeries(mine: Fields, theirs: Fields): Fields {
  const [own, other] = [mine, theirs].map(({ period }) => String(period ?? '')) as [string, string]
  const { next, period } = own > other || (own === other && Number(mine.next) > Number(theirs.next)) ? mine : theirs
  return { next, ...(period !== undefined && { period }) }
}

/** What tells one entry of a list from the others. */
const keyOf = (entry: unknown) => (isGroup(entry) && entry.id ? `id ${entry.id}` : canon(entry))

/** The others' list, without what was taken out here, and with what was added. */
function mergedList(was: readonly unknown[], mine: readonly unknown[], theirs: readonly unknown[]): unknown[] {
  const own = new Map(mine.map(entry => [keyOf(entry), entry]))
  const old = new Map(was.map(entry => [keyOf(entry), entry]))
  const left = theirs.flatMap(entry => {
    const key = keyOf(entry)
    if (!own.has(key)) return old.has(key) ? [] : [entry]
    const changed = own.get(key)
    own.delete(key)
    return [isSame(changed, old.get(key)) ? entry : merged(old.get(key), changed, entry).value]
  })
  return [...left, ...[...own].filter(([key]) => !old.has(key)).map(([, entry]) => entry)]
}

/**
 * Puts together what was changed here and by others. Only where both changed the same, and neither follows from the
 * other, theirs counts, and `clash` says so.
 */
export function merged(was: unknown, mine: unknown, theirs: unknown): { value: unknown; clash: boolean } {
  if (isSame(was, mine) || isSame(mine, theirs)) return { value: theirs, clash: false }
  if (isSame(was, theirs)) return { value: mine, clash: false }
  if (Array.isArray(mine) && Array.isArray(theirs))
    return { value: mergedList(Array.isArray(was) ? was : [], mine, theirs), clash: false }
  if (!isGroup(mine) || !isGroup(theirs)) return { value: theirs, clash: true }
  const before = isGroup(was) ? was : {}
  const fields = [...new Set([...Object.keys(theirs), ...Object.keys(mine)])].map(
    name => [name, merged(before[name], mine[name], theirs[name])] as const,
  )
  const value = Object.fromEntries(
    fields.map(([name, { value }]) => [name, value]).filter(([, value]) => value !== undefined),
  )
  const count = isSeries(mine) && isSeries(theirs)
  if (count) Object.assign(value, laterSeries(mine, theirs))
  const clash = fields.some(([name, { clash }]) => clash && !(count && ['next', 'period'].includes(name)))
  return { value, clash }
}

/** The later of two numbers such as "SJ-2026-0008": whoever gave it out, the next one comes behind. */
const laterNumbers = (mine: Fields, theirs: Fields): Fields => ({
  ...theirs,
  ...Object.fromEntries(
    Object.entries(mine).filter(
      ([kind, number]) => String(number).localeCompare(String(theirs[kind] ?? ''), 'en', { numeric: true }) > 0,
    ),
  ),
})

/** The same for a setting of a company: each by its kind. */
export const mergedSetting = (name: string, was: unknown, mine: unknown, theirs: unknown) =>
  name === 'lastNumbers' && isGroup(mine) && isGroup(theirs)
    ? { value: laterNumbers(mine, theirs), clash: false }
    : merged(was, mine, theirs)
