/*
 * Holds the rules for a company's projects: how they are created, changed and numbered, and how
 * their tasks are edited. A project is a record in `company.projects` and its tasks are a list
 * inside it, so every task edit reads the project afresh and stores it whole with a new list. The
 * functions refuse bad input by throwing before they store anything. A project's cost centre is
 * what ties it to the money booked under that name. keepApart guards that tie on later changes
 * too, but only once install has added it to the guards.
 */
import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { stored } from '../core/kinds/references'
import { differences } from '../core/records/lists'
import { allBy, byId, changeGuards, choose, put, whole } from '../core/records/records'
import { isQuiet } from '../core/saving/cycle'
import { feature } from '../core/settings/features'
import { firstSettings } from '../core/settings/settings'
import { NO_BUDGET, NO_RETAINER, type Project, type ProjectTask } from '../core/trade/projects'
import { today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { billedOn } from '../documents/billing'

feature('proj', { group: 'Selling', label: 'Projects, time billing & retainers' })

declare module '../core/settings/settings' {
  interface Settings {
    /** Count of the next project. */
    projNext: number
  }
}
firstSettings({ projNext: 1 })

export const PJ_TYPE = {
  tm: 'Time & materials',
  fixed: 'Fixed price (milestones)',
  retainer: 'Retainer / service contract',
} as const

export const PJ_ST = {
  active: { label: 'Active', color: '#15803d' },
  hold: { label: 'On hold', color: '#b45309' },
  done: { label: 'Completed', color: '#64748b' },
} as const

/** What a status is called, and its colour. Another program may have written one that isn't known here. */
export const statusLook = ({ status }: Project) => PJ_ST[status] ?? { ...PJ_ST.active, label: status }

/**
 * NO_BUDGET and NO_RETAINER are one object each, shared by every project made here, so change them
 * by copying, as projSave does with the budget.
 */
export const newProject = (): Project => ({
  id: `pj${gid()}`,
  code: '',
  name: '',
  cc: '',
  customerId: '',
  type: 'tm',
  status: 'active',
  start: '',
  end: '',
  created: today(),
  rate: 0,
  rates: {},
  markup: 0,
  budget: NO_BUDGET,
  tasks: [],
  retainer: NO_RETAINER,
})

/** No code comes twice, whatever was deleted. */
function nextCode(company: Company): string {
  // Pads to three digits at least: 7 gives PRJ-007 and 1000 gives PRJ-1000.
  const codeOf = (count: number) => `PRJ-${String(count).padStart(3, '0')}`
  let { projNext } = company.settings
  // The count may lag behind the codes in use. If it stands at 4 while PRJ-004 and PRJ-005 exist,
  // it steps on to 6, and 7 is stored for the next project.
  while (allBy(company.projects, 'code', codeOf(projNext)).length) projNext++
  // The count only moves forward, which is why the code of a deleted project isn't handed out
  // again.
  choose(company, { projNext: projNext + 1 })
  return codeOf(projNext)
}

/** Stores a new project, or what is given of one. Its cost centre keeps the name that it began with. */
export function projSave(company: Company, fields: Partial<Project>): Project {
  const before = byId(company.projects, fields.id)
  // With `??` a name that is left out keeps the old one, while one given as empty or blank stays
  // empty and is refused below.
  const name = (fields.name ?? before?.name ?? '').trim()
  if (!name) throw new Refusal('Give the project a name', { field: 'name' })
  const cc = before?.cc ?? name
  // Compares cost centres, not present names: after Alpha is renamed to Beta, a new Alpha is still
  // refused, as the first project goes on using that centre.
  if (!before && allBy(company.projects, 'cc', cc).length)
    throw new Refusal('A project with this name already exists', { field: 'name' })
  // The count, the project, the cost centre and the audit entry belong to one change, so they are
  // written inside one call.
  return whole(company, () => {
    const code = before?.code ?? nextCode(company)
    // Merged field by field, because the spread below would swap the whole budget: giving just `{
    // rev: 9000 }` must not lose the planned hours.
    const budget = { ...NO_BUDGET, ...before?.budget, ...fields.budget }
    // Later entries win. The four worked out above come last, so a `cc` or `code` among the given
    // fields has no effect.
    const project = { ...newProject(), ...before, ...fields, name, cc, code, budget }
    put(company, 'projects', project)
    const { costCentres } = company.settings
    if (!costCentres.includes(cc)) choose(company, { costCentres: [...costCentres, cc] })
    audit(company, before ? 'Project changed' : 'Project created', name)
    return project
  })
}

export const newTask = (): ProjectTask => ({
  id: `ptk${gid()}`,
  name: '',
  who: '',
  due: '',
  est: '',
  milestone: false,
  amount: '',
  done: false,
  doneAt: '',
})

/**
 * Stores everything that the given project carries, so callers must pass one they have just read,
 * or newer changes would be overwritten.
 */
const storeTasks = (company: Company, project: Project, tasks: readonly ProjectTask[]) =>
  put(company, 'projects', { ...project, tasks })

/**
 * For a task already stored, only `changes` is laid over it, so fields that the caller doesn't
 * name keep their stored values. The name is the exception: it comes from the draft in either
 * case. A task not found by its id is added as the draft stands.
 */
export function taskSave(company: Company, projId: string, draft: ProjectTask, changes: Partial<ProjectTask> = draft) {
  const project = stored(company, 'projects', projId)
  const before = project.tasks.find(({ id }) => id === draft.id)
  const task = { ...(before ? { ...before, ...changes } : draft), name: draft.name.trim() }
  if (!task.name) throw new Refusal('Give the task a name', { field: 'name' })
  // Once a task is invoiced its amount is fixed, but its name, person or dates can still change.
  // Both amounts go through num, as the field may hold text or a number.
  if (before && num(before.amount) !== num(task.amount) && billedOn(company, task.id))
    throw new Refusal('Already invoiced – change the invoice instead', { field: 'amount' })
  // An edited task keeps its place in the list and a new one goes to the end.
  storeTasks(
    company,
    project,
    before ? project.tasks.map(other => (other === before ? task : other)) : [...project.tasks, task],
  )
}

export const taskDone = (company: Company, projId: string, id: string, done: boolean) => {
  const project = stored(company, 'projects', projId)
  // Unticking clears the day, and ticking a finished task again moves it to today.
  const ticked = { done, doneAt: done ? today() : '' }
  storeTasks(
    company,
    project,
    project.tasks.map(task => (task.id === id ? { ...task, ...ticked } : task)),
  )
}

/** Refuses to delete a task with which something was done, before the user is asked whether he is sure. */
export function demandFree(company: Company, id: string) {
  if (billedOn(company, id) || allBy(company.projTime, 'task', id).length)
    throw new Refusal('Time or an invoice is linked to this task – mark it done instead')
}

export function taskDel(company: Company, projId: string, id: string) {
  // Asked here again, since time may have been logged or an invoice made while the user was
  // thinking.
  demandFree(company, id)
  const project = stored(company, 'projects', projId)
  storeTasks(
    company,
    project,
    project.tasks.filter(task => task.id !== id),
  )
}

/** Two projects with one cost centre would each count all of its money, also when one comes back from the bin. */
function keepApart({ projects }: Company, before: Company) {
  if (isQuiet()) return
  for (const { cc } of differences(before.projects, projects)) {
    const [other, ...more] = allBy(projects, 'cc', cc)
    // Refuses only when the number of projects on a centre has grown. From one to two, `more`
    // holds 1 and 1 >= 1 refuses. Where two shared a centre before, 1 >= 2 is false, so either can
    // still be edited.
    if (more.length && more.length >= allBy(before.projects, 'cc', cc).length)
      throw new Refusal(`The cost centre “${cc}” belongs to ${other?.code} ${other?.name}`)
  }
}

export function install() {
  changeGuards.push(keepApart)
}
