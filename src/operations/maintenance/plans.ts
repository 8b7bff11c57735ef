import { demand, Refusal } from '../../core/access/access'
import { locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, type Name, writing } from '../../core/kinds/collections'
import { waitingRecord } from '../../core/kinds/newrecords'
import { recordName, recordsOf, stored } from '../../core/kinds/references'
import { storeRecord } from '../../core/kinds/storing'
import { inCoins, plain } from '../../core/money/money'
import { defaultTaxRate } from '../../core/money/region'
import { byId, put, whole } from '../../core/records/records'
import type { Expense } from '../../core/trade/expenses'
import { addDays, today } from '../../core/values/dates'
import { type Figure, gid, inOrder, num } from '../../core/values/values'
import '../../finance/assets/assets'
import { addCategory, storeExpense } from '../../finance/expenses/expenses'
import { vehName } from '../../fleet/vehicles'
import '../rental/rental'

/** What the firm maintains of its own. */
export const MP_KIND = {
  asset: { label: 'Fixed asset', of: 'assets' },
  veh: { label: 'Vehicle', of: 'vehicles' },
  rent: { label: 'Rental equipment', of: 'rentAssets' },
} as const satisfies Record<string, { label: string; of: Name }>

/** Something that is serviced every so many days. */
export interface MaintenancePlan {
  id: string
  title: string
  kind: keyof typeof MP_KIND
  targetId: string
  /** Days from one service to the next. */
  every: Figure
  /** From when they count before the first service. */
  start: string
  checks: readonly string[]
  off: boolean
  /** In the order in which they were entered. */
  log: readonly MaintenanceLogEntry[]
}

/** A service that was done. */
export interface MaintenanceLogEntry {
  id: string
  date: string
  /** Before tax. */
  cost: number
  by: string
  note: string
  checks: readonly { t: string; done: boolean }[]
  /** The expense that it is booked as. */
  expId?: string
}

declare module '../../core/company' {
  interface Collections {
    mPlans: MaintenancePlan
  }
}

collection('mPlans', {
  one: 'Maintenance plan',
  many: 'Maintenance plans',
  modules: 'purch exp stock',
  unbooked: true,
  binds: ({ targetId }) => targetId,
  dates: [],
  fixed: ['kind', 'targetId', 'log'],
  lacking: { kind: 'asset', every: 90, start: '', checks: [], off: false, log: [] },
})

export const newPlan = (): MaintenancePlan => ({
  ...{ id: `mp${gid()}`, title: '', kind: 'asset', targetId: '', every: 90, start: today() },
  ...{ checks: [], off: false, log: [] },
})

const targetIn = (company: Company, { kind, targetId }: Pick<MaintenancePlan, 'kind' | 'targetId'>) =>
  byId(recordsOf(company, MP_KIND[kind].of), targetId)

/** What is maintained, by its name. Of vehicles, many have the same. */
export function mpTarget(company: Company, plan: MaintenancePlan): string {
  if (plan.kind === 'veh') return vehName(company, plan.targetId)
  const target = targetIn(company, plan)
  return target ? recordName(target) : '?'
}

/** "Vehicle: D 48213 · Toyota Hiace" */
export const mpFor = (company: Company, plan: MaintenancePlan) =>
  `${MP_KIND[plan.kind].label}: ${mpTarget(company, plan)}`

/** When it is serviced next: so many days after the service that was entered last. */
export const mpNext = ({ log, start, every }: MaintenancePlan): string =>
  addDays(log.at(-1)?.date || start || today(), num(every) || 30)

/** The plans that are due within so many days, or were, the first one first. */
export function mpDue({ mPlans }: Company, days = 14): MaintenancePlan[] {
  const last = addDays(today(), days)
  return mPlans.filter(plan => !plan.off && mpNext(plan) <= last).sort((a, b) => inOrder(mpNext(a), mpNext(b)))
}

