/*
 * Holds the dialogs for projects, their tasks, hours and stock use, and opens the page of a
 * project. The open project's id lives in the screen state, and the task, time and stock dialogs
 * work on that project. Each dialog starts its form from a record, draws from the draft and reads
 * it back on saving. Forms and the list of personal rates are shared by the whole module, so an
 * opener has to fill them before it shows its dialog.
 */
import { can } from '../core/access/access'
import { type AnyRecord, stored } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { NO_RETAINER, type Project, type ProjectRetainer, type ProjectTask } from '../core/trade/projects'
import { action, onClick } from '../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { lines } from '../core/ui/forms/lines'
import { deletion, recordDialog, recordEditors } from '../core/ui/forms/records'
import { showList } from '../core/ui/list/tabs'
import { CO, counted, fdate, S } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { type Figure, num } from '../core/values/values'
import { go } from '../shell/menu/menu.view'
import { retainerDue, retainerRun } from './billing'
import { demandFree, newProject, newTask, PJ_ST, PJ_TYPE, projSave, taskDel, taskSave } from './projects'
import { projIssue } from './stock'
import { newTime, timeAdd } from './time'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The open project. */
    projId?: string
  }
}

/** Opens the page of a project. What was sought in another one is forgotten. */
export const projOpen = action('projOpen', { view: 'proj' }, (id: string) => {
  // Opening the same project again keeps its searches. Before any list was shown there is nothing
  // to delete.
  if (S.projId !== id) for (const key of ['pjTasks', 'pjTime', 'pjCosts', 'pjDocs']) delete S.lists?.[key]
  S.projId = id
  showList('project', 'over')
  go('proj')
})

const EDIT = { edit: 'proj' }

/** The project on the screen. */
export const openProject = () => stored(CO(), 'projects', S.projId ?? '')

/**
 * Keeps people who left out of the choice for new tasks and hours.
 */
const isHere = ({ status }: AnyRecord) => status !== 'left'

/**
 * Used twice: by the project dialog and, through install, by the record editor.
 */
const fields: Field<Project>[] = [
  { key: 'name', label: 'Project name', width: 'wide' },
  { key: 'customerId', label: 'Client', of: ['customers'], width: 'wide' },
  { key: 'type', label: 'Billing', options: () => Object.entries(PJ_TYPE) },
  { key: 'status', label: 'Status', options: () => Object.entries(PJ_ST).map(([key, { label }]) => [key, label]) },
  { key: 'start', label: 'Start', kind: 'date' },
  { key: 'end', label: 'End', kind: 'date' },
  { key: 'rate', label: 'Hourly bill rate', kind: 'money' },
  { key: 'markup', label: 'Mark-up on re-charged expenses %', kind: 'number' },
]
const projectForm = form('pj', fields)

const budgetForm = form<Project['budget']>('pjBudget', [
  { key: 'rev', label: 'Revenue', kind: 'money' },
  { key: 'labour', label: 'Labour cost', kind: 'money' },
  { key: 'mat', label: 'Materials & purchases', kind: 'money' },
  { key: 'exp', label: 'Other expenses', kind: 'money' },
  { key: 'hours', label: 'Hours', kind: 'number' },
])

/**
 * The keys are those by which billing looks up the months of a period. A key it doesn't know would
 * count as one month.
 */
const PERIODS = [
  ['monthly', 'Month'],
  ['quarterly', 'Quarter'],
  ['yearly', 'Year'],
] as const

const retainerForm = form<ProjectRetainer>('pjRetainer', [
  { key: 'amount', label: 'Amount per period', kind: 'money' },
  { key: 'every', label: 'Every', options: () => PERIODS },
  { key: 'day', label: 'Invoice on day', kind: 'number' },
  { key: 'from', label: 'From', kind: 'date' },
  { key: 'to', label: 'Contract ends', kind: 'date' },
  { key: 'desc', label: 'Invoice text', width: 'wide' },
])

/**
 * A project stores rates as an object from person to rate; the dialog edits them as a list, where
 * a row may still lack its person.
 */
