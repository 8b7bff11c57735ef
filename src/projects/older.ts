/*
 * Brings billing notes of an older form into the present one when a company is loaded. Hours,
 * expenses, tasks and retainer periods that name their invoice are first handed to nameBilled and
 * only then rewritten without it, since afterwards nothing in them tells what was billed.
 */
import type { Company } from '../core/company'
import { loadSteps } from '../core/normalize'
import { put } from '../core/records/records'
import { nameBilled } from '../documents/billing'

interface Billed {
  readonly id: string
  readonly billDoc?: string
}

/** The same records without the invoice that billed them. */
const freed = <Row extends Billed>(rows: readonly Row[]): Row[] =>
  rows.flatMap(({ billDoc, ...row }) => (billDoc === undefined ? [] : (row as Row)))

/** Older versions noted the invoice with the hours, expenses, milestones and periods that it bills. */
function freeBilled(company: Company) {
  const { projects } = company
  const rows: readonly Billed[] = [...company.projTime, ...company.expenses, ...projects.flatMap(({ tasks }) => tasks)]
  // A period has no record of its own, so its id is joined: project p with billed { '2026-05':
  // 'd1' } gives p_2026-05 on d1.
  const periods = projects.flatMap(({ id, retainer }) => {
    const { billed = {} } = retainer as { billed?: Record<string, string> }
    return Object.entries(billed).map(([key, billDoc]): Billed => ({ id: `${id}_${key}`, billDoc }))
  })
  nameBilled(
    company,
    [...rows, ...periods].map(({ id, billDoc: doc }) => ({ id, doc })),
  )
  put(company, 'projTime', freed(company.projTime))
  put(company, 'expenses', freed(company.expenses))
  put(
    company,
    'projects',
    projects.flatMap(project => {
      const { billed, ...retainer } = project.retainer as typeof project.retainer & { billed?: object }
      const free = freed(project.tasks)
      const tasks = project.tasks.map(task => free.find(({ id }) => id === task.id) ?? task)
      // Only projects in which something was noted are written again.
      return billed || free.length ? { ...project, tasks, retainer } : []
    }),
  )
}
loadSteps.push(freeBilled)