export const mpSave = (company: Company, draft: MaintenancePlan, changes: Partial<MaintenancePlan> = draft) =>
  storeRecord(company, 'mPlans', draft, changes, plan => {
    if (!plan.title) throw new Refusal('Give the plan a name', { field: 'title' })
    if (!(num(plan.every) > 0)) throw new Refusal('Give the interval in days', { field: 'every' })
    // Ids are made for one list alone, so the record tells its kind.
    const kind = KINDS.find(kind => targetIn(company, { ...plan, kind }))
    if (!kind) throw new Refusal('Choose what is maintained', { field: 'targetId' })
    plan.kind = kind
  })
const KINDS = Object.keys(MP_KIND) as (keyof typeof MP_KIND)[]

/** What somebody says of a service. */
export interface ServiceDone {
  date: string
  by: string
  cost: Figure
  supplierId: string
  note: string
  /** The checks that were done. */
  done: readonly string[]
  /** Whether the others may stay open. */
  partial: boolean
  /** Whether the cost is booked as an expense. */
  expense: boolean
}

/** What a service cost, to be paid later. */
function expenseFor(company: Company, plan: MaintenancePlan, service: ServiceDone): Expense {
  const { supplierId, by, date } = service
  const what = `${plan.title} · ${mpTarget(company, plan)}`
  return {
    ...{ id: `ex${gid()}`, number: '', date, due: date, supplierId, desc: `Maintenance · ${what}` },
    category: addCategory(company, 'Repairs & maintenance'),
    payee: byId(company.suppliers, supplierId)?.name || by || 'Maintenance',
    lines: [{ desc: what, qty: 1, price: num(service.cost), tax: defaultTaxRate(company, date) }],
    notes: 'From maintenance plan',
    ...(plan.kind === 'veh' && { vehId: plan.targetId, cc: byId(company.vehicles, plan.targetId)?.cc }),
  }
}

/** Logs a service, and books its cost. Answers what the user is told when that has to wait. */
export function mpLog(company: Company, id: string, given: ServiceDone): string | undefined {
  demand(writing('mPlans'))
  const plan = stored(company, 'mPlans', id)
  const cost = inCoins(company, num(given.cost))
  const service = { ...given, cost, date: given.date || today(), by: given.by.trim(), note: given.note.trim() }
  const { date, by, note, done, partial } = service
  if (locked(company, date)) throw new Refusal('This date is in a closed period', { field: 'date' })
  if (cost < 0) throw new Refusal('The cost can’t be below zero', { field: 'cost' })
  const checks = plan.checks.map(t => ({ t, done: done.includes(t) }))
  if (!partial && checks.some(check => !check.done))
    throw new Refusal('Tick every checklist item, or tick “some items not done”')
  const isBooked = cost > 0 && service.expense
  if (isBooked) demand({ edit: 'exp' })
  return whole(company, () => {
    const expense = isBooked ? expenseFor(company, plan, service) : undefined
    const held = expense && storeExpense(company, expense)
    const entry = { id: `ml${gid()}`, date, cost, by, note, checks, ...(expense && { expId: expense.id }) }
    put(company, 'mPlans', { ...plan, log: [...plan.log, entry] })
    audit(company, 'Maintenance done', [plan.title, cost && plain(company, cost)].filter(Boolean).join(' · '))
    return held
  })
}

/** The expense of a service, also while it waits for an approval. */
const expenseOf = (company: Company, { expId }: MaintenanceLogEntry) =>
  byId(company.expenses, expId) ?? waitingRecord(company, 'expenses', expId)

/** Takes back a service that was entered by mistake, or twice: the plan is due as before. */
export function mpUnlog(company: Company, id: string, entryId: string) {
  demand({ right: 'del', ...writing('mPlans') })
  const plan = stored(company, 'mPlans', id)
  const entry = byId(plan.log, entryId)
  const expense = entry && expenseOf(company, entry)
  if (expense) throw new Refusal(`This is booked as expense ${expense.number}. Delete or withdraw that first.`)
  if (!entry) return
  whole(company, () => {
    put(company, 'mPlans', { ...plan, log: plan.log.filter(other => other !== entry) })
    audit(company, 'Maintenance taken back', `${plan.title} · ${entry.date}`)
  })
}