interface PersonRate {
  empId: string
  rate: Figure
}
let people: PersonRate[] = []
const rateLines = lines<PersonRate>({
  key: 'pjRates',
  // A function, because projEdit replaces the whole array each time the dialog opens.
  lines: () => people,
  blank: () => ({ empId: '', rate: '' }),
  fields: [
    { key: 'empId', label: 'Person', of: ['employees'] },
    { key: 'rate', label: 'Hourly bill rate', kind: 'money', letters: 16 },
  ],
})

/**
 * The retainer part follows the draft, so it appears once that billing type is chosen, before
 * anything is saved.
 */
const drawProject = (): Html => html`
  ${projectForm.draw()}
  <h3>Budget</h3>
  ${budgetForm.draw()}
  ${projectForm.draft().type === 'retainer' && html`<h3>Retainer / service contract</h3>${retainerForm.draw()}`}
  <h3>Bill rate per person</h3>
  ${people.length ? rateLines.draw() : html`<p class="muted">Everybody is billed at the rate of the project.</p>`}
  <div><button class="btn" ${onClick(rateLines.add)}>+ Person</button></div>`

/** What was filled in. Of a stored project, only what is another now. */
function readProject(): Partial<Project> {
  // Must come first: the rates below are taken from people, which this brings up to date.
  rateLines.read()
  const project = projectForm.read()
  const isStored = byId(CO().projects, project.id)
  // The budget is a nested object that is handed on whole, so the stored figures go underneath and
  // the changed ones on top.
  const budget = { ...isStored?.budget, ...budgetForm.changes() } as Project['budget']
  // For another billing type the last part is false, which spreads to nothing, so the stored terms
  // are kept as they were.
  const retainer = { ...NO_RETAINER, ...isStored?.retainer, ...(project.type === 'retainer' && retainerForm.changes()) }
  // Rows without a person or with an empty or zero rate are dropped. If a person is listed twice
  // the last row wins: 100 and then 120 leaves 120.
  const rates = Object.fromEntries(people.flatMap(({ empId, rate }) => (empId && num(rate) ? [[empId, rate]] : [])))
  return { ...(isStored ? { id: project.id, ...projectForm.changes() } : project), budget, retainer, rates }
}

const saveProject = action('projSave', EDIT, async () => {
  const company = CO()
  const given = readProject()
  // Works out the invoices from a merged copy, before anything is stored: defaults first, then the
  // stored project, then what was filled in. So saying no to the question leaves the company
  // unchanged.
  const due = retainerDue(company, { ...newProject(), ...byId(company.projects, given.id), ...given })
  const [first] = due
  // A mistyped year makes hundreds.
  const question = `This makes ${due.length} retainer invoices, the first of ${fdate(first?.date)}.`
  // A single invoice is made without asking. A monthly retainer from 1 January, invoiced on day 1
  // and saved on 15 March, has three due and asks.
  if (due.length > 1 && !(await askConfirm(question, 'Save and invoice'))) return
  const { id } = projSave(company, given)
  // Runs after the save because it reads the stored projects. It goes through those of the whole
  // company, so the number made can differ from the number asked about. Without the right to edit
  // sales the project is saved and no invoice is made here.
  const made = due.length && can('sales', 'edit') ? retainerRun(company) : 0
  closeModal(true)
  projOpen(id)
  toast(made ? `${counted(made, 'retainer invoice')} made` : 'Project saved', 'ok')
})

export const projEdit = action('projEdit', EDIT, (id = '') => {
  // An empty or unknown id starts a new project.
  const project = byId(CO().projects, id) ?? newProject()
  // All three forms and the list of people are filled before the dialog opens, since drawProject
  // reads from them at once.
  projectForm.start(project)
  budgetForm.start(project.budget)
  retainerForm.start({ ...NO_RETAINER, ...project.retainer })
  people = Object.entries(project.rates).map(([empId, rate]) => ({ empId, rate }))
  openModal(id ? 'Edit project' : 'New project', drawProject, {
    key: 'project',
    wide: true,
    footer: mainButton('Save', onClick(saveProject)),
  })
})

const taskForm = form<ProjectTask>('pjTask', [
  { key: 'name', label: 'Name', width: 'full' },
  { key: 'who', label: 'Person', of: ['employees'], only: isHere },
  { key: 'due', label: 'Due', kind: 'date' },
  { key: 'est', label: 'Estimate (hours)', kind: 'number' },
  { key: 'milestone', label: 'Milestone (invoice when reached)', kind: 'checkbox' },
  { key: 'amount', label: 'Milestone amount', kind: 'money', when: ({ milestone }) => milestone },
])

