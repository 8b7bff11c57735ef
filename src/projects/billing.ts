import { newTask } from '../calendar/tasks'
import { Refusal } from '../core/access/access'
import { despiteLimits, locked } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { moneyRound } from '../core/money/money'
import { allBy, byId, put, whole } from '../core/records/records'
import type { Doc, DocLine } from '../core/trade/documents'
import { type Expense, expNet } from '../core/trade/expenses'
import type { Project } from '../core/trade/projects'
import { addDays, addMonths, fdate, monthEnd, p2, today } from '../core/values/dates'
import { groupBy, num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { lineTax } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { priceDec } from '../documents/prices'
import { storeMade } from '../documents/storing'
import { hoursOf, projRate, unbilledTime } from './time'

declare module '../core/trade/expenses' {
  interface Expense {
    /** The client of its project pays for it. */
    billable?: boolean
  }
}
declare module '../calendar/tasks' {
  interface Task {
    /** The project whose contract ends. */
    projId?: string
  }
}

type BilledLine = Pick<DocLine, 'desc' | 'price' | 'bills'> & Partial<DocLine>

/** An invoice to the client of a project. Prices are without tax, and nothing is taken off them. */
export function projInvoice(
  company: Company,
  project: Project,
  lines: readonly BilledLine[],
  note: string,
  date = today(),
): Doc {
  const customer = byId(company.customers, project.customerId)
  if (!customer) throw new Refusal('Choose the client of this project first')
  if (!lines.length) throw new Refusal('Nothing to bill')
  const doc = makeDocument(company, 'TI', { ...partySnap(date, customer), date, cc: project.cc, taxInc: false })
  doc.notes = [`${project.code} · ${note}`, doc.notes].filter(Boolean).join('\n')
  doc.lines = lines.map(line => ({ qty: 1, unit: '', mode: 'qty', disc: 0, ...lineTax(company, doc), ...line }))
  return doc
}

/** What nobody has billed yet of a project's hours, a line for each person. */
export function billTime(company: Company, project: Project): Doc {
  const open = unbilledTime(company, project)
  if (!open.length) throw new Refusal('No unbilled time')
  const lines = [...groupBy(open, ({ empId }) => empId)].map(([empId, entries]) => {
    const days = entries.map(({ date }) => date).sort()
    const period = [days[0], days.at(-1)].map(day => fdate(company, day)).join(' – ')
    return {
      desc: `Professional services – ${byId(company.employees, empId)?.name ?? ''} (${period})`,
      qty: hoursOf(entries),
      unit: 'hrs',
      price: projRate(company, project, empId),
      bills: entries.map(({ id }) => id),
    }
  })
  if (lines.some(({ price }) => !(price > 0)))
    throw new Refusal('Set an hourly bill rate for the project or the employee')
  return projInvoice(company, project, lines, `Time for ${project.name}`)
}

/** The expenses of a project that its client is still to pay for. */
export const toRecharge = (company: Company, { cc }: Project): Expense[] =>
  allBy(company.expenses, 'cc', cc).filter(({ id, billable }) => billable && !billedOn(company, id))

export function billExpenses(company: Company, project: Project): Doc {
  const open = toRecharge(company, project)
  if (!open.length) throw new Refusal('No billable expenses')
  const lines = open.map(expense => {
    const { id, category, payee, date } = expense
    return {
      desc: `${[category || 'Expense', payee].filter(Boolean).join(' – ')} (${fdate(company, date)})`,
      price: moneyRound(expNet(company, expense) * (1 + num(project.markup) / 100), priceDec(company)),
      bills: [id],
    }
  })
  return projInvoice(company, project, lines, `Expenses re-charged for ${project.name}`)
}

export function billMilestone(company: Company, project: Project, taskId: string): Doc {
  const task = project.tasks.find(({ id }) => id === taskId)
  if (!task?.milestone) throw new Refusal('Not a milestone')
  if (billedOn(company, taskId)) throw new Refusal('Already invoiced')
  if (!(num(task.amount) > 0)) throw new Refusal('Give the milestone an amount')
  const line = { desc: `Milestone: ${task.name}`, price: num(task.amount), bills: [taskId] }
  return projInvoice(company, project, [line], `${project.name} – ${task.name}`)
}

/** A period of a retainer: its month, and the day of its invoice. */
export interface RetainerPeriod {
  key: string
  date: string
}

const MONTHS = { monthly: 1, quarterly: 3, yearly: 12 }
/** Nobody's contract runs longer. */
const MOST = 240

/** The periods of a retainer that are to be invoiced by a day, the oldest first. */
export function retPeriods({ retainer }: Pick<Project, 'retainer'>, upto: string): RetainerPeriod[] {
  const { amount, every, day, from, to } = retainer
  if (!(num(amount) > 0) || !from) return []
  const found: RetainerPeriod[] = []
  for (let round = 0; round < MOST; round++) {
    const key = addMonths(`${from.slice(0, 7)}-01`, round * (MONTHS[every] ?? 1)).slice(0, 7)
    if (key > upto.slice(0, 7) || (to && key > to.slice(0, 7))) break
    const wanted = `${key}-${p2(Math.max(Math.trunc(num(day)), 1))}`
    const date = wanted > monthEnd(key) ? monthEnd(key) : wanted
    if (date <= upto && date >= from) found.push({ key, date })
  }
  return found
}

const periodId = ({ id }: Project, { key }: RetainerPeriod) => `${id}_${key}`

/** What a retainer is still to be invoiced for by a day. What is locked waits until somebody opens it. */
export function retainerDue(company: Company, project: Project, upto = today()): RetainerPeriod[] {
  const { type, status, customerId } = project
  if (type !== 'retainer' || status !== 'active' || !byId(company.customers, customerId)) return []
  return despiteLimits(() =>
    retPeriods(project, upto).filter(
      period => !billedOn(company, periodId(project, period)) && !locked(company, period.date),
    ),
  )
}

/** Always the same for a period, also when two computers make its invoice. One that was cancelled leaves room for the next. */
function docId({ docs, bin }: Company, period: string): string {
  let count = 1
  const id = () => `ret_${period}${count > 1 ? `_${count}` : ''}`
  while (byId(docs, id()) || byId(bin, id())) count++
  return id()
}

function billPeriod(company: Company, project: Project, period: RetainerPeriod) {
  const { name, retainer } = project
  const id = periodId(project, period)
  const line = { desc: `${retainer.desc || name} – ${period.key}`, price: num(retainer.amount), bills: [id] }
  const doc = projInvoice(company, project, [line], `Retainer ${name}`, period.date)
  despiteLimits(() => storeMade(company, { ...doc, id: docId(company, id) }))
}

/** Reminds of a contract that ends within a month, once. */
function remindOfEnd(company: Company, project: Project, upto: string) {
  const { id, name, type, status, customerId, retainer } = project
  const { to, remind } = retainer
  if (type !== 'retainer' || status !== 'active' || !byId(company.customers, customerId)) return
  if (remind || !to || to < upto || to > addDays(upto, 30)) return
  const title = `Contract ${name} ends on ${fdate(company, to)} – renew?`
  whole(company, () => {
    put(company, 'tasks', { ...newTask(title, addDays(to, -7)), id: `tk_${id}`, projId: id })
    put(company, 'projects', { ...project, retainer: { ...retainer, remind: 1 } })
  })
}

/** Makes all invoices of retainers that are due by a day. One project that fails doesn't stop the others. Answers how many. */
export function retainerRun(company: Company, upto = today()): number {
  let made = 0
  for (const project of company.projects) {
    try {
      for (const period of retainerDue(company, project, upto)) {
        billPeriod(company, project, period)
        made++
      }
      remindOfEnd(company, project, upto)
    } catch (error) {
      console.error(`Retainer ${project.code}:`, error)
    }
  }
  if (made) audit(company, 'Retainer invoices', `${made} made`)
  return made
}
