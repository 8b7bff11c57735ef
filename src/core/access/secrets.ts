/**
 * Passwords, keys and PINs, each under its way through the store; `*` is any company. They never leave the program
 * with an export, a summary, a log or to a server. Each module adds its own.
 */
export const SECRETS: { at: string; inBackups: boolean }[] = [
  { at: 'meta.users.pw', inBackups: true },
  { at: 'meta.aiKey', inBackups: false },
  // With these, people see their own data elsewhere.
  { at: 'cos.*.employees.pin', inBackups: true },
  { at: 'cos.*.employees.pinSent', inBackups: true },
  { at: 'cos.*.customers.portal', inBackups: true },
  { at: 'cos.*.suppliers.portal', inBackups: true },
  // What the company server and this computer know of each other.
  { at: 'sync', inBackups: false },
]

/** What stands in the store at a place, "cos.*.settings" for one, as it may leave the program. */
export const withoutSecrets = <Part>(part: Part, place: string, backup = false): Part =>
  SECRETS.flatMap(({ at, inBackups }) => (backup && inBackups ? [] : [at, at.replace(ANY_LIST, 'cos.*.binRec.rec')]))
    .filter(at => at.startsWith(place))
    .map(at => at.slice(place.length).split('.').filter(Boolean))
    .reduce<unknown>(without, part) as Part

/** A deleted record keeps its secrets in the bin. */
const ANY_LIST = /^cos\.\*\.\w+/

function without(value: unknown, way: readonly string[]): unknown {
  if (Array.isArray(value)) return value.map(entry => without(entry, way))
  if (typeof value !== 'object' || !value) return value
  const [step, ...further] = way
  const fields = Object.entries(value)
  if (!further.length) return Object.fromEntries(fields.filter(([name]) => name !== step))
  return Object.fromEntries(
    fields.map(([name, inner]) => [name, step === '*' || step === name ? without(inner, further) : inner]),
  )
}
