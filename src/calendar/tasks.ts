import { currentUser, demand, refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { collection, knowing } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { filledIn } from '../core/kinds/storing'
import { put } from '../core/records/records'
import { recordsThat } from '../core/records/those'
import { feature } from '../core/settings/features'
import { addDays, addMonths, today } from '../core/values/dates'
import { gid, inOrder } from '../core/values/values'

feature('tasks', { group: 'More tools', label: 'Calendar, to-do & reminders' })

/** A reminder, or something to do. Other modules add their own, with a field that tells what it is about. */
export interface Task {
  id: string
  title: string
  /** Empty where it is due on no day. */
  due: string
  /** "14:30", or nothing. */
  time: string
  repeat: '' | 'weekly' | 'monthly' | 'yearly'
  /** Priority. */
  pri: 'low' | 'normal' | 'high'
  note: string
  /** Id of the user whom it is for; empty for everyone. */
  user: string
  done: boolean
  doneAt: string
  /** The employee whose data it tells: then it is only for those who look after people. */
  empId?: string
}

declare module '../core/company' {
  interface Collections {
    tasks: Task
  }
}

collection('tasks', {
  one: 'Reminder',
  many: 'Reminders',
  modules: 'cal',
  unbooked: true,
  loose: true,
  dates: [],
  fixed: ['repeat', 'pri', 'done', 'doneAt'],
  lacking: { due: '', time: '', repeat: '', pri: 'normal', note: '', user: '', done: false, doneAt: '' },
  labels: { due: 'Date', pri: 'Priority', user: 'For user' },
  knows: ({ empId }) => (empId ? { view: 'hr' } : {}),
})

export const newTask = (title = '', due = today()): Task => ({
  id: `tk${gid()}`,
  title,
  due,
  time: '',
  repeat: '',
  pri: 'normal',
  note: '',
  user: '',
  done: false,
  doneAt: '',
})

/** Stores a reminder as somebody filled it in. */
export const storeTask = (company: Company, draft: Task, changes: Partial<Task>) =>
  put(company, 'tasks', filledIn(company, 'tasks', draft, changes))

function nextDue({ due, repeat }: Task): string {
  if (repeat === 'weekly') return addDays(due, 7)
  return repeat ? addMonths(due, repeat === 'monthly' ? 1 : 12) : ''
}

/** Ticks a reminder off, or not. One that repeats goes on as another one. */
export function tickTask(company: Company, id: string, done: boolean) {
  const task = stored(company, 'tasks', id)
  demand(knowing('tasks', task))
  const due = done ? nextDue(task) : ''
  const ticked = { ...task, done, doneAt: done ? today() : '' }
  put(
    company,
    'tasks',
    due
      ? [
          { ...ticked, repeat: '' },
          { ...task, id: `tk${gid()}`, due },
        ]
      : ticked,
  )
}

const open = recordsThat('tasks', ({ done }) => !done)

/** Whether the signed-in user may read it. */
export const mayRead = (task: Task) => !refusal(knowing('tasks', task))

/** What is to be done, what is due first at the top; what is due on no day comes last. */
export const openTasks = (company: Company) =>
  open(company)
    .filter(mayRead)
    .sort((a, b) => inOrder(a.due || '9999', b.due || '9999'))

/** Whether it is for the signed-in user: for everyone, or for him. */
export const isForMe = ({ user }: Task) => !user || !currentUser() || user === currentUser()?.id

/** What the signed-in user has to do by a day; what is due on no day comes first. */
export const dueTasks = (company: Company, day: string) =>
  open(company)
    .filter(task => isForMe(task) && task.due <= day && mayRead(task))
    .sort((a, b) => inOrder(a.due, b.due))
