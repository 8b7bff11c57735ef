import type { Company } from '../core/company'
import { loadSteps } from '../core/normalize'
import { put } from '../core/records/records'
import { groupBy } from '../core/values/values'

interface Billed {
  readonly id: string
  readonly billDoc?: string
}

/** The same records without the invoice that billed them. */
const freed = <Row extends Billed>(rows: readonly Row[]): Row[] =>
  rows.flatMap(({ billDoc, ...row }) => (billDoc === undefined ? [] : (row as Row)))

/** Older versions noted the invoice with what it billed. Now its own lines name that. */
function nameBilled(company: Company) {
  const { projects } = company
  const rows: readonly Billed[] = [...company.projTime, ...company.expenses, ...projects.flatMap(({ tasks }) => tasks)]
  const periods = projects.flatMap(({ id, retainer }) => {
    const { billed = {} } = retainer as { billed?: Record<string, string> }
    return Object.entries(billed).map(([key, billDoc]): Billed => ({ id: `${id}_${key}`, billDoc }))
  })
  const byDoc = groupBy([...rows, ...periods], ({ billDoc }) => billDoc)
  for (const list of ['docs', 'bin'] as const)
    put(
      company,
      list,
      company[list].flatMap(doc => {
        const bills = byDoc.get(doc.id)?.map(({ id }) => id)
        const [first, ...others] = doc.lines
        return bills && first ? { ...doc, lines: [{ ...first, bills }, ...others] } : []
      }) as never,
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
      return billed || free.length ? { ...project, tasks, retainer } : []
    }),
  )
}
loadSteps.push(nameBilled)
