import { type Access, demand, maker, Refusal } from '../core/access/access'
import { ROLES, roleTitle } from '../core/access/roles'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { byId, choose, whole } from '../core/records/records'
import { firstSettings } from '../core/settings/settings'
import { ST } from '../core/store'
import { gid, num } from '../core/values/values'

/** What has to be approved before it counts, and by whom. */
export interface ApprovalRule {
  id: string
  name: string
  /** A key of `APPR_KINDS`. */
  kind: string
  /** The amount from which it holds, in the company's currency. */
  min: number
  /** The discount from which it holds, in percent; 0 where that doesn't matter. */
  disc: number
  /** Days after which a request is overdue; 0 means never. */
  esc: number
  /** Whether what an Admin enters passes. */
  exemptAdmin?: boolean
  /** One after another. */
  steps: ApprovalStep[]
  on?: boolean
}

export interface ApprovalStep {
  /** "admin", "role:" and the name of a role, or "user:" and an id. */
  who: string[]
  /** Whether one of them is enough. */
  mode: 'any' | 'all'
}

declare module '../core/settings/settings' {
  interface Settings {
    apprRules: ApprovalRule[]
  }
}
firstSettings({ apprRules: [] })

export const RULING: Access = { admin: 'Only the Admin can change approval rules' }

/** Roles that are always offered. Of the others, only those that somebody has. */
const USUAL = ['Accountant', 'Sales', 'Cashier', 'Store', 'HR', 'Viewer']

/** Who can approve: keys with their names, and the roles of users. */
export function apprWhoOptions(): (readonly [key: string, name: string, role?: string])[] {
  const users = ST.meta.users.filter(({ off }) => !off)
  const others = users.map(({ role }) => role).filter(role => role !== 'Admin')
  const roles = [
    ...new Set([...USUAL, ...ROLES.map(({ name }) => name).filter(name => others.includes(name)), ...others]),
  ]
  return [
    ['admin', 'Admin'],
    ...roles.map(role => [`role:${role}`, `Any ${roleTitle(role)}`] as const),
    ...users.map(({ id, name, role }) => [`user:${id}`, name, roleTitle(role)] as const),
  ]
}

/** A rule that nobody has filled in yet, with room for three steps. */
export const blankRule = (): ApprovalRule => ({
  id: '',
  name: '',
  kind: 'sale',
  min: 0,
  disc: 0,
  esc: 0,
  exemptAdmin: true,
  on: true,
  steps: [1, 2, 3].map(() => ({ who: [], mode: 'any' })),
})

function change(company: Company, apprRules: ApprovalRule[], done: string, name: string) {
  demand(RULING)
  whole(company, () => {
    choose(company, { apprRules })
    audit(company, done, name)
  })
}

/** Adds a rule. Steps without anybody are left out. */
export function addRule(company: Company, draft: ApprovalRule) {
  demand(RULING)
  const [name, steps] = [draft.name.trim(), draft.steps.filter(({ who }) => who.length)]
  if (!name) throw new Refusal('Give the rule a name', { field: 'name' })
  if (!steps.length) throw new Refusal('Tick at least one approver in step 1')
  const limits = { min: num(draft.min), disc: num(draft.disc), esc: num(draft.esc) }
  const rule = structuredClone({ ...draft, ...limits, id: `ar${gid()}`, name, steps })
  change(company, [...company.settings.apprRules, rule], 'Approval rule added', name)
}

export function switchRule(company: Company, id: string) {
  const { apprRules } = company.settings
  const rule = byId(apprRules, id)
  if (!rule) return
  const on = rule.on === false
  const rules = apprRules.map(other => (other === rule ? { ...rule, on } : other))
  change(company, rules, `Approval rule ${on ? 'on' : 'off'}`, rule.name)
}

/** What waits already keeps its steps. */
export function deleteRule(company: Company, id: string) {
  const { apprRules } = company.settings
  const rule = byId(apprRules, id)
  if (rule)
    change(
      company,
      apprRules.filter(other => other !== rule),
      'Approval rule deleted',
      rule.name,
    )
}

/** What is left of products of fractions: 10 % of something may be 9.999999999999998. */
const TINY = 1e-6

/** The strictest rule that holds. What an Admin enters passes it, unless the rule says otherwise. */
export function apprRuleFor(
  { settings }: Company,
  kind: string,
  amount: number,
  discount = 0,
): ApprovalRule | undefined {
  const reaches = (value: number, least: number) => value + TINY >= least
  const [rule] = settings.apprRules
    .filter(
      ({ on, kind: own, min, disc }) =>
        on !== false && own === kind && reaches(amount, min) && (!disc || reaches(discount, disc)),
    )
    .sort((a, b) => b.min - a.min || b.steps.length - a.steps.length)
  return maker()?.role === 'Admin' && rule?.exemptAdmin !== false ? undefined : rule
}
