/*
 * Shows reminders as rows and edits them in a dialog. A row's checkbox goes through tickTask, and
 * its button opens the dialog by the reminder's id. What the dialog collects is stored by
 * storeTask, while deleting moves the record to the recycle bin. The Delete button is added to the
 * dialog separately, by install.
 */
import { isDate } from '../core/kinds/fields'
import { moveToBin } from '../core/kinds/recordbin'
import { said } from '../core/language/language'
import { byId } from '../core/records/records'
import { ST } from '../core/store'
import { action, CHECKED, onChange, onClick } from '../core/ui/actions'
import { closeModal, dialogButtons, toast } from '../core/ui/dialogs'
import { recordDialog } from '../core/ui/forms/records'
import { CO, fdate } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { isForMe, newTask, storeTask, type Task, tickTask } from './tasks'

/**
 * The keys are the values stored in a task's repeat, and the select lists them in this order.
 */
const REPEATS = { '': 'Once', weekly: 'Every week', monthly: 'Every month', yearly: 'Every year' }

const delTask = action('delTask', { right: 'del', view: 'cal' }, (id: string) => {
  moveToBin(CO(), 'tasks', id)
  closeModal(true)
  toast('Moved to recycle bin', 'ok')
})

const dialog = recordDialog('tasks', {
  key: 'task',
  // Reminders need no more than that.
  access: { view: 'cal' },
  // What else the button says is the day.
  blank: (_, day) => newTask('', isDate(day) ? day : undefined),
  // A blank reminder already has an id from newTask, so only a look among the stored tasks tells
  // new from old.
  title: ({ id }) => (byId(CO().tasks, id) ? 'Edit reminder' : 'New reminder / to-do'),
  fields: [
    {
      key: 'title',
      label: 'What to do',
      width: 'full',
      hint: 'e.g. Call a customer about a payment, renew the trade licence',
      // Returns the complaint, or undefined where the field is in order; spaces alone don't count
      // as a title.
      missing: ({ title }) => (title.trim() ? undefined : 'Write what to do'),
    },
    { key: 'due', label: 'Date', kind: 'date' },
    {
      key: 'time',
      label: 'Time (optional)',
      hint: '14:30',
      // Empty passes, as do 9:05 and 23:59; 24:00 and 9:5 don't.
      missing: ({ time }) =>
        /^$|^([01]?\d|2[0-3]):[0-5]\d$/.test(time.trim()) ? undefined : 'Write the time as 14:30',
    },
    { key: 'repeat', label: 'Repeat', options: () => Object.entries(REPEATS) },
    { key: 'pri', label: 'Priority', options: () => ['low', 'normal', 'high'].map(pri => [pri, pri] as const) },
    {
      key: 'user',
      label: 'For user',
      // Users who are switched off aren't offered, except the one this reminder is already for, so
      // the present choice stays in the list.
      options: ({ user }) => [
        ['', 'Everyone'],
        ...ST.meta.users.flatMap(({ id, name, off }) => (off && id !== user ? [] : [[id, typed(name)] as const])),
      ],
      when: () => ST.meta.users.length > 0,
    },
    { key: 'note', label: 'Note', kind: 'area', width: 'full' },
  ],
  store: (company, draft, changes) => void storeTask(company, draft, changes),
  del: delTask,
})

/** Opens a reminder, or begins one for a day. */
export const taskModal = dialog.open
/** The reminder in the dialog. */
export const taskDraft = dialog.draft

const taskDone = action('taskDone', { view: 'cal' }, (id: string, done: boolean) => tickTask(CO(), id, done))

/** A reminder with its box to tick. */
export function taskRow(task: Task): Html {
  const { id, title, note, due, time, done, user } = task
  // False where it is for everyone, for this user or nobody is signed in; the filter below then
  // drops it.
  const whose = !isForMe(task) && said(`for ${byId(ST.meta.users, user)?.name ?? 'a deleted user'}`)
  const more = [note, whose].filter(Boolean).join(' · ')
  // Dates compare as text. One due today isn't late yet, and an empty date ends the test at once.
  const isLate = due && due < today() && !done
  return html`
    <li id="task-${id}">
      <input type="checkbox" aria-label="Done: ${typed(title)}" ${done && 'checked'} ${onChange(taskDone, id, CHECKED)}>
      <span dir="auto" title="${typed([title, more].filter(Boolean).join(' · '))}">
        <b>${typed(title)}</b>${more && html` · ${typed(more)}`}
        ${due && html`<br><bdi class="small ${isLate ? 'bad' : 'muted'}">${fdate(due)} ${time}</bdi>`}
      </span>
      <button class="btn low" ${onClick(taskModal, id)}>Edit</button>
    </li>`
}

export function install() {
  dialogButtons.push({
    dialog: 'task',
    // A reminder that isn't stored yet gives false here, so there is no Delete button for it.
    draw() {
      const { id } = dialog.draft()
      return byId(CO().tasks, id) !== undefined && html`<button class="btn del" ${onClick(delTask, id)}>Delete</button>`
    },
  })
}
