import { type CentreMove, centreMoves } from '../books/costcentres'
import { PAY_COSTS } from '../books/ledgers'
import { right } from '../core/access/access'
import type { Company } from '../core/company'
import { derivedFor } from '../core/records/derived'
import { allBy, byId } from '../core/records/records'
import type { Project } from '../core/trade/projects'
import { addDays, today, weekStart } from '../core/values/dates'
import { num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { canPay } from '../payroll/employees'
import { projRate, timeOf } from './time'

/** What a project brought and cost. */
export interface ProjectFigures {
  rev: number
  /** Materials and purchases, and all other costs in the books. */
  mat: number
  exp: number
  /** Hours of the time log at what they cost. */
  labour: number
  /** One person alone worked: what his hours cost tells what he earns. */
  alone: boolean
  /** Salaries with its cost centre, less fines: hours count in place of them. */
  pay: number
  hours: number
  profit: number
  /** Percent. */
  margin: number
  unbilledHrs: number
  unbilledVal: number
  /** Percent that is done. */
  pct: number
}

/** Whether the user may know what the hours of a project cost, and so what it earned. */
export const knowsProfit = ({ alone }: ProjectFigures) => right('cost') && (canPay() || !alone)

/** Whether a ledger tells what people earn. */
export const isPay = ({ ledger }: Pick<CentreMove, 'ledger'>) => PAY_COSTS.includes(ledger.id)

function partOf(move: CentreMove): 'rev' | 'mat' | 'exp' | 'pay' {
  const { id, group } = move.ledger
  if (isPay(move)) return 'pay'
  if (move.isIncome) return 'rev'
  return group === 'purch' || id === 'COGS' || id === 'PROJ_MAT' ? 'mat' : 'exp'
}

/** How much of a project is done: by the hours of its tasks, or by their number. */
function donePart({ tasks }: Project): number {
  const sizeOf = tasks.some(({ est }) => num(est) > 0) ? ({ est }: { est: unknown }) => num(est) : () => 1
  const all = tasks.reduce((sum, task) => sum + sizeOf(task), 0)
  return all && (100 * tasks.reduce((sum, task) => sum + (task.done ? sizeOf(task) : 0), 0)) / all
}

function figuresOf(company: Company, project: Project, moves: readonly CentreMove[], from: string, to: string) {
  const sums = { rev: 0, mat: 0, exp: 0, pay: 0 }
  for (const move of moves) {
    const part = partOf(move)
    // A fine is income, and lowers what people cost.
    sums[part] += part === 'pay' && move.isIncome ? -move.amount : move.amount
  }
  const people = new Set<string>()
  let [hours, labour, unbilledHrs, unbilledVal] = [0, 0, 0, 0]
  for (const entry of timeOf(company, project)) {
    if (entry.date < from || entry.date > to) continue
    people.add(entry.empId)
    hours += num(entry.hours)
    labour += entry.cost
    if (!entry.billable || billedOn(company, entry.id)) continue
    unbilledHrs += num(entry.hours)
    unbilledVal += num(entry.hours) * projRate(company, project, entry.empId)
  }
  const profit = sums.rev - sums.mat - sums.exp - labour
  const margin = sums.rev && (100 * profit) / sums.rev
  return {
    ...sums,
    hours,
    labour,
    alone: people.size === 1,
    profit,
    margin,
    unbilledHrs,
    unbilledVal,
    pct: donePart(project),
  }
}

const LAST = '9999-12-31'

/** All projects take one way through the books. */
const allFigures = derivedFor((company: Company, from: string, to: string): ReadonlyMap<string, ProjectFigures> => {
  const moves = centreMoves(company, from, to)
  return new Map(
    company.projects.map(project => [project.id, figuresOf(company, project, moves.get(project.cc) ?? [], from, to)]),
  )
})

/** What a project brought and cost in a period, or altogether. */
export const projFigures = (company: Company, project: Project, from = '', to = LAST): ProjectFigures =>
  allFigures(company, from, to).get(project.id) ?? figuresOf(company, project, [], from, to)

/** What somebody still has to do, week by week. */
export interface TeamLoadRow {
  /** The employee. */
  who: string
  name: string
  /** Hours in each week, and how many he has. */
  need: number[]
  cap: number
}

/** The open hours of tasks by the week in which they are due. What is late counts now. */
export function projLoad(company: Company, weeks = 4): { W: string[]; rows: TeamLoadRow[] } {
  const first = weekStart(today())
  const W = Array.from({ length: weeks }, (_, at) => addDays(first, 7 * at))
  const rows = new Map<string, TeamLoadRow>()
  for (const { tasks, status } of company.projects)
    for (const { id, who, est, due, done } of status === 'active' ? tasks : []) {
      if (done || !who || !num(est) || !due || due >= addDays(first, 7 * weeks)) continue
      const { name = who, hrsWeek } = byId(company.employees, who) ?? {}
      const row = rows.get(who) ?? { who, name, need: W.map(() => 0), cap: num(hrsWeek) || 40 }
      const at = Math.max(
        0,
        W.findLastIndex(week => week <= due),
      )
      const logged = allBy(company.projTime, 'task', id).reduce((sum, { hours }) => sum + num(hours), 0)
      row.need[at] = (row.need[at] ?? 0) + Math.max(0, num(est) - logged)
      rows.set(who, row)
    }
  return { W, rows: [...rows.values()] }
}