const pjTaskSave = action('pjTaskSave', EDIT, () => {
  // Hands over both the whole task and only its changes, so taskSave can tell what was edited.
  taskSave(CO(), openProject().id, taskForm.read(), taskForm.changes())
  closeModal(true)
})

const pjTaskDel = action('pjTaskDel', EDIT, async (id: string) => {
  // Comes before the question, so that nobody is asked to confirm a deletion that is then refused.
  demandFree(CO(), id)
  // Shows the name as it stands in the open form.
  if (!(await askConfirm('Delete this task?', 'Delete', taskForm.draft().name))) return
  taskDel(CO(), openProject().id, id)
  closeModal(true)
})

export const pjTask = action('pjTask', EDIT, (id = '') => {
  // No id finds no task, which gives a blank one and a dialog without the delete button.
  const task = openProject().tasks.find(task => task.id === id)
  taskForm.start(task ?? newTask())
  openModal(task ? 'Edit task' : 'New task / milestone', () => taskForm.draw(), {
    footer: mainButton(
      'Save',
      onClick(pjTaskSave),
      task && html`<button class="btn del" ${onClick(pjTaskDel, id)}>Delete</button>`,
    ),
  })
})

export const timeDialog = recordDialog('projTime', {
  key: 'pjTime',
  // Reads the open project when the dialog starts, not when the module loads.
  blank: () => newTime(openProject().id),
  title: ({ projId }) => html`Log time · ${typed(byId(CO().projects, projId)?.name)}`,
  fields: [
    { key: 'empId', label: 'Person', of: ['employees'], only: isHere, width: 'wide' },
    { key: 'date', label: 'Date', kind: 'date' },
    { key: 'hours', label: 'Hours', kind: 'number' },
    {
      key: 'task',
      label: 'Task',
      // Finished tasks are left out, except the one this entry already has. With A done and B
      // open, a new entry offers B, while an entry booked on A still offers both and doesn't lose
      // its task.
      options: ({ projId, task }) => [
        ['', '–'],
        ...(byId(CO().projects, projId)?.tasks ?? []).flatMap(({ id, name, done }) =>
          done && id !== task ? [] : [[id, typed(name)] as const],
        ),
      ],
    },
    { key: 'note', label: 'Note', width: 'full' },
    { key: 'billable', label: 'Billable', kind: 'checkbox' },
  ],
  start: 'empId',
  // A stored entry sends only its id and what changed; a new one sends the whole draft.
  store: (company, draft, changes) =>
    void timeAdd(company, byId(company.projTime, draft.id) ? { id: draft.id, ...changes } : draft),
  told: () => 'Time saved',
})

interface StockIssue {
  itemId: string
  qty: Figure
  date: string
}

/**
 * Only items whose stock is tracked can be chosen.
 */
const issueForm = form<StockIssue>('pjIssue', [
  { key: 'itemId', label: 'Item', of: ['items'], only: ({ track }) => track === true, width: 'wide' },
  { key: 'qty', label: 'Quantity', kind: 'number' },
  { key: 'date', label: 'Date', kind: 'date' },
])

/**
 * Asks for the right to edit stock, not projects, as goods leave the store.
 */
const pjIssueSave = action('pjIssueSave', { edit: 'stock' }, () => {
  const { itemId, qty, date } = issueForm.read()
  const held = projIssue(CO(), openProject(), itemId, qty, date)
  closeModal(true)
  // projIssue may answer with a message; an empty answer shows nothing.
  if (held) toast(held, 'ok')
})

export const pjIssue = action('pjIssue', { edit: 'stock' }, () => {
  // Every opening starts afresh with one piece, today.
  issueForm.start({ itemId: '', qty: 1, date: today() })
  const body = () => html`
    ${issueForm.draw()}
    <p class="muted">What they cost is charged to the project. To charge the client, add the items to an invoice instead.</p>`
  openModal(`Use stock on ${openProject().name}`, body, { footer: mainButton('Save', onClick(pjIssueSave)) })
})

export function install() {
  // Makes project records open in the same dialog from elsewhere, with deletion under a right or
  // action key of its own.
  recordEditors.set('projects', { open: projEdit, del: deletion('projects', 'projDel'), fields })
}
