import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { choose, whole } from '../../core/records/records'
import type { Employee, Salary } from '../../core/staff'
import { type Figure, num } from '../../core/values/values'

/** Something else that is added to salaries or taken off them: food, gas, a room. */
export interface PayHead {
  k: string
  n: string
  type: 'earn' | 'ded'
  method: HeadMethod
  /** An amount, or a percentage. */
  val: Figure
  /** Departments that have it; none is all. */
  depts: readonly string[]
  /** The first and the last month. */
  from: string
  to: string
  /** Whether an earning counts for social insurance and salary tax. */
  taxable: boolean
  off: boolean
}

export const HEAD_METHODS = {
  manual: 'Typed each month',
  emp: 'Each employee’s own amount',
  flat: 'Same amount for all',
  pct_basic: '% of basic',
  pct_gross: '% of fixed salary',
} as const
export type HeadMethod = keyof typeof HEAD_METHODS

const DEF_HEADS: readonly Pick<PayHead, 'k' | 'n' | 'type'>[] = [
  { k: 'gas', n: 'Gas charges', type: 'ded' },
  { k: 'uniform', n: 'Uniform', type: 'ded' },
]

/** Whether we gave a component its name. Every other one was typed. */
export const isOurHead = (name: string) => DEF_HEADS.some(({ n }) => n.toUpperCase() === name.toUpperCase())

export const newHead = (type: PayHead['type'] = 'earn'): PayHead => ({
  k: '',
  n: '',
  type,
  method: 'manual',
  val: '',
  depts: [],
  from: '',
  to: '',
  taxable: type === 'earn',
  off: false,
})

/** All components, those that are switched off too. */
export const allHeads = derived(({ settings }: Company): readonly PayHead[] =>
  (settings.payroll.heads ?? DEF_HEADS).map(head => ({ ...newHead(head.type), ...head })),
)

export const payHeads = derived((company): readonly PayHead[] => allHeads(company).filter(({ off }) => !off))

/** What everybody gets for a month besides what his attendance changes. */
export const fixedPay = ({ basic, housing, transport, otherAllow }: Salary) =>
  num(basic) + num(housing) + num(transport) + num(otherAllow)

const headApplies = ({ off, from, to, depts }: PayHead, { dept }: Employee, month: string) =>
  !off && !(from && month < from) && !(to && month > to) && (!depts.length || depts.includes(dept ?? ''))

export const ownAmount = (employee: Employee, key: string): Figure => employee[`h_${key}`] ?? 0

/** What a component comes to by itself in a month; nothing where it is typed. */
export function headDefault(company: Company, head: PayHead, employee: Employee, month: string): number | undefined {
  const { k, method, val } = head
  if (method === 'manual') return
  if (!headApplies(head, employee, month)) return 0
  const amounts = {
    emp: num(ownAmount(employee, k)),
    flat: num(val),
    pct_basic: (num(employee.basic) * num(val)) / 100,
    pct_gross: (fixedPay(employee) * num(val)) / 100,
  }
  return inCoins(company, amounts[method])
}

/** A key for a name that no other component has. */
function headKey(heads: readonly Pick<PayHead, 'k'>[], name: string): string {
  let key =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '_')
      .replace(/^_|_$/g, '')
      .slice(0, 20) || 'h'
  while (heads.some(({ k }) => k === key)) key += '_'
  return key
}

/**
 * Puts a component into a list: in the place of the one with its key, or at the end. A new one gets a key that no other
 * has, nor any of `known`.
 */
export function withHead(
  heads: readonly PayHead[],
  head: PayHead,
  known: readonly PayHead[] = heads,
): readonly PayHead[] {
  const n = head.n.trim()
  const k = head.k || headKey([...known, ...heads], n)
  if (heads.some(other => other.k !== k && other.n.toLowerCase() === n.toLowerCase()))
    throw new Refusal('This name is already used', { field: 'n' })
  const at = heads.findIndex(other => other.k === k)
  return at < 0 ? [...heads, { ...head, k, n }] : heads.with(at, { ...head, k, n })
}

/** Refuses a component that couldn't be worked out. */
export function demandHead({ n, method, val, from, to }: PayHead) {
  const isPercent = method.startsWith('pct')
  if (!n.trim()) throw new Refusal('Give the name', { field: 'n' })
  if ((method === 'flat' || isPercent) && !(num(val) > 0)) throw new Refusal('Give the value', { field: 'val' })
  if (isPercent && num(val) > 100) throw new Refusal('A percentage cannot be over 100', { field: 'val' })
  if (from && to && to < from) throw new Refusal('“To” is before “From”', { field: 'to' })
}

/** Stores a component. Drafts follow when they are worked out anew. */
export function storeHead(company: Company, head: PayHead) {
  demandHead(head)
  const heads = withHead(allHeads(company), head)
  whole(company, () => {
    choose(company, { payroll: { ...company.settings.payroll, heads } })
    audit(company, 'Salary component saved', `${head.n.trim()} · ${HEAD_METHODS[head.method]}`)
  })
}
