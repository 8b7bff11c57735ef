/*
 * Fills a company with one sample project that has tasks, an invoiced milestone, logged time, an
 * expense and issued stock. The order matters, as later steps use the ids and the cost centre made
 * by earlier ones.
 */
import type { Company } from '../core/company'
import { storeDocument } from '../documents/storing'
import { newExpense, storeExpense } from '../finance/expenses/expenses'
import { billMilestone } from './billing'
import { newTask, projSave, taskSave } from './projects'
import { projIssue } from './stock'
import { timeAdd } from './time'

export default (company: Company) => {
  // In a company without customers or employees the ids become empty strings instead of stopping
  // the run.
  const [{ id: customerId } = { id: '' }] = company.customers
  const [{ id: empId } = { id: '' }] = company.employees
  const fields = { name: 'Fit-out', customerId, rate: 120, rates: { [empId]: 150 } }
  const project = projSave(company, { ...fields, budget: { rev: 9000, labour: 10, mat: 0, exp: 0, hours: 90 } })
  const task = { ...newTask(), name: 'Survey', who: empId, est: 60, due: '2020-01-01' }
  // Only Start is invoiced below, which leaves Handover as a milestone still to bill.
  const [reached, next] = ['Start', 'Handover'].map(name => ({ ...newTask(), name, milestone: true, amount: 500 }))
  for (const made of [task, reached, next]) if (made) taskSave(company, project.id, made)
  // taskSave stores a new project object, so the one from projSave can't be relied on to hold the
  // tasks.
  const stored = company.projects.find(({ id }) => id === project.id) ?? project
  storeDocument(company, billMilestone(company, stored, reached?.id ?? ''))
  for (const billable of [true, false])
    timeAdd(company, { projId: project.id, empId, hours: 3, billable, task: task.id })
  storeExpense(company, { ...newExpense(company), cc: project.cc, billable: true, lines: [{ price: 50 }] })
  const item = company.items.find(({ track }) => track)
  // Skipped where no item is tracked in stock.
  if (item) projIssue(company, project, item.id, 1, '')
}
